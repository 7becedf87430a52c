// The small picture that the second directory of an EXIF block names.
#include "Common/MetadataBlocks/Private/TiffDirectories.h"

#include <algorithm>
#include <map>

namespace orv {

using namespace blocks;

namespace {

constexpr uint16_t StartTag = 513, SizeTag = 514;

struct Thumbnail {
    explicit Thumbnail(std::span<const uint8_t> block)
    {
        const ByteSource source = SourceOf(block);
        CBlockReader reader(source);
        const auto directories = LoadDirectories(reader);
        const uint64_t directory = directories ? directories->list.front().next : 0;
        if (directory == 0 || directory + 2 > block.size())
            return;
        big = directories->big;
        const uint64_t end = std::min<uint64_t>(directory + 2 + 12 * Load16(&block[directory], big), block.size());
        for (uint64_t at = directory + 2; at + 12 <= end; at += 12)
            values[Load16(&block[at], big)] = at + 8;
        if (!values.contains(StartTag) || !values.contains(SizeTag))
            return;
        start = Load32(&block[values[StartTag]], big);
        const uint64_t claimed = Load32(&block[values[SizeTag]], big);
        if (claimed > 2 && start + claimed <= block.size() && block[start] == 0xFF && block[start + 1] == 0xD8)
            size = claimed;
    }

    bool big = false;
    std::map<uint16_t, uint64_t> values; // where they stand, by their tags
    uint64_t start = 0, size = 0;
};

} // namespace

std::span<const uint8_t> FindExifThumbnail(std::span<const uint8_t> block)
{
    const Thumbnail found(block);
    return found.size ? block.subspan(found.start, found.size) : std::span<const uint8_t>();
}

bool ReplaceExifThumbnail(std::vector<uint8_t>& block, std::span<const uint8_t> jpeg)
{
    Thumbnail old(block);
    if (old.size == 0)
        return false;
    Store32(&block[old.values[SizeTag]], static_cast<uint32_t>(jpeg.size()), old.big);
    if (old.values.contains(ExifTag::Orientation))
        Store16(&block[old.values[ExifTag::Orientation]], 1, old.big);
    std::fill_n(&block[old.start], old.size, 0);
    const bool isLast = block.size() - old.start - old.size < 2;
    const uint64_t start = isLast || jpeg.size() <= old.size ? old.start : block.size();
    Store32(&block[old.values[StartTag]], static_cast<uint32_t>(start), old.big);
    block.resize(std::max(block.size(), start + jpeg.size()));
    std::ranges::copy(jpeg, &block[start]);
    return true;
}

} // namespace orv
