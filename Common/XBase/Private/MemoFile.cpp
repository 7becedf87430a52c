#include "Common/XBase/Private/MemoFile.h"

#include "Common/XBase/Status.h"

#include <algorithm>

namespace xbase::Private {

MemoFile::MemoFile(Storage& storage)
    : m_storage(storage)
{
}

void MemoFile::WriteEmpty(File& file, uint16_t blockSize, uint16_t generation)
{
    std::array<char, MemoHeaderSpace> start{};
    MemoHeader header;
    header.nextFree = std::max<uint32_t>(MemoHeaderSpace / blockSize, 1);
    header.blockSize = blockSize;
    header.generation = generation;
    Store(start.data(), header);
    file.Write(0, start.data(), start.size());
}

void MemoFile::Open()
{
    MemoHeader header;
    m_storage.At(Storage::Memo).Read(0, &header, sizeof header);
    // New memos would take the blocks that old rows still name, and those rows would show them as their own.
    if (header.nextFree == 0 && m_storage.header.rowCount > 0 && m_storage.IsWritable())
        throw Failure(MemoDamaged, "The memo file has lost its header");
    m_blockSize = header.blockSize;
    if (m_blockSize == 0) // some writers leave the usual size out
        m_blockSize = 512;
}

void MemoFile::LookAtHeader()
{
    if (m_generation != m_storage.header.memoGeneration) {
        m_rooms.clear();
        m_generation = m_storage.header.memoGeneration;
    }
    if (m_epoch == m_storage.Epoch())
        return;
    MemoHeader header;
    m_storage.Read(Storage::Memo, 0, &header, sizeof header);
    m_nextFree = std::max<uint32_t>(header.nextFree, std::max<uint32_t>(MemoHeaderSpace / m_blockSize, 1));
    m_epoch = m_storage.Epoch();
}

uint32_t MemoFile::BlocksFor(size_t length) const
{
    return static_cast<uint32_t>((length + sizeof(MemoStart) + m_blockSize - 1) / m_blockSize);
}

int MemoFile::Read(uint32_t block, std::string& contents) const
{
    contents.clear();
    if (block == 0)
        return Done;

    // Most memos are short: one look brings the start and the contents.
    std::array<char, 512> first; // NOLINT: filled by Read
    const uint64_t offset = uint64_t{block} * m_blockSize;
    const size_t got = m_storage.Read(Storage::Memo, offset, first.data(), first.size());
    const auto start = Load<MemoStart>(first.data());
    if (got < sizeof start || start.kind > MemoStart::Text)
        return MemoDamaged;
    const size_t length = start.length;
    const size_t atHand = std::min(length, got - sizeof start);
    if (length > atHand && offset + sizeof start + length > m_storage.At(Storage::Memo).Size())
        return MemoDamaged;
    contents.resize(length);
    std::copy_n(first.data() + sizeof start, atHand, contents.data());
    if (length > atHand)
        m_storage.Read(Storage::Memo, offset + sizeof start + atHand, contents.data() + atHand, length - atHand);
    return Done;
}

uint32_t MemoFile::BlocksOf(uint32_t block) const
{
    if (block == 0)
        return 0;
    MemoStart start;
    const uint64_t offset = uint64_t{block} * m_blockSize;
    const size_t got = m_storage.Read(Storage::Memo, offset, &start, sizeof start);
    if (got < sizeof start || start.kind > MemoStart::Text
        || offset + sizeof start + start.length > m_storage.At(Storage::Memo).Size())
        return 0;
    return BlocksFor(start.length);
}

uint32_t MemoFile::Write(std::string_view contents, bool isText)
{
    if (contents.empty())
        return 0;

    LookAtHeader();
    const uint32_t blocks = BlocksFor(contents.size());
    uint32_t first = m_nextFree;
    if (const auto room = m_rooms.lower_bound(blocks); room != m_rooms.end()) {
        first = room->second;
        const uint32_t left = room->first - blocks;
        m_rooms.erase(room);
        if (left > 0)
            m_rooms.emplace(left, first + blocks);
    } else {
        if (m_nextFree + uint64_t{blocks} > UINT32_MAX)
            throw Failure(FileFailed, "The memo file has no numbers left; compact the table's memos");
        m_nextFree += blocks;
        m_headerChanged = true;
    }

    std::vector<char> bytes(sizeof(MemoStart) + contents.size());
    Store(bytes.data(), MemoStart{isText ? MemoStart::Text : MemoStart::Bytes, static_cast<uint32_t>(contents.size())});
    std::ranges::copy(contents, bytes.data() + sizeof(MemoStart));
    m_storage.WriteNew(Storage::Memo, uint64_t{first} * m_blockSize, bytes.data(), bytes.size());
    return first;
}

void MemoFile::Replaced(uint32_t block)
{
    if (block != 0)
        m_replaced.push_back(block);
}

void MemoFile::WriteHeader()
{
    if (!m_headerChanged)
        return;
    MemoHeader header;
    header.nextFree = m_nextFree;
    header.blockSize = static_cast<uint16_t>(m_blockSize);
    header.generation = m_storage.header.memoGeneration;
    m_storage.Overwrite(Storage::Memo, 0, &header, sizeof header);
    m_headerChanged = false;
}

void MemoFile::Completed()
{
    for (const uint32_t block : m_replaced)
        if (const uint32_t blocks = BlocksOf(block); blocks > 0)
            m_rooms.emplace(blocks, block);
    m_replaced.clear();
}

void MemoFile::Cancelled()
{
    // The change may still come to life, when somebody finishes it: its rooms are lost, not given away twice.
    m_rooms.clear();
    m_replaced.clear();
    m_headerChanged = false;
    m_epoch = 0;
}

void MemoFile::SetNextFree(uint32_t block)
{
    const uint64_t size = m_storage.At(Storage::Memo).Size();
    const auto end = static_cast<uint32_t>((size + m_blockSize - 1) / m_blockSize);
    // Never lower: others may keep rooms between.
    m_nextFree = std::max({block, end, std::max<uint32_t>(MemoHeaderSpace / m_blockSize, 1)});
    m_epoch = m_storage.Epoch();
    m_headerChanged = true;
}

void MemoFile::Restart(uint16_t generation)
{
    m_rooms.clear();
    m_replaced.clear();
    m_generation = generation;
    m_nextFree = std::max<uint32_t>(MemoHeaderSpace / m_blockSize, 1);
    m_epoch = m_storage.Epoch();
    m_headerChanged = true;
}

} // namespace xbase::Private
