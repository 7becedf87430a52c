// CBrowseAndScanManager: turns "show me this" into a listing for a frame window, on worker threads.
//
//     m_job = manager.Browse(param, {*this, m_port});      // cancels the one before
//     ...
//     OnMsg<BrowseCompletedMsg>([this](BrowseCompletedMsg& msg) {
//         if (msg.job == m_job) { Show(msg.job->GetGroups()); manager.Scan(m_job, scanParam); }
//     });
//
// The listings of the folders that stay selected are kept from one browse to the next.
#pragma once

#include "Common/Catalog/Browse/BrowseMessages.h"
#include "Common/Catalog/Browse/CBrowseParam.h"
#include "Common/Catalog/Browse/HostCallbacks.h"

class CBrowseAndScanManager {
public:
    explicit CBrowseAndScanManager(CDataManager& dataManager);
    ~CBrowseAndScanManager(); // cancels everything and waits for the threads
    void SetViewFilter(ViewFilterCallbacks callbacks);

    // Return at once. Messages: EntriesListedMsg now and then, BrowseCompletedMsg in the end.
    std::shared_ptr<CFolderEnumJob> Browse(const CBrowseParam& param, BrowseListener listener);
    // Reads files, fills thumbnails and the catalog. Messages: EntriesScannedMsg, ScanProgressMsg, ScanCompletedMsg.
    // From then on the catalog follows what others do in the job's folders.
    void Scan(const std::shared_ptr<CFolderEnumJob>& job, const CScanParam& param);
    // The same for chosen entries, beside what runs and follows.
    std::shared_ptr<CFolderEnumJob> StartScan(
        const CDirRefTable& entries, const CScanParam& param, BrowseListener listener = {});
    // Both for whole folder trees, without a listing for the window: "add these folders to the catalog". Each of
    // `folders` has its own way to be read.
    std::shared_ptr<CFolderEnumJob> BrowseAndScan(
        const std::vector<CBrowseParam>& folders, const CScanParam& scan, BrowseListener listener);

    void CancelAll();
    bool CancelAllAndWait(); // false when a thread still runs after two seconds
    void Rest();             // the same, and no folder is watched until the next browse
    [[nodiscard]] bool IsBusy() const;

    // On the calling thread. False when the token asked to stop or there is no such folder.
    static bool BrowseEntry(const DirEntryRefCountPtr& folder, CDirRefTable& entries, bool withSubfolders,
        const std::stop_token& quit = {});
    static bool BrowsePath(CDataManager& dataManager, const QString& path, CDirRefTable& entries, bool withSubfolders,
        const std::stop_token& quit = {});
    // False when it was stopped or something couldn't be read or stored.
    static bool ScanEntries(CDataManager& dataManager, const CDirRefTable& entries, const CScanParam& param,
        const std::stop_token& quit = {});

    // Keep the kept listings true when single entries come and go.
    void AddToMasterList(const DirEntryRefCountPtr& entry);
    void RemoveFromMasterList(const DirEntryRefCountPtr& entry);

private:
    class Private;
    std::unique_ptr<Private> m_pPrivate;
};
