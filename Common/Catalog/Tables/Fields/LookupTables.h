// The values that metadata fields may take: lists, their items, and which assets have which items.
#pragma once

#include "Common/Catalog/Records/FieldRecords.h"
#include "Common/Catalog/Tables/CDBRecordTable.h"

class CDBLookupListTable : public CDBRecordTable<CDBLookupListRec, &CDBLookupListRec::LUL_ID> {
public:
    explicit CDBLookupListTable(CDBConnectionCore& core);

    CatalogResult AddList(const QString& name, TriState keyHidden, TriState keyAutomatic, int64_t& listID);
    CatalogResult FindRecordByName(const QString& name, CDBLookupListRec& list);

private:
    CatalogResult FindMergeMatch(CDBTableBase& source, int64_t& id) override;
    CatalogResult MergeUpdateRecord(CDBTableBase& source, int64_t id) override { return OverwriteMerged(source, id); }
};

class CDBLookupListItemTable : public CDBRecordTable<CDBLookupListItemRec, &CDBLookupListItemRec::LLITEM_ID> {
public:
    explicit CDBLookupListItemTable(CDBConnectionCore& core);

    // With an automatic key the item gets its id as key. Else AlreadyExists when the list has the key.
    CatalogResult AddRecord(bool automaticKey, CDBLookupListItemRec& item);
    CatalogResult AddDefaultRecords() override; // what EXIF, GPS and IPTC numbers mean
    CatalogResult GetItemList(int64_t listID, Records& items);
    CatalogResult FindItemByKey(int64_t listID, const QString& key, int64_t& itemID);
    CatalogResult FindItemByValue(int64_t listID, const QString& value, int64_t& itemID);
    [[nodiscard]] bool IsListUsed(int64_t listID) { return HasLiveRow("LL_ID_TAG", listID); }

private:
    [[nodiscard]] std::vector<Reference> GetReferences() const override;
    CatalogResult FindMergeMatch(CDBTableBase& source, int64_t& id) override;
    CatalogResult MergeAddRecord(CDBTableBase& source, int64_t& id) override;
};

class CDBLookupValueItemTable : public CDBRecordTable<CDBLookupValueItemRec, &CDBLookupValueItemRec::LV_ITEM_ID> {
public:
    explicit CDBLookupValueItemTable(CDBConnectionCore& core);

    CatalogResult AddRecord(CDBLookupValueItemRec& value); // NoSuchRecord when a reference is missing
    // Of new assets. Where somebody else has stored a field's values meanwhile, these stay.
    CatalogResult AddFirstValues(std::vector<CDBLookupValueItemRec> values);
    CatalogResult SetValues(int64_t assetID, int64_t fieldID, const CDBIDVector& itemIDs); // in place of the present
    CatalogResult GetValues(int64_t assetID, int64_t fieldID, CDBIDVector& itemIDs);
    [[nodiscard]] bool HasValue(int64_t assetID, int64_t fieldID, int64_t itemID);
    CatalogResult GetAssetIDsOfItem(int64_t fieldID, int64_t itemID, xbase::IdSet& assetIDs);
    [[nodiscard]] bool IsItemUsed(int64_t itemID) { return HasLiveRow("LLIT_ND_TG", itemID); }
    CatalogResult RemoveValuesOfItem(int64_t itemID);
    CatalogResult RemoveValuesOfField(int64_t fieldID);
    CatalogResult RemoveAssetValues(int64_t assetID, int64_t exceptFieldID = 0);
};
