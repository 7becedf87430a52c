// CBurnFileList: the files in the chosen folder of the disc, and the commands that mean them.
#pragma once

#include "Products/Mirell/Chrome/CommandTarget.h"
#include "Products/Mirell/FileList/CCollectedFileList.h"
#include "Products/Mirell/FileList/CListSelectionCommands.h"

class CBurnBasket;
class CBurnFolderTreeCtrl;

class CBurnFileList
    : public CCollectedFileList
    , public CommandTarget {
    Q_OBJECT

public:
    CBurnFileList(IBrowser& browser, CBurnBasket& basket, CBurnFolderTreeCtrl& folders, QWidget* parent);

    void FocusList() override;
    void ActivateSelection() override;
    void OnContextMenu(QPoint globalPosition, MenuPlace place) override;
    [[nodiscard]] QSize GetThumbnailSize() const override;
    [[nodiscard]] ThumbnailFacts GetThumbnailFacts(ListLayout::Position item) const override;
    [[nodiscard]] bool CanRename(const IDirEntry&) const override { return true; }
    bool RenameEntry(const DirEntryRefCountPtr& entry, const QString& name) override;
    void Drop(const QMimeData& data, int row, Qt::DropAction action) override;

protected:
    [[nodiscard]] bool Takes(const IDirEntry& entry) const override;
    [[nodiscard]] bool TakesRepeated() const override { return false; }

private:
    void ShowFiles();
    void TakeCommands();

    CBurnBasket& m_basket;
    CBurnFolderTreeCtrl& m_folders;
    int m_shown = -1;
    CListSelectionCommands m_selectionCommands{*this};
};
