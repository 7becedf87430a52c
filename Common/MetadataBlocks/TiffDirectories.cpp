#include "Common/MetadataBlocks/Private/TiffDirectories.h"

#include <algorithm>
#include <array>

namespace orv::blocks {

constexpr uint32_t MaxEntries = 4096;
constexpr uint64_t MaxValue = 16U << 20;

bool LoadDirectory(CBlockReader& file, bool big, uint16_t id, uint32_t offset, TiffDirectory& directory)
{
    uint8_t count[2];
    if (offset < 8 || !file.Read(offset, count, 2))
        return false;
    const uint32_t entries = Load16(count, big);
    Bytes bytes;
    if (entries > MaxEntries || !file.Read(offset + 2, entries * 12, bytes))
        return false;

    directory = {id, offset, 0, {}};
    for (uint32_t i = 0; i < entries; ++i) {
        const uint8_t* at = &bytes[i * 12];
        TiffEntry entry{Load16(at, big), Load16(at + 2, big), Load32(at + 4, big)};
        std::copy_n(at + 8, 4, entry.inlined);
        entry.size = uint64_t(entry.count) * TypeSize(entry.type);
        entry.offset = entry.size > 4 ? Load32(at + 8, big) : 0;
        directory.entries.push_back(std::move(entry));
    }
    uint8_t next[4];
    if (file.Read(offset + 2 + entries * 12, next, 4)) // some writers leave it out at the end
        directory.next = Load32(next, big);
    return true;
}

namespace {

void LoadChild(CBlockReader& file, TiffDirectories& directories, uint16_t parentId, uint16_t id)
{
    const TiffDirectory* parent = directories.Find(parentId);
    if (!parent)
        return;
    for (const TiffEntry& entry : parent->entries) {
        if (entry.tag != id || entry.size != 4)
            continue;
        const uint32_t offset = Load32(entry.inlined, directories.big);
        const auto known = [offset](const TiffDirectory& one) { return one.offset == offset; };
        TiffDirectory child;
        if (std::none_of(directories.list.begin(), directories.list.end(), known)
            && LoadDirectory(file, directories.big, id, offset, child))
            directories.list.push_back(std::move(child));
        return;
    }
}

} // namespace

TiffDirectory* TiffDirectories::Find(uint16_t id)
{
    const auto found = std::find_if(list.begin(), list.end(), [id](const TiffDirectory& one) { return one.id == id; });
    return found == list.end() ? nullptr : &*found;
}

uint32_t TypeSize(uint16_t type)
{
    constexpr std::array<uint32_t, 14> sizes{0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8, 4};
    return type < sizes.size() ? sizes[type] : 0;
}

std::optional<TiffDirectories> LoadDirectories(CBlockReader& file)
{
    uint8_t header[8];
    if (!file.Read(0, header, 8) || header[0] != header[1] || (header[0] != 'I' && header[0] != 'M'))
        return {};
    TiffDirectories directories;
    directories.big = header[0] == 'M';
    directories.magic = Load16(header + 2, directories.big);
    constexpr std::array<uint16_t, 4> magics{42, 0x4F52, 0x5352, 0x55};
    if (std::find(magics.begin(), magics.end(), directories.magic) == magics.end())
        return {};

    TiffDirectory first;
    if (!LoadDirectory(file, directories.big, FirstDirectory, Load32(header + 4, directories.big), first))
        return {};
    directories.list.push_back(std::move(first));
    LoadChild(file, directories, FirstDirectory, ExifDirectory);
    LoadChild(file, directories, FirstDirectory, GpsDirectory);
    LoadChild(file, directories, ExifDirectory, InteropDirectory);
    return directories;
}

bool LoadValue(CBlockReader& file, const TiffEntry& entry, Bytes& value)
{
    if (entry.moved) {
        value = *entry.moved;
        return true;
    }
    if (entry.size <= 4) {
        value.assign(entry.inlined, entry.inlined + entry.size);
        return true;
    }
    return entry.size <= MaxValue && file.Read(entry.offset, entry.size, value);
}

std::vector<uint32_t> LoadNumbers(CBlockReader& file, const TiffDirectory& directory, uint16_t tag, bool big)
{
    const auto entry = std::find_if(
        directory.entries.begin(), directory.entries.end(), [tag](const TiffEntry& one) { return one.tag == tag; });
    Bytes value;
    std::vector<uint32_t> numbers;
    if (entry == directory.entries.end() || !LoadValue(file, *entry, value))
        return numbers;
    const size_t width = TypeSize(entry->type);
    for (size_t at = 0; (width == 2 || width == 4) && at < value.size(); at += width)
        numbers.push_back(width == 2 ? Load16(&value[at], big) : Load32(&value[at], big));
    return numbers;
}

std::vector<ExifEdit> ListEntries(CBlockReader& file, const TiffDirectories& directories)
{
    std::vector<ExifEdit> entries;
    for (const TiffDirectory& directory : directories.list)
        for (const TiffEntry& entry : directory.entries) {
            if (entry.tag == ExifDirectory || entry.tag == GpsDirectory || entry.tag == InteropDirectory)
                continue;
            ExifEdit listed{directory.id, entry.tag, entry.type, entry.count, {}};
            if (!TypeSize(entry.type) || !LoadValue(file, entry, listed.bytes))
                continue;
            SwapValue(listed.bytes, entry.type, directories.big);
            entries.push_back(std::move(listed));
        }
    return entries;
}

void SwapValue(Bytes& value, uint16_t type, bool big)
{
    if (!big)
        return;
    const size_t width = type == 5 || type == 10 ? 4 : TypeSize(type);
    if (width < 2)
        return;
    for (size_t at = 0; at + width <= value.size(); at += width)
        std::reverse(value.begin() + static_cast<ptrdiff_t>(at), value.begin() + static_cast<ptrdiff_t>(at + width));
}

bool IsPixelTag(uint16_t tag)
{
    constexpr std::array<uint16_t, 15> single{
        273, 284, 301, 317, 700, 33723, 34377, 34675, 37724, 0x2E, 297, 529, 530, 532, 50740};
    return (tag >= 254 && tag <= 269) || (tag >= 277 && tag <= 281) || (tag >= 288 && tag <= 293)
        || (tag >= 320 && tag <= 347) || (tag >= 512 && tag <= 521) || (tag >= 32781 && tag <= 33422)
        || (tag >= 50706 && tag <= 52600) || std::find(single.begin(), single.end(), tag) != single.end();
}

void PlaceDirectories(TiffDirectories& directories, uint64_t start, TiffPlan& plan)
{
    const bool big = directories.big;
    Bytes& tail = plan.tail;
    const auto align = [&] {
        if ((start + tail.size()) % 2)
            tail.push_back(0);
        return start + tail.size();
    };
    const auto placeValues = [&](TiffDirectory& directory) {
        for (TiffEntry& entry : directory.entries)
            if (entry.moved) {
                Store32(entry.inlined, static_cast<uint32_t>(align()), big);
                Append(tail, *entry.moved);
            }
    };
    const auto store = [big](const TiffEntry& entry, Bytes& to) {
        Append16(to, entry.tag, big);
        Append16(to, entry.type, big);
        Append32(to, entry.count, big);
        to.insert(to.end(), entry.inlined, entry.inlined + 4);
    };

    // From the innermost outwards: a parent's entry needs the new place of its child.
    for (const uint16_t id : {InteropDirectory, ExifDirectory, GpsDirectory, FirstDirectory}) {
        TiffDirectory* directory = directories.Find(id);
        if (!directory)
            continue;
        placeValues(*directory);
        if (directory->isRewritten) {
            directory->offset = align();
            Append16(tail, static_cast<uint32_t>(directory->entries.size()), big);
            for (const TiffEntry& entry : directory->entries)
                store(entry, tail);
            Append32(tail, directory->next, big);
            if (TiffDirectory* parent = directories.Find(id == InteropDirectory ? ExifDirectory : FirstDirectory);
                parent && id != FirstDirectory)
                for (TiffEntry& entry : parent->entries)
                    if (entry.tag == id) {
                        Store32(entry.inlined, static_cast<uint32_t>(directory->offset), big);
                        entry.isChanged = true;
                    }
            continue;
        }
        for (size_t i = 0; i < directory->entries.size(); ++i)
            if (const TiffEntry& entry = directory->entries[i]; entry.isChanged) {
                Bytes bytes;
                store(entry, bytes);
                plan.patches.push_back({directory->offset + 2 + i * 12, std::move(bytes)});
            }
    }
}

} // namespace orv::blocks
