// CCollectedFileList: a list of files that people put together themselves, from anywhere and in an order of their own:
// the pictures of a basket, of an album, of a disc.
//
// They come by dragging, by InsertEntries and by whatever the owner makes of it; EntriesChanged tells of everything
// that the person did. The files themselves are never touched. Without another owner it goes with its parent.
#pragma once

#include "Products/Mirell/FileList/CFileListControllerBase.h"

class CCollectedFileList : public CFileListControllerBase {
    Q_OBJECT

public:
    CCollectedFileList(IBrowser& browser, QWidget* parent, const QString& optionsKey = {});

    [[nodiscard]] CDirRefTable FilterEntries(const CDirRefTable& entries) const; // what it takes
    void InsertEntries(int row, const CDirRefTable& entries); // and selects them, also those that were there before
    void RemoveSelected();
    void MoveSelectionTo(int row) override; // the selected ones stay together, in their order

    [[nodiscard]] ThumbnailFacts GetThumbnailFacts(ListLayout::Position item) const override;

    void OnSelectionChanged() override { Q_EMIT SelectionChanged(); }
    void OnFocusChanged(const DirEntryRefCountPtr& entry) override { Q_EMIT FocusedEntryChanged(entry); }
    void BeginDrag() override;
    [[nodiscard]] bool CanReorder() const override { return true; }
    [[nodiscard]] bool InsertsDrops() const override { return true; }
    [[nodiscard]] Qt::DropAction ChooseDropAction(
        const QMimeData& data, int row, Qt::DropActions possible, Qt::KeyboardModifiers modifiers) const override;
    void Drop(const QMimeData& data, int row, Qt::DropAction action) override;

Q_SIGNALS:
    void EntriesChanged();

protected:
    [[nodiscard]] virtual bool Takes(const IDirEntry& entry) const; // pictures
    [[nodiscard]] virtual bool TakesRepeated() const { return true; }

    void Show(const CDirRefTable& entries, const std::vector<int>& selectedRows);

private:
    [[nodiscard]] CDirRefTable GetDroppedEntries(const QMimeData& data) const; // none when it refuses one of them
};
