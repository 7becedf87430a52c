#include "Products/Mirell/View/Viewer.h"

#include "Common/Settings/COptions.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellMenuCaptionBar.h"
#include "Products/Mirell/Chrome/CMirellModeToolBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CMirellToolbarCustomize.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/PictureView/CImageViewWnd.h"
#include "Products/Mirell/Properties/CPropertyBar2.h"
#include "Products/Mirell/Shell/CAssociatedModes.h"
#include "Products/Mirell/Trees/CCategoryAccelUpdater.h"
#include "Products/Mirell/View/CFilmStrip.h"
#include "Products/Mirell/View/CHistogramBar.h"
#include "Products/Mirell/View/CMagnifyBar.h"
#include "Products/Mirell/View/Commands.h"
#include "Products/Mirell/View/CPageView.h"
#include "Products/Mirell/View/CSurveyBar.h"
#include "Products/Mirell/View/CViewerStatus.h"
#include "Products/Mirell/View/CViewModeToolbar.h"
#include "Products/Mirell/View/FirstPicture.h"

#include <QVBoxLayout>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int MenuNumber = 405;
constexpr auto s_layout = "Layout"_L1;

// The settings tell whether these are shown, the layout where.
constexpr std::pair<int, ViewerPane> s_panes[]
    = {{CHistogramBar::Id, ViewerPane::Histogram}, {CSurveyBar::Id, ViewerPane::Navigator},
        {CMagnifyBar::Id, ViewerPane::Magnifier}, {CPropertyBar2::Id, ViewerPane::Properties}};

} // namespace

Viewer::Viewer(const std::shared_ptr<CAssociatedModes>& group, COptions* options)
    : CModeFrameWnd(group, options)
    , m_readAhead(Port())
    , m_watch(
          std::make_unique<CFolderWatch>(group->GetDataManager(), [this, port = Port()](const FolderChanges& changes) {
              port.Post([this, changes] { OnFolderChanged(changes); });
          }))
{
    TakeWindowCommands();
    TakeModeCommands();
    TakeNavigationCommands();
    TakeAdvanceCommands();
    TakeZoomCommands();
    TakeDisplayCommands();
    TakeHeldCommands();
    TakeFileCommands();
    TakeMarkCommands();
    TakeClipboardCommands();
    TakeSavingCommands();
    setAcceptDrops(true);
}

Viewer::~Viewer()
{
    if (!IsActivated())
        return;
    KeepLayout();
    m_view->disconnect(this);
    for (CMirellDockingControlBar* pane : Panes()) // they ask the film strip
        delete pane;
    delete m_filmStrip; // it listens to this window
}

CDataManager* Viewer::GetDataManager()
{
    return &GetGroup()->GetDataManager();
}

IFileList* Viewer::GetFileListController()
{
    return m_filmStrip;
}

RegKey Viewer::GetSectionKey() const
{
    return {RegRoot::User, QString::fromUtf16(ApplicationKeyPath) + u"\\Viewer"_s};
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
    m_view->setAccessibleName(Str(122820, "Picture"));
    m_view->SetColorManager(std::make_shared<CMultiMonitorColorManager>(GetOptions()->Get<CColorMgtOptions>()));
    m_filmStrip = new CFilmStrip(*this);
    m_filmStrip->setParent(this);
    column->addWidget(m_view, 1);
    column->addWidget(m_filmStrip->CreateStrip(middle));
    setCentralWidget(middle);
    m_filmStrip->GetListCtrl()->setFocusProxy(m_view); // when a pane gives the keyboard back
    connect(m_filmStrip, &CFilmStrip::Chosen, this, &Viewer::GoToItem);
    connect(m_filmStrip, &CFilmStrip::MenuRequested, this, [this](QPoint at) { ShowMenu(at); });

    CreateBars();
    CreatePanes();
    ConnectView();
    ApplyOptions();
    m_categoryKeys = std::make_unique<CCategoryAccelUpdater>(*this);
}

void Viewer::ConnectView()
{
    const auto showState = [this] {
        UpdateStatusBar();
        Actions().ScheduleUpdate();
    };
    connect(m_view, &ImageView::PageChanged, this, &Viewer::OnPageChanged);
    connect(m_view, &ImageView::GeometryChanged, this, showState);
    connect(m_view, &CImageViewWnd::SelectionChanged, this, showState);
    connect(m_view, &CImageViewWnd::PlayRequested, this, [this] { OnCmdMsg(Cmd::OpenWithItsProgram, nullptr); });
    connect(m_view, &CImageViewWnd::Stepped, this, &Viewer::Step);
    connect(m_view, &CImageViewWnd::PageStepped, this, [this](int direction) {
        if (HasPages())
            m_view->SetPage(m_view->GetPage().page + direction);
    });
    connect(m_view, &CImageViewWnd::ZoomStepped, this, [this](int direction, QPointF at) { StepZoom(direction, at); });
    connect(m_view, &CImageViewWnd::LeaveRequested, this, &Viewer::LeaveForManage);
    connect(m_view, &CImageViewWnd::FullScreenRequested, this, [this] { SetFullScreen(!isFullScreen()); });
    connect(m_view, &CImageViewWnd::DragRequested, this, &Viewer::BeginDragImage);
}

void Viewer::CreateBars()
{
    GetModeToolBar()->SetActiveMode(AppMode::View);
    Actions().FillMenuBar(GetMenuCaptionBar()->Menu(), MenuNumber);
    m_toolBar = new CViewModeToolbar(Actions(), *m_view, this);
    addToolBar(m_toolBar);
    CMirellToolbarCustomize::Restore(GetSectionKey(), Actions(), *m_toolBar, MenuNumber);
    m_status = new CViewerStatus(*this, *m_view);
}

