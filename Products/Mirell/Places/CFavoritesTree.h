// CFavoritesTree: the folders that a person wants at hand, each with its subfolders.
//
// They are symbolic links in a folder of the user's data. One whose folder is gone stays until it is removed.
#pragma once

#include "Common/Base/Result.h"
#include "Products/Mirell/Places/CFolderTree.h"

class CFavoritesTree : public CFolderTree {
    Q_OBJECT

public:
    using CFolderTree::CFolderTree;

    [[nodiscard]] static bool IsGroup(const QString& folder); // it takes links only: nobody looks for pictures there

    // These wait for the disk: call them from a worker.
    static orv::Result<> AddFavorite(const IDirEntry& folder); // once
    static orv::Result<> RenameFavorite(const QString& link, const QString& name);
    static orv::Result<> RemoveFavorite(const QString& link);
    static orv::Result<> FollowMove(const QString& from, const QString& to); // of a folder, with all inside it
    static orv::Result<> FollowFile(const QString& from, const QString& to);
    static orv::Result<> Forget(const std::function<bool(const QString& path)>& goes); // folders and single files
    // Single files stand in groups: folders of links, which are favourites themselves.
    [[nodiscard]] static QStringList ListGroups();
    [[nodiscard]] static orv::Result<QString> MakeGroup(const QString& name); // its path; it may be there already

protected:
    std::vector<FolderItem> ListRoots() const override;
    DirEntryRefCountPtr GetTopFolder() const override;
};
