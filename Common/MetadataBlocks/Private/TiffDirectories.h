// The directories of a TIFF structure: an EXIF block, a TIFF file, or a camera file that is built like one.
#pragma once

#include "Common/MetadataBlocks/ExifTags.h"
#include "Common/MetadataBlocks/Private/Bytes.h"

namespace orv::blocks {

constexpr uint16_t FirstDirectory = 0, ExifDirectory = 0x8769, GpsDirectory = 0x8825, InteropDirectory = 0xA005;

struct TiffEntry {
    uint16_t tag = 0, type = 0;
    uint32_t count = 0;
    uint8_t inlined[4] = {};                   // the value, or where it lies
    uint64_t size = 0;                         // of the value; up to 4 bytes stand in the entry
    uint64_t offset = 0;                       // of a longer one
    std::optional<Bytes> moved = std::nullopt; // a longer value that gets a new place
    bool isChanged = false;
};

struct TiffDirectory {
    uint16_t id = 0; // the tag that points to it
    uint64_t offset = 0;
    uint32_t next = 0; // the directory of the thumbnail or the next page
    std::vector<TiffEntry> entries;
    bool isRewritten = false; // gets a new place
};

struct TiffDirectories {
    bool big = false;
    uint16_t magic = 42;             // camera files have numbers of their own
    std::vector<TiffDirectory> list; // the first one leads

    [[nodiscard]] TiffDirectory* Find(uint16_t id);
};

[[nodiscard]] bool LoadDirectory(CBlockReader& file, bool big, uint16_t id, uint32_t offset, TiffDirectory& directory);

// Nothing when there is no first directory. A damaged one of the others is left out.
[[nodiscard]] std::optional<TiffDirectories> LoadDirectories(CBlockReader& file);

// In the byte order of the file. False when the value lies outside.
[[nodiscard]] bool LoadValue(CBlockReader& file, const TiffEntry& entry, Bytes& value);

// Of an entry of short or long numbers; none when it is missing.
[[nodiscard]] std::vector<uint32_t> LoadNumbers(
    CBlockReader& file, const TiffDirectory& directory, uint16_t tag, bool big);

// All entries with their values in the byte order of this machine; those that can't be read are left out.
[[nodiscard]] std::vector<ExifEdit> ListEntries(CBlockReader& file, const TiffDirectories& directories);

// Between the byte order of the file and that of this machine.
void SwapValue(Bytes& value, uint16_t type, bool big);

[[nodiscard]] uint32_t TypeSize(uint16_t type); // 0 for a type that doesn't exist

// Tags of the first directory that tell how the pixels are stored: no metadata.
[[nodiscard]] bool IsPixelTag(uint16_t tag);

// What to do with a file: keep its start, with some bytes changed, and put a tail behind it.
struct TiffPlan {
    struct Patch {
        uint64_t offset = 0;
        Bytes bytes;
    };
    std::vector<Patch> patches;
    uint64_t keep = 0;
    Bytes tail;
};
[[nodiscard]] std::optional<TiffPlan> PlanEdit(CBlockReader& file, const std::vector<ExifEdit>& edits);

// The file as it would be afterwards.
[[nodiscard]] ByteSource Planned(ByteSource file, TiffPlan plan);

// Gives every directory and long value that asks for it a place from `start` on.
void PlaceDirectories(TiffDirectories& directories, uint64_t start, TiffPlan& plan);

} // namespace orv::blocks
