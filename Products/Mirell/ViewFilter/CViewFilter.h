// CViewFilter: what a Manage window shows, and in which order.
//
// Trees, calendar and search hand their selections to the window, the window hands them on to its filter. The filter
// turns them into a browse, takes the listing when it comes, and gives it to the file list in groups:
//
//     m_filter = std::make_unique<CViewFilter>(*this);     // the window, once it has its browse manager
//     m_filter->OpenStartFolder();                         // after the file list was created
//     m_filter->SetFolders(folders);
//
// Nothing here waits: listing, grouping and sorting run on workers. User-interface thread only.
#pragma once

#include "Common/Catalog/Browse/BrowseMessages.h"
#include "Common/Catalog/Model/CGroupTable.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Utils/Observable.h"
#include "Products/Mirell/ViewFilter/CHistoryItem.h"

#include <QElapsedTimer>
#include <QObject>

#include <atomic>

class FileTypeFilter;
class IBrowser;
struct SavedSearchUT;

class CViewFilter
    : public QObject
    , private orv::Observer
    , private orv::MessageTarget {
    Q_OBJECT

public:
    explicit CViewFilter(IBrowser& browser);
    ~CViewFilter() override; // stops the work and saves the selection for the next start

    // Shows this folder or, without one, what the last run showed or the person's start folder. Until then the
    // setters do nothing.
    void OpenStartFolder(const DirEntryRefCountPtr& folder = {});

    // Each replaces what was shown, remembers it for Back, and browses.
    void SetFolders(const CDirRefTable& folders, bool withSubfolders = false);
    void SetCatalogSelection(const CatalogSelection& selection);
    void SetCollections(const std::vector<CatalogItem>& collections);
    void SetCalendarRanges(const std::vector<CalendarDateRange>& ranges);
    void SearchText(const QString& text);                        // in the catalog or in what is shown, as set
    void Search(const CatalogQuery& query, const QString& text); // `text` says what is searched for
    // Comes back with the search that is shown now.
    void SetSearchPane(std::shared_ptr<const CSearchPaneState> pane) { m_state.searchPane = std::move(pane); }

    // Back, forward and up.
    [[nodiscard]] bool CanGoBack() const { return !m_back.empty(); }
    [[nodiscard]] bool CanGoForward() const { return !m_forward.empty(); }
    [[nodiscard]] bool CanGoUp() const;
    void GoBack();
    void GoForward();
    void GoUp();
    [[nodiscard]] CHistoryItem GetLastFolders() const; // before what is shown now
    void ShowLastFolders();                            // away from what the catalog found
    void InvokeHistory(const CHistoryItem& item);
    [[nodiscard]] const CHistoryItem& GetState() const { return m_state; }

    [[nodiscard]] DirEntryRefCountPtr GetSingleFolder() const; // empty unless one folder is shown

    // Reads everything again; selection and place of the file list stay.
    void Refresh();
    void CancelBrowse();         // what has come so far stays
    void SetPaused(bool paused); // nothing is listed, scanned or watched; at its end everything is read again
    void StartScan();            // by itself after every browse
    [[nodiscard]] bool IsBrowsing() const { return m_browsing; }
    [[nodiscard]] const std::shared_ptr<CFolderEnumJob>& GetJob() const { return m_job; } // for the scan

    // Arranges the listing again as CFileListOptions says: after a change of sorting or grouping.
    void RegroupListing();
    void FilterAgain(); // after a change of the kinds of files that are shown
    [[nodiscard]] ListingSort GetSort() const;
    void SortBy(int field, bool descending);
    void GroupBy(int field, DateGrouping level = DateGrouping::None, bool descending = false); // -1: no groups

    // The order that a person makes by dragging: of one folder, category or collection, without groups.
    static constexpr int CustomOrder = 2; // for SortBy, in place of a field
    [[nodiscard]] bool CanUseCustomOrder() const;
    [[nodiscard]] bool HasCustomOrder() const { return GetSort().manual != ListingSort::Manual::None; }
    [[nodiscard]] bool HasStoredOrder() const { return m_hasStoredOrder; } // shown or not
    void MoveEntries(const CDirRefTable& entries, int place);              // before the entry that stands there now
    void ResetCustomOrder();

    // The listing in its groups. The file list shows the same table.
    [[nodiscard]] const std::shared_ptr<CGroupTable>& GetGroupTable() const { return m_groups; }

    [[nodiscard]] QString GetDescription() const; // "Summer in the mountains", "3 keywords: ..."
    [[nodiscard]] QString GetEmptyText() const;   // what an empty list says

    // News of the window. Added files appear when they belong to what is shown.
    void OnDirEntriesAdded(const CDirRefTable& entries);
    void OnDirEntriesDeleted(const CDirRefTable& entries);
    void OnDirEntryRenamed(const DirEntryRefCountPtr& entry);
    void RemovePrivateFolders();

Q_SIGNALS:
    void StateChanged();   // other folders, another selection: address box, trees and window title follow
    void ListingChanged(); // complete, and given to the file list
    void BrowsingChanged(bool browsing);

private:
    enum class Remember { Yes, No };
    void Apply(CHistoryItem state, Remember remember = Remember::Yes);
    void Browse(bool reload);
    void StartBrowse(const CBrowseParam& param);
    void TellNewName();
    [[nodiscard]] CBrowseParam MakeBrowseParam(bool reload) const;
    [[nodiscard]] ViewDataRequest MakeViewData() const;
    [[nodiscard]] bool Contains(const IDirEntry& entry) const; // belongs to the folders that are shown
    void OnEntriesListed(const EntriesListedMsg& message);
    void OnBrowseCompleted(const BrowseCompletedMsg& message);
    void TakeNews();
    void OnFolderChanged(const FolderChanges& changes);
    void ReadAgain(const CDirRefTable& written, const FolderChanges& changes);
    void EndScan();
    void TakeListing(std::shared_ptr<CGroupTable> groups);
    void SetBrowsing(bool browsing);
    enum class Because { OfChange, OfScan };
    void Arrange(Because reason = Because::OfChange);
    void StopArranging();
    [[nodiscard]] FileTypeFilter GetTypeFilter() const;
    [[nodiscard]] CHistoryItem GetTextSearchScope() const;
    bool OpenFallbackFolder();
    void ForgetFolders(const CDirRefTable& deleted);

    void RecallSort();
    void TakeStoredSort(FolderSortOrder stored);
    void StoreSort(FolderSortOrder sort);
    void TellOrderIsLost();

    void Update(orv::Observable* subject, const orv::UpdateType* notification) override;
    void OnSavedSearchNews(const SavedSearchUT& news);
    enum class IfAllGone { Tell, Silent };
    void CheckShownItems(IfAllGone ifAllGone = IfAllGone::Silent);
    void BrowseSavedSearches(CBrowseParam param);

    [[nodiscard]] std::optional<CHistoryItem> LoadState() const;
    void SaveState() const;

    IBrowser& m_browser;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;      // arrange a listing again
    orv::CThreadStore m_orderThreads; // write places into the catalog
    orv::CThreadStore m_sortThreads;  // read how it was sorted last
    orv::CThreadStore m_checkThreads; // look whether what is shown is still there
    orv::CThreadStore m_readThreads;  // read files that other programs changed

    CHistoryItem m_state;
    std::vector<CHistoryItem> m_back;
    std::vector<CHistoryItem> m_forward;
    bool m_ready = false;   // OpenStartFolder has run
    bool m_opening = false; // the first folder: when it has gone, another one is opened
    bool m_browsing = false;
    bool m_isPaused = false;
    bool m_arranging = false;
    bool m_showsCustomOrder = false, m_hasStoredOrder = false;
    bool m_keepsPlace = false; // the same listing comes again, or the rest of one that is shown in part

    std::shared_ptr<std::atomic<bool>> m_picturesAndFilms; // browse threads ask, too: see FileTypeFilter
    std::shared_ptr<CFolderEnumJob> m_job;
    std::shared_ptr<CGroupTable> m_groups = std::make_shared<CGroupTable>();
    CDirRefTable m_added; // not in the groups yet: a listing or an arrangement is on its way
    QElapsedTimer m_scanTime;
};
