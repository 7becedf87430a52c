// CategoriesMergedUT: a category, keyword or collection is about to become another one. Whoever keeps its id keeps the
// other one from then on, if this one has gone.
#pragma once

#include "Common/Utils/Observable.h"
#include "Products/Mirell/CatalogItems/CatalogTreeItem.h"

struct CategoriesMergedUT : orv::UpdateType {
    CategoriesMergedUT(CatalogTreeItem from, CatalogTreeItem into)
        : UpdateType(orv::Notification::CategoriesMerged)
        , source(std::move(from))
        , target(std::move(into))
    {
    }

    CatalogTreeItem source, target;
};
