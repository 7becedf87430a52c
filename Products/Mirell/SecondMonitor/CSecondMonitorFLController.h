// CSecondMonitorFLController: the thumbnails on the second screen. They are those of another list, whose selection is
// theirs, too.
#pragma once

#include "Products/Mirell/FileList/CFileListControllerBase.h"

class CSecondMonitorFLController final : public CFileListControllerBase {
    Q_OBJECT

public:
    CSecondMonitorFLController(IBrowser& browser, QWidget* parent);

    void Follow(); // what the other list shows, a moment later

    [[nodiscard]] FileListStyle GetStyle() const override { return FileListStyle::Thumbnails; }
    [[nodiscard]] bool IsFilmstrip() const override { return false; }
    [[nodiscard]] QSize GetThumbnailSize() const override { return {200, 150}; }
    [[nodiscard]] ThumbnailFacts GetThumbnailFacts(ListLayout::Position item) const override;

    void OnSelectionChanged() override;
    void ActivateSelection() override;
    void OnContextMenu(QPoint globalPosition, MenuPlace /*place*/) override { Q_EMIT MenuWanted(globalPosition); }

Q_SIGNALS:
    void MenuWanted(QPoint globalPosition);

private:
    void timerEvent(QTimerEvent* event) override;
    void ShowListing();
    void ShowSelection();

    IFileList& m_followed;
    bool m_isFollowing = false; // what is selected now isn't the person's doing
    QBasicTimer m_delay;
};
