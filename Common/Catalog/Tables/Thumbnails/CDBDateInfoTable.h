// CDBDateInfoTable: what the calendar knows of its days: a description, and the asset whose thumbnail shows the day.
#pragma once

#include "Common/Catalog/Records/ThumbnailRecords.h"
#include "Common/Catalog/Tables/CDBRecordTable.h"

class CDBDateInfoTable : public CDBRecordTable<CDBDateInfoRec, &CDBDateInfoRec::DATEINFOID> {
public:
    explicit CDBDateInfoTable(CDBConnectionCore& core);
    [[nodiscard]] Loss WhenLost() const override { return Loss::MissingIsMadeAnew; }

    CatalogResult GetRecordByDate(FileTime day, CDBDateInfoRec& record); // NotFound
    CatalogResult GetRecordListByDate(CDBDateInfoRecMapByDate& days);
    CatalogResult UpdateRecordByDate(CDBDateInfoRec& record, bool addMissing); // whoever wrote it last
    CatalogResult DeleteRecordByDate(FileTime day);
    CatalogResult ClearAssetID(int64_t assetID); // of an asset that leaves the catalog

    CatalogResult MergeFromTable(CDBTableBase& source, uint32_t flags, CDBProgress* progress = nullptr) override;

private:
    [[nodiscard]] std::vector<Reference> GetReferences() const override;
    CatalogResult FindMergeMatch(CDBTableBase& source, int64_t& id) override;
    CatalogResult MergeUpdateRecord(CDBTableBase& source, int64_t id) override;

    bool m_keepsMatches = false; // what the present merge is to do
};
