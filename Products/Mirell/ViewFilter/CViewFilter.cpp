#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/COptions.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Shell/IFileList.h"
#include "Products/Mirell/ViewFilter/FilterCaptions.h"
#include "Products/Mirell/ViewFilter/ListingNotice.h"

using enum ViewFilterMode;

namespace {

bool IsAtOrBelow(DirEntryRefCountPtr folder, const DirEntryRefCountPtr& top)
{
    while (folder && folder != top)
        folder = folder->GetParent();
    return folder != nullptr;
}

} // namespace

CViewFilter::CViewFilter(IBrowser& browser)
    : m_browser(browser)
{
    browser.Attach(this);
    connect(&m_listing, &CListing::Changed, this, &CViewFilter::ListingChanged);
    connect(&m_listing, &CListing::BrowsingChanged, this, &CViewFilter::BrowsingChanged);
    connect(&m_listing, &CListing::EntriesGone, this, &CViewFilter::ForgetFolders);
    connect(&m_order, &CListingOrder::Recalled, &m_listing, &CListing::ShowAsBefore);
    connect(&m_order, &CListingOrder::PlacesWritten, &m_listing, &CListing::OnPlacesWritten);
}

CViewFilter::~CViewFilter()
{
    m_port.Close();
    m_browser.Detach(this);
    m_checkThreads.QuitAll(true);
    KeepState();
}

void CViewFilter::KeepState() const
{
    if (m_ready && m_isKept)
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
    OpenFirst(std::move(state));
}

void CViewFilter::OpenOnly(const DirEntryRefCountPtr& folder)
{
    m_ready = true;
    m_isKept = false;
    m_history.Keep([](const CHistoryItem&) { return false; });
    CHistoryItem state;
    state.folders.Add(folder);
    Apply(std::move(state), Remember::No);
}

void CViewFilter::OpenFirst(CHistoryItem state)
{
    m_listing.selectAnother = [this](const QString& fault) { return OpenFallbackFolder(fault); };
    Apply(std::move(state), Remember::No);
}

// Without any, the person's start folder; at first that is the one with the pictures.
CHistoryItem CViewFilter::GetLastFolders() const
{
    if (const auto* last = m_history.FindLast([](const CHistoryItem& item) { return item.mode == Folders; }))
        return *last;
    const QString chosen = m_browser.GetOptions()->Get<orv::CBrowserOptions>()->defaultFolder->Path();
    CHistoryItem state;
    state.folders.Add(m_browser.GetDataManager()->GetEntryForPath(
        chosen.isEmpty() ? orv::GetKnownFolder(orv::KnownFolder::Pictures) : chosen));
    return state;
}

// The first folder can't be read: the start folder comes next, then the pictures, then home. False when that was this
// one.
bool CViewFilter::OpenFallbackFolder(const QString& fault)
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
        ShowListingNotice(m_browser, fault);
    OpenFirst(std::move(state));
    return true;
}

CHistoryItem CViewFilter::MakeNext(ViewFilterMode mode) const
{
    CHistoryItem state;
    if (m_state.IsCombined())
        state = m_state;
    else
        state.mode = mode;
    return state;
}

void CViewFilter::SetFolders(const CDirRefTable& folders, bool withSubfolders)
{
    CHistoryItem state = MakeNext(Folders);
    state.folders = folders;
    state.withSubfolders = withSubfolders;
    Apply(std::move(state));
    if (IFileList* list = m_browser.GetFileListController())
        list->CheckExcludedDrives(folders);
}

void CViewFilter::SetCatalogSelection(const CatalogSelection& selection)
{
    CHistoryItem state = MakeNext(Catalog);
    state.catalog = selection;
    Apply(std::move(state));
}

void CViewFilter::SetCollections(const std::vector<CatalogItem>& collections)
{
    CHistoryItem state = MakeNext(Collections);
    state.collections = collections;
    Apply(std::move(state));
}

