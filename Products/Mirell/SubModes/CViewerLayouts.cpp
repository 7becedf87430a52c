#include "Products/Mirell/SubModes/CViewerLayouts.h"

#include "Common/Platform/RegistryStore.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/CViewerOptions.h"
#include "Common/ThemeLib/Look.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"

#include <QToolBar>

using namespace Qt::StringLiterals;

namespace {

constexpr auto s_layout = "Layout"_L1, s_parts = "LayoutParts"_L1;

} // namespace

orv::RegKey GetLayoutKey(ViewerLayout layout)
{
    const QString below = layout == ViewerLayout::Edit ? u"\\Edit"_s
        : layout == ViewerLayout::Develop              ? u"\\Develop"_s
        : layout == ViewerLayout::Filter               ? u"\\Filter"_s
                                                       : QString();
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath) + u"\\Viewer"_s + below};
}

void CViewerLayouts::AddPane(CMirellDockingControlBar* pane, const ViewerPanePlace& place)
{
    m_panes.push_back({pane, place});
    if (IsIn(place.layouts) && !m_isAside)
        Place(m_panes.back());
    else if (IsForeignPane(pane->ControlId()) || m_isAside)
        pane->hide();
}

void CViewerLayouts::AddBar(QToolBar* bar, ViewerLayouts layouts, Qt::ToolBarArea side)
{
    m_bars.push_back({bar, layouts, side});
    m_frame.addToolBar(side, bar);
    bar->setVisible(IsIn(layouts) && !m_isAside);
}

void CViewerLayouts::AddWidget(QWidget* widget, ViewerLayouts layouts)
{
    m_widgets.emplace_back(widget, layouts);
    widget->setVisible(IsIn(layouts));
}

bool CViewerLayouts::IsForeignPane(int controlId) const
{
    return m_frame.Pane(controlId) && std::ranges::none_of(m_panes, [&](const Pane& each) {
        return each.pane->ControlId() == controlId && IsIn(each.place.layouts);
    });
}

void CViewerLayouts::Use(ViewerLayout layout)
{
    if (IsIn(layout))
        return;
    Keep();
    m_layout = layout;
    const bool wasAside = std::exchange(m_isAside, false);
    Load();
    PutAside(wasAside);
}

void CViewerLayouts::Keep()
{
    if (!m_layout || m_isAside)
        return;
    QStringList parts;
    for (const auto& [pane, place] : m_panes) {
        if (!IsIn(place.layouts))
            continue;
        parts << pane->objectName();
        if (place.setting)
            m_frame.GetOptions()->Get<orv::CViewerOptions>()->SwitchOf(*place.setting) = !pane->isHidden();
    }
    for (const Bar& each : m_bars)
        if (IsIn(each.layouts))
            parts << each.bar->objectName();
    m_kept = m_frame.SaveLayout();
    const orv::RegKey key = GetLayoutKey(ViewerLayout(m_layout.toInt()));
    if (key.QueryValue(s_layout) == m_kept && key.QueryValue(s_parts))
        return; // a filter that is opened doesn't wait for the disk
    const orv::CRegistryTransaction together;
    key.SetBinary(s_layout, m_kept);
    key.SetMultiString(s_parts, parts);
}

void CViewerLayouts::Reset()
{
    const orv::RegKey key = GetLayoutKey(ViewerLayout(m_layout.toInt()));
    key.DeleteValue(s_layout);
    key.DeleteValue(s_parts);
    for (const auto& [pane, place] : m_panes)
        if (IsIn(place.layouts) && place.setting)
            m_frame.GetOptions()->Get<orv::CViewerOptions>()->SwitchOf(*place.setting) = place.isShown;
    Load();
}

void CViewerLayouts::Load()
{
    const orv::RegKey key = GetLayoutKey(ViewerLayout(m_layout.toInt()));
    QStringList known;
    m_frame.ForgetHiddenSides();
    if (const auto stored = key.QueryValue(s_layout); stored && m_frame.LoadLayout(*stored))
        static_cast<void>(key.GetMultiString(s_parts, known));
    HideOthers();
    for (const Pane& each : m_panes) {
        if (!IsIn(each.place.layouts))
            continue;
        if (!known.contains(each.pane->objectName()))
            Place(each);
        if (each.place.setting && !each.pane->IsAutoHide())
            each.pane->setVisible(m_frame.GetOptions()->Get<orv::CViewerOptions>()->SwitchOf(*each.place.setting));
    }
    for (const auto& [bar, layouts, side] : m_bars)
        if (IsIn(layouts) && !known.contains(bar->objectName())) {
            m_frame.addToolBar(side, bar);
            bar->show();
        }
}

void CViewerLayouts::Place(const Pane& each)
{
    const auto& [pane, place] = each;
    pane->SetAutoHide(false);
    pane->setFloating(false);
    m_frame.addDockWidget(place.side, pane);
    if (CMirellDockingControlBar* above = m_frame.Pane(place.below))
        m_frame.splitDockWidget(above, pane, Qt::Vertical);
    if (CMirellDockingControlBar* front = m_frame.Pane(place.tab)) {
        m_frame.tabifyDockWidget(front, pane);
        front->raise();
    }
    const bool isAtASide = place.side == Qt::LeftDockWidgetArea || place.side == Qt::RightDockWidgetArea;
    if (place.size > 0)
        m_frame.resizeDocks({pane},
            {isAtASide ? std::clamp(Look::ForText(place.size), place.size, std::max(place.size, m_frame.width() / 4))
                       : place.size},
            isAtASide ? Qt::Horizontal : Qt::Vertical);
    pane->setFloating(place.floats);
    pane->setVisible(place.isShown);
}

void CViewerLayouts::HideOthers()
{
    for (const Pane& each : m_panes)
        if (IsForeignPane(each.pane->ControlId())) {
            each.pane->SetAutoHide(false);
            each.pane->hide();
        }
    for (const Bar& each : m_bars)
        if (!IsIn(each.layouts))
            each.bar->hide();
    for (const auto& [widget, layouts] : m_widgets)
        if (widget)
            widget->setVisible(IsIn(layouts));
}

void CViewerLayouts::PutAside(bool aside)
{
    if (aside == m_isAside)
        return;
    if (aside) {
        Keep();
        for (const Pane& each : m_panes)
            each.pane->hide();
        for (QToolBar* bar : m_frame.findChildren<QToolBar*>(Qt::FindDirectChildrenOnly))
            bar->hide();
    } else {
        m_frame.LoadLayout(m_kept);
        HideOthers();
    }
    m_isAside = aside;
}
