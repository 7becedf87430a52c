// CCollectionHelper: the collections of a catalog: pictures that a person gathered, and rules that gather them.
//
// Every operation asks the catalog: call it from a worker. The answers tell whether the catalog did it.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Catalog/Records/CDBIDVector.h"
#include "Common/Catalog/Records/CDBQueryPhraseRec.h"
#include "Common/Catalog/Records/TreeRecords.h"

#include <map>
#include <optional>

class CDatabaseAccess;

class CCollectionHelper {
public:
    CCollectionHelper(CDataManager& dataManager, CDatabaseAccess& database);

    // Pictures that the catalog doesn't have are added to it.
    bool AssignEntries(int64_t collectionID, const CDirRefTable& entries, const std::stop_token& quit = {});
    bool RemoveEntries(int64_t collectionID, const CDirRefTable& entries);
    bool UncollectEntries(const CDirRefTable& entries); // from all collections
    std::map<int64_t, LinkStatus> GetEntryCollections(const CDirRefTable& entries);

    std::vector<CDBCollectionTree> GetCollectionTrees(); // a new catalog gets the default ones
    bool GetCollectionInfo(int64_t collectionID, CDBCollectionRec& collection);

    // Parent 0: a tree of its own. `collection` gives name, icon and attributes and comes back with its ids.
    bool CreateCollection(int64_t parentID, CDBCollectionRec& collection);
    bool RenameCollection(int64_t collectionID, const QString& name);
    bool MoveCollection(int64_t collectionID, int64_t newParentID);
    bool CopyCollection(int64_t collectionID, int64_t newParentID, int64_t& copyID);
    bool MergeCollections(int64_t sourceID, int64_t targetID); // the source's pictures also get the target
    bool DeleteCollection(int64_t collectionID);               // with all below it; the pictures stay

    // Rules of a smart collection (CollectionAttribute::Smart).
    bool AddQueryRule(int64_t collectionID, const CDBQueryPhraseRec& rule);
    bool ReplaceQueryRules(int64_t collectionID, const std::vector<CDBQueryPhraseRec>& rules);
    std::optional<std::vector<CDBQueryPhraseRec>> GetQueryRules(int64_t collectionID); // nothing: the catalog is busy

    // The collection that "add to collection" without a question means; 0: none.
    bool SetTargetCollection(int64_t collectionID);

private:
    int64_t AddRoot(const QString& name, int64_t* topCollectionID);
    bool CreateDefaultCollections();
    bool SetAttribute(int64_t collectionID, int32_t attribute, bool set);

    CDataManager& m_dataManager;
    CDatabaseAccess& m_database;
};
