#include "Products/Mirell/Background/CBackgroundEngine.h"

#include "Common/Catalog/Model/CDevelopOutputController.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Common/Threads/WindowsThread.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Background/Private/PendingPictures.h"

#include <cerrno>
#include <condition_variable>
#include <unordered_map>
#include <unordered_set>

using namespace std::chrono_literals;
using Type = BackgroundTaskType;
using Status = BackgroundTaskStatus;
using orv::CThreadStore;

namespace {

std::atomic<CBackgroundEngine*> s_engine = nullptr;

// A task may change files by operations that hold the engine themselves.
thread_local bool s_isTaskThread = false;

bool IsBelow(DirEntryRefCountPtr entry, const std::unordered_set<uint32_t>& folders)
{
    for (; entry; entry = entry->GetParent())
        if (folders.contains(entry->GetUniqueID()))
            return true;
    return false;
}

} // namespace

struct CBackgroundEngine::State : std::enable_shared_from_this<State> {
    struct Job {
        std::shared_ptr<CBackgroundTask> task;
        Status status = Status::Waiting;
        int percent = 0;
        QString error;
        // Why the running task is to stop. Paused ones start again from their beginning.
        enum class Stop { No, Pause, Cancel } stop = Stop::No;

        [[nodiscard]] bool IsAlive() const { return status != Status::Failed; }
    };

    State(CDataManager& dataManager, CBackgroundEngine* engine)
        : port(engine)
        , file(dataManager)
    {
    }

    // ---- under the lock

    [[nodiscard]] bool MayRun(Type type) const
    {
        return !isEnding && (type != Type::RipGeneration || (!isPaused && holds == 0));
    }
    [[nodiscard]] bool IsRunning(Type type) const
    {
        return std::ranges::any_of(jobs, [&](const auto& job) {
            return job.second.status == Status::Running && job.second.task->GetType() == type;
        });
    }
    int Add(std::shared_ptr<CBackgroundTask> task)
    {
        const int id = ++lastId;
        if (task->GetType() == Type::RipGeneration)
            pictures[task->GetEntry()->GetUniqueID()] = id;
        jobs[id].task = std::move(task);
        return id;
    }
    std::map<int, Job>::iterator Remove(std::map<int, Job>::iterator job)
    {
        const DirEntryRefCountPtr& entry = job->second.task->GetEntry();
        const auto known = entry ? pictures.find(entry->GetUniqueID()) : pictures.end();
        if (known != pictures.end() && known->second == job->first)
            pictures.erase(known);
        return jobs.erase(job);
    }
    void Finish(std::map<int, Job>::iterator job, const orv::Result<>& result) // a failed one stays in the list
    {
        if (result) {
            Remove(job);
            return;
        }
        qWarning("a background task failed: %s", result.error().message.c_str());
        job->second.status = Status::Failed;
        job->second.error = QString::fromStdString(result.error().message);
    }
    std::map<int, Job>::iterator Cancel(std::map<int, Job>::iterator job)
    {
        if (job->second.status != Status::Running)
            return Remove(job);
        job->second.stop = Job::Stop::Cancel;
        return std::next(job);
    }
    void PausePictures()
    {
        for (auto& [id, job] : jobs)
            if (job.status == Status::Running && job.task->GetType() == Type::RipGeneration
                && job.stop == Job::Stop::No)
                job.stop = Job::Stop::Pause;
    }
    void StartWorkers()
    {
        for (const Type type : {Type::RipGeneration, Type::Import}) {
            const bool hasWork = std::ranges::any_of(jobs, [&](const auto& job) {
                return job.second.status == Status::Waiting && job.second.task->GetType() == type;
            });
            if (!hasWork || !MayRun(type) || !workers.insert(type).second)
                continue;
            const QString name
                = type == Type::Import ? QStringLiteral("Import Thread") : QStringLiteral("RIP Generation Thread");
            if (!threads.Start(
                    name, [self = shared_from_this(), type](auto&) { self->Work(type); },
                    orv::ThreadPriority::BelowNormal))
                workers.erase(type);
        }
    }
    void Changed() // windows hear of it once, and then look
    {
        changed.notify_all();
        if (!std::exchange(isNewsOnItsWay, true))
            port.Post([self = shared_from_this()] {
                {
                    const std::lock_guard lock(self->lock);
                    self->isNewsOnItsWay = false;
                }
                if (CBackgroundEngine* const engine = Instance())
                    Q_EMIT engine->TasksChanged();
            });
    }
    void ListChanged()
    {
        isUnsaved = true;
        if (isRestored && !isEnding && !std::exchange(isSaving, true))
            threads.Start(
                QStringLiteral("Pictures to develop"), [self = shared_from_this()](auto&) { self->KeepSaved(); });
        Changed();
    }

