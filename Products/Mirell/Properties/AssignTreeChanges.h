// What people do to the categories, keywords and collections themselves in the trees of the properties pane: make,
// name, move and delete them, by menu, key and mouse; and give them to files that are dropped there.
#pragma once

#include "Products/Mirell/CatalogItems/CatalogTreeItem.h"

class CPropsAssignTree;
class IBrowser;

[[nodiscard]] int GetNewItemCommand(CatalogKind kind);
void TakeTreeChanges(IBrowser& browser, CPropsAssignTree& tree, CatalogKind kind);
