// CAddFileView: all compared pictures in small, with a tick on those that are to be kept.
//
// What is selected here is what rating, label and the other commands mean: the picture of the pane that is used, until
// somebody selects another one.
#pragma once

#include "Products/Mirell/FileList/CFileListController.h"

#include <unordered_map>
#include <unordered_set>

class CAddFileView : public CFileListController {
    Q_OBJECT

public:
    explicit CAddFileView(IBrowser& browser);

    QWidget* Create(QWidget* parent);

    void SetItems(const CDirRefTable& items); // those that are tagged begin with a tick
    void AddItems(const CDirRefTable& items); // that aren't here yet
    void RemoveItems(const CDirRefTable& items);
    [[nodiscard]] CDirRefTable GetItems() const { return GetGroups()->GetAllEntries(); }
    void Select(const DirEntryRefCountPtr& item);

    [[nodiscard]] bool IsKept(const DirEntryRefCountPtr& item) const { return m_kept.contains(item); }
    void SetKept(const CDirRefTable& items, bool kept);

    using Texts = std::unordered_map<DirEntryRefCountPtr, QStringList>;
    void SetTexts(Texts texts, bool withNames); // lines below the thumbnails

    [[nodiscard]] FileListStyle GetStyle() const override { return FileListStyle::Thumbnails; }
    [[nodiscard]] bool IsFilmstrip() const override { return m_hasOneRow; }
    [[nodiscard]] QSize GetThumbnailSize() const override { return {100, 80}; }
    [[nodiscard]] bool ShowLabels() const override { return m_showsNames; }
    [[nodiscard]] int GetInfoRowCount() const override { return m_lineCount; }
    [[nodiscard]] ThumbnailFacts GetThumbnailFacts(ListLayout::Position item) const override;
    [[nodiscard]] ThumbnailLook GetThumbnailLook() const override;
    [[nodiscard]] bool CanRename(const IDirEntry& /*entry*/) const override { return false; }
    [[nodiscard]] bool CanReorder() const override { return true; }
    void MoveSelectionTo(int row) override;
    void BeginDrag() override;
    [[nodiscard]] Qt::DropAction ChooseDropAction(
        const QMimeData&, int /*row*/, Qt::DropActions, Qt::KeyboardModifiers) const override
    {
        return Qt::IgnoreAction; // only its own thumbnails are moved
    }
    void ActivateSelection() override;
    bool OnOverlayClick(int row, OverlayKind kind, int star, QPoint globalPosition) override;
    void OnContextMenu(QPoint globalPosition, MenuPlace /*place*/) override { Q_EMIT MenuRequested(globalPosition); }

Q_SIGNALS:
    void ItemsChanged(); // others, or in another order
    void KeptChanged();
    void ShowWanted();    // in a pane, by a double click or Enter
    void RemovalWanted(); // of the selected ones, from the comparison
    void MenuRequested(QPoint globalPosition);

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void Show(const CDirRefTable& items);

    std::unordered_set<DirEntryRefCountPtr> m_kept;
    Texts m_texts;
    int m_lineCount = 0;
    bool m_showsNames = true, m_hasOneRow = true;
};
