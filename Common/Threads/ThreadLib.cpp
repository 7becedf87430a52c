#include "Common/Threads/ThreadLib.h"

#include <QLoggingCategory>

#include <pthread.h>
#include <sys/resource.h>
#include <unistd.h>

#include <array>
#include <atomic>
#include <condition_variable>
#include <thread>

namespace orv::ThreadLib {

namespace {

Q_LOGGING_CATEGORY(s_log, "orv.threads")

struct ThreadRecord {
    std::function<void()> body; // empty once it runs
    QString name;
    ThreadPriority priority = ThreadPriority::Normal;
    pid_t systemId = 0; // 0 until it runs
};

struct ThreadTable {
    std::mutex lock; // guards the records
    std::condition_variable ended;
    std::unordered_map<ThreadId, ThreadRecord> records;
};

// Neighbouring threads have different tables, so that nobody waits for a lock that a thread of low priority holds: on a
// busy machine such a thread is put aside for seconds, and the window's thread would be too.
// Never destroyed: a worker may still end while the program's static objects go.
ThreadTable& TableOf(ThreadId thread)
{
    static auto* const tables = new std::array<ThreadTable, 64>;
    return (*tables)[thread % tables->size()];
}

std::atomic<ThreadId> s_lastId = 0;
thread_local ThreadId s_currentId = 0;

void ApplyPriority(pid_t systemId, ThreadPriority priority)
{
    constexpr std::array niceness{15, 5, 0, -2, -5};
    setpriority(PRIO_PROCESS, static_cast<id_t>(systemId), niceness[static_cast<size_t>(priority)]);
}

void ApplyName(const QString& name)
{
    pthread_setname_np(pthread_self(), name.toUtf8().left(15).constData()); // the system keeps 15 bytes
}

void Run(ThreadId thread, const std::function<void()>& body)
{
    s_currentId = thread;
    ThreadTable& table = TableOf(thread);
    ThreadPriority priority{};
    {
        const std::lock_guard guard(table.lock);
        ThreadRecord& record = table.records[thread];
        record.systemId = gettid();
        ApplyName(record.name);
        priority = record.priority;
    }
    // Without the lock: on a busy machine a thread that becomes less important is put aside at once, for seconds.
    if (priority != ThreadPriority::Normal)
        ApplyPriority(gettid(), priority);

    QString failure;
    try {
        body();
    } catch (const std::exception& error) {
        failure = QString::fromUtf8(error.what());
    } catch (...) {
        failure = QStringLiteral("unknown exception");
    }

    const std::lock_guard guard(table.lock);
    if (!failure.isEmpty())
        qCCritical(s_log) << "thread" << table.records[thread].name << "ended by" << failure;
    table.records.erase(thread);
    table.ended.notify_all();
}

} // namespace

ThreadId Create(std::function<void()> body, const QString& name)
{
    const ThreadId thread = ++s_lastId;
    ThreadTable& table = TableOf(thread);
    const std::lock_guard guard(table.lock);
    table.records[thread] = {std::move(body), name};
    return thread;
}

bool Resume(ThreadId thread)
{
    ThreadTable& table = TableOf(thread);
    const std::lock_guard guard(table.lock);
    const auto record = table.records.find(thread);
    if (record == table.records.end() || !record->second.body)
        return false;

    try {
        // The function moves into the thread: what it holds is released there, before the thread counts as ended.
        std::thread([thread, body = std::exchange(record->second.body, nullptr)]() mutable {
            Run(thread, [&body] { std::exchange(body, nullptr)(); });
        }).detach();
        return true;
    } catch (const std::system_error& error) {
        qCCritical(s_log) << "no thread for" << record->second.name << error.what();
        table.records.erase(record);
        table.ended.notify_all();
        return false;
    }
}

bool SetName(ThreadId thread, const QString& name)
{
    ThreadTable& table = TableOf(thread);
    const std::lock_guard guard(table.lock);
    const auto record = table.records.find(thread);
    if (record == table.records.end())
        return false;

    record->second.name = name;
    if (thread == s_currentId)
        ApplyName(name);
    return true;
}

bool SetPriority(ThreadId thread, ThreadPriority priority)
{
    ThreadTable& table = TableOf(thread);
    const std::lock_guard guard(table.lock);
    const auto record = table.records.find(thread);
    if (record == table.records.end())
        return false;

    record->second.priority = priority;
    if (record->second.systemId)
        ApplyPriority(record->second.systemId, priority);
    return true;
}

bool Exists(ThreadId thread)
{
    ThreadTable& table = TableOf(thread);
    const std::lock_guard guard(table.lock);
    return table.records.contains(thread);
}

bool Wait(ThreadId thread, std::chrono::milliseconds timeout)
{
    ThreadTable& table = TableOf(thread);
    std::unique_lock guard(table.lock);
    return table.ended.wait_for(guard, timeout, [&] { return !table.records.contains(thread); });
}

void Wait(ThreadId thread)
{
    ThreadTable& table = TableOf(thread);
    std::unique_lock guard(table.lock);
    table.ended.wait(guard, [&] { return !table.records.contains(thread); });
}

ThreadId GetCurrentId()
{
    if (!s_currentId)
        s_currentId = ++s_lastId;
    return s_currentId;
}

} // namespace orv::ThreadLib
