#pragma once

#include "Common/Codecs/CDecoder.h"

namespace orv {

extern const CodecReader RawReader, DngReader;

} // namespace orv
