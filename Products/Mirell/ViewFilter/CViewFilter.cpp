#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/FileFacts.h"
#include "Common/Catalog/Browse/ViewLoadRequest.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Catalog/Records/CDBSearchCriteria.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/CCategoryTreeOptions.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Shell/IFileList.h"
#include "Products/Mirell/ViewFilter/FileTypeFilter.h"
#include "Products/Mirell/ViewFilter/FilterCaptions.h"
#include "Products/Mirell/ViewFilter/ListingNotice.h"

#include <QTimer>

using orv::CFileListOptions;
using orv::Str;
using orv::TextId;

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

// Whether a person's pictures are those with the name, those where it is only suggested, or both.
uint32_t GetPersonLinks(orv::COptions& options)
{
    switch (options.Get<orv::CFaceDetectionSearchOptions>()->faceSearchByNameType) {
    case 0:
        return SearchFlag::ConfirmedLinks;
    case 1:
        return SearchFlag::SuggestedLinks;
    default:
        return SearchFlag::ConfirmedLinks | SearchFlag::SuggestedLinks;
    }
}

} // namespace

CViewFilter::CViewFilter(IBrowser& browser)
    : m_browser(browser)
    , m_picturesAndFilms(std::make_shared<std::atomic<bool>>(false))
{
    OnMsg<EntriesListedMsg>([this](auto& message) { OnEntriesListed(message); });
    OnMsg<BrowseCompletedMsg>([this](auto& message) { OnBrowseCompleted(message); });
    TakeNews();
    browser.Attach(this);

    // On the browse thread: what the person doesn't want to see isn't grouped and sorted either.
    ViewFilterCallbacks callbacks;
    callbacks.RegroupListing = [options = browser.GetOptions(), picturesAndFilms = m_picturesAndFilms](
                                   CGroupTable& groups, const CDirRefTable& entries) {
        groups.AddEntries(MakeTypeFilter(*options, *picturesAndFilms).Filter(entries));
    };
    m_browser.GetBrowseAndScanManager()->SetViewFilter(std::move(callbacks));
}

CViewFilter::~CViewFilter()
{
    m_port.Close();
    m_browser.Detach(this);
    if (m_job)
        m_job->Cancel();
    m_threads.QuitAll(true);
    m_orderThreads.QuitAll(true);
    m_sortThreads.QuitAll(true);
    m_checkThreads.QuitAll(true);
    m_readThreads.QuitAll(true);
    if (m_ready)
        SaveState();
}

// What is shown

void CViewFilter::OpenStartFolder(const DirEntryRefCountPtr& folder)
{
    m_ready = true;
    CHistoryItem state;
    if (folder) {
        state.folders.Add(folder);
    } else if (auto last
        = m_browser.GetOptions()->Get<orv::CBrowserOptions>()->startInLastDir ? LoadState() : std::nullopt) {
        state = std::move(*last);
    } else {
        state = GetLastFolders();
    }
    m_opening = true;
    Apply(std::move(state), Remember::No);
}

// Without any, the person's start folder; at first that is the one with the pictures.
CHistoryItem CViewFilter::GetLastFolders() const
{
    for (auto item = m_back.rbegin(); item != m_back.rend(); ++item)
        if (item->mode == ViewFilterMode::Folders)
            return *item;
    const QString chosen = m_browser.GetOptions()->Get<orv::CBrowserOptions>()->defaultFolder->Path();
    CHistoryItem state;
    state.folders.Add(m_browser.GetDataManager()->GetEntryForPath(
        chosen.isEmpty() ? orv::GetKnownFolder(orv::KnownFolder::Pictures) : chosen));
    return state;
}

