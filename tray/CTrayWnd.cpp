#include "tray/CTrayWnd.h"

#include "Common/DesktopParts/DesktopParts.h"
#include "Common/Messaging/ReceivedFiles.h"
#include "Common/Platform/Programs.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/CScannerOptions.h"
#include "Common/ThemeLib/Controls/CHyperLink.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/AboutBox.h"
#include "Products/Mirell/Chrome/Help.h"
#include "Products/Mirell/Start/EndSignals.h"
#include "tray/MobileSync/MobileSyncReceiver.h"

#include <QApplication>
#include <QMouseEvent>

using namespace Qt::StringLiterals;
using orv::Str;

namespace companion {

namespace {

const QString s_program = u"MirellTray"_s;

bool IsIconWanted()
{
    return orv::CCrawlerOptions(QString::fromUtf16(orv::ApplicationKeyPath)).LoadTrayIconSetting();
}

} // namespace

CTrayWnd::CTrayWnd(MobileSyncReceiver& receiver)
    : m_receiver(receiver)
{
    m_menu.setDefaultAction(m_menu.addAction(Str(200, "&Open MirellDesk"), this, &CTrayWnd::LaunchMainProgram));
    m_menu.addSeparator();
    if (orv::IsReceivingAllowed())
        AddReceiverItems();
    AddPage(Str(157, "MirellDesk on the &web"), Str(155, "https://mirelldesk.example/"));
    AddPage(Str(156, "&Go to the online storage"), Str(154, "https://mirelldesk.example/online"));
    m_menu.addSeparator();
    m_menu.addAction(Str(124, "&About MirellDesk"), [] { DismissDialogsThen([] { ShowAboutBox(nullptr); }); });
    QAction* const atLogin = m_menu.addAction(Str(201, "Start at &login"), this, &CTrayWnd::SetStartAtLogin);
    atLogin->setCheckable(true);
    connect(&m_menu, &QMenu::aboutToShow, atLogin, [=] { atLogin->setChecked(orv::StartsAtLogin(s_program)); });
    m_menu.addAction(Str(202, "&Quit"), [] { DismissDialogsThen([] { QApplication::exit(); }); });
    m_menu.installEventFilter(this);
    orv::WhenTrayIsThere(this, [this] { AddTrayIcon(); });
}

void CTrayWnd::AddTrayIcon()
{
    m_icon.emplace(QApplication::windowIcon());
    m_icon->setToolTip(Str(121, "MirellDesk"));
    m_icon->setContextMenu(&m_menu);
    connect(&*m_icon, &QSystemTrayIcon::activated, this, &CTrayWnd::OnActivated);
    m_icon->setVisible(IsIconWanted());
}

void CTrayWnd::OnOptionsChanged()
{
    if (m_icon)
        m_icon->setVisible(IsIconWanted());
}

void CTrayWnd::AddReceiverItems()
{
    QAction* const start = m_menu.addAction(Str(179, "&Start Mobile Sync"), [] { MobileSyncReceiver::Start(); });
    QAction* const stop = m_menu.addAction(Str(180, "S&top Mobile Sync"), [] { MobileSyncReceiver::Stop(); });
    QAction* const details = m_menu.addAction(Str(181, "Show Mobile Sync &details…"),
        [] { DismissDialogsThen([] { MobileSyncReceiver::ShowDetails(nullptr); }); });
    m_menu.addSeparator();
    const auto update = [=, this] {
        const bool isRunning = m_receiver.IsRunning();
        start->setEnabled(!isRunning);
        stop->setEnabled(isRunning);
        details->setEnabled(isRunning);
    };
    connect(&m_receiver, &MobileSyncReceiver::RunningChanged, this, update);
    update();
}

// Nobody is sent to an address that doesn't exist.
void CTrayWnd::AddPage(const QString& text, const QString& address)
{
    if (const QString page = GetWebPage(address); !page.isEmpty())
        m_menu.addAction(text, [page] { OpenOrTell(nullptr, page); });
}

// ---- the mouse

// The first click of a double click has opened the menu, which gets the second one, or the panel tells of it.
void CTrayWnd::OnActivated(QSystemTrayIcon::ActivationReason reason)
{
    if (reason == QSystemTrayIcon::DoubleClick)
        LaunchMainProgram();
    else if (reason == QSystemTrayIcon::Trigger)
        ShowMenu();
}

void CTrayWnd::ShowMenu()
{
    if (QGuiApplication::platformName() != u"xcb"_s) // no window may say where it opens; the other button has the menu
        return LaunchMainProgram();
    if (m_sinceClick.isValid() && !m_sinceClick.hasExpired(QApplication::doubleClickInterval()))
        return LaunchMainProgram();
    m_sinceClick.start();
    m_menu.popup(QCursor::pos());
}

bool CTrayWnd::eventFilter(QObject* object, QEvent* event)
{
    if (event->type() == QEvent::MouseButtonPress && m_sinceClick.isValid()
        && !m_sinceClick.hasExpired(QApplication::doubleClickInterval())
        && !m_menu.rect().contains(static_cast<QMouseEvent*>(event)->position().toPoint())) {
        m_menu.close();
        LaunchMainProgram();
        return true;
    }
    return QObject::eventFilter(object, event);
}

// ---- commands

void CTrayWnd::LaunchMainProgram()
{
    m_sinceClick.invalidate();
    m_menu.close();
    if (const orv::Result<> started = orv::StartProgram(u"MirellDesk"_s); !started)
        MirellMessageBox(
            nullptr, Str(203, "MirellDesk can't be started").arg(QString::fromStdString(started.error().message)));
}

void CTrayWnd::SetStartAtLogin(bool on)
{
    if (const orv::Result<> done = orv::SetStartAtLogin(s_program, on); !done)
        MirellMessageBox(nullptr, Str(204, "That can't be changed").arg(QString::fromStdString(done.error().message)));
}

} // namespace companion
