#pragma once

#include "Common/Codecs/CDecoder.h"

namespace orv {

extern const CodecReader VideoReader, SoundReader;

} // namespace orv
