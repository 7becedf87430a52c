// Leaf: the packed entries of a leaf block, in place.
//
// After the BlockHeader and a LeafHeader lie the entries, `entryBytes` each: from the lowest bit the row number, the
// number of leading bytes that the key shares with the one before, and the number of fill bytes at its end. What is
// left of the keys grows down from the end of the block, the first one last. A walk over a leaf therefore unpacks
// no key, and inserting moves two pieces of memory.
#pragma once

#include "Common/XBase/Private/Layout.h"

#include <array>
#include <cstdint>
#include <span>
#include <vector>

namespace xbase::Private {

using Key = std::span<const uint8_t>; // always the full length of the tag's keys

struct LeafHeader {
    uint16_t free;
    uint32_t rowMask;
    uint8_t sharedMask, fillMask;
    uint8_t rowBits, sharedBits, fillBits;
    uint8_t entryBytes;
} __attribute__((packed));
static_assert(sizeof(LeafHeader) == 12);

// What the keys of a tag have in common.
struct KeyFormat {
    int length = 0;
    uint8_t fill = 0; // blank for texts, 0 for numbers
};

int LengthWithoutFill(Key key, uint8_t fill);
int SharedLength(Key key, const uint8_t* other); // leading bytes that both have

class Leaf {
public:
    Leaf(const uint8_t* block, KeyFormat format)
        : m_block(const_cast<uint8_t*>(block)) // NOLINT: only Insert and Remove write, and callers know
        , m_format(format)
    {
    }

    // Makes the block an empty leaf whose entries have room for this row number.
    static void Clear(uint8_t* block, KeyFormat format, uint32_t largestRow);
    // The sizes in the headers fit together and no entry reaches out of the block.
    [[nodiscard]] bool IsSound() const;

    [[nodiscard]] int Count() const { return Load<uint16_t>(m_block + offsetof(BlockHeader, count)); }
    [[nodiscard]] uint32_t Row(int index) const;
    template<typename Visit>
    bool ForEachRow(int from, int end, Visit&& visit) const; // false: `visit` answered so and ended it early
    [[nodiscard]] const uint8_t* Block() const { return m_block; }
    // Puts the full key into `key`.
    void KeyAt(int index, uint8_t* key) const;
    template<typename Visit>
    void ForEach(Visit&& visit) const; // visit(Key, row), in order
    // The same without the fill bytes at the end: visit(key, length, row, shared), the last being the bytes that are as
    // in the key before. There is room for the fill bytes behind the key.
    template<typename Visit>
    void ForEachText(Visit&& visit) const;

    // Where (key, row) belongs, with what an insertion there needs to know.
    struct Place {
        int index = 0;        // the first entry that isn't before (key, row)
        int dataEnd = 0;      // the data of this entry ends here
        int sharedBefore = 0; // leading bytes in common with the entry before
        int sharedAfter = 0;  // and with the one at `index`
        bool exact = false;   // the entry has this key and row
    };
    [[nodiscard]] Place Find(Key key, uint32_t row) const;
    [[nodiscard]] Place PlaceAtEnd(int sharedWithLast) const;

    // False: no room, nothing was changed.
    bool Insert(const Place& place, Key key, uint32_t row);
    bool Remove(int index);

private:
    friend class LeafWriter;

    struct Entry {
        uint32_t row;
        int shared, fill;
    };

    uint8_t* m_block;
    KeyFormat m_format;

    [[nodiscard]] LeafHeader Header() const { return Load<LeafHeader>(m_block + sizeof(BlockHeader)); }
    [[nodiscard]] static Entry Unpack(const LeafHeader& header, const uint8_t* at)
    {
        // Eight bytes may reach behind the entry: the cache keeps that much room behind its last block.
        const auto bits = Load<uint64_t>(at);
        const auto counts = bits >> header.rowBits;
        return {static_cast<uint32_t>(bits) & header.rowMask, static_cast<int>(counts & header.sharedMask),
            static_cast<int>((counts >> header.sharedBits) & header.fillMask)};
    }
    static int CountAlike(const LeafHeader& header, const uint8_t* at, int most); // behind it, with the same counts
    static void Pack(const LeafHeader& header, uint8_t* at, const Entry& entry);
    void SetSizes(LeafHeader header, int count, int free);
};

constexpr int LeafEntriesAt = sizeof(BlockHeader) + sizeof(LeafHeader);

template<typename Visit>
bool Leaf::ForEachRow(int from, int end, Visit&& visit) const
{
    const LeafHeader header = Header();
    const uint8_t* at = m_block + LeafEntriesAt + from * header.entryBytes;
    for (int i = from; i < end; ++i, at += header.entryBytes)
        if (!visit(Unpack(header, at).row))
            return false;
    return true;
}

template<typename Visit>
void Leaf::ForEachText(Visit&& visit) const
{
    const LeafHeader header = Header();
    const int count = Count();
    const uint8_t* at = m_block + LeafEntriesAt;
    const uint8_t* data = m_block + BlockSize;
    uint8_t key[LongestKey];
    int known = 0; // bytes of the key before that stand in `key`; behind them it has fill bytes
    for (int i = 0; i < count; ++i, at += header.entryBytes) {
        const Entry entry = Unpack(header, at);
        const int length = m_format.length - entry.shared - entry.fill;
        data -= length;
        if (entry.shared > known)
            std::memset(key + known, m_format.fill, static_cast<size_t>(entry.shared - known));
        if (length > 0)
            std::memcpy(key + entry.shared, data, static_cast<size_t>(length));
        known = entry.shared + length;
        visit(key, known, entry.row, entry.shared);
    }
}

template<typename Visit>
void Leaf::ForEach(Visit&& visit) const
{
    ForEachText([&](uint8_t* key, int length, uint32_t row, int) {
        std::memset(key + length, m_format.fill, static_cast<size_t>(m_format.length - length));
        visit(Key(key, static_cast<size_t>(m_format.length)), row);
    });
}

// Fills a new leaf with entries that come in order.
class LeafWriter {
public:
    LeafWriter(uint8_t* block, KeyFormat format, uint32_t largestRow);

    // False: no room, or less than `reserve` bytes would be left.
    bool Add(Key key, uint32_t row, int reserve = 0);
    [[nodiscard]] int Count() const { return m_count; }
    [[nodiscard]] Key Last() const { return {m_last.data(), static_cast<size_t>(m_format.length)}; }
    [[nodiscard]] uint32_t LastRow() const { return m_lastRow; }

private:
    uint8_t* m_block;
    KeyFormat m_format;
    LeafHeader m_header;
    std::array<uint8_t, LongestKey> m_last;
    uint32_t m_lastRow = 0;
    int m_count = 0;
};

} // namespace xbase::Private
