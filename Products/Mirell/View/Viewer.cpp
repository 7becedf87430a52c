#include "Products/Mirell/View/Viewer.h"

#include "Common/Settings/CDisplayOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/QtValues.h"
#include "Products/Mirell/App/CMirellApp.h"
#include "Products/Mirell/Chrome/CMirellMenuCaptionBar.h"
#include "Products/Mirell/Chrome/CMirellModeToolBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/Manage/CBrowser.h"
#include "Products/Mirell/Properties/CPropertyBar2.h"
#include "Products/Mirell/View/CFilmStrip.h"
#include "Products/Mirell/View/CImageViewWnd.h"

#include <QCloseEvent>
#include <QToolBar>
#include <QVBoxLayout>

using namespace orv;

Viewer::Viewer(const std::shared_ptr<CAssociatedModes>& group, COptions* options)
    : CModeFrameWnd(group, options)
    , m_readAhead(Port())
{
    TakeNavigationCommands();
}

Viewer::~Viewer() = default;

CDataManager* Viewer::GetDataManager()
{
    return &GetGroup()->GetDataManager();
}

LockedRefPtr<CViewerOptions> Viewer::ViewerOptions() const
{
    return const_cast<Viewer*>(this)->GetOptions()->Get<CViewerOptions>();
}

void Viewer::CreateFrame()
{
    auto* middle = new QWidget(this);
    auto* column = new QVBoxLayout(middle);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    m_view = new CImageViewWnd(middle);
    m_view->SetColorManager(std::make_shared<CMultiMonitorColorManager>(GetOptions()->Get<CColorMgtOptions>()));
    m_filmStrip = new CFilmStrip(*this);
    m_filmStrip->setParent(this);
    column->addWidget(m_view, 1);
    column->addWidget(m_filmStrip->CreateStrip(middle));
    setCentralWidget(middle);
    m_filmStrip->GetListCtrl()->setFocusProxy(m_view); // when a pane gives the keyboard back

    m_properties = new CPropertyBar2(*this);
    AddPane(m_properties, Qt::RightDockWidgetArea);
    resizeDocks({m_properties}, {290}, Qt::Horizontal);
    m_properties->hide();

    GetModeToolBar()->SetActiveMode(AppMode::View);
    Actions().FillMenuBar(GetMenuCaptionBar()->Menu(), 405);
    AddToolBar(21969, {2261, 0, 1993, 1992, 0, 2239, 2238, 2254, 2253, 0, 2243, 2242});
    SetShortcutKeys();

    connect(m_view, &ImageView::PageChanged, this, &Viewer::OnPageChanged);
    connect(m_view, &ImageView::GeometryChanged, this, [this] {
        UpdateStatusBar();
        Actions().ScheduleUpdate();
    });
    connect(m_view, &CImageViewWnd::Stepped, this, [this](int direction) { GoToItem(m_currentIndex + direction); });
    connect(m_view, &CImageViewWnd::PageStepped, this,
        [this](int direction) { m_view->SetPage(m_view->GetPage().page + direction); });
    connect(m_view, &CImageViewWnd::ZoomStepped, this, [this](int direction, QPointF at) { StepZoom(direction, at); });
    connect(m_view, &CImageViewWnd::LeaveRequested, this, &Viewer::LeaveForManage);
    connect(m_view, &CImageViewWnd::FullScreenRequested, this, [this] { SetFullScreen(!isFullScreen()); });
    connect(m_filmStrip, &CFilmStrip::Chosen, this, &Viewer::GoToItem);
    connect(m_filmStrip, &CFilmStrip::MenuRequested, this, &Viewer::ShowMenu);
    ApplyOptions();
}

void Viewer::ApplyOptions()
{
    const auto options = ViewerOptions().Lock();
    m_view->SetZoomMode(ZoomMode(std::clamp<int>(options->zoomMode, 0, 3)));
    m_view->SetFitRules(options->autoShrink, options->autoZoom);
    m_view->SetClickZoom(options->enableClickZoom);
    m_view->SetPanSpeed(options->panSpeed);
    m_view->SetSharpening(options->sharpen);
    if (options->backgroundStyle == 1)
        m_view->SetBackground(ToQColor(options->backgroundColour));
    m_filmStrip->GetListCtrl()->setVisible(options->showFilmstrip);
    StatusBar()->setVisible(options->showStatusbar);

    const auto display = GetOptions()->Get<CDisplayOptions>().Lock();
    m_view->SetUseRawPreview(display->useRAWEmbeddedPreview);
    m_view->SetAnimating(display->useImageAnimation);
}

