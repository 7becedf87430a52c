#include "Products/Mirell/View/Viewer.h"

#include "Common/Settings/CDisplayOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Controls/CZoomSlider.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/App/CMirellApp.h"
#include "Products/Mirell/Chrome/CMirellMenuCaptionBar.h"
#include "Products/Mirell/Chrome/CMirellModeToolBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CMirellToolBar.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/Manage/CBrowser.h"
#include "Products/Mirell/Manage/CCategoryAccelUpdater.h"
#include "Products/Mirell/Properties/CPropertyBar2.h"
#include "Products/Mirell/View/CFilmStrip.h"
#include "Products/Mirell/View/CHistogramBar.h"
#include "Products/Mirell/View/CImageViewWnd.h"
#include "Products/Mirell/View/CMagnifyBar.h"
#include "Products/Mirell/View/CPageView.h"
#include "Products/Mirell/View/CSurveyBar.h"

#include <QCloseEvent>
#include <QDesktopServices>
#include <QVBoxLayout>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int MenuNumber = 405;
constexpr auto s_layout = "Layout"_L1;

RegKey LayoutKey()
{
    return {RegRoot::User, QString::fromUtf16(ApplicationKeyPath) + u"\\Viewer"_s};
}

} // namespace

Viewer::Viewer(const std::shared_ptr<CAssociatedModes>& group, COptions* options)
    : CModeFrameWnd(group, options)
    , m_readAhead(Port())
    , m_watch(
          std::make_unique<CFolderWatch>(group->GetDataManager(), [this, port = Port()](const FolderChanges& changes) {
              port.Post([this, changes] { OnFolderChanged(changes); });
          }))
{
    TakeNavigationCommands();
    TakeSavingCommands();
}

Viewer::~Viewer()
{
    KeepLayout();
    for (CMirellDockingControlBar* pane : Panes()) // they ask the film strip
        delete pane;
}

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

    CreateBars();
    CreatePanes();
    (new CCategoryAccelUpdater(*this))->setParent(this);

    connect(m_view, &ImageView::PageChanged, this, &Viewer::OnPageChanged);
    connect(m_view, &ImageView::GeometryChanged, this, [this] {
        m_zoomSlider->SetZoom(m_view->GetZoom() * 100);
        UpdateStatusBar();
        Actions().ScheduleUpdate();
    });
    connect(m_view, &CImageViewWnd::PlayRequested, this,
        [this] { QDesktopServices::openUrl(ToUrl(GetCurrentEntry()->GetPath())); });
    connect(m_view, &CImageViewWnd::Stepped, this, &Viewer::Step);
    connect(m_view, &CImageViewWnd::PageStepped, this,
        [this](int direction) { m_view->SetPage(m_view->GetPage().page + direction); });
    connect(m_view, &CImageViewWnd::ZoomStepped, this, [this](int direction, QPointF at) { StepZoom(direction, at); });
    connect(m_view, &CImageViewWnd::SelectionChanged, this, [this] {
        UpdateStatusBar();
        Actions().ScheduleUpdate();
    });
    connect(m_view, &CImageViewWnd::LeaveRequested, this, &Viewer::LeaveForManage);
    connect(m_view, &CImageViewWnd::FullScreenRequested, this, [this] { SetFullScreen(!isFullScreen()); });
    connect(m_filmStrip, &CFilmStrip::Chosen, this, &Viewer::GoToItem);
    connect(m_filmStrip, &CFilmStrip::MenuRequested, this, [this](QPoint at) { ShowMenu(at); });
    ApplyOptions();
}

void Viewer::CreateBars()
{
    GetModeToolBar()->SetActiveMode(AppMode::View);
    Actions().FillMenuBar(GetMenuCaptionBar()->Menu(), MenuNumber);
    Actions().LoadShortcuts(MenuNumber);

    // What acts on the picture left, moving on in the middle, how it is shown right.
    CMirellToolBar* bar = AddToolBar(21969, {2280, 0, 2156, 2155, 0, 12021, 2033, 2031});
    const auto addStretch = [bar] {
        auto* stretch = new QWidget(bar);
        stretch->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
        bar->addWidget(stretch);
    };
    const auto add = [&](int id) { bar->addAction(Actions().Get(id)); };
    addStretch();
    add(1993);
    add(1992);
    addStretch();
    add(11007);
    m_zoomSlider = new CZoomSlider(bar);
    m_zoomSlider->SetRange(2, 10000);
    m_zoomSlider->setFixedWidth(280);
    connect(m_zoomSlider, &CZoomSlider::ZoomChanged, this, [this](double percent) { m_view->SetZoom(percent / 100); });
    bar->addWidget(m_zoomSlider);
    add(2254);
    add(2253);
    bar->addSeparator();
    add(2276);
    add(2242);
}

