// The commands of the menu after a drop.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(2127, DropMove, "&Move here")
ORV_COMMAND(2128, DropCopy, "&Copy here")
ORV_COMMAND(2129, DropLink, "&Link here")
ORV_COMMAND(2130, DropCancel, "C&ancel")
