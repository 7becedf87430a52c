// CObjectManipulator: a frame around the object's origin, with eight handles and a knob that turns it.
//
// Shift switches the keeping of proportions, and turns in steps of 45°. A handle that crosses the opposite one mirrors.
#pragma once

#include "Common/ZozuDez/Tools/Place/IViewManipulator.h"

namespace orv {

class CObjectManipulator final : public IViewManipulator {
public:
    struct Rules {
        bool changesSize = false; // handles make the frame larger, not what is in it
        bool keepsProportions = true;
        bool turns = true;
        double moveMargin = 24; // so far around the frame a press moves it, in the view's units
    };

    CObjectManipulator(const CEditDIBView& view, const Rules& rules)
        : IViewManipulator(view)
        , m_rules(rules)
    {
    }

    void KeepProportions(bool keep) { m_rules.keepsProportions = keep; }
    void SetSize(QSizeF size) { m_size = size; }
    [[nodiscard]] QSizeF GetSize() const { return m_size; }
    [[nodiscard]] QRectF GetBounds() const { return GetTransform().mapRect(Box()); } // in the picture
    [[nodiscard]] bool HasHandleAt(QPointF viewPoint) const;

    bool BeginDrag(const ToolMouse& mouse, bool isOnContent) override;
    void DragTo(const ToolMouse& mouse) override;
    [[nodiscard]] std::optional<QCursor> GetCursor(const ToolMouse& mouse, bool isOnContent) const override;
    void Draw(QPainter& painter) const override;

private:
    struct Grip {
        enum Kind { None, Move, Turn, Resize } kind = None;
        QPoint side{}; // of a handle: -1, 0 or 1 both ways
    };

    [[nodiscard]] QRectF Box() const { return {Anchor({-1, -1}), m_size}; }
    [[nodiscard]] QPointF Anchor(QPoint side) const
    {
        return {side.x() * m_size.width() / 2, side.y() * m_size.height() / 2};
    }
    [[nodiscard]] QPointF KnobInView() const;
    [[nodiscard]] Grip HitTest(QPointF viewPoint, bool isOnContent) const;
    void Resize(QPointF handle, bool keepsProportions);

    Rules m_rules;
    QSizeF m_size{0, 0}, m_sizeAtPress;
    Grip m_grip;
};

void DrawThirdsGrid(QPainter& painter, const QRectF& frame);

} // namespace orv
