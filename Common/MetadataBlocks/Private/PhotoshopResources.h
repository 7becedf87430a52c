// The numbered resources among which many programs keep IPTC datasets, in JPEG and TIFF files.
#pragma once

#include "Common/MetadataBlocks/Private/Bytes.h"

namespace orv::blocks {

struct IptcResource {
    Bytes datasets;
    // The datasets are as they were when the XMP packet was written: where both differ, the packet is newer.
    bool isOlderThanXmp = false;
};

// `elsewhere`: the datasets of a format that has a place of their own for them. They count, the resource is a copy.
[[nodiscard]] std::optional<IptcResource> FindIptc(const Bytes& resources, const Bytes& elsewhere = {});

// Puts the datasets in place, or removes them when empty. Other resources stay to the byte, and so does an old check
// sum when the new datasets aren't older than the packet: as it no longer fits, readers take them for the newer ones.
// Nothing when the resources can't be read. `isCopy`: the datasets lie elsewhere, so none are added here.
[[nodiscard]] std::optional<Bytes> ReplaceIptc(const Bytes& resources, const IptcResource& iptc, bool isCopy = false);

} // namespace orv::blocks
