// CTransferList: the jobs of one direction, from their adding to their end.
//
// A job waits until fewer than the allowed number run, and then has a worker to itself. Any thread may call it. No
// callback comes while the lock is held.
#pragma once

#include "Products/Mirell/OnlineClient/COnlineClientContext.h"
#include "Products/Mirell/OnlineClient/OnlineText.h"
#include "Products/Mirell/OnlineClient/Private/CTransferAdmin.h"

#include <QThreadPool>

// What both directions share.
struct TransferPlace {
    explicit TransferPlace(COnlineClientContext& client)
        : context(client)
    {
    }

    COnlineClientContext& context;
    CConnectionPool connections;
    std::atomic<bool> isRunning = true; // what waits may begin

    std::mutex hookLock; // guards the next
    std::function<void(TransferError, OnlineProblem)> hook;
};

template<typename Job, typename Admin>
class CTransferList {
public:
    explicit CTransferList(TransferPlace& place)
        : m_place(place)
    {
        m_workers.setMaxThreadCount(1000); // m_most decides
    }
    void Stop()
    {
        std::vector<uint64_t> keys;
        {
            const std::lock_guard guard(m_lock);
            m_isClosed = true;
            for (const auto& [key, entry] : m_jobs)
                keys.push_back(key);
        }
        Cancel(keys);
        m_workers.waitForDone();
    }

    bool Add(std::span<Job> jobs)
    {
        const COLMSession session = m_place.context.GetLogin().GetSession();
        if (!session.IsSignedIn() || jobs.empty())
            return false;
        const std::lock_guard guard(m_lock);
        for (Job& job : jobs) {
            const bool begins = m_active.size() < m_most + s_ahead;
            if (m_isClosed || (!begins && m_waiting.size() >= s_mostWaiting))
                return false;
            job.key = ++m_lastKey;
            job.state = TransferState::Waiting;
            job.error = TransferError::None;
            job.problem = OnlineProblem::None;
            job.queuedAt = FormatTimeAsOnlineTime(std::time(nullptr));
            auto entry = std::make_shared<Entry>(Entry{.job = job, .userId = session.userId});
            m_jobs.emplace(job.key, entry);
            if (begins)
                Begin(entry);
            else
                m_waiting.push_back(entry);
            job.state = entry->job.state;
        }
        return true;
    }

    void Cancel(std::span<const uint64_t> keys)
    {
        const std::lock_guard guard(m_lock);
        std::vector<EntryPtr> waited;
        for (const uint64_t key : keys) {
            const auto found = m_jobs.find(key);
            if (found == m_jobs.end() || found->second->stop.stop_requested())
                continue;
            found->second->stop.request_stop();
            ++m_removals;
            if (found->second->job.state == TransferState::Waiting)
                waited.push_back(found->second);
        }
        if (waited.empty())
            return;
        std::erase_if(m_waiting, [](const EntryPtr& entry) { return entry->stop.stop_requested(); });
        m_workers.start([this, waited = std::move(waited)] {
            for (const EntryPtr& entry : waited)
                End(entry, {TransferState::Cancelled, TransferError::Cancelled, OnlineProblem::Cancelled});
        });
    }

    // What travels fails, since nobody answers; what comes later tries again.
    void LoseConnection()
    {
        std::stop_source lost;
        {
            const std::lock_guard guard(m_lock);
            lost = std::exchange(m_connection, {});
        }
        lost.request_stop();
    }

    [[nodiscard]] std::vector<Job> GetActive() const
    {
        const std::lock_guard guard(m_lock);
        std::vector<Job> jobs;
        for (const EntryPtr& entry : m_active)
            jobs.push_back(entry->job);
        return jobs;
    }
    bool Get(uint64_t key, Job& job) const
    {
        const std::lock_guard guard(m_lock);
        const auto found = m_jobs.find(key);
        if (found != m_jobs.end())
            job = found->second->job;
        return found != m_jobs.end();
    }

    void SetMost(int count)
    {
        const std::lock_guard guard(m_lock);
        m_most = static_cast<size_t>(std::max(count, 1));
        m_left.notify_all();
    }

    // Those of somebody else, or of a session that has expired, wait until their user is signed in again.
    void BeginWaiting()
    {
        const COLMSession session = m_place.context.GetLogin().GetSession();
        const std::lock_guard guard(m_lock);
        while (m_place.isRunning && session.IsSignedIn() && m_active.size() < m_most + s_ahead) {
            const auto next = std::ranges::find_if(
                m_waiting, [&](const EntryPtr& entry) { return entry->userId == session.userId; });
            if (next == m_waiting.end())
                break;
            const EntryPtr entry = *next;
            m_waiting.erase(next);
            Begin(entry);
        }
        m_left.notify_all();
    }

    COnlineTransferManager::RateSample TakeRateSample()
    {
        const std::lock_guard guard(m_lock);
        return std::exchange(m_rate, {.since = std::chrono::steady_clock::now()});
    }
    [[nodiscard]] bool WaitForRemovals(std::chrono::steady_clock::time_point end) const
    {
        std::unique_lock lock(m_lock);
        return m_removed.wait_until(lock, end, [this] { return m_removals == 0; });
    }

private:
    static constexpr size_t s_mostWaiting = 20'000;
    // While others travel, one more is prepared, and one that has arrived may still be put in its place.
    static constexpr size_t s_ahead = std::is_same_v<Job, CUploadJob> ? 2 : 0;
    static constexpr int s_mostPrepared = 2; // at a time: it may take a picture's memory many times over

