// The command of exports.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

namespace Topic {
inline constexpr int Export = 3550;
}

// clang-format off
ORV_COMMAND(22490, Export, "Save copies of the pictures as your presets say\n&Export…", .icon = "box-arrow-up-right", .keys = "Ctrl+Alt+X")

// For developers: they stand in no menu. Keys for them are chosen as for all commands.
ORV_COMMAND(22507, TestColourProfiles, "Export the pictures once for each colour profile and intent\nTest colour profiles")
ORV_COMMAND(22770, ReportLensData, "List what DNG files say about the lens\nLens data of DNG files")
