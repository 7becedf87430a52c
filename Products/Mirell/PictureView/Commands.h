// The panes that show a picture once more.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(2314, NavigatorPane, "Navigator", .keys = "N")
ORV_COMMAND(2088, HistogramPane, "Histogram", .keys = "Shift+H")
