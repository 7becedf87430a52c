#pragma once

#include "Common/Codecs/CEncoder.h"

namespace orv {

extern const CodecWriter OrvcWriter;

} // namespace orv
