// CPerspectiveTool: four corners over the picture, dragged singly or by the middles of their sides.
#pragma once

#include "Common/ZozuDez/View/CEditViewTool.h"

#include <QPolygon>

namespace orv {

class CPerspectiveTool : public CEditViewTool {
    Q_OBJECT

public:
    // Clockwise from the top left, in pixels of the picture. At first its own corners; they may lie outside of it.
    [[nodiscard]] const QPolygon& GetCorners() const { return m_corners; }
    void SetCorners(const QPolygon& corners); // silent; anything but four resets them
    void ResetCorners() { SetCorners({}); }
    [[nodiscard]] QRect GetImageRect() const;

    bool OnLButtonDown(const ToolMouse& mouse) override;
    bool OnMouseMove(const ToolMouse& mouse) override;
    bool OnLButtonUp(const ToolMouse& mouse) override;
    void OnKillFocus() override;
    [[nodiscard]] bool WantsAutoScroll() const override { return true; }
    [[nodiscard]] std::optional<QCursor> GetCursor(const ToolMouse& mouse) const override;
    void Draw(QPainter& painter) override;

Q_SIGNALS:
    void CornersChanged(const QPolygon& corners);
    void DragEnded();

protected:
    void OnAttached() override { ResetCorners(); }

private:
    // Handles are numbered clockwise: the even ones are corners.
    [[nodiscard]] QPointF GetHandle(int handle) const;
    [[nodiscard]] int HitTest(QPointF viewPoint) const; // -1: none

    QPolygon m_corners;
    int m_dragged = -1;
    QPointF m_grip; // from the pointer to the handle
};

} // namespace orv
