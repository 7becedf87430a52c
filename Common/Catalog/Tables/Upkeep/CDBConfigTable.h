// CDBConfigTable: the version of the catalog's tables.
#pragma once

#include "Common/Catalog/Records/UpkeepRecords.h"
#include "Common/Catalog/Tables/CDBRecordTable.h"

class CDBConfigTable : public CDBRecordTable<CDBConfigRec, &CDBConfigRec::CONF_ID> {
public:
    // The tables that this program makes and opens.
    static constexpr int32_t Major = 1, Minor = 20, Patch = 0;

    explicit CDBConfigTable(CDBConnectionCore& core);

    CatalogResult AddDefaultRecords() override;
    CatalogResult GetConfigRec(CDBConfigRec& record); // the last one; NotFound in an empty table
    CatalogResult GetVersionString(QString& version); // "1.20.0"

    enum class Version { Unreadable, None, Older, Current, Newer }; // None: the catalog was never finished
    [[nodiscard]] Version CheckVersion();
    [[nodiscard]] static Version CompareVersion(int32_t major, int32_t minor);
};
