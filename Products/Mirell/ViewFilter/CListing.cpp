#include "Products/Mirell/ViewFilter/CListing.h"

#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/FileFacts.h"
#include "Common/Catalog/Browse/ViewLoadRequest.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Requests/CReadWhileWanted.h"
#include "Common/Settings/CCategoryTreeOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Common/ThemeLib/Controls/CTypingAhead.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/SearchRules/CSearchPreScanDlg.h"
#include "Products/Mirell/SearchRules/SavedSearch.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Shell/IFileList.h"
#include "Products/Mirell/ViewFilter/BrowseRequest.h"
#include "Products/Mirell/ViewFilter/CListingOrder.h"
#include "Products/Mirell/ViewFilter/FileTypeFilter.h"
#include "Products/Mirell/ViewFilter/FilterCaptions.h"
#include "Products/Mirell/ViewFilter/ListingNotice.h"

#include <QApplication>
#include <QPointer>
#include <QTimer>

#include <unordered_set>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr int s_patienceMs = 250;

void LoadForView(CDataManager& data, CDirRefTable& entries, const ViewDataRequest& view, const std::stop_token& quit)
{
    const CMetadataHandler* fields = data.GetMetadataHandler();
    if (OrderNeedsFileFacts(view))
        LoadFileFacts(entries, quit);
    if (!fields)
        return;
    const auto request = MakeLoadRequest(*fields, view);
    LoadRecordsInParts(data, entries, request, quit);
    std::set<int> wanted = view.properties;
    wanted.insert({view.sort.field, view.groupProperty});
    LoadValuesBesideRecords(entries, wanted, quit);
}

bool AreArrangedAlike(const CGroupTable& one, const CGroupTable& other)
{
    if (one.GetGroupCount() != other.GetGroupCount())
        return false;
    for (int group = 0; group < one.GetGroupCount(); ++group)
        if (one.GetGroupName(group) != other.GetGroupName(group)
            || !std::ranges::equal(one.GetGroupEntries(group), other.GetGroupEntries(group)))
            return false;
    return true;
}

FileTypeFilter MakeTypeFilter(orv::COptions& options, bool picturesAndFilms)
{
    FileTypeFilter filter(options);
    if (picturesAndFilms)
        filter.ShowPicturesAndFilms();
    return filter;
}

// Whoever rates pictures under "Not rated" isn't done with them yet. If all that is selected went, its neighbour would
// be selected, and get the next key.
void KeepSelected(CDirRefTable selected, const CDirRefTable& listed, FileTypeFilter filter, CDirRefTable& entries)
{
    selected.IntersectWith(listed); // some may just have been deleted
    CDirRefTable staying = selected;
    staying.IntersectWith(entries);
    if (!staying.IsEmpty() || selected.GetCount() == listed.GetCount())
        return;
    filter.ShowAllOfTheseKinds();
    entries.MergeNew(filter.Filter(selected));
}

// Also in one of its dialogs.
bool IsAnotherWindowInUse(const CModeFrameWnd* own)
{
    const QWidget* window = QApplication::activeWindow();
    while (window && window->parentWidget())
        window = window->parentWidget()->window();
    return own && own->isVisible() && window != own && qobject_cast<const CModeFrameWnd*>(window);
}

// While the list was arranged for those selected before.
bool HasGoneToOneThatLeaves(CDirRefTable selected, const CDirRefTable& before, const CGroupTable& groups)
{
    CDirRefTable staying = selected;
    staying.IntersectWith(groups.GetUniqueEntries());
    selected.RemoveEntries(before);
    return staying.IsEmpty() && !selected.IsEmpty();
}

} // namespace

