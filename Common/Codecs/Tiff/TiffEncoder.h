#pragma once

#include "Common/Codecs/CEncoder.h"

namespace orv {

extern const CodecWriter TiffWriter;
int TurnTiff(const CInput& input, const orv_output& output, Turning turning, const orv_progress& progress);

} // namespace orv
