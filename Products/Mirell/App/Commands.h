// The commands of the icon in the tray.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(2111, TrayManageWindow, "New &Manage window")
ORV_COMMAND(2112, TrayViewWindow, "New &View window")
ORV_COMMAND(2110, TrayQuit, "&Quit")
