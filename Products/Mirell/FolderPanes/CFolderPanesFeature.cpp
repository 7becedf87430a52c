// CFolderPanesFeature: the panes of the Manage window with the folders of the computer and the favourites.
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Products/Mirell/FolderPanes/Commands.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/ManagePane.h"
#include "Products/Mirell/Trees/AddToFavorites.h"
#include "Products/Mirell/Trees/CFavoritesTreeBar.h"
#include "Products/Mirell/Trees/CFolderTreeCtrl.h"
#include "Products/Mirell/Trees/Commands.h"

namespace {

const char* GetTaskContext(const DirEntryRefCountPtr& folder)
{
    if (!folder)
        return "NoFolder";
    if (folder->IsLink() || !folder->IsFolder())
        return "FolderLink";
    return folder->IsOnUnmountedVolume() ? "OfflineFolder" : "Folder";
}

ManagePane WithTree(CFolderTreeBar* bar, ManagePane pane)
{
    pane.bar = bar;
    pane.source = EntrySource::TreeFolder;
    pane.entries = [bar](IBrowser::Which) { return CDirRefTable({bar->GetTreeCtrl()->GetTargetFolder()}); };
    pane.target = [bar] { return bar->GetTreeCtrl(); };
    return pane;
}

class CFolderPanesFeature : public IManageFeature {
public:
    explicit CFolderPanesFeature(IManageHost& host)
    {
        host.AddPane(WithTree(new CFolderTreeBar(host),
            {.id = Cmd::FoldersPane,
                .goTo = Cmd::GoToFolders,
                .place = {Qt::LeftDockWidgetArea},
                .rank = 10,
                .size = {250, 700},
                .focus = FocusPaneId::FolderTree,
                .taskContext = [&host] { return GetTaskContext(host.GetFocusedEntry()); },
                .helpTopic = Topic::Folders}));
        auto* favorites = new CFavoritesTreeBar(host);
        host.AddPane(WithTree(favorites,
            {.id = Cmd::FavoritesPane,
                .goTo = Cmd::GoToFavorites,
                .place = {Qt::LeftDockWidgetArea, Cmd::FoldersPane, PanePlace::Closed},
                .rank = 40,
                .focus = FocusPaneId::Favorites}));

        const auto isPrivate = [](const DirEntryRefCountPtr& entry) { // whose names nobody finds here
            return entry && CPrivateFolderRoot::IsPrivate(*entry);
        };
        const auto add = [&host, favorites, isPrivate] {
            CDirRefTable entries = host.GetEntries(EntrySource::Selection);
            if (entries.IsEmpty())
                entries.Add(host.GetSingleFolder());
            entries.RemoveIf(isPrivate); // a basket may hold some among others
            AddToFavorites(host, entries, [favorites] { favorites->ShowAndActivate(); });
        };
        On(Cmd::AddToFavorites, add, [&host, isPrivate](CmdUI& ui) {
            const DirEntryRefCountPtr folder = host.GetTargetFolder();
            ui.enabled = !isPrivate(folder) && !isPrivate(host.GetFocusedEntry())
                && (folder || host.GetSelectionProperties().hasFiles);
        });
    }
};

} // namespace

void JoinFolderPanes()
{
    AddManageFeature<CFolderPanesFeature>();
}
