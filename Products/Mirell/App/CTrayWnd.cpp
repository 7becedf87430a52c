#include "Products/Mirell/App/CTrayWnd.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/App/Commands.h"
#include "Products/Mirell/Chrome/AboutBox.h"
#include "Products/Mirell/Chrome/CommandActions.h"
#include "Products/Mirell/ScreenCapture/Commands.h"
#include "Products/Mirell/ScreenCapture/CScreenCapture.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/Modes.h"
#include "Products/Mirell/Start/EndSignals.h"

#include <QApplication>

using orv::Str;

CTrayWnd::CTrayWnd()
    : m_icon(QApplication::windowIcon())
{
    m_menu.addAction(CommandName(Cmd::TrayManageWindow), [] { Application()->OpenManageWindow(); });
    m_menu.addAction(
        CommandName(Cmd::TrayViewWindow), [] { SwitchMode(Application()->CreateViewGroup(), AppMode::View); });
    m_menu.addAction(CommandName(Cmd::CaptureScreen), [] { CScreenCapture::Begin(nullptr); });
    m_menu.setDefaultAction(m_menu.addAction(Str(22101, "About MirellDesk"), [] { ShowAboutBox(nullptr); }));
    m_menu.addSeparator();
    m_menu.addAction(CommandName(Cmd::TrayQuit), [] { DismissDialogsThen([] { Application()->CloseAll(); }); });

    m_icon.setToolTip(Str(1034, "MirellDesk"));
    m_icon.setContextMenu(&m_menu);
    connect(&m_icon, &QSystemTrayIcon::activated, this, &CTrayWnd::OnActivated);
    m_icon.show();
}

void CTrayWnd::OnActivated(QSystemTrayIcon::ActivationReason reason)
{
    ModeRegistry& modes = Application()->GetModeRegistry();
    if (reason == QSystemTrayIcon::Trigger) {
        m_clickOpened = modes.GetGroups().empty();
        if (m_clickOpened)
            Application()->OpenManageWindow();
        modes.BringModeFramesToFront();
    } else if (reason == QSystemTrayIcon::DoubleClick && !std::exchange(m_clickOpened, false)) {
        Application()->OpenManageWindow();
    }
}
