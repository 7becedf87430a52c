// How the Viewer comes and goes: in the place of another mode, alone, on the whole screen.
#include "Common/Settings/COptions.h"
#include "Common/Settings/CViewerOptions.h"
#include "Common/ThemeLib/ScreenMessage.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Chrome/CMirellModeToolBar.h"
#include "Products/Mirell/Chrome/Commands.h"
#include "Products/Mirell/Chrome/Help.h"
#include "Products/Mirell/Chrome/ModePlacement.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/IManageHost.h"
#include "Products/Mirell/Start/StartRequest.h"
#include "Products/Mirell/SubModes/Commands.h"
#include "Products/Mirell/SubModes/CSubModes.h"
#include "Products/Mirell/View/CAdvancing.h"
#include "Products/Mirell/View/Commands.h"
#include "Products/Mirell/View/Viewer.h"

#include <QCloseEvent>
#include <QWindow>

using namespace orv;

namespace {

constexpr int StartsAdvancing = 2; // a value of the setting
constexpr int AddsFiles = 2;       // of "ViewerStartupMode"

// That of the pane with the keyboard, where it has one.
int GetHelpTopic(AppMode subMode)
{
    for (const QWidget* widget = QApplication::focusWidget(); widget; widget = widget->parentWidget())
        if (const auto* const pane = qobject_cast<const CMirellDockingControlBar*>(widget))
            switch (pane->ControlId()) {
            case Cmd::HistogramPane:
                return 11510;
            case Cmd::MagnifierPane:
                return 11520;
            case Cmd::NavigatorPane:
                return 11530;
            }
    return subMode == AppMode::Develop ? 12 : subMode == AppMode::Edit ? 102229 : 102228;
}

} // namespace

void Viewer::TakeModeCommands()
{
    for (const AppMode mode : AllModes)
        On(
            ModeCommand(mode), [this, mode] { SwitchTo(mode); },
            [this, mode](CmdUI& ui) {
                ui.isShown = HasMode(mode);
                if (FrameModeOf(mode) != AppMode::View)
                    return;
                ui.checkable = true;
                ui.checked = mode == GetSubMode();
                ui.enabled = ui.checked || (m_subModes && m_subModes->Offers(mode, m_listing.GetCurrentFile()));
            });
    On(
        Cmd::PreviousMode, [this] { SwitchTo(m_previous); }, [this](CmdUI& ui) { ui.enabled = HasMode(m_previous); });
    On(Cmd::Quit, [] { Application()->GetModeRegistry().CloseAllModeFrames(); });
    On(Cmd::Help, [] { ShowHelp(Topic::Contents); });
    On(Cmd::HelpOnView, [this] { ShowHelp(GetHelpTopic(GetSubMode())); });
    On(Cmd::ReleaseNotes, [] { ShowHelp(Cmd::ReleaseNotes); });
    On(Cmd::LeaveView, [this] { CloseViewer(); });
    OnToggle(
        Cmd::ViewFullScreen, [this] { return isFullScreen(); }, [this](bool on) { SetFullScreen(on); });
    OnToggle(
        Cmd::AlwaysOnTop, [this] { return GetOptions()->Get<CViewerOptions>()->alwaysOnTop.Get(); },
        [this](bool on) {
            GetOptions()->Get<CViewerOptions>()->alwaysOnTop = on;
            StayOnTopAsWanted();
        });
}

// ---- Coming

void Viewer::OpenFiles(const CDirRefTable& files, const ViewerStartOptions& how, AppMode subMode)
{
    m_listing.Leave(LeaveReason::OtherListing, [=, this] {
        const auto options = GetOptions()->Get<CViewerOptions>();
        if (options->startupMode == AddsFiles && how == ViewerStartOptions{} && subMode == AppMode::View
            && GetSubMode() == subMode && isVisible() && m_listing.GetCount() > 0)
            return m_listing.AddFiles(files, CViewerListing::Placement::AfterCurrent);
        const bool isUsuallyFull = options->fullScreenMode;
        options->fullScreenMode = isUsuallyFull || how.fullScreen; // for this time only
        SwitchMode(GetGroup(), subMode, {files, files.GetAt(0)});
        options->fullScreenMode = isUsuallyFull;
        if (files.GetCount() == 1 && options->viewAll)
            m_listing.ShowWholeFolder();
        if (GetSubMode() != AppMode::View)
            return;
        if (how.order != ViewerStartOptions::Order::AsSet)
            Get<CAdvancing>().SetPlayKind(StepKind(static_cast<int>(how.order) - 1));
        if (how.slideShow)
            Get<CAdvancing>().Start();
    });
}

