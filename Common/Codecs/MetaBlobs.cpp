#include "Common/Codecs/MetaBlobs.h"

#include "Common/MetadataBlocks/MetadataBlocks.h"

namespace orv {

int SendMetaBlobs(const CInput& input, uint32_t kinds, const BlobSink& sink)
{
    const ByteSource source{
        [&](uint64_t offset, void* to, uint64_t count) { return int64_t(input.ReadAt(offset, to, size_t(count))); },
        input.Size()};
    std::vector<MetaBlock> blocks;
    const auto result = ReadMetaBlocks(source, kinds, blocks);
    for (const MetaBlock& block : blocks)
        if (!sink({block.kind, block.noteOffset, block.bytes.data(), block.bytes.size()}))
            break;
    return int(result);
}

} // namespace orv
