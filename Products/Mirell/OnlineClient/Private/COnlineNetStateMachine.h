// COnlineNetStateMachine: decides when to ask the service, and when its answer is believed.
//
// An answer has to stand for three seconds before anybody hears of it, since networks flicker. One thread uses it.
#pragma once

#include "Products/Mirell/OnlineClient/COnlineNetworkStateManager.h"

class COnlineNetStateMachine {
public:
    using Clock = std::chrono::steady_clock;
    using State = COnlineNetworkStateManager::State;

    class IOwner {
    public:
        virtual ~IOwner() = default;
        virtual void SetStateAndNotify(State state) = 0;
        virtual void StartPing() = 0;                              // its result comes as PingResult
        virtual bool IsNetworkGone() = 0;                          // as the system thinks
        virtual bool HasAnsweredSince(Clock::time_point time) = 0; // the service, to a transfer
    };
    explicit COnlineNetStateMachine(IOwner& owner)
        : m_owner(owner)
    {
    }

    void RequestCheck(Clock::time_point now);
    void NoteSilence(Clock::time_point now);
    void PingResult(bool isReachable, Clock::time_point now);
    void GoOffline(Clock::time_point now) { Enter(Step::Offline, now); } // somebody else found out
    void Tick(Clock::time_point now);

private:
    enum class Step { Idle, Checking, Settling, Offline };
    void Enter(Step step, Clock::time_point now);
    void BeginCheck(Clock::time_point now);

    IOwner& m_owner;
    Step m_step = Step::Idle;
    Clock::time_point m_since;
    State m_outcome = State::Online; // what the check points to
};
