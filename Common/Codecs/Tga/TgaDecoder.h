#pragma once

#include "Common/Codecs/CDecoder.h"

namespace orv {

extern const CodecReader TgaReader;

} // namespace orv
