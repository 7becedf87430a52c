#include "Common/Threads/CancellableTaskRunner.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/MessageTarget.h"
#include "Common/Threads/OnSeveralThreads.h"
#include "Common/Threads/Parallel.h"
#include "Common/Threads/Service.h"

#include <gmock/gmock.h>

#include <latch>
#include <thread>

using namespace orv;
using namespace std::chrono_literals;

namespace {

TEST(ThreadLib, RunsAfterResumeAndSurvivesExceptions)
{
    std::atomic<int> runs = 0;
    const ThreadId thread = ThreadLib::Create([&] {
        ++runs;
        throw std::runtime_error("expected by this test");
    });
    EXPECT_FALSE(ThreadLib::Wait(thread, 1ms)); // created, not running
    EXPECT_TRUE(ThreadLib::SetPriority(thread, ThreadPriority::Lowest));
    EXPECT_TRUE(ThreadLib::Resume(thread));
    ThreadLib::Wait(thread);
    EXPECT_EQ(runs, 1);
    EXPECT_FALSE(ThreadLib::Exists(thread));
    EXPECT_FALSE(ThreadLib::Resume(thread));
}

TEST(ThreadStore, StopsWorkersThatSleepAndFreesWhatTheyHeld)
{
    CThreadStore store;
    auto held = std::make_shared<int>(1);
    for (int i = 0; i < 3; ++i)
        ASSERT_NE(store.Start("sleeper",
                      [held](CThreadStore::CQuitThread& quit) {
                          std::mutex lock;
                          std::unique_lock guard(lock);
                          std::condition_variable_any().wait(guard, quit.GetStopToken(), [] { return false; });
                      }),
            0U);
    store.QuitAll(true);
    EXPECT_EQ(held.use_count(), 1);
    EXPECT_TRUE(store.QuitThread(12345, true)); // nobody there: nothing to wait for
}

TEST(ThreadStore, WaitsAtItsEndForWorkersThatWereToldToStopEarlier)
{
    const auto hasEnded = std::make_shared<std::atomic<bool>>(false);
    {
        CThreadStore store;
        store.Start(QStringLiteral("Slow to stop"), [hasEnded](CThreadStore::CQuitThread&) {
            QThread::msleep(100);
            *hasEnded = true;
        });
        store.QuitAll(false);
    }
    EXPECT_TRUE(*hasEnded);
}

TEST(ThreadStore, LeavesWorkersThatOutliveItToAnother)
{
    CThreadStore heir;
    const auto answer = std::make_shared<std::latch>(1);
    {
        CThreadStore store;
        store.Start(QStringLiteral("Held"), [answer](CThreadStore::CQuitThread&) { answer->wait(); });
        store.LeaveTo(heir);
    }
    EXPECT_FALSE(heir.AwaitAll(10ms));
    answer->count_down();
    EXPECT_TRUE(heir.AwaitAll(1min));
}

struct AddMsg {
    int value = 0;
};

TEST(UiPort, CarriesCallsUntilTheWindowGoes)
{
    auto window = std::make_unique<QObject>();
    const UiPort port(window.get());
    MessageTarget target;
    int sum = 0;
    target.OnMsg<AddMsg>([&](AddMsg& message) { sum += message.value; });

    std::atomic<int> answer = -1;
    std::thread worker([&] {
        target.Post(port, AddMsg{40});
        answer = port.Ask([&] { sum += 2; });
    });
    while (answer < 0)
        QCoreApplication::processEvents();
    worker.join();
    EXPECT_EQ(sum, 42);
    EXPECT_EQ(answer, 1);

    // The window closes while a worker waits for its answer.
    std::latch asking(1);
    std::thread waiting([&] {
        asking.count_down();
        answer = port.Ask([&] { sum = 0; });
    });
    asking.wait();
    UiPort(port).Close();
    waiting.join();
    window.reset();
    EXPECT_EQ(answer, 0);
    EXPECT_FALSE(port.Post([] {}));
    EXPECT_EQ(sum, 42);
}

TEST(ParallelRows, CoversEachRowOnceAndStops)
{
    std::vector<std::atomic<int>> rows(1000);
    EXPECT_TRUE(ParallelRows(1000, 7, [&](int first, int end) {
        for (; first < end; ++first)
            ++rows[static_cast<size_t>(first)];
    }));
    EXPECT_THAT(rows, testing::Each(testing::Truly([](const auto& count) { return count == 1; })));
    EXPECT_FALSE(ParallelRows(
        100'000, 1, [](int, int) {}, [](int, int) { return false; }));
    EXPECT_THROW((void)ParallelRows(10, 1, [](int, int) { throw std::runtime_error("x"); }), std::runtime_error);

    std::atomic<int> next = 0;
    const auto failsOnce = [&next] {
        if (next++ == 2)
            throw std::runtime_error("x");
    };
    EXPECT_THROW(OnSeveralThreads(4, failsOnce), std::runtime_error);
    EXPECT_EQ(next, 4) << "the others went on";
}

struct SquareRequest : Service::Message {
    int value;
    explicit SquareRequest(int number)
        : Message(100)
        , value(number)
    {
    }
};

class CSquares : public Service {
public:
    using Service::Service;
    ~CSquares() override { Shutdown(); }

    std::atomic<int> m_running = 0, m_most = 0, m_after = 0;

protected:
    int HandleMessage(const std::shared_ptr<Call>& call) override
    {
        const int running = ++m_running;
        for (int most = m_most; most < running && !m_most.compare_exchange_weak(most, running);) { }
        std::this_thread::sleep_for(2ms);
        const int value = static_cast<SquareRequest&>(call->message).value;
        --m_running;
        if (value == 0)
            throw std::runtime_error("expected by this test");
        if (value % 2) {
            call->Reply(value * value); // the caller goes on; the service has more to do
            ++m_after;
            return -1;
        }
        return value * value;
    }
};

TEST(Service, AnswersEveryCallerWithinItsBound)
{
    const struct {
        Service::Model model;
        int most;
    } cases[] = {
        {Service::Model::SingleThreaded, 1},
        {Service::Model::UnboundedNonpool, 12},
        {Service::Model::BoundedNonpool, 3},
        {Service::Model::StaticPool, 3},
        {Service::Model::BoundedDynamicPool, 3},
    };
    for (const auto& [model, most] : cases) {
        SCOPED_TRACE(static_cast<int>(model));
        CSquares service("squares", model, 3);
        SquareRequest early(2);
        EXPECT_EQ(service.Request(early), 0);
        ASSERT_TRUE(service.Start());
        EXPECT_FALSE(service.Start());
        std::vector<std::thread> callers;
        std::atomic<int> right = 0;
        for (int i = 0; i < 12; ++i)
            callers.emplace_back([&, i] {
                SquareRequest request(i);
                right += service.Request(request) == i * i;
            });
        for (auto& caller : callers)
            caller.join();
        EXPECT_EQ(right, 12);
        EXPECT_LE(service.m_most, most);
        EXPECT_TRUE(service.Stop());
        EXPECT_EQ(service.Request(early), 0);
        service.Shutdown();
        EXPECT_EQ(service.m_after, 6);
        EXPECT_TRUE(service.Start()); // again
        EXPECT_EQ(service.Request(early), 4);
    }
}

TEST(CancellableTaskRunner, OnlyTheLatestTaskGoesToItsEnd)
{
    std::atomic<int> stopped = 0, finished = 0;
    {
        CancellableTaskRunner runner;
        const auto untilStopped = [&](const std::stop_token& stop) {
            while (!stop.stop_requested())
                std::this_thread::yield();
            ++stopped;
        };
        runner.Run(untilStopped);
        runner.Run(untilStopped);
        std::latch ran(1);
        runner.Run([&](const std::stop_token& stop) {
            finished += !stop.stop_requested();
            ran.count_down();
        });
        ran.wait();
    }
    EXPECT_EQ(stopped, 2);
    EXPECT_EQ(finished, 1);
}

} // namespace
