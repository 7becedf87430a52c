#include "Common/Metadata/FileMetadata.h"

#include "Common/Metadata/MetadataValue.h"
#include "Common/Metadata/Private/FileSource.h"
#include "Common/Metadata/Sidecar.h"
#include "Common/Platform/Files.h"

using orv::MetaResult;

namespace {

constexpr uint16_t DateTimeOriginal = 36867, DateTimeDigitized = 36868;

std::shared_ptr<CMetadataList> ReadList(const QString& path, const orv::ByteSource& source, unsigned kinds)
{
    std::vector<orv::MetaBlock> blocks;
    const MetaResult result = orv::ReadMetaBlocks(source, kinds, blocks);
    auto list = std::make_shared<CMetadataList>(blocks);
    // What can't be written into the file lies beside it.
    if (result == MetaResult::Ok && kinds >> orv::kXmp & 1 && !orv::WritableKinds(source))
        if (const QByteArray packet = ReadSidecar(path, true); !packet.isEmpty())
            list->Add(std::make_shared<CXmpMetadataItem>(packet, CXmpMetadataItem::Rank::Newest));
    return list;
}

std::optional<GeoPosition> ReadPlace(const ExifMetadata& exif)
{
    const auto read = [&exif](uint16_t tag, QChar negative) -> std::optional<GeoCoordinate> {
        GeoCoordinate coordinate;
        const int sign = exif.GetText(static_cast<uint16_t>(tag - 1)).startsWith(negative) ? -1 : 1;
        return coordinate.ParseDMS(exif.GetText(tag), sign) ? std::optional(coordinate) : std::nullopt;
    };
    const auto latitude = read(GpsTagBase + 2, u'S'), longitude = read(GpsTagBase + 4, u'W');
    return latitude && longitude ? std::optional(GeoPosition{*latitude, *longitude}) : std::nullopt;
}

} // namespace

orv::Result<std::shared_ptr<CMetadataList>> ReadFileMetadata(const QString& path, unsigned kinds)
{
    const auto file = orv::OpenFile(path);
    if (!file)
        return tl::unexpected(file.error());
    return ReadList(path, orv::SourceOf(**file), kinds);
}

PictureSummary SummariseMetadata(const PictureMetadata& metadata)
{
    const auto& [exif, iptc, own] = metadata;
    PictureSummary summary;
    summary.orientation = exif.GetInteger(274, 1);
    if (summary.orientation < 1 || summary.orientation > 8)
        summary.orientation = 1;
    summary.dateTaken = ParseMetadataDate(exif.GetText(DateTimeOriginal));
    if (summary.dateTaken == orv::FileTime::None)
        summary.dateTaken = ParseMetadataDate(exif.GetText(DateTimeDigitized));
    summary.cameraMake = exif.GetText(271).trimmed();
    summary.cameraModel = exif.GetText(272).trimmed();
    summary.place = ReadPlace(exif);

    const auto texts = [&own = own](OwnKey key) {
        const OrvMetadataItem* item = own.FindItem(key);
        return item ? item->texts : QStringList();
    };
    const auto text = [&texts](OwnKey key) { return texts(key).value(0); };
    summary.date = ParseMetadataDate(text(OwnKey::Date));
    summary.rating = std::clamp(text(OwnKey::Rating).toInt(), 0, 5);
    summary.isTagged = text(OwnKey::Tagged).toInt() > 0;
    summary.label = text(OwnKey::Label);
    summary.caption = text(OwnKey::Caption);
    summary.author = text(OwnKey::Author);
    summary.notes = text(OwnKey::Notes);
    summary.keywords = texts(OwnKey::Keywords);
    summary.categories = IMetadataNames::SplitPaths(text(OwnKey::Categories));
    summary.collections = IMetadataNames::SplitPaths(text(OwnKey::Collections));
    return summary;
}

orv::Result<PictureSummary> ReadPictureSummary(const QString& path)
{
    const auto file = orv::OpenFile(path);
    if (!file)
        return tl::unexpected(file.error());
    const orv::ByteSource source = orv::SourceOf(**file);
    PictureSummary summary = SummariseMetadata(ReadList(path, source, 1U << orv::kExif | 1U << orv::kXmp)->Split());
    if (orv::PictureSize size; orv::ReadPictureSize(source, size)) {
        summary.width = static_cast<int>(size.width);
        summary.height = static_cast<int>(size.height);
    }
    return summary;
}
