// The blocks that a layered file consists of; docs/orvc.md has the format.
#pragma once

#include "Common/MetadataBlocks/MetadataBlocks.h"

#include <optional>

namespace orv {

constexpr uint32_t OrvcVersion = 1;

constexpr uint32_t OrvcName(const char (&letters)[5])
{
    return uint32_t(letters[0]) | uint32_t(letters[1]) << 8 | uint32_t(letters[2]) << 16 | uint32_t(letters[3]) << 24;
}

enum class OrvcType : uint32_t {
    Preview = OrvcName("THMB"),
    Page = OrvcName("PAGE"),
    Description = OrvcName("DESC"),
    Strip = OrvcName("STRP"),
    Index = OrvcName("INDX"),
};
[[nodiscard]] std::optional<OrvcType> OrvcTypeOf(unsigned metaBlockKind);

struct OrvcBlock {
    OrvcType type{};
    uint32_t page = 0;
    uint64_t length = 0;
    uint32_t checksum = 0;
    uint64_t offset = 0; // of its data
};

struct OrvcContents {
    std::vector<OrvcBlock> blocks; // in the order of the file, without the index
    bool isCut = false;            // the last block isn't whole, and is left out
};

// By the index, or by walking when there is none. Unsupported: the file is of a newer version.
MetaResult ReadOrvcContents(const ByteSource& source, OrvcContents& contents);

[[nodiscard]] uint32_t OrvcChecksum(std::span<const uint8_t> data);
// False when it is longer than the limit or its sum is wrong.
[[nodiscard]] bool ReadOrvcBlock(
    const ByteSource& source, const OrvcBlock& block, uint64_t limit, std::vector<uint8_t>& data);

// After a failure it does nothing more, and all its functions answer false.
class COrvcWriter {
public:
    explicit COrvcWriter(ByteSink sink);

    bool Add(OrvcType type, uint32_t page, std::span<const uint8_t> data)
    {
        return Add(type, page, data, OrvcChecksum(data));
    }
    bool Add(OrvcType type, uint32_t page, std::span<const uint8_t> data, uint32_t checksum);
    bool Copy(const ByteSource& source, const OrvcBlock& block); // unread
    bool Finish();

private:
    void Write(std::span<const uint8_t> bytes);
    void Begin(OrvcBlock block);

    ByteSink m_sink;
    uint64_t m_position = 0;
    std::vector<uint8_t> m_index;
    bool m_isWell = true;
};

} // namespace orv
