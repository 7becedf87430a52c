// The metadata of a file without a codec: reads a few kilobytes, writes without touching the pixels.
//
// JPEG, PNG, WebP and TIFF; reads DNG and most camera files too.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Metadata/CMetadataList.h"

// `kinds`: a set of bits 1 << orv::MetaBlockKind; the fewer, the faster.
[[nodiscard]] orv::Result<std::shared_ptr<CMetadataList>> ReadFileMetadata(const QString& path, unsigned kinds = ~0U);

// The file is replaced whole or not at all. Error::code is that of orv::MetaResult or an errno.
orv::Result<> WriteFileMetadata(const QString& path, const MetadataChanges& changes);
