#include "Common/ZozuDez/View/CEditViewTool.h"

#include "Common/ZozuDez/View/CEditDIBView.h"

#include <cmath>

namespace orv {

QPoint ToolMouse::Pixel() const
{
    return {int(std::floor(image.x())), int(std::floor(image.y()))};
}

CEditViewTool::~CEditViewTool()
{
    for (const ToolFamily family : {ToolFamily::View, ToolFamily::Drawing})
        if (m_pView && m_pView->GetTool(family) == this)
            m_pView->SetTool(nullptr, family);
}

void CEditViewTool::SetView(CEditDIBView* view)
{
    if (m_pView)
        OnDetaching();
    m_pView = view;
    if (m_pView)
        OnAttached();
}

void CEditViewTool::Redraw() const
{
    if (m_pView)
        m_pView->update();
}

void CEditViewTool::UpdateCursor() const
{
    if (m_pView)
        m_pView->UpdateCursor();
}

} // namespace orv
