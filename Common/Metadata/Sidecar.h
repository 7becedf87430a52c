// Sidecars: XMP files beside pictures that can't hold our metadata themselves.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Metadata/CMetadataList.h"

// The one place that knows the names: IMG.CR2 has IMG.xmp, IMG.jpg has IMG.jpg.xmp, an XMP file is its own. IMG.CR2.xmp
// counts where there is no IMG.xmp, and where that one is also of IMG.dng.
[[nodiscard]] QString SidecarPathFor(const QString& path);

// The packet of the picture's sidecar, also of one under the longer name beside a RAW file. Empty when there is none.
[[nodiscard]] QByteArray ReadSidecar(const QString& path);

// What it says is newer than what the picture says. Without a sidecar the list stays as it is.
void AddSidecar(CMetadataList& list, const QString& path);

// Merges the changes into the sidecar and replaces it whole; properties of other programs stay. A sidecar that can't
// be read is left as it is. One in which nothing remains is deleted.
orv::Result<> WriteSidecar(const QString& path, const MetadataChanges& changes);
orv::Result<> WriteSidecarList(const QString& path, const CMetadataList& list); // all values of its blocks

// Looks into files that take a decoder; null when it can't. Given by the library that has them.
using MetadataDecoder = std::shared_ptr<CMetadataList> (*)(const QString& path);
void SetMetadataDecoder(MetadataDecoder decoder);
