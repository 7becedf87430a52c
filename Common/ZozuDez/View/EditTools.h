// The tools that a person can choose in Edit, in the order of the tool strip.
#pragma once

#include "Common/ZozuDez/Session/IEditTool.h"

#include <span>

namespace orv {

// Stored in settings. A drawing tool's kind in the table of tools is this number.
enum class EditToolId {
    None = 0,
    SelectRectangle = 5,
    SelectEllipse = 6,
    SelectFreely = 7,
    MagicWand = 8,
    Brush = 9,
    Curve = 10,
    Line = 11,
    Arrow = 12,
    Rectangle = 13,
    Ellipse = 14,
    Polygon = 15,
    SelectPolygon = 16,
    Eraser = 17,
    Move = 18,
    Fill = 19,
    SelectionBrush = 20,
    SmartErase = 21,
    Eyedropper = 121,
    Gradient = 123,
    ResizeCanvas = 133,
    Text = 134,
};

struct EditToolInfo {
    EditToolId id;
    int command; // of the window
    const char* icon;
    int name;  // the number of a text
    int group; // a line stands between two groups
    ToolFamily family = ToolFamily::Drawing;
    int kind = int(id);
};

[[nodiscard]] std::span<const EditToolInfo> GetEditTools();
[[nodiscard]] const EditToolInfo& GetEditTool(EditToolId id);

} // namespace orv
