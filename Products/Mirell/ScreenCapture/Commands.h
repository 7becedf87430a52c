// The command that takes a picture of the screen.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(2396, CaptureScreen, "Take a picture of the screen, of a window or of a part\nScreenshot…")
