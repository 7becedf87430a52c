#include "glance/CMainFrameWnd.h"

#include "Common/PlugIns/PlugInManager.h"
#include "Common/PlugIns/PlugInSettings.h"
#include "Common/ThemeLib/Controls/CMirellGenericProgress.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "glance/CanViewFile.h"
#include "glance/Commands.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"

#include <QApplication>
#include <QKeyEvent>
#include <QLabel>
#include <QMenuBar>
#include <QScreen>
#include <QTimer>
#include <QToolBar>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

// The digits of the number block carry arrows too.
int ArrowOf(const QKeyEvent& event)
{
    static const QHash<int, int> s_arrows{
        {Qt::Key_4, Qt::Key_Left}, {Qt::Key_6, Qt::Key_Right}, {Qt::Key_8, Qt::Key_Up}, {Qt::Key_2, Qt::Key_Down}};
    return event.modifiers() & Qt::KeypadModifier ? s_arrows.value(event.key(), event.key()) : event.key();
}

QString DescribePixels(const ViewPage& page, const IDirEntry& entry)
{
    if (page.nativeSize.isEmpty())
        return page.isComplete ? Str(40116, "This file can't be shown") : QString();
    QString format = PlugInManager::GetInstance().GetExtensionForFormat(page.formatId);
    if (format.isEmpty()) // nothing writes it
        format = GetExtension(entry.GetName());
    return Str(169, "%1 × %2, %3 bit, %4")
        .arg(page.nativeSize.width())
        .arg(page.nativeSize.height())
        .arg(page.bitsPerPixel)
        .arg(format.toUpper());
}

} // namespace

CMainFrameWnd::CMainFrameWnd()
    : m_view(new PView(m_settings, this))
    , m_status(new CMirellStatusBar(this))
{
    TakeFileCommands();
    TakeStepCommands();
    TakeViewCommands();
    TakeProgramCommands();
    TakeWallpaperCommands();
    CreateBars();
    setCentralWidget(m_view);
    setStatusBar(m_status);
    setMinimumSize(200, 100);
    m_view->setFocus();

    connect(m_view, &PView::StatusChanged, this, &CMainFrameWnd::UpdateStatus);
    connect(m_view, &PView::Emptied, this, &CMainFrameWnd::ShowOpenDialog);
    connect(m_view, &CImageViewWnd::LeaveRequested, this, [this] { OnCmdMsg(Cmd::GlanceToManage, nullptr); });
    connect(m_view, &CImageViewWnd::FullScreenRequested, this, [this] { OnCmdMsg(Cmd::GlanceFullScreen, nullptr); });
    setWindowFlag(Qt::WindowStaysOnTopHint, m_settings.alwaysOnTop);
    UpdateStatus();
}

void CMainFrameWnd::OpenPath(const QString& path)
{
    // The question or the save is about the picture that is shown. A short save has no window.
    if (QApplication::activeModalWidget() || CMirellGenericProgress::IsAnyWaiting())
        return QTimer::singleShot(200, this, [this, path] { OpenPath(path); });
    setWindowState(windowState() & ~Qt::WindowMinimized);
    raise();
    activateWindow();
    if (!m_view->ConfirmLeaveImage())
        return;
    if (CanViewFile(path, PlugInSettings::Load().ignoresExtension))
        m_view->Open(path);
    else
        HandOffToMainProgram({u"--"_s, path});
}

// ---- Bars

void CMainFrameWnd::CreateBars()
{
    m_actions.FillMenuBar(menuBar(), 4401);
    m_actions.LoadShortcuts(4401);

    const auto add = [this](int name, const std::vector<int>& commands) {
        QToolBar* bar = addToolBar(Str(name));
        bar->setObjectName(QString::number(name));
        bar->setMovable(false);
        for (const int id : commands)
            if (id)
                bar->addAction(m_actions.Get(id));
            else
                bar->addSeparator();
        return bar;
    };
    m_tools = add(154,
        {Cmd::GlancePrevious, Cmd::GlanceNext, 0, Cmd::GlanceTurnLeft, Cmd::GlanceTurnRight, 0, Cmd::GlanceZoomIn,
            Cmd::GlanceZoomOut, 0, Cmd::GlanceDelete});
    m_handOff = add(156, {Cmd::GlanceToManage, Cmd::GlanceToMedia, Cmd::GlanceToView, Cmd::GlanceToEdit});
    m_handOff->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    auto* space = new QWidget;
    space->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    auto* label = new QLabel(Str(156, "Continue in") + u"  "_s);
    label->setEnabled(false);
    m_handOff->insertWidget(m_handOff->actions().first(), label);
    m_handOff->insertWidget(m_handOff->actions().first(), space);
}

