// Menus of all categories, keywords or collections.
//
// They stand before what the menu has, in place of those of an earlier call, as soon as the catalog has answered. An
// item with others below it is a sub-menu that begins with the item itself. More than a screen holds are divided into
// sub-menus by their names. "Find…" stands first, at once, for the keyboard.
#pragma once

#include "Products/Mirell/CatalogItems/CatalogBranch.h"

class IBrowser;
class QAction;
class QMenu;

using CatalogItemChosen = std::function<void(const CatalogTreeItem&)>;
using CatalogActionMade = std::function<void(QAction&, const CatalogTreeItem&)>; // to tick or dim it

void FillCatalogMenu(
    QMenu& menu, IBrowser& browser, CatalogKind kind, CatalogItemChosen onChosen, CatalogActionMade onMade = {});

// Gives these pictures what is chosen. What all of them have is ticked, and choosing it takes it away.
void FillAssignmentMenu(QMenu& menu, IBrowser& browser, CatalogKind kind, const CDirRefTable& pictures);
