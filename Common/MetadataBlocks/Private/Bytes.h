// Numbers in bytes, and files as a reader and a writer of metadata blocks see them.
#pragma once

#include "Common/MetadataBlocks/MetadataBlocks.h"

#include <cstring>
#include <memory>
#include <optional>
#include <string_view>

namespace orv::blocks {

using Bytes = std::vector<uint8_t>;

constexpr uint64_t MaxBlock = 64U << 20; // what is larger is no metadata but a mistake

constexpr uint16_t Load16(const uint8_t* at, bool big)
{
    return static_cast<uint16_t>(big ? at[0] << 8 | at[1] : at[1] << 8 | at[0]);
}
constexpr uint32_t Load32(const uint8_t* at, bool big)
{
    return big ? static_cast<uint32_t>(Load16(at, true)) << 16 | Load16(at + 2, true)
               : static_cast<uint32_t>(Load16(at + 2, false)) << 16 | Load16(at, false);
}
constexpr void Store16(uint8_t* at, uint32_t value, bool big)
{
    at[big ? 1 : 0] = static_cast<uint8_t>(value);
    at[big ? 0 : 1] = static_cast<uint8_t>(value >> 8);
}
constexpr void Store32(uint8_t* at, uint32_t value, bool big)
{
    Store16(at + (big ? 2 : 0), value, big);
    Store16(at + (big ? 0 : 2), value >> 16, big);
}
inline void Append16(Bytes& to, uint32_t value, bool big)
{
    to.resize(to.size() + 2);
    Store16(&to[to.size() - 2], value, big);
}
inline void Append32(Bytes& to, uint32_t value, bool big)
{
    to.resize(to.size() + 4);
    Store32(&to[to.size() - 4], value, big);
}
inline void Append(Bytes& to, std::string_view text)
{
    to.insert(to.end(), text.begin(), text.end());
}
inline void Append(Bytes& to, const Bytes& bytes)
{
    to.insert(to.end(), bytes.begin(), bytes.end());
}
inline bool StartsWith(const Bytes& bytes, std::string_view text)
{
    return bytes.size() >= text.size() && std::memcmp(bytes.data(), text.data(), text.size()) == 0;
}

// Reads a file with as few questions as possible: most metadata lies in the first 64 KB.
class CBlockReader {
public:
    explicit CBlockReader(const ByteSource& source)
        : m_source(source)
    {
    }
    [[nodiscard]] const ByteSource& Source() const { return m_source; }
    [[nodiscard]] uint64_t Total() const { return m_source.total; }

    // All `count` bytes or nothing.
    [[nodiscard]] bool Read(uint64_t offset, void* to, uint64_t count);
    [[nodiscard]] bool Read(uint64_t offset, uint64_t count, Bytes& to);

private:
    [[nodiscard]] bool ReadFromSource(uint64_t offset, void* to, uint64_t count);

    const ByteSource& m_source;
    std::unique_ptr<uint8_t[]> m_window;
    uint64_t m_windowStart = 0, m_windowSize = 0;
};

// Bytes in memory as a file; they have to stay.
[[nodiscard]] ByteSource SourceOf(std::span<const uint8_t> bytes);

// Writes a file from front to back. After a failure it does nothing more; ask at the end.
class CBlockWriter {
public:
    explicit CBlockWriter(const ByteSink& sink, uint64_t position = 0)
        : m_sink(sink)
        , m_position(position)
    {
    }
    void Write(const void* bytes, uint64_t count);
    void Write(const Bytes& bytes) { Write(bytes.data(), bytes.size()); }
    void Copy(CBlockReader& from, uint64_t offset, uint64_t count);

    [[nodiscard]] const ByteSink& Sink() const { return m_sink; }
    [[nodiscard]] uint64_t Position() const { return m_position; }
    [[nodiscard]] MetaResult Outcome() const { return m_outcome; }

private:
    const ByteSink& m_sink;
    uint64_t m_position;
    MetaResult m_outcome = MetaResult::Ok;
};

constexpr bool Wants(unsigned kinds, unsigned kind)
{
    return kinds >> kind & 1;
}
inline const MetaBlock* FindBlock(const std::vector<MetaBlock>& blocks, unsigned kind)
{
    for (const MetaBlock& block : blocks)
        if (block.kind == kind && !block.bytes.empty())
            return &block;
    return nullptr;
}

using ReadBlocks = MetaResult(CBlockReader&, unsigned which, std::vector<MetaBlock>&);
using WriteBlocks = MetaResult(CBlockReader&, CBlockWriter&, const std::vector<MetaBlock>&, unsigned changed);

ReadBlocks ReadJpegBlocks, ReadPngBlocks, ReadWebpBlocks, ReadTiffBlocks, ReadCr3Blocks, ReadRafBlocks, ReadOrvcBlocks,
    ReadJp2Blocks;
WriteBlocks WriteJpegBlocks, WritePngBlocks, WriteWebpBlocks, WriteTiffBlocks, WriteOrvcBlocks;

// Some cameras keep everything in the JPEG inside their file.
MetaResult ReadInnerJpeg(CBlockReader& file, FileRange range, unsigned which, std::vector<MetaBlock>& blocks);

// Among the TIFF-like files: such ones are read and never written.
[[nodiscard]] bool IsCameraFile(CBlockReader& file);

} // namespace orv::blocks
