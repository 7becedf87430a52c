// What a right click on the categories, keywords and collections of the properties pane offers.
#pragma once

#include "Products/Mirell/CatalogItems/CatalogTreeItem.h"

class CPropsAssignTree;
class IBrowser;

// `id`: of the item under the pointer; 0: none.
void ShowAssignTreeMenu(IBrowser& browser, CPropsAssignTree& tree, CatalogKind kind, int64_t id, QPoint globalPosition);
