// CFavoritesTree: the folders that a person wants at hand, each with its subfolders.
//
// They are symbolic links in a folder of the user's data. One whose folder is gone stays until it is removed.
#pragma once

#include "Common/Base/Result.h"
#include "Products/Mirell/Trees/CFolderTree.h"

class CFavoritesTree : public CFolderTree {
    Q_OBJECT

public:
    using CFolderTree::CFolderTree;

    // Waits for the disk: call it from a worker.
    static orv::Result<> AddFavorite(const IDirEntry& folder);

protected:
    std::vector<FolderItem> ListRoots() const override;
    DirEntryRefCountPtr GetTopFolder() const override;
};
