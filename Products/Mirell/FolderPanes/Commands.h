// The commands for the panes of folders.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(1568, GoToFolders, "Go to the folders")
ORV_COMMAND(1577, GoToFavorites, "Go to the favourites")

namespace Topic {
inline constexpr int Folders = 21;
}
