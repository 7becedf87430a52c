// CFileSource: an open file as the metadata library reads it.
#pragma once

#include "Common/MetadataBlocks/MetadataBlocks.h"

#include <QFile>

#include <unistd.h>

#include <algorithm>
#include <memory>

namespace orv {

// Most files keep their metadata in the first 64 KB: a single call reads them for everybody who asks.
class CFileSource {
public:
    explicit CFileSource(const QFile& file) // has to stay
        : m_start(new uint8_t[StartSize])
    {
        const int handle = file.handle();
        m_source.readAt = [handle](uint64_t offset, void* to, uint64_t count) {
            return static_cast<int64_t>(::pread(handle, to, count, static_cast<off_t>(offset)));
        };
        m_source.total = static_cast<uint64_t>(file.size());
        const int64_t read = m_source.readAt(0, m_start.get(), StartSize);
        m_source.start = {m_start.get(), static_cast<size_t>(std::max<int64_t>(read, 0))};
    }

    operator const ByteSource&() const { return m_source; }

    // A drive that was just pulled out still opens the files that it has shown.
    [[nodiscard]] bool CanBeRead() const { return m_source.total == 0 || !m_source.start.empty(); }

private:
    static constexpr size_t StartSize = 64 << 10;

    std::unique_ptr<uint8_t[]> m_start;
    ByteSource m_source;
};

} // namespace orv
