// The zoom of a picture, and the panes that show it once more.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(2314, NavigatorPane, "Navigator", .keys = "N")
ORV_COMMAND(2088, HistogramPane, "Histogram", .keys = "Shift+H")

ORV_COMMAND(2238, ZoomIn, "Show the picture larger\nZoom &in", .icon = "zoom-in", .keys = "+; =")
ORV_COMMAND(2239, ZoomOut, "Show the picture smaller\nZoom &out", .icon = "zoom-out", .keys = "-")
ORV_COMMAND(2302, ZoomTo, "Choose a zoom, or type one\nZoom &to…", .keys = "Ctrl+G")
ORV_COMMAND(2254, ActualSize, "Show every pixel of the picture\n&Actual size", .icon = "1-square", .keys = "/")
ORV_COMMAND(2253, FitWindow, "Fit the whole picture into the window\n&Fit the window", .icon = "aspect-ratio", .keys = "*")
ORV_COMMAND(2300, FitWidth, "Fit the picture's width into the window\nFit the &width")
ORV_COMMAND(2301, FitHeight, "Fit the picture's height into the window\nFit the &height")
