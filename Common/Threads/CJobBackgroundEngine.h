// CJobBackgroundEngine: works through a queue of jobs in the background, and steps aside when people need the machine.
//
//     struct ThumbnailJobInfo {
//         using Job = DirEntryRefCountPtr;
//         static uint32_t GetKey(const Job& job) { return job->GetUniqueID(); }
//     };
//     CJobBackgroundEngine<ThumbnailJobInfo> engine;
//     engine.Initialize(2, [](auto& job, const std::atomic<bool>& cancel) { ...; return JobRet::Done; });
//     engine.AddJob(entry);
//
// One job waits for each key. Nothing is forced: a job looks at its flag and answers Cancelled. Any thread may call
// everything, but Initialize and Destroy wait for the jobs, and listeners must leave the list of listeners alone.
#pragma once

#include "Common/Threads/ThreadLib.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <list>
#include <map>
#include <mutex>

namespace ORVThread {

using JobBackgroundEngineJobId = uint64_t; // 0: none

enum class JobRet { Done, Failed, Again, Skipped, Cancelled };
// After Stopped and Suspended a job that answers Cancelled is first in the queue again.
enum class CancelReason { Stopped, Suspended, Removed };

template<class Value>
struct CTrivialTypeJobInfo {
    using Job = Value;
    static const Value& GetKey(const Value& job) { return job; }
};

template<class JobInfo>
class CJobBackgroundEngine {
public:
    using Job = typename JobInfo::Job;
    using JobId = JobBackgroundEngineJobId;
    using Callback = std::function<JobRet(Job& job, const std::atomic<bool>& cancel)>;

    struct Added {
        bool isAccepted = false; // the engine runs
        bool wasQueued = false;  // a job of its key was waiting
        JobId id = 0;            // 0: nothing was added, since one of its key waits or is in work
    };
    enum class Priority { First, AtOnce }; // at once: on a thread of its own, also while suspended

    struct Listener {
        std::function<void(const Job&, JobId)> started{}, finished{};
        std::function<void()> suspended{}, resumed{};
    };

    CJobBackgroundEngine() = default;
    ~CJobBackgroundEngine() { Destroy(); }

    // `isLoading`: somebody is still filling the queue, and will call ClearLoading.
    bool Initialize(int workers, Callback callback, bool isLoading = false)
    {
        Destroy();
        const std::lock_guard lock(m_lock);
        m_callback = std::move(callback);
        m_isLoading = isLoading;
        m_isRunning = true;
        for (int i = 0; i < workers; ++i)
            m_isRunning = StartThread([this] { Work(); }) && m_isRunning;
        return m_isRunning;
    }

    // Drops what waits, and asks what is in work to stop. False when it didn't run.
    bool Stop()
    {
        const std::lock_guard lock(m_lock);
        DropAll(CancelReason::Stopped);
        m_changed.notify_all();
        return std::exchange(m_isRunning, false);
    }

    void Destroy()
    {
        Stop();
        std::unique_lock lock(m_lock);
        const std::vector<orv::ThreadId> threads = std::exchange(m_threads, {});
        lock.unlock();
        for (const orv::ThreadId thread : threads)
            orv::ThreadLib::Wait(thread);
    }
    // False: `isStuck` says that a job in work may never end. It goes on using the engine, which has to stay.
    bool Destroy(const std::function<bool(const Job&)>& isStuck)
    {
        Stop();
        std::unique_lock lock(m_lock);
        const std::vector<orv::ThreadId> threads = m_threads;
        lock.unlock();
        for (const orv::ThreadId thread : threads)
            while (!orv::ThreadLib::Wait(thread, std::chrono::milliseconds(300))) { // others end sooner
                lock.lock();
                const std::vector<JobRequest> inWork(m_inWork.begin(), m_inWork.end());
                lock.unlock();
                if (std::ranges::any_of(inWork, isStuck, &JobRequest::job))
                    return false;
            }
        return true;
    }

    // These nest.
    void Suspend()
    {
        const std::lock_guard order(m_suspendLock);
        std::unique_lock lock(m_lock);
        if (++m_suspensions > 1)
            return;
        for (RunningJob& running : m_inWork)
            if (!running.cancel)
                running.Cancel(CancelReason::Suspended);
        lock.unlock();
        Tell(&Listener::suspended);
    }
    void Resume()
    {
        const std::lock_guard order(m_suspendLock);
        std::unique_lock lock(m_lock);
        if (m_suspensions == 0 || --m_suspensions > 0)
            return;
        m_changed.notify_all();
        lock.unlock();
        Tell(&Listener::resumed);
    }

