// The tools of Edit and their two colours. CEditMode takes the commands of the tools, by the numbers in EditTools.cpp.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

ORV_COMMAND(
    28235, NoTool, "Put the tool away, and move the picture with the mouse\n&No tool", .icon = "cursor", .keys = "H")
ORV_COMMAND(
    28243, MoveTool, "Move, scale and turn the layer or what is selected\n&Move", .icon = "arrows-move", .keys = "V")
ORV_COMMAND(32579, TextTool, "Write on the picture\n&Text", .icon = "type", .keys = "T")
ORV_COMMAND(32566, CanvasTool, "Drag or type a new size of the canvas\nCanvas si&ze", .icon = "bounding-box")
ORV_COMMAND(28245, BrushTool, "Paint; the right button paints the background colour, the wheel sets the size\n&Brush",
    .icon = "brush", .keys = "B")
ORV_COMMAND(28252, EraserTool, "Make pixels transparent\n&Eraser", .icon = "eraser", .keys = "E")
ORV_COMMAND(
    28242, FillTool, "Fill what looks like the pixel under the pointer\nFi&ll", .icon = "paint-bucket", .keys = "K")
ORV_COMMAND(
    28253, GradientTool, "Draw a gradient between the two colours\n&Gradient", .icon = "gradient-linear", .keys = "G")
ORV_COMMAND(28244, EyedropperTool, "Take a colour from the picture\nEye&dropper", .icon = "eyedropper", .keys = "I")
ORV_COMMAND(28246, RectangleTool, "&Rectangle", .icon = "square", .keys = "U")
ORV_COMMAND(28247, EllipseTool, "&Ellipse", .icon = "circle", .keys = "Shift+U")
ORV_COMMAND(28248, LineTool, "&Line", .icon = "slash-lg", .keys = "L")
ORV_COMMAND(28249, ArrowTool, "&Arrow", .icon = "arrow-up-right", .keys = "Shift+L")
ORV_COMMAND(28250, CurveTool, "Drag a line, then click to bend it\n&Curve", .icon = "bezier2")
ORV_COMMAND(28251, PolygonTool, "Click at each corner, and twice at the last\n&Polygon", .icon = "pentagon")
ORV_COMMAND(28236, SelectionBrushTool, "Select by painting; the right button takes away\nSelection brush",
    .icon = "brush-fill", .keys = "Shift+B")
ORV_COMMAND(29513, SmartEraseTool, "Draw over something to make it vanish\nSmart erase", .icon = "eraser-fill",
    .keys = "Shift+E")

ORV_COMMAND(28277, ForegroundColour, "&Foreground colour…")
ORV_COMMAND(28278, BackgroundColour, "&Background colour…")
ORV_COMMAND(28255, SwapColours, "&Swap colours", .icon = "arrow-left-right", .keys = "X")
ORV_COMMAND(28256, ResetColours, "&Reset to black and white", .keys = "D")
ORV_COMMAND(29209, ColourPane, "Colour")
