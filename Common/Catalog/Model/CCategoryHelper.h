// CCategoryHelper: the category trees of a catalog and the pictures in them.
//
// Every operation asks the catalog: call it from a worker. The answers tell whether the catalog did it.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Catalog/Records/CDBIDVector.h"
#include "Common/Catalog/Records/TreeRecords.h"

#include <map>

class CDatabaseAccess;

// One tree: the top category has the root's name.
struct CategoryTree {
    CDBCategoryRootRec root;
    CDBCategoryTree categories; // parents before their children
};

class CCategoryHelper {
public:
    CCategoryHelper(CDataManager& dataManager, CDatabaseAccess& database);

    // Pictures that the catalog doesn't have are added to it.
    bool AssignEntries(int64_t categoryID, const CDirRefTable& entries, const std::stop_token& quit = {});
    bool RemoveEntries(int64_t categoryID, const CDirRefTable& entries);
    bool UncategorizeEntries(const CDirRefTable& entries); // from all categories
    std::map<int64_t, LinkStatus> GetEntryCategories(const CDirRefTable& entries);

    std::vector<CategoryTree> GetCategoryTrees(); // a new catalog gets the default ones
    bool GetCategoryInfo(int64_t categoryID, CDBCategoryRec& category);

    // Parent 0: a tree of its own, with this icon. The new category comes back with its ids.
    bool CreateCategory(int64_t parentID, const QString& name, CDBCategoryRec& category, int iconID = 0);
    bool RenameCategory(int64_t categoryID, const QString& name);
    bool MoveCategory(int64_t categoryID, int64_t newParentID);
    bool CopyCategory(int64_t categoryID, int64_t newParentID, int64_t& copyID, int iconID = 0);
    bool MergeCategories(int64_t sourceID, int64_t targetID); // the source's pictures also get the target
    bool DeleteCategory(int64_t categoryID);                  // with all below it; the pictures stay
    bool SetRootIconID(int64_t rootID, int iconID);

private:
    bool CreateDefaultRoots();
    int64_t AddRoot(const QString& name, int iconID, int64_t* topCategoryID);

    CDataManager& m_dataManager;
    CDatabaseAccess& m_database;
};
