// CFolderBreadcrumb: the way to a folder, one button for each level. What has no room goes, the outermost first.
//
// The arrow behind a name lists the folders in it, the icon in front those above that aren't shown. The keys left and
// right walk along it, Enter opens a level, Down lists it; a click beside the names, F2 or typing asks for a field.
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
    void HistoryRequested();
    // `current` is the one among them that lies on the way; it may be empty.
    void SubfoldersRequested(
        const DirEntryRefCountPtr& folder, const DirEntryRefCountPtr& current, QPoint globalPosition);

protected:
    void PaintControl(QPainter& painter) override;
    bool event(QEvent* event) override;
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
    [[nodiscard]] int LevelAt(QPoint point) const; // with its arrow; -1 beside all
    void SetHot(int level);
    void RequestSubfolders(int level);
    void ShowOuterLevels();

    std::vector<Level> m_levels; // the outermost first
    int m_hot = -1;
};
