// CMobileSyncManager: catalogs what phones have sent, as soon as the companion has received it.
//
// The companion notes the files; their list stays until they are in the catalog, so none is forgotten when the program
// ends in between.
#pragma once

#include "Common/Messaging/ReceivedFiles.h"
#include "Common/Utils/RegKeyMonitor.h"

#include <condition_variable>
#include <map>
#include <mutex>
#include <stop_token>
#include <thread>

class IApplication;

class CMobileSyncManager { // a service
public:
    explicit CMobileSyncManager(IApplication& application);
    ~CMobileSyncManager();

    void SetPaused(bool paused); // while others need the catalog for themselves

private:
    void WorkerThreadFunc(const std::stop_token& end);
    void ProcessFileScan(const std::stop_token& stop);
    [[nodiscard]] bool CatalogReceivedFiles(const orv::ReceivedFileList& list, const std::stop_token& stop);

    IApplication& m_application;
    std::mutex m_lock; // guards the next two
    std::condition_variable_any m_wake;
    bool m_isChanged = true, m_isPaused = false;
    std::stop_source m_pass;    // ends the scan that runs
    std::map<int, int> m_tries; // by the list; of those that couldn't be catalogued
    orv::RegKeyMonitor m_monitor;
    std::jthread m_worker;
};
