// The Viewer's way through its listing, through pages and through zooms.
#include "Common/PImage/ToQImage.h"
#include "Common/RImage/ImageDescription.h"
#include "Common/Settings/CDisplayOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/ScreenMessage.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellMenuCaptionBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/SlideShow/StartSlideShow.h"
#include "Products/Mirell/View/CFilmStrip.h"
#include "Products/Mirell/View/CHistogramBar.h"
#include "Products/Mirell/View/CImageViewWnd.h"
#include "Products/Mirell/View/CPageView.h"
#include "Products/Mirell/View/FolderPictures.h"
#include "Products/Mirell/View/Viewer.h"

#include <QDockWidget>
#include <QKeyEvent>
#include <QMenu>
#include <QToolBar>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr std::array s_zoomSteps{1, 2, 3, 5, 7, 10, 15, 20, 30, 50, 70, 100, 150, 200, 300, 500, 700, 1000, 2000, 3000,
    5000, 7000, 10000}; // percent

double NextZoomStep(double zoom, int direction)
{
    const int percent = int(std::lround(zoom * 100));
    const auto above = std::ranges::upper_bound(s_zoomSteps, percent);
    if (direction > 0)
        return (above == s_zoomSteps.end() ? s_zoomSteps.back() : *above) / 100.0;
    const auto notBelow = std::ranges::lower_bound(s_zoomSteps, percent);
    return (notBelow == s_zoomSteps.begin() ? s_zoomSteps.front() : *(notBelow - 1)) / 100.0;
}

} // namespace

void Viewer::TakeNavigationCommands()
{
    const auto canGo = [this](int direction) {
        return [this, direction](CmdUI& ui) {
            ui.enabled = direction > 0 ? m_currentIndex + 1 < m_listing.GetCount() : m_currentIndex > 0;
        };
    };
    On(
        1993, [this] { GoToPrevious(); }, canGo(-1));
    On(
        1992, [this] { GoToNext(); }, canGo(1));
    On(
        2234, [this] { GoToItem(0); }, canGo(-1));
    On(
        2236, [this] { GoToItem(m_listing.GetCount() - 1); }, canGo(1));
    On(
        2243, [this] { m_isAdvancing ? StopAdvancing() : StartAdvancing(); },
        [this](CmdUI& ui) {
            ui.enabled = m_listing.GetCount() > 1;
            ui.checkable = true;
            ui.checked = m_isAdvancing;
        });

    const auto show = [this](int id, SlideShowStart start) {
        On(
            id,
            [this, start] {
                StartSlideShow(*this, {{}, m_listing, true}, start);
            },
            [this](CmdUI& ui) { ui.enabled = m_listing.GetCount() > 1; });
    };
    show(2276, SlideShowStart::AtOnce);
    show(21858, SlideShowStart::AfterSettings);

    const auto page = [this](int id, const std::function<int(const ViewPage&)>& target) {
        On(
            id, [this, target] { m_view->SetPage(target(m_view->GetPage())); },
            [this, target](CmdUI& ui) {
                const ViewPage& shown = m_view->GetPage();
                const int wanted = target(shown);
                ui.enabled = !shown.isAnimated && wanted != shown.page && wanted >= 0 && wanted < shown.pageCount;
            });
    };
    page(2248, [](const ViewPage&) { return 0; });
    page(2249, [](const ViewPage& shown) { return shown.page + 1; });
    page(2250, [](const ViewPage& shown) { return shown.page - 1; });
    page(2251, [](const ViewPage& shown) { return shown.pageCount - 1; });

    On(
        2238, [this] { StepZoom(1); },
        [this](CmdUI& ui) { ui.enabled = m_view->HasImage() && m_view->GetZoom() < 100; });
    On(
        2239, [this] { StepZoom(-1); },
        [this](CmdUI& ui) { ui.enabled = m_view->HasImage() && m_view->GetZoom() > 0.01; });
    const auto zoomMode = [this](int id, ZoomMode mode) {
        On(
            id,
            [this, mode] {
                m_view->SetZoomMode(mode);
                if (mode != ZoomMode::Locked)
                    ViewerOptions()->zoomMode = int(mode);
                TellZoom();
            },
            [this, mode](CmdUI& ui) {
                ui.checkable = true;
                ui.checked = m_view->GetZoomMode() == mode;
            });
    };
    zoomMode(2254, ZoomMode::ActualSize);
    zoomMode(2300, ZoomMode::FitWidth);
    zoomMode(2301, ZoomMode::FitHeight);
    zoomMode(2253, ZoomMode::FitWindow);
    zoomMode(2277, ZoomMode::Locked);
    On(
        2331, [this] { m_view->ZoomToNextFrame(!m_view->IsZoomingToNextFrame()); },
        [this](CmdUI& ui) { ui.enabled = m_view->GetPage().HasPixels() && !GetCurrentEntry()->IsVideo(); });
    const auto hasSelection = [this](CmdUI& ui) { ui.enabled = !m_view->GetSelection().isEmpty(); };
    On(
        2338,
        [this] {
            m_view->ZoomToSelection();
            TellZoom();
        },
        hasSelection);
    On(
        2279, [this] { m_view->ClearSelection(); }, hasSelection);

    On(
        2242, [this] { SetFullScreen(!isFullScreen()); },
        [this](CmdUI& ui) {
            ui.checkable = true;
            ui.checked = isFullScreen();
        });
    const auto bar = [this](int id, const std::function<QWidget*()>& widget, Option<bool> CViewerOptions::*shown) {
        On(
            id,
            [this, widget, shown] {
                const bool show = widget()->isHidden();
                widget()->setVisible(show);
                if (!isFullScreen())
                    (*ViewerOptions().Lock()).*shown = show;
            },
            [widget](CmdUI& ui) {
                ui.checkable = true;
                ui.checked = widget() && !widget()->isHidden();
            });
    };
    bar(
        2247, [this] { return StatusBar(); }, &CViewerOptions::showStatusbar);
    bar(
        11007, [this]() -> QWidget* { return m_filmStrip ? m_filmStrip->GetListCtrl() : nullptr; },
        &CViewerOptions::showFilmstrip);
    On(29219, [this] { LeaveForManage(); });
    On(
        29221, [] {}, [](CmdUI& ui) { ui.checkable = ui.checked = true; });
}

