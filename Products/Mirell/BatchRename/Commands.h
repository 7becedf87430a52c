// The commands that rename many files.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"
#include "Products/Mirell/Chrome/Help.h"

// clang-format off
ORV_COMMAND(2220, BatchRename, "Give the selected files new names\n&Rename several…", .icon = "input-cursor-text")
ORV_COMMAND(21860, RenameThisFile, "Give this file a new name by rules\nRename b&y rules…", .icon = "input-cursor-text")
// clang-format on

namespace Topic {
inline constexpr int BatchRename = 3000;
}
