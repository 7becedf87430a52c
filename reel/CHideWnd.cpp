#include "reel/CHideWnd.h"

#include "Common/Messaging/FrameMessages.h"
#include "Common/Platform/FileName.h"
#include "Common/Settings/CGenericOptions.h"
#include "Common/ThemeLib/CMirellThemeManager.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/AboutBox.h"
#include "reel/CTFrameWnd.h"

#include <QApplication>
#include <QMenu>
#include <QPixmapCache>
#include <QScreen>
#include <QSystemTrayIcon>
#include <QWindow>

using namespace orv;
using namespace Qt::StringLiterals;

CHideWnd::CHideWnd(CFrameThemes themes, bool waitsForFolder)
    : m_themes(std::move(themes))
    , m_waitsForFolder(waitsForFolder)
{
    QPixmapCache::setCacheLimit(64 << 10); // KB: the decorations of large frames on fine screens
    connect(&m_compositor, &CDesktopJobWatch::Changed, this, [this] {
        for (CTFrameWnd* const frame : m_frames)
            frame->OnCompositorChange();
    });
    const auto watch = [this](QScreen* screen) {
        connect(screen, &QScreen::availableGeometryChanged, this, &CHideWnd::OnDisplayChange);
        OnDisplayChange();
    };
    for (QScreen* const screen : QGuiApplication::screens())
        watch(screen);
    connect(qApp, &QGuiApplication::screenAdded, this, watch);
    connect(qApp, &QGuiApplication::screenRemoved, this, &CHideWnd::OnDisplayChange, Qt::QueuedConnection);

    CreateFrame();
    WhenTrayIsThere(this, [this] { ShowTrayIcon(); });
    Listen();
}

CHideWnd::~CHideWnd()
{
    m_port.Close();
    qDeleteAll(m_frames);
}

// ---- frames

CTFrameWnd* CHideWnd::CreateFrame(const QString& folder)
{
    if (!HasRoom())
        return nullptr;
    auto* const frame = new CTFrameWnd(*this);
    frame->setObjectName(u"Frame%1"_s.arg(m_frames.size() + 1));
    frame->setWindowTitle(Str(102, "MirellReel") + u' ' + QString::number(m_frames.size() + 1));
    frame->SetTiming(m_settings.GetTiming());
    frame->SetAppearance(m_settings.GetAppearance());

    QList<QRect> others;
    for (const CTFrameWnd* const other : m_frames)
        others << other->geometry();
    const std::optional<QPoint> kept = others.isEmpty() ? m_settings.GetPlace() : std::nullopt;
    frame->move(kept ? *kept : PlaceNewFrame(frame->size(), others, GetMonitors()));
    frame->OnDisplayChange();
    if (m_frames.isEmpty())
        connect(frame, &CTFrameWnd::Dropped, this, [this, frame] { m_settings.StorePlace(frame->pos()); });

    m_frames << frame;
    if (FrameFolder shown = m_settings.GetFolder(); !m_waitsForFolder || !folder.isEmpty()) {
        if (!folder.isEmpty())
            shown.path = folder;
        frame->SetSourceFolder(shown);
    }
    KeepOffTaskBar(frame->winId());
    frame->show();
    connect(frame->windowHandle(), &QWindow::screenChanged, frame, &CTFrameWnd::LayOut); // it may have finer pixels
    return frame;
}

bool CHideWnd::ShowFolder(const QString& folder)
{
    if (BringDialogToFront())
        return false;
    if (std::exchange(m_waitsForFolder, false) && !m_frames.isEmpty()) {
        FrameFolder shown = m_settings.GetFolder();
        shown.path = folder;
        m_frames.first()->SetSourceFolder(shown);
        m_frames.first()->BringToTop();
        return true;
    }
    CTFrameWnd* const frame = CreateFrame(folder);
    if (frame)
        frame->BringToTop();
    return frame != nullptr;
}

void CHideWnd::BringToTop()
{
    for (CTFrameWnd* const frame : m_frames)
        frame->BringToTop();
    if (!m_frames.isEmpty())
        m_frames.first()->activateWindow(); // for the keyboard
}

