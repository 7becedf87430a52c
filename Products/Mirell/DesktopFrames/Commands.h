// Picture frames on the desktop, as Manage knows them.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(21079, ShowOnDesktop, "Show the pictures of this folder in a frame on the desktop\nShow on the desktop")
