// The commands for the description files of other file managers.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(2400, ImportDescriptions, "Make captions of what another file manager's description file says\n&Import descriptions…")
ORV_COMMAND(2414, ExportDescriptions, "Write the captions of the shown folder into a description file\n&Export descriptions…")
