#include "indexer/CIndexer.h"

#include "Common/ArchiveFiles/CArchives.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostSettings.h"
#include "Common/Catalog/Folders/CDiscFiles.h"
#include "Common/Catalog/Requests/CConnectionManager.h"
#include "Common/Faces/CCatalogPeople.h"
#include "Common/Faces/FaceThresholds.h"
#include "Common/Messaging/ReceivedFiles.h"
#include "Common/Platform/Machine.h"
#include "Common/Platform/Priority.h"
#include "Common/Platform/Programs.h"
#include "Common/PlugIns/MakerNoteModule.h"
#include "Common/Settings/CGlobalOptions.h"
#include "Common/Settings/CScannerOptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Common/Threads/LeftThreads.h"
#include "indexer/Work/CatalogWork.h"

#include <csignal>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

using orv::IndexerReport, orv::IndexerTask;

namespace {

constexpr auto WatchTime = 50ms;
constexpr auto LatestEnd = 700ms; // whoever wants us to go shall not notice that we were here
constexpr auto PatienceWithoutWork = 60s;
constexpr auto SignOfLifeTime = 60s;
constexpr uint64_t MostMemory = 1 << 30;

std::atomic<bool> s_isAskedToEnd = false;

FaceSettings ReadFaceSettings(orv::COptions& options)
{
    const auto faces = options.Get<orv::CFaceDetectionOptions>().Lock();
    FaceSettings settings = MakeFaceSettings(*faces);
    settings.detection = faces->enableFaceDetectionInIndexer;
    settings.takesNames = options.Get<orv::CScannerOptions>()->importFaceData;
    return settings;
}

} // namespace

CIndexer::CIndexer()
    : m_options(std::make_shared<orv::COptions>())
{
    for (const int signal : {SIGTERM, SIGINT, SIGHUP})
        std::signal(signal, [](int) { s_isAskedToEnd = true; });
    m_sender.Init(orv::ProgramId::Indexer, orv::ProgramId::Tray);
    m_receiver.Start(orv::ProgramId::Tray, orv::ProgramId::Indexer, [this](const orv::CProcessMessage& message) {
        const auto task = static_cast<IndexerTask>(message.command);
        if (task != IndexerTask::ScanFolder && task != IndexerTask::CheckCatalog)
            return orv::MessageStatus::NotHandled;
        const std::lock_guard guard(m_lock);
        m_tasks.push_back(message);
        m_news.notify_all();
        return orv::MessageStatus::Done;
    });
    m_receivedFiles.Start(orv::ReceivedFilesKey(), [this] {
        const std::lock_guard guard(m_lock);
        m_hasReceivedFiles = true;
        m_news.notify_all();
    });
    m_watch = std::jthread([this](const std::stop_token& isOver) { Watch(isOver); });
    m_signsOfLife = std::jthread([this](const std::stop_token& isOver) { SendSignsOfLife(isOver); });
}

CIndexer::~CIndexer()
{
    m_receivedFiles.Stop();
    m_receiver.Stop();
}

// The only thread that never waits. What can't be interrupted, such as a decoder, is left in the middle: no picture is
// ever written, and the catalog bears the end of a program.
void CIndexer::Watch(const std::stop_token& isOver)
{
    std::optional<std::chrono::steady_clock::time_point> latest;
    while (!isOver.stop_requested()) {
        std::this_thread::sleep_for(WatchTime);
        m_isTooLarge = m_isTooLarge || orv::GetOwnMemoryUse() > MostMemory;
        if (!latest && (s_isAskedToEnd || m_isTooLarge || orv::FindProgram(u"MirellDesk"_s))) {
            latest = std::chrono::steady_clock::now() + LatestEnd;
            orv::StopYielding();
            m_quit.request_stop();
        }
        if (latest && std::chrono::steady_clock::now() > *latest)
            std::_Exit(0);
    }
}

void CIndexer::SendSignsOfLife(const std::stop_token& isOver)
{
    std::mutex lock;
    std::condition_variable_any never;
    std::unique_lock guard(lock);
    while (!never.wait_for(guard, isOver, SignOfLifeTime, [&] { return isOver.stop_requested(); }))
        if (!m_sender.SendCommand(static_cast<int32_t>(IndexerReport::Alive), isOver))
            s_isAskedToEnd = true; // nobody is left who would
}

