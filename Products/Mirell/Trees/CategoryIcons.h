// The icons that a category at the top can have. What stands below it has the plain one.
#pragma once

#include <QString>

#include <span>

struct CategoryIcon {
    int id; // in the catalog
    const char* icon;
    int name; // the number of a text
};
[[nodiscard]] std::span<const CategoryIcon> GetCategoryIcons();
[[nodiscard]] const CategoryIcon& FindCategoryIcon(int id); // else the plain one
