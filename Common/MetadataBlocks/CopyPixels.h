// What a picture file holds besides its texts: it stays the same when somebody writes a caption into the file, and not
// when a program has worked on the picture.
#pragma once

#include "Common/MetadataBlocks/MetadataBlocks.h"

namespace orv {

MetaResult CopyPixels(const ByteSource& source, const ByteSink& sink);

} // namespace orv