void Viewer::TakeOver(const ModeHandOver& handOver)
{
    m_listing.Leave(LeaveReason::OtherListing, [=, this] {
        CDirRefTable entries = handOver.entries;
        if (entries.IsEmpty())
            entries.Add(handOver.current);
        const int index = std::max(entries.Find(handOver.current), 0);
        const auto options = GetOptions()->Get<CViewerOptions>();
        m_origin = handOver.from == AppMode::None ? AppMode::View : handOver.from;
        if (FrameModeOf(handOver.from) != AppMode::View)
            m_cameFrom = m_previous = handOver.from;
        const bool canOpen = m_subModes->CanOpen(handOver.to, entries.GetAt(index));
        const AppMode subMode = canOpen ? handOver.to : AppMode::View;
        ShowFullScreen(options->fullScreenMode && subMode == AppMode::View);
        show(); // the picture is decoded for the size that it has then
        m_subModes->SwitchTo(subMode, [&] { m_listing.Open(entries, index); });
        SubMode().Canvas()->setFocus();
        if (!canOpen)
            Port().Post([this, mode = handOver.to] { static_cast<void>(CanOpen(mode, m_listing.GetCurrent())); });
        if (GetSubMode() == AppMode::View && GetGroup()->GetFrames().size() == 1 && entries.GetCount() > 1
            && options->ssAuto == StartsAdvancing)
            Get<CAdvancing>().Start();
    });
}

bool Viewer::CanOpen(AppMode subMode, const DirEntryRefCountPtr& entry)
{
    if (m_subModes->CanOpen(subMode, entry))
        return true;
    if (entry)
        TellThatItCantOpen(subMode, entry, *this);
    return false;
}

// ---- Going

void Viewer::SwitchTo(AppMode mode)
{
    if (mode == GetSubMode())
        return SubMode().Canvas()->setFocus();
    if (FrameModeOf(mode) != AppMode::View) {
        if (GetGroup() && MayOpenMode(mode, *this))
            m_listing.Leave(LeaveReason::OtherMode, [this, mode] { HandOverTo(mode); });
    } else if (MayOpenMode(mode, *this) && CanOpen(mode, m_listing.GetCurrentFile())) {
        m_listing.Leave(LeaveReason::SubMode, [this, mode] {
            if (GetSubMode() == AppMode::View)
                m_origin = AppMode::View;
            m_previous = GetSubMode();
            m_subModes->SwitchTo(mode);
        });
    }
}

void Viewer::HandOverTo(AppMode mode)
{
    const auto group = GetGroup();
    if (!group || !group->Contains(this)) // closed while it saved: nobody would own the other window
        return;
    if (!SwitchMode(group, mode, {m_listing.GetEntries(), m_listing.GetCurrentFile(), m_listing.GetFolder()}))
        return;
    ShowFullScreen(false); // the setting stays: so it comes next time
    m_subModes->SwitchTo(AppMode::View, [this] { m_listing.Clear(); });
}

void Viewer::CloseViewer()
{
    if (m_cameFrom == AppMode::Media || m_cameFrom == AppMode::Online)
        SwitchTo(m_cameFrom);
    else if (GetGroup() && GetGroup()->Get<IManageHost>())
        SwitchTo(AppMode::Manage);
    else
        close();
}

void Viewer::closeEvent(QCloseEvent* event)
{
    m_listing.Leave(LeaveReason::Close, [this] {
        KeepPlacement();
        hide();
        if (Application())
            Application()->GetModeRegistry().CloseGroup(this);
    });
    event->setAccepted(!isVisible());
}

void Viewer::PrepareToEnd(std::function<void()> then)
{
    m_listing.Leave(LeaveReason::EndOfProgram, [this, then = std::move(then)] {
        KeepPlacement();
        then();
    });
}

void Viewer::KeepPlacement()
{
    if (!isVisible())
        return;
    // The other windows of the group end after this one and store their own place.
    const QByteArray placement = isFullScreen() ? m_placeBeforeFullScreen : saveGeometry();
    for (IModeInterface* frame : GetGroup() ? GetGroup()->GetFrames() : std::vector<IModeInterface*>())
        if (frame != this)
            frame->GetFrameWnd()->restoreGeometry(placement);
    SaveWindowPlacement(placement);
}

// ---- Full screen

void Viewer::SetFullScreen(bool fullScreen)
{
    if (fullScreen != isFullScreen())
        GetOptions()->Get<CViewerOptions>()->fullScreenMode = fullScreen;
    ShowFullScreen(fullScreen);
}

void Viewer::ShowFullScreen(bool fullScreen)
{
    if (fullScreen == isFullScreen())
        return;
    QWidget* const canvas = SubMode().Canvas();
    if (fullScreen) {
        m_placeBeforeFullScreen = saveGeometry();
        m_subModes->Layouts().PutAside(true);
    }
    // It stays maximised beneath: a Wayland desktop ends a program that draws at another size than it believes.
    setWindowState(windowState().setFlag(Qt::WindowFullScreen, fullScreen));
    if (!fullScreen) {
        HideScreenMessage(canvas);
        m_subModes->Layouts().PutAside(false);
    }
    m_subModes->TellLayout();
    canvas->setFocus();
    static bool s_knowsTheWayBack = false;
    if (fullScreen && !std::exchange(s_knowsTheWayBack, true))
        Port().Post([this] {
            const QString keys = Actions().Get(Cmd::ViewFullScreen)->shortcut().toString(QKeySequence::NativeText);
            ShowScreenMessage(SubMode().Canvas(),
                keys.isEmpty() ? Str(29791, "Right-click to leave full screen")
                               : Str(22069, "Press %1 to leave full screen").arg(keys));
        });
}
