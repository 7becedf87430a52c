// The commands for the originals of edited pictures.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(21486, RestoreOriginal, "Bring the picture back as it was before it was edited\nRestore the original…", .icon = "clock-history")
ORV_COMMAND(129400, DiscardOriginal, "Keep the edited picture, and move its original to the trash\n&Discard the original…")