void CViewFilter::SetCalendarRanges(const std::vector<CalendarDateRange>& ranges)
{
    CHistoryItem state = MakeNext(Calendar);
    state.calendarRanges = ranges;
    Apply(std::move(state));
}

// Selective browsing

void CViewFilter::SetCombined(bool combined)
{
    if (m_state.IsCombined() == combined)
        return;
    CHistoryItem state = m_state;
    if (combined) {
        const auto isSelection = [](const CHistoryItem& item) { return item.mode != ViewFilterMode::Search; };
        if (!isSelection(state)) { // it has conditions that no selection can say
            const CHistoryItem* before = m_history.FindLast(isSelection);
            state = before ? *before : GetLastFolders();
        }
        state.mode = Combined;
        state.parts = CHistoryItem::AllParts;
        return Apply(std::move(state));
    }
    for (const ViewFilterMode part : {Folders, Catalog, Collections, Calendar}) {
        CHistoryItem alone = m_state;
        alone.Forget(CHistoryItem::AllParts & ~static_cast<int>(part));
        alone.search = {};
        alone.mode = part;
        if (m_state.Counts(part) && (alone.IsNarrowed() || !alone.folders.IsEmpty()))
            return Apply(std::move(alone));
    }
    Apply(GetLastFolders());
}

void CViewFilter::SetCounting(int parts, bool counts)
{
    CHistoryItem state = m_state;
    state.parts = counts ? state.parts | parts : state.parts & ~parts;
    if (m_state.IsCombined() && state.parts != m_state.parts)
        Apply(std::move(state));
}

// Searching

// The next text takes the place of the last one, and looks where that one looked.
CHistoryItem CViewFilter::GetTextSearchScope() const
{
    if (m_state.search.text.isEmpty() || m_state.IsCombined())
        return m_state;
    const auto* found = m_history.FindLast([](const CHistoryItem& item) { return item.search.text.isEmpty(); });
    return found ? *found : GetLastFolders();
}

void CViewFilter::SearchText(const QString& text)
{
    const auto options = m_browser.GetOptions()->Get<orv::CBrowserOptions>();
    CHistoryItem state = options->simpleSearchDBOnly ? CHistoryItem() : GetTextSearchScope();
    state.search.text = text;
    state.search.textScopes = static_cast<uint32_t>(options->simpleSearchScopes.Get());
    if (state.Counts(Folders)) {
        state.search.folders = state.folders;
        state.search.onDiskToo = state.search.textScopes & TextInFileNames;
    }
    if (!state.IsCombined())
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
        m_history.Remember(std::move(m_state));
        m_listing.selectAnother = {};
    }
    m_state = std::move(state);
    m_browser.SetCurrentFolder(m_state.Counts(Folders) ? m_state.folders.GetAt(0) : DirEntryRefCountPtr());
    m_order.Recall(m_state);
    CheckShownItems(IfAllGone::Tell);
    m_listing.Show();
    Q_EMIT StateChanged();
}

void CViewFilter::TellNewName()
{
    if (IFileList* list = m_browser.GetFileListController())
        list->SetTitle(GetDescription());
    Q_EMIT StateChanged();
}

QString CViewFilter::GetDescription() const
{
    return DescribeFilter(m_state, *m_browser.GetOptions());
}

// History

void CViewFilter::InvokeHistory(const CHistoryItem& item)
{
    Apply(item);
}

void CViewFilter::GoBack()
{
    if (CanGoBack())
        Apply(m_history.GoBack(m_state), Remember::No);
}

void CViewFilter::GoForward()
{
    if (CanGoForward())
        Apply(m_history.GoForward(m_state), Remember::No);
}

void CViewFilter::ShowLastFolders()
{
    CHistoryItem state = GetLastFolders();
    if (m_state.IsCombined()) {
        state.mode = Combined;
        if (!m_state.folders.IsEmpty())
            state.folders = m_state.folders;
    }
    Apply(std::move(state));
}