void CHideWnd::ActivateBeside(CTFrameWnd* frame, int way)
{
    CTFrameWnd* const next = m_frames[(m_frames.indexOf(frame) + way + m_frames.size()) % m_frames.size()];
    next->BringToTop();
    next->activateWindow();
}

void CHideWnd::OnFrameClosed(CTFrameWnd* frame)
{
    if (m_frames.removeOne(frame))
        frame->deleteLater();
    if (m_frames.isEmpty())
        QCoreApplication::quit();
}

void CHideWnd::Destroy()
{
    for (CTFrameWnd* const frame : QList(m_frames))
        frame->close();
}

// ---- the desktop

Monitors CHideWnd::GetMonitors() const
{
    Monitors monitors;
    for (const QScreen* const screen : QGuiApplication::screens())
        monitors << screen->availableGeometry();
    return monitors;
}

bool CHideWnd::HasCompositor() const
{
    return QGuiApplication::platformName() != u"xcb" || m_compositor.IsDone();
}

void CHideWnd::OnDisplayChange()
{
    for (CTFrameWnd* const frame : m_frames)
        frame->OnDisplayChange();
}

void CHideWnd::ShowTrayIcon()
{
    auto* const menu = new QMenu;
    connect(this, &QObject::destroyed, menu, &QObject::deleteLater);
    const auto add = [&](const QString& text, auto run) {
        return menu->addAction(text, this, [this, run] {
            if (!BringDialogToFront())
                run();
        });
    };
    add(Str(32772, "About"), [this] { ShowAbout(nullptr); });
    QAction* const create = add(Str(32773, "New frame"), [this] { CreateFrame(); });
    add(Str(32774, "Bring to top"), [this] { BringToTop(); });
    menu->addSeparator();
    add(Str(32776, "Quit"), [this] { Destroy(); });
    connect(menu, &QMenu::aboutToShow, this, [this, create] {
        FollowTheme();
        create->setEnabled(HasRoom());
    });

    auto* const icon = new QSystemTrayIcon(QApplication::windowIcon(), this);
    icon->setToolTip(Str(102, "MirellReel"));
    icon->setContextMenu(menu);
    connect(icon, &QSystemTrayIcon::activated, this, [menu](QSystemTrayIcon::ActivationReason reason) {
        if (reason == QSystemTrayIcon::Trigger)
            menu->popup(QCursor::pos());
    });
    icon->show();
}

void CHideWnd::FollowTheme()
{
    CMirellThemeManager& themes = CMirellThemeManager::Get();
    const std::string wanted = COptions().Get<CGenericOptions>()->theme->toStdString();
    if (themes.GetTheme(wanted) != themes.GetCurrentTheme() && themes.SetCurrentTheme(wanted))
        ApplyThemeChangeToAllWindows();
}

void CHideWnd::ShowAbout(QWidget* owner)
{
    ShowAboutBox(owner,
        {.name = Str(102, "MirellReel"),
            .title = Str(147, "About MirellReel"),
            .purpose = Str(151, "Shows your pictures in frames on the desktop.")
                + Str(152, "The menu of a frame opens its picture")
                + Str(153, "The pictures themselves are never changed.")
                + Str(154, "The licence tells you how you may use")});
}

bool CHideWnd::BringDialogToFront()
{
    QWidget* const dialog = QApplication::activeModalWidget();
    if (dialog) {
        dialog->raise();
        dialog->activateWindow();
        QApplication::alert(dialog);
        QApplication::beep();
    }
    return dialog != nullptr;
}

// ---- other programs

void CHideWnd::Listen()
{
    const auto handle = [this, port = m_port](const CProcessMessage& message) {
        bool isDone = false;
        port.Ask([&] {
            switch (static_cast<FrameMessage>(message.command)) {
            case FrameMessage::ShowFolder:
                isDone = ShowFolder(FromFileBytes(message.payload.toStdString()));
                break;
            case FrameMessage::ComeForward:
                if (!BringDialogToFront())
                    BringToTop();
                isDone = true;
                break;
            }
        });
        return isDone ? MessageStatus::Done : MessageStatus::Refused;
    };
    m_fromMain.Start(ProgramId::Main, ProgramId::Frames, handle);
    m_fromLaterStarts.Start(ProgramId::Frames, ProgramId::Frames, handle);
}
