// The commands of the search pane.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(2007, SearchPane, "Search")
ORV_COMMAND(1570, GoToSearch, "Go to the search")
ORV_COMMAND(2035, Search, "Search for pictures\nSearc&h…", .icon = "search", .keys = "Ctrl+F")

namespace Topic {
inline constexpr int Search = 24;
}
