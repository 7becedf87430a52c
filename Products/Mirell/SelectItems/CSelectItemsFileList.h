// CSelectItemsFileList: the two lists of a window in which people choose files: what is offered, and what they chose.
//
// The chosen ones have an order of their own, made by dragging or with the window's buttons. They may repeat.
#pragma once

#include "Products/Mirell/FileList/CFileListControllerBase.h"

class CSelectItemsFileList : public CFileListControllerBase {
    Q_OBJECT

public:
    enum class Role { Offer, Choice };
    CSelectItemsFileList(IBrowser& browser, Role role, QWidget* parent);

    void SetEntries(const CDirRefTable& entries); // of a choice: behind those that are there
    [[nodiscard]] CDirRefTable FilterEntries(const CDirRefTable& entries) const; // what a choice takes
    void InsertEntries(int row, const CDirRefTable& entries);
    void RemoveSelected();
    void MoveSelectionTo(int row) override; // the selected ones stay together, in their order

    [[nodiscard]] FileListStyle GetStyle() const override { return FileListStyle::Thumbnails; }
    [[nodiscard]] bool IsFilmstrip() const override { return false; }
    [[nodiscard]] QSize GetThumbnailSize() const override;
    [[nodiscard]] ThumbnailFacts GetThumbnailFacts(ListLayout::Position item) const override;

    void OnSelectionChanged() override { Q_EMIT SelectionChanged(); }
    void OnFocusChanged(const DirEntryRefCountPtr& entry) override { Q_EMIT FocusedEntryChanged(entry); }
    void ActivateSelection() override; // a folder is shown
    void BeginDrag() override;
    [[nodiscard]] bool CanReorder() const override { return m_role == Role::Choice; }
    [[nodiscard]] bool InsertsDrops() const override { return m_role == Role::Choice; }
    [[nodiscard]] Qt::DropAction ChooseDropAction(
        const QMimeData& data, int row, Qt::DropActions possible, Qt::KeyboardModifiers modifiers) const override;
    void Drop(const QMimeData& data, int row, Qt::DropAction action) override;

Q_SIGNALS:
    void EntriesChanged();

private:
    void Show(const CDirRefTable& entries, const std::vector<int>& selectedRows);
    [[nodiscard]] CDirRefTable GetDroppedPictures(
        const QMimeData& data) const; // empty when anything else is among them

    const Role m_role;
};
