// CKeywordHelper: the keywords of a catalog and the pictures that carry them.
//
// Every operation asks the catalog: call it from a worker. The answers tell whether the catalog did it. Whoever shows
// keywords attaches as an observer and gets a KeywordChange for every change of the forest, on the changing thread.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Catalog/Model/CKeywordTree.h"
#include "Common/Catalog/Records/CDBIDVector.h"
#include "Common/Catalog/Records/TreeRecords.h"
#include "Common/Utils/Observable.h"

#include <map>

class CDatabaseAccess;
struct CDBSearchCriteria;

struct KeywordChange : orv::UpdateType {
    enum class Kind { Added, Deleted, Renamed, Copied, Moved };

    KeywordChange(Kind what, CDBKeywordRec about)
        : UpdateType(orv::Notification::None)
        , kind(what)
        , keyword(std::move(about))
    {
    }

    Kind kind;
    CDBKeywordRec keyword; // as it is now; of a deleted one only the id
};

class CKeywordHelper : public orv::Observable {
public:
    CKeywordHelper(CDataManager& dataManager, CDatabaseAccess& database);

    // Pictures that the catalog doesn't have are added to it.
    bool AssignKeywords(const CDBIDVector& keywordIDs, const CDirRefTable& entries, const std::stop_token& quit = {});
    bool RemoveKeyword(int64_t keywordID, const CDirRefTable& entries);
    bool RemoveAllKeywords(const CDirRefTable& entries);
    std::map<int64_t, LinkStatus> GetEntryKeywords(const CDirRefTable& entries);

    std::vector<CDBKeywordTree> GetKeywordTrees(); // one for each keyword without a parent
    bool GetKeywordTree(int64_t keywordID, CDBKeywordTree& tree);
    bool GetKeywordInfo(int64_t keywordID, CDBKeywordRec& keyword);

    [[nodiscard]] QString GetDisplayPath(int64_t keywordID); // see CKeywordTree
    // The keyword with this path, the keyword first; what is missing of it is added. 0: the catalog refused.
    [[nodiscard]] int64_t ObtainKeyword(const QStringList& path);

    bool AddKeyword(int64_t parentID, const QString& name, CDBKeywordRec& keyword); // parent 0: at the top
    bool RenameKeyword(int64_t keywordID, const QString& name);
    bool MoveKeyword(int64_t keywordID, int64_t newParentID);
    bool CopyKeyword(int64_t keywordID, int64_t newParentID, CDBKeywordRec& copy);
    bool MergeKeywords(int64_t sourceID, int64_t targetID); // the source's pictures also get the target
    bool DeleteKeyword(int64_t keywordID);                  // with all below it; the pictures stay

private:
    CDBSearchCriteria FindMembers(int64_t keywordID);
    void Tell(KeywordChange::Kind kind, const CDBKeywordRec& keyword);

    CDataManager& m_dataManager;
    CDatabaseAccess& m_database;
    CKeywordTreeDBCache m_cache{[this] { return GetKeywordTrees(); }};
    std::mutex m_obtaining; // two scans that meet a new keyword add it once
};