// The first folder can't be read: the start folder comes next, then the pictures, then home. False when that was this
// one.
bool CViewFilter::OpenFallbackFolder()
{
    const auto known = [this](orv::KnownFolder folder) {
        return m_browser.GetDataManager()->GetEntryForPath(orv::GetKnownFolder(folder));
    };
    const DirEntryRefCountPtr lost = m_state.folders.GetAt(0);
    const DirEntryRefCountPtr pictures = known(orv::KnownFolder::Pictures), home = known(orv::KnownFolder::Home);
    if (lost == home)
        return false;
    CHistoryItem state = GetLastFolders();
    if (lost == pictures)
        state.folders = CDirRefTable({home});
    else if (state.folders.GetAt(0) == lost)
        state.folders = CDirRefTable({pictures});
    if (lost && lost != pictures // many accounts never had that one
        && m_browser.GetOptions()->Get<orv::CBrowserOptions>()->showNoStartFolderWarning)
        ShowListingNotice(m_browser, Str(18161, "The folder “%1” can't be opened.").arg(lost->GetDisplayPath()));
    m_opening = true;
    Apply(std::move(state), Remember::No);
    return true;
}

void CViewFilter::SetFolders(const CDirRefTable& folders, bool withSubfolders)
{
    CHistoryItem state;
    state.folders = folders;
    state.withSubfolders = withSubfolders;
    Apply(std::move(state));
    if (IFileList* list = m_browser.GetFileListController())
        list->CheckExcludedDrives(folders);
}

void CViewFilter::SetCatalogSelection(const CatalogSelection& selection)
{
    CHistoryItem state;
    state.mode = ViewFilterMode::Catalog;
    state.catalog = selection;
    Apply(std::move(state));
}

void CViewFilter::SetCollections(const std::vector<CatalogItem>& collections)
{
    CHistoryItem state;
    state.mode = ViewFilterMode::Collections;
    state.collections = collections;
    Apply(std::move(state));
}

void CViewFilter::SetCalendarRanges(const std::vector<CalendarDateRange>& ranges)
{
    CHistoryItem state;
    state.mode = ViewFilterMode::Calendar;
    state.calendarRanges = ranges;
    Apply(std::move(state));
}

// The next text takes the place of the last one, and looks where that one looked.
CHistoryItem CViewFilter::GetTextSearchScope() const
{
    if (m_state.search.text.isEmpty())
        return m_state;
    const auto found
        = std::find_if(m_back.rbegin(), m_back.rend(), [](const auto& item) { return item.search.text.isEmpty(); });
    return found != m_back.rend() ? *found : GetLastFolders();
}

void CViewFilter::SearchText(const QString& text)
{
    const auto options = m_browser.GetOptions()->Get<orv::CBrowserOptions>();
    CHistoryItem state = options->simpleSearchDBOnly ? CHistoryItem() : GetTextSearchScope();
    state.search.text = text;
    state.search.textScopes = static_cast<uint32_t>(options->simpleSearchScopes.Get());
    if (state.mode == ViewFilterMode::Folders) {
        state.search.folders = state.folders;
        state.search.onDiskToo = state.search.textScopes & TextInFileNames;
    }
    state.mode = ViewFilterMode::Search;
    Apply(std::move(state));
}

void CViewFilter::Search(const CatalogQuery& query, const QString& text)
{
    CHistoryItem state;
    state.mode = ViewFilterMode::Search;
    state.folders = query.folders;
    state.search = query;
    state.searchText = text;
    Apply(std::move(state));
}

void CViewFilter::Apply(CHistoryItem state, Remember remember)
{
    if (!m_ready)
        return;
    if (remember == Remember::Yes) {
        m_back.push_back(std::move(m_state));
        m_forward.clear();
        m_opening = false;
    }
    m_state = std::move(state);
    m_keepsPlace = false;
    m_browser.SetCurrentFolder(
        m_state.mode == ViewFilterMode::Folders ? m_state.folders.GetAt(0) : DirEntryRefCountPtr());
    RecallSort();
    CheckShownItems(IfAllGone::Tell);
    Browse(false);
    Q_EMIT StateChanged();
}

void CViewFilter::TellNewName()
{
    if (IFileList* list = m_browser.GetFileListController())
        list->SetTitle(GetDescription());
    Q_EMIT StateChanged();
}

// History

void CViewFilter::InvokeHistory(const CHistoryItem& item)
{
    Apply(item);
}

