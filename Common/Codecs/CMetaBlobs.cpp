#include "Common/Codecs/CMetaBlobs.h"

#include "Common/Codecs/CExifView.h"
#include "Common/MetadataBlocks/ExifTags.h"

namespace orv {

CMetaBlobs::CMetaBlobs(const ByteSource& source, uint32_t kinds)
{
    if (ReadMetaBlocks(source, kinds, m_blocks) != MetaResult::Ok)
        m_blocks.clear();
}

uint32_t CMetaBlobs::Kinds() const
{
    uint32_t kinds = 0;
    for (const MetaBlock& block : m_blocks)
        kinds |= 1U << block.kind;
    return kinds;
}

uint32_t CMetaBlobs::Orientation() const
{
    return CExifView(Find(ORV_BLOB_EXIF)).Orientation();
}

std::span<const uint8_t> CMetaBlobs::Find(uint32_t kind) const
{
    for (const MetaBlock& block : m_blocks)
        if (block.kind == kind)
            return block.bytes;
    return {};
}

void CMetaBlobs::Remove(uint32_t kind)
{
    std::erase_if(m_blocks, [&](const MetaBlock& block) { return block.kind == kind; });
}

int CMetaBlobs::Send(uint32_t kinds, const BlobSink& sink) const
{
    for (const MetaBlock& block : m_blocks)
        if (kinds & 1U << block.kind && !sink({block.kind, block.noteOffset, block.bytes.data(), block.bytes.size()}))
            break;
    return ORV_OK;
}

std::vector<uint8_t> UprightExif(std::vector<uint8_t> bytes)
{
    if (bytes.size() < 12)
        return {};
    const size_t start = 4 + (size_t(bytes[0]) << 24 | size_t(bytes[1]) << 16 | size_t(bytes[2]) << 8 | bytes[3]);
    if (start >= bytes.size())
        return {};
    bytes.erase(bytes.begin(), bytes.begin() + ptrdiff_t(start));
    const ExifEdit upright{0, ExifTag::Orientation, 3, 1, {1, 0}};
    if (CMetaBlobs({{ORV_BLOB_EXIF, bytes}}).Orientation() != 1)
        (void)EditExifBlock(bytes, {upright});
    return bytes;
}

} // namespace orv
