#include "Products/Mirell/View/CViewMode.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CDiscFiles.h"
#include "Common/Catalog/Folders/COfflineFolder.h"
#include "Common/Platform/FileName.h"
#include "Common/Settings/CDisplayOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/PeopleService/CPeopleService.h"
#include "Products/Mirell/PictureView/CHistogramBar.h"
#include "Products/Mirell/PictureView/CImageViewWnd.h"
#include "Products/Mirell/PictureView/CSurveyBar.h"
#include "Products/Mirell/PictureView/StandIn.h"
#include "Products/Mirell/Shell/Services.h"
#include "Products/Mirell/View/CMagnifyBar.h"
#include "Products/Mirell/View/Commands.h"
#include "Products/Mirell/View/CPageView.h"
#include "Products/Mirell/View/CViewerStatus.h"
#include "Products/Mirell/View/CViewModeToolbar.h"
#include "Products/Mirell/View/CViewSaving.h"
#include "Products/Mirell/View/FirstPicture.h"

using namespace orv;
using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

CViewMode::CViewMode(IViewerHost& host)
    : CViewerFeature(host)
    , m_options(host.GetOptions()->Get<CViewerOptions>())
    , m_view(new CImageViewWnd(&Frame()))
{
    m_view->setAccessibleName(Str(122820, "Picture"));
    m_view->SetColorManager(std::make_shared<CMultiMonitorColorManager>(host.GetOptions()->Get<CColorMgtOptions>()));
    m_status = new CViewerStatus(host, *m_view);
    CreateBar();
    CreatePanes();
    ConnectView();
    ConnectListing();
    TakePageCommands();
    TakeZoomCommands();
    TakeDisplayCommands();
    TakeHeldCommands();
    ApplyFitting();
    ApplyOptions();
}

CViewMode::~CViewMode()
{
    m_port.Close();
    m_view->disconnect(this);
    delete m_status;
    FirstPicture::RememberBox(m_view->GetFitBox({}));
}

void CViewMode::ConnectView()
{
    const auto showState = [this] {
        ShowStatus();
        Frame().Actions().ScheduleUpdate();
    };
    connect(m_view, &ImageView::PageChanged, this, &CViewMode::OnPageChanged);
    connect(m_view, &ImageView::GeometryChanged, this, showState);
    connect(m_view, &CImageViewWnd::SelectionChanged, this, showState);
    connect(m_view, &CImageViewWnd::Stepped, this, [this](int direction) { m_host.Step(direction); });
    connect(m_view, &CImageViewWnd::PageStepped, this, [this](int direction) {
        if (HasPages())
            m_view->SetPage(m_view->GetPage().page + direction);
    });
    connect(m_view, &CImageViewWnd::ZoomStepped, this, [this](int direction, QPointF at) { StepZoom(direction, at); });
    connect(m_view, &CImageViewWnd::LeaveRequested, this, &CViewMode::GoToList);
    connect(
        m_view, &CImageViewWnd::FullScreenRequested, this, [this] { m_host.SetFullScreen(!Frame().isFullScreen()); });
    connect(m_view, &CImageViewWnd::DragRequested, this, &CViewMode::BeginDragImage);
}

void CViewMode::ConnectListing()
{
    const auto on = [this](auto signal, auto slot) { connect(&Listing(), signal, this, slot); };
    on(&CViewerListing::Replaced, [this] {
        if (!Frame().isVisible())
            m_view->UndoClickZoom();
        m_readAhead.Clear();
    });
    on(&CViewerListing::EntriesChanged, [this] {
        if (Listing().GetCurrentIndex() < 0)
            m_shown = {}; // it is out of the listing
        else if (m_view->GetPage().isComplete)
            ReadAhead();
    });
    on(&CViewerListing::FilesChanged, [this](const CDirRefTable& entries) {
        for (const auto& entry : entries)
            m_readAhead.Forget(entry);
        if (m_view->GetPage().isComplete && entries.Find(Listing().GetCurrent()) < 0)
            ReadAhead();
    });
    on(&CViewerListing::Renamed, [this](const DirEntryRefCountPtr& entry) { m_readAhead.Forget(entry); });
    on(&CViewerListing::ValuesChanged, [this](const CDirRefTable& entries) {
        for (const auto& entry : entries)
            if (entry == Listing().GetCurrent())
                m_status->Reread();
            else if (entry->GetParent() != Listing().GetFolder()) // no watch would tell of new pixels
                m_readAhead.Forget(entry);
    });
}

