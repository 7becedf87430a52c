// The Viewer's listing, and its way through it and through the pages of a picture.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Settings/CDisplayOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/ScreenMessage.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/PictureView/CImageViewWnd.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/View/CFilmStrip.h"
#include "Products/Mirell/View/CHistogramBar.h"
#include "Products/Mirell/View/Commands.h"
#include "Products/Mirell/View/CPageView.h"
#include "Products/Mirell/View/FirstPicture.h"
#include "Products/Mirell/View/FolderPictures.h"
#include "Products/Mirell/View/StandIn.h"
#include "Products/Mirell/View/Viewer.h"

using namespace orv;
using namespace Qt::StringLiterals;

void Viewer::TakeNavigationCommands()
{
    const auto move = [this](int id, int direction, std::function<void()> go) {
        On(id, std::move(go), [this, direction](CmdUI& ui) {
            ui.enabled = direction > 0 ? m_currentIndex + 1 < m_listing.GetCount() : m_currentIndex > 0;
        });
    };
    move(Cmd::PreviousPicture, -1, [this] { Step(-1); });
    move(Cmd::NextPicture, 1, [this] { Step(1); });
    move(Cmd::FirstPicture, -1, [this] { Step(-m_currentIndex); });
    move(Cmd::LastPicture, 1, [this] { Step(m_listing.GetCount() - 1 - m_currentIndex); });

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

    On(
        Cmd::ClosePicture, Cmd::CloseAllPictures,
        [this](int id) {
            if (!m_editSession->ConfirmLeaveItem())
                return;
            id == Cmd::ClosePicture ? RemoveCurrentEntry() : ClearListing();
            m_isOwnListing = true;
            if (m_listing.IsEmpty())
                SetFullScreen(false);
        },
        [this](CmdUI& ui) { ui.enabled = !m_listing.IsEmpty(); });
}

// ---- The listing

void Viewer::SetListing(const CDirRefTable& listing, int currentIndex)
{
    m_listing = listing;
    m_currentIndex = currentIndex;
    m_order.SetCount(listing.GetCount());
    m_filmStrip->SetEntries(listing, currentIndex);
    if (m_view->GetPage().isComplete && currentIndex >= 0)
        ReadAhead();
    UpdateStatusBar();
    Actions().ScheduleUpdate();
}

void Viewer::ClearListing()
{
    StopAdvancing();
    m_showsWholeFolder = m_isOwnListing = m_isCurrentGone = false;
    m_listingThreads.QuitAll(false);
    m_readAhead.Clear();
    m_watchedFolder = {};
    m_watch->WatchSoon({});
    SetListing({}, -1);
    ShowCurrentItem();
}

void Viewer::OpenListing(const CDirRefTable& listing, int index)
{
    ClearListing();
    SetListing(listing, -1);
    m_view->setFocus();
    GoToItem(std::max(index, 0));
}

