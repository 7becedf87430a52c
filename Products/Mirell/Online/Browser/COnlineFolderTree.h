// COnlineFolderTree: the folders of the online storage, below one that has its name. Their icons tell who can see them,
// and which ones are kept the same on this computer.
#pragma once

#include "Products/Mirell/Places/CFolderTree.h"

class COnlineFolderTree final : public CFolderTree {
    Q_OBJECT

public:
    using CFolderTree::CFolderTree;

    QVariant data(const QModelIndex& index, int role) const override;
    void ShowStates(); // again

protected:
    std::vector<FolderItem> ListRoots() const override;
};
