#include "Common/Catalog/Model/CCategoryHelper.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/EntryAssets.h"
#include "Common/Utils/ResourceLibrary.h"

using Request = CDatabaseRequestManager;

namespace {

constexpr int PlainIcon = 18216;

} // namespace

CCategoryHelper::CCategoryHelper(CDataManager& dataManager, CDatabaseAccess& database)
    : m_dataManager(dataManager)
    , m_database(database)
{
}

// ---- pictures

bool CCategoryHelper::AssignEntries(int64_t categoryID, const CDirRefTable& entries, const std::stop_token& quit)
{
    return AddAssignments(m_dataManager, entries, quit,
        [&](const CDBIDVector& ids) { return m_database.Do(Request::AddAssetsToCategory, categoryID, ids); });
}

bool CCategoryHelper::RemoveEntries(int64_t categoryID, const CDirRefTable& entries)
{
    return ChangeAssignments(m_dataManager, FindAssets(entries),
        [&](const CDBIDVector& ids) { return m_database.Do(Request::RemoveAssetsFromCategory, categoryID, ids); });
}

bool CCategoryHelper::UncategorizeEntries(const CDirRefTable& entries)
{
    return ChangeAssignments(m_dataManager, FindAssets(entries),
        [&](const CDBIDVector& ids) { return m_database.Do(Request::UncategorizeAssets, ids); });
}

std::map<int64_t, LinkStatus> CCategoryHelper::GetEntryCategories(const CDirRefTable& entries)
{
    std::map<int64_t, LinkStatus> status;
    const CatalogedEntries assets = FindAssets(entries);
    if (!assets.ids.IsEmpty()
        && m_database.Insist(Request::GetCategoryStatusList, assets.ids, status) != CatalogResult::Done)
        status.clear();
    return status;
}

// ---- trees

int64_t CCategoryHelper::AddRoot(const QString& name, int iconID, int64_t* topCategoryID)
{
    CDBCategoryRootRec root;
    root.NAME = name;
    root.ICON_ID = iconID ? iconID : PlainIcon;
    int64_t top = 0;
    const CatalogResult added = m_database.Ask(Request::AddCategoryRoot, root, topCategoryID != nullptr, top);
    CCatalogAnswers::Note(added);
    if (added != CatalogResult::Done)
        return 0;
    if (topCategoryID)
        *topCategoryID = top;
    return root.CAT_ROOTID;
}

bool CCategoryHelper::CreateDefaultRoots()
{
    constexpr std::pair<int, int> defaults[]
        = {{orv::TextId(18086, "Albums"), 18213}, {orv::TextId(18087, "Family and friends"), 18214},
            {orv::TextId(18088, "Places"), 18215}, {orv::TextId(18089, "Various"), 18216}};
    int64_t top = 0;
    return std::all_of(std::begin(defaults), std::end(defaults),
        [&](const auto& text) { return AddRoot(orv::Str(text.first), text.second, &top) != 0; });
}

std::vector<CategoryTree> CCategoryHelper::GetCategoryTrees()
{
    CollectionClass<CDBCategoryRootRec> roots;
    const auto readRoots
        = [&] { return m_database.Insist(Request::GetCategoryRootList, roots) == CatalogResult::Done; };
    if (!readRoots())
        return {};
    if (roots.IsEmpty()) {
        const CAdditionLock adding(m_database);
        if (!readRoots() || (roots.IsEmpty() && (!CreateDefaultRoots() || !readRoots())))
            return {};
    }

    std::vector<CategoryTree> trees;
    for (CDBCategoryRootRec& root : roots) {
        CategoryTree tree;
        int64_t top = 0;
        CatalogResult result = m_database.Insist(Request::GetCategoryIDByRootID, root.CAT_ROOTID, top);
        if (result == CatalogResult::Done)
            result = m_database.Insist(Request::GetCategoryTree, top, tree.categories);
        if (IsBusy(result)) // with some of them, the others would seem to be gone
            return {};
        if (result != CatalogResult::Done)
            continue;
        if (root.ICON_ID == 0)
            root.ICON_ID = PlainIcon;
        tree.root = root;
        trees.push_back(std::move(tree));
    }
    return trees;
}

