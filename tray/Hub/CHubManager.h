// CHubManager: the companion's work for the catalog. It hears from the main program, the indexer, the disks and of
// whether anybody is there, and has the CIndexerScheduler decide.
//
// Whoever has news posts it and doesn't wait; one thread takes one after the other.
#pragma once

#include "tray/Hub/CDBMaintenanceCheckTask.h"
#include "tray/Hub/CFolderScanTask.h"
#include "tray/Hub/CImageCrawlerProcessManager.h"
#include "tray/Hub/CIndexerScheduler.h"
#include "tray/Hub/Idle/IdleDetectService.h"
#include "tray/Hub/LoggingService.h"

#include <deque>

class CHubManager {
public:
    struct Host {                             // called on the hub's threads
        std::function<void()> optionsChanged; // of the main program, as far as we know
        std::function<void(const QString& reason)> logFailed;
    };

    explicit CHubManager(Host host);
    ~CHubManager();
    CHubManager(const CHubManager&) = delete;
    CHubManager& operator=(const CHubManager&) = delete;

    void OnFilesReceived(); // from a phone; their list waits

private:
    class CEasyAlarm {
    public:
        explicit CEasyAlarm(std::chrono::minutes period)
            : m_period(period)
        {
        }
        [[nodiscard]] std::chrono::steady_clock::time_point GetEnd() const { return m_end; }
        bool HasRung(); // once for each period

    private:
        const std::chrono::minutes m_period;
        std::chrono::steady_clock::time_point m_end = std::chrono::steady_clock::now() + m_period;
    };

    void Post(std::function<void()> request);
    void Work(const std::stop_token& quit);
    void RingAlarms();
    orv::MessageStatus HandleMainProgram(const orv::CProcessMessage& message);
    void HandleIndexer(orv::IndexerReport report, const QByteArray& payload);
    void HandleIdleState(IdleDetectService::State state);
    void UpdateOptionsFromMirell();
    [[nodiscard]] bool HasReceivedFiles();

    const Host m_host;
    LoggingService m_log;
    std::mutex m_lock; // guards the two below
    std::condition_variable_any m_news;
    std::deque<std::function<void()>> m_requests;
    std::stop_source m_busy; // asked to stop when somebody comes back

    CImageCrawlerProcessManager m_indexer;
    CDBMaintenanceCheckTask m_catalogCheck;
    CFolderScanTask m_folderScan;
    CIndexerScheduler m_scheduler;
    CEasyAlarm m_alarm{std::chrono::minutes(1)}, m_aliveAlarm{std::chrono::minutes(2)};
    uint64_t m_triedLists = 0; // the received files for which the indexer was last started

    orv::CReceiverProcessManager m_mainProgram; // these use the rest: last
    IdleDetectService m_idleDetection;
    std::jthread m_thread;
};
