#include "Products/Mirell/Phones/CMobileSyncManager.h"

#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostSettings.h"
#include "Common/Platform/Files.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Places/CFolderTree.h"
#include "Products/Mirell/Shell/IApplication.h"

using namespace std::chrono_literals;

CMobileSyncManager::CMobileSyncManager(IApplication& application)
    : m_application(application)
    , m_worker([this](const std::stop_token& end) { WorkerThreadFunc(end); })
{
    m_monitor.Start(orv::ReceivedFilesKey(), [this, isFirst = true]() mutable {
        if (isFirst && orv::HasPendingFileScanLists()) { // until something comes, others change what is near the key
            isFirst = false;
            m_application.Port().Post([] { CFolderTree::RefreshEverywhere({}); }); // the folder may be new
        }
        const std::lock_guard guard(m_lock);
        m_isChanged = true;
        m_wake.notify_all();
    });
}

CMobileSyncManager::~CMobileSyncManager()
{
    m_monitor.Stop();
    m_worker.request_stop();
    const std::lock_guard guard(m_lock);
    m_pass.request_stop();
}

void CMobileSyncManager::SetPaused(bool paused)
{
    const std::lock_guard guard(m_lock);
    m_isPaused = paused;
    if (paused)
        m_pass.request_stop();
    else
        m_isChanged = true; // what came meanwhile, and what was cut short
    m_wake.notify_all();
}

void CMobileSyncManager::WorkerThreadFunc(const std::stop_token& end)
{
    std::unique_lock guard(m_lock);
    m_wake.wait_for(guard, end, 15s, [] { return false; }); // the person's own first look comes first
    while (m_wake.wait(guard, end, [this] { return m_isChanged && !m_isPaused; }) && !end.stop_requested()) {
        m_isChanged = false;
        m_pass = {};
        const std::stop_token stop = m_pass.get_token();
        guard.unlock();
        ProcessFileScan(stop);
        guard.lock();
    }
}

void CMobileSyncManager::ProcessFileScan(const std::stop_token& stop)
{
    for (const orv::ReceivedFileList& list : orv::GetReceivedFileLists())
        if (CatalogReceivedFiles(list, stop))
            DeleteReceivedFileList(list);
}

bool CMobileSyncManager::CatalogReceivedFiles(const orv::ReceivedFileList& list, const std::stop_token& stop)
{
    CDataManager& data = m_application.GetDataManager();
    CDirRefTable entries;
    for (const QString& path : list.paths)
        if (orv::FileExists(path)) // else somebody has moved or deleted it since
            entries.Add(data.GetEntryForPath(path));
    if (stop.stop_requested() || !data.GetDatabase())
        return false;
    if (entries.IsEmpty())
        return true;
    if (const auto& tellAllWindows = BrowseHost().OnDirEntriesAdded)
        tellAllWindows(entries);
    constexpr int mostTries = 3; // a damaged picture is no reason to scan it for ever
    const CScanParam param = MakeScanParam(*m_application.GetOptions());
    const bool isDone = CBrowseAndScanManager::ScanEntries(data, entries, param, stop)
        || (!stop.stop_requested() && ++m_tries[list.number] == mostTries);
    if (isDone)
        m_tries.erase(list.number); // later ones get its number again
    return isDone;
}
