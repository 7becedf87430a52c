// CTiltShiftTool: the sharp band of a tilt-shift and its two fades, as four lines across an axis with five handles.
//
// The middle one moves all; the others slide along the axis and turn it, with Shift in steps of 45 degrees.
#pragma once

#include "Common/ZozuDez/View/CEditViewTool.h"

#include <array>

namespace orv {

struct CTiltShiftParams;

class CTiltShiftTool : public CEditViewTool {
    Q_OBJECT

public:
    void WriteParams(CTiltShiftParams& params) const; // its four places
    void ReadParams(const CTiltShiftParams& params);  // silent
    void ResetPoints();
    [[nodiscard]] const std::array<QPointF, 5>& GetPoints() const { return m_points; } // pixels of the picture

    bool OnLButtonDown(const ToolMouse& mouse) override;
    bool OnMouseMove(const ToolMouse& mouse) override;
    bool OnLButtonUp(const ToolMouse& mouse) override;
    void OnMouseLeave() override; // the lines go, so that the result can be judged
    void OnKillFocus() override;
    [[nodiscard]] std::optional<QCursor> GetCursor(const ToolMouse& mouse) const override;
    void Draw(QPainter& painter) override;

Q_SIGNALS:
    void PointsChanged(); // at every move of a drag
    void DragEnded();

protected:
    void OnAttached() override { ResetPoints(); }

private:
    [[nodiscard]] QSizeF GetImageSize() const;
    [[nodiscard]] int HitTest(QPointF viewPoint) const; // -1: none
    void DragTo(const ToolMouse& mouse);

    std::array<QPointF, 5> m_points; // outer, inner, middle, inner, outer
    int m_hot = -1;
    std::optional<QPointF> m_grip; // from the pointer to the hot handle, while that is dragged
    bool m_isVisible = true;
    bool m_isStuck = false; // the hot handle can't follow the pointer past its neighbour
};

} // namespace orv
