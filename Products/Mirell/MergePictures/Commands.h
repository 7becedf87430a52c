// The commands that make one picture of several.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(32874, FocusStackFiles, "Make one picture of several that are sharp in different places\nFocus stack…")
ORV_COMMAND(32947, HdrMergeFiles, "Make one picture of several that are differently exposed\nHDR merge…")