bool CIndexer::Tell(IndexerReport report, const QByteArray& payload)
{
    return m_sender.SendCommand(static_cast<int32_t>(report), {}, payload);
}

void CIndexer::Run()
{
    if (!Tell(IndexerReport::Start))
        return;
    if (const QString catalog = orv::GetCurrentCatalogPath(); IsCatalogReady(catalog)) {
        BrowseHostCallbacks host;
        AddSettings(host, [this] { return m_options; });
        InstallBrowseHostCallbacks(std::move(host));
        orv::UseMakerNoteModule();
        orv::CArchives::Start();
        CDiscFiles::Start();
        orv::CCrawlerOptions::SetCatalogName(catalog);
        orv::YieldToOthers(); // with all threads that follow, but not the ones that watch
        CDataManager data({catalog});
        if (data.ConnectCatalog())
            WorkOn(data);
        if (orv::IsAnyThreadLeft()) { // it may go on now, and use the catalog
            TellEnd();
            CConnectionManager::Get().Stop();
            orv::EndAtOnce(0);
        }
    }
    TellEnd();
}

void CIndexer::TellEnd()
{
    Tell(m_isTooLarge ? IndexerReport::Restart : IndexerReport::Exit);
}

void CIndexer::WorkOn(CDataManager& data)
{
    std::shared_ptr<CCatalogPeople> people;
    if (const FaceSettings settings = ReadFaceSettings(*m_options); settings.detection || settings.takesNames) {
        people = std::make_shared<CCatalogPeople>(data, settings);
        people->Start();
    }
    const auto isLookingForFaces = [&] { return people && people->GetProgress() != CCatalogPeople::Progress(); };
    while (WaitForWork() || (!m_quit.stop_requested() && isLookingForFaces()))
        if (!CatalogReceivedFiles(data))
            DoNextTask(data);
    if (people)
        people->Stop();
}

bool CIndexer::WaitForWork()
{
    const auto hasWork = [this] { return !m_tasks.empty() || m_hasReceivedFiles; };
    std::unique_lock guard(m_lock);
    return m_news.wait_for(guard, m_quit.get_token(), PatienceWithoutWork, hasWork) && !m_quit.stop_requested();
}

// False when nobody has told of new ones.
bool CIndexer::CatalogReceivedFiles(CDataManager& data)
{
    {
        const std::lock_guard guard(m_lock);
        if (!std::exchange(m_hasReceivedFiles, false))
            return false;
    }
    for (const orv::ReceivedFileList& list : orv::GetReceivedFileLists())
        if (CatalogFiles(data, list.paths, MakeScanParam(*m_options), m_quit.get_token()))
            orv::DeleteReceivedFileList(list);
    return true;
}

void CIndexer::DoNextTask(CDataManager& data)
{
    orv::CProcessMessage task;
    {
        const std::lock_guard guard(m_lock);
        if (m_tasks.empty())
            return;
        task = m_tasks.front();
        m_tasks.pop_front();
    }
    // What is interrupted has no answer: the companion hands it out again.
    if (static_cast<IndexerTask>(task.command) == IndexerTask::CheckCatalog) {
        auto state = orv::CatalogCheckState::Parse(task.payload).value_or(orv::CatalogCheckState());
        if (const auto count = CountOrphans(data, m_quit.get_token())) {
            state.orphans = count->orphans;
            state.others = count->others;
            state.completed = orv::GetTimeNow();
            Tell(IndexerReport::CatalogChecked, state.Serialize());
        }
    } else if (auto record = orv::FolderScanRecord::Parse(task.payload)) {
        record->scanned = orv::GetTimeNow();
        const bool picturesOnly = m_options->Get<orv::CCrawlerOptions>()->scanImagesOnly;
        const FolderScan scan = CatalogFolder(data, record->folder, MakeScanParam(*m_options),
            picturesOnly ? Wanted::Pictures : Wanted::AllFiles, m_quit.get_token());
        record->filesDone = scan.filesDone;
        record->filesFailed = scan.filesFailed;
        if (!m_quit.stop_requested())
            Tell(scan.isComplete ? IndexerReport::FolderScanned : IndexerReport::FolderFailed, record->Serialize());
    }
}
