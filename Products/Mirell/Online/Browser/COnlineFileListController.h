// COnlineFileListController: the list of files in the online storage. It shows who can see a folder and what is being
// done with an item, and opens a file as a large preview.
#pragma once

#include "Products/Mirell/FileList/CFileListController.h"

class COnlineFileListController final : public CFileListController {
    Q_OBJECT

public:
    using CFileListController::CFileListController;

    [[nodiscard]] ThumbnailFacts GetThumbnailFacts(ListLayout::Position item) const override;
    void ActivateSelection() override;
    void OnContextMenu(QPoint globalPosition, MenuPlace place) override;
    bool OnOverlayClick(int, OverlayKind, int, QPoint) override { return false; }
    bool OnOverlayContextMenu(int, OverlayKind, QPoint) override { return false; }
};