void CViewFilter::GoBack()
{
    if (m_back.empty())
        return;
    CHistoryItem item = std::move(m_back.back());
    m_back.pop_back();
    m_forward.push_back(m_state);
    Apply(std::move(item), Remember::No);
}

void CViewFilter::GoForward()
{
    if (m_forward.empty())
        return;
    CHistoryItem item = std::move(m_forward.back());
    m_forward.pop_back();
    m_back.push_back(m_state);
    Apply(std::move(item), Remember::No);
}

void CViewFilter::ShowLastFolders()
{
    Apply(GetLastFolders());
}

DirEntryRefCountPtr CViewFilter::GetSingleFolder() const
{
    const bool isSingle = m_state.mode == ViewFilterMode::Folders && m_state.folders.GetCount() == 1;
    return isSingle ? m_state.folders[0] : DirEntryRefCountPtr();
}

bool CViewFilter::CanGoUp() const
{
    const DirEntryRefCountPtr folder = GetSingleFolder();
    return folder && GetShownParent(*folder);
}

void CViewFilter::GoUp()
{
    if (!CanGoUp())
        return;
    const DirEntryRefCountPtr folder = m_state.folders[0];
    CDirRefTable parent;
    parent.Add(GetShownParent(*folder));
    SetFolders(parent);
    if (IFileList* list = m_browser.GetFileListController())
        list->SelectWhenListed(CDirRefTable({folder}));
}

// Browsing

void CViewFilter::Refresh()
{
    m_keepsPlace = true;
    Browse(true);
}

void CViewFilter::CancelBrowse()
{
    if (m_job)
        m_job->Cancel();
    if (!m_browsing)
        return;
    StopArranging();
    m_job.reset();       // its answer may be on the way
    if (!m_keepsPlace) { // the list still shows what was asked for before
        if (IFileList* list = m_browser.GetFileListController())
            list->SetEmptyMessage(Str(123070, "Stopped before everything was found."));
        TakeListing(std::make_shared<CGroupTable>());
    }
    SetBrowsing(false);
    ShowListingNotice(m_browser, Str(123070, "Stopped before everything was found."));
    Q_EMIT ListingChanged();
}

void CViewFilter::Browse(bool reload)
{
    if (m_isPaused)
        return;
    StopArranging();
    m_added.RemoveAll();
    if (IFileList* list = m_browser.GetFileListController(); list && !m_keepsPlace) {
        list->SetTitle(GetDescription());
        list->SelectWhenListed({});
        // Under the new title nobody is to work on the old pictures. A quick answer replaces them without a flash.
        QTimer::singleShot(s_patienceMs, this, [this, old = std::weak_ptr(m_groups)] {
            if (!m_browsing || m_keepsPlace || m_groups != old.lock() || m_groups->GetGroupCount() == 0)
                return;
            TakeListing(std::make_shared<CGroupTable>());
            Q_EMIT ListingChanged();
        });
    }
    if (m_state.catalog.savedSearches.isEmpty())
        StartBrowse(MakeBrowseParam(reload));
    else
        BrowseSavedSearches(MakeBrowseParam(reload));
    SetBrowsing(true);
}

FileTypeFilter CViewFilter::GetTypeFilter() const
{
    return MakeTypeFilter(*m_browser.GetOptions(), *m_picturesAndFilms);
}

void CViewFilter::StartBrowse(const CBrowseParam& param)
{
    *m_picturesAndFilms = !param.query.dates.empty()
        && !m_browser.GetOptions()->Get<orv::CCalendarViewOptions>()->calendarUseFileListFilters;
    m_job = m_browser.GetBrowseAndScanManager()->Browse(param, {*this, m_port});
}

