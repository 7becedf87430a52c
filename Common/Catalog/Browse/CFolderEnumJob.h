// CFolderEnumJob: one browse with the scan that follows it. Carries the wish to stop and the results.
//
// Shared by the window, the browser thread and the scanner. Everything may be called from any thread.
#pragma once

#include "Common/Catalog/Browse/BrowseListener.h"
#include "Common/Catalog/Folders/CDirRefTable.h"

#include <atomic>
#include <mutex>
#include <stop_token>

class CGroupTable;

class CFolderEnumJob {
public:
    enum class State { Created, Enumerating, Listed, Scanning, Finished, Cancelled };

    explicit CFolderEnumJob(BrowseListener listener = {});

    void Cancel(); // returns at once; the threads stop within milliseconds and post nothing more
    [[nodiscard]] bool IsCancelled() const { return m_quit.stop_requested(); }
    [[nodiscard]] std::stop_token GetQuitToken() const { return m_quit.get_token(); }
    void CancelScan(); // the catalog goes on following what others do in the job's folders
    [[nodiscard]] std::stop_token GetScanToken() const { return m_quitScan.get_token(); }
    [[nodiscard]] State GetState() const { return m_state; }

    // The listing in its order, then what the scan reads beside it; and the listing in groups. Both are there from
    // BrowseCompletedMsg on.
    [[nodiscard]] CDirRefTable GetEntries() const;
    [[nodiscard]] std::shared_ptr<CGroupTable> GetGroups() const;
    [[nodiscard]] CDirRefTable GetListedFolders() const; // those that were read to their end
    // In a person's own order, with those that the window's filter leaves out. Empty for any other order.
    [[nodiscard]] CDirRefTable GetWholeOrder() const;

    // One sentence for the person when something of the listing is missing, else empty.
    [[nodiscard]] QString GetFault() const;

    // For the threads that do the work.
    [[nodiscard]] const BrowseListener& Listener() const { return m_listener; }
    void SetState(State state); // ignored once cancelled
    void SetResults(CDirRefTable entries, std::shared_ptr<CGroupTable> groups);
    void AddListedFolder(const DirEntryRefCountPtr& folder);
    void SetWholeOrder(CDirRefTable entries);
    void SetFault(const QString& sentence); // the first one stays
    void BeginWork() { ++m_threads; }
    void EndWork() { --m_threads; }
    [[nodiscard]] bool IsInWork() const { return m_threads > 0; }

private:
    BrowseListener m_listener;
    std::stop_source m_quit, m_quitScan;
    std::atomic<State> m_state = State::Created;
    std::atomic<int> m_threads = 0;

    mutable std::mutex m_lock; // guards what follows
    CDirRefTable m_entries, m_listedFolders, m_wholeOrder;
    std::shared_ptr<CGroupTable> m_pGroups;
    QString m_fault;
};
