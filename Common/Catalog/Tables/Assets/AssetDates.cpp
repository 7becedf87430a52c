// The calendar: assets by a date column, walked in the order of its tag. All dates that go in and out are those of the
// clock, whatever the column holds.
#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/ClockTimes.h"

#include <optional>

using enum CatalogResult;

namespace {

bool SamePeriod(const CalendarTime& a, const CalendarTime& b, DateUnit unit)
{
    return a.year == b.year && (unit < DateUnit::Month || a.month == b.month)
        && (unit < DateUnit::Day || a.day == b.day) && (unit < DateUnit::Hour || a.hour == b.hour);
}

} // namespace

bool CDBAssetTable::IsShown(const DateQuery& query, xbase::Field4& dateField)
{
    if (Data().deleted() || IsFileTimeEmpty(ReadTime(dateField)))
        return false;
    const auto fileType = Get<int64_t>("FILE_TP_ID");
    if (fileType == FolderItemType || !(query.allTypes || query.fileTypeIDs.contains(fileType)))
        return false;
    if (!query.flagColumn.empty() && Get<bool>(query.flagColumn) == query.flagValue)
        return false;
    if (query.withoutOrphans && Get<bool>("ISORPHAN"))
        return false;
    return !IsOnline();
}

CatalogResult CDBAssetTable::GetDateCount(
    const DateQuery& query, FileTime from, FileTime to, DateUnit unit, CDBDateCounts& counts)
{
    xbase::Tag4* tag = Tag(query.dateColumn.c_str());
    if (!tag)
        return DateNotIndexed;
    xbase::Field4& dateField = Field(query.dateColumn);
    Data().tagSelect(tag);
    from = ClockToStored(query.dateColumn, from);
    to = ClockToStored(query.dateColumn, to);
    int status = IsFileTimeEmpty(from) ? Data().seekDouble(1)
                                       : Data().seekDouble(static_cast<double>(DateKey(from))); // empty ones have key 0
    CDBDateCountRec* group = nullptr;
    CalendarTime period;
    for (; status == xbase::Done || status == xbase::AfterKey; status = Data().skip()) {
        const FileTime stored = ReadTime(dateField);
        if (!IsFileTimeEmpty(to) && EarlierInMilliseconds(to, stored))
            return Success;
        if (!IsShown(query, dateField))
            continue;
        const FileTime date = StoredToClock(query.dateColumn, stored);
        const CalendarTime t = ToCalendarTime(date);
        if (!group || !SamePeriod(period, t, unit)) {
            period = t;
            counts.Add(date, CDBDateCountRec{.date = date});
            group = counts.Find(date);
        }
        group->assetIDs.Add(CurrentID());
    }
    return Map(status);
}

CatalogResult CDBAssetTable::GetAssetsOnDate(const DateQuery& query, FileTime day, CDBIDVector& assetIDs)
{
    const FileTime first = TruncateFileTimeToDay(day);
    const auto last = static_cast<FileTime>(static_cast<uint64_t>(first) + TicksPerDay - TicksPerMillisecond);
    CDBDateCounts counts;
    CATALOG_TRY(GetDateCount(query, first, last, DateUnit::Day, counts));
    for (const CDBDateCountRec& group : counts)
        assetIDs.Append(group.assetIDs);
    return Success;
}

CatalogResult CDBAssetTable::GetNextDate(const DateQuery& query, FileTime date, FileTime& next)
{
    xbase::Tag4* tag = Tag(query.dateColumn.c_str());
    if (!tag)
        return DateNotIndexed;
    xbase::Field4& dateField = Field(query.dateColumn);
    Data().tagSelect(tag);
    date = ClockToStored(query.dateColumn, date);
    int status = Data().seekDouble(IsFileTimeEmpty(date) ? 1 : static_cast<double>(DateKey(date) + 1));
    for (; status == xbase::Done || status == xbase::AfterKey; status = Data().skip()) {
        if (IsShown(query, dateField)) {
            next = StoredToClock(query.dateColumn, ReadTime(dateField));
            return Success;
        }
    }
    CATALOG_TRY(Map(status));
    return NotFound;
}

CatalogResult CDBAssetTable::GetPreviousDate(const DateQuery& query, FileTime date, FileTime& previous)
{
    xbase::Tag4* tag = Tag(query.dateColumn.c_str());
    if (!tag)
        return DateNotIndexed;
    xbase::Field4& dateField = Field(query.dateColumn);
    Data().tagSelect(tag);
    int status = Data().seekDouble(static_cast<double>(DateKey(ClockToStored(query.dateColumn, date))));
    status = status == xbase::EndOfFile ? Data().bottom() : Data().skip(-1);
    for (; status == xbase::Done; status = Data().skip(-1)) {
        if (IsShown(query, dateField)) {
            previous = StoredToClock(query.dateColumn, ReadTime(dateField));
            return Success;
        }
    }
    CATALOG_TRY(Map(status));
    return NotFound;
}

CatalogResult CDBAssetTable::GetDateRange(
    const DateQuery& query, FileTime from, FileTime to, FileTime& first, FileTime& last)
{
    constexpr uint64_t aMillisecond = TicksPerMillisecond;
    const auto before
        = IsFileTimeEmpty(from) ? from : static_cast<FileTime>(static_cast<uint64_t>(from) - aMillisecond);
    const auto after = IsFileTimeEmpty(to) ? static_cast<FileTime>(INT64_MAX)
                                           : static_cast<FileTime>(static_cast<uint64_t>(to) + aMillisecond);
    FileTime earliest{};
    FileTime latest{};
    CATALOG_TRY(GetNextDate(query, before, earliest));
    CATALOG_TRY(GetPreviousDate(query, after, latest));
    // A range has dates on both sides of its middle: not only its first or last moment.
    if (EarlierInMilliseconds(latest, earliest) || (!IsFileTimeEmpty(to) && !EarlierInMilliseconds(earliest, to))
        || (!IsFileTimeEmpty(from) && !EarlierInMilliseconds(from, latest)))
        return NotFound;
    first = earliest;
    last = latest;
    return Success;
}
