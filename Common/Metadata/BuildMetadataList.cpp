// From changed values back to the blocks that files hold.
#include "Common/Metadata/CMetadataList.h"
#include "Common/Metadata/Private/XmpProperties.h"
#include "Common/MetadataBlocks/ExifTags.h"

#include <algorithm>

using Rank = CXmpMetadataItem::Rank;

namespace {

constexpr uint16_t FirstDirectory = 0, ThumbnailDirectory = 1, ExifDirectory = 0x8769, GpsDirectory = 0x8825,
                   InteropDirectory = 0xA005;
constexpr int XmpOnlyRecord = 99; // of IPTC fields that have no dataset

// What the standard puts into the EXIF directory; all other tags stand in the first one.
bool IsExifDirectoryTag(uint16_t tag)
{
    return tag == ExifTag::ExposureTime || tag == ExifTag::FNumber
        || (tag >= 34850 && tag <= 42240 && tag != GpsDirectory);
}

orv::ExifEdit ToEdit(const ExifMetadataItem& item)
{
    orv::ExifEdit edit{
        FirstDirectory, item.tag, static_cast<uint16_t>(item.type), item.count, {item.bytes.begin(), item.bytes.end()}};
    if (item.tag >= GpsTagBase && item.tag < GpsTagBase + 256) {
        edit.directory = GpsDirectory;
        edit.tag = static_cast<uint16_t>(item.tag - GpsTagBase);
    } else if (item.tag >= InteropTagBase && item.tag < InteropTagBase + 4096) {
        edit.directory = InteropDirectory;
        edit.tag = static_cast<uint16_t>(item.tag - InteropTagBase);
    } else if (IsExifDirectoryTag(item.tag)) {
        edit.directory = ExifDirectory;
    }
    return edit;
}

QByteArray BytesOf(const CMetadataList& list, const orv::Guid& kind)
{
    const auto item = list.FindItem(kind);
    return item ? item->Bytes() : QByteArray();
}

void SetBytes(CMetadataList& list, const orv::Guid& kind, const QByteArray& bytes)
{
    if (bytes.isEmpty())
        list.RemoveKind(kind);
    else
        list.Add(std::make_shared<CMetadataItem>(kind, bytes));
}

bool EditExif(QByteArray& block, std::vector<orv::ExifEdit> edits)
{
    std::vector<uint8_t> bytes(block.begin(), block.end());
    const auto isGps = [](const orv::ExifEdit& edit) { return edit.directory == GpsDirectory && edit.type; };
    if (std::any_of(edits.begin(), edits.end(), isGps) && !ExifMetadata::Parse(block).FindItem(GpsTagBase))
        edits.push_back({GpsDirectory, 0, static_cast<uint16_t>(TiffType::Byte), 4, {2, 3, 0, 0}}); // the version
    if (!orv::EditExifBlock(bytes, edits))
        return false;
    block = QByteArray(reinterpret_cast<const char*>(bytes.data()), static_cast<qsizetype>(bytes.size()));
    return true;
}

bool HasXmpOnlyFields(const IptcMetadata& iptc)
{
    return std::any_of(
        iptc.begin(), iptc.end(), [](const IptcItem& item) { return (item.key & 0xFFFF) == XmpOnlyRecord; });
}

bool SayTheSame(const IptcMetadata& one, const IptcMetadata& other, uint32_t key)
{
    using namespace Iptc;
    return key == DateCreated || key == TimeCreated
        ? one.GetDate(DateCreated, TimeCreated) == other.GetDate(DateCreated, TimeCreated)
        : one.FindItem(key)->texts == other.FindItem(key)->texts;
}

// Who changes the keywords sees those of the datasets. What only the packet has stays there, behind the new ones.
IptcMetadata FindHiddenKeywords(
    const IptcMetadata& inDatasets, const IptcMetadata& inPacket, const IptcMetadata& changes)
{
    constexpr uint32_t Keywords = IptcKey(2, 25);
    const IptcItem *seen = inDatasets.FindItem(Keywords), *all = inPacket.FindItem(Keywords),
                   *wanted = changes.FindItem(Keywords);
    IptcMetadata hidden;
    if (!seen || !all || !wanted)
        return hidden;
    QStringList texts = wanted->texts;
    for (const QString& text : all->texts)
        if (!seen->texts.contains(text) && !texts.contains(text))
            texts += text;
    if (texts != wanted->texts)
        hidden.Add({Keywords, texts});
    return hidden;
}

// Both sides get the changes. Where another program has let them differ, both keep their texts. Else the packet is
// completed, and counts as the newer one from now on.
void SetIptc(const CMetadataList& list, XmpPacket& packet, Rank& rank, const IptcMetadata& changes)
{
    if (rank != Rank::Oldest)
        return orv::SetInXmp(packet, changes);
    const IptcMetadata inDatasets = IptcMetadata::Parse(BytesOf(list, MetadataKind::Iptc));
    const IptcMetadata hidden = FindHiddenKeywords(inDatasets, orv::IptcFromXmp(packet), changes);
    orv::SetInXmp(packet, changes);
    orv::SetInXmp(packet, hidden);
    if (!hidden.IsEmpty())
        return;
    const IptcMetadata inPacket = orv::IptcFromXmp(packet);
    IptcMetadata missing;
    for (const IptcItem& item : inDatasets)
        if (changes.FindItem(item.key))
            continue;
        else if (!inPacket.FindItem(item.key))
            missing.Add(item);
        else if (!SayTheSame(inDatasets, inPacket, item.key))
            return;
    orv::SetInXmp(packet, missing);
    rank = Rank::NewerThanIptc;
}

// False when a packet is there and can't be read.
bool EditPacket(CMetadataList& list, const MetadataChanges& changes, const NativeMetadata& native)
{
    const auto item = std::dynamic_pointer_cast<const CXmpMetadataItem>(list.FindItem(MetadataKind::Xmp));
    const bool forExif = changes.exif && (item || !native.exif);
    const bool forIptc = changes.iptc && (item || !native.iptc || HasXmpOnlyFields(*changes.iptc));
    if (!forExif && !forIptc && !changes.own)
        return true;

    std::optional<XmpPacket> packet = item ? XmpPacket::Parse(item->Bytes()) : XmpPacket();
    if (!packet)
        return false;
    Rank rank = item ? item->GetRank() : Rank::Oldest;
    if (forExif && !native.exif)
        orv::SetInXmp(*packet, *changes.exif);
    else if (forExif && !orv::UpdateInXmp(*packet, *changes.exif) && !forIptc && !changes.own)
        return true;
    if (forIptc)
        SetIptc(list, *packet, rank, *changes.iptc);
    if (changes.own)
        orv::SetInXmp(*packet, *changes.own);
    if (packet->IsEmpty())
        list.RemoveKind(MetadataKind::Xmp);
    else
        list.Add(std::make_shared<CXmpMetadataItem>(packet->Serialize(), rank));
    return true;
}

} // namespace