DirEntryRefCountPtr CViewFilter::GetSingleFolder() const
{
    const bool isSingle = m_state.ListsFolders() && m_state.folders.GetCount() == 1;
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

// They leave the history. When they were all that is shown, the folder above takes their place.
void CViewFilter::ForgetFolders(const CDirRefTable& deleted)
{
    const CDirRefTable folders = deleted.Filter([](const IDirEntry& entry) { return entry.IsFolder(); });
    if (folders.IsEmpty())
        return;
    DirEntryRefCountPtr above;
    const auto losesAll = [&](CHistoryItem& state) {
        CDirRefTable left;
        for (const DirEntryRefCountPtr& folder : state.folders) {
            const auto gone
                = std::ranges::find_if(folders, [&](const auto& each) { return IsAtOrBelow(folder, each); });
            if (gone == folders.end())
                left.Add(folder);
            else
                above = GetShownParent(**gone);
        }
        return !std::exchange(state.folders, left).IsEmpty() && left.IsEmpty();
    };
    m_history.Keep([&](CHistoryItem& item) { return !losesAll(item) || item.IsCombined(); });

    CHistoryItem state = m_state;
    if (state.mode != Folders && !state.IsCombined())
        return;
    if (losesAll(state) && state.mode == Folders)
        state.folders.Add(above ? above : m_browser.GetDataManager()->GetSpecialEntry(EntryKind::Pictures));
    if (!std::ranges::equal(state.folders, m_state.folders))
        Apply(std::move(state), Remember::No);
}

// The private folder is about to be closed: nothing of it stays in this window, and Back leads to none of it.
void CViewFilter::RemovePrivateFolders()
{
    const auto isPrivate = [](const CHistoryItem& item) {
        return std::ranges::any_of(
            item.folders, [](const auto& folder) { return CPrivateFolderRoot::IsPrivate(*folder); });
    };
    m_history.Keep([&](const CHistoryItem& item) { return !isPrivate(item); });
    if (isPrivate(m_state))
        Apply(GetLastFolders(), Remember::No);
}

void CViewFilter::ForgetSearches(const std::function<bool(const QString& path)>& isHidden)
{
    const auto names = [&](const CHistoryItem& item) { // in its title and in the search pane
        return std::ranges::any_of(
            item.search.folders, [&](const auto& folder) { return isHidden(folder->GetPath()); });
    };
    m_history.Keep([&](const CHistoryItem& item) { return !names(item); });
    if (names(m_state))
        Apply(GetLastFolders(), Remember::No);
}

// The shown folder, or one above it, has another path.
void CViewFilter::OnDirEntryRenamed(const DirEntryRefCountPtr& entry)
{
    const auto standsIn = [&](const DirEntryRefCountPtr& folder) { return IsAtOrBelow(folder, entry); };
    if (!entry->IsFolder() || std::none_of(m_state.folders.begin(), m_state.folders.end(), standsIn))
        return;
    TellNewName();
    Refresh(); // it may have been looked for under its old name
}

// Order

void CViewFilter::SortBy(int field, bool descending)
{
    m_order.Set(field, descending);
    if (field == CustomOrder)
        FilterAgain(); // the places that the entries know may be those of another category
    else
        RegroupListing();
}

void CViewFilter::GroupBy(int field, DateGrouping level, bool descending)
{
    {
        const auto options = m_browser.GetOptions()->Get<orv::CFileListOptions>().Lock();
        options->groupingFieldTag = field;
        options->groupByID = level == DateGrouping::None ? 0 : static_cast<int>(level);
        options->groupReverse = descending;
    }
    RegroupListing();
}

void CViewFilter::MoveEntries(const CDirRefTable& entries, int place)
{
    if (!m_listing.IsBrowsing()) // these may be entries of before, or not all
        m_order.KeepPlaces(m_listing.MoveEntries(entries, place));
}

void CViewFilter::ResetCustomOrder()
{
    m_order.ForgetPlaces(m_listing.GetWholeOrder());
    RegroupListing();
}