    Added AddJob(Job job, Callback callback = {})
    {
        const std::lock_guard lock(m_lock);
        const bool waits = m_places.contains(JobInfo::GetKey(job));
        if (!m_isRunning || waits || IsInWork(job))
            return {m_isRunning, waits};
        Queue({std::move(job), std::move(callback), ++m_lastId}, m_queue.end());
        return {true, false, m_lastId};
    }

    Added AddPriorityJob(Job job, Priority priority = Priority::First, Callback callback = {})
    {
        const std::lock_guard lock(m_lock);
        if (!m_isRunning || (priority == Priority::First && IsInWork(job)))
            return {m_isRunning};
        JobRequest request{std::move(job), std::move(callback), ++m_lastId};
        if (priority == Priority::First)
            return {true, PutFirst(std::move(request)), m_lastId};

        const auto running = m_inWork.emplace(m_inWork.end(), std::move(request));
        if (StartThread([this, running] { RunJob(running); }))
            return {true, false, m_lastId};
        m_inWork.erase(running);
        return {};
    }

    bool CancelJob(JobId id, CancelReason reason)
    {
        const std::lock_guard lock(m_lock);
        if (const auto waiting = std::ranges::find(m_queue, id, &JobRequest::id); waiting != m_queue.end()) {
            Take(waiting);
            return true;
        }
        const auto running = std::ranges::find(m_inWork, id, &RunningJob::id);
        if (running != m_inWork.end())
            running->Cancel(reason);
        return running != m_inWork.end();
    }

    // Of those that wait. `isObsolete` is asked under the lock.
    void DropJobsIf(const std::function<bool(const Job&)>& isObsolete)
    {
        const std::lock_guard lock(m_lock);
        for (auto waiting = m_queue.begin(); waiting != m_queue.end();)
            if (const auto place = waiting++; isObsolete(place->job))
                Take(place);
    }

    // `dropped` hears of each job that won't be done.
    void CancelAllJobs(CancelReason reason, const std::function<void(const Job&)>& dropped = {})
    {
        std::unique_lock lock(m_lock);
        std::list<JobRequest> gone = DropAll(reason);
        if (reason == CancelReason::Removed)
            gone.insert(gone.end(), m_inWork.begin(), m_inWork.end());
        lock.unlock();
        for (const JobRequest& request : gone)
            if (dropped)
                dropped(request.job);
    }

    [[nodiscard]] bool IsBusy() const
    {
        const std::lock_guard lock(m_lock);
        return m_isRunning && !m_inWork.empty();
    }
    [[nodiscard]] size_t GetJobCount() const // with those in work
    {
        const std::lock_guard lock(m_lock);
        return m_queue.size() + m_inWork.size();
    }
    [[nodiscard]] size_t GetQueuedJobCount() const
    {
        const std::lock_guard lock(m_lock);
        return m_queue.size();
    }
    [[nodiscard]] bool IsJobRunning(const Job& job) const // and not cancelled for good
    {
        const std::lock_guard lock(m_lock);
        return m_isRunning && IsInWork(job);
    }
    [[nodiscard]] bool IsJobIdRunning(JobId id) const
    {
        const std::lock_guard lock(m_lock);
        return m_isRunning && std::ranges::find(m_inWork, id, &RunningJob::id) != m_inWork.end();
    }
    [[nodiscard]] bool IsLoading() const { return m_isLoading; }
    void ClearLoading() { m_isLoading = false; }

    uint32_t AddListener(Listener listener)
    {
        const std::lock_guard lock(m_listenerLock);
        m_listeners[++m_lastSerial] = std::move(listener);
        return m_lastSerial;
    }
    bool RemoveListener(uint32_t serial) // it hears nothing afterwards
    {
        const std::lock_guard lock(m_listenerLock);
        return m_listeners.erase(serial) != 0;
    }

private:
    using Key = std::remove_cvref_t<decltype(JobInfo::GetKey(std::declval<const Job&>()))>;

