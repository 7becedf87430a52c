#include "Products/Mirell/OnlineClient/COnlineNetworkStateManager.h"

#include "Products/Mirell/OnlineClient/Private/COnlineNetStateMachine.h"

#include <QNetworkInterface>

#include <thread>

using namespace std::chrono_literals;

namespace {

// Asked of the kernel: the desktop's own service for this may be missing, or take seconds to answer.
bool HasNetwork()
{
    return std::ranges::any_of(QNetworkInterface::allInterfaces(), [](const QNetworkInterface& network) {
        return network.flags().testFlags(QNetworkInterface::IsUp | QNetworkInterface::IsRunning)
            && !network.flags().testFlag(QNetworkInterface::IsLoopBack) && !network.addressEntries().isEmpty();
    });
}

} // namespace

struct COnlineNetworkStateManager::Private
    : COnlineNetStateMachine::IOwner
    , std::enable_shared_from_this<Private> {
    using Clock = COnlineNetStateMachine::Clock;

    explicit Private(std::shared_ptr<IOnlineMethods> theMethods)
        : methods(std::move(theMethods))
    {
    }

    void Work(const std::stop_token& stop);
    void Post(std::optional<bool>& slot, bool value); // the worker sees the last one of each kind
    void Set(State newState, bool notify);

    void SetStateAndNotify(State newState) override { Set(newState, true); }
    void StartPing() override;
    bool IsNetworkGone() override { return isNetworkGone; }
    bool HasAnsweredSince(Clock::time_point time) override { return methods->GetLastAnswer() > time; }

    const std::shared_ptr<IOnlineMethods> methods;
    bool isNetworkGone = false; // only for the worker

    std::mutex lock; // guards what follows
    std::condition_variable_any changed;
    std::optional<bool> wentOffline, recheck, silence, pinged;
    State state = State::Online;
    std::time_t since = std::time(nullptr);
    std::vector<std::pair<const void*, Listener>> listeners;

    std::jthread worker; // belongs to the window's thread
};

void COnlineNetworkStateManager::Private::Post(std::optional<bool>& slot, bool value)
{
    const std::lock_guard guard(lock);
    slot = value;
    changed.notify_all();
}

void COnlineNetworkStateManager::Private::Set(State newState, bool notify)
{
    Change change;
    std::vector<std::pair<const void*, Listener>> copy;
    {
        const std::lock_guard guard(lock);
        change = {newState, std::time(nullptr), state, since};
        state = newState;
        since = change.time;
        if (notify && change.state != change.oldState)
            copy = listeners;
    }
    for (const auto& [owner, listener] : copy)
        listener(change);
}

void COnlineNetworkStateManager::Private::StartPing()
{
    if (!methods->IsSignedIn()) { // nobody misses it
        Post(pinged, true);
        return;
    }
    methods->Ping(
        [weak = weak_from_this()](bool isReachable) {
            if (const auto self = weak.lock())
                self->Post(self->pinged, isReachable);
        },
        8s);
}

void COnlineNetworkStateManager::Private::Work(const std::stop_token& stop)
{
    COnlineNetStateMachine machine(*this);
    isNetworkGone = !HasNetwork();
    while (!stop.stop_requested()) {
        std::unique_lock guard(lock);
        changed.wait_for(guard, stop, 2s, [this] { return wentOffline || recheck || silence || pinged; });
        const auto offline = std::exchange(wentOffline, {}), check = std::exchange(recheck, {}),
                   silent = std::exchange(silence, {}), result = std::exchange(pinged, {});
        guard.unlock();
        if (stop.stop_requested())
            break;
        const bool isGone = !HasNetwork(), hasChanged = std::exchange(isNetworkGone, isGone) != isGone;
        const Clock::time_point now = Clock::now();
        if (offline)
            machine.GoOffline(now);
        if (check || hasChanged)
            machine.RequestCheck(now);
        if (silent)
            machine.NoteSilence(now);
        if (result)
            machine.PingResult(*result, now);
        machine.Tick(now); // also when somebody calls all the time
    }
}

COnlineNetworkStateManager::COnlineNetworkStateManager(std::shared_ptr<IOnlineMethods> methods)
    : m_d(std::make_shared<Private>(std::move(methods)))
{
}

COnlineNetworkStateManager::~COnlineNetworkStateManager()
{
    Stop();
}

bool COnlineNetworkStateManager::Start()
{
    if (m_d->worker.joinable())
        return false;
    m_d->worker = std::jthread([d = m_d.get()](const std::stop_token& stop) { d->Work(stop); });
    return true;
}

void COnlineNetworkStateManager::Stop()
{
    m_d->worker = {}; // waits for it
}

COnlineNetworkStateManager::State COnlineNetworkStateManager::GetState() const
{
    const std::lock_guard guard(m_d->lock);
    return m_d->state;
}

void COnlineNetworkStateManager::RequestCheck()
{
    m_d->Post(m_d->recheck, true);
}

void COnlineNetworkStateManager::NoteSilence()
{
    m_d->Post(m_d->silence, true);
}

void COnlineNetworkStateManager::SetState(State state, bool notify)
{
    m_d->Set(state, notify);
    m_d->Post(m_d->wentOffline, true);
}

void COnlineNetworkStateManager::AddListener(const void* owner, Listener listener)
{
    const std::lock_guard guard(m_d->lock);
    if (std::ranges::find(m_d->listeners, owner, &std::pair<const void*, Listener>::first) == m_d->listeners.end())
        m_d->listeners.emplace_back(owner, std::move(listener));
}

bool COnlineNetworkStateManager::RemoveListener(const void* owner)
{
    const std::lock_guard guard(m_d->lock);
    return std::erase_if(m_d->listeners, [&](const auto& entry) { return entry.first == owner; }) > 0;
}
