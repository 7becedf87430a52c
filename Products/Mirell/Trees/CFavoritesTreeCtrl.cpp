#include "Products/Mirell/Trees/CFavoritesTreeCtrl.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/ThemeLib/Controls/EmptyHint.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Places/CFavoritesTree.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Trees/Commands.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QWindow>

using namespace Qt::StringLiterals;
using orv::Str;
using orv::TextId;

CFavoritesTreeCtrl::CFavoritesTreeCtrl(IBrowser& browser, QWidget* parent)
    : CFolderTreeCtrl(browser, new CFavoritesTree(*browser.GetDataManager(), *browser.GetOptions(), nullptr), parent)
{
    connect(&GetTree(), &CFolderTree::LinkRenameWanted, this, [this](const QString& link, const QString& name) {
        Change([=] { return CFavoritesTree::RenameFavorite(link, name).has_value(); },
            TextId(124059, "The favourite can't have this name."));
    });

    // Their folders aren't watched, as any of them may lie on a drive that sleeps: they are looked for when people
    // come.
    connect(qApp, &QGuiApplication::focusWindowChanged, &GetTree(), &CFolderTree::RefreshTop);
    connect(browser.GetViewFilter(), &CViewFilter::StateChanged, &GetTree(), &CFolderTree::RefreshTop);

    ShowWhenEmpty(*this,
        EmptyState(u"star"_s, Str(124057, "No favourites yet"), Str(124058, "Drag a folder here to have it at hand.")));
}

CFavoritesTreeCtrl::~CFavoritesTreeCtrl()
{
    m_port.Close();
}

// "Delete" on a favourite takes it from the list; below it, the commands mean folders as everywhere.
bool CFavoritesTreeCtrl::OnCmdMsg(int id, CmdUI* ui)
{
    const QString link = GetTree().GetLink(GetChosenIndex());
    if (link.isEmpty() || (id != Cmd::Delete && id != Cmd::AddToFavorites))
        return CFolderTreeCtrl::OnCmdMsg(id, ui);
    if (ui && id == Cmd::Delete)
        ui->text = Str(124019, "Remove from the favourites");
    else if (ui)
        ui->enabled = false; // it is one
    else if (id == Cmd::Delete)
        Change([link] { return CFavoritesTree::RemoveFavorite(link).has_value(); },
            TextId(124020, "The favourite couldn't be removed."));
    return true;
}

void CFavoritesTreeCtrl::Change(std::function<bool()> change, int failureText)
{
    m_threads.Start(u"Change favourites"_s, [this, port = m_port, change = std::move(change), failureText](auto&) {
        port.Post([this, failureText, done = change()] {
            GetTree().RefreshAll();
            if (!done)
                MirellMessageBox(this, Str(failureText));
        });
    });
}

// Dragging and dropping

// Who drags a favourite means to sort the list, not to move its folder into another one.
QMimeData* CFavoritesTreeCtrl::MakeMimeData(const QModelIndexList& items) const
{
    const bool hasFavorite
        = std::ranges::any_of(items, [](const QModelIndex& item) { return !item.parent().isValid(); });
    return hasFavorite ? nullptr : CFolderTreeCtrl::MakeMimeData(items);
}

CDirRefTable CFavoritesTreeCtrl::GetDroppedFolders(const QMimeData& data) const
{
    CDirRefTable folders;
    for (const QString& path : GetFilePaths(data)) {
        const DirEntryRefCountPtr entry = GetBrowser().GetDataManager()->GetEntryForPath(path);
        if (!entry || !entry->IsFolder() || CPrivateFolderRoot::IsPrivate(*entry)) // whose names nobody finds here
            return {};
        folders.Add(entry);
    }
    return folders;
}

Qt::DropAction CFavoritesTreeCtrl::ChooseDropAction(
    const QMimeData& data, const QModelIndex& target, Qt::DropActions possible, Qt::KeyboardModifiers modifiers) const
{
    if (target.isValid())
        return CFolderTreeCtrl::ChooseDropAction(data, target, possible, modifiers);
    return GetDroppedFolders(data).IsEmpty() ? Qt::IgnoreAction
        : possible & Qt::LinkAction          ? Qt::LinkAction
                                             : Qt::CopyAction;
}

void CFavoritesTreeCtrl::Drop(const QMimeData& data, const QModelIndex& target, Qt::DropAction action)
{
    if (target.isValid())
        return CFolderTreeCtrl::Drop(data, target, action);
    Change(
        [folders = GetDroppedFolders(data)] {
            return std::ranges::all_of(
                folders, [](const auto& folder) { return CFavoritesTree::AddFavorite(*folder).has_value(); });
        },
        TextId(124021, "The favourite couldn't be added."));
}
