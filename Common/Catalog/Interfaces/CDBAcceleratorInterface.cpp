#include "Common/Catalog/Interfaces/CDBAcceleratorInterface.h"

#include "Common/Catalog/Tables/CDBConnectionCore.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Upkeep/AcceleratorTables.h"

using enum CatalogResult;

CatalogResult CDBAcceleratorInterface::GetAcceleratorsByTableTypeID(
    int64_t typeID, std::unordered_map<int32_t, CDBAccelRec>& accelerators)
{
    CDBAccelTable* table = Tables().GetAccelTable(typeID);
    return table ? table->GetRecordMap(accelerators) : NotFound;
}

CatalogResult CDBAcceleratorInterface::UpdateAcceleratorsByTableTypeID(
    int64_t typeID, std::vector<CDBAccelRec>& accelerators)
{
    CATALOG_TRY(CheckWritable());
    CDBAccelTable* table = Tables().GetAccelTable(typeID);
    if (!table)
        return NotFound;

    CatalogResult result = Success;
    for (CDBAccelRec& accelerator : accelerators) {
        const bool isFreed = accelerator.CAT_ID == 0 && accelerator.KW_ID == 0;
        const CatalogResult done
            = isFreed ? table->DeleteRecordByAccelKey(accelerator.ACCELKEY) : table->UpdateAddRecord(accelerator);
        if (done != Success && !(isFreed && done == NotFound))
            result = done;
    }
    return result;
}
