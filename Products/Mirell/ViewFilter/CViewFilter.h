// CViewFilter: what a Manage window shows.
//
// Trees, calendar and search hand their selections to the window, the window hands them on to its filter:
//
//     m_filter = std::make_unique<CViewFilter>(*this);     // the window, once it has its browse manager
//     m_filter->OpenStartFolder();                         // after the file list was created
//     m_filter->SetFolders(folders);
//
// It has what is selected (CHistoryItem), what was selected before (CFilterHistory), the files that follow from it
// (CListing) and their order (CListingOrder). User-interface thread only.
#pragma once

#include "Common/Utils/Observable.h"
#include "Products/Mirell/CatalogItems/CatalogTreeItem.h"
#include "Products/Mirell/ViewFilter/CFilterHistory.h"
#include "Products/Mirell/ViewFilter/CListing.h"
#include "Products/Mirell/ViewFilter/CListingOrder.h"

struct CategoriesMergedUT;
struct SavedSearchUT;

class CViewFilter
    : public QObject
    , private orv::Observer {
    Q_OBJECT

public:
    explicit CViewFilter(IBrowser& browser);
    ~CViewFilter() override; // keeps the selection for the next start
    void KeepState() const;  // likewise: the program may be killed

    // Shows this folder or, without one, what the last run showed or the person's start folder. Until then the
    // setters do nothing.
    void OpenStartFolder(const DirEntryRefCountPtr& folder = {});
    void ForgetAtEnd() { m_isKept = false; } // the next start begins with what another window shows

    // For a window that shows nothing but what is in this folder: no other one takes its place when it can't be read.
    void OpenOnly(const DirEntryRefCountPtr& folder);

    // Each replaces what was shown, remembers it for Back, and browses. In the combined mode the others stay.
    void SetFolders(const CDirRefTable& folders, bool withSubfolders = false);
    void SetCatalogSelection(const CatalogSelection& selection);
    void SetCollections(const std::vector<CatalogItem>& collections);
    void SetCalendarRanges(const std::vector<CalendarDateRange>& ranges);
    void SearchText(const QString& text);                        // in the catalog or in what is shown, as set
    void Search(const CatalogQuery& query, const QString& text); // `text` says what is searched for
    // Comes back with the search that is shown now.
    void SetSearchPane(std::shared_ptr<const CSearchPaneState> pane) { m_state.searchPane = std::move(pane); }

    // Selective browsing begins with what is shown, and leaves the first of its selections.
    void SetCombined(bool combined);
    void SetCounting(int parts, bool counts); // as CHistoryItem::parts

    // Back, forward and up.
    [[nodiscard]] bool CanGoBack() const { return m_history.CanGoBack(); }
    [[nodiscard]] bool CanGoForward() const { return m_history.CanGoForward(); }
    [[nodiscard]] bool CanGoUp() const;
    void GoBack();
    void GoForward();
    void GoUp();
    [[nodiscard]] CHistoryItem GetLastFolders() const; // before what is shown now
    void ShowLastFolders();                            // away from what the catalog found
    void InvokeHistory(const CHistoryItem& item);
    [[nodiscard]] const CHistoryItem& GetState() const { return m_state; }

    [[nodiscard]] DirEntryRefCountPtr GetSingleFolder() const; // empty unless one folder is shown

    // The files. See CListing.
    void Refresh() { m_listing.Refresh(); }
    void FilterAgain() { m_listing.FilterAgain(); }
    void RegroupListing() { m_listing.Regroup(); }
    void CancelBrowse() { m_listing.Cancel(); }
    void SetPaused(bool paused) { m_listing.SetPaused(paused); }
    void StartScan() { m_listing.StartScan(); }
    [[nodiscard]] bool IsBrowsing() const { return m_listing.IsBrowsing(); }
    [[nodiscard]] const std::shared_ptr<CGroupTable>& GetGroupTable() const { return m_listing.GetGroups(); }

    // Their order. See CListingOrder.
    static constexpr int CustomOrder = CListingOrder::CustomOrder;
    [[nodiscard]] ListingSort GetSort() const { return m_order.Get(); }
    void SortBy(int field, bool descending);
    void GroupBy(int field, DateGrouping level = DateGrouping::None, bool descending = false); // -1: no groups
    [[nodiscard]] bool CanUseCustomOrder() const { return m_order.CanBeCustom(); }
    [[nodiscard]] bool HasCustomOrder() const { return GetSort().manual != ListingSort::Manual::None; }
    [[nodiscard]] bool HasStoredOrder() const { return m_order.HasCustom(); } // shown or not
    void MoveEntries(const CDirRefTable& entries, int place);                 // before the entry that stands there now
    void ResetCustomOrder();

    [[nodiscard]] QString GetDescription() const; // "Summer in the mountains", "3 keywords: ..."

    // News of the window. Added files appear when they belong to what is shown.
    void OnDirEntriesAdded(const CDirRefTable& entries) { m_listing.AddEntries(entries); }
    void OnDirEntriesDeleted(const CDirRefTable& entries) { m_listing.RemoveEntries(entries); }
    void OnDirEntryRenamed(const DirEntryRefCountPtr& entry);
    void RemovePrivateFolders();
    void ForgetSearches(const std::function<bool(const QString& path)>& isHidden); // in folders that are private now

Q_SIGNALS:
    void StateChanged();   // other folders, another selection: address box, trees and window title follow
    void ListingChanged(); // complete, and given to the file list
    void BrowsingChanged(bool browsing);

private:
    enum class Remember { Yes, No };
    void Apply(CHistoryItem state, Remember remember = Remember::Yes);
    // What comes next when one selection changes: the others stay or go.
    [[nodiscard]] CHistoryItem MakeNext(ViewFilterMode mode) const;
    void TellNewName();
    [[nodiscard]] CHistoryItem GetTextSearchScope() const;
    void OpenFirst(CHistoryItem state);
    bool OpenFallbackFolder(const QString& fault);
    void ForgetFolders(const CDirRefTable& deleted);

    void Update(orv::Observable* subject, const orv::UpdateType* notification) override;
    void OnSavedSearchNews(const SavedSearchUT& news);
    void OnMerged(const CategoriesMergedUT& news);
    enum class IfAllGone { Tell, Silent };
    void CheckShownItems(IfAllGone ifAllGone = IfAllGone::Silent);

    [[nodiscard]] std::optional<CHistoryItem> LoadState() const;
    void SaveState() const;

    IBrowser& m_browser;
    orv::UiPort m_port{this};
    orv::CThreadStore m_checkThreads; // look whether what is shown is still there

    // What became part of what, in whichever window.
    static inline std::map<CatalogKind, std::map<int64_t, int64_t>> s_mergers;
    CHistoryItem m_state;
    CFilterHistory m_history;
    CListingOrder m_order{m_browser};
    CListing m_listing{m_browser, m_state, m_order};
    bool m_ready = false; // OpenStartFolder has run
    bool m_isKept = true; // for the next start
};
