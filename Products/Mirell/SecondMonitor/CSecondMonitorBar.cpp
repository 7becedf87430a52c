#include "Products/Mirell/SecondMonitor/CSecondMonitorBar.h"

#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/ScreenMessage.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/PictureView/CPreviewCtrl.h"
#include "Products/Mirell/SecondMonitor/CSecondMonitorFLController.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QApplication>
#include <QCloseEvent>
#include <QMenu>
#include <QScopedValueRollback>
#include <QScreen>
#include <QVBoxLayout>
#include <QWindow>

using namespace Qt::StringLiterals;

namespace {

constexpr auto Wanted = "SecondMonWnd"_L1, ModeName = "SecondMonWndMode"_L1, Place = "SecondMonWndPos"_L1;
constexpr QSize UsualSize(900, 600);

CModeFrameWnd* FrameOf(QWidget* widget)
{
    while (widget && !qobject_cast<CModeFrameWnd*>(widget))
        widget = widget->parentWidget();
    return static_cast<CModeFrameWnd*>(widget);
}

IBrowser* BrowserOf(CModeFrameWnd* frame)
{
    auto* const browser = dynamic_cast<IBrowser*>(frame);
    return browser && browser->GetFileListController() ? browser : nullptr;
}

QScreen* ScreenAfter(const QScreen* screen)
{
    const QList<QScreen*> all = QGuiApplication::screens();
    return all[(all.indexOf(screen) + 1) % all.size()];
}

} // namespace

CSecondMonitorBar::CSecondMonitorBar(IApplication& application)
    : QWidget(nullptr, Qt::Window | Qt::WindowDoesNotAcceptFocus)
    , m_application(application)
    , m_settings(orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath))
    , m_mode(m_settings.GetDWORD(ModeName, 0) == 1 ? Mode::Thumbnails : Mode::Picture)
{
    setObjectName(u"SecondMonitor"_s);
    setWindowTitle(orv::Str(122, "Second screen"));
    setAttribute(Qt::WA_ShowWithoutActivating);
    setAttribute(Qt::WA_QuitOnClose, false);
    setMinimumSize(200, 200);
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    connect(qApp, &QGuiApplication::focusWindowChanged, this, &CSecondMonitorBar::FollowUsedWindow);
    connect(qApp, &QGuiApplication::screenAdded, this, &CSecondMonitorBar::ShowIfEnabled);
    connect(qApp, &QGuiApplication::screenRemoved, this, [this] {
        if (!HasSecondMonitor())
            hide();
    });
    FollowUsedWindow();
}

CSecondMonitorBar::~CSecondMonitorBar()
{
    Follow(nullptr);
}

bool CSecondMonitorBar::HasSecondMonitor()
{
    return QGuiApplication::screens().size() > 1;
}

// ---- Whom it follows

void CSecondMonitorBar::FollowUsedWindow()
{
    // One that is closing may still count as active.
    if (CModeFrameWnd* const used = FrameOf(QApplication::activeWindow()); BrowserOf(used) && used->isVisible())
        Follow(used);
}

// Content is made only while it is seen: it reads files.
void CSecondMonitorBar::Follow(CModeFrameWnd* frame)
{
    if (frame != m_frame) {
        DropContent();
        if (m_frame)
            m_frame->removeEventFilter(this);
        m_frame = frame;
        if (frame)
            frame->installEventFilter(this);
    }
    if (!frame)
        return hide();
    m_screenOfFrame = frame->screen();
    ShowIfEnabled();
}

bool CSecondMonitorBar::eventFilter(QObject* /*frame*/, QEvent* event)
{
    switch (event->type()) {
    case QEvent::Hide: { // another window of its group may be there already; this one may go at once
        if (event->spontaneous())
            break;
        CModeFrameWnd* next = nullptr;
        m_application.GetModeRegistry().ForEachModeFrame([&](IModeInterface& each) {
            if (CModeFrameWnd* const frame = each.GetFrameWnd();
                frame != m_frame && frame->isVisible() && BrowserOf(frame) && (!next || frame->isActiveWindow()))
                next = frame;
        });
        Follow(next);
        break;
    }
    case QEvent::WindowStateChange:
        if (m_frame->isMinimized())
            hide();
        else
            ShowIfEnabled();
        break;
    case QEvent::Move:
        if (QScreen* const before = m_screenOfFrame; before != m_frame->screen()) {
            m_screenOfFrame = m_frame->screen();
            LeaveScreenOf(*m_frame, before);
        }
        break;
    default:
        break;
    }
    return false;
}

void CSecondMonitorBar::DropContent()
{
    delete std::exchange(m_preview, nullptr);
    if (m_thumbnails)
        delete m_thumbnails->GetListCtrl(); // it asks its controller
    m_thumbnails.reset();
}

