// The numbered resources among which many programs keep IPTC datasets, in JPEG and TIFF files.
#pragma once

#include "Common/MetadataBlocks/Private/Bytes.h"

namespace orv::blocks {

struct IptcResource {
    Bytes datasets;
    // The datasets are as they were when the XMP packet was written: where both differ, the packet is newer.
    bool isOlderThanXmp = false;
};

[[nodiscard]] std::optional<IptcResource> FindIptc(const Bytes& resources);

// Puts the datasets in place, or removes them when empty, with their check sum. Other resources stay to the byte.
// Nothing when the resources can't be read.
[[nodiscard]] std::optional<Bytes> ReplaceIptc(const Bytes& resources, const Bytes& datasets);

} // namespace orv::blocks
