#include "Common/Metadata/Sidecar.h"

#include "Common/Metadata/Private/FileSource.h"
#include "Common/Metadata/Private/XmpProperties.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Utils/FileFormats.h"

#include <fmt/format.h>

#include <cerrno>

using namespace Qt::StringLiterals;

namespace {

constexpr qint64 MaxSidecar = 64 << 20;

QString LongSidecarPath(const QString& path)
{
    return path + u".xmp"_s;
}

// Empty when there is none; a failure when there is one that can't be read.
orv::Result<QByteArray> LoadSidecar(const QString& path)
{
    auto packet = orv::ReadWholeFile(SidecarPathFor(path), MaxSidecar);
    if (!packet && packet.error().code == ENOENT && IsRawFileName(path))
        packet = orv::ReadWholeFile(LongSidecarPath(path), MaxSidecar);
    return !packet && packet.error().code == ENOENT ? QByteArray() : packet;
}

// From now on the sidecar stands in for the packet inside the camera file, so it begins with all that people see of it.
// The EXIF data is still read there.
XmpPacket StartSidecar(const QString& path)
{
    const auto file = IsRawFileName(path) ? orv::OpenFile(path) : tl::unexpected(orv::Error{"no camera file", EINVAL});
    if (!file)
        return {};
    std::vector<orv::MetaBlock> blocks;
    (void)orv::ReadMetaBlocks(orv::CFileSource(**file), 1U << orv::kIptc | 1U << orv::kXmp, blocks);
    const CMetadataList list(blocks);
    const auto item = list.FindItem(MetadataKind::Xmp);
    std::optional<XmpPacket> packet = item ? XmpPacket::Parse(item->Bytes()) : std::nullopt;
    if (!packet)
        return {};
    orv::SetInXmp(*packet, list.GetIptc());
    orv::RemoveRepeatedExif(*packet);
    return std::move(*packet);
}

// Other sidecars began empty, since it takes a decoder to look into such files.
QByteArray Complete(const QByteArray& sidecar, const QByteArray& packetInside)
{
    std::optional<XmpPacket> packet = XmpPacket::Parse(sidecar);
    const std::optional<XmpPacket> inside = XmpPacket::Parse(packetInside);
    if (!packet || !inside)
        return sidecar;
    IptcMetadata iptc = orv::IptcFromXmp(*inside);
    for (const IptcItem& known : orv::IptcFromXmp(*packet))
        iptc.Remove(known.key);
    OrvMetadata own;
    const OrvMetadata known = orv::OwnFromXmp(*packet);
    for (const OrvMetadataItem& item : orv::OwnFromXmp(*inside))
        if (!known.FindItem(item.key))
            own.Set(item.key, item.texts);
    orv::SetInXmp(*packet, iptc);
    orv::SetInXmp(*packet, own);
    return packet->Serialize();
}

} // namespace

QString SidecarPathFor(const QString& path)
{
    if (path.endsWith(u".xmp"_s, Qt::CaseInsensitive))
        return path;
    const qsizetype dot = path.lastIndexOf(u'.');
    return IsRawFileName(path) && dot > path.lastIndexOf(u'/') + 1 ? path.left(dot) + u".xmp"_s : LongSidecarPath(path);
}

QByteArray ReadSidecar(const QString& path)
{
    return LoadSidecar(path).value_or(QByteArray());
}

void AddSidecar(CMetadataList& list, const QString& path)
{
    QByteArray packet = ReadSidecar(path);
    if (packet.isEmpty())
        return;
    if (const auto inside = list.FindItem(MetadataKind::Xmp); inside && !IsRawFileName(path))
        packet = Complete(packet, inside->Bytes());
    list.Add(std::make_shared<CXmpMetadataItem>(packet, CXmpMetadataItem::Rank::Newest));
}

orv::Result<> WriteSidecar(const QString& path, const MetadataChanges& changes)
{
    const QString sidecar = SidecarPathFor(path);
    orv::CFileReplacement replacement(sidecar); // before reading: nobody else writes it meanwhile
    if (auto opened = replacement.Open(); !opened)
        return opened;

    if (orv::IsReadOnly(sidecar))
        return orv::Failure(fmt::format("{} is read-only", sidecar.toStdString()), EACCES);
    const auto old = LoadSidecar(path);
    if (!old)
        return tl::unexpected(old.error());
    std::optional<XmpPacket> packet = old->isEmpty() ? StartSidecar(path) : XmpPacket::Parse(*old);
    if (!packet)
        return orv::Failure(fmt::format("{} can't be read and was left alone", sidecar.toStdString()),
            static_cast<int>(orv::MetaResult::Damaged));
    if (changes.exif)
        orv::SetInXmp(*packet, *changes.exif);
    if (changes.iptc)
        orv::SetInXmp(*packet, *changes.iptc);
    if (changes.own)
        orv::SetInXmp(*packet, *changes.own);

    if (packet->IsEmpty())
        return orv::FileExists(sidecar) ? orv::DeleteFile(sidecar) : orv::Result<>();
    if (auto written = replacement.Write(packet->Serialize()); !written)
        return written;
    return replacement.Commit();
}

orv::Result<> WriteSidecarList(const QString& path, const CMetadataList& list)
{
    const PictureMetadata values = list.Split();
    return WriteSidecar(path, {.exif = &values.exif, .iptc = &values.iptc, .own = &values.own});
}
