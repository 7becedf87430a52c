// The format of record files, which CachedRecordFile and MappedRecordFile share. All numbers are little-endian.
//
//     FileHeader, the user's header, IndexBlock with its entries, records and further blocks as they came
//
// A record's number is its place in the chain of index blocks. Deleted ones are linked and used again.
#pragma once

#include <cstdint>

namespace orv::RecordFile {

constexpr uint64_t DefaultMagic = 0x6B19F04E52C3A78D;
constexpr int32_t EntriesPerBlock = 200;
constexpr int32_t None = -1;

#pragma pack(push, 4)
struct FileHeader {
    uint64_t magic = DefaultMagic;
    int32_t recordCount = 0;
    int32_t firstBlock = 0;   // offset
    int32_t firstFree = None; // record number
    int32_t lastFree = None;
    int32_t end = 0; // where the next block or record goes
    int32_t userSize = 0;
    int32_t userOffset = 260;
    char reserved[224] = {};
};

struct IndexBlock {
    int32_t capacity = EntriesPerBlock;
    int32_t first = 0;   // record number
    int32_t last = None; // None while it is empty
    int32_t next = 0;    // offset, 0 at the end of the chain
};

struct IndexEntry {
    int32_t offset = 0;
    int32_t allocated = 0; // with the record's header
    int32_t length = 0;    // of the payload; 0: free
    int32_t nextFree = None, previousFree = None;
};

struct RecordHeader { // before each payload
    uint32_t tag = 0;
    uint64_t time = 0; // FileTime
    char reserved[20] = {};
};
#pragma pack(pop)

static_assert(sizeof(FileHeader) == 260 && sizeof(IndexBlock) == 16 && sizeof(IndexEntry) == 20);
static_assert(sizeof(RecordHeader) == 32);

} // namespace orv::RecordFile