    struct Entry {
        Job job; // the list's lock guards it
        QString userId;
        COLMSession session{}; // while it travels
        std::stop_source stop{};
    };
    using EntryPtr = std::shared_ptr<Entry>;

    void Begin(const EntryPtr& entry) // under the lock
    {
        entry->job.state = TransferState::Active;
        m_active.push_back(entry);
        m_workers.start([this, entry] { End(entry, Run(*entry)); });
    }

    TransferEnd Run(Entry& entry)
    {
        const std::stop_token stop = entry.stop.get_token();
        Job job;
        Get(entry.job.key, job);
        const bool isReady = Prepare(job, stop);
        if (stop.stop_requested())
            return {TransferState::Cancelled, TransferError::Cancelled, OnlineProblem::Cancelled};
        if (!isReady)
            return {TransferState::Failed, TransferError::NotStarted,
                job.problem == OnlineProblem::None ? OnlineProblem::LocalFile : job.problem};
        {
            std::unique_lock lock(m_lock);
            entry.job = job;
            if (job.state == TransferState::Completed)
                return {TransferState::Completed};
            const auto mayTravel = [&] {
                entry.session = m_place.context.GetLogin().GetSession();
                return m_travelling < m_most && entry.session.IsSignedIn() && entry.session.userId == entry.userId;
            };
            if (!m_left.wait(lock, stop, mayTravel))
                return {TransferState::Cancelled, TransferError::Cancelled, OnlineProblem::Cancelled};
            ++m_travelling;
        }
        const TransferEnd end = Travel(entry, job, stop);
        if (end.problem == OnlineProblem::SessionExpired) // before the next one takes it
            m_place.context.GetLogin().NoteSessionExpired(entry.session.sessionId);
        const std::lock_guard guard(m_lock);
        --m_travelling;
        m_left.notify_all();
        return end;
    }

    bool Prepare(Job& job, const std::stop_token& stop)
    {
        {
            std::unique_lock lock(m_lock);
            if (!m_left.wait(lock, stop, [this] { return m_preparing < s_mostPrepared; }) || stop.stop_requested())
                return false;
            ++m_preparing;
        }
        const bool isReady = job.callback(job);
        const std::lock_guard guard(m_lock);
        --m_preparing;
        m_left.notify_all();
        return isReady;
    }

    [[nodiscard]] std::stop_token GetConnection() const
    {
        const std::lock_guard guard(m_lock);
        return m_connection.get_token();
    }

    TransferEnd Travel(Entry& entry, const Job& job, const std::stop_token& stop)
    {
        return Admin({.service = m_place.context.GetService(),
                         .connections = m_place.connections,
                         .session = entry.session,
                         .stop = stop,
                         .lost = GetConnection(),
                         .update =
                             [&](const std::function<void(TransferJob&)>& change) {
                                 const std::lock_guard guard(m_lock);
                                 change(entry.job);
                             },
                         .count =
                             [this](uint64_t bytes) {
                                 m_place.context.NoteAnswer();
                                 const std::lock_guard guard(m_lock);
                                 m_rate.bytes += static_cast<double>(bytes);
                             },
                         .onSilence = [this] { m_place.context.NoteSilence(); }},
            job)
            .Run();
    }

    void End(const EntryPtr& entry, const TransferEnd& end)
    {
        Job job;
        {
            const std::lock_guard guard(m_lock);
            entry->job.state = end.state;
            entry->job.error = end.error;
            entry->job.problem = end.problem;
            job = entry->job;
        }
        std::function<void(TransferError, OnlineProblem)> hook;
        {
            const std::lock_guard guard(m_place.hookLock);
            hook = m_place.hook;
        }
        if (hook)
            hook(end.error, end.problem);
        job.callback(job);
        {
            const std::lock_guard guard(m_lock);
            std::erase(m_active, entry);
            m_jobs.erase(job.key);
            if (entry->stop.stop_requested() && --m_removals == 0)
                m_removed.notify_all();
        }
        BeginWaiting();
    }

    TransferPlace& m_place;

    mutable std::mutex m_lock; // guards what follows
    mutable std::condition_variable m_removed;
    std::condition_variable_any m_left;            // somebody else isn't preparing or travelling any more
    std::unordered_map<uint64_t, EntryPtr> m_jobs; // waiting and active
    std::deque<EntryPtr> m_waiting;
    std::vector<EntryPtr> m_active;
    size_t m_most = 3, m_travelling = 0;
    uint64_t m_lastKey = 0;
    int m_preparing = 0;
    int m_removals = 0; // cancelled, and not yet ended
    bool m_isClosed = false;
    std::stop_source m_connection; // another one after each loss
    COnlineTransferManager::RateSample m_rate{.since = std::chrono::steady_clock::now()};

    QThreadPool m_workers;
};
