// A list is big-endian in every file: its count, then of each opcode its number, version, flags, length and values.
#include "Common/MetadataBlocks/DngOpcodes.h"

#include "Common/MetadataBlocks/Private/TiffDirectories.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <span>

namespace orv {

using namespace blocks;

namespace {

constexpr uint32_t WarpOpcode = 1, HeadSize = 16, PlaneSize = 48, SizeWithoutPlanes = 20;
constexpr uint32_t GainMapOpcode = 9, GainMapHeadSize = 76, MostGains = 1 << 20;

double LoadDouble(const uint8_t* from)
{
    return std::bit_cast<double>(uint64_t(Load32(from, true)) << 32 | Load32(from + 4, true));
}

// Calls for each opcode with its values.
template<typename Take>
void ForEachOpcode(const Bytes& list, const Take& take)
{
    for (size_t at = 4; at + HeadSize <= list.size();) {
        const size_t size = Load32(&list[at + 12], true);
        if (size > list.size() - at - HeadSize)
            return;
        take(Load32(&list[at], true), std::span(list).subspan(at + HeadSize, size));
        at += HeadSize + size;
    }
}

std::optional<GainMap> ReadGainMap(std::span<const uint8_t> values)
{
    if (values.size() < GainMapHeadSize)
        return {};
    const auto number = [&](size_t index) { return Load32(&values[4 * index], true); };
    GainMap map{number(0), number(1), number(2), number(3), number(6), number(7), number(8), number(9),
        LoadDouble(&values[40]), LoadDouble(&values[48]), LoadDouble(&values[56]), LoadDouble(&values[64]), {}};
    const uint32_t planes = number(18); // one value in each pixel, so the first one counts
    const uint64_t count = uint64_t(map.rows) * map.columns;
    const auto isUsable = [](double spacing) { return std::isfinite(spacing) && spacing > 0; };
    if (!map.rowPitch || !map.columnPitch || !count || count > MostGains || planes < 1 || planes > 4
        || values.size() < GainMapHeadSize + count * planes * 4 || !std::isfinite(map.firstRow + map.firstColumn)
        || (map.rows > 1 && !isUsable(map.rowSpacing)) || (map.columns > 1 && !isUsable(map.columnSpacing)))
        return {};
    for (uint64_t i = 0; i < count; ++i) {
        const auto gain = std::bit_cast<float>(Load32(&values[GainMapHeadSize + i * planes * 4], true));
        map.gains.push_back(std::isfinite(gain) ? std::clamp(gain, 0.0F, 64.0F) : 1);
    }
    return map;
}

// Between which two of `count` points a place lies, and how near it is to the second.
std::pair<uint32_t, float> Locate(double place, double first, double spacing, uint32_t count)
{
    const double at = count > 1 ? std::clamp((place - first) / spacing, 0.0, double(count - 1)) : 0;
    const uint32_t before = std::min(uint32_t(at), count > 1 ? count - 2 : 0);
    return {before, float(at - before)};
}

std::optional<WarpRectilinear> FindWarp(const Bytes& list)
{
    for (size_t at = 4; at + HeadSize + 4 <= list.size(); at += HeadSize + size_t(Load32(&list[at + 12], true))) {
        const uint8_t* next = &list[at + HeadSize];
        const uint32_t planes = Load32(next, true);
        if (Load32(&list[at], true) != WarpOpcode || planes < 1 || planes > 3
            || list.size() - at - HeadSize < SizeWithoutPlanes + planes * PlaneSize)
            continue;
        next += 4;
        const auto take = [&](std::span<double> values) {
            for (double& value : values) {
                value = std::bit_cast<double>(uint64_t(Load32(next, true)) << 32 | Load32(next + 4, true));
                next += 8;
            }
        };
        WarpRectilinear warp;
        warp.planes.resize(planes);
        for (auto& plane : warp.planes)
            take(plane);
        take(warp.centre);
        return warp;
    }
    return {};
}

// Of the main picture; empty without one.
Bytes LoadOpcodeList(const ByteSource& source, uint16_t tag)
{
    constexpr uint16_t KindTag = 254, SubDirectoriesTag = 330;
    constexpr size_t mostDirectories = 16, longestList = 8 << 20;
    CBlockReader file(source);
    const auto all = LoadDirectories(file);
    if (!all)
        return {};
    std::vector<uint32_t> offsets = LoadNumbers(file, all->list.front(), SubDirectoriesTag, all->big);
    offsets.resize(std::min(offsets.size(), mostDirectories));
    offsets.push_back(uint32_t(all->list.front().offset));
    for (const uint32_t offset : offsets) {
        TiffDirectory directory;
        if (!LoadDirectory(file, all->big, 0, offset, directory))
            continue;
        const auto kind = LoadNumbers(file, directory, KindTag, all->big); // 0: the main picture
        const auto entry = std::ranges::find(directory.entries, tag, &TiffEntry::tag);
        if (Bytes list; (kind.empty() || kind[0] == 0) && entry != directory.entries.end() && entry->size < longestList
            && LoadValue(file, *entry, list))
            return list;
    }
    return {};
}

} // namespace

std::optional<WarpRectilinear> ReadDngWarp(const ByteSource& source)
{
    return FindWarp(LoadOpcodeList(source, OpcodeList3Tag));
}

std::vector<GainMap> ReadDngGainMaps(const ByteSource& source)
{
    constexpr size_t most = 16;
    std::vector<GainMap> maps;
    ForEachOpcode(LoadOpcodeList(source, OpcodeList2Tag), [&](uint32_t opcode, std::span<const uint8_t> values) {
        if (auto map = opcode == GainMapOpcode && maps.size() < most ? ReadGainMap(values) : std::nullopt)
            maps.push_back(*std::move(map));
    });
    return maps;
}

bool GainMap::MultiplyRow(uint32_t row, uint32_t width, uint32_t height, std::vector<float>& into) const
{
    if (row < top || row >= bottom || (row - top) % rowPitch)
        return false;
    const auto [upper, towardsLower] = Locate((row + 0.5) / height, firstRow, rowSpacing, rows);
    const auto gainAt = [&, lower = std::min(upper + 1, rows - 1), towardsLower = towardsLower, upper = upper](
                            uint32_t column) {
        const float above = gains[size_t(upper) * columns + column], below = gains[size_t(lower) * columns + column];
        return above + (below - above) * towardsLower;
    };
    for (uint32_t x = left; x < std::min(right, width); x += columnPitch) {
        const auto [before, towardsNext] = Locate((x + 0.5) / width, firstColumn, columnSpacing, columns);
        const float one = gainAt(before), next = gainAt(std::min(before + 1, columns - 1));
        into[x] *= one + (next - one) * towardsNext;
    }
    return true;
}

std::vector<uint8_t> MakeOpcodeList(const WarpRectilinear& warp)
{
    constexpr uint32_t version = 0x01030000, optional = 1;
    const auto planes = uint32_t(warp.planes.size());
    Bytes list;
    for (const uint32_t number : {1U, WarpOpcode, version, optional, SizeWithoutPlanes + planes * PlaneSize, planes})
        Append32(list, number, true);
    const auto put = [&](std::span<const double> values) {
        for (const double value : values) {
            Append32(list, uint32_t(std::bit_cast<uint64_t>(value) >> 32), true);
            Append32(list, uint32_t(std::bit_cast<uint64_t>(value)), true);
        }
    };
    for (const auto& plane : warp.planes)
        put(plane);
    put(warp.centre);
    return list;
}

} // namespace orv
