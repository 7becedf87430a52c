#include "Products/Mirell/OnlineClient/Private/COnlineNetStateMachine.h"

using std::chrono::seconds;

namespace {

constexpr seconds s_settleTime{3}, s_recheck{15}, s_checkTimeout{90};

} // namespace

void COnlineNetStateMachine::Enter(Step step, Clock::time_point now)
{
    m_step = step;
    m_since = now;
}

void COnlineNetStateMachine::BeginCheck(Clock::time_point now)
{
    Enter(Step::Checking, now);
    m_outcome = State::Online;
    if (m_owner.IsNetworkGone()) {
        m_outcome = State::Offline;
        Enter(Step::Settling, now);
    }
    m_owner.StartPing(); // a service in the house answers without the internet
}

void COnlineNetStateMachine::RequestCheck(Clock::time_point now)
{
    if (m_step != Step::Checking)
        BeginCheck(now);
}

// Many requests wait then, one after the other: each would put off the announcement.
void COnlineNetStateMachine::NoteSilence(Clock::time_point now)
{
    if (m_step != Step::Settling || m_outcome != State::Offline)
        RequestCheck(now);
}

void COnlineNetStateMachine::PingResult(bool isReachable, Clock::time_point now)
{
    const State outcome = isReachable ? State::Online : State::Offline;
    if (m_step == Step::Checking || (m_step == Step::Settling && outcome != m_outcome)) {
        m_outcome = outcome;
        Enter(Step::Settling, now);
    }
}

void COnlineNetStateMachine::Tick(Clock::time_point now)
{
    const auto passed = now - m_since;
    if (m_step == Step::Settling && passed >= s_settleTime) {
        if (m_outcome == State::Offline && m_owner.HasAnsweredSince(m_since))
            m_outcome = State::Online; // it is back already
        m_owner.SetStateAndNotify(m_outcome);
        Enter(m_outcome == State::Offline ? Step::Offline : Step::Idle, now);
    } else if ((m_step == Step::Checking && passed > s_checkTimeout)
        || (m_step == Step::Offline && passed >= s_recheck)) {
        BeginCheck(now);
    }
}
