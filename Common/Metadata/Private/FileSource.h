// An open file as the metadata library reads it.
#pragma once

#include "Common/MetadataBlocks/MetadataBlocks.h"

#include <QFile>

#include <unistd.h>

namespace orv {

// Reads past QFile's buffer: most files need a single call. The file has to stay.
[[nodiscard]] inline ByteSource SourceOf(const QFile& file)
{
    const auto read = [handle = file.handle()](uint64_t offset, void* to, uint64_t count) {
        return static_cast<int64_t>(::pread(handle, to, count, static_cast<off_t>(offset)));
    };
    return {read, static_cast<uint64_t>(file.size())};
}

} // namespace orv
