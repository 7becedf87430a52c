#include "Common/Metadata/Sidecar.h"

#include "Common/Metadata/Private/FileSource.h"
#include "Common/Metadata/Private/XmpProperties.h"
#include "Common/Metadata/RelatedPaths.h"
#include "Common/MetadataBlocks/IsWritable.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Utils/FileFormats.h"

#include <fmt/format.h>

#include <cerrno>

using namespace Qt::StringLiterals;

namespace {

constexpr qint64 MaxSidecar = 64 << 20;

// Marks a sidecar that has all texts of its picture: what it lacks was deleted, even where the picture still says it.
constexpr char Whole[] = "whole";

MetadataDecoder s_decoder = nullptr;

QString LongSidecarPath(const QString& path)
{
    return path + u".xmp"_s;
}

// The one that counts. What only this picture has is surer than what it shares.
QString FindSidecar(const QString& path)
{
    const QString sidecar = SidecarPathFor(path), own = LongSidecarPath(path);
    const bool hasOwn = IsRawFileName(path) && orv::FileExists(own);
    return hasOwn && (!orv::FileExists(sidecar) || BelongsToAnotherPicture(sidecar, path)) ? own : sidecar;
}

// Empty when there is none; a failure when there is one that can't be read.
orv::Result<QByteArray> LoadSidecar(const QString& path)
{
    auto packet = orv::ReadWholeFile(FindSidecar(path), MaxSidecar);
    return !packet && packet.error().code == ENOENT ? QByteArray() : packet;
}

// What the file itself says. Null when that can't be told, and for files that hold their texts themselves: beside these
// lies only what was done to their originals.
std::shared_ptr<CMetadataList> ReadInside(const QString& path)
{
    const auto file = orv::OpenFile(path);
    if (!file)
        return nullptr;
    if (!IsRawFileName(path))
        return s_decoder && !orv::IsWritable(orv::CFileSource(**file)) ? s_decoder(path) : nullptr;
    std::vector<orv::MetaBlock> blocks;
    (void)orv::ReadMetaBlocks(orv::CFileSource(**file), 1U << orv::kIptc | 1U << orv::kXmp, blocks);
    return std::make_shared<CMetadataList>(blocks);
}

bool HasTexts(const std::shared_ptr<CMetadataList>& inside)
{
    return inside && !(inside->GetIptc().IsEmpty() && inside->GetOwn().IsEmpty());
}

// a.CR2 and a.dng share a.xmp. A new one would hide what the other file says itself, so this picture gets a.CR2.xmp.
QString FindPlaceForSidecar(const QString& path)
{
    const QString sidecar = SidecarPathFor(path), own = LongSidecarPath(path);
    if (!IsRawFileName(path) || !BelongsToAnotherPicture(sidecar, path))
        return sidecar;
    const auto hasOwnTexts = [&](const QString& picture) {
        return orv::FileExists(LongSidecarPath(picture)) || (picture != path && HasTexts(ReadInside(picture)));
    };
    const bool isShared
        = orv::FileExists(sidecar) ? !orv::FileExists(own) : std::ranges::none_of(FindPicturesOf(sidecar), hasOwnTexts);
    return isShared ? sidecar : own;
}

// Adds the texts of the file that the sidecar doesn't have.
void Complete(XmpPacket& packet, const CMetadataList& inside)
{
    IptcMetadata iptc = inside.GetIptc();
    for (const IptcItem& known : orv::IptcFromXmp(packet))
        iptc.Remove(known.key);
    OrvMetadata own;
    const OrvMetadata known = orv::OwnFromXmp(packet);
    for (const OrvMetadataItem& item : inside.GetOwn())
        if (!known.FindItem(item.key))
            own.Set(item.key, item.texts);
    orv::SetInXmp(packet, iptc);
    orv::SetInXmp(packet, own);
}

// From now on the sidecar stands in for the texts inside the file, so it gets all that people see of them. The EXIF
// data is still read there.
void TakeOver(XmpPacket& packet, CMetadataList& inside, bool isCameraFile)
{
    if (isCameraFile && packet.IsEmpty()) {
        if (const auto item = inside.FindItem(MetadataKind::Xmp))
            packet = XmpPacket::Parse(item->Bytes()).value_or(XmpPacket());
        orv::SetInXmp(packet, inside.GetIptc());
        orv::RemoveRepeatedExif(packet);
        return;
    }
    if (isCameraFile)
        inside.RemoveKind(MetadataKind::Xmp); // whoever began the sidecar has taken it over
    Complete(packet, inside);
}

// The datasets inside the file say what the sidecar says. Those that no packet can hold stay.
QByteArray MakeDatasetsAgree(const QByteArray& datasets, const XmpPacket& sidecar)
{
    XmpPacket held;
    orv::SetInXmp(held, IptcMetadata::Parse(datasets));
    IptcMetadata changes;
    for (const IptcItem& item : orv::IptcFromXmp(held))
        changes.Add({item.key, {}});
    for (const IptcItem& item : orv::IptcFromXmp(sidecar))
        changes.Add(item);
    return changes.MergeInto(datasets);
}

} // namespace

