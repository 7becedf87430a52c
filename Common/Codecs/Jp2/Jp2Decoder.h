#pragma once

#include "Common/Codecs/CDecoder.h"

namespace orv {

extern const CodecReader Jp2Reader;

} // namespace orv
