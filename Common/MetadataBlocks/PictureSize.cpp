#include "Common/MetadataBlocks/Private/Bytes.h"
#include "Common/MetadataBlocks/Private/TiffDirectories.h"

namespace orv {

using namespace blocks;

namespace {

// The frame header: any of C0 to CF that holds no tables.
bool ReadJpegSize(CBlockReader& file, PictureSize& size)
{
    for (uint64_t at = 2;;) {
        uint8_t bytes[10];
        if (!file.Read(at, bytes, 10) || bytes[0] != 0xFF)
            return false;
        if (bytes[1] == 0xFF) { // filling
            ++at;
            continue;
        }
        if (bytes[1] >= 0xC0 && bytes[1] <= 0xCF && bytes[1] != 0xC4 && bytes[1] != 0xC8 && bytes[1] != 0xCC) {
            size = {Load16(bytes + 7, true), Load16(bytes + 5, true), bytes[9]};
            return true;
        }
        if (bytes[1] == 0xDA || bytes[1] == 0xD9)
            return false;
        at += 2U + Load16(bytes + 2, true);
    }
}

uint32_t Load24(const uint8_t* at)
{
    return Load16(at, false) | static_cast<uint32_t>(at[2]) << 16;
}

bool ReadWebpSize(CBlockReader& file, PictureSize& size)
{
    uint8_t bytes[30];
    if (!file.Read(0, bytes, 30))
        return false;
    const uint8_t* data = bytes + 20;
    if (std::memcmp(bytes + 12, "VP8X", 4) == 0)
        size = {Load24(data + 4) + 1, Load24(data + 7) + 1};
    else if (std::memcmp(bytes + 12, "VP8L", 4) == 0)
        size = {(Load32(data + 1, false) & 0x3FFF) + 1, (Load32(data + 1, false) >> 14 & 0x3FFF) + 1};
    else
        size = {Load16(data + 6, false) & 0x3FFFU, Load16(data + 8, false) & 0x3FFFU};
    return true;
}

bool ReadTiffSize(CBlockReader& file, PictureSize& size)
{
    const auto directories = LoadDirectories(file);
    if (!directories)
        return false;
    for (const TiffEntry& entry : directories->list.front().entries) {
        const uint32_t value
            = entry.type == 3 ? Load16(entry.inlined, directories->big) : Load32(entry.inlined, directories->big);
        if (entry.tag == 254 && value & 1) // a small version of the picture, which lies elsewhere
            return false;
        if (entry.tag == 256)
            size.width = value;
        if (entry.tag == 257)
            size.height = value;
    }
    return directories->magic == 42;
}

} // namespace

bool ReadPictureSize(const ByteSource& source, PictureSize& size)
{
    CBlockReader file(source);
    uint8_t head[24];
    size = {};
    if (!file.Read(0, head, sizeof head))
        return false;
    bool found = false;
    if (head[0] == 0xFF && head[1] == 0xD8)
        found = ReadJpegSize(file, size);
    else if (std::memcmp(head, "\x89PNG", 4) == 0)
        found = (size = {Load32(head + 16, true), Load32(head + 20, true)}, true);
    else if (std::memcmp(head, "RIFF", 4) == 0 && std::memcmp(head + 8, "WEBP", 4) == 0)
        found = ReadWebpSize(file, size);
    else if (std::memcmp(head, "II", 2) == 0 || std::memcmp(head, "MM", 2) == 0)
        found = ReadTiffSize(file, size);
    return found && size.width && size.height;
}

} // namespace orv