void Viewer::CreatePanes()
{
    m_histogram = new CHistogramBar(*GetOptions(), this);
    connect(m_histogram, &CHistogramBar::Shown, this, [this] { m_histogram->ShowPicture(m_view->GetPage().dib); });
    AddPane(m_histogram, Qt::RightDockWidgetArea);
    m_histogram->hide();
    auto* survey = new CSurveyBar(*m_view, this);
    AddPane(survey, Qt::RightDockWidgetArea);
    survey->hide();
    auto* magnifier = new CMagnifyBar(*m_view, *GetOptions(), this);
    AddPane(magnifier, Qt::RightDockWidgetArea);
    magnifier->hide();
    m_properties = new CPropertyBar2(*this);
    AddPane(m_properties, Qt::RightDockWidgetArea);
    resizeDocks({m_properties}, {290}, Qt::Horizontal);
    m_properties->hide();
    m_pages = new CPageView(this);
    AddPane(m_pages, Qt::LeftDockWidgetArea);
    resizeDocks({m_pages}, {154}, Qt::Horizontal);
    connect(m_pages, &CPageView::PageChosen, this, [this](int page) { m_view->SetPage(page); });
    const auto want = [this](bool wanted) {
        ViewerOptions()->showPageView = wanted;
        UpdatePageView();
    };
    connect(m_pages, &CPageView::Closed, this, [want] { want(false); });
    On(
        CPageView::Id, [this, want] { want(m_pages->isHidden()); },
        [this](CmdUI& ui) {
            ui.text = m_pages->windowTitle();
            ui.enabled = m_view->GetPage().pageCount > 1 && !m_view->GetPage().isAnimated;
            ui.checkable = true;
            ui.checked = !m_pages->isHidden();
        });
    if (const auto layout = LayoutKey().QueryValue(s_layout))
        LoadLayout(*layout);
    m_pages->hide(); // until there is a picture with pages
}

void Viewer::KeepLayout() const
{
    if (IsActivated())
        LayoutKey().SetBinary(s_layout, isFullScreen() ? m_layoutBeforeFullScreen : SaveLayout());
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
    StopAdvancing();
    browser->OnModeActivated(*this, GetCurrentEntry());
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

void Viewer::OnFoldersSelected(const CDirRefTable& folders, bool withSubfolders)
{
    LeaveForManage();
    if (auto* browser = GetGroup()->Get<CBrowser>())
        browser->OnFoldersSelected(folders, withSubfolders);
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
    if (!m_filmStrip)
        return;
    m_filmStrip->RedrawEntries(entries);
    if (entries.Find(GetCurrentEntry()) >= 0) { // it was turned or edited
        m_pages->Clear();
        m_view->Reload();
    }
    UpdateStatusBar();
    Notify(Notification::DirEntriesChanged);
}

void Viewer::OnDirEntryRenamed(const DirEntryRefCountPtr& entry)
{
    m_readAhead.Forget(entry);
    if (!m_filmStrip || m_listing.Find(entry) < 0)
        return;
    m_filmStrip->RedrawEntries(CDirRefTable({entry}));
    if (entry != GetCurrentEntry())
        return;
    setWindowTitle(entry->GetDisplayName());
    if (m_view->GetImage())
        m_view->GetImage()->SetSourceName(entry->GetPath());
    UpdateStatusBar();
}

// ---- What other programs do with the files

void Viewer::WatchCurrentFolder()
{
    const DirEntryRefCountPtr folder = GetCurrentEntry()->GetParent();
    if (folder == m_watchedFolder)
        return;
    m_watchedFolder = folder;
    m_watch->Watch(CDirRefTable({folder}));
}

void Viewer::OnFolderChanged(const FolderChanges& changes)
{
    CDirRefTable changed = changes.changed;
    changed.AppendTable(changes.added); // also a file that was put in another one's place
    changed.IntersectWith(m_listing);
    if (changed.Find(GetCurrentEntry()) >= 0)
        m_isCurrentGone = false; // it is back
    if (!changed.IsEmpty()) {
        m_filmStrip->RedrawEntries(changed, CFileListControllerBase::Picture::Changed);
        OnDirEntriesChanged(changed);
    }
    for (const DirEntryRefCountPtr& entry : changes.renamed)
        OnDirEntryRenamed(entry);
    CDirRefTable others;
    for (const DirEntryRefCountPtr& entry : changes.removed)
        if (entry == GetCurrentEntry())
            m_isCurrentGone = true;
        else
            others.Add(entry);
    if (!others.IsEmpty())
        OnDirEntriesDeleted(others);
    // A download becomes a picture by its last name.
    if (m_showsWholeFolder && (changes.lookAgain || !changes.added.IsEmpty() || !changes.renamed.IsEmpty()))
        ShowWholeFolder();
    ShowState();
}

void Viewer::ShowState()
{
    m_view->SetMessage(m_isCurrentGone ? Str(122801) : DescribeError());
}

QString Viewer::DescribeError() const
{
    const ViewPage& page = m_view->GetPage();
    if (!page.isComplete || page.error == 0)
        return {};
    return page.error == PlugInDamaged && !page.HasPixels() ? Str(1511) : page.errorText;
}
