#include "Products/Mirell/Trees/CCollectionTree.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCollectionHelper.h"
#include "Common/ThemeLib/Theme.h"

using namespace Qt::StringLiterals;

void CCollectionTree::SetFilter(const QString& text)
{
    if (std::exchange(m_filter, text.trimmed()) != m_filter)
        Read();
}

CBaseCategoryTree::Reader CCollectionTree::GetReader() const
{
    return [filter = m_filter](CDataManager& data) {
        std::vector<Branch> branches;
        if (CCollectionHelper* helper = data.GetCollectionHelper())
            for (const CDBCollectionTree& tree : helper->GetCollectionTrees())
                std::ranges::move(ToBranches(tree,
                                      [](const CDBCollectionRec& collection) {
                                          return CatalogTreeItem{CatalogKind::Collection, collection.COL_ID,
                                              collection.NAME, 0, collection.ATTRIBS};
                                      }),
                    std::back_inserter(branches));
        SortByName(branches);

        const std::function<bool(Branch&)> fits = [&](Branch& branch) {
            std::erase_if(branch.below, [&](Branch& below) { return !fits(below); });
            return !branch.below.empty() || branch.item.name.contains(filter, Qt::CaseInsensitive);
        };
        if (!filter.isEmpty())
            std::erase_if(branches, [&](Branch& branch) { return !fits(branch); });
        return branches;
    };
}

QIcon CCollectionTree::GetIcon(const CatalogTreeItem& item) const
{
    const QString icon = item.attributes & CollectionAttribute::Target ? u"bullseye"_s
        : item.attributes & CollectionAttribute::Smart                 ? u"lightning-charge"_s
        : item.attributes & CollectionAttribute::Set                   ? u"box"_s
                                                                       : u"collection"_s;
    return ThemeIcon(icon, CheckedIcon::Plain);
}
