// CEyedropperTool: takes the foreground colour from the picture as it is seen, with the right button the background
// colour. Dragged out of the view it takes that of the screen, where the desktop allows it.
#pragma once

#include "Common/ZozuDez/Tools/Colours/CDrawingColours.h"
#include "Common/ZozuDez/View/CEditViewTool.h"
#include "Common/ZozuDez/View/Pickers/CColorSelectInfo.h"

namespace orv {

class CEyedropperTool final : public CEditViewTool {
public:
    bool OnLButtonDown(const ToolMouse& mouse) override { return Pick(mouse); }
    bool OnRButtonDown(const ToolMouse& mouse) override { return Pick(mouse); }
    bool OnMouseMove(const ToolMouse& mouse) override { return Pick(mouse); }
    void OnMouseLeave() override { Reset(); }
    void Reset() override { m_info.Clear(GetView()); }
    [[nodiscard]] std::optional<QCursor> GetCursor(const ToolMouse&) const override;
    void Draw(QPainter& painter) override { m_info.Draw(painter, *GetView()); }

private:
    [[nodiscard]] QColor ColourAt(const ToolMouse& mouse) const; // invalid: there is none
    bool Pick(const ToolMouse& mouse);

    CColorSelectInfo m_info;
};

} // namespace orv
