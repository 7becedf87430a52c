// CInput: the encoded bytes that a decoder reads, from a file or from memory.
#pragma once

#include "Common/Codecs/orv_plugin.h"
#include "Common/MetadataBlocks/MetadataBlocks.h"

#include <vector>

namespace orv {

class CInput {
public:
    explicit CInput(const orv_input& input)
        : m_input(&input) // the host keeps it until the image is closed
    {
    }

    [[nodiscard]] uint64_t Size() const { return m_input->total; }
    [[nodiscard]] const char* Name() const { return m_input->name ? m_input->name : ""; }
    [[nodiscard]] const orv_input& Raw() const { return *m_input; }

    // Bytes read: fewer at the end of the file, 0 behind it and after an error.
    size_t ReadAt(uint64_t offset, void* to, size_t count) const;

    // Shorter than `count` when the file ends before. Empty for more than the limit: sizes come from the file.
    [[nodiscard]] std::vector<uint8_t> Read(uint64_t offset, uint64_t count, uint64_t limit = 256 << 20) const;

    [[nodiscard]] ByteSource Source() const; // as the readers of metadata take it

private:
    const orv_input* m_input;
};

} // namespace orv
