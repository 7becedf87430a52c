// The command for the modules that send pictures elsewhere.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(2894, Uploaders, "Get plug-ins that send pictures to a service, and use them\nPlug-ins that upload…")
