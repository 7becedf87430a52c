#include "Common/MetadataBlocks/Private/Bytes.h"

#include <algorithm>

namespace orv::blocks {

constexpr uint64_t WindowSize = 64U << 10;

bool CBlockReader::Read(uint64_t offset, void* to, uint64_t count)
{
    if (offset > Total() || count > Total() - offset)
        return false;
    if (offset + count <= m_source.start.size()) {
        std::memcpy(to, m_source.start.data() + offset, count);
        return true;
    }
    if (offset < m_windowStart || offset + count > m_windowStart + m_windowSize) {
        if (count >= WindowSize)
            return ReadFromSource(offset, to, count);
        if (!m_window)
            m_window.reset(new uint8_t[WindowSize]);
        m_windowStart = offset;
        m_windowSize = std::min(WindowSize, Total() - offset);
        if (!ReadFromSource(offset, m_window.get(), m_windowSize)) {
            m_windowSize = 0;
            return ReadFromSource(offset, to, count); // the file is shorter than it was said to be
        }
    }
    std::memcpy(to, m_window.get() + (offset - m_windowStart), count);
    return true;
}

bool CBlockReader::Read(uint64_t offset, uint64_t count, Bytes& to)
{
    if (offset > Total() || count > Total() - offset || count > MaxBlock)
        return false;
    to.resize(count);
    return !count || Read(offset, to.data(), count);
}

bool CBlockReader::ReadFromSource(uint64_t offset, void* to, uint64_t count)
{
    auto* next = static_cast<uint8_t*>(to);
    while (count) {
        const int64_t done = m_source.readAt(offset, next, count);
        if (done <= 0 || static_cast<uint64_t>(done) > count)
            return false;
        next += done;
        offset += static_cast<uint64_t>(done);
        count -= static_cast<uint64_t>(done);
    }
    return true;
}

ByteSource SourceOf(std::span<const uint8_t> bytes)
{
    const auto read = [bytes](uint64_t offset, void* to, uint64_t count) {
        count = offset < bytes.size() ? std::min<uint64_t>(count, bytes.size() - offset) : 0;
        if (count)
            std::memcpy(to, &bytes[offset], count);
        return static_cast<int64_t>(count);
    };
    return {read, bytes.size(), bytes};
}

void CBlockWriter::Write(const void* bytes, uint64_t count)
{
    if (m_outcome != MetaResult::Ok || !count)
        return;
    if (m_sink.writeAt(m_position, bytes, count) != static_cast<int64_t>(count))
        m_outcome = MetaResult::Io;
    m_position += count;
}

void CBlockWriter::Copy(CBlockReader& from, uint64_t offset, uint64_t count)
{
    constexpr uint64_t Step = 1U << 20;
    const auto buffer = std::make_unique_for_overwrite<uint8_t[]>(std::min(count, Step));
    while (count && m_outcome == MetaResult::Ok) {
        const uint64_t now = std::min(count, Step);
        if (!from.Read(offset, buffer.get(), now)) {
            m_outcome = MetaResult::Damaged;
            return;
        }
        Write(buffer.get(), now);
        offset += now;
        count -= now;
    }
}

} // namespace orv::blocks
