// JPEG: metadata lies in segments before the image data.
#include "Common/MetadataBlocks/Private/Bytes.h"
#include "Common/MetadataBlocks/Private/JpegSound.h"
#include "Common/MetadataBlocks/Private/PhotoshopResources.h"
#include "Common/MetadataBlocks/Private/XmpExtension.h"

#include <algorithm>
#include <map>

using namespace std::string_view_literals;

namespace orv::blocks {

namespace {

constexpr size_t MaxPayload = 65533;

constexpr auto ExifName = "Exif\0\0"sv, XmpName = "http://ns.adobe.com/xap/1.0/\0"sv,
               XmpExtensionName = "http://ns.adobe.com/xmp/extension/\0"sv, IccName = "ICC_PROFILE\0"sv,
               ResourcesName = "Photoshop 3.0\0"sv, PagesName = "MPF\0"sv;
constexpr size_t ExtensionHeader = XmpExtensionName.size() + 32 + 8; // digest, whole size, offset

enum Marker : uint8_t { Application0 = 0xE0, Application1, Application2, Application13 = 0xED, CommentText = 0xFE };

struct Segment {
    uint8_t marker = 0;
    uint64_t start = 0;   // of the marker
    uint64_t payload = 0; // behind the length
    uint64_t end = 0;
    unsigned kind = 0; // of the metadata in it; 0 none
    bool isExtension = false;
    bool isFurtherPacket = false; // some programs add a packet of their own; the first one counts
    bool isPageIndex = false;
};

struct JpegHead {
    std::vector<Segment> segments;
    uint64_t rest = 0; // where tables and image data begin that nobody changes
};

void Classify(Segment& segment, const Bytes& head)
{
    struct {
        uint8_t marker;
        std::string_view name;
        unsigned kind;
    } const names[] = {
        {Application1, ExifName, kExif},
        {Application1, "Exif\0\xFF"sv, kExif}, // written by some phones
        {Application1, XmpName, kXmp},
        {Application1, XmpExtensionName, kXmp},
        {Application2, IccName, kIcc},
        {Application2, FlashPixName, kAudio},
        {Application13, ResourcesName, kIptc},
    };
    if (segment.marker == CommentText)
        segment.kind = kComment;
    for (const auto& [marker, name, kind] : names)
        if (segment.marker == marker && StartsWith(head, name))
            segment.kind = kind;
    segment.isExtension = segment.kind == kXmp && StartsWith(head, XmpExtensionName);
    segment.isPageIndex = segment.marker == Application2 && StartsWith(head, PagesName);
}

// Every segment up to the image data. A file that ends or turns to nonsense before it is damaged.
MetaResult ReadHead(CBlockReader& file, JpegHead& head)
{
    uint64_t at = 2;
    for (;;) {
        uint8_t bytes[4];
        if (!file.Read(at, bytes, 2) || bytes[0] != 0xFF)
            return MetaResult::Damaged;
        if (bytes[1] == 0xFF) { // filling
            ++at;
            continue;
        }
        head.rest = at;
        if (bytes[1] == 0xDA || bytes[1] == 0xD9) // the image data; the end
            return MetaResult::Ok;
        if (!file.Read(at, bytes, 4) || Load16(bytes + 2, true) < 2)
            return MetaResult::Damaged;

        Segment segment{bytes[1], at, at + 4, at + 2 + Load16(bytes + 2, true)};
        if (segment.end > file.Total())
            return MetaResult::Damaged;
        if (segment.marker >= Application0) {
            Bytes start;
            if (!file.Read(segment.payload, std::min<uint64_t>(segment.end - segment.payload, 40), start))
                return MetaResult::Damaged;
            Classify(segment, start);
            const auto isPacket = [](const Segment& one) { return one.kind == kXmp && !one.isExtension; };
            segment.isFurtherPacket = isPacket(segment) && std::ranges::any_of(head.segments, isPacket);
        }
        head.segments.push_back(segment);
        at = segment.end;
    }
}

Bytes Payload(CBlockReader& file, const Segment& segment, size_t skip)
{
    Bytes bytes;
    if (segment.payload + skip <= segment.end
        && !file.Read(segment.payload + skip, segment.end - segment.payload - skip, bytes))
        bytes.clear();
    return bytes;
}

// All segments that start with this name, one behind the other.
Bytes JoinPayloads(CBlockReader& file, const JpegHead& head, unsigned kind, size_t skip)
{
    Bytes all;
    for (const Segment& segment : head.segments)
        if (segment.kind == kind)
            Append(all, Payload(file, segment, skip));
    return all;
}

std::vector<Bytes> SoundPayloads(CBlockReader& file, const JpegHead& head)
{
    std::vector<Bytes> payloads;
    for (const Segment& segment : head.segments)
        if (segment.kind == kAudio)
            payloads.push_back(Payload(file, segment, 0));
    return payloads;
}

// The profile's pieces are numbered, and may stand in any order.
Bytes JoinProfile(CBlockReader& file, const JpegHead& head)
{
    std::map<uint8_t, Bytes> pieces;
    for (const Segment& segment : head.segments)
        if (segment.kind == kIcc)
            if (const Bytes piece = Payload(file, segment, IccName.size()); piece.size() > 2)
                pieces.emplace(piece[0], Bytes(piece.begin() + 2, piece.end()));
    Bytes all;
    for (const auto& [number, piece] : pieces)
        Append(all, piece);
    return all;
}

std::string StandardPacket(CBlockReader& file, const JpegHead& head)
{
    for (const Segment& segment : head.segments)
        if (segment.kind == kXmp && !segment.isExtension)
            if (const Bytes bytes = Payload(file, segment, XmpName.size()); !bytes.empty())
                return {bytes.begin(), bytes.end()};
    return {};
}

// Nothing when the packet has an extension that is incomplete.
std::optional<std::string> JoinPacket(CBlockReader& file, const JpegHead& head)
{
    const std::string standard = StandardPacket(file, head);
    const std::string digest = ExtensionDigest(standard);
    if (digest.empty())
        return standard;

    std::string extension;
    uint64_t found = 0;
    for (const Segment& segment : head.segments) {
        if (!segment.isExtension)
            continue;
        const Bytes piece = Payload(file, segment, XmpExtensionName.size());
        if (piece.size() <= 40 || !StartsWith(piece, digest))
            continue;
        const uint32_t total = Load32(&piece[32], true), offset = Load32(&piece[36], true);
        if (total > MaxBlock || offset > total || piece.size() - 40 > total - offset)
            return {};
        extension.resize(total);
        std::copy(piece.begin() + 40, piece.end(), extension.begin() + offset);
        found += piece.size() - 40;
    }
    if (found < extension.size())
        return {};
    return JoinXmp(standard, extension);
}

void AppendSegment(Bytes& to, uint8_t marker, std::string_view name, const uint8_t* bytes, size_t count)
{
    to.push_back(0xFF);
    to.push_back(marker);
    Append16(to, static_cast<uint32_t>(2 + name.size() + count), true);
    Append(to, name);
    to.insert(to.end(), bytes, bytes + count);
}

void AppendPacket(Bytes& to, const std::string& text)
{
    const size_t limit = MaxPayload - XmpName.size();
    if (text.size() <= limit) {
        AppendSegment(to, Application1, XmpName, reinterpret_cast<const uint8_t*>(text.data()), text.size());
        return;
    }
    const SplitPacket split = SplitXmp(text, limit);
    AppendSegment(
        to, Application1, XmpName, reinterpret_cast<const uint8_t*>(split.standard.data()), split.standard.size());
    const auto* extension = reinterpret_cast<const uint8_t*>(split.extension.data());
    for (size_t at = 0; at < split.extension.size();) {
        const size_t count = std::min(split.extension.size() - at, MaxPayload - ExtensionHeader);
        Bytes header;
        Append(header, XmpExtensionName);
        Append(header, split.digest);
        Append32(header, static_cast<uint32_t>(split.extension.size()), true);
        Append32(header, static_cast<uint32_t>(at), true);
        AppendSegment(
            to, Application1, {reinterpret_cast<const char*>(header.data()), header.size()}, extension + at, count);
        at += count;
    }
}

void AppendProfile(Bytes& to, const Bytes& profile)
{
    const size_t room = MaxPayload - IccName.size() - 2;
    const size_t pieces = (profile.size() + room - 1) / room;
    for (size_t piece = 0; piece < pieces; ++piece) {
        std::string name(IccName);
        name += static_cast<char>(piece + 1);
        name += static_cast<char>(pieces);
        AppendSegment(to, Application2, name, &profile[piece * room], std::min(room, profile.size() - piece * room));
    }
}

void AppendInPieces(Bytes& to, uint8_t marker, std::string_view name, const Bytes& bytes)
{
    const size_t room = MaxPayload - name.size();
    for (size_t at = 0; at < bytes.size(); at += room)
        AppendSegment(to, marker, name, &bytes[at], std::min(room, bytes.size() - at));
}

// The segments that take the place of the changed ones.
MetaResult MakeSegments(CBlockReader& file, const JpegHead& head, const std::vector<MetaBlock>& blocks,
    const std::string& packet, unsigned changed, Bytes& made)
{
    if (const auto* exif = FindBlock(blocks, kExif); exif && Wants(changed, kExif)) {
        if (exif->bytes.size() > MaxPayload - ExifName.size())
            return MetaResult::Unsupported;
        AppendSegment(made, Application1, ExifName, exif->bytes.data(), exif->bytes.size());
    }
    if (FindBlock(blocks, kXmp) && Wants(changed, kXmp))
        AppendPacket(made, packet);
    if (Wants(changed, kIptc)) {
        const auto* iptc = FindBlock(blocks, kIptc);
        const auto resources = ReplaceIptc(JoinPayloads(file, head, kIptc, ResourcesName.size()),
            iptc ? IptcResource{iptc->bytes, iptc->noteOffset != 0} : IptcResource());
        if (!resources)
            return MetaResult::Unsupported;
        AppendInPieces(made, Application13, ResourcesName, *resources);
    }
    if (const auto* icc = FindBlock(blocks, kIcc); icc && Wants(changed, kIcc)) {
        if (icc->bytes.size() > 255 * (MaxPayload - IccName.size() - 2))
            return MetaResult::Unsupported;
        AppendProfile(made, icc->bytes);
    }
    if (const auto* comment = FindBlock(blocks, kComment); comment && Wants(changed, kComment))
        AppendInPieces(made, CommentText, {}, comment->bytes);
    return MetaResult::Ok;
}

// A long sound stands behind everything that readers look for.
MetaResult MakeSoundSegments(
    CBlockReader& file, const JpegHead& head, const std::vector<MetaBlock>& blocks, unsigned changed, Bytes& made)
{
    if (!Wants(changed, kAudio))
        return MetaResult::Ok;
    const auto* sound = FindBlock(blocks, kAudio);
    const auto payloads = ReplaceSound(SoundPayloads(file, head), sound ? sound->bytes : Bytes());
    if (!payloads)
        return MetaResult::Unsupported;
    for (const Bytes& payload : *payloads)
        AppendSegment(made, Application2, {}, payload.data(), payload.size());
    return MetaResult::Ok;
}

// Cameras append further pictures, and count their places from the segment that lists them. `headGrows`: by how much
// the first picture gets longer; `distanceGrows`: by how much the part of it behind that segment does.
void ShiftPages(Bytes& payload, int64_t headGrows, int64_t distanceGrows)
{
    const size_t base = PagesName.size();
    if (payload.size() < base + 10)
        return;
    const bool big = payload[base] == 'M';
    const uint64_t directory = base + Load32(&payload[base + 4], big);
    if (directory + 2 > payload.size())
        return;
    const uint64_t count = Load16(&payload[directory], big);
    for (uint64_t i = 0, at = directory + 2; i < count && at + 12 <= payload.size(); ++i, at += 12) {
        if (Load16(&payload[at], big) != 0xB002)
            continue;
        const uint64_t size = Load32(&payload[at + 4], big);
        uint64_t entry = base + Load32(&payload[at + 8], big);
        for (uint64_t end = entry + size; entry + 16 <= end && end <= payload.size(); entry += 16) {
            uint8_t* length = &payload[entry + 4];
            uint8_t* offset = &payload[entry + 8];
            if (const uint32_t old = Load32(offset, big))
                Store32(offset, static_cast<uint32_t>(old + distanceGrows), big);
            else
                Store32(length, static_cast<uint32_t>(Load32(length, big) + headGrows), big);
        }
    }
}

} // namespace

MetaResult ReadJpegBlocks(CBlockReader& file, unsigned which, std::vector<MetaBlock>& blocks)
{
    JpegHead head;
    const MetaResult result = ReadHead(file, head); // what stands before the damage is still good

    const auto first = [&](unsigned kind) {
        const auto found = std::find_if(
            head.segments.begin(), head.segments.end(), [kind](const Segment& one) { return one.kind == kind; });
        return Wants(which, kind) && found != head.segments.end() ? &*found : nullptr;
    };
    const auto add = [&](unsigned kind, Bytes bytes, uint32_t note = 0) {
        if (!bytes.empty())
            blocks.push_back({kind, std::move(bytes), note});
    };

    if (const Segment* exif = first(kExif))
        add(kExif, Payload(file, *exif, ExifName.size()));
    if (first(kIptc))
        if (const auto iptc = FindIptc(JoinPayloads(file, head, kIptc, ResourcesName.size())))
            add(kIptc, iptc->datasets, iptc->isOlderThanXmp);
    if (first(kXmp)) {
        const auto joined = JoinPacket(file, head);
        const std::string packet = joined ? *joined : StandardPacket(file, head);
        add(kXmp, Bytes(packet.begin(), packet.end()));
    }
    if (first(kIcc))
        add(kIcc, JoinProfile(file, head));
    if (const Segment* comment = first(kComment))
        add(kComment, Payload(file, *comment, 0));
    if (first(kAudio))
        add(kAudio, JoinSound(SoundPayloads(file, head)));
    return blocks.empty() ? result : MetaResult::Ok;
}

MetaResult WriteJpegBlocks(
    CBlockReader& file, CBlockWriter& writer, const std::vector<MetaBlock>& blocks, unsigned changed)
{
    JpegHead head;
    if (const MetaResult result = ReadHead(file, head); result != MetaResult::Ok)
        return result;
    const MetaBlock* const xmp = FindBlock(blocks, kXmp);
    const bool keepsPackets = xmp != nullptr;
    std::string packet = xmp ? std::string(xmp->bytes.begin(), xmp->bytes.end()) : std::string();
    // An extension that can't be read stays as it is, and the packet goes on naming it.
    const bool keepsExtension = keepsPackets && Wants(changed, kXmp) && !JoinPacket(file, head);
    if (keepsExtension)
        NameExtension(packet, ExtensionDigest(StandardPacket(file, head)));
    if (keepsExtension && packet.size() > MaxPayload - XmpName.size())
        return MetaResult::Damaged;
    Bytes made, sound;
    if (const MetaResult result = MakeSegments(file, head, blocks, packet, changed, made); result != MetaResult::Ok)
        return result;
    if (const MetaResult result = MakeSoundSegments(file, head, blocks, changed, sound); result != MetaResult::Ok)
        return result;

    // Readers look for the file's own header first and for EXIF right behind it.
    const auto goes = [&](const Segment& segment) {
        return segment.kind && Wants(changed, segment.kind) && !(segment.isFurtherPacket && keepsPackets)
            && !(segment.isExtension && keepsExtension);
    };
    const auto place = std::find_if(head.segments.begin(), head.segments.end(), [&](const Segment& segment) {
        return segment.marker != Application0 && (segment.kind != kExif || goes(segment));
    });

    const auto soundPlace
        = std::ranges::find_if(head.segments, [](const Segment& segment) { return segment.marker < Application0; });

    int64_t grows = static_cast<int64_t>(made.size()), growsBehindIndex = 0;
    for (const Segment& segment : head.segments) {
        if (&segment == std::to_address(soundPlace)) {
            grows += static_cast<int64_t>(sound.size());
            growsBehindIndex += static_cast<int64_t>(sound.size());
        }
        const int64_t gone = goes(segment) ? static_cast<int64_t>(segment.end - segment.start) : 0;
        grows -= gone;
        growsBehindIndex = segment.isPageIndex ? 0 : growsBehindIndex - gone;
    }

    writer.Write("\xFF\xD8", 2);
    for (auto segment = head.segments.begin();; ++segment) {
        if (segment == place)
            writer.Write(made);
        if (segment == soundPlace)
            writer.Write(sound);
        if (segment == head.segments.end())
            break;
        if (goes(*segment))
            continue;
        if (segment->isPageIndex) {
            Bytes payload = Payload(file, *segment, 0);
            ShiftPages(payload, grows, growsBehindIndex);
            writer.Copy(file, segment->start, 4);
            writer.Write(payload);
        } else {
            writer.Copy(file, segment->start, segment->end - segment->start);
        }
    }
    writer.Copy(file, head.rest, file.Total() - head.rest);
    return MetaResult::Ok;
}

} // namespace orv::blocks
