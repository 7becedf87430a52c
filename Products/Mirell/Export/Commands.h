// The command of exports.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(22490, Export, "Save copies of the pictures as your presets say\n&Export…", .icon = "box-arrow-up-right", .keys = "Ctrl+Alt+X")

// For developers: it stands in no menu, and can be given a key.
ORV_COMMAND(22507, TestColourProfiles, "Export the pictures once for each colour profile and intent\nTest colour profiles")
