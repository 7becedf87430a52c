// CFolderBreadcrumb: the way to a folder, one button for each level. What has no room goes, the outermost first.
//
// The arrow keys walk along it, Enter opens a level; a click beside the names, F2 or typing asks for a field instead.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"
#include "Common/ThemeLib/CThemedControl.h"

class CFolderBreadcrumb : public CThemedControl {
    Q_OBJECT

public:
    explicit CFolderBreadcrumb(QWidget* parent);

    void SetFolder(const DirEntryRefCountPtr& folder); // empty: nothing is shown
    [[nodiscard]] bool IsEmpty() const { return m_levels.empty(); }

Q_SIGNALS:
    void FolderChosen(const DirEntryRefCountPtr& folder);
    void EditRequested(const QString& typed);

protected:
    void PaintControl(QPainter& painter) override;
    void resizeEvent(QResizeEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

private:
    struct Level {
        DirEntryRefCountPtr folder;
        QString name;
        QRect rect; // empty when there is no room for it
    };
    void Place();
    [[nodiscard]] int LevelAt(QPoint point) const; // -1 beside all
    void SetHot(int level);

    std::vector<Level> m_levels; // the outermost first
    int m_hot = -1;
};
