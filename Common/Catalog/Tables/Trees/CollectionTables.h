// Collections: trees like categories; a smart one has rules instead of assets of its own.
#pragma once

#include "Common/Catalog/Records/CDBQueryPhraseRec.h"
#include "Common/Catalog/Records/TreeRecords.h"
#include "Common/Catalog/Tables/Trees/CDBTreeTable.h"

class CDBCollectionRootTable : public CDBTreeRootTable<CDBCollectionRootRec, &CDBCollectionRootRec::CLR_ROOTID> {
public:
    explicit CDBCollectionRootTable(CDBConnectionCore& core);
};

class CDBCollectionTable : public CDBTreeTable<CDBCollectionRec, &CDBCollectionRec::COL_ID> {
public:
    explicit CDBCollectionTable(CDBConnectionCore& core);

    CatalogResult GetTopCollection(int64_t rootID, CDBCollectionRec& collection);
    CatalogResult MoveTree(int64_t id, int64_t newRootID, int64_t newParentID);

private:
    CatalogResult DeleteReferences(int64_t id) override;
    void Changed() override;
};

class CDBCollectionQueryTable : public CDBRecordTable<CDBCollectionQueryRec, &CDBCollectionQueryRec::ID> {
public:
    explicit CDBCollectionQueryTable(CDBConnectionCore& core);

    CatalogResult AddRecord(CDBCollectionQueryRec& rule); // NoSuchRecord without its collection
    CatalogResult GetRecordsOfCollection(int64_t collectionID, Records& rules);
    CatalogResult DeleteRecordsOfCollection(int64_t collectionID);
};
