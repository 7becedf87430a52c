// TIFF files, DNG, and camera files that are built alike: all metadata are entries of the first directory.
#include "Common/MetadataBlocks/CTiffJoiner.h"
#include "Common/MetadataBlocks/Private/PhotoshopResources.h"
#include "Common/MetadataBlocks/Private/TiffDirectories.h"

#include <algorithm>
#include <array>

namespace orv::blocks {

namespace {

constexpr uint16_t XmpTag = 700, IptcTag = 33723, ResourcesTag = 34377, IccTag = 34675, JpegTag = 0x2E,
                   DngVersionTag = 50706;
constexpr uint64_t MaxEntryInExif = 60000; // maker notes may be longer
constexpr uint64_t MaxRoomBeforeNote = 8U << 10;

// What is longer stays in its file and has no place in a block.
bool FitsBlock(uint16_t tag, uint64_t size)
{
    return size <= MaxEntryInExif || tag == ExifTag::MakerNote || tag == ExifTag::DngPrivateData;
}

Bytes ValueOf(CBlockReader& file, TiffDirectories& directories, uint16_t tag)
{
    Bytes value;
    for (const TiffEntry& entry : directories.list.front().entries)
        if (entry.tag == tag && !LoadValue(file, entry, value))
            value.clear();
    return value;
}

uint32_t NumberOf(const TiffDirectories& directories, uint16_t tag)
{
    for (const TiffEntry& entry : directories.list.front().entries)
        if (entry.tag == tag && entry.count == 1)
            return entry.type == 3 ? Load16(entry.inlined, directories.big) : Load32(entry.inlined, directories.big);
    return 0;
}

// A block of its own with what tells about the picture, in the file's byte order.
MetaBlock MakeExifBlock(CBlockReader& file, TiffDirectories directories)
{
    MetaBlock block{kExif, Bytes(8), 0};
    for (TiffDirectory& directory : directories.list) {
        directory.next = 0;
        directory.isRewritten = true;
        const auto leftOut = [&](TiffEntry& entry) {
            if (directory.id == FirstDirectory && IsPixelTag(entry.tag) && entry.tag != ExifTag::DngPrivateData)
                return true;
            if (entry.tag == ExifDirectory || entry.tag == GpsDirectory || entry.tag == InteropDirectory)
                return !directories.Find(entry.tag);
            Bytes value;
            if (!TypeSize(entry.type) || !FitsBlock(entry.tag, entry.size) || !LoadValue(file, entry, value))
                return true;
            if (entry.tag == ExifTag::MakerNote)
                block.noteOffset = static_cast<uint32_t>(entry.offset);
            // The pointers inside many notes count from the start of the file: it keeps its place where that is cheap.
            if (entry.tag == ExifTag::MakerNote && entry.offset >= block.bytes.size()
                && entry.offset <= MaxRoomBeforeNote) {
                block.bytes.resize(entry.offset);
                Append(block.bytes, value);
            } else if (entry.size > 4) {
                entry.moved = std::move(value);
            }
            return false;
        };
        std::erase_if(directory.entries, leftOut);
    }
    TiffPlan plan;
    PlaceDirectories(directories, block.bytes.size(), plan);
    block.bytes[0] = block.bytes[1] = directories.big ? 'M' : 'I';
    Store16(&block.bytes[2], 42, directories.big);
    Store32(&block.bytes[4], static_cast<uint32_t>(directories.list.front().offset), directories.big);
    Append(block.bytes, plan.tail);
    return block;
}

// Their makers' programs expect them as the camera wrote them.
bool IsCameraFile(CBlockReader& file, const TiffDirectories& directories)
{
    uint8_t mark[2] = {};
    const bool isCanon = file.Read(8, mark, 2) && mark[0] == 'C' && mark[1] == 'R';
    constexpr std::array<uint32_t, 6> ownCompressions{32767, 32769, 32770, 34713, 65000, 65535};
    const uint32_t compression = NumberOf(directories, 259);
    const bool startsWithThumbnail = NumberOf(directories, 254) & 1;
    const uint32_t colours = NumberOf(directories, 262);
    const bool isSensorData = colours == 32803 || colours == 34892;
    const bool isDng = std::ranges::count(directories.list.front().entries, DngVersionTag, &TiffEntry::tag) > 0;
    return directories.magic != 42 || isCanon || startsWithThumbnail || isSensorData || isDng
        || std::find(ownCompressions.begin(), ownCompressions.end(), compression) != ownCompressions.end();
}

// Of a file's entries those that tell about the picture.
std::vector<ExifEdit> ListDescription(CBlockReader& file, const TiffDirectories& directories)
{
    std::vector<ExifEdit> entries = ListEntries(file, directories);
    std::erase_if(
        entries, [](const ExifEdit& entry) { return entry.directory == FirstDirectory && IsPixelTag(entry.tag); });
    return entries;
}

// What turns the file's EXIF entries into those of the block.
bool CompareExif(
    CBlockReader& file, const TiffDirectories& directories, const MetaBlock* block, std::vector<ExifEdit>& edits)
{
    std::vector<ExifEdit> wanted;
    if (block) {
        const ByteSource source = SourceOf(block->bytes);
        CBlockReader reader(source);
        const auto parsed = LoadDirectories(reader);
        if (!parsed)
            return false;
        wanted = ListDescription(reader, *parsed);
    }
    const std::vector<ExifEdit> present = ListDescription(file, directories);
    const auto find = [](const std::vector<ExifEdit>& list, const ExifEdit& entry) {
        return std::find_if(list.begin(), list.end(),
            [&entry](const ExifEdit& one) { return one.directory == entry.directory && one.tag == entry.tag; });
    };
    for (const ExifEdit& entry : present)
        if (find(wanted, entry) == wanted.end() && (!block || FitsBlock(entry.tag, entry.bytes.size())))
            edits.push_back({entry.directory, entry.tag, 0, 0, {}});
    for (const ExifEdit& entry : wanted)
        if (const auto old = find(present, entry);
            old == present.end() || old->type != entry.type || old->bytes != entry.bytes)
            edits.push_back(entry);
    return true;
}

// A maker note that comes from another file has to lie where it lay there; 0 when none comes.
uint32_t PlaceOfNewNote(const std::vector<ExifEdit>& edits, const MetaBlock* block)
{
    const auto isNote = [](const ExifEdit& edit) { return edit.tag == ExifTag::MakerNote && edit.type; };
    std::vector<ExifEdit> entries;
    uint32_t makerId = 0;
    return block && std::any_of(edits.begin(), edits.end(), isNote) && ReadExifEntries(block->bytes, entries, makerId)
        ? makerId & ~(1U << 31)
        : 0;
}

ExifEdit BytesEdit(uint16_t tag, uint16_t type, const Bytes& bytes)
{
    return {FirstDirectory, tag, bytes.empty() ? uint16_t(0) : type, static_cast<uint32_t>(bytes.size()), bytes};
}

} // namespace

bool IsCameraFile(CBlockReader& file)
{
    const auto directories = LoadDirectories(file);
    return !directories || IsCameraFile(file, *directories);
}

MetaResult ReadTiffBlocks(CBlockReader& file, unsigned which, std::vector<MetaBlock>& blocks)
{
    auto directories = LoadDirectories(file);
    if (!directories)
        return MetaResult::Damaged;
    for (const TiffEntry& entry : directories->list.front().entries)
        if (entry.tag == JpegTag && directories->magic == 0x55)
            return ReadInnerJpeg(file, {entry.offset, entry.size}, which, blocks);

    const auto add = [&](unsigned kind, Bytes bytes, uint32_t note = 0) {
        if (!bytes.empty())
            blocks.push_back({kind, std::move(bytes), note});
    };
    if (Wants(which, kExif))
        blocks.push_back(MakeExifBlock(file, *directories));
    if (Wants(which, kIptc)) {
        const Bytes datasets = ValueOf(file, *directories, IptcTag);
        if (const auto iptc = FindIptc(ValueOf(file, *directories, ResourcesTag), datasets))
            add(kIptc, iptc->datasets, iptc->isOlderThanXmp);
        else
            add(kIptc, datasets);
    }
    if (Wants(which, kXmp))
        add(kXmp, ValueOf(file, *directories, XmpTag));
    if (Wants(which, kIcc))
        add(kIcc, ValueOf(file, *directories, IccTag));
    return MetaResult::Ok;
}

MetaResult WriteTiffBlocks(
    CBlockReader& file, CBlockWriter& writer, const std::vector<MetaBlock>& blocks, unsigned changed)
{
    auto directories = LoadDirectories(file);
    if (!directories)
        return MetaResult::Damaged;
    if (IsCameraFile(file, *directories) || (Wants(changed, kComment) && FindBlock(blocks, kComment)))
        return MetaResult::Unsupported;

    const auto bytesOf = [&blocks](unsigned kind) {
        const MetaBlock* block = FindBlock(blocks, kind);
        return block ? block->bytes : Bytes();
    };
    std::vector<ExifEdit> edits;
    if (Wants(changed, kExif) && !CompareExif(file, *directories, FindBlock(blocks, kExif), edits))
        return MetaResult::Unsupported;
    if (Wants(changed, kXmp))
        edits.push_back(BytesEdit(XmpTag, 1, bytesOf(kXmp)));
    if (Wants(changed, kIcc))
        edits.push_back(BytesEdit(IccTag, 7, bytesOf(kIcc)));
    if (Wants(changed, kIptc)) {
        edits.push_back(BytesEdit(IptcTag, 7, bytesOf(kIptc)));
        const MetaBlock* iptc = FindBlock(blocks, kIptc);
        const auto resources = ReplaceIptc(
            ValueOf(file, *directories, ResourcesTag), {bytesOf(kIptc), iptc && iptc->noteOffset != 0}, true);
        if (!resources)
            return MetaResult::Unsupported;
        edits.push_back(BytesEdit(ResourcesTag, 1, *resources));
    }

    auto plan = PlanEdit(file, edits);
    if (!plan)
        return MetaResult::Unsupported;
    if (const uint32_t note = PlaceOfNewNote(edits, FindBlock(blocks, kExif)); note && !directories->list.front().next)
        if (const MetaResult result
            = CTiffJoiner(writer.Sink()).AddPage(Planned(file.Source(), *plan), 0, {.noteOffset = note});
            result != MetaResult::Unsupported)
            return result;
    std::sort(
        plan->patches.begin(), plan->patches.end(), [](const auto& a, const auto& b) { return a.offset < b.offset; });
    for (const auto& patch : plan->patches) {
        if (patch.offset < writer.Position() || patch.offset + patch.bytes.size() > plan->keep)
            return MetaResult::Unsupported; // a crafted file: entries lie upon each other
        writer.Copy(file, writer.Position(), patch.offset - writer.Position());
        writer.Write(patch.bytes);
    }
    writer.Copy(file, writer.Position(), plan->keep - writer.Position());
    writer.Write(plan->tail);
    return MetaResult::Ok;
}

} // namespace orv::blocks
