#include "Common/Catalog/Tables/Thumbnails/CDBDateInfoTable.h"

using enum CatalogResult;
using Rec = CDBDateInfoRec;

namespace {

constexpr const char* s_dateTag = "DATE_TAG";

} // namespace

CDBDateInfoTable::CDBDateInfoTable(CDBConnectionCore& core)
    : CDBRecordTable(core,
        {.name = "DateInfo",
            .idField = "DATEINFOID",
            .fields = {{"DATEINFDTE", 'D'}, {"DESC", 'C', 255}, {"ASSET_ID", 'B'}},
            .tags = {{s_dateTag, "DATEINFDTE", NotDeleted, xbase::DuplicateKey}, {"ASS_ID_TAG", "ASSET_ID"}}},
        {Column<Rec, &Rec::DATEINFDTE>("DATEINFDTE"), Column<Rec, &Rec::DESC>("DESC"),
            Column<Rec, &Rec::ASSET_ID>("ASSET_ID")})
{
}

CatalogResult CDBDateInfoTable::GetRecordByDate(FileTime day, CDBDateInfoRec& record)
{
    CATALOG_TRY(SeekIn(s_dateTag, DateKey(day)));
    ReadRecord(record);
    return Success;
}

CatalogResult CDBDateInfoTable::GetRecordListByDate(CDBDateInfoRecMapByDate& days)
{
    return VisitAll(s_dateTag, [&] {
        CDBDateInfoRec record;
        ReadRecord(record);
        days.Add(record.DATEINFDTE, std::move(record));
    });
}

CatalogResult CDBDateInfoTable::UpdateRecordByDate(CDBDateInfoRec& record, bool addMissing)
{
    const Unlocker unlocker(*this);
    if (addMissing)
        CATALOG_TRY(LockAppend());
    const CatalogResult found = SeekIn(s_dateTag, DateKey(record.DATEINFDTE));
    if (found == NotFound && addMissing)
        return AppendRecord(record);
    CATALOG_TRY(found);
    record.DATEINFOID = CurrentID();
    record.TS = Stamp();
    return EditRecord(record);
}

CatalogResult CDBDateInfoTable::DeleteRecordByDate(FileTime day)
{
    CATALOG_TRY(SeekIn(s_dateTag, DateKey(day)));
    return DeleteRecordByID(CurrentID());
}

CatalogResult CDBDateInfoTable::ClearAssetID(int64_t assetID)
{
    return ChangeRows("ASS_ID_TAG", assetID, [&] { Set("ASSET_ID", int64_t{0}); });
}
