#include "Common/Threads/CThreadStore.h"

#include "Common/Threads/LeftThreads.h"

#include <QLoggingCategory>

#include <cstdlib>
#include <thread>

using namespace std::chrono_literals;

namespace orv {

namespace {

Q_LOGGING_CATEGORY(s_log, "orv.threads")

// A worker that is left running uses what its owner held. So only one that hangs is: where many want a processor, each
// gets its part of them, and takes as much longer.
std::chrono::duration<double> GetPatience()
{
    double running = 0;
    getloadavg(&running, 1);
    return 5s * std::clamp(running / std::max(std::thread::hardware_concurrency(), 1U), 1.0, 12.0);
}

} // namespace

void CThreadStore::CQuitThread::DetachFromStore()
{
    const std::lock_guard guard(m_lock);
    m_detached = true;
    m_changed.notify_all();
}

bool CThreadStore::CQuitThread::IsDetached()
{
    const std::lock_guard guard(m_lock);
    return m_detached;
}

bool CThreadStore::CQuitThread::WaitUntilDetached()
{
    std::unique_lock guard(m_lock);
    const bool detached = m_changed.wait_for(guard, GetPatience(), [this] { return m_detached; });
    if (!detached) {
        qCWarning(s_log) << "worker" << m_thread << "doesn't stop and is left running";
        LeaveThread();
    }
    return detached;
}

bool CThreadStore::CQuitThread::IsDetachedBy(std::chrono::steady_clock::time_point latest)
{
    std::unique_lock guard(m_lock);
    return m_changed.wait_until(guard, latest, [this] { return m_detached; });
}

ThreadId CThreadStore::Start(const QString& name, std::function<void(CQuitThread&)> body, ThreadPriority priority)
{
    const auto token = std::make_shared<CQuitThread>();
    const ThreadId thread = ThreadLib::Create(
        [token, body = std::move(body)]() mutable {
            struct Detach {
                CQuitThread& token;
                ~Detach() { token.DetachFromStore(); }
            } const detach{*token};
            // Released before the token is detached: the owner may then go, and what `body` holds may belong to it.
            std::exchange(body, nullptr)(*token);
        },
        name);
    ThreadLib::SetPriority(thread, priority);
    Add(token, thread);
    if (ThreadLib::Resume(thread))
        return thread;
    Remove(thread);
    return 0;
}

void CThreadStore::Add(const Token& token, ThreadId thread)
{
    token->m_thread = thread;
    const std::lock_guard guard(m_lock);
    m_tokens.remove_if([](const Token& listed) { return listed->IsDetached(); });
    m_tokens.push_front(token);
}

void CThreadStore::Remove(ThreadId thread)
{
    const std::lock_guard guard(m_lock);
    m_tokens.remove_if([thread](const Token& listed) { return listed->m_thread == thread; });
}

bool CThreadStore::QuitThread(ThreadId thread, bool wait)
{
    Token token;
    {
        const std::lock_guard guard(m_lock);
        const auto found = std::find_if(
            m_tokens.begin(), m_tokens.end(), [thread](const Token& listed) { return listed->m_thread == thread; });
        if (found == m_tokens.end())
            return true;
        token = *found;
    }
    token->RequestQuit();
    ThreadLib::SetPriority(thread, ThreadPriority::AboveNormal); // it reaches its next look at the token sooner
    return !wait || token->WaitUntilDetached();
}

void CThreadStore::QuitAll(bool wait)
{
    std::list<Token> tokens;
    {
        const std::lock_guard guard(m_lock);
        // Those that nobody waits for now stay listed: they may use what the store's owner holds until they end.
        tokens = wait ? std::exchange(m_tokens, {}) : m_tokens;
    }
    for (const Token& token : tokens) {
        token->RequestQuit();
        ThreadLib::SetPriority(token->m_thread, ThreadPriority::AboveNormal);
    }
    if (wait)
        for (const Token& token : tokens)
            token->WaitUntilDetached();
}

void CThreadStore::LeaveTo(CThreadStore& heir)
{
    QuitAll(false);
    const std::scoped_lock guard(m_lock, heir.m_lock);
    heir.m_tokens.remove_if([](const Token& listed) { return listed->IsDetached(); });
    heir.m_tokens.splice(heir.m_tokens.begin(), m_tokens);
}

bool CThreadStore::AwaitAll(std::chrono::milliseconds most)
{
    const auto latest = std::chrono::steady_clock::now() + most;
    std::unique_lock guard(m_lock);
    const std::list<Token> tokens = m_tokens;
    guard.unlock();
    return std::ranges::all_of(tokens, [&](const Token& token) { return token->IsDetachedBy(latest); });
}

} // namespace orv
