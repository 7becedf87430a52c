// A list is big-endian in every file: its count, then of each opcode its number, version, flags, length and values.
#include "Common/MetadataBlocks/DngOpcodes.h"

#include "Common/MetadataBlocks/Private/TiffDirectories.h"

#include <algorithm>
#include <bit>

namespace orv {

using namespace blocks;

namespace {

constexpr uint32_t WarpOpcode = 1, HeadSize = 16, PlaneSize = 48, SizeWithoutPlanes = 20;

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

} // namespace

std::optional<WarpRectilinear> ReadDngWarp(const ByteSource& source)
{
    constexpr uint16_t KindTag = 254, SubDirectoriesTag = 330;
    constexpr size_t mostDirectories = 16, longestList = 1 << 20;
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
        const auto entry = std::ranges::find(directory.entries, OpcodeList3Tag, &TiffEntry::tag);
        if (Bytes list; (kind.empty() || kind[0] == 0) && entry != directory.entries.end() && entry->size < longestList
            && LoadValue(file, *entry, list))
            return FindWarp(list);
    }
    return {};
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
