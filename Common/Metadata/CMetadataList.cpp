#include "Common/Metadata/CMetadataList.h"

#include "Common/Metadata/Private/Text.h"
#include "Common/Metadata/Private/XmpProperties.h"
#include "Common/Platform/Files.h"

#include <algorithm>

using Rank = CXmpMetadataItem::Rank;

namespace {

// What codecs hand over beside the blocks of orv::MetaBlockKind.
constexpr unsigned MediaBlock = 7;

constexpr std::pair<orv::Guid, unsigned> s_blockKinds[] = {
    {MetadataKind::Exif, orv::kExif},
    {MetadataKind::Iptc, orv::kIptc},
    {MetadataKind::Xmp, orv::kXmp},
    {MetadataKind::ColorProfile, orv::kIcc},
    {MetadataKind::Comment, orv::kComment},
    {MetadataKind::Audio, orv::kAudio},
    {MetadataKind::Media, MediaBlock},
};

QByteArray ToByteArray(const std::vector<uint8_t>& bytes)
{
    return {reinterpret_cast<const char*>(bytes.data()), static_cast<qsizetype>(bytes.size())};
}

const orv::MetaBlock* FindBlock(const std::vector<orv::MetaBlock>& blocks, unsigned kind)
{
    const auto found = std::find_if(
        blocks.begin(), blocks.end(), [kind](const orv::MetaBlock& block) { return block.kind == kind; });
    return found == blocks.end() ? nullptr : &*found;
}

std::optional<XmpPacket> ParsePacket(const CMetadataList& list, Rank& rank)
{
    const auto item = std::dynamic_pointer_cast<const CXmpMetadataItem>(list.FindItem(MetadataKind::Xmp));
    if (!item)
        return {};
    rank = item->GetRank();
    return XmpPacket::Parse(item->Bytes());
}

QByteArray PacketOf(const OrvMetadata& own)
{
    XmpPacket packet;
    orv::SetInXmp(packet, own);
    return packet.Serialize();
}

// An item of its own is what somebody has put into the list: newer than the packet.
OrvMetadata ReadOwn(const CMetadataList& list, const XmpPacket* packet)
{
    OrvMetadata own = packet ? orv::OwnFromXmp(*packet) : OrvMetadata();
    if (const auto item = std::dynamic_pointer_cast<const COrvMetadataItem>(list.FindItem(MetadataKind::Own)))
        for (const OrvMetadataItem& value : item->GetValues())
            own.Set(value.key, value.texts);
    return own;
}

bool NeedsPacketForExif(const CMetadataList& list)
{
    const auto item = std::dynamic_pointer_cast<const CXmpMetadataItem>(list.FindItem(MetadataKind::Xmp));
    return item && (!list.HasKind(MetadataKind::Exif) || item->GetRank() == Rank::Newest);
}

// Parsing takes longer than all else together, and a packet has to name what it speaks of.
bool NeedsPacketForOwn(const CMetadataList& list)
{
    const auto item = list.FindItem(MetadataKind::Xmp);
    if (!item)
        return false;
    const std::string_view packet(item->Bytes().constData(), static_cast<size_t>(item->Bytes().size()));
    const auto names = [&packet](const char* text) { return memmem(packet.data(), packet.size(), text, strlen(text)); };
    const bool isWide = packet.substr(0, 4).find('\0') != std::string_view::npos;
    return isWide || names(XmpPacket::Own) || names(XmpPacket::FaceRegions);
}

ExifMetadata ReadExif(const CMetadataList& list, const XmpPacket* packet, Rank rank)
{
    const auto item = list.FindItem(MetadataKind::Exif);
    ExifMetadata exif = item ? ExifMetadata::Parse(item->Bytes()) : ExifMetadata();
    if (packet && (!item || rank == Rank::Newest))
        for (const ExifMetadataItem& value : orv::ExifFromXmp(*packet))
            exif.Add(value);
    return exif;
}

IptcMetadata ReadIptc(const CMetadataList& list, const XmpPacket* packet, Rank rank)
{
    const auto item = list.FindItem(MetadataKind::Iptc);
    IptcMetadata iptc = item ? IptcMetadata::Parse(item->Bytes()) : IptcMetadata();
    if (packet)
        for (const IptcItem& value : orv::IptcFromXmp(*packet))
            if (rank != Rank::Oldest || !iptc.FindItem(value.key))
                iptc.Add(value);
    return iptc;
}

} // namespace

unsigned BlockKindOf(const orv::Guid& kind)
{
    const auto* found = std::ranges::find(s_blockKinds, kind, [](const auto& pair) { return pair.first; });
    return found == std::end(s_blockKinds) ? 0 : found->second;
}

COrvMetadataItem::COrvMetadataItem(const OrvMetadata& own)
    : CMetadataItem(MetadataKind::Own, PacketOf(own))
    , m_values(own)
{
}

CFileMetadataItem::CFileMetadataItem(const orv::Guid& kind, const QString& path)
    : CMetadataItem(kind, orv::ReadWholeFile(path).value_or(QByteArray()))
{
}

CMediaMetadataItem::CMediaMetadataItem(const QByteArray& lines)
    : CMetadataItem(MetadataKind::Media, lines)
{
    for (const QByteArray& line : lines.split('\n'))
        if (const qsizetype sign = line.indexOf('='); sign > 0)
            m_values.push_back({line.left(sign).toInt(), QString::fromUtf8(line.mid(sign + 1))});
}

