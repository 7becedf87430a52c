// CCategoryTree: what a catalog knows to sort pictures by, as a tree: categories, keywords, people, ratings, colour
// labels, and a few questions that people ask often.
#pragma once

#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Trees/CBaseCategoryTree.h"
#include "Products/Mirell/ViewFilter/CatalogSelection.h"

class CCategoryTree : public CBaseCategoryTree {
    Q_OBJECT

public:
    using CBaseCategoryTree::CBaseCategoryTree;
    [[nodiscard]] static CatalogBranches ReadCatalog(CDataManager& dataManager);
    [[nodiscard]] static CatalogTreeItem SavedSearchItem(const QString& name);

    // The texts that name the headings.
    static constexpr int Categories = orv::TextId(1389, "Categories"), Keywords = orv::TextId(18079, "Keywords"),
                         SavedSearches = orv::TextId(123031, "Saved searches");
    static constexpr int Ratings = orv::TextId(124002, "Ratings"), Labels = orv::TextId(124003, "Labels"),
                         People = orv::TextId(1209, "People"), Specials = orv::TextId(124062, "Special items");
    static constexpr int Headings[] = {Categories, Keywords, People, Ratings, Labels, SavedSearches, Specials};

    // Between rows and what the view filter understands.
    [[nodiscard]] CatalogSelection ToSelection(const QModelIndexList& rows) const;
    [[nodiscard]] QModelIndexList ToRows(const CatalogSelection& selection) const;
};