void Viewer::keyPressEvent(QKeyEvent* event)
{
    if (m_view->ScrollByKey(*event))
        return;
    switch (event->key()) {
    case Qt::Key_Escape:
        if (m_view->IsZoomingToNextFrame() || !m_view->GetSelection().isEmpty())
            return m_view->ClearSelection();
        [[fallthrough]];
    case Qt::Key_Return:
    case Qt::Key_Enter:
        return isFullScreen() && event->key() == Qt::Key_Escape ? SetFullScreen(false) : LeaveForManage();
    case Qt::Key_Left:
    case Qt::Key_Up:
        return GoToPrevious();
    case Qt::Key_Right:
    case Qt::Key_Down:
        return GoToNext();
    default:
        break;
    }
    // At the ends of the listing the commands are off, and their keys come here.
    const QAction* command = Actions().FindUser(event->keyCombination());
    if (command == Actions().Get(1992))
        GoToNext();
    else if (command == Actions().Get(1993))
        GoToPrevious();
    else
        CModeFrameWnd::keyPressEvent(event);
}

void Viewer::contextMenuEvent(QContextMenuEvent* event)
{
    const bool isForSelection = m_view->IsInSelection(m_view->mapFromGlobal(event->globalPos()));
    ShowMenu(event->globalPos(), isForSelection ? 1 : 0);
}

