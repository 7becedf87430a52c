// CCategoryTree: what a catalog knows to sort pictures by, as a tree: categories, keywords, ratings, colour labels, and
// a few questions that people ask often.
#pragma once

#include "Products/Mirell/Trees/CBaseCategoryTree.h"
#include "Products/Mirell/ViewFilter/CatalogSelection.h"

class CCategoryTree : public CBaseCategoryTree {
    Q_OBJECT

public:
    using CBaseCategoryTree::CBaseCategoryTree;
    [[nodiscard]] static CatalogBranches ReadCatalog(CDataManager& dataManager);
    [[nodiscard]] static CatalogTreeItem SavedSearchItem(const QString& name);

    // The texts that name the headings.
    static constexpr int Categories = 1389, Keywords = 18079, SavedSearches = 123031;
    static constexpr int Ratings = 124002, Labels = 124003, Specials = 124062;
    static constexpr int Headings[] = {Categories, Keywords, Ratings, Labels, SavedSearches, Specials};

    // Between rows and what the view filter understands.
    [[nodiscard]] CatalogSelection ToSelection(const QModelIndexList& rows) const;
    [[nodiscard]] QModelIndexList ToRows(const CatalogSelection& selection) const;
};
