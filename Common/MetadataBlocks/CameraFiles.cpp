// Camera files: where their finished pictures lie, and the metadata of those that aren't built like TIFF files. JPEG
// 2000 files have the same boxes as some of them.
#include "Common/MetadataBlocks/Private/TiffDirectories.h"

#include <algorithm>
#include <map>
#include <set>

namespace orv::blocks {

namespace {

constexpr size_t MaxDirectories = 16;
constexpr int MaxBoxes = 64; // side by side

// The boxes in a range of the file, by their names. For "uuid" boxes the name is the first four bytes of their id.
std::map<std::string, FileRange> ListBoxes(CBlockReader& file, FileRange range)
{
    std::map<std::string, FileRange> boxes;
    const uint64_t end = range.offset + range.length;
    uint8_t head[24];
    uint64_t at = range.offset;
    for (int i = 0; i < MaxBoxes && at + sizeof head <= end && file.Read(at, head, sizeof head); ++i) {
        const uint64_t size = Load32(head, true);
        const bool hasId = std::memcmp(head + 4, "uuid", 4) == 0;
        const uint64_t header = hasId ? 24 : 8;
        if (size < header || size > end - at) // also the long form, which only the sensor's values at the end have
            break;
        boxes.emplace(
            std::string(head + (hasId ? 8 : 4), head + (hasId ? 12 : 8)), FileRange{at + header, size - header});
        at += size;
    }
    return boxes;
}

// A block in which the maker note lies where it lay in its own TIFF structure: right behind the header.
Bytes BlockAroundNote(Bytes structure)
{
    if (structure.size() < 16 || !StartsWith(structure, "II"))
        return {};
    const auto noteSize = static_cast<uint32_t>(structure.size() - 8);
    const auto appendDirectory = [&structure](uint16_t tag, uint16_t type, uint32_t count, uint32_t value) {
        structure.resize((structure.size() + 1) & ~size_t(1));
        const auto place = static_cast<uint32_t>(structure.size());
        for (const uint16_t word : {uint16_t(1), tag, type})
            Append16(structure, word, false);
        for (const uint32_t number : {count, value, 0U})
            Append32(structure, number, false);
        return place;
    };
    const uint32_t first = appendDirectory(ExifDirectory, 4, 1, appendDirectory(ExifTag::MakerNote, 7, noteSize, 8));
    Store32(&structure[4], first, false);
    return structure;
}

std::vector<uint32_t> NumbersOf(CBlockReader& file, const TiffDirectory& directory, bool big, uint16_t tag)
{
    auto numbers = LoadNumbers(file, directory, tag, big);
    return numbers.empty() ? std::vector<uint32_t>{0} : numbers;
}

} // namespace

MetaResult ReadInnerJpeg(CBlockReader& file, FileRange range, unsigned which, std::vector<MetaBlock>& blocks)
{
    if (range.offset > file.Total() || range.length > file.Total() - range.offset)
        return MetaResult::Damaged;
    const ByteSource inner{[&](uint64_t offset, void* to, uint64_t count) {
                               count = std::min(count, range.length - offset);
                               return file.Read(range.offset + offset, to, count) ? static_cast<int64_t>(count) : -1;
                           },
        range.length};
    CBlockReader reader(inner);
    return ReadJpegBlocks(reader, which, blocks);
}

MetaResult ReadRafBlocks(CBlockReader& file, unsigned which, std::vector<MetaBlock>& blocks)
{
    uint8_t place[8];
    return file.Read(84, place, sizeof place)
        ? ReadInnerJpeg(file, {Load32(place, true), Load32(place + 4, true)}, which, blocks)
        : MetaResult::Damaged;
}

// Each directory of the EXIF data is a TIFF structure of its own, in a box of its own.
MetaResult ReadCr3Blocks(CBlockReader& file, unsigned which, std::vector<MetaBlock>& blocks)
{
    const auto content = [&file](const FileRange& box) {
        Bytes bytes;
        return file.Read(box.offset, box.length, bytes) ? bytes : Bytes();
    };
    auto top = ListBoxes(file, {0, file.Total()});
    auto camera = ListBoxes(file, ListBoxes(file, top["moov"])["\x85\xC0\xB6\x87"]);
    if (camera.empty())
        return MetaResult::Damaged;

    if (Wants(which, kExif)) {
        std::vector<ExifEdit> all;
        for (const auto& [box, directory] :
            {std::pair("CMT1", FirstDirectory), {"CMT2", ExifDirectory}, {"CMT4", GpsDirectory}}) {
            std::vector<ExifEdit> entries;
            uint32_t makerId = 0;
            if (ReadExifEntries(content(camera[box]), entries, makerId))
                for (ExifEdit& entry : entries)
                    if (entry.directory == FirstDirectory && (directory != FirstDirectory || !IsPixelTag(entry.tag))) {
                        entry.directory = directory;
                        all.push_back(std::move(entry));
                    }
        }
        if (Bytes block = BlockAroundNote(content(camera["CMT3"])); !all.empty() && EditExifBlock(block, all))
            blocks.push_back({kExif, std::move(block)});
    }
    if (Bytes packet = Wants(which, kXmp) ? content(top["\xBE\x7A\xCF\xCB"]) : Bytes(); !packet.empty())
        blocks.push_back({kXmp, std::move(packet)});
    return MetaResult::Ok;
}

MetaResult ReadJp2Blocks(CBlockReader& file, unsigned which, std::vector<MetaBlock>& blocks)
{
    auto boxes = ListBoxes(file, {0, file.Total()});
    for (const auto& [box, kind] : {std::pair("JpgT", kExif), {"\x33\xC7\xA4\xD2", kIptc}, {"\xBE\x7A\xCF\xCB", kXmp}})
        if (Bytes bytes; Wants(which, kind) && file.Read(boxes[box].offset, boxes[box].length, bytes) && !bytes.empty())
            blocks.push_back({kind, std::move(bytes)});
    return MetaResult::Ok;
}

} // namespace orv::blocks

namespace orv {

using namespace blocks;

std::vector<FileRange> FindJpegsInTiff(const ByteSource& source)
{
    CBlockReader file(source);
    const auto first = LoadDirectories(file);
    std::vector<FileRange> found;
    std::vector<uint32_t> waiting{first ? static_cast<uint32_t>(first->list.front().offset) : 0};
    for (std::set<uint32_t> seen; first && !waiting.empty() && seen.size() < MaxDirectories;) {
        const uint32_t offset = waiting.back();
        waiting.pop_back();
        TiffDirectory directory;
        if (!offset || !seen.insert(offset).second || !LoadDirectory(file, first->big, 0, offset, directory))
            continue;
        const auto numbers = [&](uint16_t tag) { return NumbersOf(file, directory, first->big, tag); };
        waiting.push_back(directory.next);
        for (const uint32_t below : numbers(330))
            waiting.push_back(below);

        constexpr uint32_t Mosaic = 32803, LinearSensor = 34892;
        const uint32_t colours = numbers(262)[0];
        const bool isOneStrip = numbers(273).size() == 1 && colours != Mosaic && colours != LinearSensor;
        for (const FileRange range : {FileRange{numbers(513)[0], numbers(514)[0]},
                 isOneStrip ? FileRange{numbers(273)[0], numbers(279)[0]} : FileRange()}) {
            uint8_t head[2];
            if (range.length > 2 && range.offset + range.length <= file.Total() && file.Read(range.offset, head, 2)
                && head[0] == 0xFF && head[1] == 0xD8)
                found.push_back(range);
        }
    }
    return found;
}

} // namespace orv