CListing::CListing(IBrowser& browser, const CHistoryItem& shown, const CListingOrder& order)
    : m_browser(browser)
    , m_shown(shown)
    , m_order(order)
    , m_picturesAndFilms(std::make_shared<std::atomic<bool>>(false))
{
    OnMsg<EntriesListedMsg>([this](auto& message) { OnEntriesListed(message); });
    OnMsg<BrowseCompletedMsg>([this](auto& message) {
        m_keepsPlace ? WhenNoClickWaits([this, message] { OnBrowseCompleted(message); }) : OnBrowseCompleted(message);
    });
    TakeNews();
    // People look into a file manager why a folder can't be opened, and come back when they have mended it.
    connect(qApp, &QGuiApplication::applicationStateChanged, this, [this](Qt::ApplicationState state) {
        if (state == Qt::ApplicationActive && m_isLost && !m_browsing)
            Refresh();
    });

    // On the browse thread: what the person doesn't want to see isn't grouped and sorted either.
    ViewFilterCallbacks callbacks;
    callbacks.RegroupListing = [options = browser.GetOptions(), picturesAndFilms = m_picturesAndFilms](
                                   CGroupTable& groups, const CDirRefTable& entries) {
        groups.AddEntries(MakeTypeFilter(*options, *picturesAndFilms).Filter(entries));
    };
    callbacks.FindDoubtful = [options = browser.GetOptions()](const CDirRefTable& entries) {
        FileTypeFilter filter(*options);
        if (!filter.AsksCatalog())
            return CDirRefTable();
        filter.ShowAllOfTheseKinds();
        return filter.Filter(entries);
    };
    m_browser.GetBrowseAndScanManager()->SetViewFilter(std::move(callbacks));
}

CListing::~CListing()
{
    m_port.Close();
    if (m_job)
        m_job->Cancel();
    m_threads.QuitAll(true);
    m_readThreads.QuitAll(true);
}

void CListing::Show()
{
    if (IFileList* list = m_browser.GetFileListController())
        list->SelectWhenListed({});
    m_keepsPlace = false;
    m_looksForNewFiles = true;
    Browse(false);
}

// What is to be selected in it, such as the folder that one came from, still is. Here and below, a place whose first
// pictures haven't come yet has nothing to keep: the list still shows those of the one before.
void CListing::ShowAsBefore()
{
    m_keepsPlace |= !m_browsing;
    Browse(false);
}

ViewDataRequest CListing::GetViewData() const
{
    return MakeViewData(m_order.Get(), *m_browser.GetOptions());
}

void CListing::Refresh()
{
    m_keepsPlace |= !m_browsing;
    Browse(true);
}

void CListing::Cancel()
{
    if (!m_browsing)
        return;
    if (m_job)
        m_job->Cancel();
    StopArranging();
    m_job.reset();       // its answer may be on the way
    if (!m_keepsPlace) { // the list still shows what was asked for before
        if (IFileList* list = m_browser.GetFileListController())
            list->SetEmptyMessage(Str(123070, "Stopped before everything was found."));
        TakeListing(std::make_shared<CGroupTable>());
    }
    SetBrowsing(false);
    ShowListingNotice(m_browser, Str(123070, "Stopped before everything was found."));
    Q_EMIT Changed();
}

void CListing::Browse(bool reload)
{
    if (m_isPaused)
        return;
    StopArranging();
    m_added.RemoveAll();
    m_removed.RemoveAll();
    m_doubtful.RemoveAll();
    m_unread.RemoveAll();
    if (IFileList* list = m_browser.GetFileListController(); list && !m_keepsPlace) {
        list->SetTitle(DescribeFilter(m_shown, *m_browser.GetOptions()));
        // Under the new title nobody is to work on the old pictures. A quick answer replaces them without a flash.
        QTimer::singleShot(s_patienceMs, this, [this, old = std::weak_ptr(m_groups)] {
            if (!m_browsing || m_keepsPlace || m_groups != old.lock() || m_groups->GetGroupCount() == 0)
                return;
            TakeListing(std::make_shared<CGroupTable>());
            Q_EMIT Changed();
        });
    }
    CBrowseParam param = MakeBrowseParam(m_shown, m_order.Get(), *m_browser.GetOptions());
    m_reloads = reload;
    param.reloadFolders = reload;
    const bool counts = !m_shown.IsCombined() || m_shown.Counts(ViewFilterMode::Catalog);
    if (m_shown.catalog.savedSearches.isEmpty() || !counts)
        StartBrowse(param);
    else
        BrowseSavedSearches(std::move(param));
    SetBrowsing(true);
}

