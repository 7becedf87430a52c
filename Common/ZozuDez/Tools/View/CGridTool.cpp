#include "Common/ZozuDez/Tools/View/CGridTool.h"

#include "Common/ZozuDez/View/CEditDIBView.h"

namespace orv {

void CGridTool::OnAttached()
{
    m_wasShown = GetView()->IsGridShown();
    GetView()->ShowGrid(true);
}

void CGridTool::OnDetaching()
{
    GetView()->ShowGrid(m_wasShown);
}

} // namespace orv