CBrowseParam CViewFilter::MakeBrowseParam(bool reload) const
{
    CBrowseParam param;
    param.reloadFolders = reload;
    param.withSubfolders = m_state.withSubfolders;
    param.hiddenToo = m_browser.GetOptions()->Get<CFileListOptions>()->showHiddenFiles;
    param.viewData = MakeViewData();
    if (m_state.mode == ViewFilterMode::Folders) {
        param.entries = m_state.folders;
        return param;
    }
    param.kind = CBrowseParam::Kind::Query;
    if (m_state.mode == ViewFilterMode::Search) {
        param.kind = CBrowseParam::Kind::Search;
        param.query = m_state.search;
        param.query.personLinks = GetPersonLinks(*m_browser.GetOptions());
        if (m_state.catalog.IsEmpty() && m_state.collections.empty() && m_state.calendarRanges.empty())
            return param;
    }

    const auto ids = [](const std::vector<CatalogItem>& items) {
        std::vector<int64_t> result;
        for (const CatalogItem& item : items)
            result.push_back(item.id);
        return result;
    };
    const auto match = m_browser.GetOptions()->Get<orv::CCategoryTreeOptions>().Lock();
    param.query.categories = ids(m_state.catalog.categories);
    param.query.withSubcategories = match->categoryTreeIncludeSubCategories;
    param.query.allCategories = match->categoryTreeMatchAll;
    param.query.collections = ids(m_state.collections);
    param.query.allCollections = match->categoryTreeMatchAll;
    param.query.keywords = ids(m_state.catalog.keywords);
    param.query.allKeywords = match->keywordTreeMatchAll;
    param.query.persons = ids(m_state.catalog.people);
    param.query.allPersons = match->peopleMatchAll;
    param.query.personLinks = GetPersonLinks(*m_browser.GetOptions());
    param.query.ratings = m_state.catalog.ratings;
    param.query.labels = m_state.catalog.labels;
    param.query.special = m_state.catalog.special;
    param.query.dates = m_state.calendarRanges;
    param.query.dateField = m_browser.GetOptions()->Get<orv::CCalendarViewOptions>()->calendarTagName;
    return param;
}

ViewDataRequest CViewFilter::MakeViewData() const
{
    ViewDataRequest request;
    request.sort = GetSort();
    request.showOverlays = true;
    const auto options = m_browser.GetOptions()->Get<CFileListOptions>().Lock();
    // A strip and a list of names have no room for headings. The grouping comes back with the next other style.
    const bool hasGroups = !options->filmStripMode && options->flStyle != static_cast<int>(FileListStyle::List);
    request.groupProperty = hasGroups ? options->groupingFieldTag.Get() : -1;
    request.groupLevel
        = options->groupByID > 0 ? static_cast<DateGrouping>(static_cast<int>(options->groupByID)) : DateGrouping::None;
    request.groupReverse = options->groupReverse;
    for (const orv::ColumnInfo& column : options->GetColumns())
        request.properties.insert(column.tag);
    for (const auto view : {orv::ItemView::Tiles, orv::ItemView::Thumbs, orv::ItemView::InfoTips})
        for (const orv::CTilesInfo& item : options->GetItems(view))
            request.properties.insert(item.tag);
    return request;
}

void CViewFilter::SetBrowsing(bool browsing)
{
    if (std::exchange(m_browsing, browsing) == browsing)
        return;
    if (IFileList* list = m_browser.GetFileListController())
        list->ShowBusyIndicator(browsing);
    Q_EMIT BrowsingChanged(browsing);
}

void CViewFilter::OnEntriesListed(const EntriesListedMsg& message)
{
    // The first ones fill the screen; after that it stands still until everything is there.
    if (message.job != m_job || m_job->GetState() == CFolderEnumJob::State::Listed || m_keepsPlace
        || GetTypeFilter().AsksCatalog())
        return;
    const ViewDataRequest view = MakeViewData();
    auto groups = std::make_shared<CGroupTable>(view.groupProperty, view.groupLevel, view.groupReverse);
    groups->AddEntries(GetTypeFilter().Filter(message.entries));
    TakeListing(std::move(groups));
    m_keepsPlace = true;
}

