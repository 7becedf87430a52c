// Collections: trees like categories; a smart one has rules instead of assets of its own.
#pragma once

#include "Common/Catalog/Records/CDBQueryPhraseRec.h"
#include "Common/Catalog/Records/TreeRecords.h"
#include "Common/Catalog/Tables/Trees/CDBTreeTable.h"

class CDBCollectionRootTable : public CDBTreeRootTable<CDBCollectionRootRec, &CDBCollectionRootRec::CLR_ROOTID> {
public:
    explicit CDBCollectionRootTable(CDBConnectionCore& core);

private:
    CatalogResult AcceptMergeRecord(CDBTableBase& source, uint32_t flags) override;
    CatalogResult FindMergeMatch(CDBTableBase& source, int64_t& id) override;
    CatalogResult MergeAddRecord(CDBTableBase& source, int64_t& id) override;
};

class CDBCollectionTable : public CDBTreeTable<CDBCollectionRec, &CDBCollectionRec::COL_ID> {
public:
    explicit CDBCollectionTable(CDBConnectionCore& core);

    CatalogResult GetTopCollection(int64_t rootID, CDBCollectionRec& collection);
    CatalogResult MoveTree(int64_t id, int64_t newRootID, int64_t newParentID);
    // The collection that the path names, made with its tree when it is missing and `create` is set.
    CatalogResult FindOrCreateByPath(const QString& path, bool create, int32_t icon, bool& created, int64_t& id);
    // Whether a collection of another catalog may become one with ours: of the same kind, smart ones with the same
    // rules.
    CatalogResult AreCollectionsEquivalent(CDBCollectionTable& source, int64_t sourceID, int64_t id, bool& equivalent);

private:
    CatalogResult DeleteReferences(int64_t id) override;
    void Changed() override;
    [[nodiscard]] CDBAssetLinkTable& Links() const override;
    [[nodiscard]] uint32_t UnusedFlag() const override { return MergeFlag::UnusedCollections; }
    [[nodiscard]] std::vector<Reference> GetReferences() const override;
    CatalogResult FindMergeMatch(CDBTableBase& source, int64_t& id) override;
    CatalogResult MergeAddRecord(CDBTableBase& source, int64_t& id) override;
};

class CDBCollectionQueryTable : public CDBRecordTable<CDBCollectionQueryRec, &CDBCollectionQueryRec::ID> {
public:
    explicit CDBCollectionQueryTable(CDBConnectionCore& core);

    CatalogResult AddRecord(CDBCollectionQueryRec& rule); // NoSuchRecord without its collection
    CatalogResult GetRecordsOfCollection(int64_t collectionID, Records& rules);
    CatalogResult DeleteRecordsOfCollection(int64_t collectionID);
    void TranslateItems(CDBCollectionQueryRec& rule); // of the catalog that was merged last

private:
    [[nodiscard]] std::vector<Reference> GetReferences() const override;
    CatalogResult AcceptMergeRecord(CDBTableBase& source, uint32_t flags) override;
    CatalogResult FindMergeMatch(CDBTableBase& source, int64_t& id) override;
    CatalogResult MergeAddRecord(CDBTableBase& source, int64_t& id) override;
};
