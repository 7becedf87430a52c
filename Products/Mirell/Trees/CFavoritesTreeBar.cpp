#include "Products/Mirell/Trees/CFavoritesTreeBar.h"

#include "Products/Mirell/Trees/CFavoritesTreeCtrl.h"

CFolderTreeCtrl* CFavoritesTreeBar::MakeTree()
{
    return new CFavoritesTreeCtrl(GetBrowser(), this);
}
