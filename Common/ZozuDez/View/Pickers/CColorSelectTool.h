// CColorSelectTool: an eyedropper for pages and panes. It tells the colour under the pointer and shows it there.
#pragma once

#include "Common/ZozuDez/View/CEditViewTool.h"
#include "Common/ZozuDez/View/Pickers/CColorSelectInfo.h"

namespace orv {

class CColorSelectTool : public CEditViewTool {
    Q_OBJECT

public:
    enum Mode { Off = 0, Colour = 1, BlackPoint = 2, GreyPoint = 3, WhitePoint = 4 };

    void SetMode(int mode) override;
    [[nodiscard]] int GetMode() const override { return m_mode; }
    [[nodiscard]] ColourSampler& Sampler() { return m_sampler; }
    void SetColor(const QColor& colour) { m_info.SetColor(GetView(), colour); } // to show another than was sampled

    bool OnLButtonDown(const ToolMouse& mouse) override;
    bool OnLButtonUp(const ToolMouse& mouse) override;
    bool OnMouseMove(const ToolMouse& mouse) override;
    void OnMouseLeave() override;
    void OnKillFocus() override;
    void Reset() override { m_info.Clear(GetView()); }
    [[nodiscard]] std::optional<QCursor> GetCursor(const ToolMouse& mouse) const override;
    void Draw(QPainter& painter) override;

Q_SIGNALS:
    void ColourPicked(const QColor& colour, QPoint pixel); // at the press, and at every move while it is held
    void PickEnded();
    void ColourHovered(const QColor& colour, QPoint pixel);
    void PointerLeft();

private:
    void Sample(const ToolMouse& mouse);

    int m_mode = Off;
    bool m_isButtonDown = false;
    ColourSampler m_sampler;
    CColorSelectInfo m_info;
};

} // namespace orv