FileTypeFilter CListing::GetTypeFilter() const
{
    return MakeTypeFilter(*m_browser.GetOptions(), *m_picturesAndFilms);
}

void CListing::StartBrowse(const CBrowseParam& param)
{
    HideScan(); // of what was shown before
    *m_picturesAndFilms = !param.query.dates.empty()
        && !m_browser.GetOptions()->Get<orv::CCalendarViewOptions>()->calendarUseFileListFilters;
    m_job = m_browser.GetBrowseAndScanManager()->Browse(param, {*this, m_port});
}

// Their files are read first. New pictures are looked for once, however often it is listed meanwhile.
void CListing::BrowseSavedSearches(CBrowseParam param)
{
    if (const auto job = std::exchange(m_job, {}))
        job->Cancel();
    param.kind = CBrowseParam::Kind::Search;
    param.query.allSingleSearches
        = m_browser.GetOptions()->Get<orv::CCategoryTreeOptions>()->categoryTreeSavedSearchesMatchAll;
    m_threads.Start(u"Read saved searches"_s,
        [this, port = m_port, param, names = m_shown.catalog.savedSearches, data = m_browser.GetDataManager(),
            mayScan = m_looksForNewFiles && !selectAnother](auto& quit) mutable {
            const CReadWhileWanted reading(quit.GetStopToken());
            const CCatalogAnswers answers;
            std::vector<CatalogQuery> toScan;
            QString damaged;
            for (const QString& name : names) {
                const auto search = LoadSavedSearch(name, data->GetMetadataHandler());
                if (!search) {
                    damaged = SavedSearchExists(name) ? name : damaged;
                    continue;
                }
                param.query.singleSearches.push_back(MakeCatalogQuery(*search, *data));
                param.query.singleSearches.back().personLinks = param.query.personLinks;
                if (mayScan && !search->catalogOnly)
                    toScan.push_back(param.query.singleSearches.back());
            }
            param.query.findsNothing = param.query.singleSearches.empty();
            const QString fault = !answers.AreComplete()
                ? orv::Str(29726, "MirellDesk couldn't connect to the catalog.") // categories seem to be gone
                : !damaged.isEmpty() ? orv::Str(123072, "The saved search “%1” can't be opened and is").arg(damaged)
                                     : QString();
            port.Post([this, param, toScan, fault, stop = quit.GetStopToken()] {
                if (stop.stop_requested())
                    return;
                m_looksForNewFiles = false;
                if (!fault.isEmpty())
                    ShowListingNotice(m_browser, fault);
                // Else the window has gone meanwhile, or something else was chosen.
                const auto isStillShown = [this, self = QPointer(this)] { return self && !m_looksForNewFiles; };
                for (const CatalogQuery& query : toScan)
                    if (isStillShown())
                        CSearchPreScanDlg::Scan(m_browser, query);
                if (!isStillShown())
                    return;
                if (stop.stop_requested()) // it was listed without them
                    return FilterAgain();
                StartBrowse(param);
                m_job->SetFault(fault); // an empty list says it, too
            });
        });
}

void CListing::SetBrowsing(bool browsing)
{
    if (std::exchange(m_browsing, browsing) == browsing)
        return;
    if (IFileList* list = m_browser.GetFileListController())
        list->ShowBusyIndicator(browsing);
    Q_EMIT BrowsingChanged(browsing);
}

void CListing::OnEntriesListed(const EntriesListedMsg& message)
{
    // The first ones fill the screen; after that it stands still until everything is there.
    if (message.job != m_job || m_job->GetState() == CFolderEnumJob::State::Listed || m_keepsPlace
        || GetTypeFilter().AsksCatalog())
        return;
    const ViewDataRequest view = GetViewData();
    auto groups = std::make_shared<CGroupTable>(view.groupProperty, view.groupLevel, view.groupReverse);
    groups->AddEntries(GetTypeFilter().Filter(message.entries));
    TakeListing(std::move(groups));
    m_keepsPlace = true;
}

