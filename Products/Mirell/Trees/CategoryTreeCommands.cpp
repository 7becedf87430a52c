// What people do to categories, keywords and collections alike: assign, rename, delete, move, copy, merge.
#include "Common/Settings/CCategoryTreeOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/CatalogItems/CategoriesMergedUT.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Trees/Assignment.h"
#include "Products/Mirell/Trees/CBaseCategoryTreeCtrl.h"
#include "Products/Mirell/Trees/CCategoryTreeChooserDlg.h"
#include "Products/Mirell/Trees/CItemNameDlg.h"
#include "Products/Mirell/Trees/Commands.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QApplication>
#include <QClipboard>
#include <QMimeData>

using namespace Qt::StringLiterals;
using orv::Str;
using orv::TextId;

namespace {

constexpr auto s_isCut = "application/x-mirell-catalog-item-is-cut"_L1;

bool IsAtOrBelow(const CBaseCategoryTree& tree, QModelIndex row, const CatalogTreeItem& item)
{
    while (row.isValid() && !tree.GetItem(row).IsSame(item))
        row = row.parent();
    return row.isValid();
}

} // namespace

void CBaseCategoryTreeCtrl::TakeItemCommands()
{
    for (const auto what : {Assignment::Give, Assignment::Take})
        On(
            what == Assignment::Give ? Cmd::GiveToPictures : Cmd::TakeFromPictures,
            [this, what] { ChangeAssignment(m_browser, GetTarget(), GetSelectedPictures(), what); },
            [this, what](CmdUI& ui) {
                const CatalogTreeItem item = GetTarget();
                if (item.kind == CatalogKind::Collection)
                    ui.text = Str(what == Assignment::Give ? TextId(124022, "Add the selected pictures")
                                                           : TextId(124023, "Remove the selected pictures"));
                ui.enabled = item.TakesPictures() && (what == Assignment::Give || item.IsOwn())
                    && m_browser.GetSelectionProperties(EntrySource::ItemSelection).TakesCatalogValues();
            });
    On(
        Cmd::Rename, [this] { edit(GetTargetIndex()); }, [this](CmdUI& ui) { ui.enabled = GetTarget().HasOwnName(); });
    for (const int remove : {Cmd::Delete, Cmd::DeleteCollection})
        On(
            remove, [this] { DeleteTarget(); }, [this](CmdUI& ui) { ui.enabled = GetTarget().CanBeDeleted(); });
    On(
        Cmd::MergeInto, [this] { MergeTarget(); },
        [this](
            CmdUI& ui) { ui.enabled = GetTarget().CanBeDeleted() && GetTarget().IsOwn() && !GetTarget().IsSmart(); });

    const auto hasChildren = [this](CmdUI& ui) { ui.enabled = m_tree->hasChildren(GetTargetIndex()); };
    On(
        Cmd::ExpandTree, [this] { expandRecursively(GetTargetIndex()); }, hasChildren);
    On(
        Cmd::CollapseTree, [this] { CollapseRecursively(GetTargetIndex()); }, hasChildren);
}

// Items travel as they do when they are dragged. Files that are pasted are assigned.
void CBaseCategoryTreeCtrl::TakeClipboardCommands()
{
    for (const int command : {Cmd::Cut, Cmd::Copy})
        On(
            command,
            [this, command] {
                QMimeData* const data = MakeCatalogMimeData(GetTarget());
                if (command == Cmd::Cut)
                    data->setData(s_isCut, "1");
                QApplication::clipboard()->setMimeData(data);
            },
            [this](CmdUI& ui) { ui.enabled = GetTarget().IsOwn(); });

    const auto action = [this] {
        const QMimeData* const data = QApplication::clipboard()->mimeData();
        return data ? ChooseDropAction(*data, GetTargetIndex(), Qt::CopyAction | Qt::MoveAction,
                   data->hasFormat(s_isCut) ? Qt::NoModifier : Qt::ControlModifier)
                    : Qt::IgnoreAction;
    };
    On(
        Cmd::Paste,
        [this, action] {
            const Qt::DropAction paste = action();
            if (paste != Qt::IgnoreAction)
                Drop(*QApplication::clipboard()->mimeData(), GetTargetIndex(), paste);
            if (paste == Qt::MoveAction)
                QApplication::clipboard()->clear();
        },
        [action](CmdUI& ui) { ui.enabled = action() != Qt::IgnoreAction; });
}

void CBaseCategoryTreeCtrl::RenameItem(const CatalogTreeItem& item, const QString& name)
{
    const CatalogBranches branches = m_tree->GetBranches(item.kind);
    if (CheckItemName(
            this, item.kind, name, GetChildren(branches, m_tree->GetParentId(m_tree->FindItem(item))), item.name))
        Change([item, name](CDataManager& data) { return RenameCatalogItem(data, item, name); },
            [this, item, name] { // it stands elsewhere now
                if (m_tree->GetItem(currentIndex()).IsSame(item))
                    Reveal({item.kind, item.id, name});
            });
}

// What is chosen may have other items below it now, and with them other pictures.
void CBaseCategoryTreeCtrl::ShowAgain()
{
    if (selectionModel()->hasSelection())
        m_browser.GetViewFilter()->FilterAgain();
}

