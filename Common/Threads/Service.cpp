#include "Common/Threads/Service.h"

#include <QLoggingCategory>

#include <limits>

namespace orv {

namespace {
Q_LOGGING_CATEGORY(s_log, "orv.threads")

size_t WorkerBound(Service::Model model, int workers)
{
    if (model == Service::Model::SingleThreaded)
        return 1;
    if (model == Service::Model::UnboundedNonpool)
        return std::numeric_limits<size_t>::max();
    return workers > 0 ? static_cast<size_t>(workers) : 20;
}
} // namespace

void Service::Call::Reply(int result)
{
    const std::lock_guard guard(m_lock);
    if (!m_result)
        m_result = result;
    m_replied.notify_all();
}

int Service::Call::WaitForReply()
{
    std::unique_lock guard(m_lock);
    m_replied.wait(guard, [this] { return m_result.has_value(); });
    return *m_result;
}

Service::Service(QString name, Model model, int workers)
    : m_name(std::move(name))
    , m_model(model)
    , m_bound(WorkerBound(model, workers))
{
}

Service::~Service()
{
    Shutdown();
}

bool Service::Start()
{
    {
        const std::lock_guard guard(m_lock);
        if (m_state != State::Idle)
            return false;
        m_state = State::Running;
    }
    if (!OnStart()) {
        Shutdown();
        return false;
    }

    const std::lock_guard guard(m_lock);
    const size_t fromTheStart = m_model == Model::StaticPool ? m_bound : m_model == Model::SingleThreaded ? 1 : 0;
    while (m_serving < fromTheStart && AddWorker()) { } // when threads are short, requests try again
    return true;
}

bool Service::IsStarted() const
{
    const std::lock_guard guard(m_lock);
    return m_state != State::Idle;
}

int Service::Request(Message& message)
{
    const auto call = std::make_shared<Call>(message);
    {
        const std::lock_guard guard(m_lock);
        if (m_state != State::Running)
            return 0;
        m_waiting.push_back(call);
        if (m_waiting.size() > m_free && m_serving < m_bound && !AddWorker() && m_serving == 0) {
            m_waiting.pop_back(); // no thread to be had, and none that could take it later
            return 0;
        }
        m_changed.notify_one();
    }
    return call->WaitForReply();
}

bool Service::Stop()
{
    {
        const std::lock_guard guard(m_lock);
        if (m_state != State::Running)
            return false;
        m_state = State::Stopping;
        m_changed.notify_all();
    }
    OnStop();
    return true;
}

void Service::Shutdown()
{
    std::vector<ThreadId> threads;
    {
        const std::lock_guard guard(m_lock);
        if (m_state == State::Idle)
            return;
        m_state = State::Stopping;
        for (const auto& call : m_waiting)
            call->Reply(0);
        m_waiting.clear();
        threads.swap(m_threads);
        m_changed.notify_all();
    }
    OnShutdown();
    for (const ThreadId thread : threads)
        ThreadLib::Wait(thread);

    const std::lock_guard guard(m_lock);
    m_state = State::Idle;
}

bool Service::AddWorker()
{
    std::erase_if(m_threads, [](ThreadId thread) { return !ThreadLib::Exists(thread); });
    const ThreadId thread = ThreadLib::Create([this] { Work(); }, m_name);
    if (!ThreadLib::Resume(thread))
        return false;
    m_threads.push_back(thread);
    ++m_serving;
    return true;
}

void Service::Work()
{
    OnWorkerBegin();
    const bool stays = m_model != Model::UnboundedNonpool && m_model != Model::BoundedNonpool;
    std::unique_lock guard(m_lock);
    for (;;) {
        if (stays) {
            ++m_free;
            m_changed.wait(guard, [this] { return !m_waiting.empty() || m_state != State::Running; });
            --m_free;
        }
        if (m_waiting.empty())
            break;

        const auto call = m_waiting.front();
        m_waiting.pop_front();
        guard.unlock();
        call->Reply(Handle(call));
        guard.lock();
    }
    --m_serving; // under the lock that found nothing waiting: the next request starts a new worker
    guard.unlock();
    OnWorkerEnd();
}

int Service::Handle(const std::shared_ptr<Call>& call)
{
    try {
        return HandleMessage(call);
    } catch (const std::exception& error) {
        qCCritical(s_log) << "a request of" << m_name << "failed:" << error.what();
        return 0;
    }
}

} // namespace orv
