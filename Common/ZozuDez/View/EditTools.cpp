#include "Common/ZozuDez/View/EditTools.h"

#include "Common/Utils/ResourceLibrary.h"

#include <algorithm>

namespace orv {

namespace {

using enum EditToolId;

constexpr EditToolInfo Tools[] = {
    {None, 28235, "cursor", TextId(142000, "No tool"), 0},
    {Move, 28243, "arrows-move", TextId(142001, "Move"), 0, ToolFamily::View, MoveTool},
    {Text, 32579, "type", TextId(142002, "Text"), 0, ToolFamily::View, TextTool},
    {ResizeCanvas, 32566, "bounding-box", TextId(142003, "Canvas size"), 0, ToolFamily::View, ResizeCanvasTool},
    {Brush, 28245, "brush", TextId(142004, "Brush"), 1},
    {Eraser, 28252, "eraser", TextId(142005, "Eraser"), 1},
    {SmartErase, 29513, "eraser-fill", TextId(142006, "Smart erase"), 1},
    {Fill, 28242, "paint-bucket", TextId(142007, "Fill"), 1},
    {Gradient, 28253, "gradient-linear", TextId(142008, "Gradient"), 1},
    {Eyedropper, 28244, "eyedropper", TextId(142009, "Eyedropper"), 1},
    {Rectangle, 28246, "square", TextId(142010, "Rectangle"), 2},
    {Ellipse, 28247, "circle", TextId(142011, "Ellipse"), 2},
    {Line, 28248, "slash-lg", TextId(142012, "Line"), 2},
    {Arrow, 28249, "arrow-up-right", TextId(142013, "Arrow"), 2},
    {Curve, 28250, "bezier2", TextId(142014, "Curve"), 2},
    {Polygon, 28251, "pentagon", TextId(142015, "Polygon"), 2},
    {SelectRectangle, 28238, "select-rectangle", TextId(142016, "Select a rectangle"), 3},
    {SelectEllipse, 28239, "select-ellipse", TextId(142017, "Select an ellipse"), 3},
    {SelectPolygon, 28237, "select-polygon", TextId(142018, "Select a polygon"), 3},
    {SelectFreely, 28241, "select-lasso", TextId(142019, "Select freely"), 3},
    {MagicWand, 28240, "magic", TextId(142020, "Magic wand"), 3},
    {SelectionBrush, 28236, "brush-fill", TextId(142021, "Selection brush"), 3},
};

} // namespace

std::span<const EditToolInfo> GetEditTools()
{
    return Tools;
}

const EditToolInfo& GetEditTool(EditToolId id)
{
    const auto* found = std::ranges::find(Tools, id, &EditToolInfo::id);
    return found == std::end(Tools) ? Tools[0] : *found;
}

} // namespace orv
