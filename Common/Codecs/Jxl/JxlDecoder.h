#pragma once

#include "Common/Codecs/CDecoder.h"

namespace orv {

extern const CodecReader JxlReader;

} // namespace orv
