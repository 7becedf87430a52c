#include "tray/Hub/CHubManager.h"

#include "Common/Messaging/ReceivedFiles.h"
#include "Common/Platform/Programs.h"

using namespace Qt::StringLiterals;

using orv::IndexerReport, orv::MessageStatus, orv::ProgramId;

namespace {

// Of the main program
enum Command { Started = 1, Exiting = 2, OptionsChanged = 4 };

bool IsMainRunning()
{
    return orv::FindProgram(GetProgramFile(ProgramId::Main)).has_value();
}

} // namespace

bool CHubManager::CEasyAlarm::HasRung()
{
    const auto now = std::chrono::steady_clock::now();
    if (now < m_end)
        return false;
    m_end = now + m_period;
    return true;
}

CHubManager::CHubManager(Host host)
    : m_host(std::move(host))
    , m_log(m_host.logFailed)
    , m_indexer([this](IndexerReport report, const QByteArray& payload) {
        Post([=, this] { HandleIndexer(report, payload); });
    })
    , m_catalogCheck(m_indexer)
    , m_folderScan(m_indexer,
          [this](const CFolderMonitor::Change& change) { Post([=, this] { m_folderScan.OnFolderChanged(change); }); })
    , m_scheduler(m_indexer, m_catalogCheck, m_folderScan,
          {IsMainRunning, [this] { return HasReceivedFiles(); }, [this] { return m_folderScan.IsEnabled(); }},
          [this](const char* operation, const char* message) {
              m_log.Log(u"CHubManager - "_s + QLatin1StringView(operation), QString::fromLatin1(message));
          })
    , m_idleDetection([this](IdleDetectService::State state) { HandleIdleState(state); })
{
    m_mainProgram.Start(ProgramId::Main, ProgramId::Tray,
        [this](const orv::CProcessMessage& message) { return HandleMainProgram(message); });
    m_idleDetection.SetMonitoring(true, m_folderScan.GetIdleMinutes());
    m_idleDetection.Start();
    m_thread = std::jthread([this](const std::stop_token& quit) { Work(quit); });
}

CHubManager::~CHubManager()
{
    m_busy.request_stop();
    m_idleDetection.Stop();
    m_mainProgram.Stop();
    m_indexer.StopWaiting();
    m_thread = {};
    m_indexer.Kill(); // nobody would tell it to go any more
}

// ---- the thread

void CHubManager::Post(std::function<void()> request)
{
    const std::lock_guard guard(m_lock);
    m_requests.push_back(std::move(request));
    m_news.notify_all();
}

void CHubManager::Work(const std::stop_token& quit)
{
    std::unique_lock guard(m_lock);
    while (!quit.stop_requested()) {
        const auto next = std::min(m_alarm.GetEnd(), m_aliveAlarm.GetEnd());
        m_news.wait_until(guard, quit, next, [this] { return !m_requests.empty(); });
        if (quit.stop_requested())
            return;
        std::function<void()> request;
        if (!m_requests.empty()) {
            request = std::move(m_requests.front());
            m_requests.pop_front();
        }
        guard.unlock();
        if (request)
            request();
        RingAlarms();
        guard.lock();
    }
}

void CHubManager::RingAlarms()
{
    if (m_alarm.HasRung() && !m_scheduler.IsAlarmPaused())
        m_scheduler.OnAlarm();
    if (m_aliveAlarm.HasRung() && !m_scheduler.IsAliveAlarmPaused()) {
        m_folderScan.Save();
        m_scheduler.OnAliveAlarm();
    }
}

// ---- news

void CHubManager::HandleIdleState(IdleDetectService::State state)
{
    if (state == IdleDetectService::State::Busy) { // at once, whatever the thread is doing
        m_indexer.Kill();
        const std::lock_guard guard(m_lock);
        m_busy.request_stop();
    }
    Post([this, state] {
        if (state == IdleDetectService::State::Busy) {
            m_triedLists = 0; // the indexer was ended, perhaps amid them
            m_folderScan.Save();
            return m_scheduler.OnBusy();
        }
        std::unique_lock guard(m_lock);
        m_busy = std::stop_source();
        const std::stop_token busy = m_busy.get_token();
        guard.unlock();
        if (m_folderScan.IsEnabled() && !IsMainRunning())
            m_folderScan.PrepareForIdle(busy);
        m_scheduler.OnIdle();
    });
}

MessageStatus CHubManager::HandleMainProgram(const orv::CProcessMessage& message)
{
    switch (message.command) {
    case Started:
        m_indexer.Kill();
        Post([this] { m_scheduler.OnMainStarted(); });
        [[fallthrough]];
    case OptionsChanged:
        Post([this] { UpdateOptionsFromMirell(); });
        m_host.optionsChanged();
        return MessageStatus::Done;
    case Exiting:
        Post([this] {
            m_triedLists = 0; // that program may not have come to them
            m_scheduler.OnMainExiting();
        });
        return MessageStatus::Done;
    default:
        return MessageStatus::NotHandled;
    }
}

void CHubManager::UpdateOptionsFromMirell()
{
    m_catalogCheck.UpdateOptionsFromMirell();
    m_folderScan.UpdateOptionsFromMirell();
    m_idleDetection.SetMonitoring(true, m_folderScan.GetIdleMinutes());
}

void CHubManager::HandleIndexer(IndexerReport report, const QByteArray& payload)
{
    switch (report) {
    case IndexerReport::Start:
        return m_scheduler.OnCrawlerStarted();
    case IndexerReport::Exit:
    case IndexerReport::Restart:
        return m_scheduler.OnCrawlerExited();
    case IndexerReport::FolderScanned:
    case IndexerReport::FolderFailed:
        if (const auto result = orv::FolderScanRecord::Parse(payload))
            m_folderScan.OnFolderDone(*result, report == IndexerReport::FolderScanned);
        return m_scheduler.OnTaskDone();
    case IndexerReport::CatalogChecked:
        if (const auto result = orv::CatalogCheckState::Parse(payload))
            m_catalogCheck.OnChecked(*result);
        return m_scheduler.OnTaskDone();
    case IndexerReport::Alive:
        return;
    }
}

void CHubManager::OnFilesReceived()
{
    Post([this] { m_scheduler.OnFilesReceived(); });
}

// Files that the catalog doesn't take wait for others, or for the next start: the indexer isn't started for them over
// and over.
bool CHubManager::HasReceivedFiles()
{
    const uint64_t stamp = orv::ReceivedFilesKey().Stamp();
    return orv::HasPendingFileScanLists() && (m_indexer.IsRunning() || std::exchange(m_triedLists, stamp) != stamp);
}
