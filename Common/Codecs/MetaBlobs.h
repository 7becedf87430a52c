// Metadata of a file for CDecoder::GetBlobs, read by the common code for all formats that keep it in the usual places.
#pragma once

#include "Common/Codecs/CDecoder.h"

namespace orv {

int SendMetaBlobs(const CInput& input, uint32_t kinds, const BlobSink& sink);

} // namespace orv
