// CMetaBlobs: the metadata of a file whose format keeps it in the usual places, read once.
#pragma once

#include "Common/Codecs/CDecoder.h"
#include "Common/MetadataBlocks/MetadataBlocks.h"

namespace orv {

class CMetaBlobs {
public:
    // `kinds`: bits 1 << orv_blob_kind. A damaged file has none.
    CMetaBlobs(const ByteSource& source, uint32_t kinds);
    CMetaBlobs(const CInput& input, uint32_t kinds)
        : CMetaBlobs(input.Source(), kinds)
    {
    }
    explicit CMetaBlobs(std::vector<MetaBlock> blocks = {})
        : m_blocks(std::move(blocks))
    {
    }

    [[nodiscard]] uint32_t Kinds() const;
    [[nodiscard]] uint32_t Orientation() const;                       // of EXIF; 1 without
    [[nodiscard]] std::span<const uint8_t> Find(uint32_t kind) const; // empty when there is none
    void Remove(uint32_t kind);

    int Send(uint32_t kinds, const BlobSink& sink) const;

private:
    std::vector<MetaBlock> m_blocks;
};

constexpr uint32_t AllPictureBlobs
    = 1U << ORV_BLOB_EXIF | 1U << ORV_BLOB_IPTC | 1U << ORV_BLOB_XMP | 1U << ORV_BLOB_ICC | 1U << ORV_BLOB_TEXT;

// The Exif item of a HEIC or JPEG XL file: it starts with the distance to its TIFF structure. The libraries turn such
// pictures, so they mustn't be turned again.
[[nodiscard]] std::vector<uint8_t> UprightExif(std::vector<uint8_t> item);

} // namespace orv