// An empty one goes without a question.
void CBaseCategoryTreeCtrl::DeleteTarget()
{
    const CatalogTreeItem item = GetTarget();
    const bool isCollection = item.kind == CatalogKind::Collection;
    const auto deleteAfter = [this, item](const QString& question) {
        if (question.isEmpty()
            || MirellMessageBox(this, question, MessageButtons::OkCancel, MessageIcon::Question,
                   {.action = Str(124013, "Delete"),
                       .title = item.name,
                       .picture = u"trash3"_s,
                       .defaultAnswer = MessageAnswer::Cancel})
                == MessageAnswer::Ok)
            Change([item](CDataManager& data) { return DeleteCatalogItem(data, item); }, [this] { ShowAgain(); });
    };
    const auto options = m_browser.GetOptions()->Get<orv::CCategoryTreeOptions>();
    if (options->categoryConfirmDelWithSubDirs && m_tree->hasChildren(GetTargetIndex()))
        return deleteAfter(isCollection ? Str(23434, "This collection contains other collections.")
                                        : Str(124012, "Delete “%1” and everything below it?").arg(item.name));
    if (!options->categoryConfirmDelWithAssigned)
        return deleteAfter({});
    if (item.IsSmart()) // its rules were work, whatever they find
        return deleteAfter(Str(124011, "Delete “%1”? The pictures stay where they are.").arg(item.name));
    m_threads.Start(u"Look for pictures"_s, [=, port = m_port, data = m_browser.GetDataManager()](auto&) {
        const QString question = isCollection
            ? Str(23435, "This collection contains files.")
            : Str(124011, "Delete “%1”? The pictures stay where they are.").arg(item.name);
        port.Post([=, isUsed = IsCatalogItemUsed(*data, item)] { deleteAfter(isUsed ? question : QString()); });
    });
}

// Moving and copying

bool CBaseCategoryTreeCtrl::CanPlace(const CatalogTreeItem& item, const QModelIndex& target, Transfer transfer) const
{
    const QModelIndex row = m_tree->FindItem(item);
    if (!item.IsOwn() || !row.isValid() || IsAtOrBelow(*m_tree, target, item))
        return false;
    const CatalogTreeItem& parent = m_tree->GetItem(target);
    const bool isTop = IsTopOf(item, target);
    if (!isTop && (parent.kind != item.kind || (item.kind == CatalogKind::Collection && !parent.IsSet())))
        return false;
    if (m_tree->GetParentId(row) == (isTop ? 0 : parent.id))
        return false;
    for (int i = 0; i < m_tree->rowCount(target); ++i)
        if (const CatalogTreeItem& twin = m_tree->GetItem(m_tree->index(i, 0, target));
            twin.name.compare(item.name, Qt::CaseInsensitive) == 0)
            return transfer == Transfer::Move && item.kind != CatalogKind::Collection
                && !IsAtOrBelow(*m_tree, row, twin);
    return true;
}

void CBaseCategoryTreeCtrl::Place(const CatalogTreeItem& item, const QModelIndex& target, Transfer transfer)
{
    if (!CanPlace(item, target, transfer))
        return;
    const int64_t parentId = IsTopOf(item, target) ? 0 : m_tree->GetItem(target).id;
    const CatalogBranches branches = m_tree->GetBranches(item.kind);
    if (const CatalogBranch* twin = FindChild(GetChildren(branches, parentId), item.name)) {
        if (MirellMessageBox(this, Str(124053, "There is already a “%1” here.").arg(item.name),
                MessageButtons::OkCancel, MessageIcon::Question,
                {.action = Str(124054, "Merge"), .defaultAnswer = MessageAnswer::Cancel})
            == MessageAnswer::Ok)
            Merge(item, twin->item);
        return;
    }
    Change(
        [=](CDataManager& data) {
            return transfer == Transfer::Copy ? CopyCatalogItem(data, item, parentId)
                                              : MoveCatalogItem(data, item, parentId);
        },
        [=, this] {
            const CatalogBranches now = m_tree->GetBranches(item.kind);
            if (const CatalogBranch* placed = FindChild(GetChildren(now, parentId), item.name))
                Reveal(placed->item);
            ShowAgain();
        });
}

// Merging

void CBaseCategoryTreeCtrl::MergeTarget()
{
    const CatalogTreeItem item = GetTarget();
    CCategoryTreeChooserDlg chooser(this, Str(124055, "Merge “%1” into").arg(item.name), Str(124054, "Merge"),
        m_tree->GetBranches(item.kind), [&](const CatalogTreeItem& other) {
            return item.CanBeMergedInto(other) && !IsAtOrBelow(*m_tree, m_tree->FindItem(other), item);
        });
    chooser.AddNote(Str(124056, "The one that you choose gets the pictures").arg(item.name));
    if (chooser.exec() == QDialog::Accepted)
        Merge(item, chooser.GetItem());
}

void CBaseCategoryTreeCtrl::Merge(const CatalogTreeItem& source, const CatalogTreeItem& target)
{
    const CatalogBranches all = m_tree->GetBranches(source.kind);
    if (const CatalogBranch* from = FindBranch(all, source.id), *to = FindBranch(all, target.id); from && to) {
        const CategoriesMergedUT news(source.kind, FindMergers(*from, *to));
        m_browser.Notify(&news);
    }
    Change(
        [source, target](CDataManager& data) {
            const CatalogBranches branches = ReadBranches(data, source.kind);
            const CatalogBranch *from = FindBranch(branches, source.id), *to = FindBranch(branches, target.id);
            return from && to && MergeBranches(data, *from, *to);
        },
        [this, target] {
            Reveal(target);
            ShowAgain();
        });
}
