// CFreeAngleCropTool: the hand's side of a crop frame that can be turned. The frame is its owner's, who changes it as
// the tool tells and hands it back. Places are fractions of the picture, FROM THE BOTTOM LEFT.
#pragma once

#include "Common/ZozuDez/View/CEditViewTool.h"

#include <QPolygonF>

namespace orv {

class CFreeAngleCropTool : public CEditViewTool {
    Q_OBJECT

public:
    void SetFrame(const QPolygonF& corners); // four; else there is none, and a press starts one

    bool OnLButtonDown(const ToolMouse& mouse) override;
    bool OnMouseMove(const ToolMouse& mouse) override;
    bool OnLButtonUp(const ToolMouse& mouse) override;
    void OnKillFocus() override;
    [[nodiscard]] std::optional<QCursor> GetCursor(const ToolMouse& mouse) const override;
    void Draw(QPainter& painter) override;

Q_SIGNALS:
    void FrameStarted(QPointF at);          // its point 4 is dragged from then on
    void PointMoved(int index, QPointF to); // 0 to 7: the corners are even, between them the middles of the sides
    void FrameMoved(QPointF step);
    void FrameTurned(double radians); // since the last; counter-clockwise as it is seen
    void DragEnded();

private:
    enum : int { Nothing = -3, Turning = -2, Moving = -1 }; // else a point

    [[nodiscard]] QTransform ToView() const;
    [[nodiscard]] QPointF GetViewPoint(int index) const;
    [[nodiscard]] int HitTest(QPointF viewPoint) const;

    QPolygonF m_corners;
    int m_dragged = Nothing;
    QPointF m_last; // in the view
};

} // namespace orv
