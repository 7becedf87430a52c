#include "Products/Mirell/Trees/CCollectionTreeCtrl.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCollectionHelper.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Trees/Assignment.h"
#include "Products/Mirell/Trees/CCollectionSmartDlg.h"
#include "Products/Mirell/Trees/Commands.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QKeyEvent>

using orv::Str;
using orv::TextId;

namespace {

CatalogBranches ReadCollections(CDataManager& data)
{
    return ReadBranches(data, CatalogKind::Collection);
}

} // namespace

CCollectionTreeCtrl::CCollectionTreeCtrl(IBrowser& browser, QWidget* parent)
    : CBaseCategoryTreeCtrl(browser, new CBaseCategoryTree, ReadCollections, parent)
{
    setAccessibleName(Str(23431, "Collections"));
    TakeCommands();
}

// Choosing

std::vector<CatalogItem> CCollectionTreeCtrl::GetChosen() const
{
    std::vector<CatalogItem> chosen;
    for (const QModelIndex& row : selectionModel()->selectedIndexes())
        chosen.push_back({Tree().GetItem(row).id, Tree().GetItem(row).name});
    return chosen;
}

void CCollectionTreeCtrl::ShowChosen()
{
    if (const auto chosen = GetChosen(); !chosen.empty() || GetBrowser().GetViewFilter()->GetState().IsCombined())
        GetBrowser().OnCollectionsSelected(chosen);
    else if (GetBrowser().GetViewFilter()->GetState().mode == ViewFilterMode::Collections)
        GetBrowser().GetViewFilter()->ShowLastFolders();
}

void CCollectionTreeCtrl::FollowFilter()
{
    const std::vector<CatalogItem>& shown = GetBrowser().GetViewFilter()->GetState().collections;
    if (std::ranges::is_permutation(GetChosen(), shown))
        return;
    QModelIndexList rows;
    for (const CatalogItem& collection : shown)
        if (const QModelIndex row = Tree().FindItem({CatalogKind::Collection, collection.id}); row.isValid())
            rows.append(row);
    SelectRows(rows);
}

bool CCollectionTreeCtrl::IsTopOf(const CatalogTreeItem& /*item*/, const QModelIndex& target) const
{
    return !target.isValid();
}

// Commands

void CCollectionTreeCtrl::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Space && event->modifiers() == Qt::NoModifier)
        ChangeAssignment(GetBrowser(), GetTarget(), GetSelectedPictures(), Assignment::Toggle);
    else if (event->key() == Qt::Key_Insert)
        OnCmdMsg(Cmd::NewCollection, nullptr);
    else
        CBaseCategoryTreeCtrl::keyPressEvent(event);
}

void CCollectionTreeCtrl::TakeCommands()
{
    On(Cmd::NewCollectionSet, [this] { WhenRead([this] { NewCollection(CollectionAttribute::Set, 0); }); });
    On(Cmd::NewCollection, [this] { WhenRead([this, near = GetTarget().id] { NewCollection(0, near); }); });
    On(Cmd::NewSmartCollection, [this] { WhenRead([this, near = GetTarget().id] { NewSmartCollection(near); }); });
    On(
        Cmd::RenameCollection, [this] { EditCollection(); },
        [this](CmdUI& ui) {
            ui.enabled = GetTarget().IsOwn();
            if (GetTarget().IsSmart())
                ui.text = Str(126006, "Change the rules…");
        });
    On(
        Cmd::TargetCollection, [this] { ToggleTarget(); },
        [this](CmdUI& ui) {
            ui.checkable = true;
            ui.checked = GetTarget().IsTarget();
            ui.enabled = GetTarget().TakesPictures();
        });
}

void CCollectionTreeCtrl::NewCollection(int32_t attributes, int64_t near)
{
    const CDirRefTable pictures = attributes == 0 ? GetSelectedPictures() : CDirRefTable();
    CCollectionCreateDlg dialog(this, Tree().GetBranches(CatalogKind::Collection), attributes, near);
    dialog.OfferSelection(pictures.GetCount());
    if (dialog.exec() != QDialog::Accepted)
        return;
    Create(dialog.GetItem(), dialog.GetParentId(), {},
        [this, added = dialog.AddsSelection() ? pictures : CDirRefTable()](
            const CatalogTreeItem& made) { ChangeAssignment(GetBrowser(), made, added, Assignment::Give); });
}

void CCollectionTreeCtrl::NewSmartCollection(int64_t near)
{
    CCollectionSmartCreateDlg dialog(
        this, *GetBrowser().GetDataManager(), Tree().GetBranches(CatalogKind::Collection), near);
    if (dialog.exec() != QDialog::Accepted)
        return;
    Create(
        dialog.GetItem(), dialog.GetParentId(),
        [rules = dialog.GetRules()](CDataManager& data, const CatalogTreeItem& made) {
            return data.GetCollectionHelper()->ReplaceQueryRules(made.id, rules);
        },
        [this](const CatalogTreeItem& made) {
            GetBrowser().OnCollectionsSelected({{made.id, made.name}}); // people want to see what it finds
        });
}

void CCollectionTreeCtrl::EditCollection()
{
    const CatalogTreeItem item = GetTarget();
    if (item.IsSmart()) {
        const auto rules = std::make_shared<std::vector<CDBQueryPhraseRec>>();
        Change(
            [=](CDataManager& data) {
                const auto read = data.GetCollectionHelper()->GetQueryRules(item.id);
                *rules = read.value_or(std::vector<CDBQueryPhraseRec>());
                return read.has_value(); // saved without them, the collection would lose them all
            },
            [=, this] { EditSmart(item, *rules); });
        return;
    }
    CItemNameDlg dialog(this, Str(item.IsSet() ? TextId(23467, "Collection set") : TextId(23468, "Collection")),
        Str(126007, "Rename"), Tree().GetBranches(item.kind), item, Tree().GetParentId(GetTargetIndex()));
    if (dialog.exec() == QDialog::Accepted && dialog.GetItem().name != item.name)
        RenameItem(item, dialog.GetItem().name);
}

void CCollectionTreeCtrl::EditSmart(const CatalogTreeItem& item, const std::vector<CDBQueryPhraseRec>& rules)
{
    CCollectionSmartEditDlg dialog(this, *GetBrowser().GetDataManager(), Tree().GetBranches(item.kind), item,
        Tree().GetParentId(Tree().FindItem(item)), rules);
    if (dialog.exec() != QDialog::Accepted)
        return;
    Change([item, name = dialog.GetItem().name, phrases = dialog.GetRules()](CDataManager& data) {
        return (name == item.name || RenameCatalogItem(data, item, name))
            && data.GetCollectionHelper()->ReplaceQueryRules(item.id, phrases);
    });
}

// At most one collection is the target: pictures go into it without a question.
void CCollectionTreeCtrl::ToggleTarget()
{
    const CatalogTreeItem item = GetTarget();
    const int64_t target = item.IsTarget() ? 0 : item.id;
    Change([target](CDataManager& data) { return data.GetCollectionHelper()->SetTargetCollection(target); });
}

void CCollectionTreeCtrl::ShowContextMenu(QPoint globalPosition)
{
    ShowMenu(GetTargetIndex().isValid() ? "OnCollection" : "OnCollections", globalPosition);
}