QString SidecarPathFor(const QString& path)
{
    if (path.endsWith(u".xmp"_s, Qt::CaseInsensitive))
        return path;
    const qsizetype dot = path.lastIndexOf(u'.');
    return IsRawFileName(path) && dot > path.lastIndexOf(u'/') + 1 ? path.left(dot) + u".xmp"_s : LongSidecarPath(path);
}

void SetMetadataDecoder(MetadataDecoder decoder)
{
    s_decoder = decoder;
}

QByteArray ReadSidecar(const QString& path)
{
    return LoadSidecar(path).value_or(QByteArray());
}

void AddSidecar(CMetadataList& list, const QString& path)
{
    QByteArray bytes = ReadSidecar(path);
    if (bytes.isEmpty())
        return;
    const bool mayLackTexts = !IsRawFileName(path) && list.HasKind(MetadataKind::Xmp);
    if (auto packet = mayLackTexts || bytes.contains(Whole) ? XmpPacket::Parse(bytes) : std::nullopt) {
        if (!packet->Has(XmpPacket::Own, Whole))
            Complete(*packet, list);
        else if (const auto item = list.FindItem(MetadataKind::Iptc))
            list.Add(std::make_shared<CMetadataItem>(MetadataKind::Iptc, MakeDatasetsAgree(item->Bytes(), *packet)));
        packet->Remove(XmpPacket::Own, Whole);
        bytes = packet->Serialize();
    }
    list.Add(std::make_shared<CXmpMetadataItem>(bytes, CXmpMetadataItem::Rank::Newest));
}

orv::Result<> WriteSidecar(const QString& path, const MetadataChanges& changes)
{
    const QString sidecar = FindPlaceForSidecar(path);
    orv::CFileReplacement replacement(sidecar); // before reading: nobody else writes it meanwhile
    if (auto opened = replacement.Open(); !opened)
        return opened;

    if (orv::IsReadOnly(sidecar))
        return orv::Failure(fmt::format("{} is read-only", sidecar.toStdString()), EACCES);
    const auto old = LoadSidecar(path);
    if (!old)
        return tl::unexpected(old.error());
    std::optional<XmpPacket> packet = old->isEmpty() ? XmpPacket() : XmpPacket::Parse(*old);
    if (!packet)
        return orv::Failure(fmt::format("{} can't be read and was left alone", sidecar.toStdString()),
            static_cast<int>(orv::MetaResult::Damaged));

    const bool wasWhole = packet->Has(XmpPacket::Own, Whole);
    packet->Remove(XmpPacket::Own, Whole);
    std::shared_ptr<CMetadataList> inside = wasWhole ? nullptr : ReadInside(path);
    bool isWhole = wasWhole || HasTexts(inside);
    if (inside)
        TakeOver(*packet, *inside, IsRawFileName(path));
    if (changes.exif)
        orv::SetInXmp(*packet, *changes.exif);
    if (changes.iptc)
        orv::SetInXmp(*packet, *changes.iptc);
    if (changes.own)
        orv::SetInXmp(*packet, *changes.own);

    if (packet->IsEmpty() && wasWhole)
        isWhole = HasTexts(ReadInside(path)); // else they would come back
    if (packet->IsEmpty() && !isWhole)
        return orv::FileExists(sidecar) ? orv::DeleteFile(sidecar) : orv::Result<>();
    if (isWhole)
        packet->SetText(XmpPacket::Own, Whole, u"1"_s);
    if (auto written = replacement.Write(packet->Serialize()); !written)
        return written;
    return replacement.Commit();
}

orv::Result<> WriteSidecarList(const QString& path, const CMetadataList& list)
{
    const PictureMetadata values = list.Split();
    return WriteSidecar(path, {.exif = &values.exif, .iptc = &values.iptc, .own = &values.own});
}
