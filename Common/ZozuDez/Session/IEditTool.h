// IEditTool: a tool in use, as the session sees it. ToolEntry: the line by which it joins the editor.
//
// Mouse, keys and painting pass between the view and the tool's own base classes, not through the session.
#pragma once

#include <memory>

namespace orv {

class CEditMgr;

// One tool of each family can be in use.
enum class ToolFamily {
    View,    // frames, handles and pickers: kinds of ViewToolKind
    Drawing, // brushes, shapes and selections: kinds of their own
};

enum ViewToolKind : int {
    NoTool = 0,
    ColorSelectTool = 1,
    CropTool = 2,
    PointSelectTool = 3,
    FreeAngleCropTool = 4,
    BubbleTextTool = 5,
    WatermarkTool = 6,
    RotateAngleTool = 7,
    PerspectiveTool = 8,
    SelectionTool = 9,
    DragTool = 10,
    GeometryCropTool = 11,
    MultiRedEyeTool = 12,
    SetPreviewLocationTool = 13,
    TiltShiftTool = 14,
    MoveTool = 18,
    ResizeCanvasTool = 19,
    TextTool = 20,
};

class IEditTool {
public:
    virtual ~IEditTool() = default;

    // What it shows but hasn't recorded yet: a moved layer, an open polygon. The session has it committed before any
    // other step, before a filter and before saving, and cancelled when the document goes.
    [[nodiscard]] virtual bool HasPendingChange() const { return false; }
    virtual void Commit() { }
    virtual void Cancel() { }

    // True: it took back something of its own, such as its last point, and the history stays as it is.
    virtual bool UndoOwnStep() { return false; }
    // While it holds a gradient's or a frame's handles the history can't be moved, nor layers and masks rebuilt.
    [[nodiscard]] virtual bool HoldsDocument() const { return false; }

    virtual void OnImageChanged() { } // by a step, undo or redo
    virtual void OnLayerChanged() { } // another layer, or its mask, was selected
    virtual void OnLayerClicked() { } // by the person, in the list of layers: it may take the keyboard
};

struct ToolEntry {
    ToolFamily family = ToolFamily::View;
    int kind = NoTool;
    std::unique_ptr<IEditTool> (*create)(CEditMgr& session) = nullptr;
};

template<typename Tool>
std::unique_ptr<IEditTool> MakeTool(CEditMgr& session)
{
    if constexpr (std::is_constructible_v<Tool, CEditMgr&>)
        return std::make_unique<Tool>(session);
    else
        return std::make_unique<Tool>();
}

} // namespace orv