void CViewMode::CreateBar()
{
    m_toolBar = new CViewModeToolbar(Frame().Actions(), *m_view, &Frame());
    m_host.AddBar(m_toolBar, ViewerLayout::View);
    OnToggle(
        Cmd::ViewToolBar, [this] { return !m_toolBar->isHidden(); },
        [this](bool show) {
            m_toolBar->setVisible(show);
            if (!Frame().isFullScreen()) // there it comes only for this time
                m_options->SwitchOf(ViewerPane::Toolbar) = show;
        });
    On(Cmd::CustomizeView, [this] { m_host.Customize(*m_toolBar); });
}

void CViewMode::CreatePanes()
{
    m_histogram = new CHistogramBar(*m_host.GetOptions(), &Frame());
    connect(m_histogram, &CHistogramBar::Shown, this, [this] { m_histogram->ShowPicture(m_view->GetPage().dib); });
    m_magnifier = new CMagnifyBar(*m_view, *m_host.GetOptions(), &Frame());
    const std::pair<CMirellDockingControlBar*, ViewerPane> panes[] = {{m_histogram, ViewerPane::Histogram},
        {new CSurveyBar(*m_view, &Frame()), ViewerPane::Navigator}, {m_magnifier, ViewerPane::Magnifier}};
    for (const auto& [pane, setting] : panes) {
        m_host.AddPane(pane, {{.layouts = ViewerLayout::View, .setting = setting}});
        pane->installEventFilter(this);
        connect(
            pane, &QDockWidget::visibilityChanged, this,
            [this] {
                if (m_isEntered) // nothing is typed in these
                    m_view->setFocus();
            },
            Qt::QueuedConnection);
    }
    On(
        Cmd::MagnifyLess, Cmd::MagnifyMore, [this](int id) { m_magnifier->StepPower(id == Cmd::MagnifyMore ? 1 : -1); },
        [this](CmdUI& ui) { ui.enabled = m_magnifier->isVisible(); });

    m_pages = new CPageView(&Frame(), *m_host.GetOptions());
    m_host.AddPane(m_pages, {{.layouts = ViewerLayout::View, .side = Qt::LeftDockWidgetArea, .size = 154}});
    connect(m_pages, &CPageView::PageChosen, this, [this](int page) { m_view->SetPage(page); });
    connect(m_pages, &CPageView::NumberTyped, m_view, qOverload<>(&QWidget::setFocus), Qt::QueuedConnection);
}

void CViewMode::TakePageCommands()
{
    const auto wantPages = [this](bool wanted) {
        m_options->showPageView = wanted;
        UpdatePageView();
    };
    connect(m_pages, &CPageView::Closed, this, [wantPages] { wantPages(false); });
    OnToggle(
        Cmd::PagesPane, [this] { return !m_pages->isHidden(); }, wantPages,
        [this](CmdUI& ui) {
            ui.text = m_pages->windowTitle();
            ui.enabled = HasPages();
        });
    On(Cmd::BetweenPictureAndPages,
        [this] { m_view->hasFocus() && m_pages->isVisible() ? m_pages->FocusList() : m_view->setFocus(); });

    const auto page = [this](int id, const std::function<int(const ViewPage&)>& target) {
        On(
            id, [this, target] { m_view->SetPage(target(m_view->GetPage())); },
            [this, target](CmdUI& ui) {
                const ViewPage& shown = m_view->GetPage();
                const int wanted = target(shown);
                ui.enabled = HasPages() && wanted != shown.page && wanted >= 0 && wanted < shown.pageCount;
            });
    };
    page(Cmd::FirstPage, [](const ViewPage&) { return 0; });
    page(Cmd::NextPage, [](const ViewPage& shown) { return shown.page + 1; });
    page(Cmd::PreviousPage, [](const ViewPage& shown) { return shown.page - 1; });
    page(Cmd::LastPage, [](const ViewPage& shown) { return shown.pageCount - 1; });
}

// ---- As a sub-mode

QWidget* CViewMode::Canvas()
{
    return m_view;
}

