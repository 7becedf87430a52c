#include "Common/Catalog/Tables/Upkeep/AcceleratorTables.h"

#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Trees/CategoryTables.h"
#include "Common/Catalog/Tables/Trees/KeywordTables.h"
#include "Common/Utils/ResourceLibrary.h"

using enum CatalogResult;
using Type = CDBAccelTableTypeRec;
using Accel = CDBAccelRec;

CDBAccelTableTypeTable::CDBAccelTableTypeTable(CDBConnectionCore& core)
    : CDBRecordTable(core,
        {.name = "AccelTableType", .idField = "ACCT_TP_ID", .fields = {{"NAME", 'C', 20}, {"DESCR", 'C', 80}}},
        {Column<Type, &Type::NAME>("NAME"), Column<Type, &Type::DESCR>("DESCR")})
{
}

CatalogResult CDBAccelTableTypeTable::AddDefaultRecords()
{
    Type browsing{.NAME = orv::Str(41649, "Browsing"), .DESCR = orv::Str(41650, "Keyboard shortcuts for categories")};
    Type viewing{.NAME = orv::Str(41651, "Viewing"), .DESCR = orv::Str(41652, "Keyboard shortcuts for categories")};
    CATALOG_TRY(AddRecord(browsing));
    return AddRecord(viewing);
}

CDBAccelTable::CDBAccelTable(CDBConnectionCore& core, int64_t typeID)
    : CDBRecordTable(core,
        {.name = "AccelTable" + std::to_string(typeID),
            .idField = "ACCEL_ID",
            .fields = {{"ACCELKEY", 'I'}, {"CAT_ID", 'B'}, {"KW_ID", 'B'}},
            .tags = {{"ACCKEY_TAG", "ACCELKEY", NotDeleted, xbase::DuplicateKey}, {"CAT_ID_TAG", "CAT_ID", NotDeleted},
                {"KEY_ID_TAG", "KW_ID", NotDeleted}}},
        {Column<Accel, &Accel::ACCELKEY>("ACCELKEY"), Column<Accel, &Accel::CAT_ID>("CAT_ID"),
            Column<Accel, &Accel::KW_ID>("KW_ID")})
{
}

CatalogResult CDBAccelTable::UpdateAddRecord(CDBAccelRec& accelerator)
{
    const bool category = accelerator.CAT_ID > 0;
    if (category == (accelerator.KW_ID > 0) || accelerator.ACCELKEY == 0)
        return BadArgument;
    CATALOG_TRY(category ? Tables().Get<CDBCategoryTable>().CheckIDExists(accelerator.CAT_ID)
                         : Tables().Get<CDBKeywordTable>().CheckIDExists(accelerator.KW_ID));

    const Unlocker unlocker(*this);
    CATALOG_TRY(LockAppend());
    const CatalogResult found = SeekIn("ACCKEY_TAG", accelerator.ACCELKEY);
    if (found == NotFound)
        return AppendRecord(accelerator);
    CATALOG_TRY(found);
    CATALOG_TRY(LockRow());
    Set("CAT_ID", accelerator.CAT_ID);
    Set("KW_ID", accelerator.KW_ID);
    return WriteRow();
}

CatalogResult CDBAccelTable::DeleteRecordByAccelKey(int32_t key)
{
    return DeleteRows("ACCKEY_TAG", key);
}

CatalogResult CDBAccelTable::GetRecordMap(std::unordered_map<int32_t, CDBAccelRec>& accelerators)
{
    accelerators.clear();
    return VisitAll("ID_ND_TAG", [&] {
        CDBAccelRec accelerator;
        ReadRecord(accelerator);
        accelerators.try_emplace(accelerator.ACCELKEY, accelerator);
    });
}
