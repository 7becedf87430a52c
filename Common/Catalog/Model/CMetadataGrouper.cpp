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
constexpr Range s_fileSizes[] = {{300 * 1024 - 1, orv::TextId(18243, "Less than 300 KB")},
    {500 * 1024 - 1, orv::TextId(18244, "300 to 500 KB")}, {1000 * 1024 - 1, orv::TextId(18218, "500 KB to 1 MB")},
    {2000 * 1024 - 1, orv::TextId(18219, "1 to 2 MB")}, {4000 * 1024 - 1, orv::TextId(18220, "2 to 4 MB")},
    {8000 * 1024 - 1, orv::TextId(18245, "4 to 8 MB")}, {Largest, orv::TextId(18221, "More than 8 MB")}};
constexpr Range s_pixelCounts[] = {{500'000, orv::TextId(18129, "Up to 0.5 megapixels")},
    {1'000'000, orv::TextId(18128, "0.5 to 1 megapixel")}, {2'000'000, orv::TextId(18122, "1 to 2 megapixels")},
    {4'000'000, orv::TextId(18130, "2 to 4 megapixels")}, {7'000'000, orv::TextId(18131, "4 to 7 megapixels")},
    {12'000'000, orv::TextId(18132, "7 to 12 megapixels")}, {Largest, orv::TextId(18133, "More than 12 megapixels")}};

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
    return orv::Str(developed && edited ? orv::TextId(18121, "Developed and edited")
            : developed                 ? orv::TextId(18119, "Developed")
            : edited                    ? orv::TextId(18120, "Edited")
                                        : orv::TextId(18118, "Original"));
}

QString GetFirstLetter(const QString& name) // which may be an emoji
{
    return name.left(name.isEmpty() || !name[0].isHighSurrogate() ? 1 : 2);
}

} // namespace

std::optional<GroupLabel> CMetadataGrouper::GetGroupLabel(const IDirEntry& entry, int field, DateGrouping level)
{
    if (entry.IsFolder())
        return {};

    constexpr LoadMode loaded = LoadMode::Loaded;
    switch (field) {
    case MDSF_FILE_TYPE:
        return GroupLabel{.name = entry.GetTypeName()};
    case MDSF_DB_AUTHOR:
        return GroupLabel{.name = entry.GetAuthor(loaded)};
    case MDSF_DB_LABEL:
        return GroupLabel{.name = entry.GetLabel(loaded)};
    case MDSF_FILE_LOCATION: // with its path: each year may have a folder "07"
    case MDSF_EXIF_MODEL:
        return GroupLabel{.name = GetText(entry, field)};
    case MDSF_FILE_SIZE: {
        const auto size = entry.GetFileSize(loaded);
        return size ? FindRange(s_fileSizes, *size) : GroupLabel();
    }
    case MDSF_DB_RATING: {
        const int rating = entry.GetRating(loaded);
        return GroupLabel{.name = rating ? orv::Str(18078, "Rating") + u' ' + QString::number(rating) : QString()};
    }
    case MDSF_DB_ISTAGGED:
        return GroupLabel{
            .name = orv::Str(entry.IsTagged(loaded) ? orv::TextId(18212, "Tagged") : orv::TextId(18298, "Not tagged"))};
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
        return GroupLabel{.name = GetFirstLetter(entry.GetName()).toUpper()};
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
        return orv::Str(18251, "Unknown location");
    case MDSF_FILE_TYPE:
        return orv::Str(18253, "Unknown file type");
    case MDSF_FILE_SIZE:
    case MDSF_IMAGE_PROPERTIES:
        return orv::Str(18254, "Unknown size");
    case MDSF_DB_AUTHOR:
        return orv::Str(18249, "No author");
    case MDSF_DB_RATING:
        return orv::Str(18248, "Not rated");
    case MDSF_DB_KEYWORDS:
        return orv::Str(18247, "No keywords");
    case MDSF_DB_LABEL:
        return orv::Str(18318, "No label");
    case MDSF_EXIF_MODEL:
        return orv::Str(18250, "Unknown camera");
    case MDSF_EXIF_DATETIMEORIGINAL:
        return orv::Str(18252, "No date");
    case MDSF_FILE_PARENTFOLDER:
        return orv::Str(18401, "Unknown parent folder");
    default:
        return orv::Str(18255, "No value");
    }
}
