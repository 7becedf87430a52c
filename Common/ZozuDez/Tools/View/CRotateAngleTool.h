// CRotateAngleTool: a line is drawn along something that should be level or upright, and its angle is told.
#pragma once

#include "Common/ZozuDez/View/CEditViewTool.h"

#include <QLineF>

namespace orv {

class CRotateAngleTool : public CEditViewTool {
    Q_OBJECT

public:
    enum Mode { Off = 0, Horizon = 1, Upright = 2, Either = 3 }; // they differ in the pointer

    void SetMode(int mode) override;
    [[nodiscard]] int GetMode() const override { return m_mode; }

    bool OnLButtonDown(const ToolMouse& mouse) override;
    bool OnMouseMove(const ToolMouse& mouse) override;
    bool OnLButtonUp(const ToolMouse& mouse) override;
    void OnKillFocus() override;
    [[nodiscard]] bool WantsAutoScroll() const override { return true; }
    [[nodiscard]] std::optional<QCursor> GetCursor(const ToolMouse& mouse) const override;
    void Draw(QPainter& painter) override;

Q_SIGNALS:
    // Above -90 and up to 90; negative for a line that rises to the right. A click tells nothing.
    void AngleMeasured(double degrees);

private:
    int m_mode = Off;
    std::optional<QLineF> m_line; // in the picture
};

} // namespace orv
