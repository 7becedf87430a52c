#include "Products/Mirell/BatchTools/Dates/CBatchTimeStamp.h"

#include "Common/Catalog/Model/CMetadataUtility.h"
#include "Common/Catalog/Model/CPictureTurn.h"
#include "Common/Catalog/Model/RecordMoves.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Properties/FieldEdit.h"

#include <bit>

using namespace Qt::StringLiterals;
using orv::FileTime;
using orv::Str;

namespace {

constexpr int64_t StepsPerSecond = 10'000'000;

orv::Result<FileTime> OrWhy(FileTime time, const QString& why)
{
    if (time <= FileTime(10'000))
        return orv::Failure(why.toStdString());
    return time;
}

// What the desktop and EXIF can both hold.
bool IsPossible(int64_t time)
{
    static const auto s_end = int64_t(orv::ToFileTime(QDateTime(QDate(10'000, 1, 1), QTime(0, 0), Qt::UTC)));
    return time > 10'000 && time < s_end;
}

} // namespace

FileTime ToWallClock(FileTime worldTime)
{
    const QDateTime local = orv::ToQDateTime(worldTime).toLocalTime();
    return local.isValid() ? orv::ToFileTime(QDateTime(local.date(), local.time(), Qt::UTC)) : FileTime::None;
}

FileTime FromWallClock(FileTime wallClock)
{
    const QDateTime shown = orv::ToQDateTime(wallClock).toUTC();
    if (!shown.isValid())
        return FileTime::None;
    // A camera goes on through the hour that summer time skips.
    const QDateTime local(shown.date(), shown.time(), Qt::LocalTime);
    return orv::ToFileTime(
        local.isValid() ? local : QDateTime(shown.date(), shown.time().addSecs(3600), Qt::LocalTime));
}

CBatchTimeStamp::CBatchTimeStamp(const QString& keyPath)
    : m_keyPath(keyPath)
    , m_now(ToWallClock(orv::ToFileTime(QDateTime::currentDateTimeUtc())))
{
    const orv::RegKey key(orv::RegRoot::User, keyPath);
    const auto read = [&](const QString& name, int usual, int last = 1) {
        const int value = int(key.GetDWORD(u"BatchTimeStamp"_s + name, uint32_t(usual)));
        return value >= 0 && value <= last ? value : usual;
    };
    skipsOptions = read(u"SkipOptions"_s, 0) != 0;
    hidesLog = read(u"AutoClose"_s, 0) != 0;
    source = Source(read(u"Source"_s, FileModified, CatalogDate));
    if (source == FileCreated)
        source = FileModified;
    mode = Mode(read(u"Destination"_s, FromAnotherDate, Offset));
    syncSource = SyncSource(read(u"SyncTo"_s, FromCreated, FromNow));
    goesBack = read(u"Direction"_s, 0) != 0;
    hours = read(u"Hours"_s, 1, 32767);
    minutes = read(u"Minutes"_s, 0, 59);
    seconds = read(u"Seconds"_s, 0, 59);
    writesTaken = read(u"Original"_s, 1) != 0;
    writesDigitized = read(u"Digitized"_s, 1) != 0;
    writesDateTime = read(u"DateTime"_s, 1) != 0;
    fixed = FileTime(key.GetQWORD(u"BatchTimeStampSavedFileTime"_s));
}

void CBatchTimeStamp::SaveSettings() const
{
    const orv::CRegistryTransaction together;
    const orv::RegKey key(orv::RegRoot::User, m_keyPath);
    const std::pair<QString, int> values[]
        = {{u"SkipOptions"_s, skipsOptions}, {u"Source"_s, source}, {u"Destination"_s, mode}, {u"SyncTo"_s, syncSource},
            {u"Direction"_s, goesBack}, {u"Hours"_s, hours}, {u"Minutes"_s, minutes}, {u"Seconds"_s, seconds},
            {u"Original"_s, writesTaken}, {u"Digitized"_s, writesDigitized}, {u"DateTime"_s, writesDateTime}};
    for (const auto& [name, value] : values)
        key.SetDWORD(u"BatchTimeStamp"_s + name, uint32_t(value));
    const auto bytes = std::bit_cast<std::array<char, sizeof(FileTime)>>(fixed);
    key.SetBinary(u"BatchTimeStampSavedFileTime"_s, QByteArrayView(bytes));
}

void CBatchTimeStamp::RememberLog(bool isHidden) const
{
    orv::RegKey(orv::RegRoot::User, m_keyPath).SetDWORD(u"BatchTimeStampAutoClose"_s, isHidden);
}

std::vector<CBatchTimeStamp::SyncSource> CBatchTimeStamp::GetSyncSources(Source source)
{
    constexpr std::array own{FromTaken, FromModified, FromCreated, FromCatalog}; // by Source
    std::vector<SyncSource> sources{FromTaken, FromCreated, FromModified, FromCatalog, FromNow};
    std::erase(sources, own[size_t(source)]);
    return sources;
}

bool CBatchTimeStamp::StartsAtOnce() const
{
    return skipsOptions && (mode != FromAnotherDate || std::ranges::count(GetSyncSources(source), syncSource) > 0);
}

orv::Result<FileTime> CBatchTimeStamp::GetOwnDate(const IDirEntry& file) const
{
    if (const auto looked = m_ownDates.constFind(file.GetUniqueID()); looked != m_ownDates.cend())
        return *looked;
    if (source == ExifDates)
        return OrWhy(file.GetExifDate(LoadMode::File), Str(4063, "The picture has no date taken."));
    if (source == CatalogDate)
        return OrWhy(
            file.GetCatalogDate(LoadMode::CatalogOrFile), Str(4060, "The catalog has no date for this picture."));
    const auto info = orv::GetFileInfo(file.GetPath());
    return OrWhy(info ? info->modified : FileTime::None, Str(4019, "The file can't be opened."));
}

void CBatchTimeStamp::Look(const IDirEntry& file)
{
    const auto own = GetOwnDate(file);
    m_ownDates.insert(file.GetUniqueID(), own);
    if (own && (m_earliest == FileTime::None || *own < m_earliest))
        m_earliest = *own;
}

orv::Result<FileTime> CBatchTimeStamp::ComputeNewTime(const IDirEntry& file) const
{
    const bool isOfFile = source == FileModified || source == FileCreated;
    const auto fromWall = [&](FileTime time) { return isOfFile ? FromWallClock(time) : time; };
    if (mode == FixedDate)
        return OrWhy(fromWall(fixed), Str(260001, "Choose a date first."));
    if (mode == FromAnotherDate) {
        const auto info = orv::GetFileInfo(file.GetPath());
        const auto ofFile = [&](FileTime orv::FileInfo::*date, int why) {
            const FileTime time = info ? (*info).*date : FileTime::None;
            return OrWhy(isOfFile ? time : ToWallClock(time), Str(why));
        };
        switch (syncSource) {
        case FromTaken:
            return OrWhy(fromWall(file.GetExifDate(LoadMode::File)), Str(4063, "The picture has no date taken."));
        case FromCreated:
            return ofFile(
                &orv::FileInfo::created, orv::TextId(260002, "This disk doesn't keep when files were created."));
        case FromModified:
            return ofFile(&orv::FileInfo::modified, orv::TextId(4019, "The file can't be opened."));
        case FromCatalog:
            return OrWhy(fromWall(file.GetCatalogDate(LoadMode::CatalogOrFile)),
                Str(4060, "The catalog has no date for this picture."));
        case FromNow:
            return fromWall(m_now);
        }
    }
    const auto own = GetOwnDate(file);
    if (!own)
        return own;
    // From the start on the distances count, not the clock: the night in which it is put forward has an hour less.
    const int64_t offset = ((hours * int64_t(60) + minutes) * 60 + seconds) * StepsPerSecond;
    const int64_t time = mode == NewStart ? int64_t(fromWall(fixed)) + int64_t(*own) - int64_t(m_earliest)
                                          : int64_t(*own) + (goesBack ? -offset : offset);
    if (!IsPossible(time))
        return orv::Failure(Str(260003, "The new date would be out of range.").toStdString());
    return FileTime(time);
}

orv::Result<> CBatchTimeStamp::WriteExifDates(const DirEntryRefCountPtr& file, FileTime time) const
{
    std::vector<FieldEdit> edits;
    for (const auto& [tag, isWritten] : {std::pair(MDSF_EXIF_DATETIMEORIGINAL, writesTaken),
             std::pair(MDSF_EXIF_DATETIMEDIGITIZED, writesDigitized), std::pair(MDSF_EXIF_DATETIME, writesDateTime)})
        if (isWritten)
            edits.push_back({.tag = tag, .time = time});
    return ApplyEdits(file, edits);
}

orv::Result<> CBatchTimeStamp::Change(const DirEntryRefCountPtr& file, FileTime time) const
{
    if (source == ExifDates)
        return WriteExifDates(file, time);
    if (source == CatalogDate) {
        if (!CMetadataUtility::TakesCatalogMetadata(file))
            return orv::Failure(Str(4245, "The picture isn't in the catalog.").toStdString());
        if (!file->SetCatalogDate(time))
            return orv::Failure(Str(59114, "The catalog didn't take the change.").toStdString());
        return {};
    }
    const CPictureTurn turn(file);
    SetApartBeforeScan(CDirRefTable({file})); // afterwards its record is taken for that of this picture
    if (!orv::SetModifiedTime(file->GetPath(), time))
        return orv::Failure(Str(4249, "The modification date of the file couldn't be changed.").toStdString());
    file->Exists(true);
    if (file->GetAssetID(LoadMode::Catalog) != 0)
        file->CommitRecord(true);
    return {};
}