void CMainFrameWnd::ShowInPlace()
{
    resize(QSize(1000, 750).boundedTo(screen()->availableSize() - QSize(0, 40))); // the desktop adds a title
    restoreGeometry(QByteArray::fromBase64(m_settings.windowPlace->toLatin1()));
    UpdateBars();
    show();
    QTimer::singleShot(1500, this, &CMainFrameWnd::AskAboutDefaultViewer); // the picture comes first
}

void CMainFrameWnd::UpdateBars()
{
    const bool full = m_settings.fullScreen;
    menuBar()->setVisible(!full);
    m_tools->setVisible(!full && m_settings.showToolbar);
    m_handOff->setVisible(!full && m_settings.showToolbar);
    m_status->setVisible(!full && m_settings.showStatus);
    m_view->HidePointerWhenIdle(full && m_settings.hideCursorInFullScreen);
    setWindowState(windowState().setFlag(Qt::WindowFullScreen, full));
}

void CMainFrameWnd::UpdateStatus()
{
    m_actions.ScheduleUpdate();
    const DirEntryRefCountPtr entry = m_view->GetEntry();
    const QString name = entry ? entry->GetDisplayName() : Str(150, "No picture");
    setWindowTitle(u"%1 - %2"_s.arg(name, Str(104, "MirellGlance")));
    if (!entry)
        return m_status->SetFacts({name});

    const ViewPage& page = m_view->GetPage();
    const CFEntryTable& list = m_view->GetList();
    const auto size = entry->GetFileSize();
    const FileTime time = entry->GetModifiedTime();
    m_status->SetFacts({
        u"%1/%2"_s.arg(m_view->HasFile() ? QString::number(list.GetIndex() + 1) : u"–"_s).arg(list.GetCount()),
        name,
        size ? FormatByteSize(uint64_t(*size)) : QString(),
        DescribePixels(page, *entry),
        page.pageCount > 1 && !page.isAnimated ? Str(170, "Page %1 of %2").arg(page.page + 1).arg(page.pageCount)
                                               : QString(),
        time != FileTime::None ? FormatDateTime(ToQDateTime(time)) : QString(),
        page.nativeSize.isEmpty() ? QString() : u"%1%"_s.arg(int(m_view->GetZoom() * 100 + 1e-6)),
    });
}

void CMainFrameWnd::SavePlacement()
{
    if (!isFullScreen())
        m_settings.windowPlace = QString::fromLatin1(saveGeometry().toBase64());
}

// ---- Events

void CMainFrameWnd::changeEvent(QEvent* event)
{
    QMainWindow::changeEvent(event);
    if (event->type() == QEvent::WindowStateChange && isFullScreen() != m_settings.fullScreen) { // by the desktop
        m_settings.fullScreen = isFullScreen();
        UpdateBars();
    }
}

// Arrows move a picture that is larger than the view. Otherwise they go on to the next one, with Shift to the next
// page.
void CMainFrameWnd::keyPressEvent(QKeyEvent* event)
{
    const int key = ArrowOf(*event);
    const int direction = key == Qt::Key_Left || key == Qt::Key_Up ? -1
        : key == Qt::Key_Right || key == Qt::Key_Down              ? 1
                                                                   : 0;
    if (key == Qt::Key_Space || key == Qt::Key_Backspace)
        m_view->StepRound(key == Qt::Key_Space ? 1 : -1);
    else if (key == Qt::Key_8) // where the star needs Shift
        OnCmdMsg(Cmd::GlanceFitWindow, nullptr);
    else if (direction == 0 || event->modifiers() & Qt::AltModifier)
        QMainWindow::keyPressEvent(event);
    else if (m_view->ScrollByKey(QKeyEvent(QEvent::KeyPress, key, event->modifiers())))
        return;
    else if (event->modifiers() & Qt::ShiftModifier)
        m_view->GoToPage(m_view->GetPage().page + direction);
    else
        m_view->Step(direction);
}

void CMainFrameWnd::contextMenuEvent(QContextMenuEvent* event)
{
    const bool isByKey = event->reason() == QContextMenuEvent::Keyboard;
    if (!isByKey && !m_view->geometry().contains(event->pos()))
        return;
    QMenu* menu = m_actions.MakeMenu(4402, this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->popup(isByKey ? m_view->mapToGlobal(m_view->rect().center()) : event->globalPos());
}

void CMainFrameWnd::closeEvent(QCloseEvent* event)
{
    if (!m_view->ConfirmLeaveImage())
        return event->ignore();
    KeepSettings();
    QMainWindow::closeEvent(event);
}

void CMainFrameWnd::KeepSettings()
{
    SavePlacement();
    const QSize seen = m_view->GetFitBox({});
    m_settings.viewWidth = seen.width();
    m_settings.viewHeight = seen.height();
    m_settings.Save();
}