void Viewer::ShowMenu(QPoint globalPosition, int index)
{
    QMenu* menu = Actions().MakeSubMenu(406, index, this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->popup(globalPosition);
}

// ---- The listing

void Viewer::OpenListing(const CDirRefTable& listing, int index)
{
    StopAdvancing();
    m_showsWholeFolder = false;
    m_listingThreads.QuitAll(false);
    m_readAhead.Clear();
    m_listing = listing;
    m_currentIndex = -1;
    m_filmStrip->SetEntries(listing, index);
    m_view->setFocus();
    GoToItem(index);
}

void Viewer::CompleteListing(const CDirRefTable& listing)
{
    const int index = listing.Find(GetCurrentEntry());
    if (index < 0 || CDirRefTable(m_listing).MergeNew(listing).IsEmpty())
        return;
    m_listing = listing;
    m_currentIndex = index;
    m_filmStrip->SetEntries(listing, index);
    if (m_view->GetPage().isComplete)
        ReadAhead();
    UpdateStatusBar();
    Actions().ScheduleUpdate();
}

void Viewer::ShowWholeFolder()
{
    const DirEntryRefCountPtr folder = GetCurrentEntry() ? GetCurrentEntry()->GetParent() : DirEntryRefCountPtr();
    if (!folder)
        return;
    m_showsWholeFolder = true;
    m_listingThreads.QuitAll(false);
    m_listingThreads.Start(u"Folder pictures"_s,
        [this, port = Port(), data = GetDataManager(), path = folder->GetPath()](CThreadStore::CQuitThread& quit) {
            const std::stop_token stop = quit.GetStopToken();
            const CDirRefTable pictures = ListFolderPictures(*data, path, stop);
            port.Post([this, pictures, stop] {
                if (!stop.stop_requested())
                    CompleteListing(pictures);
            });
        });
}

bool Viewer::GoToItem(int index)
{
    const DirEntryRefCountPtr entry = m_listing.GetAt(index);
    if (!entry)
        return false;
    if (index == m_currentIndex)
        return true;
    m_direction = index < m_currentIndex ? -1 : 1;
    if (std::exchange(m_isCurrentGone, false)) { // its turn is over
        m_listing.RemoveAt(m_currentIndex);
        index -= index > m_currentIndex;
        m_filmStrip->SetEntries(m_listing, index);
    } else if (const auto before = GetCurrentEntry())
        m_readAhead.Keep({before, m_view->GetImage(), m_view->GetPage()});
    m_currentIndex = index;
    WatchCurrentFolder();
    ShowCurrentItem();
    m_filmStrip->SetCurrent(index);
    if (m_isAdvancing)
        m_advanceTimer.start(ViewerOptions()->ssFlipDelay, this);
    Actions().ScheduleUpdate();
    return true;
}

void Viewer::Step(int direction)
{
    if (!GoToItem(m_currentIndex + direction))
        ShowScreenMessage(m_view, Str(direction > 0 ? 122803 : 122802));
}

void Viewer::ShowCurrentItem()
{
    const DirEntryRefCountPtr entry = GetCurrentEntry();
    setWindowTitle(entry->GetDisplayName());
    m_view->SetPlayable(entry->IsVideo());
    if (m_view->GetZoomMode() == ZoomMode::Locked && !ViewerOptions()->stickyZoom)
        m_view->SetZoomMode(ZoomMode(std::clamp<int>(ViewerOptions()->zoomMode, 0, 3)));

    if (auto ready = m_readAhead.Take(entry))
        return m_view->SetImage(std::move(ready->image), ready->page);

    // The thumbnail stands in. Its size tells the proportions, which is enough to fit it.
    ViewPage substitute;
    if (const QImage thumbnail = m_filmStrip->GetThumbnailOf(m_currentIndex);
        !thumbnail.isNull() && ViewerOptions()->showPlaceHolder) {
        substitute.isSubstitute = true;
        substitute.dib = FromQImage(thumbnail.convertToFormat(QImage::Format_RGB888));
        substitute.decoded = substitute.dib->GetRect();
        const auto width = entry->GetWidth(), height = entry->GetHeight();
        substitute.nativeSize = width && height ? QSize(*width, *height) : thumbnail.size() * 30;
    }
    m_view->SetImage(OpenImageShared(entry->GetPath()), substitute);
}

void Viewer::OnPageChanged()
{
    const ViewPage& page = m_view->GetPage();
    ShowState();
    if (page.isComplete)
        m_histogram->ShowPicture(page.dib);
    if (page.isComplete || page.isAnimated)
        ReadAhead();
    UpdatePageView();
    UpdateStatusBar();
    Actions().ScheduleUpdate();
}

void Viewer::UpdatePageView()
{
    const ViewPage& page = m_view->GetPage();
    if (page.pageCount == 0 && !page.isComplete)
        return; // not known yet: the pane shall not blink between two documents
    const bool isWanted
        = page.pageCount > 1 && !page.isAnimated && !m_isAdvancing && !isFullScreen() && ViewerOptions()->showPageView;
    if (isWanted)
        m_pages->ShowPages(GetCurrentEntry()->GetPath(), page.pageCount, page.page);
    else
        m_pages->Clear();
    if (!m_pages->IsAutoHide())
        m_pages->setVisible(isWanted);
}

// The next two in the direction of travel, then the one before.
void Viewer::ReadAhead()
{
    if (!ViewerOptions()->ssReadAhead)
        return;
    CDirRefTable neighbours;
    for (const int step : {1, 2, -1})
        neighbours.Add(m_listing.GetAt(m_currentIndex + step * m_direction));
    PageOrder like;
    like.box = m_view->GetFitBox({});
    like.useRawPreview = GetOptions()->Get<CDisplayOptions>()->useRAWEmbeddedPreview;
    like.colours = m_view->GetColorManager();
    m_readAhead.Want(neighbours, like);
}

void Viewer::RemoveCurrentEntry()
{
    m_readAhead.Forget(GetCurrentEntry());
    m_listing.RemoveAt(m_currentIndex);
    const int next = std::min(m_currentIndex, m_listing.GetCount() - 1);
    m_currentIndex = -1;
    m_view->SetImage(nullptr);
    m_filmStrip->SetEntries(m_listing, next);
    if (m_listing.IsEmpty()) {
        UpdateStatusBar();
        LeaveForManage();
    } else
        GoToItem(next);
}

void Viewer::StepZoom(int direction, std::optional<QPointF> position)
{
    m_view->SetZoom(NextZoomStep(m_view->GetZoom(), direction), position);
    TellZoom();
}

// Where no status bar says it.
void Viewer::TellZoom()
{
    if (StatusBar()->isHidden() && m_view->HasImage())
        ShowScreenMessage(m_view, u"%1 %"_s.arg(std::lround(m_view->GetZoom() * 100)));
}

// ---- Going on by itself

void Viewer::StartAdvancing()
{
    m_isAdvancing = m_listing.GetCount() > 1;
    if (m_isAdvancing)
        m_advanceTimer.start(ViewerOptions()->ssFlipDelay, this);
    Actions().ScheduleUpdate();
}

void Viewer::StopAdvancing()
{
    m_isAdvancing = false;
    m_advanceTimer.stop();
    Actions().ScheduleUpdate();
}

void Viewer::Advance()
{
    if (!m_view->GetPage().isComplete && !m_view->GetPage().isAnimated)
        return; // nobody has seen it yet: with the next tick
    const bool backwards = ViewerOptions()->ssSequenceMode == 1;
    int next = m_currentIndex + (backwards ? -1 : 1);
    if (next < 0 || next >= m_listing.GetCount()) {
        if (!ViewerOptions()->ssWrap)
            return StopAdvancing();
        next = backwards ? m_listing.GetCount() - 1 : 0;
    }
    GoToItem(next);
}

void Viewer::timerEvent(QTimerEvent* event)
{
    event->timerId() == m_advanceTimer.timerId() ? Advance() : CModeFrameWnd::timerEvent(event);
}

// ---- Full screen

void Viewer::SetFullScreen(bool fullScreen)
{
    if (fullScreen == isFullScreen())
        return;
    ViewerOptions()->fullScreenMode = fullScreen;
    if (fullScreen) {
        m_layoutBeforeFullScreen = SaveLayout();
        m_wasMaximized = isMaximized();
        for (QDockWidget* pane : findChildren<QDockWidget*>())
            pane->hide();
        for (QToolBar* bar : findChildren<QToolBar*>())
            bar->hide();
    }
    GetMenuCaptionBar()->setVisible(!fullScreen);
    StatusBar()->setVisible(!fullScreen && ViewerOptions()->showStatusbar);
    m_filmStrip->GetListCtrl()->setVisible(!fullScreen && ViewerOptions()->showFilmstrip);
    m_view->HidePointerWhenIdle(fullScreen && ViewerOptions()->blankCursor);
    if (fullScreen) {
        showFullScreen();
        static bool s_knowsTheWayBack = false;
        if (!std::exchange(s_knowsTheWayBack, true))
            ShowScreenMessage(m_view, Str(22069).arg(QKeySequence(Qt::Key_Escape).toString(QKeySequence::NativeText)));
    } else {
        HideScreenMessage(m_view);
        m_wasMaximized ? showMaximized() : showNormal();
        LoadLayout(m_layoutBeforeFullScreen);
        UpdatePageView();
    }
    Actions().ScheduleUpdate();
}

// ---- Status bar

void Viewer::UpdateStatusBar()
{
    if (!m_view)
        return;
    const DirEntryRefCountPtr entry = GetCurrentEntry();
    if (!entry)
        return StatusBar()->SetFacts({Str(957)});
    const ViewPage& page = m_view->GetPage();
    QStringList facts{u"%1/%2"_s.arg(m_currentIndex + 1).arg(m_listing.GetCount()),
        ViewerOptions()->showFullPath ? entry->GetDisplayPath() : entry->GetDisplayName(), entry->GetFileSizeText()};
    if (const QString error = DescribeError(); !error.isEmpty())
        facts << error;
    else if (!page.nativeSize.isEmpty() && page.pageCount > 0) {
        facts << u"%1 × %2, %3"_s.arg(page.nativeSize.width())
                     .arg(page.nativeSize.height())
                     .arg(FormatIdToText(page.formatId));
        if (page.pageCount > 1 && !page.isAnimated)
            facts << Str(1089).arg(page.page + 1).arg(page.pageCount);
    }
    if (const QRect& selection = m_view->GetSelection(); !selection.isEmpty())
        facts << Str(122805).arg(selection.width()).arg(selection.height());
    const bool isHeld = m_view->GetZoomMode() == ZoomMode::Locked;
    facts << u"%1%2 %"_s.arg(isHeld ? u"*"_s : QString()).arg(std::lround(m_view->GetZoom() * 100));
    if (page.isComplete && page.decodeMs > 0)
        facts << Str(956).arg(page.decodeMs / 1000).arg(page.decodeMs % 1000 / 10, 2, 10, QChar(u'0'));
    facts.removeAll(QString());
    StatusBar()->SetFacts(facts);
}
