#include "Products/Mirell/Trees/CBaseCategoryTreeCtrl.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Controls/FileMimeData.h"
#include "Products/Mirell/Manage/IBrowser.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QMimeData>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr auto s_refusedInNames = "\\/:*?\"<>|"_L1;

} // namespace

CBaseCategoryTreeCtrl::CBaseCategoryTreeCtrl(IBrowser& browser, CBaseCategoryTree* tree, QWidget* parent)
    : CBaseTreeCtrl(parent)
    , m_browser(browser)
    , m_tree(tree)
{
    tree->setParent(this);
    setModel(tree);
    connect(this, &CBaseTreeCtrl::SelectionChosen, this, [this] { ShowChosen(); });
    connect(browser.GetViewFilter(), &CViewFilter::StateChanged, this, [this] { FollowFilter(); });
    connect(tree, &CBaseCategoryTree::ReadDone, this, [this] { FollowFilter(); });
    connect(tree, &CBaseCategoryTree::RenameWanted, this, [this](const CatalogTreeItem& item, const QString& name) {
        Change([item, name](CDataManager& data) { return RenameCatalogItem(data, item, name); });
    });
    tree->Read();
}

CBaseCategoryTreeCtrl::~CBaseCategoryTreeCtrl()
{
    m_port.Close();
    m_threads.QuitAll(true); // what was assigned last is still written
}

void CBaseCategoryTreeCtrl::SelectRows(const QModelIndexList& rows)
{
    clearSelection();
    for (const QModelIndex& row : rows) {
        selectionModel()->select(row, QItemSelectionModel::Select);
        scrollTo(row);
    }
}

// Changes

void CBaseCategoryTreeCtrl::Change(std::function<bool(CDataManager&)> change, std::function<void()> then)
{
    m_threads.Start(
        u"Change catalog"_s, [this, port = m_port, change = std::move(change), then = std::move(then)](auto&) {
            const bool done = change(*m_browser.GetDataManager());
            port.Post([this, done, then] {
                m_tree->Read();
                if (!done)
                    MirellMessageBox(this, Str(124005));
                else if (then)
                    then();
            });
        });
}

void CBaseCategoryTreeCtrl::Create(CatalogTreeItem item, const CatalogTreeItem& parent, NewItemTexts texts)
{
    const int64_t parentId = parent.IsOwn() ? parent.id : 0;
    const auto name = AskForName(this,
        {.title = parentId ? Str(texts.below).arg(parent.name) : Str(texts.atTop),
            .label = Str(124009),
            .action = Str(124010),
            .refused = s_refusedInNames});
    if (!name)
        return;
    expand(m_tree->FindItem(parent));
    item.name = *name;
    Change([=](CDataManager& data) { return CreateCatalogItem(data, item, parentId); });
}

void CBaseCategoryTreeCtrl::DeleteTarget()
{
    const CatalogTreeItem item = GetTarget();
    if (MirellMessageBox(this, Str(m_tree->hasChildren(GetTargetIndex()) ? 124012 : 124011).arg(item.name),
            MessageButtons::OkCancel, MessageIcon::Question, {.action = Str(124013), .picture = u"trash3"_s})
        == MessageAnswer::Ok)
        Change([item](CDataManager& data) { return DeleteCatalogItem(data, item); });
}

void CBaseCategoryTreeCtrl::Assign(const CatalogTreeItem& item, const CDirRefTable& entries, Assignment what)
{
    ChangeAssignment(m_browser, m_threads, m_port, item, entries, what);
}

// Dragging and dropping

void CBaseCategoryTreeCtrl::startDrag(Qt::DropActions actions)
{
    CBaseTreeCtrl::startDrag(actions);
    FollowFilter(); // the press selected what was dragged; the window still shows something else
}

QMimeData* CBaseCategoryTreeCtrl::MakeMimeData(const QModelIndexList& items) const
{
    const bool canBeDragged = items.size() == 1 && m_tree->GetItem(items[0]).CanBeDragged();
    return canBeDragged ? MakeCatalogMimeData(m_tree->GetItem(items[0])) : nullptr;
}

Qt::DropAction CBaseCategoryTreeCtrl::ChooseDropAction(
    const QMimeData& data, const QModelIndex& target, Qt::DropActions possible, Qt::KeyboardModifiers modifiers) const
{
    const CatalogTreeItem& item = m_tree->GetItem(target);
    if (data.hasUrls())
        return item.TakesPictures() && possible & Qt::CopyAction ? Qt::CopyAction : Qt::IgnoreAction;

    const auto dragged = GetCatalogItem(data);
    if (!dragged || !dragged->IsOwn() || dragged->IsSame(item)
        || (dragged->kind != item.kind && !IsTopOf(*dragged, item)))
        return Qt::IgnoreAction;
    return modifiers & Qt::ControlModifier ? Qt::CopyAction : Qt::MoveAction;
}

// Pictures are assigned, never moved. An item of the tree goes below the target.
void CBaseCategoryTreeCtrl::Drop(const QMimeData& data, const QModelIndex& target, Qt::DropAction action)
{
    const CatalogTreeItem item = m_tree->GetItem(target);
    if (data.hasUrls()) {
        CDirRefTable entries;
        for (const QString& path : GetFilePaths(data))
            entries.Add(m_browser.GetDataManager()->GetEntryForPath(path));
        Assign(item, entries, Assignment::Give);
        return;
    }
    expand(target);
    Change([dragged = *GetCatalogItem(data), parent = item.IsOwn() ? item.id : 0, action](CDataManager& catalog) {
        return action == Qt::CopyAction ? CopyCatalogItem(catalog, dragged, parent)
                                        : MoveCatalogItem(catalog, dragged, parent);
    });
}