std::shared_ptr<CMetadataList> BuildMetadataList(
    const CMetadataList* source, const MetadataChanges& changes, NativeMetadata native)
{
    auto list = source ? std::make_shared<CMetadataList>(*source) : std::make_shared<CMetadataList>();
    if (!EditPacket(*list, changes, native))
        return nullptr;
    if (changes.exif && native.exif) {
        std::vector<orv::ExifEdit> edits;
        for (const ExifMetadataItem& item : *changes.exif)
            edits.push_back(ToEdit(item));
        QByteArray block = BytesOf(*list, MetadataKind::Exif);
        if (!EditExif(block, std::move(edits)))
            return nullptr;
        SetBytes(*list, MetadataKind::Exif, block);
    }
    if (changes.iptc && native.iptc)
        SetBytes(*list, MetadataKind::Iptc, changes.iptc->MergeInto(BytesOf(*list, MetadataKind::Iptc)));
    if (changes.comment)
        SetBytes(*list, MetadataKind::Comment, changes.comment->toUtf8());
    return list;
}

QByteArray ExifForNewPixels(const QByteArray& exifBlock)
{
    QByteArray block = exifBlock;
    return EditExif(block, {{ThumbnailDirectory, 0, 0, 0, {}}}) ? block : QByteArray();
}

std::shared_ptr<CMetadataList> RemoveMetadataKinds(const CMetadataList& source, unsigned removal)
{
    auto list = std::make_shared<CMetadataList>(source);
    if (removal & RemoveExif) { // all but how the camera was held: upright pictures would lie on their side
        const int orientation = source.GetExif().GetInteger(ExifTag::Orientation, 1);
        QByteArray block;
        if (orientation != 1
            && !EditExif(
                block, {ToEdit(ExifMetadataItem::Short(ExifTag::Orientation, static_cast<uint16_t>(orientation)))}))
            return nullptr;
        SetBytes(*list, MetadataKind::Exif, block);
    }
    if (removal & RemoveIptc)
        list->RemoveKind(MetadataKind::Iptc);

    const auto item = std::dynamic_pointer_cast<const CXmpMetadataItem>(list->FindItem(MetadataKind::Xmp));
    std::optional<XmpPacket> packet = item ? XmpPacket::Parse(item->Bytes()) : std::nullopt;
    if (!packet)
        return item ? nullptr : list; // nobody knows what stays in it
    orv::RemoveFromXmp(*packet, removal);
    if (packet->IsEmpty())
        list->RemoveKind(MetadataKind::Xmp);
    else
        list->Add(std::make_shared<CXmpMetadataItem>(packet->Serialize(), item->GetRank()));
    return list;
}
