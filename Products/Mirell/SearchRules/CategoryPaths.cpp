#include "Products/Mirell/SearchRules/CategoryPaths.h"

int64_t FindCategoryByPath(const CatalogBranches& categories, const QString& path)
{
    const CatalogBranch* found = nullptr;
    for (const QString& name : path.split(u'\\', Qt::SkipEmptyParts)) {
        found = FindChild(found ? found->below : categories, name);
        if (!found)
            return 0;
    }
    return found ? found->item.id : 0;
}

QString GetCategoryPath(const CatalogBranches& categories, int64_t id)
{
    QStringList names;
    for (const CatalogTreeItem& category : GetWayTo(categories, id))
        names.append(category.name);
    return names.join(u'\\');
}
