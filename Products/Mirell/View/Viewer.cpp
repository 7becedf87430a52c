#include "Products/Mirell/View/Viewer.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/CViewerOptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/ScreenMessage.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellMenuCaptionBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CMirellToolBar.h"
#include "Products/Mirell/Chrome/Commands.h"
#include "Products/Mirell/Controls/FileMimeData.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/FileOperations/CFileOperation.h"
#include "Products/Mirell/Properties/CPropertyBar2.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/Switches.h"
#include "Products/Mirell/SubModes/Commands.h"
#include "Products/Mirell/SubModes/CSubModes.h"
#include "Products/Mirell/View/CAdvancing.h"
#include "Products/Mirell/View/CFilmStrip.h"
#include "Products/Mirell/View/CFolderWatching.h"
#include "Products/Mirell/View/CInfoInView.h"
#include "Products/Mirell/View/CSoftProofing.h"
#include "Products/Mirell/View/CViewerCaptions.h"
#include "Products/Mirell/View/CViewerMarks.h"
#include "Products/Mirell/View/CViewFiles.h"
#include "Products/Mirell/View/CViewFilms.h"
#include "Products/Mirell/View/CViewLens.h"
#include "Products/Mirell/View/CViewMode.h"
#include "Products/Mirell/View/CViewOriginal.h"
#include "Products/Mirell/View/CViewSaving.h"
#include "Products/Mirell/View/CViewSnapshots.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QMimeData>
#include <QVBoxLayout>
#include <QWindow>

using namespace orv;

namespace {

constexpr int DropReplaces = 1; // a value of the setting
constexpr ViewerLayouts AllButFilter = ViewerLayout::View | ViewerLayout::Edit | ViewerLayout::Develop;

// "--sync FOLDER"
CModeFrameWnd* WatchFromCommandLine(const CDirRefTable& folders, const QString& /*value*/)
{
    auto* const viewer = dynamic_cast<Viewer*>(Application()->ShowFiles({}));
    if (!viewer)
        return nullptr;
    if (const QString path = folders.IsEmpty() ? QString() : folders[0]->GetPath(); IsFolder(path))
        viewer->Get<CFolderWatching>().Start(path);
    else
        viewer->StatusBar()->ShowNotice(path.isEmpty()
                ? Str(1078, "No folder was given.")
                : Str(1081, "The folder “%1” can't be opened.").arg(ToDisplayName(path)));
    return viewer;
}

} // namespace

void JoinView()
{
    AddMode<Viewer>(AppMode::View);
    AddViewerFeature<CViewMode>();
    AddViewerFeature<CAdvancing>();
    AddViewerFeature<CViewSaving>();
    AddViewerFeature<CViewFiles>();
    AddViewerFeature<CViewFilms>();
    AddViewerFeature<CViewerMarks>();
    AddViewerFeature<CSoftProofing>();
    AddViewerFeature<CViewOriginal>();
    AddViewerFeature<CViewSnapshots>();
    AddViewerFeature<CViewLens>();
    AddViewerFeature<CViewerCaptions>();
    AddViewerFeature<CInfoInView>();
    AddViewerFeature<CFolderWatching>();
    AddSwitch("sync", WatchFromCommandLine);
}

Viewer::Viewer(const std::shared_ptr<CAssociatedModes>& group, COptions* options)
    : CModeFrameWnd(group, options)
    , m_dataManager(group->GetDataManager())
    , m_listing(m_dataManager)
{
    TakeWindowCommands();
    TakeModeCommands();
    TakeListingCommands();
    setAcceptDrops(true);
}

Viewer::~Viewer()
{
    if (!IsActivated())
        return;
    m_subModes->Layouts().Keep();
    m_subModes->Current().Leave();
    m_listing.disconnect();
    m_subModes.reset();
    GetOptions()->Get<CViewerOptions>()->Save();
    for (CMirellDockingControlBar* pane : Panes()) // they ask the film strip
        delete pane;
    delete m_filmStrip; // it listens to this window
}

