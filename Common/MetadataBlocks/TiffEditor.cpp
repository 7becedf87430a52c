// Changes EXIF entries without moving what is there, because maker notes hold absolute offsets.
//
// A value that fits takes the place of the old one. Whatever needs more room goes into a tail behind the block,
// which ends in a mark, its own start and a check sum; the next edit takes that tail up again, so blocks don't grow.
// The check sum matters: programs that write a file anew may keep its last bytes, where the mark then lies.
#include "Common/MetadataBlocks/Private/TiffDirectories.h"

#include <zlib.h>

#include <algorithm>
#include <utility>

namespace orv::blocks {

namespace {

constexpr std::string_view TailMark = "MDTL";
constexpr uint64_t TailEnd = 12;           // mark, start, check sum
constexpr uint16_t ThumbnailDirectory = 1; // in an ExifEdit only

uint32_t CheckSum(const Bytes& bytes)
{
    return static_cast<uint32_t>(crc32(0, bytes.data(), static_cast<unsigned>(bytes.size())));
}

// Where the tail of the last edit starts; the end of the file when there is none, or others have built upon it.
uint64_t FindTail(CBlockReader& file, const TiffDirectories& directories)
{
    uint8_t mark[TailEnd];
    const uint64_t total = file.Total();
    if (total < 8 + TailEnd || !file.Read(total - TailEnd, mark, TailEnd) || std::memcmp(mark, TailMark.data(), 4) != 0)
        return total;
    const uint32_t start = Load32(mark + 4, false);
    Bytes tail;
    if (start < 8 || start > total - TailEnd || !file.Read(start, total - TailEnd - start, tail)
        || CheckSum(tail) != Load32(mark + 8, false))
        return total;
    for (const TiffDirectory& directory : directories.list) {
        if (directory.next >= start)
            return total;
        for (const TiffEntry& entry : directory.entries)
            if (entry.offset >= start && entry.tag == ExifTag::MakerNote)
                return total;
    }
    return start;
}

bool Overlaps(const TiffDirectories& directories, const TiffEntry& own, uint64_t size)
{
    for (const TiffDirectory& directory : directories.list)
        for (const TiffEntry& entry : directory.entries)
            if (&entry != &own && entry.size > 4 && entry.offset < own.offset + size
                && own.offset < entry.offset + entry.size)
                return true;
    return false;
}

TiffDirectory& Obtain(TiffDirectories& directories, uint16_t id)
{
    if (TiffDirectory* found = directories.Find(id))
        return *found;
    const uint16_t parentId = id == InteropDirectory ? ExifDirectory : FirstDirectory;
    TiffDirectory& parent = Obtain(directories, parentId);
    std::erase_if(parent.entries, [id](const TiffEntry& entry) { return entry.tag == id; });
    TiffEntry pointer{id, 4, 1};
    pointer.size = 4;
    const auto place = std::find_if(
        parent.entries.begin(), parent.entries.end(), [id](const TiffEntry& entry) { return entry.tag > id; });
    parent.entries.insert(place, pointer);
    parent.isRewritten = true;
    directories.list.push_back({id, 0, 0, {}, true});
    return directories.list.back();
}

void SetValue(TiffDirectories& directories, TiffEntry& entry, const ExifEdit& edit, uint64_t keep, TiffPlan& plan)
{
    Bytes value = edit.bytes;
    SwapValue(value, edit.type, directories.big);
    const bool fits = entry.size > 4 && value.size() > 4 && value.size() <= entry.size && !entry.moved
        && entry.offset + entry.size <= keep && !Overlaps(directories, entry, entry.size);

    entry.type = edit.type;
    entry.count = edit.count;
    entry.isChanged = true;
    if (value.size() <= 4) {
        std::fill_n(entry.inlined, 4, 0);
        std::copy(value.begin(), value.end(), entry.inlined);
        entry.moved.reset();
        entry.offset = 0;
    } else if (fits) {
        Bytes filled = value;
        filled.resize(entry.size);
        plan.patches.push_back({entry.offset, std::move(filled)});
    } else {
        entry.moved = value;
    }
    entry.size = value.size();
}

void Apply(TiffDirectories& directories, const ExifEdit& edit, uint64_t keep, TiffPlan& plan)
{
    if (!edit.type) {
        if (TiffDirectory* directory = directories.Find(edit.directory)) {
            const auto gone = [&edit](const TiffEntry& entry) { return entry.tag == edit.tag; };
            if (std::erase_if(directory->entries, gone))
                directory->isRewritten = true;
            if (edit.tag == ExifDirectory || edit.tag == GpsDirectory || edit.tag == InteropDirectory)
                std::erase_if(directories.list, [&edit](const TiffDirectory& one) {
                    return one.id == edit.tag || (edit.tag == ExifDirectory && one.id == InteropDirectory);
                });
        }
        return;
    }
    TiffDirectory& directory = Obtain(directories, edit.directory);
    auto entry = std::find_if(directory.entries.begin(), directory.entries.end(),
        [&edit](const TiffEntry& one) { return one.tag >= edit.tag; });
    if (entry == directory.entries.end() || entry->tag != edit.tag) {
        // Not every writer sorts its entries.
        const auto exact = std::find_if(directory.entries.begin(), directory.entries.end(),
            [&edit](const TiffEntry& one) { return one.tag == edit.tag; });
        if (exact != directory.entries.end()) {
            entry = exact;
        } else {
            entry = directory.entries.insert(entry, TiffEntry{edit.tag});
            directory.isRewritten = true;
        }
    }
    SetValue(directories, *entry, edit, keep, plan);
}

// The small picture shows what was there before: it is wiped, not only unlinked.
void RemoveThumbnail(CBlockReader& file, TiffDirectories& directories, TiffPlan& plan, uint64_t& keep)
{
    TiffDirectory& first = directories.list.front();
    const uint32_t offset = std::exchange(first.next, 0);
    uint8_t count[2];
    if (!offset || !file.Read(offset, count, 2))
        return;
    if (!first.isRewritten)
        plan.patches.push_back({first.offset + 2 + first.entries.size() * 12, Bytes(4)});

    uint64_t start = 0, size = 0;
    for (uint64_t i = 0, at = offset + 2ULL; i < Load16(count, directories.big); ++i, at += 12) {
        uint8_t entry[12];
        if (!file.Read(at, entry, 12))
            return;
        const uint16_t tag = Load16(entry, directories.big);
        if (tag == 513 || tag == 514)
            (tag == 513 ? start : size) = Load32(entry + 8, directories.big);
    }
    uint8_t head[2];
    if (start < 8 || !size || start + size > keep || !file.Read(start, head, 2) || head[0] != 0xFF || head[1] != 0xD8)
        return;
    if (keep - start - size < 2 && directories.list.front().offset < start)
        keep = start; // it stood at the end
    else
        plan.patches.push_back({start, Bytes(size)});
}

} // namespace

std::optional<TiffPlan> PlanEdit(CBlockReader& file, const std::vector<ExifEdit>& edits)
{
    auto directories = LoadDirectories(file);
    if (!directories)
        return {};
    directories->list.reserve(8); // Obtain keeps references to its elements

    TiffPlan plan;
    uint64_t keep = FindTail(file, *directories);
    for (TiffDirectory& directory : directories->list) {
        directory.isRewritten = directory.offset >= keep;
        for (TiffEntry& entry : directory.entries)
            if (entry.size > 4 && entry.offset >= keep) {
                Bytes value;
                if (!LoadValue(file, entry, value))
                    return {};
                entry.moved = std::move(value);
                entry.isChanged = true;
            }
    }
    for (const ExifEdit& edit : edits)
        if (edit.directory != ThumbnailDirectory)
            Apply(*directories, edit, keep, plan);
    for (const ExifEdit& edit : edits)
        if (edit.directory == ThumbnailDirectory)
            RemoveThumbnail(file, *directories, plan, keep);

    PlaceDirectories(*directories, keep, plan);
    plan.keep = keep;
    if (const TiffDirectory& first = directories->list.front(); first.isRewritten) {
        Bytes offset;
        Append32(offset, static_cast<uint32_t>(first.offset), directories->big);
        plan.patches.push_back({4, std::move(offset)});
    }
    if (!plan.tail.empty()) {
        const uint32_t sum = CheckSum(plan.tail);
        Append(plan.tail, TailMark);
        Append32(plan.tail, static_cast<uint32_t>(keep), false);
        Append32(plan.tail, sum, false);
    }
    if (keep + plan.tail.size() > UINT32_MAX)
        return {};
    return plan;
}

ByteSource Planned(ByteSource file, TiffPlan plan)
{
    const uint64_t total = plan.keep + plan.tail.size();
    plan.patches.push_back({plan.keep, std::move(plan.tail)});
    const auto read = [file = std::move(file), plan = std::move(plan), total](
                          uint64_t offset, void* to, uint64_t count) -> int64_t {
        const uint64_t end = offset < plan.keep ? plan.keep : total;
        count = offset < end ? std::min(count, end - offset) : 0;
        const int64_t done = offset < plan.keep ? file.readAt(offset, to, count) : static_cast<int64_t>(count);
        for (const auto& patch : plan.patches) {
            const uint64_t first = std::max(offset, patch.offset);
            const uint64_t last = std::min(
                offset + static_cast<uint64_t>(std::max<int64_t>(done, 0)), patch.offset + patch.bytes.size());
            if (first < last)
                std::memcpy(
                    static_cast<uint8_t*>(to) + (first - offset), &patch.bytes[first - patch.offset], last - first);
        }
        return done;
    };
    return {read, total};
}

} // namespace orv::blocks