void Viewer::CompleteListing(const CDirRefTable& listing)
{
    const int index = listing.Find(GetCurrentEntry());
    if (index >= 0 && !m_isOwnListing && !CDirRefTable(m_listing).MergeNew(listing).IsEmpty())
        SetListing(listing, index);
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

bool Viewer::OpenFiles(const QStringList& paths, Placement placement)
{
    CDirRefTable files;
    for (const QString& path : paths)
        if (const auto entry = GetDataManager()->GetEntryForPath(path); entry && (entry->IsImage() || entry->IsMedia()))
            files.Add(entry);
    if (files.IsEmpty())
        return false;
    if (placement == Placement::Replace || m_listing.IsEmpty()) {
        OpenListing(files, 0);
    } else {
        CDirRefTable::Entries all(m_listing.begin(), m_listing.end());
        const CDirRefTable added = CDirRefTable(m_listing).MergeNew(files);
        const bool isBefore = placement == Placement::BeforeCurrent;
        all.insert(all.begin() + m_currentIndex + !isBefore, added.begin(), added.end());
        SetListing(CDirRefTable(std::move(all)), m_currentIndex + (isBefore ? added.GetCount() : 0));
        GoToItem(m_listing.Find(files[0]));
    }
    m_isOwnListing = true;
    return true;
}

void Viewer::RemoveCurrentEntry()
{
    m_readAhead.Forget(GetCurrentEntry());
    CDirRefTable rest = m_listing;
    rest.RemoveAt(m_currentIndex);
    const int next = std::min(m_currentIndex, rest.GetCount() - 1);
    m_isCurrentGone = false;
    SetListing(rest, -1);
    if (rest.GetCount() < 2)
        StopAdvancing();
    if (!GoToItem(next))
        ShowCurrentItem(); // nothing
}

// ---- The current item

bool Viewer::GoToItem(int index)
{
    if (!m_listing.GetAt(index))
        return false;
    if (index == m_currentIndex)
        return true;
    if (!m_editSession->ConfirmLeaveItem())
        return false;
    const bool goesBack = index < m_currentIndex ? index > 0 : index == m_listing.GetCount() - 1;
    m_direction = goesBack ? StepKind::Previous : StepKind::Next;
    if (std::exchange(m_isCurrentGone, false)) { // its turn is over
        CDirRefTable rest = m_listing;
        rest.RemoveAt(m_currentIndex);
        index -= index > m_currentIndex;
        SetListing(rest, -1);
    } else if (const auto before = GetCurrentEntry(); before && ViewerOptions()->ssCacheBehind)
        m_readAhead.Keep({before, m_view->GetImage(), m_view->GetPage()});
    m_currentIndex = index;
    WatchCurrentFolder();
    ShowCurrentItem();
    m_filmStrip->SetCurrent(index);
    return true;
}

void Viewer::Step(int direction)
{
    if (m_listing.GetAt(m_currentIndex + direction)) {
        StopAdvancing(); // the person takes over
        GoToItem(m_currentIndex + direction);
    } else if (!m_listing.IsEmpty())
        ShowScreenMessage(
            m_view, Str(direction > 0 ? TextId(122803, "Last picture") : TextId(122802, "First picture")));
}

void Viewer::ShowCurrentItem()
{
    const DirEntryRefCountPtr entry = GetCurrentEntry();
    m_standInThreads.QuitAll(false);
    m_advanceTimer.stop(); // until it can be seen
    m_view->SetPlayable(entry && entry->IsMedia());
    if (!entry)
        return m_view->SetImage(nullptr);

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

    const bool wantsStandIn = !isFirst && (ViewerOptions()->showPlaceHolder || entry->IsRaw());
    const QImage thumbnail = wantsStandIn ? m_filmStrip->GetThumbnailOf(m_currentIndex) : QImage();
    m_view->SetImage(image, thumbnail.isNull() ? ViewPage() : MakeStandIn(*entry, thumbnail));
    if (wantsStandIn && thumbnail.isNull())
        ShowStandIn(entry);
}

void Viewer::ShowStandIn(const DirEntryRefCountPtr& entry)
{
    m_standInThreads.Start(
        u"Stand-in"_s, [this, port = Port(), entry, box = m_view->GetFitBox({})](CThreadStore::CQuitThread& quit) {
            port.Post([this, page = LoadStandIn(*entry, box), stop = quit.GetStopToken()] {
                if (page.HasPixels() && !stop.stop_requested())
                    m_view->SetPreview(page);
            });
        });
}

void Viewer::OnPageChanged()
{
    const ViewPage& page = m_view->GetPage();
    if (page.isComplete || !m_view->HasImage())
        m_histogram->ShowPicture(page.dib);
    if (page.isComplete) {
        ReadAhead();
        if (m_isAdvancing && !m_advanceTimer.isActive())
            m_advanceTimer.start(ViewerOptions()->ssFlipDelay);
    }
    RestorePanPosition();
    UpdatePageView();
    UpdateStatusBar();
    Actions().ScheduleUpdate();
}

bool Viewer::HasPages() const
{
    return m_view->GetPage().pageCount > 1 && !m_view->GetPage().isAnimated;
}

void Viewer::UpdatePageView()
{
    const ViewPage& page = m_view->GetPage();
    if (m_view->HasImage() && page.pageCount == 0 && !page.isComplete)
        return; // not known yet: the pane shall not blink between two documents
    const bool isWanted
        = GetCurrentEntry() && HasPages() && !m_isAdvancing && !isFullScreen() && ViewerOptions()->showPageView;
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
        return m_readAhead.Clear();
    CDirRefTable neighbours;
    for (const int steps : {1, 2, -1})
        neighbours.Add(
            m_listing.GetAt(m_order.Peek(m_isAdvancing ? GetPlayKind() : m_direction, m_currentIndex, steps)));
    PageOrder like;
    if (!m_view->WantsAllPixels() || (m_view->GetZoomMode() == ZoomMode::Locked && !m_isZoomLocked))
        like.box = m_view->GetFitBox({});
    like.useRawPreview = GetOptions()->Get<CDisplayOptions>()->useRAWEmbeddedPreview;
    like.colours = m_view->GetColorManager();
    m_readAhead.Want(neighbours, like);
}
