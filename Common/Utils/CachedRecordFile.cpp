#include "Common/Utils/CachedRecordFile.h"

#include "Common/Platform/Files.h"
#include "Common/Utils/QtValues.h"

#include <algorithm>
#include <cstring>

namespace orv {

using namespace RecordFile;

namespace {

constexpr int64_t s_largestFile = INT32_MAX; // offsets have 32 bits

uint64_t Now()
{
    return static_cast<uint64_t>(ToFileTime(QDateTime::currentDateTimeUtc()));
}

} // namespace

CachedRecordFile::~CachedRecordFile()
{
    [[maybe_unused]] const RecordResult result = Close();
}

RecordResult CachedRecordFile::Open(const QString& path, Access access)
{
    if (const RecordResult closed = Close(); closed == RecordResult::Failed)
        return closed;
    m_isReadOnly = access == Access::ReadOnly;
    Result<std::unique_ptr<QFile>> file = OpenFile(path,
        m_isReadOnly ? QIODevice::ReadOnly : QIODevice::ReadWrite | QIODevice::ExistingOnly | QIODevice::Unbuffered);
    if (!file)
        return RecordResult::CantOpen;
    m_file = std::move(*file);
    const RecordResult result = ReadHeader();
    if (result != RecordResult::Done)
        m_file.reset();
    return result;
}

RecordResult CachedRecordFile::ReadHeader()
{
    if (!ReadAt(0, &m_header, sizeof m_header))
        return RecordResult::Failed;
    if (m_header.magic != m_magic)
        return RecordResult::WrongMagic;
    const int64_t size = m_file->size();
    if (m_header.userSize < 0 || m_header.userSize > size || m_header.recordCount < 0
        || m_header.recordCount > size / static_cast<int64_t>(sizeof(IndexEntry)))
        return RecordResult::Failed;
    m_userHeader.resize(m_header.userSize);
    if (!ReadAt(m_header.userOffset, m_userHeader.data(), m_userHeader.size()) || !LoadBlock(m_header.firstBlock))
        return RecordResult::Failed;
    return RecordResult::Done;
}

RecordResult CachedRecordFile::Flush()
{
    if (!m_file)
        return RecordResult::NoFile;
    if (m_isReadOnly)
        return RecordResult::Done;
    bool done = SaveBlock();
    for (const auto& [number, record] : m_cache)
        if (record.pins > 0)
            done &= WriteAt(record.offset, record.bytes.constData(), record.bytes.size());
    m_userHeader.resize(m_header.userSize, '\0');
    done &= WriteAt(m_header.userOffset, m_userHeader.constData(), m_userHeader.size())
        && WriteAt(0, &m_header, sizeof m_header);
    return done ? RecordResult::Done : RecordResult::Failed;
}

RecordResult CachedRecordFile::Close()
{
    const RecordResult flushed = Flush();
    m_file.reset();
    m_header = {};
    m_blockOffset = 0;
    m_cache.clear();
    m_released.clear();
    m_cachedBytes = 0;
    return flushed == RecordResult::NoFile ? RecordResult::Done : flushed;
}

bool CachedRecordFile::ReadAt(int64_t offset, void* data, int64_t size)
{
    return offset >= 0 && m_file->seek(offset) && m_file->read(static_cast<char*>(data), size) == size;
}

bool CachedRecordFile::WriteAt(int64_t offset, const void* data, int64_t size)
{
    return m_file->seek(offset) && m_file->write(static_cast<const char*>(data), size) == size;
}

// Index

bool CachedRecordFile::LoadBlock(int32_t offset)
{
    if (offset != 0 && offset == m_blockOffset)
        return true;
    if (!SaveBlock())
        return false;
    m_blockOffset = 0;
    if (offset <= 0 || !ReadAt(offset, &m_block, sizeof m_block) || m_block.first < 0 || m_block.capacity <= 0
        || m_block.capacity > m_file->size() / static_cast<int64_t>(sizeof(IndexEntry)))
        return false;
    m_entries.resize(static_cast<size_t>(m_block.capacity));
    if (!ReadAt(offset + static_cast<int64_t>(sizeof m_block), m_entries.data(),
            m_block.capacity * static_cast<int64_t>(sizeof(IndexEntry))))
        return false;
    m_blockOffset = offset;
    return true;
}

bool CachedRecordFile::SaveBlock()
{
    if (m_blockOffset == 0 || !m_blockChanged)
        return true;
    m_blockChanged = !WriteAt(m_blockOffset, &m_block, sizeof m_block)
        || !WriteAt(m_blockOffset + static_cast<int64_t>(sizeof m_block), m_entries.data(),
            m_block.capacity * static_cast<int64_t>(sizeof(IndexEntry)));
    return !m_blockChanged;
}

IndexEntry* CachedRecordFile::FindEntry(int number)
{
    const bool isFound = number >= 0 && number < m_header.recordCount && LoadBlockFor(number)
        && number - m_block.first < m_block.capacity;
    return isFound ? &m_entries[static_cast<size_t>(number - m_block.first)] : nullptr;
}

bool CachedRecordFile::LoadBlockFor(int number)
{
    if ((m_blockOffset == 0 || number < m_block.first) && !LoadBlock(m_header.firstBlock))
        return false;
    while (number - m_block.first >= m_block.capacity && m_block.next != 0) {
        const int32_t before = m_block.first;
        if (!LoadBlock(m_block.next) || m_block.first <= before) // a damaged chain may lead back
            return false;
    }
    return number >= m_block.first;
}

bool CachedRecordFile::AppendBlock()
{
    constexpr int32_t size = sizeof(IndexBlock) + EntriesPerBlock * sizeof(IndexEntry);
    if (m_header.end > s_largestFile - size)
        return false;
    const int32_t offset = std::exchange(m_header.end, m_header.end + size);
    m_block.next = offset;
    m_blockChanged = true;
    if (!SaveBlock())
        return false;
    m_block = {EntriesPerBlock, m_header.recordCount, m_header.recordCount - 1, 0};
    m_entries.assign(EntriesPerBlock, {});
    m_blockOffset = offset;
    m_blockChanged = true;
    return true;
}

// Records

RecordResult CachedRecordFile::ReadRecord(int number, RecordView& record)
{
    if (!m_file)
        return RecordResult::NoFile;
    auto found = m_cache.find(number);
    if (found == m_cache.end()) {
        const IndexEntry* entry = FindEntry(number);
        if (!entry || entry->length <= 0)
            return RecordResult::NoRecord;
        if (entry->length > m_file->size())
            return RecordResult::Failed;
        Evict();
        Cached loaded{QByteArray(entry->length + static_cast<int>(sizeof(RecordHeader)), '\0'), entry->offset, 0};
        if (!ReadAt(loaded.offset, loaded.bytes.data(), loaded.bytes.size()))
            return RecordResult::Failed;
        const uint64_t now = Now();
        if (!m_isReadOnly)
            memcpy(loaded.bytes.data() + offsetof(RecordHeader, time), &now, sizeof now);
        m_cachedBytes += entry->length;
        found = m_cache.emplace(number, std::move(loaded)).first;
    }
    Cached& cached = found->second;
    ++cached.pins;
    memcpy(&record.tag, cached.bytes.constData(), sizeof record.tag);
    record.payload
        = std::span(cached.bytes.data(), static_cast<size_t>(cached.bytes.size())).subspan(sizeof(RecordHeader));
    return RecordResult::Done;
}

RecordResult CachedRecordFile::ReleaseRecord(int number, WriteBack writeBack)
{
    const auto found = m_cache.find(number);
    if (found == m_cache.end() || found->second.pins == 0)
        return RecordResult::NoRecord;
    Cached& cached = found->second;
    const bool writes = writeBack == WriteBack::Yes && !m_isReadOnly;
    const bool written = !writes || WriteAt(cached.offset, cached.bytes.constData(), cached.bytes.size());
    if (--cached.pins == 0)
        m_released.push_back(number);
    Evict();
    return written ? RecordResult::Done : RecordResult::Failed;
}

void CachedRecordFile::Evict()
{
    while (m_cachedBytes > m_budget && !m_released.empty()) {
        const auto found = m_cache.find(m_released.front());
        m_released.pop_front();
        if (found == m_cache.end() || found->second.pins > 0)
            continue;
        m_cachedBytes -= found->second.bytes.size() - static_cast<qsizetype>(sizeof(RecordHeader));
        m_cache.erase(found);
    }
}

int CachedRecordFile::AddRecord(std::span<const char> payload, uint32_t tag)
{
    if (!m_file)
        return static_cast<int>(RecordResult::NoFile);
    if (m_isReadOnly)
        return static_cast<int>(RecordResult::ReadOnly);
    const auto length = static_cast<qsizetype>(payload.size());
    std::optional<int> number = TakeFreeSlot(length);
    if (!number)
        number = AppendSlot(length);
    const IndexEntry* entry = number ? FindEntry(*number) : nullptr;
    const RecordHeader header{tag, Now(), {}};
    if (!entry || !WriteAt(entry->offset, &header, sizeof header)
        || !WriteAt(entry->offset + static_cast<int64_t>(sizeof header), payload.data(), length))
        return static_cast<int>(RecordResult::Failed);
    return *number;
}

std::optional<int> CachedRecordFile::TakeFreeSlot(qsizetype length)
{
    int steps = 0;
    for (int number = m_header.firstFree; number != None && steps++ < m_header.recordCount;) {
        IndexEntry* entry = FindEntry(number);
        if (!entry)
            return {};
        if (entry->allocated - static_cast<qsizetype>(sizeof(RecordHeader)) < length) {
            number = entry->nextFree;
            continue;
        }
        entry->length = static_cast<int32_t>(length);
        const int next = std::exchange(entry->nextFree, None), previous = std::exchange(entry->previousFree, None);
        m_blockChanged = true;
        if (m_header.firstFree == number)
            m_header.firstFree = next;
        if (m_header.lastFree == number)
            m_header.lastFree = previous;
        for (const auto& [neighbour, link, value] :
            {std::tuple(previous, &IndexEntry::nextFree, next), std::tuple(next, &IndexEntry::previousFree, previous)})
            if (IndexEntry* other = FindEntry(neighbour)) {
                other->*link = value;
                m_blockChanged = true;
            }
        return number;
    }
    return {};
}

std::optional<int> CachedRecordFile::AppendSlot(qsizetype length)
{
    if (!LoadBlockFor(m_header.recordCount))
        return {};
    if (m_header.recordCount - m_block.first >= m_block.capacity && !AppendBlock())
        return {};
    const auto size = length + static_cast<qsizetype>(sizeof(RecordHeader));
    if (m_header.end + size > s_largestFile)
        return {};
    const int number = m_header.recordCount++;
    m_block.last = number;
    m_entries[static_cast<size_t>(number - m_block.first)]
        = {m_header.end, static_cast<int32_t>(size), static_cast<int32_t>(length), None, None};
    m_blockChanged = true;
    m_header.end += static_cast<int32_t>(size);
    return number;
}

RecordResult CachedRecordFile::DeleteRecord(int number)
{
    if (!m_file)
        return RecordResult::NoFile;
    if (m_isReadOnly)
        return RecordResult::ReadOnly;
    IndexEntry* entry = FindEntry(number);
    if (!entry || entry->length == 0)
        return RecordResult::NoRecord;
    entry->length = 0;
    m_blockChanged = true;
    if (number == m_header.recordCount - 1) { // the next one gets its number, not its room
        --m_header.recordCount;
        --m_block.last;
    } else {
        entry->nextFree = std::exchange(m_header.firstFree, number);
        entry->previousFree = None;
        if (IndexEntry* next = FindEntry(entry->nextFree)) {
            next->previousFree = number;
            m_blockChanged = true;
        }
    }
    if (const auto found = m_cache.find(number); found != m_cache.end()) {
        m_cachedBytes -= found->second.bytes.size() - static_cast<qsizetype>(sizeof(RecordHeader));
        m_cache.erase(found);
    }
    return RecordResult::Done;
}

} // namespace orv
