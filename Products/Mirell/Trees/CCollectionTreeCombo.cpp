#include "Products/Mirell/Trees/CCollectionTreeCombo.h"

#include "Common/Utils/ResourceLibrary.h"

CCollectionTreeCombo::CCollectionTreeCombo(const CatalogBranches& collections)
{
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    addItem(orv::Str(124006, "At the top"), qlonglong(0));
    AddSets(collections, 0);
}

void CCollectionTreeCombo::AddSets(const CatalogBranches& collections, int level)
{
    constexpr QChar emSpace(0x2003);
    for (const CatalogBranch& branch : collections)
        if (branch.item.IsSet()) {
            addItem(QString(level, emSpace) + branch.item.name, qlonglong(branch.item.id));
            AddSets(branch.below, level + 1);
        }
}

void CCollectionTreeCombo::SelectCollection(int64_t id)
{
    if (const int index = findData(qlonglong(id)); index >= 0)
        setCurrentIndex(index);
}
