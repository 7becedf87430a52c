// The command for the window of the background tasks.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(1010, ShowBackgroundTasks, "Show what the program does in the background\n&Background tasks")
