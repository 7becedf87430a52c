// CImageBasket: shows the active basket, and takes the commands that mean its pictures.
#pragma once

#include "Products/Mirell/Chrome/CommandTarget.h"
#include "Products/Mirell/FileList/CCollectedFileList.h"
#include "Products/Mirell/FileList/CListSelectionCommands.h"

class CImageBasketGroup;

class CImageBasket
    : public CCollectedFileList
    , public CommandTarget {
    Q_OBJECT

public:
    CImageBasket(IBrowser& browser, CImageBasketGroup& baskets, QWidget* parent);

    void FocusList() override;
    void ActivateSelection() override; // the whole basket, beginning with this picture
    void OnContextMenu(QPoint globalPosition, MenuPlace place) override;
    [[nodiscard]] QSize GetThumbnailSize() const override;
    [[nodiscard]] bool CanRename(const IDirEntry& entry) const override;
    bool RenameEntry(const DirEntryRefCountPtr& entry, const QString& name) override;

    void BeginDrag() override;
    [[nodiscard]] bool CanReorder() const override; // not what was dragged here from another basket
    [[nodiscard]] Qt::DropAction ChooseDropAction(
        const QMimeData& data, int row, Qt::DropActions possible, Qt::KeyboardModifiers modifiers) const override;
    [[nodiscard]] bool TakesDrop(const QMimeData& data, int row) const override;
    void Drop(const QMimeData& data, int row, Qt::DropAction action) override;

protected:
    [[nodiscard]] bool Takes(const IDirEntry& entry) const override;
    [[nodiscard]] bool TakesRepeated() const override { return false; }

private:
    void TakeCommands();
    void ShowItems();
    void AskAndDelete();

    CImageBasketGroup& m_baskets;
    CListSelectionCommands m_selectionCommands{*this};
    int m_shown = -1;
    std::optional<int> m_draggedFrom;
};