void Viewer::CreateFrame()
{
    setWindowFlag(Qt::WindowStaysOnTopHint, GetOptions()->Get<CViewerOptions>()->alwaysOnTop);
    m_subModes = std::make_unique<CSubModes>(*this);
    connect(m_subModes.get(), &CSubModes::LayoutChanged, this, &Viewer::ShowBars);
    auto* middle = new QWidget(this);
    auto* column = new QVBoxLayout(middle);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    m_filmStrip = new CFilmStrip(*this);
    m_filmStrip->setParent(this);
    column->addWidget(m_subModes->GetStack(), 1);
    column->addWidget(m_filmStrip->CreateStrip(middle));
    middle->setFocusProxy(m_subModes->GetStack()); // what has slid in from the edge gives the keyboard back to it
    setCentralWidget(middle);
    m_filmStrip->GetListCtrl()->setFocusProxy(m_subModes->GetStack()); // when a pane gives the keyboard back
    connect(m_filmStrip, &CFilmStrip::Chosen, this, [this](int index) { m_listing.GoTo(index); });
    connect(m_filmStrip, &CFilmStrip::MenuRequested, this, [this](QPoint at) { SubMode().ShowStripMenu(at); });
    connect(m_subModes.get(), &CSubModes::LayoutChanged, this, [this] {
        const CFilmStrip::Shows opens = [this](const auto& entry) { return m_subModes && SubMode().CanOpen(entry); };
        m_filmStrip->SelectSeveral(m_subModes && SubMode().SelectsSeveral());
        m_filmStrip->ShowOnly(GetSubMode() == AppMode::View ? nullptr : opens);
    });
    ListenToListing();

    static_cast<void>(Get<CViewMode>()); // its panes stand above the next one
    m_properties = new CPropertyBar2(*this);
    AddPane(m_properties,
        {{.layouts = ViewerLayout::View, .size = 300, .setting = ViewerPane::Properties},
            {.layouts = ViewerLayout::Edit | ViewerLayout::Develop, .size = 300}});
    connect(
        m_properties, &QDockWidget::visibilityChanged, m_subModes.get(),
        [this](bool isShown) {
            if (!isShown)
                m_subModes->GetStack()->setFocus();
        },
        Qt::QueuedConnection);
    m_subModes->SwitchTo(AppMode::View);
}

// ---- For its features

IFileList* Viewer::GetFileListController()
{
    return m_filmStrip;
}

RegKey Viewer::GetSectionKey() const
{
    return GetLayoutKey(ViewerLayout::View);
}

QImage Viewer::GetCurrentThumbnail() const
{
    return m_filmStrip->GetThumbnailOf(m_listing.GetCurrentIndex());
}

AppMode Viewer::GetSubMode() const
{
    return m_subModes ? m_subModes->GetMode() : AppMode::None;
}

IViewerSubMode& Viewer::SubMode()
{
    return m_subModes->Current();
}

CViewerFeature& Viewer::GetFeature(std::type_index type)
{
    return m_subModes->GetFeature(type);
}

void Viewer::AddPane(CMirellDockingControlBar* pane, std::initializer_list<ViewerPanePlace> places)
{
    if (Pane(pane->ControlId()) != pane)
        CModeFrameWnd::AddPane(pane, places.begin()->side);
    for (const ViewerPanePlace& place : places)
        m_subModes->Layouts().AddPane(pane, place);
}

void Viewer::AddBar(QToolBar* bar, ViewerLayouts layouts, Qt::ToolBarArea side)
{
    m_subModes->Layouts().AddBar(bar, layouts, side);
    if (auto* chosen = qobject_cast<CMirellToolBar*>(bar))
        m_subModes->RestoreButtons(*chosen);
}

void Viewer::AddOverlay(QWidget* overlay, ViewerLayouts layouts)
{
    m_subModes->AddOverlay(overlay, layouts);
}

void Viewer::AddStatusControl(QWidget* control, ViewerLayouts layouts)
{
    StatusBar()->AddControl(control);
    m_subModes->Layouts().AddWidget(control, layouts);
}

void Viewer::UseLayout(ViewerLayout layout)
{
    m_subModes->UseLayout(layout);
}

void Viewer::Customize(CMirellToolBar& bar)
{
    m_subModes->Customize(bar);
}

void Viewer::Step(int direction)
{
    if (!m_listing.Step(direction) && m_listing.GetCount() > 0)
        ShowScreenMessage(
            SubMode().Canvas(), direction > 0 ? Str(122803, "Last picture") : Str(122802, "First picture"));
}

// ---- Commands

// The film strip's commands work on the file, which an edited picture isn't.
bool Viewer::OnCmdMsg(int id, CmdUI* ui)
{
    if (!m_subModes || GetSubMode() == AppMode::None)
        return CModeFrameWnd::OnCmdMsg(id, ui);
    if (m_subModes->OnCmdMsg(id, ui))
        return true;
    return !m_subModes->Layouts().IsForeignPane(id)
        && (CModeFrameWnd::OnCmdMsg(id, ui) || (GetSubMode() == AppMode::View && m_filmStrip->OnCmdMsg(id, ui))
            || (m_subModes->Layouts().IsIn(AllButFilter) && m_properties->OnCmdMsg(id, ui)));
}

void Viewer::TakeWindowCommands()
{
    // In full screen a bar comes only for this time.
    const auto bar = [this](int id, ViewerPane option, const std::function<QWidget*()>& widget, Update more = {}) {
        OnToggle(
            id, [widget] { return widget() && !widget()->isHidden(); },
            [this, option, widget](bool show) {
                widget()->setVisible(show);
                if (!isFullScreen())
                    GetOptions()->Get<CViewerOptions>()->SwitchOf(option) = show;
            },
            std::move(more));
    };
    On(
        Cmd::ResetViewerLayout, [this] { m_subModes->Layouts().Reset(); },
        [this](CmdUI& ui) { ui.enabled = !isFullScreen(); });
    bar(Cmd::ViewStatusBar, ViewerPane::StatusBar, [this] { return StatusBar(); });
    bar(
        Cmd::FilmStrip, ViewerPane::FilmStrip, [this] { return m_filmStrip ? m_filmStrip->GetListCtrl() : nullptr; },
        [this](CmdUI& ui) { ui.enabled = m_subModes && m_subModes->Layouts().IsIn(AllButFilter); });
    ShowSideButtons();
    GiveUp(Cmd::BottomPanes);
    On(
        Cmd::BottomPanes, // the film strip counts as one
        [this] {
            SetSideHidden(Qt::BottomDockWidgetArea, !m_filmStrip->GetListCtrl()->isHidden());
            CModeFrameWnd::OnCmdMsg(Cmd::FilmStrip, nullptr);
        },
        [this](CmdUI& ui) { CModeFrameWnd::OnCmdMsg(Cmd::FilmStrip, &ui); });
}

