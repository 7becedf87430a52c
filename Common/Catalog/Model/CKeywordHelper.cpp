#include "Common/Catalog/Model/CKeywordHelper.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/EntryAssets.h"

using Request = CDatabaseRequestManager;

CKeywordHelper::CKeywordHelper(CDataManager& dataManager, CDatabaseAccess& database)
    : m_dataManager(dataManager)
    , m_database(database)
{
}

// ---- pictures

bool CKeywordHelper::AssignKeywords(
    const CDBIDVector& keywordIDs, const CDirRefTable& entries, const std::stop_token& quit)
{
    return AddAssignments(m_dataManager, entries, quit,
        [&](const CDBIDVector& ids) { return m_database.Do(Request::AddAssetsToKeywords, keywordIDs, ids); });
}

bool CKeywordHelper::RemoveKeyword(int64_t keywordID, const CDirRefTable& entries)
{
    return ChangeAssignments(m_dataManager, FindAssets(entries),
        [&](const CDBIDVector& ids) { return m_database.Do(Request::RemoveAssetsFromKeyword, keywordID, ids); });
}

bool CKeywordHelper::RemoveAllKeywords(const CDirRefTable& entries)
{
    return ChangeAssignments(m_dataManager, FindAssets(entries),
        [&](const CDBIDVector& ids) { return m_database.Do(Request::RemoveAssetsKeywords, ids); });
}

std::map<int64_t, LinkStatus> CKeywordHelper::GetEntryKeywords(const CDirRefTable& entries)
{
    std::map<int64_t, LinkStatus> status;
    const CatalogedEntries assets = FindAssets(entries);
    if (!assets.ids.IsEmpty()
        && m_database.Insist(Request::GetKeywordStatusList, assets.ids, status) != CatalogResult::Done)
        status.clear();
    return status;
}

// ---- the forest

std::vector<CDBKeywordTree> CKeywordHelper::GetKeywordTrees()
{
    CDBKeywordTree all; // with one request: there may be thousands at the top
    if (!GetKeywordTree(0, all))
        return {};
    std::vector<CDBKeywordTree> trees;
    for (const CDBKeywordRec& keyword : all)
        (keyword.PRNT_ID == 0 ? trees.emplace_back() : trees.back()).Add(keyword.KW_ID, keyword);
    return trees;
}

bool CKeywordHelper::GetKeywordTree(int64_t keywordID, CDBKeywordTree& tree)
{
    // What a busy catalog seems not to have would be added once more, or stay where it is taken away.
    return m_database.Insist(Request::GetKeywordTree, keywordID, tree) == CatalogResult::Done;
}

bool CKeywordHelper::GetKeywordInfo(int64_t keywordID, CDBKeywordRec& keyword)
{
    return m_database.Insist(Request::GetKeywordInfo, keywordID, keyword) == CatalogResult::Done;
}

CDBSearchCriteria CKeywordHelper::FindMembers(int64_t keywordID)
{
    CDBSearchCriteria members{.keywordIDs = {keywordID}};
    if (CDBKeywordTree tree; GetKeywordTree(keywordID, tree))
        for (const CDBKeywordRec& below : tree)
            if (below.KW_ID != keywordID)
                members.keywordIDs.Add(below.KW_ID);
    return members;
}

QString CKeywordHelper::GetDisplayPath(int64_t keywordID)
{
    return m_cache.Ask([&](const CKeywordTree& tree) { return tree.GetDisplayPath(keywordID); });
}

int64_t CKeywordHelper::ObtainKeyword(const QStringList& path)
{
    const std::lock_guard lock(m_obtaining);
    const auto find = [&] { return m_cache.Ask([&](const CKeywordTree& tree) { return tree.FindByPath(path); }); };
    if (const int64_t known = find())
        return known;
    m_cache.Forget(); // another program may have added it just now
    const CCatalogAnswers answers;
    if (const int64_t known = find(); known != 0 || !answers.AreComplete())
        return known;
    int64_t parentID = 0;
    for (auto name = path.rbegin(); name != path.rend(); ++name) {
        CDBKeywordRec keyword;
        keyword.KW_ID = m_cache.Ask([&](const CKeywordTree& tree) { return tree.FindChild(parentID, *name); });
        if (keyword.KW_ID == 0 && !AddKeyword(parentID, *name, keyword))
            return 0;
        parentID = keyword.KW_ID;
    }
    return parentID;
}

void CKeywordHelper::Tell(KeywordChange::Kind kind, const CDBKeywordRec& keyword)
{
    kind == KeywordChange::Kind::Added ? m_cache.OnAdded(keyword) : m_cache.Forget();
    const KeywordChange change(kind, keyword);
    Notify(&change);
}

bool CKeywordHelper::AddKeyword(int64_t parentID, const QString& name, CDBKeywordRec& keyword)
{
    keyword = {};
    keyword.NAME = name;
    if (m_database.Insist(Request::AddKeyword, parentID, keyword) != CatalogResult::Done)
        return false;
    Tell(KeywordChange::Kind::Added, keyword);
    return true;
}

bool CKeywordHelper::RenameKeyword(int64_t keywordID, const QString& name)
{
    CDBKeywordRec keyword;
    if (!GetKeywordInfo(keywordID, keyword))
        return false;
    keyword.NAME = name;
    if (!ChangeTree(
            m_dataManager, FindMembers(keywordID), [&] { return m_database.Do(Request::EditKeyword, keyword); }))
        return false;
    Tell(KeywordChange::Kind::Renamed, keyword);
    return true;
}

bool CKeywordHelper::MoveKeyword(int64_t keywordID, int64_t newParentID)
{
    CDBKeywordRec keyword;
    if (!ChangeTree(m_dataManager, FindMembers(keywordID),
            [&] { return m_database.Do(Request::MoveKeywordTree, keywordID, newParentID); })
        || !GetKeywordInfo(keywordID, keyword))
        return false;
    Tell(KeywordChange::Kind::Moved, keyword);
    return true;
}

bool CKeywordHelper::CopyKeyword(int64_t keywordID, int64_t newParentID, CDBKeywordRec& copy)
{
    int64_t copyID = 0;
    if (!ChangeTree(m_dataManager, FindMembers(keywordID),
            [&] { return m_database.Do(Request::CopyKeywordTree, keywordID, newParentID, copyID); })
        || !GetKeywordInfo(copyID, copy))
        return false;
    copy.ATTRIBS = 0; // what was special about the source isn't about its copy
    if (!m_database.Do(Request::EditKeyword, copy))
        return false;
    Tell(KeywordChange::Kind::Copied, copy);
    return true;
}

bool CKeywordHelper::MergeKeywords(int64_t sourceID, int64_t targetID)
{
    return ChangeTree(m_dataManager, FindMembers(sourceID),
        [&] { return m_database.Do(Request::MergeKeywords, sourceID, targetID); });
}

bool CKeywordHelper::DeleteKeyword(int64_t keywordID)
{
    if (!ChangeTree(m_dataManager, FindMembers(keywordID),
            [&] { return m_database.Do(Request::DeleteKeyword, keywordID, true); }))
        return false;
    CDBKeywordRec gone;
    gone.KW_ID = keywordID;
    Tell(KeywordChange::Kind::Deleted, gone);
    return true;
}
