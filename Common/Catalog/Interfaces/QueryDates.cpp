// The calendar's questions.
#include "Common/Catalog/Interfaces/CDBQueryInterface.h"
#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Fields/CDBFieldSetFieldTable.h"
#include "Common/Catalog/Tables/Fields/FileTypeTables.h"

using enum CatalogResult;

namespace {

CatalogResult GetField(CDBTableManager& tables, int64_t fieldID, FieldKind kind, const CDBFieldSetFieldRec*& field)
{
    field = tables.Get<CDBFieldSetFieldTable>().Find(fieldID);
    if (!field)
        return NotFound;
    return field->DATA_TYPE == kind ? Success : BadArgument;
}

CatalogResult MakeQuery(CDBTableManager& tables, const CDBDateFilter& filter, CDBAssetTable::DateQuery& query)
{
    if (filter.dateFieldID == 0)
        return BadArgument;
    const CDBFieldSetFieldRec* field = nullptr;
    CATALOG_TRY(GetField(tables, filter.dateFieldID, FieldKind::DateTime, field));
    if (field->IS_INDEXED != TriState::Yes)
        return DateNotIndexed;
    query.dateColumn = field->COL_NAME;
    if (filter.flagFieldID != 0) {
        CATALOG_TRY(GetField(tables, filter.flagFieldID, FieldKind::Boolean, field));
        query.flagColumn = field->COL_NAME;
        query.flagValue = filter.flagValue;
    }
    query.allTypes = filter.assetTypeIDs.IsEmpty();
    for (const int64_t id : filter.assetTypeIDs)
        CATALOG_TRY(tables.Get<CDBJoinAssetTypeFileTypeTable>().GetFileTypesOfAssetType(id, query.fileTypeIDs));
    return Success;
}

bool IsBackwards(FileTime from, FileTime to)
{
    return !IsFileTimeEmpty(to) && EarlierInMilliseconds(to, from);
}

} // namespace

CatalogResult CDBQueryInterface::GetDateCount(
    const CDBDateFilter& filter, FileTime from, FileTime to, DateUnit unit, bool withoutOrphans, CDBDateCounts& counts)
{
    if (IsBackwards(from, to))
        return BadArgument;
    CDBAssetTable::DateQuery query{.withoutOrphans = withoutOrphans};
    CATALOG_TRY(MakeQuery(Tables(), filter, query));
    return Tables().Get<CDBAssetTable>().GetDateCount(query, from, to, unit, counts);
}

CatalogResult CDBQueryInterface::GetDateRange(
    const CDBDateFilter& filter, FileTime from, FileTime to, FileTime& first, FileTime& last)
{
    // For a catalog without dates: about the first decade of digital cameras
    CalendarTime now = ToCalendarTime(GetCurrentFileTime());
    now.year = 1995;
    first = ToFileTime(now);
    now.year = 2004;
    last = ToFileTime(now);
    if (IsBackwards(from, to))
        return BadArgument;
    CDBAssetTable::DateQuery query;
    CATALOG_TRY(MakeQuery(Tables(), filter, query));
    return IgnoreNotFound(Tables().Get<CDBAssetTable>().GetDateRange(query, from, to, first, last));
}

CatalogResult CDBQueryInterface::GetNextDate(const CDBDateFilter& filter, FileTime date, FileTime& next)
{
    CDBAssetTable::DateQuery query;
    CATALOG_TRY(MakeQuery(Tables(), filter, query));
    return Tables().Get<CDBAssetTable>().GetNextDate(query, date, next);
}

CatalogResult CDBQueryInterface::GetPreviousDate(const CDBDateFilter& filter, FileTime date, FileTime& previous)
{
    CDBAssetTable::DateQuery query;
    CATALOG_TRY(MakeQuery(Tables(), filter, query));
    return Tables().Get<CDBAssetTable>().GetPreviousDate(query, date, previous);
}

CatalogResult CDBQueryInterface::GetAssetsOnDate(const CDBDateFilter& filter, FileTime day, CDBIDVector& assetIDs)
{
    if (IsFileTimeEmpty(day))
        return BadArgument;
    CDBAssetTable::DateQuery query;
    CATALOG_TRY(MakeQuery(Tables(), filter, query));
    return Tables().Get<CDBAssetTable>().GetAssetsOnDate(query, day, assetIDs);
}