// ---- Other modes

void Viewer::Open(const std::shared_ptr<CAssociatedModes>& group, const CDirRefTable& listing, int index)
{
    auto* viewer = group->Get<Viewer>();
    if (!viewer) {
        viewer = new Viewer(group, &group->GetOptions());
        group->Add(viewer);
    }
    viewer->Activate();
    CModeFrameWnd* seen = nullptr;
    for (IModeInterface* frame : group->GetFrames())
        if (frame->GetFrameWnd() != viewer && frame->GetFrameWnd()->isVisible())
            seen = frame->GetFrameWnd();
    if (seen && !viewer->isVisible()) {
        viewer->setGeometry(seen->normalGeometry());
        viewer->setWindowState(seen->windowState());
    }
    group->mode = AppMode::View;
    viewer->show();
    viewer->OpenListing(listing, index);
    viewer->activateWindow();
    if (seen)
        seen->hide();
    if (viewer->ViewerOptions()->fullScreenMode && !viewer->isFullScreen())
        viewer->SetFullScreen(true);
}

void Viewer::LeaveForManage()
{
    const auto group = GetGroup();
    if (!group)
        return;
    auto* browser = group->Get<CBrowser>();
    if (!browser) { // the program was started with a picture
        browser = TheApp()->GetModeRegistry().GetFrame<CBrowser>(this, true);
        browser->Activate();
        browser->OpenStartFolder(GetCurrentEntry() ? GetCurrentEntry()->GetParent() : DirEntryRefCountPtr());
    }
    if (isFullScreen())
        SetFullScreen(false);
    StopSlideShow();
    group->mode = AppMode::Manage;
    browser->SelectEntries(CDirRefTable({GetCurrentEntry()}));
    browser->show();
    browser->activateWindow();
    hide();
}

void Viewer::closeEvent(QCloseEvent* event)
{
    if (GetGroup() && GetGroup()->GetFrames().size() == 1) {
        TheApp()->GetModeRegistry().CloseGroup(this);
        return;
    }
    event->ignore(); // the group's windows end together
    LeaveForManage();
}

bool Viewer::OnCmdMsg(int id, CmdUI* ui)
{
    return CModeFrameWnd::OnCmdMsg(id, ui) || (m_filmStrip && m_filmStrip->OnCmdMsg(id, ui))
        || (m_properties && m_properties->OnCmdMsg(id, ui));
}

// ---- IBrowser

CFileListController* Viewer::GetFileListController()
{
    return m_filmStrip;
}

CDirRefTable Viewer::GetEntries(EntrySource source, Which which) const
{
    return source == EntrySource::Listing || which == Which::All ? m_listing : CDirRefTable({GetCurrentEntry()});
}

int Viewer::GetSelectedCount(EntrySource /*source*/) const
{
    return GetCurrentEntry() ? 1 : 0;
}

DirEntryRefCountPtr Viewer::GetFocusedEntry(EntrySource /*source*/) const
{
    return GetCurrentEntry();
}

void Viewer::SelectEntries(const CDirRefTable& entries)
{
    if (entries.GetCount() == 1)
        GoToItem(m_listing.Find(entries[0]));
}

void Viewer::OnDirEntriesDeleted(const CDirRefTable& entries)
{
    const DirEntryRefCountPtr current = GetCurrentEntry();
    bool changed = false;
    for (const auto& entry : entries) {
        const int index = m_listing.Find(entry);
        if (index < 0 || entry == current)
            continue;
        m_listing.RemoveAt(index);
        m_currentIndex -= index < m_currentIndex;
        changed = true;
    }
    if (current && entries.Find(current) >= 0)
        RemoveCurrentEntry();
    else if (changed && m_filmStrip) {
        m_filmStrip->SetEntries(m_listing, m_currentIndex);
        UpdateStatusBar();
    }
}

void Viewer::OnDirEntriesChanged(const CDirRefTable& entries)
{
    for (const auto& entry : entries)
        m_readAhead.Forget(entry);
    if (m_filmStrip)
        m_filmStrip->RedrawEntries(entries);
    Notify(Notification::DirEntriesChanged);
    UpdateStatusBar();
}
