// Open files as modules read and write them. The descriptors stay the caller's.
#pragma once

#include "Common/Codecs/orv_plugin.h"

namespace orv {

[[nodiscard]] orv_input InputOfFile(int descriptor);
[[nodiscard]] orv_output OutputToFile(int descriptor);

// A pipe that doesn't block. Whoever reads it may be busy for minutes, with a slow disk: `progress` hears of that,
// since who waits for others doesn't hang.
struct PipeOutput {
    int descriptor;
    const orv_progress& progress;
};
[[nodiscard]] orv_output OutputToPipe(PipeOutput& pipe); // in order

} // namespace orv
