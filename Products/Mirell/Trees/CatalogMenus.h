// Menus of all categories, keywords or collections.
#pragma once

#include "Products/Mirell/Trees/CatalogBranch.h"

class IBrowser;
class QAction;
class QMenu;

using CatalogItemChosen = std::function<void(const CatalogTreeItem&)>;
using CatalogActionMade = std::function<void(QAction&, const CatalogTreeItem&)>; // to tick or dim it

// Puts them before what the menu has, in place of those of an earlier call. They come as soon as the catalog has
// answered. An item with others below it is a sub-menu that begins with the item itself.
void FillCatalogMenu(
    QMenu& menu, IBrowser& browser, CatalogKind kind, CatalogItemChosen onChosen, CatalogActionMade onMade = {});
