// CShapeTool: draws rectangles, ellipses, lines and arrows by one drag; a curve by a drag and a click that bends it; a
// polygon click by click, until a double click, Enter, or a click beside the picture.
//
// Shift gives squares, circles, and level or upright lines. Outlines have the foreground colour, fills the
// background's.
#pragma once

#include "Common/PImage/Drawing/ShapeInstructions.h"
#include "Common/ZozuDez/Tools/Drawing/CDrawingTool.h"
#include "Common/ZozuDez/Tools/Shapes/CToolPreview.h"

namespace orv {

class CShapeTool final : public CDrawingTool {
public:
    CShapeTool(CEditMgr& session, EditToolId id);

    bool OnLButtonDown(const ToolMouse& mouse) override;
    bool OnMouseMove(const ToolMouse& mouse) override;
    bool OnLButtonUp(const ToolMouse& mouse) override;
    bool OnLButtonDblClk(const ToolMouse& mouse) override;
    void OnKillFocus() override { Cancel(); }
    [[nodiscard]] bool WantsAutoScroll() const override { return true; }
    [[nodiscard]] bool TakesKey(const QKeyEvent& event) const override;
    bool OnKeyDown(const QKeyEvent& event) override;
    [[nodiscard]] QWidget* CreateOptionBar() override;

    [[nodiscard]] bool IsDrawing() const override { return !m_placed.isEmpty(); }
    [[nodiscard]] bool HasPendingChange() const override { return IsDrawing(); }
    void Commit() override; // what has been placed, without the point that follows the mouse
    void Cancel() override;
    bool UndoOwnStep() override;

private:
    void OnOptionChanged() override { ShowShape(); }
    [[nodiscard]] QPoint PlaceOf(const ToolMouse& mouse) const;
    [[nodiscard]] std::shared_ptr<CShapeInstructions> MakeShape(QPolygon points) const;
    void ShowShape();

    const CShapeInstructions::Kind m_kind;
    CToolPreview m_preview{*this};
    QPolygon m_placed;
    QPoint m_pointer;
};

} // namespace orv
