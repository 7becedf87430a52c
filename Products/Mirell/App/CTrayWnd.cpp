#include "Products/Mirell/App/CTrayWnd.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/App/CMirellApp.h"
#include "Products/Mirell/App/Commands.h"
#include "Products/Mirell/Chrome/AboutBox.h"
#include "Products/Mirell/Chrome/CommandActions.h"
#include "Products/Mirell/Start/EndSignals.h"
#include "Products/Mirell/View/Viewer.h"

using orv::Str;

CTrayWnd::CTrayWnd()
    : m_icon(QApplication::windowIcon())
{
    m_menu.addAction(CommandName(Cmd::TrayManageWindow), [] { TheApp()->OpenManageWindow(); });
    m_menu.addAction(
        CommandName(Cmd::TrayViewWindow), [] { Viewer::Open(TheApp()->CreateViewWindow()->GetGroup(), {}, 0); });
    m_menu.setDefaultAction(m_menu.addAction(Str(22101, "About MirellDesk"), [] { ShowAboutBox(nullptr); }));
    m_menu.addSeparator();
    m_menu.addAction(CommandName(Cmd::TrayQuit), [] { DismissDialogsThen([] { TheApp()->CloseAll(); }); });

    m_icon.setToolTip(Str(1034, "MirellDesk"));
    m_icon.setContextMenu(&m_menu);
    connect(&m_icon, &QSystemTrayIcon::activated, this, &CTrayWnd::OnActivated);
    m_icon.show();
}

void CTrayWnd::OnActivated(QSystemTrayIcon::ActivationReason reason)
{
    ModeRegistry& modes = TheApp()->GetModeRegistry();
    if (reason == QSystemTrayIcon::Trigger) {
        m_clickOpened = modes.GetGroups().empty();
        if (m_clickOpened)
            TheApp()->OpenManageWindow();
        modes.BringModeFramesToFront();
    } else if (reason == QSystemTrayIcon::DoubleClick && !std::exchange(m_clickOpened, false)) {
        TheApp()->OpenManageWindow();
    }
}
