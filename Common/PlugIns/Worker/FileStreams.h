// Open files as modules read and write them. The descriptors stay the caller's.
#pragma once

#include "Common/Codecs/orv_plugin.h"

namespace orv {

[[nodiscard]] orv_input InputOfFile(int descriptor);
[[nodiscard]] orv_output OutputToFile(int descriptor);

} // namespace orv