namespace orv {

using namespace blocks;

bool ReadExifEntries(std::span<const uint8_t> block, std::vector<ExifEdit>& entries, uint32_t& makerId)
{
    const ByteSource source = SourceOf(block);
    CBlockReader reader(source);
    const auto directories = LoadDirectories(reader);
    if (!directories)
        return false;
    entries = ListEntries(reader, *directories);
    makerId = 0;
    for (const TiffDirectory& directory : directories->list)
        for (const TiffEntry& entry : directory.entries)
            if (entry.tag == ExifTag::MakerNote && entry.size > 4)
                makerId = static_cast<uint32_t>(entry.offset) | (directories->big ? 1U << 31 : 0U);
    return true;
}

bool EditExifBlock(std::vector<uint8_t>& block, const std::vector<ExifEdit>& edits)
{
    Bytes old = block;
    if (old.empty()) {
        Append(old, std::string_view("II*\0\x08\0\0\0\0\0\0\0\0\0", 14));
    }
    const ByteSource source = SourceOf(old);
    CBlockReader reader(source);
    const auto plan = PlanEdit(reader, edits);
    if (!plan)
        return false;
    for (const auto& patch : plan->patches)
        if (patch.offset + patch.bytes.size() > old.size())
            return false;
    for (const auto& patch : plan->patches)
        std::copy(patch.bytes.begin(), patch.bytes.end(), old.begin() + static_cast<ptrdiff_t>(patch.offset));
    old.resize(plan->keep);
    Append(old, plan->tail);
    block = std::move(old);
    return true;
}

} // namespace orv
