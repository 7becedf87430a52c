// The commands for selective browsing.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(2437, SelectiveBrowsing, "Show only what fits the chosen folders, catalog items and dates together\nCombine folders, catalog and dates", .icon = "intersect")
ORV_COMMAND(122200, SelectiveBrowsingPane, "Selective browsing")
ORV_COMMAND(2438, UseSelection, "Let this part of the selection count, or leave it out for now\n&Use it")
ORV_COMMAND(2447, RemoveFromSelection, "No longer ask for this\n&Remove from the selection", .icon = "x-lg")
// clang-format on
