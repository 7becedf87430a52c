// CGradientTool: the handles of a linear or radial gradient. A press beside them begins a new one.
//
// Shift keeps to multiples of 45°, and makes circles. A double click on a radial one's middle fits it to the picture.
// What the gradient is for is up to the two tools in GradientTools.h.
#pragma once

#include "Common/PImage/Drawing/ShapeInstructions.h"
#include "Common/ZozuDez/Tools/Drawing/CDrawingTool.h"
#include "Common/ZozuDez/View/DrawingCursors.h"

namespace orv {

class CGradientTool : public CDrawingTool {
    Q_OBJECT

public:
    bool OnLButtonDown(const ToolMouse& mouse) override;
    bool OnMouseMove(const ToolMouse& mouse) override;
    bool OnLButtonUp(const ToolMouse& mouse) override;
    bool OnLButtonDblClk(const ToolMouse& mouse) override;
    void OnKillFocus() override { EndDrag(); }
    [[nodiscard]] std::optional<QCursor> GetCursor(const ToolMouse& mouse) const override;
    [[nodiscard]] bool IsDrawing() const override { return m_dragged != GradientHandle::None; }

protected:
    CGradientTool(CEditMgr& session, EditToolId id, bool isRadial);

    [[nodiscard]] virtual bool MayBegin() const { return true; }
    virtual void OnGradientMoved() = 0;
    virtual void OnGradientPlaced() { }

    // Parts of the picture, as instructions have them. Nothing: there is no gradient.
    using Handles = std::array<QPointF, 4>;
    [[nodiscard]] const std::optional<Handles>& GetHandles() const { return m_handles; }
    void SetHandles(const std::optional<Handles>& handles); // ends a drag
    [[nodiscard]] bool IsRadial() const { return GetDrawingOptions().ToolMode == 1; }
    [[nodiscard]] std::shared_ptr<CGradientInstructions> MakeGradient() const;
    void ShowHandles();
    void OnAttached() override { ShowHandles(); }

private:
    [[nodiscard]] QTransform ToPicture() const;
    [[nodiscard]] Handles DraggedTo(QPointF point, bool isConstrained) const; // in the picture's pixels
    void EndDrag();

    std::optional<Handles> m_handles;
    Handles m_atPress; // in the picture's pixels
    QPointF m_pressed;
    GradientHandle m_dragged = GradientHandle::None;
    bool m_isNew = false, m_hasMoved = false;
};

} // namespace orv
