// CImageCrawlerProcessManager: starts and ends the indexer, hands it its tasks and hears what became of them.
#pragma once

#include "Common/Messaging/CReceiverProcessManager.h"
#include "Common/Messaging/CSenderProcessManager.h"
#include "tray/Hub/IIndexerControl.h"

#include <atomic>
#include <functional>
#include <thread>

class CImageCrawlerProcessManager : public IIndexerControl {
public:
    // On a thread of its own, which must not wait.
    using Report = std::function<void(orv::IndexerReport report, const QByteArray& payload)>;

    explicit CImageCrawlerProcessManager(Report report);
    ~CImageCrawlerProcessManager() override;

    [[nodiscard]] bool IsRunning() const override { return m_sender.IsPeerRunning(); }
    [[nodiscard]] bool IsShuttingDown() const override { return m_isKilling; }
    [[nodiscard]] std::optional<std::chrono::milliseconds> GetSilence() const override;
    bool Launch() override;
    void Kill() override;
    void StopWaiting() { m_quit.request_stop(); } // for an answer, or for one that starts: before the end
    bool Send(orv::IndexerTask task, const QByteArray& payload) override;

private:
    orv::MessageStatus HandleData(const orv::CProcessMessage& message);
    void EndIndexers(const std::stop_token& quit);

    const Report m_report;
    std::atomic<bool> m_isKilling = false;
    std::atomic<std::chrono::steady_clock::time_point> m_lastSign{}; // the clock stands still while the computer sleeps
    orv::CSenderProcessManager m_sender;
    std::stop_source m_quit; // for the sender

    std::mutex m_lock;
    std::condition_variable_any m_killWanted;
    orv::CReceiverProcessManager m_receiver; // these two use the rest: last
    std::jthread m_killer;
};
