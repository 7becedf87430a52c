#include "Common/Catalog/Model/CMetadataGrouper.h"

#include "Common/Catalog/Records/CatalogTime.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QDate>
#include <QLocale>

using namespace Qt::StringLiterals;

namespace {

// The ends of a row belong to it; the key orders the groups.
struct Range {
    int64_t upTo;
    int text;
};

constexpr int64_t Largest = std::numeric_limits<int64_t>::max();
constexpr Range s_fileSizes[] = {{300 * 1024 - 1, 18243}, {500 * 1024 - 1, 18244}, {1000 * 1024 - 1, 18218},
    {2000 * 1024 - 1, 18219}, {4000 * 1024 - 1, 18220}, {8000 * 1024 - 1, 18245}, {Largest, 18221}};
constexpr Range s_pixelCounts[] = {{500'000, 18129}, {1'000'000, 18128}, {2'000'000, 18122}, {4'000'000, 18130},
    {7'000'000, 18131}, {12'000'000, 18132}, {Largest, 18133}};

GroupLabel FindRange(std::span<const Range> ranges, int64_t value)
{
    const auto range = std::find_if(ranges.begin(), ranges.end(), [=](const Range& row) { return value <= row.upTo; });
    return {orv::Str(range->text), static_cast<uint64_t>(range - ranges.begin())};
}

GroupLabel GetDateLabel(orv::FileTime time, DateGrouping level)
{
    // Camera times have no zone: they are taken as they were shown on the camera.
    CalendarTime date = ToCalendarTime(time);
    if (!QDate::isValid(date.year, date.month, date.day))
        return {};
    if (level == DateGrouping::Month || level == DateGrouping::Year)
        date.day = 1;
    if (level == DateGrouping::Year)
        date.month = 1;
    date.hour = date.minute = date.second = date.millisecond = 0;

    const QDate day(date.year, date.month, date.day);
    const QLocale locale;
    const QString name = level == DateGrouping::Year ? locale.toString(day, u"yyyy"_s)
        : level == DateGrouping::Month               ? locale.toString(day, u"MMMM, yyyy"_s)
                                                     : locale.toString(day, QLocale::LongFormat);
    return {name, static_cast<uint64_t>(ToFileTime(date))};
}

QString GetText(const IDirEntry& entry, int field)
{
    MetadataValue value;
    QString text;
    return entry.GetMetadata(field, value, LoadMode::Loaded) && value.FormatForDisplay(text) ? text : QString();
}

// "Lake Hallstatt, Upper Austria": from the place outwards, as far as the level says.
QString GetLocationLabel(const IDirEntry& entry, int level)
{
    QStringList parts{GetText(entry, MDSF_IPTC_PRIMARYLOCATIONNAME)};
    if (level != MDSF_IPTC_PRIMARYLOCATIONNAME)
        parts << GetText(entry, MDSF_IPTC_PROVICESTATE);
    if (level == MDSF_IPTC_CITY)
        parts << GetText(entry, MDSF_IPTC_CITY);
    parts.removeAll(QString());
    return parts.join(u", "_s);
}

QString GetProcessingLabel(const IDirEntry& entry)
{
    const bool developed = entry.IsDeveloped(LoadMode::Loaded), edited = entry.IsImageEdited(LoadMode::Loaded);
    return orv::Str(developed && edited ? 18121 : developed ? 18119 : edited ? 18120 : 18118);
}

} // namespace

std::optional<GroupLabel> CMetadataGrouper::GetGroupLabel(const IDirEntry& entry, int field, DateGrouping level)
{
    if (entry.IsFolder())
        return {};

    constexpr LoadMode loaded = LoadMode::Loaded;
    switch (field) {
    case MDSF_FILE_LOCATION:
        return GroupLabel{.name = entry.GetLocationText()};
    case MDSF_FILE_TYPE:
        return GroupLabel{.name = entry.GetTypeName()};
    case MDSF_DB_AUTHOR:
        return GroupLabel{.name = entry.GetAuthor(loaded)};
    case MDSF_DB_LABEL:
        return GroupLabel{.name = entry.GetLabel(loaded)};
    case MDSF_EXIF_MODEL:
        return GroupLabel{.name = GetText(entry, field)};
    case MDSF_FILE_SIZE: {
        const auto size = entry.GetFileSize(loaded);
        return size ? FindRange(s_fileSizes, *size) : GroupLabel();
    }
    case MDSF_DB_RATING: {
        const int rating = entry.GetRating(loaded);
        return GroupLabel{.name = rating ? orv::Str(18078) + u' ' + QString::number(rating) : QString()};
    }
    case MDSF_DB_ISTAGGED:
        return GroupLabel{.name = orv::Str(entry.IsTagged(loaded) ? 18212 : 18298)};
    case MDSF_DB_ISDEVELOPED:
        return GroupLabel{.name = GetProcessingLabel(entry)};
    case MDSF_IMAGE_PROPERTIES: {
        const int64_t pixels = int64_t{entry.GetWidth(loaded).value_or(0)} * entry.GetHeight(loaded).value_or(0);
        return pixels ? FindRange(s_pixelCounts, pixels) : GroupLabel();
    }
    case MDSF_EXIF_DATETIMEORIGINAL:
        return GetDateLabel(entry.GetExifDate(loaded), level);
    case MDSF_IPTC_CITY:
    case MDSF_IPTC_PROVICESTATE:
    case MDSF_IPTC_PRIMARYLOCATIONNAME:
        return GroupLabel{.name = GetLocationLabel(entry, field)};
    default:
        return GroupLabel{.name = entry.GetName().left(1).toUpper()};
    }
}

std::optional<QStringList> CMetadataGrouper::GetGroupValues(const IDirEntry& entry)
{
    if (entry.IsFolder())
        return {};
    MetadataValue value;
    QStringList keywords;
    if (entry.GetMetadata(MDSF_DB_KEYWORDS, value, LoadMode::Loaded))
        value.GetStrings(keywords);
    return keywords;
}

QString CMetadataGrouper::GetNoValueGroupName(int field)
{
    switch (field) {
    case MDSF_FILE_LOCATION:
        return orv::Str(18251);
    case MDSF_FILE_TYPE:
        return orv::Str(18253);
    case MDSF_FILE_SIZE:
    case MDSF_IMAGE_PROPERTIES:
        return orv::Str(18254);
    case MDSF_DB_AUTHOR:
        return orv::Str(18249);
    case MDSF_DB_RATING:
        return orv::Str(18248);
    case MDSF_DB_KEYWORDS:
        return orv::Str(18247);
    case MDSF_DB_LABEL:
        return orv::Str(18318);
    case MDSF_EXIF_MODEL:
        return orv::Str(18250);
    case MDSF_EXIF_DATETIMEORIGINAL:
        return orv::Str(18252);
    case MDSF_FILE_PARENTFOLDER:
        return orv::Str(18401);
    default:
        return orv::Str(18255);
    }
}