CMetadataList::CMetadataList(const std::vector<orv::MetaBlock>& blocks)
{
    const orv::MetaBlock* iptc = FindBlock(blocks, orv::kIptc);
    for (const orv::MetaBlock& block : blocks) {
        const auto add = [this, &block](const orv::Guid& kind) {
            Add(std::make_shared<CMetadataItem>(kind, ToByteArray(block.bytes)));
        };
        switch (block.kind) {
        case orv::kExif:
            add(MetadataKind::Exif);
            if (block.noteOffset)
                Add(std::make_shared<CMakerNoteMetadataItem>(
                    block.noteOffset | (!block.bytes.empty() && block.bytes[0] == 'M' ? 1U << 31 : 0U)));
            break;
        case orv::kIptc:
            add(MetadataKind::Iptc);
            break;
        case orv::kXmp:
            Add(std::make_shared<CXmpMetadataItem>(
                ToByteArray(block.bytes), iptc && iptc->noteOffset ? Rank::NewerThanIptc : Rank::Oldest));
            break;
        case orv::kIcc:
            add(MetadataKind::ColorProfile);
            break;
        case orv::kComment:
            add(MetadataKind::Comment);
            break;
        case orv::kAudio:
            add(MetadataKind::Audio);
            break;
        case MediaBlock:
            Add(std::make_shared<CMediaMetadataItem>(ToByteArray(block.bytes)));
            break;
        default:
            break;
        }
    }
}

CMetadataList::Item CMetadataList::FindItem(const orv::Guid& kind) const
{
    const auto found
        = std::find_if(m_items.begin(), m_items.end(), [&kind](const Item& item) { return item->Kind() == kind; });
    return found == m_items.end() ? nullptr : *found;
}

void CMetadataList::Add(Item item)
{
    RemoveKind(item->Kind());
    m_items.push_back(std::move(item));
}

void CMetadataList::Add(const CMetadataList& other)
{
    for (const Item& item : other)
        Add(item);
}

void CMetadataList::AddMissing(const CMetadataList& other)
{
    for (const Item& item : other)
        if (!HasKind(item->Kind()))
            m_items.push_back(item);
}

void CMetadataList::RemoveKind(const orv::Guid& kind)
{
    std::erase_if(m_items, [&kind](const Item& item) { return item->Kind() == kind; });
}

std::shared_ptr<CMetadataList> CMetadataList::GetNestedList() const
{
    const auto item = std::dynamic_pointer_cast<const CNestedListMetadataItem>(FindItem(MetadataKind::NestedList));
    return item ? item->GetList() : nullptr;
}

const MediaMetadata* CMetadataList::GetMedia() const
{
    const auto item = std::dynamic_pointer_cast<const CMediaMetadataItem>(FindItem(MetadataKind::Media));
    return item ? &item->GetValues() : nullptr;
}

QString CMetadataList::GetComment() const
{
    const Item item = FindItem(MetadataKind::Comment);
    return item ? orv::CutAtZero(orv::ReadForeignText(item->Bytes())) : QString();
}

PictureMetadata CMetadataList::Split() const
{
    Rank rank = Rank::Oldest;
    const auto packet = ParsePacket(*this, rank);
    const XmpPacket* xmp = packet ? &*packet : nullptr;
    return {ReadExif(*this, xmp, rank), ReadIptc(*this, xmp, rank), ReadOwn(*this, xmp)};
}

PictureMetadata CMetadataList::SplitWithoutIptc() const
{
    Rank rank = Rank::Oldest;
    const auto packet = NeedsPacketForExif(*this) || NeedsPacketForOwn(*this) ? ParsePacket(*this, rank) : std::nullopt;
    const XmpPacket* xmp = packet ? &*packet : nullptr;
    return {ReadExif(*this, xmp, rank), {}, ReadOwn(*this, xmp)};
}

ExifMetadata CMetadataList::GetExif() const
{
    Rank rank = Rank::Oldest;
    const auto packet = NeedsPacketForExif(*this) ? ParsePacket(*this, rank) : std::nullopt;
    return ReadExif(*this, packet ? &*packet : nullptr, rank);
}

IptcMetadata CMetadataList::GetIptc() const
{
    Rank rank = Rank::Oldest;
    const auto packet = ParsePacket(*this, rank);
    return ReadIptc(*this, packet ? &*packet : nullptr, rank);
}

OrvMetadata CMetadataList::GetOwn() const
{
    Rank rank = Rank::Oldest;
    const auto packet = NeedsPacketForOwn(*this) ? ParsePacket(*this, rank) : std::nullopt;
    return ReadOwn(*this, packet ? &*packet : nullptr);
}

std::vector<orv::MetaBlock> CMetadataList::ToBlocks() const
{
    const auto packet = std::dynamic_pointer_cast<const CXmpMetadataItem>(FindItem(MetadataKind::Xmp));
    const bool isPacketNewer = packet && packet->GetRank() != Rank::Oldest;
    std::vector<orv::MetaBlock> blocks;
    for (const auto& [kind, block] : s_blockKinds)
        if (const Item item = FindItem(kind); item && block <= orv::kAudio && !item->Bytes().isEmpty())
            blocks.push_back(
                {block, {item->Bytes().begin(), item->Bytes().end()}, block == orv::kIptc && isPacketNewer});
    return blocks;
}