    // ---- without it

    void Work(Type type)
    {
        s_isTaskThread = true;
        std::unique_lock guard(lock);
        while (true) {
            const auto next = std::ranges::find_if(jobs, [&](const auto& job) {
                return job.second.status == Status::Waiting && job.second.task->GetType() == type;
            });
            if (next == jobs.end() || !MayRun(type))
                break;
            Run(next, guard);
        }
        workers.erase(type);
        Changed();
    }

    void Run(std::map<int, Job>::iterator job, std::unique_lock<std::mutex>& guard)
    {
        Job& own = job->second; // nobody removes a running one
        own.status = Status::Running;
        own.percent = 0;
        own.stop = Job::Stop::No;
        Changed();
        const std::shared_ptr<CBackgroundTask> task = own.task;
        guard.unlock();
        const orv::Result<> result = task->Run([&](int done, int total) {
            const std::lock_guard inside(lock);
            const int percent = total > 0 ? int(int64_t(std::clamp(done, 0, total)) * 100 / total) : 0;
            if (std::exchange(own.percent, percent) != percent)
                Changed();
            return own.stop == Job::Stop::No && !isEnding;
        });
        guard.lock();
        const bool wasStopped = !result && result.error().code == ECANCELED;
        if (wasStopped && (own.stop == Job::Stop::Pause || isEnding)) {
            own.status = Status::Waiting;
            Changed();
            return;
        }
        Finish(job, wasStopped ? orv::Result<>() : result);
        ListChanged();
    }

    // At most once in a second: a thousand pictures may come at once.
    void KeepSaved()
    {
        std::unique_lock guard(lock);
        while (isUnsaved && !isEnding) {
            Save(guard);
            changed.wait_for(guard, 1s, [this] { return isEnding; });
        }
        isSaving = false;
    }
    void Save(std::unique_lock<std::mutex>& guard)
    {
        isUnsaved = false;
        std::vector<PendingPicture> pending = awayPictures;
        std::vector<DirEntryRefCountPtr> entries;
        for (const auto& [id, job] : jobs)
            if (job.IsAlive() && job.task->GetType() == Type::RipGeneration)
                entries.push_back(job.task->GetEntry());
        guard.unlock();
        for (const DirEntryRefCountPtr& entry : entries)
            pending.push_back({entry->GetAssetID(LoadMode::Loaded), entry->GetPath()});
        if (const auto written = file.Write(pending); !written)
            qWarning("the pictures that wait to be developed can't be noted: %s", written.error().message.c_str());
        guard.lock();
    }

    orv::UiPort port;
    const CPendingPicturesFile file;
    CThreadStore threads;

    std::mutex lock; // guards what follows
    std::condition_variable changed;
    int lastId = 0;
    std::map<int, Job> jobs;                    // by id, so in their order
    std::unordered_map<uint32_t, int> pictures; // the newest job that develops each, by entry
    std::set<Type> workers;
    int holds = 0;
    bool isPaused = false, isEnding = false, isNewsOnItsWay = false;
    bool isRestored = false, isUnsaved = false, isSaving = false;
    std::vector<PendingPicture> awayPictures; // their drives aren't connected
};

CBackgroundEngine* CBackgroundEngine::Instance()
{
    return s_engine;
}

CBackgroundEngine::CBackgroundEngine(CDataManager& dataManager)
    : m_state(std::make_shared<State>(dataManager, this))
{
    s_engine = this;
}

CBackgroundEngine::~CBackgroundEngine()
{
    s_engine = nullptr;
    m_state->port.Close();
    {
        const std::lock_guard lock(m_state->lock);
        m_state->isEnding = true;
        m_state->changed.notify_all();
    }
    m_state->threads.QuitAll(true);
    std::unique_lock lock(m_state->lock);
    if (m_state->isUnsaved) {
        if (!m_state->isRestored) // those of the last run go on waiting beside the new ones
            m_state->awayPictures = m_state->file.Read();
        m_state->Save(lock);
    }
    for (auto job = m_state->jobs.begin(); job != m_state->jobs.end();) // entries must go before the catalog does
        job = job->second.status == Status::Running ? std::next(job) : m_state->Remove(job);
}

