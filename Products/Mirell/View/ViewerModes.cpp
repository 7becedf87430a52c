// How the Viewer comes and goes: in the place of another mode, alone, on the whole screen.
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/ScreenMessage.h"
#include "Common/Utils/CHelpLauncher.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Chrome/CMirellMenuCaptionBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/Commands.h"
#include "Products/Mirell/Chrome/ModePlacement.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/PictureView/CImageViewWnd.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/IManageHost.h"
#include "Products/Mirell/Trees/CCategoryAccelUpdater.h"
#include "Products/Mirell/View/CFilmStrip.h"
#include "Products/Mirell/View/Commands.h"
#include "Products/Mirell/View/CViewModeToolbar.h"
#include "Products/Mirell/View/Viewer.h"

#include <QCloseEvent>
#include <QWindow>

using namespace orv;

namespace {

constexpr int StartsAdvancing = 2; // a value of the setting

} // namespace

void Viewer::TakeModeCommands()
{
    On(Cmd::ManageMode, [this] { LeaveForManage(); });
    On(
        Cmd::ViewMode, [this] { m_view->setFocus(); }, [](CmdUI& ui) { ui.checkable = ui.checked = true; });
    On(Cmd::Quit, [] { Application()->GetModeRegistry().CloseAllModeFrames(); });
    if (const CHelpLauncher help(QString::fromUtf16(ApplicationKeyPath)); help.HasHelp())
        On(Cmd::Help, [help] { help.ShowTopic(0); });
    On(Cmd::LeaveView, [this] { CloseViewer(); });
    OnToggle(
        Cmd::ViewFullScreen, [this] { return isFullScreen(); }, [this](bool on) { SetFullScreen(on); });
    OnToggle(
        Cmd::AlwaysOnTop, [this] { return ViewerOptions()->alwaysOnTop.Get(); },
        [this](bool on) {
            ViewerOptions()->alwaysOnTop = on;
            windowHandle()->setFlag(Qt::WindowStaysOnTopHint, on); // the widget's own way would hide it first
        });
}

void Viewer::Open(const std::shared_ptr<CAssociatedModes>& group, const CDirRefTable& listing, int index)
{
    auto* viewer = group->Get<Viewer>();
    if (!viewer) {
        viewer = new Viewer(group, &group->GetOptions());
        group->Add(viewer);
    }
    viewer->Activate();
    const bool isAlone = group->GetFrames().size() == 1;
    if (!viewer->isVisible())
        viewer->TakePlace();
    group->mode = AppMode::View;
    viewer->SetFullScreen(viewer->ViewerOptions()->fullScreenMode);
    viewer->show();
    viewer->OpenListing(listing, index);
    viewer->activateWindow();
    for (IModeInterface* frame : group->GetFrames())
        if (CModeFrameWnd* left = frame->GetFrameWnd(); left != viewer && left->isVisible()) {
            left->hide();
            if (auto* browser = dynamic_cast<IBrowser*>(left))
                browser->Notify(Notification::BeforeModeHandOver);
        }
    viewer->m_categoryKeys->Read();
    if (isAlone && listing.GetCount() > 1 && viewer->ViewerOptions()->ssAuto == StartsAdvancing)
        viewer->StartAdvancing();
}

void Viewer::TakePlace()
{
    setWindowFlag(Qt::WindowStaysOnTopHint, ViewerOptions()->alwaysOnTop);
    for (IModeInterface* frame : GetGroup()->GetFrames())
        if (const CModeFrameWnd* seen = frame->GetFrameWnd(); seen->isVisible())
            return TakePlaceOf(*this, *seen);
    RestoreModeWindowPlacement(*this);
}

void Viewer::LeaveForManage()
{
    const auto group = GetGroup();
    if (!group || !m_editSession->ConfirmLeaveItem())
        return;
    const DirEntryRefCountPtr current = m_isCurrentGone ? DirEntryRefCountPtr() : GetCurrentEntry();
    auto* browser = group->Get<IManageHost>();
    if (!browser) { // the program was started with a picture
        browser = Application()->AddManageWindow(*this);
        browser->GetFrameWnd()->Activate();
        browser->OpenStartFolder(m_watchedFolder);
    }
    browser->OnModeActivated(*this, current);
    hide();
    const bool wasFullScreen = isFullScreen();
    SetFullScreen(false);
    ViewerOptions()->fullScreenMode = wasFullScreen; // so it comes next time
    m_view->UndoClickZoom();
    ClearListing();
}

void Viewer::CloseViewer()
{
    if (GetGroup() && GetGroup()->Get<IManageHost>())
        LeaveForManage();
    else
        close();
}

void Viewer::closeEvent(QCloseEvent* event)
{
    if (m_isSaving || !m_editSession->ConfirmLeaveItem())
        return event->ignore();
    if (isVisible()) {
        // The Manage window ends after this one and stores its own place.
        const QByteArray placement = isFullScreen() ? m_placeBeforeFullScreen : saveGeometry();
        if (auto* browser = GetGroup() ? GetGroup()->Get<IManageHost>() : nullptr)
            browser->GetFrameWnd()->restoreGeometry(placement);
        SaveWindowPlacement(placement);
    }
    Application()->GetModeRegistry().CloseGroup(this);
}

void Viewer::changeEvent(QEvent* event)
{
    CModeFrameWnd::changeEvent(event);
    if (event->type() == QEvent::WindowStateChange && isMinimized())
        StopAdvancing();
}

// ---- Full screen

void Viewer::SetFullScreen(bool fullScreen)
{
    if (fullScreen == isFullScreen())
        return;
    ViewerOptions()->fullScreenMode = fullScreen;
    if (fullScreen) {
        NoteLayout();
        m_placeBeforeFullScreen = saveGeometry();
        m_wasMaximized = isMaximized();
        for (CMirellDockingControlBar* pane : Panes())
            pane->hide();
        for (QToolBar* bar : findChildren<QToolBar*>(Qt::FindDirectChildrenOnly))
            bar->hide();
        setWindowState(Qt::WindowFullScreen);
    } else {
        HideScreenMessage(m_view);
        setWindowState(m_wasMaximized ? Qt::WindowMaximized : Qt::WindowNoState);
        LoadLayout(m_layoutBeforeFullScreen);
        UpdatePageView();
    }
    ShowBars();
    m_view->setFocus();
    static bool s_knowsTheWayBack = false;
    if (fullScreen && !std::exchange(s_knowsTheWayBack, true)) {
        const QString keys = Actions().Get(Cmd::ViewFullScreen)->shortcut().toString(QKeySequence::NativeText);
        Port().Post([this, keys] {
            ShowScreenMessage(m_view,
                keys.isEmpty() ? Str(29791, "Right-click to leave full screen")
                               : Str(22069, "Press %1 to leave full screen").arg(keys));
        });
    }
    Actions().ScheduleUpdate();
}

void Viewer::ShowBars()
{
    const bool hasFrame = !isFullScreen();
    const auto shown = [&](ViewerPane pane) { return hasFrame && ViewerOptions()->SwitchOf(pane).Get(); };
    GetMenuCaptionBar()->setVisible(hasFrame);
    m_toolBar->setVisible(shown(ViewerPane::Toolbar));
    StatusBar()->setVisible(shown(ViewerPane::StatusBar));
    m_filmStrip->GetListCtrl()->setVisible(shown(ViewerPane::FilmStrip));
    m_view->SetFitMargin(hasFrame ? Look::PaneMargin : 0);
    m_view->HidePointerWhenIdle(!hasFrame && ViewerOptions()->blankCursor);
}
