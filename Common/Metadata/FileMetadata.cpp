#include "Common/Metadata/FileMetadata.h"

#include "Common/Metadata/AssignedPaths.h"
#include "Common/Metadata/CKnownFile.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/Metadata/Private/FileSource.h"
#include "Common/Metadata/Sidecar.h"
#include "Common/MetadataBlocks/ExifTags.h"
#include "Common/MetadataBlocks/IsWritable.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Utils/FileFormats.h"

#include <fmt/format.h>

#include <cerrno>

using orv::MetaResult;

namespace {

// Some camera files look like any TIFF file; their names tell.
unsigned WritableKinds(const QString& path, const orv::ByteSource& source)
{
    return IsRawFileName(path) ? 0 : orv::WritableKinds(source);
}

auto Unreadable(const QString& path)
{
    return orv::Failure(fmt::format("{} can't be read", path.toStdString()), EIO);
}

std::shared_ptr<CMetadataList> ReadList(const QString& path, const orv::ByteSource& source, unsigned kinds)
{
    std::vector<orv::MetaBlock> blocks;
    const MetaResult result = orv::ReadMetaBlocks(source, kinds, blocks);
    auto list = std::make_shared<CMetadataList>(blocks);
    // What can't be written into the file lies beside it.
    if (kinds >> orv::kXmp & 1 && (result == MetaResult::Format || IsRawFileName(path) || !orv::IsWritable(source)))
        AddSidecar(*list, path);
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
    const orv::CFileSource source(**file);
    if (!source.CanBeRead())
        return Unreadable(path);
    return ReadList(path, source, kinds);
}

PictureSummary SummariseMetadata(const PictureMetadata& metadata)
{
    const auto& [exif, iptc, own] = metadata;
    PictureSummary summary;
    summary.orientation = exif.GetInteger(ExifTag::Orientation, 1);
    if (summary.orientation < 1 || summary.orientation > 8)
        summary.orientation = 1;
    summary.dateTaken = ParseMetadataDate(exif.GetText(ExifTag::DateTimeOriginal));
    if (summary.dateTaken == orv::FileTime::None)
        summary.dateTaken = ParseMetadataDate(exif.GetText(ExifTag::DateTimeDigitized));
    summary.cameraMake = exif.GetText(ExifTag::Make).trimmed();
    summary.cameraModel = exif.GetText(ExifTag::Model).trimmed();
    summary.place = ReadPlace(exif);

    const auto texts = [&own = own](OwnKey key) {
        const OrvMetadataItem* item = own.FindItem(key);
        return item ? item->texts : QStringList();
    };
    const auto text = [&texts](OwnKey key) { return texts(key).value(0); };
    summary.date = ParseMetadataDate(text(OwnKey::Date));
    summary.rating = std::clamp(text(OwnKey::Rating).toInt(), 0, 5);
    summary.isTagged = text(OwnKey::Tagged).toInt() > 0;
    summary.isDeveloped = !text(OwnKey::DevelopSettings).isEmpty();
    summary.snapshots = texts(OwnKey::Snapshots);
    summary.label = text(OwnKey::Label);
    summary.caption = text(OwnKey::Caption);
    summary.author = text(OwnKey::Author);
    summary.notes = text(OwnKey::Notes);
    summary.keywords = texts(OwnKey::Keywords);
    summary.categories = ReadAssignedPaths(text(OwnKey::Categories));
    summary.collections = ReadAssignedPaths(text(OwnKey::Collections));
    return summary;
}

orv::Result<PictureSummary> ReadPictureSummary(const QString& path)
{
    const auto file = orv::OpenFile(path);
    if (!file)
        return tl::unexpected(file.error());
    const orv::CFileSource source(**file);
    if (!source.CanBeRead())
        return Unreadable(path);
    const auto list = ReadList(path, source, 1U << orv::kExif | 1U << orv::kXmp);
    PictureSummary summary = SummariseMetadata(list->SplitWithoutIptc());
    if (orv::PictureSize size; orv::ReadPictureSize(source, size)) {
        summary.width = static_cast<int>(size.width);
        summary.height = static_cast<int>(size.height);
    }
    return summary;
}

namespace {

// The kinds whose blocks differ.
unsigned CompareBlocks(const std::vector<orv::MetaBlock>& before, const std::vector<orv::MetaBlock>& after)
{
    const auto bytesOf = [](const std::vector<orv::MetaBlock>& blocks, unsigned kind) -> std::span<const uint8_t> {
        for (const orv::MetaBlock& block : blocks)
            if (block.kind == kind)
                return block.bytes;
        return {};
    };
    unsigned changed = 0;
    for (const unsigned kind : {orv::kExif, orv::kIptc, orv::kXmp, orv::kIcc, orv::kComment, orv::kAudio})
        if (!std::ranges::equal(bytesOf(before, kind), bytesOf(after, kind)))
            changed |= 1U << kind;
    return changed;
}

orv::Result<> Refuse(MetaResult result, const QString& path, const char* why)
{
    return orv::Failure(fmt::format("{}: {}", path.toStdString(), why), static_cast<int>(result));
}

} // namespace

orv::Result<> RewriteFileMetadata(const QString& path, const MetadataRewriter& rewrite)
{
    orv::CFileReplacement replacement(path); // first: from now on it notices when others change the file
    if (auto opened = replacement.Open(); !opened)
        return opened;
    const auto file = orv::OpenFile(path);
    if (!file)
        return tl::unexpected(file.error());

    const auto before = orv::GetFileInfo(path);
    const orv::CFileSource source(**file);
    const unsigned writable = WritableKinds(path, source);
    std::vector<orv::MetaBlock> blocks;
    const MetaResult read = orv::ReadMetaBlocks(source, writable, blocks);
    if (!writable)
        return Refuse(MetaResult::Format, path, "files of this format are never changed");
    if (orv::IsReadOnly(path))
        return orv::Failure(fmt::format("{} is read-only", path.toStdString()), EACCES);
    if (read != MetaResult::Ok)
        return Refuse(read, path, "is damaged and was left alone");

    const auto holds = [writable](unsigned kind) { return (writable >> kind & 1) != 0; };
    const CMetadataList list(blocks);
    const auto changedList = rewrite(list, {holds(orv::kExif), holds(orv::kIptc), holds(orv::kXmp)});
    if (!changedList)
        return Refuse(MetaResult::Damaged, path, "its metadata is damaged and was left alone");

    const std::vector<orv::MetaBlock> after = changedList->ToBlocks();
    const unsigned changed = CompareBlocks(list.ToBlocks(), after) & writable;
    if (!changed)
        return {};
    orv::Result<> written;
    const orv::ByteSink sink{[&](uint64_t offset, const void* from, uint64_t count) -> int64_t {
        written = replacement.WriteAt(offset, {static_cast<const char*>(from), static_cast<qsizetype>(count)});
        return written ? static_cast<int64_t>(count) : -1;
    }};
    const MetaResult result = orv::WriteMetaBlocks(source, sink, after, changed);
    if (!written)
        return written;
    if (result != MetaResult::Ok)
        return Refuse(result, path, "its format has no room for this metadata");
    auto replaced = replacement.Commit();
    if (const auto now = orv::GetFileInfo(path); replaced && before && now)
        CKnownFile::OnMetadataWritten(*before, *now);
    return replaced;
}

orv::Result<> WriteFileMetadata(const QString& path, const MetadataChanges& changes)
{
    return RewriteFileMetadata(path, [&changes](const CMetadataList& list, const NativeMetadata& native) {
        return BuildMetadataList(&list, changes, native);
    });
}

orv::Result<> RemoveFileMetadata(const QString& path, unsigned removal)
{
    return RewriteFileMetadata(path,
        [removal](const CMetadataList& list, const NativeMetadata&) { return RemoveMetadataKinds(list, removal); });
}
