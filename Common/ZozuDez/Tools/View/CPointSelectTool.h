// CPointSelectTool: picks a point of the picture for a page. Points are fractions of it, FROM THE BOTTOM LEFT.
#pragma once

#include "Common/ZozuDez/View/CEditViewTool.h"

namespace orv {

class CPointSelectTool : public CEditViewTool {
    Q_OBJECT

public:
    void SetPickMode(bool on); // with cross hairs
    void PickViewCentre();

    bool OnLButtonDown(const ToolMouse& mouse) override;
    bool OnMouseMove(const ToolMouse& mouse) override;
    bool OnLButtonUp(const ToolMouse& mouse) override;
    [[nodiscard]] std::optional<QCursor> GetCursor(const ToolMouse& mouse) const override;

Q_SIGNALS:
    // None of them beside the picture.
    void PointPicked(QPointF point); // at the press, and at every move while it is held
    void PointReleased(QPointF point);
    void PointHovered(QPointF point);

private:
    bool Tell(void (CPointSelectTool::*signal)(QPointF), QPoint pixel);

    bool m_isPicking = false;
};

} // namespace orv