void CSecondMonitorBar::MakeContent()
{
    IBrowser* const browser = BrowserOf(m_frame);
    const bool wantsPicture = m_mode == Mode::Picture;
    if (!browser || (wantsPicture ? m_preview != nullptr : m_thumbnails != nullptr))
        return;
    DropContent();
    if (wantsPicture) {
        m_preview = new CPreviewCtrl(*browser, CPreviewCtrl::Ground::Screen, this);
        connect(m_preview, &CPreviewCtrl::DoubleClicked, this, &CSecondMonitorBar::ToggleWholeScreen);
        layout()->addWidget(m_preview);
    } else {
        m_thumbnails = std::make_unique<CSecondMonitorFLController>(*browser, this);
        connect(m_thumbnails.get(), &CSecondMonitorFLController::MenuWanted, this, &CSecondMonitorBar::ShowMenu);
        layout()->addWidget(m_thumbnails->GetListCtrl());
    }
}

// ---- Coming and going

void CSecondMonitorBar::Show(Mode mode, CModeFrameWnd& frame)
{
    m_mode = mode;
    m_settings.SetDWORD(Wanted, 1);
    m_settings.SetDWORD(ModeName, mode == Mode::Thumbnails);
    Follow(&frame);
}

void CSecondMonitorBar::Hide()
{
    m_settings.SetDWORD(Wanted, 0);
    hide();
}

void CSecondMonitorBar::ShowIfEnabled()
{
    if (!m_frame || m_frame->isMinimized() || !HasSecondMonitor() || m_settings.GetDWORD(Wanted, 0) == 0)
        return;
    MakeContent();
    if (isVisible())
        return;
    ShowOnOtherScreen();
    static bool s_wasShown = false;
    if (!std::exchange(s_wasShown, true))
        ShowScreenMessage(this, windowTitle());
}

void CSecondMonitorBar::ShowOnOtherScreen()
{
    const QScopedValueRollback placing(m_isPlacing, true);
    if (const auto place = m_settings.QueryValue(Place); !place || !restoreGeometry(*place)) {
        resize(UsualSize);
        setWindowState(Qt::WindowFullScreen);
    }
    const QScreen* const there = QGuiApplication::screenAt(geometry().center());
    if (isFullScreen() && (!there || there == m_frame->screen()))
        move(ScreenAfter(m_frame->screen())->geometry().topLeft());
    show();
}

// Takes it to the screen that follows, unless it is on another one already.
void CSecondMonitorBar::LeaveScreenOf(const CModeFrameWnd& frame, QScreen* instead)
{
    if (!isVisible() || screen() != frame.screen() || !HasSecondMonitor())
        return;
    QScreen* const target = instead && instead != frame.screen() ? instead : ScreenAfter(frame.screen());
    const QScopedValueRollback placing(m_isPlacing, true);
    const bool isWhole = isFullScreen();
    if (isWhole)
        setWindowState(windowState() & ~Qt::WindowFullScreen); // else the window manager holds it where it is
    windowHandle()->setScreen(target);
    move(target->geometry().topLeft());
    if (isWhole)
        setWindowState(windowState() | Qt::WindowFullScreen);
}

void CSecondMonitorBar::ToggleWholeScreen()
{
    if (!isFullScreen() && m_frame)
        LeaveScreenOf(*m_frame);
    setWindowState(windowState() ^ Qt::WindowFullScreen);
    KeepPlace();
}

void CSecondMonitorBar::KeepPlace()
{
    if (isVisible() && !m_isPlacing)
        m_settings.SetBinary(Place, saveGeometry());
}

// ---- Events

void CSecondMonitorBar::mouseDoubleClickEvent(QMouseEvent* /*event*/)
{
    ToggleWholeScreen();
}

void CSecondMonitorBar::contextMenuEvent(QContextMenuEvent* event)
{
    ShowMenu(event->globalPos());
}

void CSecondMonitorBar::ShowMenu(QPoint globalPosition)
{
    if (!m_frame)
        return;
    QMenu* const menu = m_frame->Actions().MakeMenu(u"SecondScreen"_s, this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->addSeparator();
    QAction* const whole
        = menu->addAction(orv::Str(229100, "Fill the whole screen"), this, &CSecondMonitorBar::ToggleWholeScreen);
    whole->setCheckable(true);
    whole->setChecked(isFullScreen());
    menu->addAction(orv::Str(229101, "Close"), this, &CSecondMonitorBar::Hide);
    menu->popup(globalPosition);
}

void CSecondMonitorBar::closeEvent(QCloseEvent* event)
{
    if (event->spontaneous()) // by its button; the end of the program leaves it wanted
        m_settings.SetDWORD(Wanted, 0);
    event->accept();
}

void CSecondMonitorBar::resizeEvent(QResizeEvent* /*event*/)
{
    KeepPlace();
}

void CSecondMonitorBar::moveEvent(QMoveEvent* /*event*/)
{
    KeepPlace();
}
