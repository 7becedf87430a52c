#pragma once

#include "Common/MetadataBlocks/MetadataBlocks.h"

namespace orv {

// Whether WritableKinds names any: who only wants to know that needn't look through the whole file.
[[nodiscard]] bool IsWritable(const ByteSource& source);

} // namespace orv
