// The bytes of a table's three files. Writer, reader and checks share these records and numbers.
//
//   NAME.dbf   DataHeader, one ColumnHeader for each field, 0x0D, 263 zeros; then the rows; then 0x1A.
//              A row is a blank or '*' (deleted) and its fields, without gaps.
//   NAME.cdx   blocks of 512 bytes; a pointer is the offset of a block. At 0 the TagHeader of the directory, a tree
//              whose keys are the names of the tags and whose row numbers are the offsets of their TagHeaders;
//              at 1024 the redo area (Storage.h); then tag headers and blocks in any order.
//   NAME.fpt   MemoHeader; then memos, each from the start of a block.
//
// Numbers are little-endian; those of the type BigEndian are not.
#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>

namespace xbase::Private {

static_assert(std::endian::native == std::endian::little, "the records below are read as they lie in the files");

template<typename T>
T Load(const void* from)
{
    T value;
    std::memcpy(&value, from, sizeof value);
    return value;
}

template<typename T>
void Store(void* to, T value)
{
    std::memcpy(to, &value, sizeof value);
}

inline uint16_t Swapped(uint16_t value)
{
    return __builtin_bswap16(value);
}
inline uint32_t Swapped(uint32_t value)
{
    return __builtin_bswap32(value);
}
inline uint64_t Swapped(uint64_t value)
{
    return __builtin_bswap64(value);
}

template<typename T>
class BigEndian {
public:
    BigEndian() = default;
    BigEndian(T value) // NOLINT: stands in for the number
        : m_bytes(Swapped(value))
    {
    }
    operator T() const { return Swapped(m_bytes); } // NOLINT

private:
    T m_bytes = 0;
};

// --- .dbf

struct DataHeader {
    static constexpr uint8_t CurrentVersion = 0x30;
    static constexpr uint16_t OwnMark = 0x4D58;
    static constexpr uint8_t HasIndex = 1, HasMemo = 2;

    uint8_t version = CurrentVersion;
    uint8_t year = 0, month = 0, day = 0; // of the last change, the year modulo 100
    uint32_t rowCount = 0;
    uint16_t headerLength = 0;
    uint16_t rowLength = 0;
    uint16_t memoGeneration = 0; // the same as in the memo file that belongs to this one
    uint16_t unused = 0;
    double nextId = 1;
    uint32_t counter = 2; // see Storage.h
    uint8_t flags = 0;
    uint8_t codePage = 0;
    uint16_t mark = OwnMark; // without it bytes 12 to 27 mean nothing
};
static_assert(sizeof(DataHeader) == 32 && offsetof(DataHeader, counter) == 24);

struct ColumnHeader {
    static constexpr uint8_t Binary = 4, AutoIncrement = 8, AutoTimestamp = 16;

    char name[11] = {};
    char type = 'C';
    uint32_t offset = 0; // in the row; the first field stands at 1
    uint8_t length = 0;
    uint8_t decimals = 0; // of a C field: the high byte of its length
    uint8_t flags = 0;
    uint8_t unused[13] = {};
};
static_assert(sizeof(ColumnHeader) == 32);

constexpr uint8_t EndOfColumns = 0x0D;
constexpr size_t BytesAfterColumns = 1 + 263;
constexpr char EndOfRows = 0x1A;
constexpr char LiveRow = ' ', DeletedRow = '*';

// --- .cdx

constexpr uint32_t BlockSize = 512;
constexpr uint32_t NoBlock = 0xFFFFFFFF;
constexpr uint32_t RedoOffset = 1024;
constexpr uint32_t RedoSize = 65536;
constexpr uint32_t FirstTagHeader = RedoOffset + RedoSize;
constexpr int LongestKey = 240;

struct TagHeader {
    static constexpr uint8_t Unique = 1, HasFilter = 8, Compact = 0x20, Compound = 0x40, Directory = 0x80;

    uint32_t root = NoBlock;
    uint32_t firstFree = 0; // of the blocks kept for this tree; each begins with the next one, the last with 0
    uint32_t zero = 0;
    uint16_t keyLength = 0;
    uint8_t options = Compact | Compound;
    uint8_t signature = 1;
    // The next three only in the directory's header
    uint64_t bootId = 0; // of the machine's run in which the table was changed; 0: closed in good order
    uint32_t redoLength = 0;
    uint32_t stamp = 0; // the counter of the .dbf that this index belongs to
    uint8_t unused[470] = {};
    uint16_t descending = 0;
    uint16_t filterPosition = 0;
    uint16_t filterLength = 1; // lengths with the zero at the end
    uint16_t keyPosition = 0;
    uint16_t keyTextLength = 1;
    char text[512] = {}; // key, zero, filter, zero
};
static_assert(sizeof(TagHeader) == 1024 && offsetof(TagHeader, descending) == 502 && offsetof(TagHeader, stamp) == 28);

struct BlockHeader {
    static constexpr uint16_t Root = 1, Leaf = 2;

    uint16_t attributes = 0;
    uint16_t count = 0;
    uint32_t left = NoBlock;
    uint32_t right = NoBlock;
};
static_assert(sizeof(BlockHeader) == 12);

// --- .fpt

struct MemoHeader {
    BigEndian<uint32_t> nextFree;
    uint16_t unused = 0;
    BigEndian<uint16_t> blockSize;
    BigEndian<uint16_t> generation;
    uint16_t unusedToo = 0;
};
static_assert(sizeof(MemoHeader) == 12 && offsetof(MemoHeader, generation) == 8);
constexpr size_t MemoHeaderSpace = 512;

struct MemoStart {
    static constexpr uint32_t Bytes = 0, Text = 1;

    BigEndian<uint32_t> kind;
    BigEndian<uint32_t> length;
};
static_assert(sizeof(MemoStart) == 8);

} // namespace xbase::Private