void Viewer::Customize()
{
    CMirellToolbarCustomize dialog(this, Actions(), *m_toolBar, MenuNumber);
    if (dialog.exec() == QDialog::Accepted)
        CMirellToolbarCustomize::Keep(GetSectionKey(), Actions(), *m_toolBar, MenuNumber);
}

void Viewer::CreatePanes()
{
    m_histogram = new CHistogramBar(*GetOptions(), this);
    connect(m_histogram, &CHistogramBar::Shown, this, [this] { m_histogram->ShowPicture(m_view->GetPage().dib); });
    m_magnifier = new CMagnifyBar(*m_view, *GetOptions(), this);
    m_properties = new CPropertyBar2(*this);
    for (CMirellDockingControlBar* pane : std::initializer_list<CMirellDockingControlBar*>{
             m_histogram, new CSurveyBar(*m_view, this), m_magnifier, m_properties}) {
        AddPane(pane, Qt::RightDockWidgetArea);
        // The keyboard is the picture's, unless there is something to type.
        connect(
            pane, &QDockWidget::visibilityChanged, m_view,
            [this, pane](bool isShown) {
                if (pane != m_properties || !isShown)
                    m_view->setFocus();
            },
            Qt::QueuedConnection);
    }
    resizeDocks({m_properties}, {300}, Qt::Horizontal);

    m_pages = new CPageView(this);
    AddPane(m_pages, Qt::LeftDockWidgetArea);
    resizeDocks({m_pages}, {154}, Qt::Horizontal);
    connect(m_pages, &CPageView::PageChosen, this, [this](int page) { m_view->SetPage(page); });
    connect(m_pages, &CPageView::NumberTyped, m_view, qOverload<>(&QWidget::setFocus), Qt::QueuedConnection);
    const auto wantPages = [this](bool wanted) {
        ViewerOptions()->showPageView = wanted;
        UpdatePageView();
    };
    connect(m_pages, &CPageView::Closed, this, [wantPages] { wantPages(false); });
    GiveUp(CPageView::Id);
    OnToggle(
        CPageView::Id, [this] { return !m_pages->isHidden(); }, wantPages,
        [this](CmdUI& ui) {
            ui.text = m_pages->windowTitle();
            ui.enabled = HasPages();
        });

    if (const auto layout = GetSectionKey().QueryValue(s_layout))
        LoadLayout(*layout);
    for (const auto& [id, option] : s_panes)
        if (const bool isShown = ViewerOptions()->SwitchOf(option); !Pane(id)->IsAutoHide())
            Pane(id)->setVisible(isShown);
    m_pages->hide(); // until there is a picture with pages
}

void Viewer::NoteLayout()
{
    for (const auto& [id, option] : s_panes)
        ViewerOptions()->SwitchOf(option) = !Pane(id)->isHidden();
    m_layoutBeforeFullScreen = SaveLayout();
}

void Viewer::KeepLayout()
{
    if (!isFullScreen()) // there the panes are only put aside
        NoteLayout();
    GetSectionKey().SetBinary(s_layout, m_layoutBeforeFullScreen);
    FirstPicture::RememberBox(m_view->GetFitBox({}));
    ViewerOptions()->Save();
}

void Viewer::OnToggle(int id, const std::function<bool()>& isOn, std::function<void(bool)> set, Update more)
{
    On(
        id, [isOn, set = std::move(set)] { set(!isOn()); },
        [isOn, more = std::move(more)](CmdUI& ui) {
            ui.checkable = true;
            ui.checked = isOn();
            if (more)
                more(ui);
        });
}

void Viewer::TakeWindowCommands()
{
    // In full screen a bar comes only for this time.
    const auto bar = [this](int id, ViewerPane option, const std::function<QWidget*()>& widget) {
        OnToggle(
            id, [widget] { return widget() && !widget()->isHidden(); },
            [this, option, widget](bool show) {
                widget()->setVisible(show);
                if (!isFullScreen())
                    ViewerOptions()->SwitchOf(option) = show;
            });
    };
    bar(Cmd::ViewToolBar, ViewerPane::Toolbar, [this] { return m_toolBar; });
    bar(Cmd::ViewStatusBar, ViewerPane::StatusBar, [this] { return StatusBar(); });
    bar(Cmd::FilmStrip, ViewerPane::FilmStrip, [this] { return m_filmStrip->GetListCtrl(); });
    On(Cmd::CustomizeView, [this] { Customize(); });
    On(Cmd::BetweenPictureAndPages,
        [this] { m_view->hasFocus() && m_pages->isVisible() ? m_pages->FocusList() : m_view->setFocus(); });
    On(
        Cmd::MagnifyLess, Cmd::MagnifyMore, [this](int id) { m_magnifier->StepPower(id == Cmd::MagnifyMore ? 1 : -1); },
        [this](CmdUI& ui) { ui.enabled = m_magnifier && m_magnifier->isVisible(); });
}

bool Viewer::OnCmdMsg(int id, CmdUI* ui)
{
    return m_editSession->OnCmdMsg(id, ui) || CModeFrameWnd::OnCmdMsg(id, ui)
        || (m_filmStrip && m_filmStrip->OnCmdMsg(id, ui)) || (m_properties && m_properties->OnCmdMsg(id, ui));
}
