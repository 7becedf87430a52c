// Which assets are in a category, in a collection, or carry a keyword.
//
// The three tables are one design, CDBAssetLinkTable; "owner" is the category, collection or keyword. A pair is linked
// once at most: who adds links holds the append lock while he looks.
#pragma once

#include "Common/Catalog/Records/CatalogChange.h"
#include "Common/Catalog/Records/TreeRecords.h"
#include "Common/Catalog/Tables/CDBRecordTable.h"

#include <map>

class CDBAssetLinkTable : public CDBRecordTable<CDBAssetLinkRec, &CDBAssetLinkRec::ID> {
public:
    CatalogResult AddLinks(int64_t ownerID, const CDBIDVector& assetIDs); // existing ones are passed over
    CatalogResult AddLink(CDBAssetLinkRec& link);                         // AlreadyExists, NoSuchRecord
    CatalogResult CopyLinks(int64_t fromOwnerID, int64_t toOwnerID);      // of assets still there, in their order
    CatalogResult RemoveLinks(int64_t ownerID, const CDBIDVector& assetIDs);
    CatalogResult DeleteLinksOfAssets(const CDBIDVector& assetIDs);
    CatalogResult DeleteAssetLinks(int64_t assetID); // NotFound when it has none
    CatalogResult DeleteOwnerLinks(int64_t ownerID);

    CatalogResult GetSortOrder(int64_t ownerID, int64_t assetID, int32_t& sortOrder);
    CatalogResult SetSortOrder(int64_t ownerID, int64_t assetID, int32_t sortOrder);

    CatalogResult GetOwnerLinks(int64_t ownerID, Records& links);
    CatalogResult GetAssetLinks(int64_t assetID, Records& links);
    CatalogResult GetOwnerAssetIDs(int64_t ownerID, CDBIDVector& assetIDs); // in their manual order
    CatalogResult CollectAssetIDs(int64_t ownerID, xbase::IdSet& assetIDs);
    CatalogResult GetStatusList(const CDBIDVector& assetIDs, std::map<int64_t, LinkStatus>& status);
    [[nodiscard]] bool HasOwnerLinks(int64_t ownerID) { return HasKey(m_ownerTag, ownerID); }
    [[nodiscard]] bool HasLinksForAsset(int64_t assetID) { return HasKey("ASS_ID_TAG", assetID); }
    // Whether a merge will link the asset to something: the owners have been merged.
    [[nodiscard]] bool LacksLinksOf(CDBAssetLinkTable& source, int64_t sourceAssetID, int64_t assetID);

protected:
    struct Names {
        const char *table, *ownerField, *ownerTag, *pairTag, *deletedPairTag;
    };
    CDBAssetLinkTable(CDBConnectionCore& core, const Names& names, CatalogChange::Bits change);

    [[nodiscard]] virtual CDBTableBase& Owners() const = 0;

private:
    CatalogResult AppendLink(CDBAssetLinkRec& link);
    CatalogResult AppendLinks(int64_t ownerID, const std::vector<CDBAssetLinkRec>& wanted);
    void BindFields() override;
    [[nodiscard]] std::vector<Reference> GetReferences() const override;
    CatalogResult FindMergeMatch(CDBTableBase& source, int64_t& id) override;
    CatalogResult MergeUpdateRecord(CDBTableBase& source, int64_t id) override;

    const char* m_ownerField;
    const char* m_ownerTag;
    const char* m_pairTag;
    const char* m_deletedPairTag;
    CatalogChange::Bits m_change;
    xbase::Field4* m_owner = nullptr;
    xbase::Field4* m_asset = nullptr;
};

class CDBJoinCategoryAssetTable : public CDBAssetLinkTable {
public:
    explicit CDBJoinCategoryAssetTable(CDBConnectionCore& core);

private:
    [[nodiscard]] CDBTableBase& Owners() const override;
};

class CDBCollectionAssetTable : public CDBAssetLinkTable {
public:
    explicit CDBCollectionAssetTable(CDBConnectionCore& core);

private:
    [[nodiscard]] CDBTableBase& Owners() const override;
};

class CDBJoinKeywordAssetTable : public CDBAssetLinkTable {
public:
    explicit CDBJoinKeywordAssetTable(CDBConnectionCore& core);

private:
    [[nodiscard]] CDBTableBase& Owners() const override;
};
