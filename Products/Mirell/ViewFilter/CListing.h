// CListing: the files that a window shows.
//
// It has them listed for what is selected, arranges them, has a scan read what the catalog doesn't know, and follows
// what happens to them. Nothing here waits: listing, grouping and sorting run on workers.
#pragma once

#include "Common/Catalog/Browse/BrowseMessages.h"
#include "Common/Catalog/Model/CGroupTable.h"
#include "Common/Threads/CThreadStore.h"
#include "Products/Mirell/ViewFilter/CHistoryItem.h"

#include <QElapsedTimer>
#include <QObject>

#include <atomic>

class CListingOrder;
class CMirellStatusBarAnimation;
class FileTypeFilter;
class IBrowser;

class CListing
    : public QObject
    , private orv::MessageTarget {
    Q_OBJECT

public:
    // Both belong to whoever owns it, and may change until the next call.
    CListing(IBrowser& browser, const CHistoryItem& shown, const CListingOrder& order);
    ~CListing() override;

    void Show();                 // something else is selected
    void ShowAsBefore();         // it was sorted in another way when it was shown last
    void Refresh();              // reads everything again; selection and place of the file list stay
    void FilterAgain();          // asks again: other kinds of files are shown, or what the selection means has changed
    void Regroup();              // after a change of sorting or grouping
    void Cancel();               // what has come so far stays
    void SetPaused(bool paused); // nothing is listed, scanned or watched; at its end everything is read again
    void StartScan();            // by itself after every browse
    [[nodiscard]] bool IsBrowsing() const { return m_browsing; }

    // While the first folder is opened: selects another one when it can't be read, and tells why. False: there is none
    // left.
    std::function<bool(const QString& fault)> selectAnother;

    // The listing in its groups. The file list shows the same table.
    [[nodiscard]] const std::shared_ptr<CGroupTable>& GetGroups() const { return m_groups; }
    // In a person's own order: puts them before the one that stands at that place now. Answers the whole order, in
    // which those that a filter hides stay beside their neighbours.
    CDirRefTable MoveEntries(const CDirRefTable& entries, int place);
    [[nodiscard]] CDirRefTable GetWholeOrder() const;
    void OnPlacesWritten();

    void AddEntries(const CDirRefTable& entries); // those that belong to what is shown
    enum class RemovedBy { Person, Others };
    void RemoveEntries(const CDirRefTable& entries, RemovedBy by = RemovedBy::Person);

Q_SIGNALS:
    void Changed(); // complete, and given to the file list
    void BrowsingChanged(bool browsing);
    void EntriesGone(const CDirRefTable& entries); // from the disk

private:
    void Browse(bool reload);
    void StartBrowse(const CBrowseParam& param);
    void BrowseSavedSearches(CBrowseParam param);
    [[nodiscard]] ViewDataRequest GetViewData() const;
    [[nodiscard]] bool Contains(const IDirEntry& entry) const; // belongs to the folders that are shown
    void OnEntriesListed(const EntriesListedMsg& message);
    void OnBrowseCompleted(const BrowseCompletedMsg& message);
    [[nodiscard]] RemovedBy WhoRemoves() const;
    void TakeListing(std::shared_ptr<CGroupTable> groups, RemovedBy by = RemovedBy::Person);
    void SayWhyEmpty();
    void SetBrowsing(bool browsing);
    enum class Because { OfChange, OfScan };
    void Arrange(Because reason = Because::OfChange);
    void StopArranging();
    void WhenNoClickWaits(const std::function<void()>& then, bool hasWaited = false);
    [[nodiscard]] FileTypeFilter GetTypeFilter() const;

    void TakeNews();
    void OnFolderChanged(const FolderChanges& changes);
    void ReadAgain(const CDirRefTable& written, const FolderChanges& changes);
    void EndScan();
    void ArrangeAsRead();
    void OnSelectionChanged();
    void HideScan();

    IBrowser& m_browser;
    const CHistoryItem& m_shown;
    const CListingOrder& m_order;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;     // arrange a listing again
    orv::CThreadStore m_readThreads; // read files that other programs changed

    bool m_browsing = false;
    bool m_looksForNewFiles = false; // before a saved search is listed for the first time
    bool m_reloads = false;          // the last browse reads the folders anew
    bool m_isPaused = false;
    bool m_arranging = false;
    bool m_keepsPlace = false; // the same listing comes again, or the rest of one that is shown in part

    std::shared_ptr<std::atomic<bool>> m_picturesAndFilms; // browse threads ask, too: see FileTypeFilter
    std::shared_ptr<CFolderEnumJob> m_job;
    std::shared_ptr<CGroupTable> m_groups = std::make_shared<CGroupTable>();
    bool m_isLost = false;     // the folder couldn't be read
    bool m_isAsMoved = false;  // by hand, and not listed again since
    CDirRefTable m_wholeOrder; // of the last browse in a person's own order, and what was moved since
    CDirRefTable m_added;      // not in the groups yet: a listing or an arrangement is on its way
    CDirRefTable m_removed;    // the listing that is on its way may still have them
    CDirRefTable m_doubtful;   // of the folders, shown or not: ratings and the like decide, which the scan reads
    CDirRefTable m_unread;     // came since the listing; the scan hasn't told yet when they were taken
    QElapsedTimer m_scanTime;
    CMirellStatusBarAnimation* m_scanProgress = nullptr; // the status bar's
};