void CViewFilter::OnBrowseCompleted(const BrowseCompletedMsg& message)
{
    if (message.job != m_job)
        return;
    const auto groups = m_job->GetGroups();
    const QString fault = m_job->GetFault();
    // A keyword that has gone is a fault, too, but then CheckShownItems knows what is left.
    const bool isLost = !fault.isEmpty() && (!groups || groups->GetEntryCount() == 0)
        && (m_state.mode == ViewFilterMode::Folders || !m_browser.GetDataManager()->IsConnected());
    if (std::exchange(m_opening, false) && isLost && OpenFallbackFolder())
        return;
    if (IFileList* list = m_browser.GetFileListController())
        list->SetEmptyMessage(fault.isEmpty() ? GetEmptyText() : fault);
    TakeListing(groups ? groups : std::make_shared<CGroupTable>());
    SetBrowsing(false);
    if (!m_added.IsEmpty())
        Arrange();
    m_browser.Notify(orv::Notification::BrowseCompleted);
    Q_EMIT ListingChanged();
    StartScan();
}

void CViewFilter::TakeListing(std::shared_ptr<CGroupTable> groups)
{
    m_groups = std::move(groups);
    IFileList* list = m_browser.GetFileListController();
    if (!list)
        return;
    list->ApplyGroupedListing(m_groups, m_keepsPlace ? IFileList::Keep::Selection : IFileList::Keep::Nothing);
}

// Sorting and grouping

void CViewFilter::RegroupListing()
{
    if (m_browsing)
        Refresh(); // what comes is arranged as the options say now
    else
        Arrange();
}

void CViewFilter::FilterAgain()
{
    m_keepsPlace = true;
    Browse(false);
}

void CViewFilter::StopArranging()
{
    m_threads.QuitAll(false);
    m_arranging = false;
}

// After a scan the entries have their values, and mostly stand where they belong: the list is then left alone.
void CViewFilter::Arrange(Because reason)
{
    const bool isAfterScan = reason == Because::OfScan && !m_arranging;
    StopArranging();
    m_arranging = true;
    m_threads.Start(QStringLiteral("Arrange listing"),
        [this, port = m_port, view = MakeViewData(), before = m_groups, added = m_added, isAfterScan,
            filter = GetTypeFilter(), data = m_browser.GetDataManager()](orv::CThreadStore::CQuitThread& quit) {
            const std::stop_token stop = quit.GetStopToken();
            CDirRefTable entries = before->GetUniqueEntries();
            if (!isAfterScan) {
                entries.MergeNew(added);
                entries = filter.Filter(entries);
                LoadForView(*data, entries, view, stop);
            } else {
                LoadValuesBesideRecords(entries, {view.sort.field, view.groupProperty}, stop);
            }
            auto groups = std::make_shared<CGroupTable>(view.groupProperty, view.groupLevel, view.groupReverse);
            groups->AddEntries(entries);
            if (!groups->SortEntries(view.sort, stop))
                return;
            static_cast<void>(groups->GetViewableEntries()); // here, and not on the window's thread
            port.Post([this, groups, stop, isSame = isAfterScan && AreArrangedAlike(*before, *groups)] {
                if (stop.stop_requested())
                    return;
                m_arranging = false;
                m_added.RemoveAll();
                if (isSame)
                    return;
                m_keepsPlace = true;
                TakeListing(groups);
                Q_EMIT ListingChanged();
            });
        });
}

// Texts

QString CViewFilter::GetDescription() const
{
    return DescribeFilter(m_state, *m_browser.GetOptions());
}

QString CViewFilter::GetEmptyText() const
{
    const int viewBy = m_browser.GetOptions()->Get<CFileListOptions>()->viewByRating;
    if (const QString shown = DescribeViewBy(static_cast<ViewBy>(viewBy)); !shown.isEmpty())
        return Str(208, "There are no files to show for “%1”").arg(shown);
    switch (m_state.mode) {
    case ViewFilterMode::Folders:
        return Str(1329, "This folder has no files to show.");
    case ViewFilterMode::Catalog:
        return Str(m_state.catalog.savedSearches.isEmpty() ? TextId(1330, "No files match the selected categories")
                                                           : TextId(1336, "No files were found."));
    case ViewFilterMode::Calendar:
        return Str(1331, "There are no files with these dates.");
    case ViewFilterMode::Search:
        return Str(1336, "No files were found.");
    case ViewFilterMode::Collections:
        return Str(1319, "There are no files to show.");
    }
    return {};
}
