#include "Products/Mirell/GeoTag/GpsPosition.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/ViewLoadRequest.h"
#include "Common/Catalog/Records/CDBAssetRec.h"
#include "Common/RImage/WriteMetadata.h"
#include "Common/Threads/OnSeveralThreads.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/FileOperations/ExplainWriteError.h"
#include "Products/Mirell/Properties/FieldEdit.h"
#include "Products/Mirell/Shell/CSelectionProperties.h"

#include <atomic>
#include <cmath>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr std::pair<METADATA_TAG, QString PlaceNames::*> s_nameFields[]
    = {{MDSF_IPTC_PRIMARYLOCATIONNAME, &PlaceNames::country}, {MDSF_IPTC_PRIMARYCODELOCATION, &PlaceNames::countryCode},
        {MDSF_IPTC_PROVICESTATE, &PlaceNames::state}, {MDSF_IPTC_CITY, &PlaceNames::city},
        {MDSF_IPTC_SUBLOCATION, &PlaceNames::sublocation}};

// In the order in which they are written.
constexpr METADATA_TAG s_placeFields[]
    = {MDSF_EXIF_GPSLATITUDE, MDSF_EXIF_GPSLATITUDEREF, MDSF_EXIF_GPSLONGITUDEREF, MDSF_EXIF_GPSLONGITUDE};

// A missing reference means north and east: only "S" is south, and only "W" is west.
std::optional<GeoCoordinate> ReadCoordinate(
    const IDirEntry& entry, METADATA_TAG field, METADATA_TAG reference, QChar negative, double most, LoadMode mode)
{
    MetadataValue value, side;
    MetadataValue::Items items;
    QString text;
    if (!entry.GetMetadata(field, value, mode) || !value.GetText(text))
        return {};
    const bool isNegative = entry.GetMetadata(reference, side, mode) && side.GetList(items) && !items.empty()
        && (items[0].KEY.isEmpty() ? items[0].VALUE : items[0].KEY).startsWith(negative);
    GeoCoordinate coordinate;
    if (!coordinate.ParseDMS(text, isNegative ? -1 : 1) || !(std::abs(coordinate.GetDegrees()) <= most))
        return {};
    return coordinate;
}

// Names of places wait to be looked up, or don't any more.
void MarkPlaceLookup(IDirEntry& entry, TriState isPending)
{
    CDBAssetRec mark;
    mark.GEOLUNDONE = isPending;
    mark.LoadedFields = AssetField::GEOLUNDONE;
    entry.MergeRecord(mark);
}

orv::Result<> CantRemove(const orv::Error& error)
{
    return orv::Failure(ExplainWriteError(error).toStdString(), error.code);
}

} // namespace

std::optional<GeoPosition> ReadGpsPosition(const IDirEntry& entry, LoadMode mode)
{
    const auto latitude = ReadCoordinate(entry, MDSF_EXIF_GPSLATITUDE, MDSF_EXIF_GPSLATITUDEREF, u'S', 90, mode);
    if (!latitude)
        return {};
    const auto longitude = ReadCoordinate(entry, MDSF_EXIF_GPSLONGITUDE, MDSF_EXIF_GPSLONGITUDEREF, u'W', 180, mode);
    return longitude ? std::optional(GeoPosition{*latitude, *longitude}) : std::nullopt;
}

std::vector<FieldEdit> PreparePosition(const DirEntryRefCountPtr& entry, const GeoPosition& position)
{
    const QString north = position.latitude.GetSign() < 0 ? u"S"_s : u"N"_s,
                  east = position.longitude.GetSign() < 0 ? u"W"_s : u"E"_s;
    MarkPlaceLookup(*entry, TriState::Yes); // stored with the position
    return {{.tag = MDSF_EXIF_GPSLATITUDE, .text = position.latitude.FormatDMS()},
        {.tag = MDSF_EXIF_GPSLATITUDEREF, .text = north}, {.tag = MDSF_EXIF_GPSLONGITUDEREF, .text = east},
        {.tag = MDSF_EXIF_GPSLONGITUDE, .text = position.longitude.FormatDMS()}};
}

