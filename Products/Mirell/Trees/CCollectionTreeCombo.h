// CCollectionTreeCombo: the places where a collection can stand: the top, and every set.
#pragma once

#include "Products/Mirell/CatalogItems/CatalogBranch.h"

#include <QComboBox>

class CCollectionTreeCombo : public QComboBox {
    Q_OBJECT

public:
    explicit CCollectionTreeCombo(const CatalogBranches& collections);

    void SelectCollection(int64_t id); // nothing changes when it isn't a set
    [[nodiscard]] int64_t GetCollectionId() const { return currentData().toLongLong(); } // 0: the top

private:
    void AddSets(const CatalogBranches& collections, int level);
};
