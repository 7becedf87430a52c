#include "tray/Hub/Idle/IdleDetectService.h"

#include <QTest>

#include <gmock/gmock.h>

#include <atomic>

using namespace std::chrono_literals;

using State = IdleDetectService::State;

namespace {

struct Person {
    std::atomic<std::chrono::milliseconds> idle{0ms};
    std::atomic<bool> hasSaver = false, isGone = false;
};

class FakeSource : public IIdleSource {
public:
    explicit FakeSource(Person& person)
        : m_person(person)
    {
    }
    std::optional<std::chrono::milliseconds> GetIdleTime() override
    {
        return m_person.isGone ? std::nullopt : std::optional(m_person.idle.load());
    }
    bool IsScreenSaverOn() override { return m_person.hasSaver; }

private:
    Person& m_person;
};

TEST(IdleDetection, TellsOfChangesAndOfAReturnAtOnce)
{
    Person person;
    std::atomic<State> state = State::Busy;
    std::atomic<int> calls = 0;
    IdleDetectService service(
        [&](State now) {
            state = now;
            ++calls;
        },
        [&] { return std::make_unique<FakeSource>(person); }, 1min);
    service.SetMonitoring(true, 1);
    const auto becomes = [&](State wanted) { return QTest::qWaitFor([&] { return state == wanted; }, 20'000); };

    person.idle = 60'000ms; // exactly as long as wanted
    service.Start();
    ASSERT_TRUE(becomes(State::Idle));
    person.idle = 59'999ms;
    ASSERT_TRUE(becomes(State::Busy)) << "it looks more often than once a minute now";
    service.Stop();
    person.hasSaver = true;
    service.Start();
    ASSERT_TRUE(becomes(State::Idle));
    EXPECT_EQ(calls, 3);
    person.hasSaver = false;
    person.isGone = true; // somebody may be there: it doesn't know any more
    ASSERT_TRUE(becomes(State::Busy));
}

} // namespace