orv::Result<> WriteGpsPosition(const DirEntryRefCountPtr& entry, const GeoPosition& position)
{
    return ApplyEdits(entry, PreparePosition(entry, position));
}

orv::Result<> RemoveGpsPosition(const DirEntryRefCountPtr& entry)
{
    if (entry->IsReadOnly())
        return CantRemove({{}, EACCES});
    if (entry->RemoveMetadataFields({std::begin(s_placeFields), std::end(s_placeFields)}))
        return {};
    if (!orv::IsFolderWritable(orv::GetParentPath(entry->GetPath())))
        return CantRemove({{}, EACCES});
    const auto support = orv::QueryMetadataSupport(entry->GetPath());
    return orv::Failure(
        (support && !support->isRaw ? Str(168359, "It can't be written. The disk may be full, or the file damaged.")
                                    : Str(168300, "The camera wrote it into the file, which is never changed."))
            .toStdString());
}

PlaceNames ReadPlaceNames(const IDirEntry& entry)
{
    PlaceNames names;
    for (const auto& [field, name] : s_nameFields)
        if (MetadataValue value; entry.GetMetadata(field, value, LoadMode::CatalogOrFile))
            value.GetText(names.*name);
    return names;
}

orv::Result<> WritePlaceNames(const DirEntryRefCountPtr& entry, const PlaceNames& names, const GeoPosition& position)
{
    if (names.IsEmpty())
        return {};
    const PlaceNames old = ReadPlaceNames(*entry);
    const auto data = CMapData::Get();
    const bool wasElsewhere = data && AreFarFrom(*data, old, position);
    std::vector<FieldEdit> edits;
    for (const auto& [field, name] : s_nameFields)
        if (!(names.*name).isEmpty() || (wasElsewhere && !(old.*name).isEmpty()))
            edits.push_back({.tag = field, .text = names.*name});
    MarkPlaceLookup(*entry, TriState::No);
    return ApplyEdits(entry, edits);
}

bool CanTakeLocation(const IDirEntry& entry)
{
    return entry.IsFile() && !entry.IsLink() && IsStillPicture(entry) && !entry.IsReadOnly() && !entry.IsOrphan()
        && !entry.IsOnUnmountedVolume() && entry.GetAssetID(LoadMode::Loaded) > 0;
}

void LoadGpsPositions(CDataManager& dataManager, const CDirRefTable& entries, const std::stop_token& quit)
{
    const CMetadataHandler* const handler = dataManager.GetMetadataHandler();
    if (!handler)
        return;
    CMetadataHandler::LoadRequest request;
    for (const METADATA_TAG field : s_placeFields)
        handler->AddToLoadRequest(field, request);
    // Each reader has a connection of its own.
    constexpr int atOnce = 2000, mostReaders = 4;
    const int count = entries.GetCount();
    std::atomic<int> next = 0;
    orv::OnSeveralThreads(std::clamp(count / atOnce, 1, mostReaders), [&] {
        for (int first = next.fetch_add(atOnce); first < count && !quit.stop_requested();
             first = next.fetch_add(atOnce)) {
            const CDirRefTable part(
                CDirRefTable::Entries(entries.begin() + first, entries.begin() + std::min(first + atOnce, count)));
            LoadRecordsInParts(dataManager, part, request, quit);
        }
    });
}

QString DescribePosition(const GeoPosition& position)
{
    const auto describe = [](const GeoCoordinate& coordinate, QChar positive, QChar negative) {
        const auto tenths = std::llround(std::abs(coordinate.GetDegrees()) * 36000); // of a second
        return u"%1° %2′ %3″ %4"_s.arg(tenths / 36000)
            .arg(tenths / 600 % 60)
            .arg(QLocale().toString(static_cast<double>(tenths % 600) / 10, 'f', 1))
            .arg(coordinate.GetSign() < 0 ? negative : positive);
    };
    return describe(position.latitude, u'N', u'S') + u", "_s + describe(position.longitude, u'E', u'W');
}
