// The tools and commands that make, keep and show selections in Edit.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(28238, SelectRectangleTool, "Select a rectangle\n&Rectangle", .icon = "select-rectangle", .keys = "M")
ORV_COMMAND(28239, SelectEllipseTool, "Select an ellipse\n&Ellipse", .icon = "select-ellipse", .keys = "Shift+M")
ORV_COMMAND(28241, SelectFreelyTool, "Select by drawing around something\n&Lasso", .icon = "select-lasso", .keys = "Q")
ORV_COMMAND(28237, SelectPolygonTool, "Select from corner to corner\n&Polygon", .icon = "select-polygon", .keys = "Shift+Q")
ORV_COMMAND(28240, MagicWandTool, "Select what has a similar colour\nMagic &wand", .icon = "magic", .keys = "W")

ORV_COMMAND(29295, SelectByChannel, "Make a selection or a mask of one channel of the layer\nBy &channel…")
ORV_COMMAND(22855, SmartFillSelection, "Fill what is selected with what lies around it\nSmart fill", .icon = "eraser-fill")
ORV_COMMAND(22852, SaveNamedSelection, "Keep the selection under a name, for pictures of this size\n&Save…")
ORV_COMMAND(22853, LoadNamedSelection, "&Load…")
ORV_COMMAND(22854, ManageNamedSelections, "&Delete…")
ORV_COMMAND(22856, SelectionIntoBasket, "Put into the &basket", .icon = "basket")
ORV_COMMAND(29270, MaskIntoBasket, "Put into the basket")
ORV_COMMAND(22848, SelectionBasketPane, "Selection basket")
ORV_COMMAND(10435, SelectionDisplay, "How the selection is shown…")
ORV_COMMAND(21749, MaskDisplay, "How masks are shown…")
// clang-format on
