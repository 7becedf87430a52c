#include "Products/Mirell/App/CTrayWnd.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/App/AboutBox.h"
#include "Products/Mirell/App/CMirellApp.h"
#include "Products/Mirell/Chrome/CommandActions.h"

using orv::Str;

CTrayWnd::CTrayWnd()
    : m_icon(QApplication::windowIcon())
{
    m_menu.addAction(CommandName(2111), [] { TheApp()->OpenManageWindow(); });
    m_menu.addAction(CommandName(2112), [] { TheApp()->OpenViewWindow({}); });
    m_menu.setDefaultAction(m_menu.addAction(Str(22101), [] { ShowAboutBox(nullptr); }));
    m_menu.addSeparator();
    m_menu.addAction(CommandName(2110), [] { TheApp()->CloseAll(); });

    m_icon.setToolTip(Str(1034));
    m_icon.setContextMenu(&m_menu);
    connect(&m_icon, &QSystemTrayIcon::activated, this, &CTrayWnd::OnActivated);
    m_icon.show();
}

void CTrayWnd::OnActivated(QSystemTrayIcon::ActivationReason reason)
{
    if (reason == QSystemTrayIcon::Trigger && !TheApp()->GetModeRegistry().GetGroups().empty())
        TheApp()->GetModeRegistry().BringModeFramesToFront();
    else if (reason == QSystemTrayIcon::Trigger || reason == QSystemTrayIcon::DoubleClick)
        TheApp()->OpenManageWindow();
}
