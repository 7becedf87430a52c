#include "Products/Mirell/Trees/CCollectionTreeCtrl.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCollectionHelper.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Manage/IBrowser.h"
#include "Products/Mirell/Trees/CCollectionSmartCreateDlg.h"
#include "Products/Mirell/Trees/CCollectionTree.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QMenu>

using orv::Str;

CCollectionTreeCtrl::CCollectionTreeCtrl(IBrowser& browser, QWidget* parent)
    : CCollectionTreeCtrl(browser, new CCollectionTree(*browser.GetDataManager(), nullptr), parent)
{
}

CCollectionTreeCtrl::CCollectionTreeCtrl(IBrowser& browser, CCollectionTree* tree, QWidget* parent)
    : CBaseCategoryTreeCtrl(browser, tree, parent)
    , m_tree(tree)
{
    TakeCommands();
}

void CCollectionTreeCtrl::SetFilter(const QString& text)
{
    m_tree->SetFilter(text);
    if (!text.isEmpty())
        connect(m_tree, &CCollectionTree::ReadDone, this, &QTreeView::expandAll, Qt::SingleShotConnection);
}

// Choosing

std::vector<CatalogItem> CCollectionTreeCtrl::GetChosen() const
{
    std::vector<CatalogItem> chosen;
    for (const QModelIndex& row : selectedIndexes())
        chosen.push_back({m_tree->GetItem(row).id, m_tree->GetItem(row).name});
    return chosen;
}

void CCollectionTreeCtrl::ShowChosen()
{
    if (const auto chosen = GetChosen(); !chosen.empty())
        GetBrowser().OnCollectionsSelected(chosen);
}

void CCollectionTreeCtrl::FollowFilter()
{
    const CHistoryItem& state = GetBrowser().GetViewFilter()->GetState();
    const auto shown = state.mode == ViewFilterMode::Collections ? state.collections : std::vector<CatalogItem>();
    if (GetChosen() == shown)
        return;
    QModelIndexList rows;
    for (const CatalogItem& collection : shown)
        if (const QModelIndex row = m_tree->FindItem({CatalogKind::Collection, collection.id}); row.isValid())
            rows.append(row);
    SelectRows(rows);
}

// Commands

void CCollectionTreeCtrl::TakeCommands()
{
    constexpr NewItemTexts newCollection{124015, 124016}, newSet{124017, 124018};
    On(23405,
        [=, this] { Create({.kind = CatalogKind::Collection, .attributes = CollectionAttribute::Set}, {}, newSet); });
    On(23406, [=, this] { Create({CatalogKind::Collection}, GetTarget(), newCollection); });
    On(23407, [this] { CreateSmart(); });
    On(
        126004, [this] { ReadRules(GetTarget()); },
        [this](CmdUI& ui) { ui.enabled = GetTarget().attributes & CollectionAttribute::Smart; });

    const auto pictures = [this] { return GetBrowser().GetEntries(EntrySource::ItemSelection); };
    for (const auto what : {Assignment::Give, Assignment::Take})
        On(
            what == Assignment::Give ? 2084 : 2086, [=, this] { Assign(GetTarget(), pictures(), what); },
            [=, this](CmdUI& ui) {
                ui.text = Str(what == Assignment::Give ? 124022 : 124023);
                ui.enabled = GetTarget().TakesPictures() && !pictures().IsEmpty();
            });

    const auto isCollection = [this](CmdUI& ui) { ui.enabled = GetTarget().IsOwn(); };
    for (const int rename : {23409, 2032})
        On(
            rename, [this] { edit(GetTargetIndex()); }, isCollection);
    for (const int remove : {23408, 2031})
        On(
            remove, [this] { DeleteTarget(); }, isCollection);
    On(
        23410, [this] { ToggleTarget(); },
        [this](CmdUI& ui) {
            ui.checkable = true;
            ui.checked = GetTarget().attributes & CollectionAttribute::Target;
            ui.enabled = GetTarget().TakesPictures();
        });
    On(22630, [this] { expandRecursively(GetTargetIndex()); });
    On(22631, [this] { collapse(GetTargetIndex()); });
}

// Collections that find their pictures by rules

namespace {

bool AddRules(CCollectionHelper& collections, int64_t id, const std::vector<CDBQueryPhraseRec>& rules)
{
    return std::ranges::all_of(rules, [&](const auto& rule) { return collections.AddQueryRule(id, rule); });
}

} // namespace

void CCollectionTreeCtrl::CreateSmart()
{
    CCollectionSmartCreateDlg dialog(this, *GetBrowser().GetDataManager(), Str(23470), Str(124010));
    dialog.Show(Str(23470), {});
    if (dialog.exec() != QDialog::Accepted)
        return;
    const CatalogTreeItem parent = GetTarget();
    const int64_t parentId = parent.attributes & CollectionAttribute::Set ? parent.id : 0;
    expand(GetTargetIndex());
    Change([parentId, name = dialog.GetName(), rules = dialog.GetRules()](CDataManager& data) {
        CDBCollectionRec collection{.NAME = name, .ATTRIBS = CollectionAttribute::Smart};
        CCollectionHelper* collections = data.GetDatabase() ? data.GetCollectionHelper() : nullptr;
        return collections && collections->CreateCollection(parentId, collection)
            && AddRules(*collections, collection.COL_ID, rules);
    });
}

void CCollectionTreeCtrl::ReadRules(const CatalogTreeItem& item)
{
    auto rules = std::make_shared<std::vector<CSearchProperty>>();
    auto areAllKnown = std::make_shared<bool>(true);
    Change(
        [=](CDataManager& data) {
            if (!data.GetDatabase())
                return false;
            for (const CDBQueryPhraseRec& phrase : data.GetCollectionHelper()->GetQueryRules(item.id))
                if (const auto rule = CSearchProperty::FromPhrase(phrase, *data.GetMetadataHandler()))
                    rules->push_back(*rule);
                else
                    *areAllKnown = false;
            return true;
        },
        [=, this] {
            if (*areAllKnown)
                EditSmart(item, *rules);
            else
                MirellMessageBox(this, Str(126002).arg(item.name));
        });
}

void CCollectionTreeCtrl::EditSmart(const CatalogTreeItem& item, const std::vector<CSearchProperty>& rules)
{
    CCollectionSmartCreateDlg dialog(this, *GetBrowser().GetDataManager(), item.name, Str(126003));
    dialog.Show(item.name, rules);
    if (dialog.exec() != QDialog::Accepted)
        return;
    Change(
        [item, name = dialog.GetName(), phrases = dialog.GetRules()](CDataManager& data) {
            return RenameCatalogItem(data, item, name) && data.GetCollectionHelper()->RemoveQueryRules(item.id)
                && AddRules(*data.GetCollectionHelper(), item.id, phrases);
        },
        [this, item] {
            if (selectionModel()->isSelected(m_tree->FindItem(item)))
                GetBrowser().Refresh();
        });
}

// At most one collection is the target: pictures go into it without a question.
void CCollectionTreeCtrl::ToggleTarget()
{
    const CatalogTreeItem item = GetTarget();
    const int64_t target = item.attributes & CollectionAttribute::Target ? 0 : item.id;
    Change([target](CDataManager& data) {
        return data.GetCollectionHelper() && data.GetCollectionHelper()->SetTargetCollection(target);
    });
}

void CCollectionTreeCtrl::ShowContextMenu(QPoint globalPosition)
{
    QMenu* menu = GetBrowser().GetFrameWnd()->Actions().MakeSubMenu(23404, 0, this);
    menu->exec(globalPosition);
    menu->deleteLater();
}
