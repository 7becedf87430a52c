// CategoriesMergedUT: categories, keywords or collections are about to become others. Whoever keeps the id of one keeps
// the other one's from then on, if the first has gone.
#pragma once

#include "Common/Utils/Observable.h"
#include "Products/Mirell/CatalogItems/CatalogTreeItem.h"

struct CategoriesMergedUT : orv::UpdateType {
    CategoriesMergedUT(CatalogKind kindOfAll, std::vector<std::pair<int64_t, int64_t>> mergers)
        : UpdateType(orv::Notification::CategoriesMerged)
        , kind(kindOfAll)
        , ids(std::move(mergers))
    {
    }

    CatalogKind kind;
    std::vector<std::pair<int64_t, int64_t>> ids; // what goes, and what has its pictures then
};
