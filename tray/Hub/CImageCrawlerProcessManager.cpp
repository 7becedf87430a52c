#include "tray/Hub/CImageCrawlerProcessManager.h"

#include "Common/Platform/Programs.h"

using namespace std::chrono_literals;

using orv::IndexerReport, orv::MessageStatus, orv::ProgramId;

namespace {

constexpr auto PatienceWithStart = 10s;
constexpr auto PatienceWithIndexer = 30s; // it ends within a second, unless something is wrong

} // namespace

CImageCrawlerProcessManager::CImageCrawlerProcessManager(Report report)
    : m_report(std::move(report))
{
    m_sender.Init(ProgramId::Tray, ProgramId::Indexer);
    m_killer = std::jthread([this](const std::stop_token& quit) { EndIndexers(quit); });
    m_receiver.Start(ProgramId::Indexer, ProgramId::Tray,
        [this](const orv::CProcessMessage& message) { return HandleData(message); });
}

CImageCrawlerProcessManager::~CImageCrawlerProcessManager()
{
    StopWaiting();
    m_receiver.Stop();
}

std::optional<std::chrono::milliseconds> CImageCrawlerProcessManager::GetSilence() const
{
    const auto last = m_lastSign.load();
    if (last == std::chrono::steady_clock::time_point())
        return {};
    return std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now() - last);
}

// It counts as alive from here on, and is waited for: nobody shall take one that only starts for one that has gone.
bool CImageCrawlerProcessManager::Launch()
{
    m_lastSign = std::chrono::steady_clock::now();
    return m_sender.StartPeer() && m_sender.WaitForPeer(PatienceWithStart, m_quit.get_token());
}

bool CImageCrawlerProcessManager::Send(orv::IndexerTask task, const QByteArray& payload)
{
    return m_sender.SendCommand(static_cast<int32_t>(task), m_quit.get_token(), payload);
}

MessageStatus CImageCrawlerProcessManager::HandleData(const orv::CProcessMessage& message)
{
    const auto report = static_cast<IndexerReport>(message.command);
    switch (report) {
    case IndexerReport::Start:
        if (m_isKilling || orv::FindProgram(GetProgramFile(ProgramId::Main)))
            return MessageStatus::Refused;
        [[fallthrough]];
    case IndexerReport::Alive:
        m_lastSign = std::chrono::steady_clock::now();
        break;
    case IndexerReport::Exit:
    case IndexerReport::Restart:
    case IndexerReport::FolderScanned:
    case IndexerReport::FolderFailed:
    case IndexerReport::CatalogChecked:
        break;
    default:
        return MessageStatus::NotHandled;
    }
    m_report(report, message.payload);
    return MessageStatus::Done;
}

void CImageCrawlerProcessManager::Kill()
{
    const std::lock_guard guard(m_lock);
    m_isKilling = true;
    m_killWanted.notify_all();
}

void CImageCrawlerProcessManager::EndIndexers(const std::stop_token& quit)
{
    std::unique_lock guard(m_lock);
    while (m_killWanted.wait(guard, quit, [this] { return m_isKilling.load(); }) && !quit.stop_requested()) {
        guard.unlock();
        orv::EndProgram(GetProgramFile(ProgramId::Indexer), PatienceWithIndexer);
        guard.lock();
        m_isKilling = false;
    }
}