bool CCategoryHelper::GetCategoryInfo(int64_t categoryID, CDBCategoryRec& category)
{
    return m_database.Insist(Request::GetCategoryInfo, categoryID, category) == CatalogResult::Done;
}

bool CCategoryHelper::CreateCategory(int64_t parentID, const QString& name, CDBCategoryRec& category, int iconID)
{
    if (parentID != 0) {
        CDBCategoryRec parent;
        if (!GetCategoryInfo(parentID, parent))
            return false;
        category = {};
        category.NAME = name;
        category.CAT_ROOTID = parent.CAT_ROOTID;
        return m_database.Insist(Request::AddCategory, parentID, category) == CatalogResult::Done;
    }
    int64_t top = 0;
    return AddRoot(name, iconID, &top) != 0 && GetCategoryInfo(top, category);
}

bool CCategoryHelper::RenameCategory(int64_t categoryID, const QString& name)
{
    CDBCategoryRec category;
    if (!GetCategoryInfo(categoryID, category))
        return false;
    category.NAME = name;
    if (category.PRNT_ID != 0)
        return ChangeTree(m_dataManager, {.categoryIDs = {categoryID}},
            [&] { return m_database.Do(Request::EditCategory, category); });

    CDBCategoryRootRec root; // the top category has its tree's name
    if (!m_database.Do(Request::GetCategoryRootInfo, category.CAT_ROOTID, root))
        return false;
    root.NAME = name;
    return ChangeTree(
        m_dataManager, {.categoryIDs = {categoryID}}, [&] { return m_database.Do(Request::EditCategoryRoot, root); });
}

bool CCategoryHelper::MoveCategory(int64_t categoryID, int64_t newParentID)
{
    CDBCategoryRec parent; // none: the category gets a tree of its own
    return (newParentID == 0 || GetCategoryInfo(newParentID, parent))
        && ChangeTree(m_dataManager, {.categoryIDs = {categoryID}},
            [&] { return m_database.Do(Request::MoveCategoryTree, categoryID, parent.CAT_ROOTID, newParentID); });
}

bool CCategoryHelper::CopyCategory(int64_t categoryID, int64_t newParentID, int64_t& copyID, int iconID)
{
    CDBCategoryRec category, parent;
    if (!GetCategoryInfo(categoryID, category) || (newParentID != 0 && !GetCategoryInfo(newParentID, parent)))
        return false;
    CDBCategoryRootRec root; // whose icon a copy keeps, as one that is moved does
    if (newParentID == 0 && iconID == 0 && m_database.Do(Request::GetCategoryRootInfo, category.CAT_ROOTID, root))
        iconID = root.ICON_ID;
    const int64_t rootID = newParentID != 0 ? parent.CAT_ROOTID : AddRoot(category.NAME, iconID, nullptr);
    const auto copyTree
        = [&] { return m_database.Do(Request::CopyCategoryTree, categoryID, rootID, newParentID, copyID); };
    if (rootID == 0 || !ChangeTree(m_dataManager, {.categoryIDs = {categoryID}}, copyTree)
        || !GetCategoryInfo(copyID, category))
        return false;
    category.ATTRIBS = 0; // what was special about the source isn't about its copy
    return m_database.Do(Request::EditCategory, category);
}

bool CCategoryHelper::MergeCategories(int64_t sourceID, int64_t targetID)
{
    return ChangeTree(m_dataManager, {.categoryIDs = {sourceID}},
        [&] { return m_database.Do(Request::MergeCategories, sourceID, targetID); });
}

bool CCategoryHelper::DeleteCategory(int64_t categoryID)
{
    CDBCategoryRec category;
    if (!GetCategoryInfo(categoryID, category))
        return false;
    return ChangeTree(m_dataManager, {.categoryIDs = {categoryID}}, [&] {
        return category.PRNT_ID != 0 ? m_database.Do(Request::DeleteCategory, categoryID, true)
                                     : m_database.Do(Request::DeleteCategoryRoot, category.CAT_ROOTID);
    });
}

bool CCategoryHelper::SetRootIconID(int64_t rootID, int iconID)
{
    CDBCategoryRootRec root;
    if (!m_database.Do(Request::GetCategoryRootInfo, rootID, root))
        return false;
    root.ICON_ID = iconID;
    return m_database.Do(Request::EditCategoryRoot, root);
}
