// CCategoryTree: what a catalog knows to sort pictures by, as a tree: categories, keywords, ratings, colour labels, and
// a few questions that people ask often.
#pragma once

#include "Products/Mirell/Trees/CBaseCategoryTree.h"
#include "Products/Mirell/ViewFilter/CatalogSelection.h"

class CCategoryTree : public CBaseCategoryTree {
    Q_OBJECT

public:
    using CBaseCategoryTree::CBaseCategoryTree;

    // The texts that name the headings below which people make their own.
    static constexpr int Categories = 1389, Keywords = 18079, SavedSearches = 123031;

    // Between rows and what the view filter understands.
    [[nodiscard]] CatalogSelection ToSelection(const QModelIndexList& rows) const;
    [[nodiscard]] QModelIndexList ToRows(const CatalogSelection& selection) const;

protected:
    Reader GetReader() const override { return ReadCatalog; }
    QIcon GetIcon(const CatalogTreeItem& item) const override;

private:
    [[nodiscard]] static std::vector<Branch> ReadCatalog(CDataManager& dataManager);
};
