#include "Common/ZozuDez/Tools/Repair/CLiquifyTool.h"

#include "Common/ZozuDez/View/CEditDIBView.h"

namespace orv {

using namespace std::chrono_literals;

CLiquifyTool::CLiquifyTool()
{
    m_held.setInterval(30ms);
    connect(&m_held, &QTimer::timeout, this, [this] { Q_EMIT Held(m_place); });
}

void CLiquifyTool::SetBrush(double diameter, double feathering)
{
    if (GetView())
        GetView()->SetBrushCursor(BrushCursor{diameter * (1 - feathering), diameter * feathering, {}});
}

void CLiquifyTool::OnDetaching()
{
    m_held.stop();
    GetView()->SetBrushCursor({});
}

QPointF CLiquifyTool::PlaceOf(const ToolMouse& mouse) const
{
    const QSize size = GetView()->GetImageSize();
    return {
        std::clamp(mouse.image.x() / size.width(), -1.0, 2.0), std::clamp(mouse.image.y() / size.height(), -1.0, 2.0)};
}

bool CLiquifyTool::OnLButtonDown(const ToolMouse& mouse)
{
    m_place = PlaceOf(mouse);
    m_held.start();
    Q_EMIT Held(m_place);
    return true;
}

bool CLiquifyTool::OnMouseMove(const ToolMouse& mouse)
{
    if (const QPointF place = PlaceOf(mouse); m_held.isActive() && place != m_place)
        Q_EMIT Moved(std::exchange(m_place, place), place);
    return m_held.isActive();
}

bool CLiquifyTool::OnLButtonUp(const ToolMouse& mouse)
{
    OnMouseMove(mouse);
    m_held.stop();
    return true;
}

bool CLiquifyTool::OnMouseWheel(const ToolMouse& mouse, int delta)
{
    if (mouse.HasControl()) // zooms
        return false;
    Q_EMIT WheelTurned(delta > 0 ? 1 : -1, mouse.HasShift());
    return true;
}

} // namespace orv
