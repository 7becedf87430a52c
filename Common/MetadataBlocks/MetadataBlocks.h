// Metadata blocks inside picture files: finds them, takes them out and replaces them.
//
// JPEG, PNG, WebP and TIFF are read and written; DNG, CR3, RAF and TIFF-based camera files are read. What a file is
// tell its first bytes, never its name. Everything else in a file is copied byte for byte, known to us or not.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

namespace orv {

// The numbers of orv_blob_kind. Sets of kinds are bits: 1 << kind.
enum MetaBlockKind : unsigned {
    kExif = 1, // a TIFF structure, "II*" or "MM*"
    kIptc,     // datasets, without the header of the segment around them
    kXmp,      // a UTF-8 packet
    kIcc,
    kComment,
    kAudio // a WAV file: what was spoken about the picture
};

struct MetaBlock {
    unsigned kind = 0;
    std::vector<uint8_t> bytes;
    // EXIF made anew from a TIFF-like file: where its maker note lay there.
    // IPTC: 1 when the XMP packet is newer, which its writer marks by a check sum. Files keep both when they differ.
    uint32_t noteOffset = 0;
};

struct ByteSource {
    std::function<int64_t(uint64_t offset, void* to, uint64_t count)> readAt; // bytes read; 0 = end, < 0 = error
    uint64_t total = 0;
    std::span<const uint8_t> start = {}; // the first bytes, when they are in memory already
};

struct ByteSink {
    std::function<int64_t(uint64_t offset, const void* from, uint64_t count)> writeAt;
};

// Also the numbers of orv_result.
enum class [[nodiscard]] MetaResult : int{Ok = 0,
    Format = -6,      // not a file that we know
    Damaged = -7,     // cut short or nonsense: nothing was written
    Unsupported = -8, // a block is too big for the format, or can't be changed without harm
    Cancelled = -11, Io = -15};

// Blocks of the kinds in the set `which`, in the order of the file, one of a kind. A damaged block is left out.
MetaResult ReadMetaBlocks(const ByteSource& source, unsigned which, std::vector<MetaBlock>& blocks);

// Which kinds WriteMetaBlocks can put into this file: a set of bits, 0 for none.
[[nodiscard]] unsigned WritableKinds(const ByteSource& source);

struct PictureSize {
    uint32_t width = 0, height = 0; // as stored, before any turning
    uint32_t channels = 0;          // of JPEG files only: 1 grey, 3 colours, 4 inks
};
// From the header alone. False for camera files, whose first picture is a small one.
[[nodiscard]] bool ReadPictureSize(const ByteSource& source, PictureSize& size);

// Copies the file. Kinds in the set `changed` are replaced by the given block, or removed when there is none.
MetaResult WriteMetaBlocks(
    const ByteSource& source, const ByteSink& sink, const std::vector<MetaBlock>& blocks, unsigned changed);

MetaResult CopyBytes(const ByteSource& source, const ByteSink& sink);

// A TIFF file that seems to begin with this directory: the way to the blocks of further pages.
[[nodiscard]] ByteSource StartingAtTiffDirectory(ByteSource file, uint64_t directory);

struct FileRange {
    uint64_t offset = 0, length = 0;
};
// Where the directories of a camera file name whole JPEG pictures.
[[nodiscard]] std::vector<FileRange> FindJpegsInTiff(const ByteSource& source);

// One entry to set in an EXIF block.
struct ExifEdit {
    uint16_t directory
        = 0; // 0 first, 0x8769 EXIF, 0x8825 GPS, 0xA005 interoperability; 1 the thumbnail, only to remove it
    uint16_t tag = 0;
    uint16_t type = 0; // of the TIFF format; 0 removes the entry
    uint32_t count = 0;
    std::vector<uint8_t> bytes; // in the byte order of this machine
};

// The entries of an EXIF block. `makerId`: where its maker note lies, bit 31 for a big-endian block; else 0.
[[nodiscard]] bool ReadExifEntries(std::span<const uint8_t> block, std::vector<ExifEdit>& entries, uint32_t& makerId);

// Changes entries in place and moves nothing else: maker notes with absolute offsets stay valid. An empty block is
// made anew. False when the block can't be read; it is then unchanged.
[[nodiscard]] bool EditExifBlock(std::vector<uint8_t>& block, const std::vector<ExifEdit>& edits);

// The small JPEG picture in an EXIF block; empty when it has none.
[[nodiscard]] std::span<const uint8_t> FindExifThumbnail(std::span<const uint8_t> block);
// Another one, upright, in its place. False when there was none.
[[nodiscard]] bool ReplaceExifThumbnail(std::vector<uint8_t>& block, std::span<const uint8_t> jpeg);

} // namespace orv
