// CScratchFile: a file without a name, for what is written before it takes a picture's place. It goes with the program.
#pragma once

#include "Common/MetadataBlocks/MetadataBlocks.h"

#include <QString>

namespace orv {

class CScratchFile {
public:
    // In the folder where the picture will lie, since there is room for it; in memory where that can't be.
    explicit CScratchFile(const QString& beside);
    ~CScratchFile();
    CScratchFile(const CScratchFile&) = delete;
    CScratchFile& operator=(const CScratchFile&) = delete;

    [[nodiscard]] int Descriptor() const { return m_file; }

private:
    int m_file = -1;
};

// The whole of an open file, which stays the caller's.
[[nodiscard]] ByteSource SourceOfFile(int descriptor);
[[nodiscard]] ByteSink SinkOfFile(int descriptor);

} // namespace orv
