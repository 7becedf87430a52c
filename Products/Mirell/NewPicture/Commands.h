// The command for a new, blank picture.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(22915, NewPicture, "Make a blank picture in this folder, and edit it\nNew picture…", .icon = "file-earmark-plus", .keys = "Ctrl+Alt+N")