void CBackgroundEngine::RestoreTasks()
{
    m_state->threads.Start(QStringLiteral("Pictures to develop"), [state = m_state](CThreadStore::CQuitThread& quit) {
        std::vector<PendingPicture> away;
        CDirRefTable found;
        for (const PendingPicture& picture : state->file.Read()) {
            if (quit.IsQuitRequested())
                return;
            const DirEntryRefCountPtr entry = state->file.Find(picture);
            if (entry && entry->IsOnUnmountedVolume())
                away.push_back(picture);
            else if (entry && entry->Exists(true) && entry->IsImage() && !entry->IsMedia())
                found.Add(entry);
        }
        const std::lock_guard lock(state->lock);
        state->awayPictures = std::move(away);
        for (const DirEntryRefCountPtr& entry : found)
            if (!state->pictures.contains(entry->GetUniqueID()))
                state->Add(std::make_shared<CRIPGenerationTask>(entry));
        state->isRestored = true;
        state->ListChanged();
        state->StartWorkers();
    });
}

int CBackgroundEngine::AddTask(std::shared_ptr<CBackgroundTask> task)
{
    const std::lock_guard lock(m_state->lock);
    if (task->GetType() == Type::RipGeneration)
        if (const auto known = m_state->pictures.find(task->GetEntry()->GetUniqueID());
            known != m_state->pictures.end())
            m_state->Cancel(m_state->jobs.find(known->second));
    const int id = m_state->Add(std::move(task));
    m_state->ListChanged();
    m_state->StartWorkers();
    return id;
}

bool CBackgroundEngine::AddRIPGenerationTask(const DirEntryRefCountPtr& picture)
{
    // An archive takes no preview, and what waits is noted by name: also what is private.
    return picture && picture->GetCapabilities().isFileSystem && AddTask(std::make_shared<CRIPGenerationTask>(picture));
}

int CBackgroundEngine::AddMissingPreviews(const CDirRefTable& files, const std::stop_token& quit)
{
    int count = 0;
    for (const DirEntryRefCountPtr& file : files) {
        if (quit.stop_requested())
            break;
        const DirEntryRefCountPtr picture = file->IsLink() ? file->GetLinkTarget() : file;
        if (picture && picture->IsImage() && !picture->CanSave() && picture->IsDeveloped(LoadMode::CatalogOrFile)
            && CDevelopOutputController::FindDevelopedVariant(picture).isEmpty())
            count += AddRIPGenerationTask(picture);
    }
    return count;
}

void CBackgroundEngine::DuplicateRIPTask(const DirEntryRefCountPtr& source, const DirEntryRefCountPtr& copy)
{
    if (GetTaskId(source) >= 0)
        AddRIPGenerationTask(copy);
}

void CBackgroundEngine::CancelTask(int id)
{
    const std::lock_guard lock(m_state->lock);
    if (const auto job = m_state->jobs.find(id); job != m_state->jobs.end()) {
        m_state->Cancel(job);
        m_state->ListChanged();
    }
}

void CBackgroundEngine::CancelAllTasks()
{
    const std::lock_guard lock(m_state->lock);
    for (auto job = m_state->jobs.begin(); job != m_state->jobs.end();) {
        const CBackgroundTask& task = *job->second.task;
        const bool canGo = task.CanCancel() || !job->second.IsAlive(); // what has failed only stands in the list
        job = task.GetType() == Type::Import || !canGo ? std::next(job) : m_state->Cancel(job);
    }
    m_state->ListChanged();
}

void CBackgroundEngine::CancelTasksOfEntries(const CDirRefTable& deleted)
{
    std::unordered_set<uint32_t> ids;
    for (const DirEntryRefCountPtr& entry : deleted)
        ids.insert(entry->GetUniqueID());
    std::vector<std::pair<int, DirEntryRefCountPtr>> candidates;
    {
        const std::lock_guard lock(m_state->lock);
        for (const auto& [id, job] : m_state->jobs)
            if (job.task->GetType() == Type::RipGeneration && IsBelow(job.task->GetEntry(), ids))
                candidates.emplace_back(id, job.task->GetEntry());
    }
    for (const auto& [id, entry] : candidates)
        if (!entry->Exists(true)) // else it has moved, and its task with it
            CancelTask(id);
}

void CBackgroundEngine::RestartRIPTaskForEntries(const CDirRefTable& changed)
{
    if (s_isTaskThread) // the news is of the pixels that the task has just stored
        return;
    const std::lock_guard lock(m_state->lock);
    for (const DirEntryRefCountPtr& entry : changed)
        if (const auto known = m_state->pictures.find(entry->GetUniqueID()); known != m_state->pictures.end())
            if (State::Job& job = m_state->jobs[known->second];
                job.status == Status::Running && job.stop == State::Job::Stop::No)
                job.stop = State::Job::Stop::Pause;
}

