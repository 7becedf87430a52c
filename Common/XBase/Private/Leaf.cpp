#include "Common/XBase/Private/Leaf.h"

#include <algorithm>
#include <bit>

namespace xbase::Private {

int LengthWithoutFill(Key key, uint8_t fill)
{
    const uint64_t eight = fill * uint64_t{0x0101'0101'0101'0101};
    auto length = static_cast<int>(key.size());
    for (; length >= 8; length -= 8) {
        if (const uint64_t other = Load<uint64_t>(key.data() + length - 8) ^ eight)
            return length - std::countl_zero(other) / 8;
    }
    while (length > 0 && key[length - 1] == fill)
        --length;
    return length;
}

int SharedLength(Key key, const uint8_t* other)
{
    const auto length = static_cast<int>(key.size());
    int same = 0;
    for (; same + 8 <= length; same += 8) {
        if (const uint64_t different = Load<uint64_t>(key.data() + same) ^ Load<uint64_t>(other + same))
            return same + std::countr_zero(different) / 8;
    }
    while (same < length && key[same] == other[same])
        ++same;
    return same;
}

void Leaf::Clear(uint8_t* block, KeyFormat format, uint32_t largestRow)
{
    const int countBits = std::bit_width(static_cast<unsigned>(format.length));
    const int wantedRowBits = std::max<int>(std::bit_width(largestRow), 8);
    const int entryBytes = (wantedRowBits + 2 * countBits + 7) / 8;
    const int rowBits = std::min(32, entryBytes * 8 - 2 * countBits);

    LeafHeader header{};
    header.free = BlockSize - LeafEntriesAt;
    header.rowMask = static_cast<uint32_t>((uint64_t{1} << rowBits) - 1);
    header.sharedMask = header.fillMask = static_cast<uint8_t>((1 << countBits) - 1);
    header.rowBits = static_cast<uint8_t>(rowBits);
    header.sharedBits = header.fillBits = static_cast<uint8_t>(countBits);
    header.entryBytes = static_cast<uint8_t>(entryBytes);

    std::memset(block + sizeof(BlockHeader), 0, BlockSize - sizeof(BlockHeader));
    Store(block + offsetof(BlockHeader, count), uint16_t{0});
    Store(block + sizeof(BlockHeader), header);
}

void Leaf::Pack(const LeafHeader& header, uint8_t* at, const Entry& entry)
{
    const uint64_t bits = entry.row | static_cast<uint64_t>(entry.shared) << header.rowBits
        | static_cast<uint64_t>(entry.fill) << (header.rowBits + header.sharedBits);
    for (int i = 0; i < header.entryBytes; ++i)
        at[i] = static_cast<uint8_t>(bits >> 8 * i);
}

void Leaf::SetSizes(LeafHeader header, int count, int free)
{
    header.free = static_cast<uint16_t>(free);
    Store(m_block + sizeof(BlockHeader), header);
    Store(m_block + offsetof(BlockHeader, count), static_cast<uint16_t>(count));
}

bool Leaf::IsSound() const
{
    const LeafHeader header = Header();
    const int count = Count();
    if (header.entryBytes < 1 || header.entryBytes > 8 || header.rowBits > 32
        || header.rowBits + header.sharedBits + header.fillBits > header.entryBytes * 8
        || LeafEntriesAt + count * header.entryBytes > static_cast<int>(BlockSize))
        return false;

    int data = 0;
    int lengthBefore = 0; // bytes of the key before that can be shared
    for (int i = 0; i < count; ++i) {
        const Entry entry = Unpack(header, m_block + LeafEntriesAt + i * header.entryBytes);
        if (entry.shared > lengthBefore || entry.shared + entry.fill > m_format.length)
            return false;
        data += m_format.length - entry.shared - entry.fill;
        lengthBefore = m_format.length;
    }
    return LeafEntriesAt + count * header.entryBytes + data + header.free == static_cast<int>(BlockSize);
}

uint32_t Leaf::Row(int index) const
{
    const LeafHeader header = Header();
    return Unpack(header, m_block + LeafEntriesAt + index * header.entryBytes).row;
}

void Leaf::KeyAt(int index, uint8_t* key) const
{
    const LeafHeader header = Header();
    const uint8_t* at = m_block + LeafEntriesAt;
    const uint8_t* data = m_block + BlockSize;
    for (int i = 0; i <= index; ++i, at += header.entryBytes) {
        const Entry entry = Unpack(header, at);
        const int length = m_format.length - entry.shared - entry.fill;
        data -= length;
        std::memcpy(key + entry.shared, data, static_cast<size_t>(length));
        std::memset(key + entry.shared + length, m_format.fill, static_cast<size_t>(entry.fill));
    }
}

int Leaf::CountAlike(const LeafHeader& header, const uint8_t* at, int most)
{
    const uint64_t counts = ((uint64_t{1} << std::min(header.sharedBits + header.fillBits, 31)) - 1) << header.rowBits;
    const auto first = Load<uint64_t>(at);
    const size_t step = header.entryBytes;
    const auto differs = [&](int behind) { return Load<uint64_t>(at + behind * step) ^ first; };
    int alike = 0;
    while (alike + 4 <= most
        && !((differs(alike + 1) | differs(alike + 2) | differs(alike + 3) | differs(alike + 4)) & counts))
        alike += 4;
    while (alike < most && !(differs(alike + 1) & counts))
        ++alike;
    return alike;
}

Leaf::Place Leaf::PlaceAtEnd(int sharedWithLast) const
{
    const LeafHeader header = Header();
    return {.index = Count(),
        .dataEnd = LeafEntriesAt + Count() * header.entryBytes + header.free,
        .sharedBefore = sharedWithLast};
}

Leaf::Place Leaf::Find(Key key, uint32_t row) const
{
    const LeafHeader header = Header();
    const int count = Count();
    const int keyEnd = LengthWithoutFill(key, m_format.fill);
    const uint8_t* at = m_block + LeafEntriesAt;

    Place place{.dataEnd = BlockSize};
    int fillBefore = -1;
    bool isEqual = false; // the entry before has this key
    for (; place.index < count; ++place.index, at += header.entryBytes) {
        const Entry entry = Unpack(header, at);
        const int end = m_format.length - entry.fill;
        const int length = end - entry.shared;

        // Many rows have the same key as the one before.
        if (length == 0 && entry.fill == fillBefore) {
            if (!isEqual || entry.row < row) {
                const int more = CountAlike(header, at, count - place.index - 1);
                const uint8_t* last = at + more * header.entryBytes;
                if (!isEqual || Unpack(header, last).row < row) {
                    place.index += more;
                    at = last;
                } else { // it lies among them
                    for (; Unpack(header, at + header.entryBytes).row < row; at += header.entryBytes)
                        ++place.index;
                }
                continue;
            }
            place.sharedAfter = m_format.length;
            place.exact = entry.row == row;
            return place;
        }
        fillBefore = entry.fill;
        isEqual = false;

        // An entry that shares more with its forerunner than the key does lies before the key as well.
        if (entry.shared <= place.sharedBefore) {
            const uint8_t* data = m_block + place.dataEnd - length;
            int same = entry.shared;
            while (same < end && data[same - entry.shared] == key[same])
                ++same;
            int order = 0; // of the entry's key compared with `key`
            if (same < end) {
                order = data[same - entry.shared] < key[same] ? -1 : 1;
            } else {
                while (same < keyEnd && key[same] == m_format.fill)
                    ++same;
                if (same < keyEnd)
                    order = m_format.fill < key[same] ? -1 : 1;
                else
                    same = m_format.length;
            }
            if (order > 0 || (order == 0 && entry.row >= row)) {
                place.sharedAfter = same;
                place.exact = order == 0 && entry.row == row;
                return place;
            }
            place.sharedBefore = same;
            isEqual = order == 0;
        }
        place.dataEnd -= length;
    }
    return place;
}

bool Leaf::Insert(const Place& place, Key key, uint32_t row)
{
    const LeafHeader header = Header();
    if (row > header.rowMask)
        return false;

    const int count = Count();
    const int keyEnd = LengthWithoutFill(key, m_format.fill);
    const int shared = std::min(place.sharedBefore, keyEnd);
    const int length = keyEnd - shared;
    uint8_t* const at = m_block + LeafEntriesAt + place.index * header.entryBytes;

    // The next key shares more with the new one than with the one before it.
    Entry next{};
    int dropped = 0;
    int nextLength = 0;
    if (place.index < count) {
        next = Unpack(header, at);
        nextLength = m_format.length - next.shared - next.fill;
        dropped = std::clamp(place.sharedAfter - next.shared, 0, nextLength);
    }
    const int grown = header.entryBytes + length - dropped;
    if (grown > header.free)
        return false;

    const int dataStart = LeafEntriesAt + count * header.entryBytes + header.free;
    const int nextStart = place.dataEnd - nextLength;
    if (place.index < count) {
        if (length > 0 || dropped > 0) {
            std::memmove(m_block + dataStart + dropped - length, m_block + dataStart,
                static_cast<size_t>(nextStart - dataStart));
            std::memmove(m_block + nextStart + dropped - length, m_block + nextStart + dropped,
                static_cast<size_t>(nextLength - dropped));
        }
        std::memmove(at + header.entryBytes, at, static_cast<size_t>((count - place.index) * header.entryBytes));
    }
    std::copy_n(key.data() + shared, length, m_block + place.dataEnd - length);
    Pack(header, at, {row, shared, m_format.length - keyEnd});
    if (dropped > 0)
        Pack(header, at + header.entryBytes, {next.row, next.shared + dropped, next.fill});
    SetSizes(header, count + 1, header.free - grown);
    return true;
}

bool Leaf::Remove(int index)
{
    const LeafHeader header = Header();
    const int count = Count();
    uint8_t* const at = m_block + LeafEntriesAt + index * header.entryBytes;
    int dataEnd = BlockSize;
    for (int i = 0; i < index; ++i) {
        const Entry before = Unpack(header, m_block + LeafEntriesAt + i * header.entryBytes);
        dataEnd -= m_format.length - before.shared - before.fill;
    }
    const Entry entry = Unpack(header, at);
    const int length = m_format.length - entry.shared - entry.fill;
    const int dataStart = LeafEntriesAt + count * header.entryBytes + header.free;

    // What the next key shared with this one and doesn't share with the one before, it has to hold itself.
    Entry next{};
    int nextLength = 0;
    int gained = 0;
    uint8_t taken[LongestKey];
    if (index + 1 < count) {
        next = Unpack(header, at + header.entryBytes);
        nextLength = m_format.length - next.shared - next.fill;
        gained = std::max(0, next.shared - entry.shared);
        const int fromData = std::min(gained, length);
        std::memcpy(taken, m_block + dataEnd - length, static_cast<size_t>(fromData));
        std::memset(taken + fromData, m_format.fill, static_cast<size_t>(gained - fromData));
    }
    const int shrunk = header.entryBytes + length - gained;
    if (header.free + shrunk < 0)
        return false;

    // Entries first: when the data grows, it may need their room.
    std::memmove(at, at + header.entryBytes, static_cast<size_t>((count - index - 1) * header.entryBytes));
    if (gained > 0)
        Pack(header, at, {next.row, next.shared - gained, next.fill});

    const int nextStart = dataEnd - length - nextLength;
    const int shift = length - gained;
    const auto moveRest = [&] {
        std::memmove(m_block + dataStart + shift, m_block + dataStart, static_cast<size_t>(nextStart - dataStart));
    };
    const auto moveNext = [&] {
        std::memmove(m_block + dataEnd - nextLength, m_block + nextStart, static_cast<size_t>(nextLength));
        std::memcpy(m_block + dataEnd - nextLength - gained, taken, static_cast<size_t>(gained));
    };
    if (shift < 0) { // away from what follows, before that is overwritten
        moveRest();
        moveNext();
    } else {
        moveNext();
        moveRest();
    }
    const int newCount = count - 1;
    const int newFree = header.free + shrunk;
    // The bytes that became free are cleared: equal contents are equal blocks.
    std::memset(m_block + LeafEntriesAt + newCount * header.entryBytes, 0, static_cast<size_t>(newFree));
    SetSizes(header, newCount, newFree);
    return true;
}

LeafWriter::LeafWriter(uint8_t* block, KeyFormat format, uint32_t largestRow)
    : m_block(block)
    , m_format(format)
{
    Leaf::Clear(block, format, largestRow);
    m_header = Leaf(block, format).Header();
}

bool LeafWriter::Add(Key key, uint32_t row, int reserve)
{
    Leaf leaf(m_block, m_format);
    const int keyEnd = LengthWithoutFill(key, m_format.fill);
    const int shared = m_count > 0 ? std::min(SharedLength(key, m_last.data()), keyEnd) : 0;
    const int length = keyEnd - shared;
    const int entriesEnd = LeafEntriesAt + m_count * m_header.entryBytes;
    const int free = m_header.free - m_header.entryBytes - length;
    if (free < (m_count > 0 ? reserve : 0) || row > m_header.rowMask)
        return false;
    Leaf::Pack(m_header, m_block + entriesEnd, {row, shared, m_format.length - keyEnd});
    std::copy_n(key.data() + shared, length, m_block + entriesEnd + m_header.free - length);
    m_header.free = static_cast<uint16_t>(free);
    leaf.SetSizes(m_header, m_count + 1, free);
    std::copy(key.begin() + shared, key.end(), m_last.begin() + shared);
    m_lastRow = row;
    ++m_count;
    return true;
}

} // namespace xbase::Private
