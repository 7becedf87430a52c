#include "Products/Mirell/Properties/AssignTreeChanges.h"

#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/CatalogItems/CategoriesMergedUT.h"
#include "Products/Mirell/Properties/CPropsAssignTree.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Trees/Assignment.h"
#include "Products/Mirell/Trees/CCategoryCreateDlg.h"
#include "Products/Mirell/Trees/CCollectionCreateDlg.h"
#include "Products/Mirell/Trees/Commands.h"

#include <QMenu>

using namespace Qt::StringLiterals;
using orv::Str;
using orv::TextId;

namespace {

// One visit to the catalog: it is read when the menu's command runs, so that names and places are those of now.
class CItemChange {
public:
    CItemChange(IBrowser& browser, CPropsAssignTree& tree, CatalogKind kind, int64_t id)
        : m_browser(browser)
        , m_tree(tree)
        , m_owner(*tree.window())
        , m_kind(kind)
    {
        Run([&](CDataManager& data) {
            m_branches = ReadBranches(data, kind);
            return true;
        });
        m_way = GetWayTo(m_branches, id);
    }

    void Create()
    {
        const auto make = [this](const CItemNameDlg& dialog) {
            CatalogTreeItem item = dialog.GetItem();
            Change([&](CDataManager& data) { return CreateCatalogItem(data, item, dialog.GetParentId()); }, item);
        };
        if (m_kind == CatalogKind::Collection) {
            CCollectionCreateDlg dialog(&m_owner, m_branches, 0, m_way.empty() ? 0 : m_way.back().id);
            if (dialog.exec() == QDialog::Accepted)
                make(dialog);
        } else {
            CCategoryCreateDlg dialog(
                &m_owner, m_kind, m_branches, m_way.empty() ? CatalogTreeItem{m_kind} : m_way.back());
            if (dialog.exec() == QDialog::Accepted)
                make(dialog);
        }
    }

    void Rename()
    {
        if (m_way.empty())
            return;
        const int64_t parent = m_way.size() > 1 ? m_way[m_way.size() - 2].id : 0;
        CItemNameDlg dialog(&m_owner, Str(126007, "Rename"), Str(126007, "Rename"), m_branches, m_way.back(), parent);
        if (dialog.exec() == QDialog::Accepted && dialog.GetItem().name != m_way.back().name)
            Change([item = m_way.back(), name = dialog.GetItem().name](
                       CDataManager& data) { return RenameCatalogItem(data, item, name); });
    }

    void Delete()
    {
        if (m_way.empty())
            return;
        const CatalogTreeItem& item = m_way.back();
        if (!item.CanBeDeleted()) {
            MirellMessageBox(&m_owner, Str(124005, "The catalog didn't take the change."));
            return;
        }
        const bool isParent = !GetChildren(m_branches, item.id).empty();
        const int question = isParent ? TextId(124012, "Delete “%1” and everything below it?")
                                      : TextId(124011, "Delete “%1”? The pictures stay where they are.");
        if (MirellMessageBox(&m_owner, Str(question).arg(item.name), MessageButtons::OkCancel, MessageIcon::Question,
                {.action = Str(124013, "Delete"), .defaultAnswer = MessageAnswer::Cancel})
            == MessageAnswer::Ok)
            Change([item](CDataManager& data) { return DeleteCatalogItem(data, item); });
    }

    // Below this one; 0: to the top.
    void MoveTo(int64_t parentId)
    {
        const std::vector<CatalogTreeItem> target = GetWayTo(m_branches, parentId);
        const auto isSame = [this](const CatalogTreeItem& other) { return other.IsSame(m_way.back()); };
        const int64_t now = m_way.size() > 1 ? m_way[m_way.size() - 2].id : 0;
        if (m_way.empty() || parentId == now || std::ranges::any_of(target, isSame)
            || (m_kind == CatalogKind::Collection && !target.empty() && !target.back().IsSet()))
            return;
        if (const CatalogBranch* twin = FindChild(GetChildren(m_branches, parentId), m_way.back().name))
            OfferToMerge(twin->item);
        else
            Change([&](CDataManager& data) { return MoveCatalogItem(data, m_way.back(), parentId); }, m_way.back());
    }

private:
    void OfferToMerge(const CatalogTreeItem& twin)
    {
        const CatalogTreeItem& item = m_way.back();
        if (!item.CanBeMergedInto(twin)) {
            MirellMessageBox(&m_owner, Str(124064, "There is already a “%1” here. Rename").arg(item.name));
            return;
        }
        if (MirellMessageBox(&m_owner, Str(124053, "There is already a “%1” here. Merge").arg(item.name),
                MessageButtons::OkCancel, MessageIcon::Question,
                {.action = Str(124054, "Merge"), .defaultAnswer = MessageAnswer::Cancel})
            != MessageAnswer::Ok)
            return;
        const CategoriesMergedUT news(
            m_kind, FindMergers(*FindBranch(m_branches, item.id), *FindBranch(m_branches, twin.id)));
        m_browser.Notify(&news);
        Change(
            [&](CDataManager& data) {
                const CatalogBranches now = ReadBranches(data, m_kind); // others may have changed it meanwhile
                const CatalogBranch *from = FindBranch(now, item.id), *to = FindBranch(now, twin.id);
                return from && to && MergeBranches(data, *from, *to);
            },
            twin);
    }

