// COnlineNetworkStateManager: whether the online storage can be reached. What the system says of the network is only a
// hint: the service's answer to a ping decides.
//
// Any thread may call it. Listeners are called on a worker, or by whoever calls SetState.
#pragma once

#include <chrono>
#include <ctime>
#include <functional>
#include <memory>

class COnlineNetworkStateManager {
public:
    enum class State : int { Online = 0, Offline = 1 };
    struct Change {
        State state{};
        std::time_t time{};
        State oldState{};
        std::time_t oldTime{};
    };
    using Listener = std::function<void(const Change&)>;

    // What it needs of the client.
    class IOnlineMethods {
    public:
        virtual ~IOnlineMethods() = default;
        virtual void Ping(std::function<void(bool isReachable)> done, std::chrono::milliseconds timeout) = 0;
        virtual bool IsSignedIn() = 0;
        virtual std::chrono::steady_clock::time_point GetLastAnswer() = 0; // to a transfer
    };

    explicit COnlineNetworkStateManager(std::shared_ptr<IOnlineMethods> methods);
    ~COnlineNetworkStateManager(); // stops
    COnlineNetworkStateManager(const COnlineNetworkStateManager&) = delete;
    COnlineNetworkStateManager& operator=(const COnlineNetworkStateManager&) = delete;

    bool Start(); // false when it runs
    void Stop();

    [[nodiscard]] State GetState() const;
    void RequestCheck();
    void NoteSilence(); // a request waits for its answer: the same, unless it is clear by now that nobody answers
    void SetState(State state, bool notify); // it looks again after 15 seconds

    // The owner is only a name for the pair; one owner has one listener.
    void AddListener(const void* owner, Listener listener);
    bool RemoveListener(const void* owner); // a call that has begun may still end afterwards

private:
    struct Private;
    const std::shared_ptr<Private> m_d; // the workers share it
};