void Viewer::StayOnTopAsWanted()
{
    if (!windowHandle())
        return;
    const auto options = GetOptions()->Get<CViewerOptions>().Lock();
    const bool isWanted = GetSubMode() == AppMode::View // editors open windows of their own
        && (isFullScreen() ? options->alwaysOnTopFullscreen : options->alwaysOnTop);
    if (windowHandle()->flags().testFlag(Qt::WindowStaysOnTopHint) != isWanted)
        windowHandle()->setFlag(Qt::WindowStaysOnTopHint, isWanted); // the widget's own way would hide it first
}

void Viewer::ShowBars()
{
    const auto shown
        = [this](ViewerPane pane) { return !isFullScreen() && GetOptions()->Get<CViewerOptions>()->SwitchOf(pane); };
    StayOnTopAsWanted();
    GetMenuCaptionBar()->setVisible(!isFullScreen());
    StatusBar()->setVisible(shown(ViewerPane::StatusBar));
    m_filmStrip->GetListCtrl()->setVisible(shown(ViewerPane::FilmStrip) && m_subModes->Layouts().IsIn(AllButFilter));
}

void Viewer::TakeListingCommands()
{
    const auto move = [this](int id, const std::function<int()>& steps) {
        On(
            id, [this, steps] { Step(steps()); },
            [this, steps](CmdUI& ui) { ui.enabled = m_listing.FindNeighbour(steps()) >= 0; });
    };
    move(Cmd::PreviousPicture, [] { return -1; });
    move(Cmd::NextPicture, [] { return 1; });
    move(Cmd::FirstPicture, [this] { return -m_listing.GetCurrentIndex(); });
    move(Cmd::LastPicture, [this] { return m_listing.GetCount() - 1 - m_listing.GetCurrentIndex(); });

    const auto leaveFullScreenIfEmpty = [this] {
        if (m_listing.GetCount() == 0)
            ShowFullScreen(false); // the setting stays
    };
    const auto hasAny = [this](CmdUI& ui) { ui.enabled = m_listing.GetCount() > 0; };
    On(
        Cmd::ClosePicture, [=, this] { m_listing.RemoveCurrent(leaveFullScreenIfEmpty); }, hasAny);
    On(
        Cmd::CloseAllPictures, [=, this] { m_listing.Clear(leaveFullScreenIfEmpty); }, hasAny);
    On(
        Cmd::DeletePicture,
        [this] {
            const bool forEver = QApplication::keyboardModifiers() & Qt::ShiftModifier;
            m_listing.DeleteCurrent([this, forEver](const DirEntryRefCountPtr& entry, std::function<void()> ended) {
                CFileOperation::Delete(*this, CDirRefTable({entry}), forEver, std::move(ended));
            });
        },
        [this](CmdUI& ui) {
            const DirEntryRefCountPtr entry = m_listing.GetCurrentFile();
            ui.enabled = entry && entry->GetCapabilities().canDelete;
        });
}

// ---- What no widget has taken

void Viewer::keyPressEvent(QKeyEvent* event)
{
    if (!SubMode().TakeKey(*event))
        CModeFrameWnd::keyPressEvent(event);
}

void Viewer::contextMenuEvent(QContextMenuEvent* event)
{
    if (const QWidget* stack = m_subModes->GetStack(); stack->rect().contains(stack->mapFromGlobal(event->globalPos())))
        SubMode().ShowContextMenu(event->globalPos());
}

// In the other sub-modes, what is dropped is for their canvas and panes.
void Viewer::dragEnterEvent(QDragEnterEvent* event)
{
    const auto* source = qobject_cast<QWidget*>(event->source());
    if (GetSubMode() != AppMode::View || (source && source->window() == this)
        || GetFilePaths(*event->mimeData()).isEmpty())
        return;
    event->setDropAction(Qt::CopyAction); // never a move: its source would delete them
    event->accept();
}

void Viewer::dropEvent(QDropEvent* event)
{
    using Placement = CViewerListing::Placement;
    event->setDropAction(Qt::CopyAction);
    event->accept();
    // The program that they come from waits until this returns.
    Port().Post([this, paths = GetFilePaths(*event->mimeData())] {
        activateWindow();
        const bool replaces = GetOptions()->Get<CViewerOptions>()->dropTargetMode == DropReplaces;
        if (!m_listing.OpenFiles(paths, replaces ? Placement::Replace : Placement::AfterCurrent))
            MirellMessageBox(this, Str(656, "The dropped files can't be opened as pictures."));
    });
}