    bool Run(const std::function<bool(CDataManager&)>& work)
    {
        return CMirellMarqueeProgressDialog::Run(&m_owner,
                   {.title = Str(22364, "Organise"),
                       .work = [&](MP_Callbacks&) { return work(*m_browser.GetDataManager()); },
                       .canCancel = false})
            == ORV_ProgressMarqueeResult::Succeeded;
    }

    // `shown` is what people want to see afterwards; its id may come by the change.
    void Change(const std::function<bool(CDataManager&)>& change, const CatalogTreeItem& shown = {})
    {
        const bool done = Run(change);
        m_tree.Reveal(done ? shown.id : 0);
        m_kind == CatalogKind::Collection ? m_browser.NotifyCollectionsRefresh() : m_browser.NotifyCategoriesRefresh();
        if (!done)
            MirellMessageBox(&m_owner, Str(124005, "The catalog didn't take the change."));
    }

    IBrowser& m_browser;
    CPropsAssignTree& m_tree;
    QWidget& m_owner;
    const CatalogKind m_kind;
    CatalogBranches m_branches;
    std::vector<CatalogTreeItem> m_way; // to the item, which is the last
};

void ShowMenu(CPropsAssignTree& tree, CatalogKind kind, int64_t id, QPoint globalPosition)
{
    QMenu menu;
    const auto add = [&](int command, const QString& text, Qt::Key key, auto clicked) {
        const QString keyText = QKeySequence(key).toString(QKeySequence::NativeText);
        return menu.addAction(
            ThemeIcon(QString::fromLatin1(FindCommand(command)->icon)), text + u'\t' + keyText, &tree, clicked);
    };
    const int newItem = GetNewItemCommand(kind);
    add(newItem, CommandName(newItem, NameStyle::Mnemonic), Qt::Key_Insert, [&, id] { Q_EMIT tree.NewRequested(id); });
    add(Cmd::Rename, Str(59152, "&Rename…"), Qt::Key_F2, [&, id] {
        Q_EMIT tree.RenameRequested(id);
    })->setEnabled(id != 0);
    add(Cmd::Delete, CommandName(Cmd::Delete, NameStyle::Mnemonic), Qt::Key_Delete, [&, id] {
        Q_EMIT tree.DeleteRequested(id);
    })->setEnabled(id != 0);
    menu.addSeparator();
    bool hasBranches = false;
    for (int row = 0; row < tree.topLevelItemCount(); ++row)
        hasBranches |= tree.topLevelItem(row)->childCount() > 0;
    menu.addAction(CommandName(Cmd::ExpandTree, NameStyle::Mnemonic), &tree, &QTreeWidget::expandAll)
        ->setEnabled(hasBranches);
    menu.addAction(CommandName(Cmd::CollapseTree, NameStyle::Mnemonic), &tree, &QTreeWidget::collapseAll)
        ->setEnabled(hasBranches);
    menu.exec(globalPosition);
}

} // namespace

int GetNewItemCommand(CatalogKind kind)
{
    return kind == CatalogKind::Category ? Cmd::NewCategory
        : kind == CatalogKind::Keyword   ? Cmd::NewKeyword
                                         : Cmd::NewCollection;
}

void TakeTreeChanges(IBrowser& browser, CPropsAssignTree& tree, CatalogKind kind)
{
    using Tree = CPropsAssignTree;
    tree.MakeChangeable();
    // Behind the event that asks: dialogs open, and the tree is filled anew.
    const auto later = [&](auto signal, void (CItemChange::*change)()) {
        QObject::connect(
            &tree, signal, &tree,
            [=, &browser, &tree](int64_t id) { (CItemChange(browser, tree, kind, id).*change)(); },
            Qt::QueuedConnection);
    };
    QObject::connect(&tree, &Tree::MenuRequested, &tree,
        [&tree, kind](int64_t id, QPoint place) { ShowMenu(tree, kind, id, place); });
    later(&Tree::NewRequested, &CItemChange::Create);
    later(&Tree::RenameRequested, &CItemChange::Rename);
    later(&Tree::DeleteRequested, &CItemChange::Delete);
    QObject::connect(
        &tree, &Tree::ItemDropped, &tree,
        [=, &browser, &tree](
            int64_t id, const CatalogTreeItem& item) { CItemChange(browser, tree, kind, item.id).MoveTo(id); },
        Qt::QueuedConnection);
    QObject::connect(&tree, &Tree::FilesDropped, &tree, [&browser, &tree](int64_t id, const QStringList& paths) {
        if (const CatalogTreeItem* const item = tree.FindItem(id))
            GiveToFiles(browser, *item, paths);
    });
}
