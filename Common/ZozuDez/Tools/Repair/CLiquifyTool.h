// CLiquifyTool: the brush of the liquify page. It only tells where the hand goes.
#pragma once

#include "Common/ZozuDez/View/CEditViewTool.h"

#include <QTimer>

namespace orv {

constexpr auto LiquifyTool = ViewToolKind(21);

class CLiquifyTool : public CEditViewTool {
    Q_OBJECT

public:
    CLiquifyTool();
    void SetBrush(double diameter, double feathering); // in pixels; the share of it that is soft

    bool OnLButtonDown(const ToolMouse& mouse) override;
    bool OnMouseMove(const ToolMouse& mouse) override;
    bool OnLButtonUp(const ToolMouse& mouse) override;
    bool OnMouseWheel(const ToolMouse& mouse, int delta) override;
    void OnKillFocus() override { m_held.stop(); }

Q_SIGNALS:
    // In shares of the picture, from its top left.
    void Moved(QPointF from, QPointF to);
    void Held(QPointF place); // again and again while the button is down
    void WheelTurned(int notches, bool withShift);

private:
    void OnDetaching() override;
    [[nodiscard]] QPointF PlaceOf(const ToolMouse& mouse) const;

    QTimer m_held;
    QPointF m_place;
};

} // namespace orv
