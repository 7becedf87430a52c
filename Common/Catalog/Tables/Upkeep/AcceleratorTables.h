// Keys that assign a category or a keyword: one table for each context in which they work.
#pragma once

#include "Common/Catalog/Records/UpkeepRecords.h"
#include "Common/Catalog/Tables/CDBRecordTable.h"

#include <unordered_map>

class CDBAccelTableTypeTable : public CDBRecordTable<CDBAccelTableTypeRec, &CDBAccelTableTypeRec::ACCT_TP_ID> {
public:
    explicit CDBAccelTableTypeTable(CDBConnectionCore& core);
    CatalogResult AddDefaultRecords() override;
};

class CDBAccelTable : public CDBRecordTable<CDBAccelRec, &CDBAccelRec::ACCEL_ID> {
public:
    CDBAccelTable(CDBConnectionCore& core, int64_t typeID);
    [[nodiscard]] Loss WhenLost() const override { return Loss::IsMadeAnew; }

    CatalogResult UpdateAddRecord(CDBAccelRec& accelerator); // by its key; BadArgument unless it has one target
    CatalogResult DeleteRecordByAccelKey(int32_t key);
    CatalogResult GetRecordMap(std::unordered_map<int32_t, CDBAccelRec>& accelerators);
    CatalogResult RemoveCategory(int64_t categoryID) { return DeleteRows("CAT_ID_TAG", categoryID); }
    CatalogResult RemoveKeyword(int64_t keywordID) { return DeleteRows("KEY_ID_TAG", keywordID); }

private:
    [[nodiscard]] std::vector<Reference> GetReferences() const override;
    CatalogResult AcceptMergeRecord(CDBTableBase& source, uint32_t flags) override;
    CatalogResult FindMergeMatch(CDBTableBase& source, int64_t& id) override;
    CatalogResult MergeUpdateRecord(CDBTableBase& source, int64_t id) override { return OverwriteMerged(source, id); }
};