CDIBPtr CViewMode::GetPixels() const
{
    return m_view->GetPage().isComplete ? m_view->GetPage().dib : CDIBPtr();
}

void CViewMode::Enter(AppMode /*from*/, const CDIBPtr& /*shown*/)
{
    m_isEntered = true;
    m_status->SetActive(true);
    if (std::exchange(m_wasFullScreen, false) || m_options->fullScreenMode)
        m_port.Post([this] {
            if (m_isEntered && Frame().isVisible())
                ShowFullScreen(true);
        });
}

// Its memory is for the next sub-mode, which has panes and therefore no full screen.
void CViewMode::Leave()
{
    m_wasFullScreen = Frame().isFullScreen();
    if (Frame().isVisible())
        ShowFullScreen(false);
    m_isEntered = false;
    m_status->SetActive(false);
    Load({});
}

// For now: the person's choice stays.
void CViewMode::ShowFullScreen(bool fullScreen)
{
    const bool chosen = m_options->fullScreenMode;
    m_host.SetFullScreen(fullScreen);
    m_options->fullScreenMode = chosen;
}

void CViewMode::ConfirmLeave(LeaveReason reason, std::function<void(bool)> answer)
{
    answer(m_host.Get<CViewSaving>().ConfirmLeave(reason));
}

void CViewMode::Load(const DirEntryRefCountPtr& entry)
{
    const DirEntryRefCountPtr before = std::exchange(m_shown, entry);
    m_showsForNow = false;
    m_standInThreads.QuitAll(false);
    m_view->SetPlayable(entry && entry->IsMedia());
    if (!entry) {
        m_readAhead.Clear();
        return m_view->SetImage(nullptr);
    }
    SearchSoonForFaces();
    if (before && m_options->ssCacheBehind && m_view->GetLens() != LensKind::AutoLevels) // see ChooseRawRendering
        m_readAhead.Keep({before, m_view->GetImage(), m_view->GetPage()});

    ApplyZoomMode();
    EarlyPage begun = FirstPicture::Take(entry->GetPath());
    if (auto ready = m_readAhead.Take(entry))
        return m_view->SetImage(std::move(ready->image), ready->page);
    const bool isFirst = begun.loader != nullptr;
    if (!isFirst)
        begun = m_readAhead.TakeUnfinished(entry);
    m_readAhead.Stop(); // all cores are for this one now
    const auto image = begun.loader ? begun.image : OpenImageShared(entry->GetPath());
    m_view->Expect(std::move(begun));

    const bool wantsStandIn = !isFirst && (m_options->showPlaceHolder || entry->IsRaw());
    const QImage thumbnail = wantsStandIn ? m_host.GetCurrentThumbnail() : QImage();
    m_view->SetImage(image, thumbnail.isNull() ? ViewPage() : MakeStandIn(*entry, thumbnail));
    if (wantsStandIn && thumbnail.isNull())
        ShowStandIn(entry);
}

void CViewMode::SearchSoonForFaces()
{
    QTimer::singleShot(1s, m_view, [this, entry = m_shown] { // who pages on wants all cores
        if (m_shown != entry)
            return;
        // Its drive may be silent, and would be asked; and the window doesn't wait for a catalog that is being opened.
        if (!m_view->GetPage().isComplete || (entry && !entry->GetDataManager()->IsConnected()))
            return SearchSoonForFaces();
        if (auto* const service = Service<CPeopleService>())
            service->People()->QueueFirst(entry);
    });
}

void CViewMode::ShowForNow(std::shared_ptr<Image> image)
{
    m_shown = {}; // who comes back wants the picture itself
    m_showsForNow = true;
    m_view->SetImage(std::move(image));
}

std::shared_ptr<Image> CViewMode::GetShownForNow() const
{
    return m_showsForNow ? m_view->GetImage() : nullptr;
}

void CViewMode::ShowStandIn(const DirEntryRefCountPtr& entry)
{
    m_standInThreads.Start(
        u"Stand-in"_s, [this, port = m_port, entry, box = m_view->GetFitBox({})](CThreadStore::CQuitThread& quit) {
            port.Post([this, page = LoadStandIn(*entry, box), stop = quit.GetStopToken()] {
                if (page.HasPixels() && !stop.stop_requested())
                    m_view->SetPreview(page);
            });
        });
}

