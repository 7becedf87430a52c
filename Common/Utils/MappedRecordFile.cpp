#include "Common/Utils/MappedRecordFile.h"

#include "Common/Platform/CFileReplacement.h"

namespace orv {

using namespace RecordFile;

RecordResult MappedRecordFile::Create(const QString& path, int userHeaderSize, uint64_t magic)
{
    FileHeader header;
    header.magic = magic;
    header.userSize = userHeaderSize;
    header.firstBlock = header.userOffset + userHeaderSize;
    header.end = header.firstBlock + static_cast<int>(sizeof(IndexBlock) + EntriesPerBlock * sizeof(IndexEntry));
    const IndexBlock block;
    QByteArray bytes(header.end, '\0');
    memcpy(bytes.data(), &header, sizeof header);
    memcpy(bytes.data() + header.firstBlock, &block, sizeof block);
    return ReplaceFile(path, bytes) ? RecordResult::Done : RecordResult::CantOpen;
}

RecordResult MappedRecordFile::Open(const QString& path, uint64_t magic)
{
    m_bytes = {};
    Result<std::unique_ptr<QFile>> file = OpenFile(path);
    if (!file)
        return RecordResult::CantOpen;
    m_file = std::move(*file);
    const auto* start = reinterpret_cast<const char*>(m_file->map(0, m_file->size()));
    if (!start)
        return RecordResult::CantOpen;
    m_bytes = {start, static_cast<size_t>(m_file->size())};
    if (const auto header = Copy<FileHeader>(0); header && header->magic == magic)
        return RecordResult::Done;
    m_bytes = {};
    return RecordResult::WrongMagic;
}

std::span<const char> MappedRecordFile::At(int64_t offset, int64_t length) const
{
    const auto size = static_cast<int64_t>(m_bytes.size());
    if (offset < 0 || length <= 0 || offset > size || length > size - offset)
        return {};
    return m_bytes.subspan(static_cast<size_t>(offset), static_cast<size_t>(length));
}

template<typename T>
std::optional<T> MappedRecordFile::Copy(int64_t offset) const // they begin at any byte
{
    T value;
    const std::span<const char> bytes = At(offset, sizeof value);
    if (bytes.empty())
        return {};
    memcpy(&value, bytes.data(), sizeof value);
    return value;
}

RecordResult MappedRecordFile::ReadRecord(int number, std::span<const char>& payload, uint32_t& tag) const
{
    if (m_bytes.empty())
        return RecordResult::NoFile;
    const auto header = Copy<FileHeader>(0);
    if (number < 0 || number >= header->recordCount)
        return RecordResult::NoRecord;

    int64_t offset = header->firstBlock;
    auto block = Copy<IndexBlock>(offset);
    while (block && block->first >= 0 && number - block->first >= block->capacity) {
        const int32_t before = block->first;
        offset = block->next;
        block = Copy<IndexBlock>(offset);
        if (block && block->first <= before) // a damaged chain may lead back
            return RecordResult::NoRecord;
    }
    if (!block || block->first < 0 || number < block->first)
        return RecordResult::NoRecord;
    const auto entry = Copy<IndexEntry>(offset + static_cast<int64_t>(sizeof *block)
        + (number - block->first) * static_cast<int64_t>(sizeof(IndexEntry)));
    const auto record = entry ? Copy<RecordHeader>(entry->offset) : std::nullopt;
    if (!record)
        return RecordResult::NoRecord;
    tag = record->tag;
    payload = At(entry->offset + static_cast<int64_t>(sizeof *record), entry->length);
    return payload.empty() ? RecordResult::NoRecord : RecordResult::Done;
}

} // namespace orv
