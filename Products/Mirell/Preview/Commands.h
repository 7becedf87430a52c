// The commands of the preview pane.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(2006, PreviewPane, "Preview")
ORV_COMMAND(1572, GoToPreview, "Go to the preview")

ORV_COMMAND(2120, PreviewFit, "&Fit to the pane")
ORV_COMMAND(2121, PreviewFullSize, "&100 %")
ORV_COMMAND(2122, PreviewHalfSize, "&50 %")
ORV_COMMAND(2123, PreviewQuarterSize, "&25 %")
ORV_COMMAND(2124, PreviewEighthSize, "12.5 %")

ORV_COMMAND(21994, PreviewPicture, "&Picture")
ORV_COMMAND(21995, PreviewCamera, "Camera and e&xposure")
ORV_COMMAND(21996, PreviewHistogram, "&Histogram")
ORV_COMMAND(10731, PreviewSideBySide, "Side by &side")
ORV_COMMAND(10732, PreviewStacked, "One &below the other")

ORV_COMMAND(21293, PreviewBrightness, "Bri&ghtness")
ORV_COMMAND(21294, PreviewColours, "&Colours")
ORV_COMMAND(21295, PreviewColoursAndBrightness, "Colours &and brightness")
ORV_COMMAND(21296, PreviewLastLine, "Choose the &last line…")