void CViewMode::FileChanged(FileChange change)
{
    if (change == FileChange::Gone)
        return;
    if (change == FileChange::Content)
        m_pages->Clear();
    m_showsForNow = false;
    m_view->ReloadFrom(Listing().GetCurrent()->GetPath());
}

void CViewMode::OnLayoutChanged()
{
    const bool hasFrame = !Frame().isFullScreen();
    m_toolBar->setVisible(hasFrame && m_options->SwitchOf(ViewerPane::Toolbar));
    m_view->SetFitMargin(hasFrame ? Look::PaneMargin : 0);
    m_view->HidePointerWhenIdle(!hasFrame && m_options->blankCursor);
    UpdatePageView();
}

void CViewMode::ShowStatus()
{
    const DirEntryRefCountPtr entry = Listing().GetCurrent();
    m_view->SetMessage(entry ? DescribeProblem() : Str(957, "No pictures"));
    m_status->Show({entry, Listing().GetCurrentIndex(), Listing().GetCount(),
        m_options->showFullPath || m_holdsFullPath, m_isZoomLocked || m_options->panLock});
}

QString CViewMode::DescribeProblem() const
{
    if (Listing().IsCurrentGone())
        return Str(122801, "This file is gone.");
    const ViewPage& page = m_view->GetPage();
    if (!page.isComplete)
        return {};
    if (const QString disc = CDiscFiles::GetDiscName(Listing().GetCurrent()->GetPath());
        !disc.isEmpty() && !page.HasPixels() && IsAway(*Listing().GetCurrent()))
        return Str(227703, "Insert the disc “%1”.").arg(ToDisplayName(disc));
    return page.error == PlugInDamaged && !page.HasPixels() ? Str(1511, "The picture can't be opened.")
                                                            : page.errorText;
}

// ---- The picture and its neighbours

void CViewMode::OnPageChanged()
{
    const ViewPage& page = m_view->GetPage();
    if (m_isEntered)
        Listing().SetPage(HasPages() ? page.page : 0);
    if (page.isComplete || !m_view->HasImage())
        m_histogram->ShowPicture(page.dib);
    if (page.isComplete)
        ReadAhead();
    RestorePanPosition();
    UpdatePageView();
    ShowStatus();
    Frame().Actions().ScheduleUpdate();
}

bool CViewMode::HasPages() const
{
    return m_view->GetPage().pageCount > 1 && !m_view->GetPage().isAnimated;
}

void CViewMode::SetPlaying(std::optional<StepKind> kind)
{
    m_playing = kind;
    OnPageChanged();
}

void CViewMode::UpdatePageView()
{
    const ViewPage& page = m_view->GetPage();
    if (m_view->HasImage() && page.pageCount == 0 && !page.isComplete)
        return; // not known yet: the pane shall not blink between two documents
    const DirEntryRefCountPtr entry = Listing().GetCurrent();
    const bool isWanted = entry && HasPages() && !m_playing && !Frame().isFullScreen() && m_options->showPageView;
    if (isWanted)
        m_pages->ShowPages(entry->GetPath(), page.pageCount, page.page);
    else
        m_pages->Clear();
    if (!m_pages->IsAutoHide())
        m_pages->setVisible(isWanted);
}

// The next two in the direction of travel, then the one before.
void CViewMode::ReadAhead()
{
    if (!m_options->ssReadAhead || !m_isEntered)
        return m_readAhead.Clear();
    CViewerListing& listing = Listing();
    CDirRefTable neighbours;
    for (const int steps : {1, 2, -1})
        neighbours.Add(listing.GetEntries().GetAt(
            listing.Order().Peek(m_playing.value_or(listing.GetDirection()), listing.GetCurrentIndex(), steps)));
    PageOrder like;
    if (!m_view->WantsAllPixels() || (m_view->GetZoomMode() == ZoomMode::Locked && !m_isZoomLocked))
        like.box = m_view->GetFitBox({});
    like.useRawPreview = m_host.GetOptions()->Get<CDisplayOptions>()->useRAWEmbeddedPreview;
    like.colours = m_view->GetColorManager();
    m_readAhead.Want(neighbours, like);
}
