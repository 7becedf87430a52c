// Which properties of an XMP packet hold the values of our own metadata, of IPTC and of EXIF.
#pragma once

#include "Common/Metadata/CMetadataList.h"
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

// For a file that has EXIF data: what the packet repeats of it. Texts that it shares with IPTC stay. False when it
// repeats nothing.
bool UpdateInXmp(XmpPacket& packet, const ExifMetadata& changes);

void RemoveFromXmp(XmpPacket& packet, unsigned removal); // a set of MetadataRemoval
void RemoveRepeatedExif(XmpPacket& packet);              // likewise without the texts that are shared

} // namespace orv