void CBackgroundEngine::RefreshDescription(const DirEntryRefCountPtr& renamed)
{
    const std::lock_guard lock(m_state->lock);
    if (renamed->IsFolder() ? !m_state->pictures.empty() : m_state->pictures.contains(renamed->GetUniqueID()))
        m_state->ListChanged();
}

// ---- Pausing

void CBackgroundEngine::Pause()
{
    const std::lock_guard lock(m_state->lock);
    m_state->isPaused = true;
    m_state->PausePictures();
    m_state->Changed();
}

void CBackgroundEngine::Resume()
{
    const std::lock_guard lock(m_state->lock);
    m_state->isPaused = false;
    m_state->StartWorkers();
    m_state->Changed();
}

bool CBackgroundEngine::IsPaused() const
{
    const std::lock_guard lock(m_state->lock);
    return m_state->isPaused || m_state->holds > 0;
}

struct CBackgroundEngine::CHold::Held {
    std::shared_ptr<State> state;
};

CBackgroundEngine::CHold::CHold(CBackgroundEngine* engine)
    : m_held(std::make_shared<Held>(engine ? engine->m_state : nullptr))
{
    if (!m_held->state)
        return;
    State& state = *m_held->state;
    std::unique_lock lock(state.lock);
    ++state.holds;
    state.PausePictures();
    state.Changed();
    if (!s_isTaskThread && !orv::IsWindowsThread())
        state.changed.wait(lock, [&] { return !state.IsRunning(Type::RipGeneration); });
}

CBackgroundEngine::CHold::~CHold()
{
    if (!m_held->state)
        return;
    const std::lock_guard lock(m_held->state->lock);
    --m_held->state->holds;
    m_held->state->StartWorkers();
    m_held->state->Changed();
}

orv::Result<> CBackgroundEngine::CHold::FinishTasksOf(const CDirRefTable& pictures, const orv::Progress& progress)
{
    if (!m_held->state)
        return {};
    State& state = *m_held->state;
    for (const DirEntryRefCountPtr& picture : pictures) {
        std::unique_lock lock(state.lock);
        const auto known = state.pictures.find(picture->GetUniqueID());
        const auto job = known == state.pictures.end() ? state.jobs.end() : state.jobs.find(known->second);
        if (job == state.jobs.end() || job->second.status != Status::Waiting)
            continue;
        const int id = job->first;
        const std::shared_ptr<CBackgroundTask> task = job->second.task;
        lock.unlock();
        orv::Result<> done = task->Run(progress);
        if (!done && done.error().code == ECANCELED)
            return done; // it goes on waiting
        lock.lock();
        if (const auto still = state.jobs.find(id); still != state.jobs.end()) {
            state.Finish(still, done);
            state.ListChanged();
        }
    }
    return {};
}

// ---- Looking

std::vector<int> CBackgroundEngine::GetTaskIds(std::optional<Type> type) const
{
    const std::lock_guard lock(m_state->lock);
    std::vector<int> ids;
    for (const auto& [id, job] : m_state->jobs)
        if (!type || job.task->GetType() == *type)
            ids.push_back(id);
    return ids;
}

std::optional<BackgroundTaskInfo> CBackgroundEngine::GetTaskInfo(int id) const
{
    const std::lock_guard lock(m_state->lock);
    const auto found = m_state->jobs.find(id);
    if (found == m_state->jobs.end())
        return {};
    const auto& [task, status, percent, error, stop] = found->second;
    const bool isHeld = status == Status::Waiting && !m_state->MayRun(task->GetType());
    return BackgroundTaskInfo{task->GetType(), task->GetDescription(), isHeld ? Status::Paused : status, percent,
        task->CanCancel() || status == Status::Failed, error};
}

int CBackgroundEngine::GetTaskId(const DirEntryRefCountPtr& picture) const
{
    const std::lock_guard lock(m_state->lock);
    const auto known = picture ? m_state->pictures.find(picture->GetUniqueID()) : m_state->pictures.end();
    return known == m_state->pictures.end() || !m_state->jobs.at(known->second).IsAlive() ? -1 : known->second;
}

bool CBackgroundEngine::HasTasks(std::optional<Type> type) const
{
    const std::lock_guard lock(m_state->lock);
    return std::ranges::any_of(m_state->jobs,
        [&](const auto& job) { return job.second.IsAlive() && (!type || job.second.task->GetType() == *type); });
}

bool CBackgroundEngine::ActivateTask(int id)
{
    std::unique_lock lock(m_state->lock);
    const auto found = m_state->jobs.find(id);
    const std::shared_ptr<CBackgroundTask> task = found == m_state->jobs.end() ? nullptr : found->second.task;
    lock.unlock();
    return task && task->Activate();
}