void CListing::OnBrowseCompleted(const BrowseCompletedMsg& message)
{
    if (message.job != m_job)
        return;
    const auto groups = m_job->GetGroups();
    if (groups) // they went while it was being arranged
        groups->RemoveEntries(m_removed);
    m_isAsMoved = false;
    m_wholeOrder = m_job->GetWholeOrder();
    m_wholeOrder.RemoveEntries(m_removed);
    if (m_shown.ListsFolders() && GetTypeFilter().AsksCatalog()) {
        m_doubtful = m_job->GetEntries();
        m_doubtful.RemoveEntries(m_removed);
        m_doubtful.MergeNew(m_added);
    }
    const QString fault = m_job->GetFault();
    // A keyword that has gone is a fault, too, but then CheckShownItems knows what is left.
    const bool isLost = !fault.isEmpty() && (!groups || groups->GetEntryCount() == 0)
        && (m_shown.ListsFolders() || !m_browser.GetDataManager()->IsConnected());
    m_isLost = isLost && m_shown.ListsFolders();
    if (const auto select = std::exchange(selectAnother, {}); select && isLost && select(fault))
        return;
    SayWhyEmpty();
    // What the person deletes is told at once, so others have deleted what is only missed now.
    TakeListing(groups ? groups : std::make_shared<CGroupTable>(), m_reloads ? WhoRemoves() : RemovedBy::Person);
    SetBrowsing(false);
    if (!m_added.IsEmpty())
        Arrange();
    m_browser.Notify(orv::Notification::BrowseCompleted);
    Q_EMIT Changed();
    StartScan();
}

void CListing::SayWhyEmpty()
{
    IFileList* const list = m_browser.GetFileListController();
    if (!list || !m_job) // it was stopped, and the list says so
        return;
    const QString fault = m_job->GetFault();
    list->SetEmptyMessage(fault.isEmpty() ? DescribeEmptyList(m_shown, *m_browser.GetOptions()) : fault);
}

void CListing::TakeListing(std::shared_ptr<CGroupTable> groups, RemovedBy by)
{
    m_groups = std::move(groups);
    IFileList* list = m_browser.GetFileListController();
    if (!list)
        return;
    connect(list, &IFileList::SelectionChanged, this, &CListing::OnSelectionChanged, Qt::UniqueConnection);
    using enum IFileList::Keep;
    const bool isChosen = by == RemovedBy::Person && !IsAnotherWindowInUse(m_browser.GetFrameWnd());
    list->ApplyGroupedListing(m_groups, !m_keepsPlace ? Nothing : isChosen ? Selection : OnlySelection);
}

// Sorting and grouping

void CListing::Regroup()
{
    if (m_browsing)
        Refresh(); // what comes is arranged as the options say now
    else
        Arrange();
}

void CListing::FilterAgain()
{
    m_keepsPlace |= !m_browsing;
    Browse(false);
}

void CListing::StopArranging()
{
    m_threads.QuitAll(false);
    m_arranging = false;
}

