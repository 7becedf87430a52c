#include "Common/ZozuDez/View/Pickers/CColorSelectTool.h"

#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/ToolPainting.h"

namespace orv {

void CColorSelectTool::SetMode(int mode)
{
    m_mode = mode;
    Reset();
    UpdateCursor();
}

void CColorSelectTool::Sample(const ToolMouse& mouse)
{
    const QColor colour = m_sampler.At(*GetView(), mouse.image);
    m_info.MoveTo(GetView(), mouse.view);
    m_info.SetColor(GetView(), colour);
    if (colour.isValid() && m_isButtonDown)
        Q_EMIT ColourPicked(colour, mouse.Pixel());
    else if (colour.isValid())
        Q_EMIT ColourHovered(colour, mouse.Pixel());
}

bool CColorSelectTool::OnLButtonDown(const ToolMouse& mouse)
{
    m_isButtonDown = true;
    Sample(mouse);
    return true;
}

bool CColorSelectTool::OnLButtonUp(const ToolMouse& /*mouse*/)
{
    OnKillFocus();
    return true;
}

void CColorSelectTool::OnKillFocus()
{
    if (std::exchange(m_isButtonDown, false))
        Q_EMIT PickEnded();
}

bool CColorSelectTool::OnMouseMove(const ToolMouse& mouse)
{
    if (m_mode != Off) // the first pick may have switched it off
        Sample(mouse);
    return true;
}

void CColorSelectTool::OnMouseLeave()
{
    Reset();
    Q_EMIT PointerLeft();
}

std::optional<QCursor> CColorSelectTool::GetCursor(const ToolMouse& /*mouse*/) const
{
    const QColor badge = m_mode == BlackPoint ? Qt::black
        : m_mode == GreyPoint                 ? Qt::gray
        : m_mode == WhitePoint                ? Qt::white
                                              : QColor();
    return IconCursor(QStringLiteral("eyedropper"), {0, 15}, badge);
}

void CColorSelectTool::Draw(QPainter& painter)
{
    m_info.Draw(painter, *GetView());
}

} // namespace orv
