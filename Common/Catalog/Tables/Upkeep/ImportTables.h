// The history of imports: from where, and which files.
#pragma once

#include "Common/Catalog/Records/UpkeepRecords.h"
#include "Common/Catalog/Tables/CDBRecordTable.h"

class CDBImportRootTable : public CDBRecordTable<CDBImportRootRec, &CDBImportRootRec::IMR_ID> {
public:
    explicit CDBImportRootTable(CDBConnectionCore& core);
};

class CDBImportTable : public CDBRecordTable<CDBImportRec, &CDBImportRec::IM_ID> {
public:
    explicit CDBImportTable(CDBConnectionCore& core);

    CatalogResult GetRecordsOfRoot(int64_t rootID, Records& records);

    // Marks the candidates that were imported from this source before and haven't changed since.
    CatalogResult InitImportOnlyNewState(int64_t rootID, std::vector<CDBImportCandidate>& candidates);
};
