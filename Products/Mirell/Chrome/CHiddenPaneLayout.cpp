#include "Products/Mirell/Chrome/CHiddenPaneLayout.h"

#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"

QList<CMirellDockingControlBar*> CHiddenPaneLayout::GetShown(Qt::DockWidgetArea side) const
{
    QList<CMirellDockingControlBar*> shown;
    for (CMirellDockingControlBar* pane : m_frame.Panes())
        if (!pane->isHidden() && !pane->isFloating() && m_frame.dockWidgetArea(pane) == side)
            shown.append(pane);
    // Of tabs only the one in front is seen.
    std::ranges::stable_partition(
        shown, [](const CMirellDockingControlBar* pane) { return pane->visibleRegion().isEmpty(); });
    return shown;
}

void CHiddenPaneLayout::SetHidden(Qt::DockWidgetArea side, bool hidden)
{
    if (!hidden) {
        for (const int id : m_hidden.take(side))
            if (CMirellDockingControlBar* pane = m_frame.Pane(id)) {
                pane->show();
                pane->raise();
            }
        m_frame.MakeRoomSoon();
        return;
    }
    for (CMirellDockingControlBar* pane : GetShown(side)) {
        m_hidden[side].append(pane->ControlId());
        pane->hide();
    }
}

void CHiddenPaneLayout::Forget(int pane)
{
    m_hidden.removeIf([pane](auto side) {
        side.value().removeAll(pane);
        return side.value().isEmpty();
    });
}