    struct JobRequest {
        Job job;
        Callback callback; // empty: the engine's
        JobId id;
    };
    struct RunningJob : JobRequest {
        explicit RunningJob(JobRequest request)
            : JobRequest(std::move(request))
        {
        }
        void Cancel(CancelReason why)
        {
            reason = why;
            cancel = true;
        }
        std::atomic<bool> cancel = false;
        CancelReason reason = CancelReason::Suspended;
    };
    using Waiting = typename std::list<JobRequest>::iterator;

    // ---- under the lock

    bool StartThread(std::function<void()> body)
    {
        std::erase_if(m_threads, [](orv::ThreadId thread) { return !orv::ThreadLib::Exists(thread); });
        const orv::ThreadId thread = orv::ThreadLib::Create(std::move(body), QStringLiteral("Background jobs"));
        orv::ThreadLib::SetPriority(thread, orv::ThreadPriority::BelowNormal);
        m_threads.push_back(thread);
        return orv::ThreadLib::Resume(thread);
    }
    bool IsInWork(const Job& job) const
    {
        return std::ranges::any_of(m_inWork, [&](const RunningJob& running) {
            return running.reason == CancelReason::Suspended && JobInfo::GetKey(running.job) == JobInfo::GetKey(job);
        });
    }
    void Queue(JobRequest request, Waiting before)
    {
        const Waiting place = m_queue.insert(before, std::move(request));
        m_places[JobInfo::GetKey(place->job)] = place;
        m_changed.notify_one();
    }
    JobRequest Take(Waiting place)
    {
        m_places.erase(JobInfo::GetKey(place->job));
        JobRequest request = std::move(*place);
        m_queue.erase(place);
        return request;
    }
    bool PutFirst(JobRequest request) // true when it replaces one
    {
        const auto old = m_places.find(JobInfo::GetKey(request.job));
        const bool replaces = old != m_places.end();
        if (replaces)
            Take(old->second);
        Queue(std::move(request), m_queue.begin());
        return replaces;
    }
    std::list<JobRequest> DropAll(CancelReason reason)
    {
        for (RunningJob& running : m_inWork)
            running.Cancel(reason);
        m_places.clear();
        return std::exchange(m_queue, {});
    }

    // ---- without it

    void Work()
    {
        while (true) {
            std::unique_lock lock(m_lock);
            m_changed.wait(lock, [this] { return !m_isRunning || (m_suspensions == 0 && !m_queue.empty()); });
            if (!m_isRunning)
                return;
            const auto running = m_inWork.emplace(m_inWork.end(), Take(m_queue.begin()));
            lock.unlock();
            RunJob(running);
        }
    }
    void RunJob(typename std::list<RunningJob>::iterator running)
    {
        Tell(&Listener::started, running->job, running->id);
        Job job = running->job; // it is queued again as it was
        const JobRet result = (running->callback ? running->callback : m_callback)(job, running->cancel);
        Tell(&Listener::finished, running->job, running->id);

        const std::lock_guard lock(m_lock);
        const bool isUnfinished = running->reason == CancelReason::Suspended
            ? result == JobRet::Cancelled || result == JobRet::Again
            : running->reason == CancelReason::Stopped && result == JobRet::Cancelled;
        if (m_isRunning && isUnfinished)
            PutFirst(*running);
        m_inWork.erase(running);
    }
    template<class Hear, class... Arguments>
    void Tell(Hear Listener::*hear, const Arguments&... arguments)
    {
        const std::lock_guard lock(m_listenerLock);
        for (const auto& [serial, listener] : m_listeners)
            if (listener.*hear)
                (listener.*hear)(arguments...);
    }

    std::atomic<bool> m_isLoading = false;
    std::mutex m_suspendLock; // listeners hear of suspending and resuming in the order in which it happened

    std::mutex m_listenerLock; // guards the two below
    std::map<uint32_t, Listener> m_listeners;
    uint32_t m_lastSerial = 0;

    mutable std::mutex m_lock; // guards what follows
    std::condition_variable m_changed;
    Callback m_callback; // stays while there are threads
    bool m_isRunning = false;
    int m_suspensions = 0;
    JobId m_lastId = 0;
    std::list<JobRequest> m_queue;
    std::map<Key, Waiting> m_places;
    std::list<RunningJob> m_inWork;
    std::vector<orv::ThreadId> m_threads;
};

} // namespace ORVThread