// After a scan the entries have their values, and mostly stand where they belong: the list is then left alone.
void CListing::Arrange(Because reason)
{
    const bool isAfterScan = reason == Because::OfScan && !m_arranging;
    StopArranging();
    m_arranging = true;
    const IFileList* const list = m_browser.GetFileListController();
    m_threads.Start(QStringLiteral("Arrange listing"),
        [this, port = m_port, view = GetViewData(), before = m_groups, added = m_added, doubtful = m_doubtful,
            selected = list ? list->GetSelection() : CDirRefTable(), reason, isAfterScan, filter = GetTypeFilter(),
            data = m_browser.GetDataManager()](orv::CThreadStore::CQuitThread& quit) {
            const std::stop_token stop = quit.GetStopToken();
            const CDirRefTable listed = before->GetUniqueEntries();
            CDirRefTable entries = listed;
            entries.MergeNew(doubtful);
            if (!isAfterScan)
                entries.MergeNew(added);
            if (!isAfterScan || filter.AsksCatalog())
                entries = filter.Filter(entries);
            if (filter.AsksCatalog())
                KeepSelected(selected, listed, filter, entries);
            if (isAfterScan)
                LoadValuesBesideRecords(entries, {view.sort.field, view.groupProperty}, stop);
            else
                LoadForView(*data, entries, view, stop);
            auto groups = std::make_shared<CGroupTable>(view.groupProperty, view.groupLevel, view.groupReverse);
            groups->AddEntries(entries);
            if (!groups->SortEntries(view.sort, stop))
                return;
            static_cast<void>(groups->GetViewableEntries()); // here, and not on the window's thread
            const auto show = [=, this, asksCatalog = filter.AsksCatalog(),
                                  isSame = isAfterScan && AreArrangedAlike(*before, *groups)] {
                if (stop.stop_requested())
                    return;
                if (const IFileList* const shown = m_browser.GetFileListController();
                    shown && asksCatalog && HasGoneToOneThatLeaves(shown->GetSelection(), selected, *groups))
                    return Arrange(reason);
                m_arranging = false;
                m_added.RemoveAll();
                SayWhyEmpty();
                if (isSame)
                    return;
                m_keepsPlace = true;
                TakeListing(groups);
                Q_EMIT Changed();
            };
            port.Post([this, show] { WhenNoClickWaits(show); });
        });
}

// Who clicks a picture while others are being renamed, say, means the one that he sees there. The click may also have
// gone to the window a moment after the work ended.
void CListing::WhenNoClickWaits(const std::function<void()>& then, bool hasWaited)
{
    const bool waits = CTypingAhead::MayHaveClicks();
    if (!waits && !hasWaited)
        return then();
    constexpr int pauseMs = 50;
    QTimer::singleShot(pauseMs, this, [=, this] { WhenNoClickWaits(then, waits); });
}

CDirRefTable CListing::GetWholeOrder() const
{
    const CDirRefTable listed = m_groups->GetUniqueEntries();
    const std::unordered_set<DirEntryRefCountPtr> seen(listed.begin(), listed.end());
    CDirRefTable whole = m_wholeOrder;
    whole.RemoveIf([&](const auto& entry) { // files that the catalog doesn't know, such as sidecars, need no place
        return !seen.contains(entry)
            && (entry->IsHidden() || (!entry->IsFolder() && entry->GetAssetID(LoadMode::Loaded) <= 0));
    });
    whole.MergeNew(listed);
    return whole;
}

CDirRefTable CListing::MoveEntries(const CDirRefTable& entries, int place)
{
    const std::unordered_set<DirEntryRefCountPtr> moved(entries.begin(), entries.end());
    const CDirRefTable before = m_groups->GetUniqueEntries();
    while (place < before.GetCount() && moved.contains(before[place]))
        ++place;
    const auto move = [&, next = before.GetAt(place)](const CDirRefTable& order) {
        CDirRefTable result;
        result.Reserve(order.GetCount());
        for (const DirEntryRefCountPtr& entry : order) {
            if (entry == next)
                result.AppendTable(entries);
            if (!moved.contains(entry))
                result.Add(entry);
        }
        if (!next)
            result.AppendTable(entries);
        return result;
    };
    m_wholeOrder = move(GetWholeOrder());
    auto groups = std::make_shared<CGroupTable>();
    groups->AddEntries(move(before));
    m_keepsPlace = true;
    TakeListing(std::move(groups));
    m_isAsMoved = true;
    Q_EMIT Changed();
    return m_wholeOrder;
}

void CListing::OnPlacesWritten()
{
    if (m_order.Get().manual != ListingSort::Manual::None && (m_browsing || !m_isAsMoved))
        FilterAgain();
}
