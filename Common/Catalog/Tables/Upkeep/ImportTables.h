// The history of imports: from where, and which files.
#pragma once

#include "Common/Catalog/Records/UpkeepRecords.h"
#include "Common/Catalog/Tables/CDBRecordTable.h"

#include <QMultiHash>

class CDBImportRootTable : public CDBRecordTable<CDBImportRootRec, &CDBImportRootRec::IMR_ID> {
public:
    explicit CDBImportRootTable(CDBConnectionCore& core);

private:
    CatalogResult FindMergeMatch(CDBTableBase& source, int64_t& id) override
    {
        return MatchText(source, "IMR_UID", id);
    }
};

class CDBImportTable : public CDBRecordTable<CDBImportRec, &CDBImportRec::IM_ID> {
public:
    explicit CDBImportTable(CDBConnectionCore& core);

    CatalogResult GetRecordsOfRoot(int64_t rootID, Records& records);
    CatalogResult DeleteRecordsOfRoot(int64_t rootID) { return DeleteRows("IMR_ID_TAG", rootID); }

    // Marks the candidates that were imported from this source before and haven't changed since.
    CatalogResult InitImportOnlyNewState(int64_t rootID, std::vector<CDBImportCandidate>& candidates);

    CatalogResult MergeFromTable(CDBTableBase& source, uint32_t flags, CDBProgress* progress = nullptr) override;

private:
    [[nodiscard]] std::vector<Reference> GetReferences() const override;
    CatalogResult FindMergeMatch(CDBTableBase& source, int64_t& id) override;
    CatalogResult MergeUpdateRecord(CDBTableBase& source, int64_t id) override;

    QMultiHash<QString, int64_t> m_byIdentifier; // during a merge: the rows by IM_UID in capitals
};
