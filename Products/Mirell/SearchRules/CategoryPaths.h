// Between the ids of categories and the paths by which searches and imports name them: "Places\Lakes".
#pragma once

#include "Products/Mirell/CatalogItems/CatalogBranch.h"

[[nodiscard]] int64_t FindCategoryByPath(const CatalogBranches& categories, const QString& path); // 0: there is none
[[nodiscard]] QString GetCategoryPath(const CatalogBranches& categories, int64_t id); // empty: there is none
