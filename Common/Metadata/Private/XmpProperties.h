// Which properties of an XMP packet hold the values of our own metadata, of IPTC and of EXIF.
#pragma once

#include "Common/Metadata/ExifMetadata.h"
#include "Common/Metadata/IptcMetadata.h"
#include "Common/Metadata/OrvMetadata.h"
#include "Common/Metadata/XmpPacket.h"

namespace orv {

[[nodiscard]] OrvMetadata OwnFromXmp(const XmpPacket& packet);
[[nodiscard]] IptcMetadata IptcFromXmp(const XmpPacket& packet);
// For formats that have no EXIF data of their own.
[[nodiscard]] ExifMetadata ExifFromXmp(const XmpPacket& packet);

// Only what the changes name; an item without a value removes its property.
void SetInXmp(XmpPacket& packet, const OrvMetadata& changes);
void SetInXmp(XmpPacket& packet, const IptcMetadata& changes);
void SetInXmp(XmpPacket& packet, const ExifMetadata& changes);

} // namespace orv
