// CCollectionTree: the collections of a catalog: pictures that people gathered, and the sets that hold collections.
#pragma once

#include "Products/Mirell/Trees/CBaseCategoryTree.h"

class CCollectionTree : public CBaseCategoryTree {
    Q_OBJECT

public:
    using CBaseCategoryTree::CBaseCategoryTree;

    // Only those whose names contain the text, and what holds them.
    void SetFilter(const QString& text);

protected:
    Reader GetReader() const override;
    QIcon GetIcon(const CatalogTreeItem& item) const override;

private:
    QString m_filter;
};
