// CatalogBranch: a category, keyword or collection with everything below it, as the catalog had it at one moment.
//
// Values: panes, menus and dialogs each keep their own. A parent id of 0 means the top.
#pragma once

#include "Products/Mirell/CatalogItems/CatalogTreeItem.h"

struct CatalogBranch {
    CatalogTreeItem item;
    std::vector<CatalogBranch> below = {};
};
using CatalogBranches = std::vector<CatalogBranch>;

// In the order of their names. Asks the catalog: call it from a worker.
[[nodiscard]] CatalogBranches ReadBranches(CDataManager& data, CatalogKind kind);

[[nodiscard]] const CatalogBranch* FindBranch(const CatalogBranches& branches, int64_t id); // at any depth
[[nodiscard]] const CatalogBranches& GetChildren(const CatalogBranches& branches, int64_t parentId);
[[nodiscard]] std::vector<CatalogTreeItem> GetWayTo(const CatalogBranches& branches, int64_t id); // top first, to it

// Names that differ only in the case of their letters are one name.
[[nodiscard]] const CatalogBranch* FindChild(const CatalogBranches& siblings, const QString& name);
[[nodiscard]] QString MakeUniqueName(const CatalogBranches& siblings, const QString& name); // "Trips (2)"

constexpr int LongestItemName = 125;
[[nodiscard]] bool IsValidItemName(const QString& name);
[[nodiscard]] QString ToValidItemName(const QString& name); // of a folder, say

// The target gets the pictures of the source and what stands below it; then the source is deleted. On a worker.
bool MergeBranches(CDataManager& data, const CatalogBranch& source, const CatalogBranch& target);
// What goes by that, and what has its pictures then: the two themselves, and those below them of one name.
[[nodiscard]] std::vector<std::pair<int64_t, int64_t>> FindMergers(
    const CatalogBranch& source, const CatalogBranch& target);
