// The commands that open the Options dialog.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(2050, Options, "Change how the program looks and behaves\n&Options…", .keys = "Alt+O")
ORV_COMMAND(1425, ColourManagement, "Choose colour profiles and soft proofing\nColour &management…")
