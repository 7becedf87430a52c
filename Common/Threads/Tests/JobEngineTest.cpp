#include "Common/Threads/CJobBackgroundEngine.h"

#include <QTest>

#include <gmock/gmock.h>

#include <thread>

using namespace ORVThread;
using testing::ElementsAre;

namespace {

// Jobs below 0 go on until they are cancelled, the first time that they run.
class JobEngineTest : public testing::Test {
protected:
    using Engine = CJobBackgroundEngine<CTrivialTypeJobInfo<int>>;

    JobEngineTest()
    {
        engine.Initialize(1, [this](int job, const std::atomic<bool>& cancel) {
            std::unique_lock guard(lock);
            started.push_back(job);
            if (job >= 0 || std::ranges::count(started, job) > 1)
                return JobRet::Done;
            guard.unlock();
            while (!cancel)
                std::this_thread::yield();
            return JobRet::Cancelled;
        });
    }
    std::vector<int> WhenIdle()
    {
        EXPECT_TRUE(QTest::qWaitFor([&] { return engine.GetQueuedJobCount() == 0 && !engine.IsBusy(); }));
        const std::lock_guard guard(lock);
        return started;
    }
    Engine::JobId StartEndless(int job)
    {
        const Engine::JobId id = engine.AddJob(job).id;
        EXPECT_TRUE(QTest::qWaitFor([&] { return engine.IsJobIdRunning(id); }));
        return id;
    }

    std::mutex lock;
    std::vector<int> started;
    Engine engine;
};

TEST_F(JobEngineTest, KeepsOneJobForEachKeyInTheWantedOrder)
{
    engine.Suspend();
    engine.Suspend();
    for (const int job : {1, 2, 3, 2})
        engine.AddJob(job);
    EXPECT_TRUE(engine.AddPriorityJob(3).wasQueued);
    EXPECT_TRUE(engine.CancelJob(engine.AddJob(4).id, CancelReason::Removed));
    engine.Resume();
    const Engine::JobId atOnce = engine.AddPriorityJob(9, Engine::Priority::AtOnce).id;
    ASSERT_TRUE(QTest::qWaitFor([&] { return !engine.IsJobIdRunning(atOnce); }));
    EXPECT_EQ(engine.GetQueuedJobCount(), 3U);
    engine.Resume();
    EXPECT_THAT(WhenIdle(), ElementsAre(9, 3, 1, 2));
}

TEST_F(JobEngineTest, SuspendedJobsComeBackFirstAndRemovedOnesDoNot)
{
    int suspensions = 0;
    engine.AddListener({.suspended = [&] { ++suspensions; }});
    StartEndless(-1);
    EXPECT_EQ(engine.AddJob(-1).id, 0U);
    engine.AddJob(5);
    engine.Suspend();
    engine.Resume();
    EXPECT_THAT(WhenIdle(), ElementsAre(-1, -1, 5));
    EXPECT_EQ(suspensions, 1);

    StartEndless(-2);
    engine.AddJob(6);
    std::vector<int> dropped;
    engine.CancelAllJobs(CancelReason::Removed, [&](int job) { dropped.push_back(job); });
    EXPECT_THAT(dropped, ElementsAre(6, -2));
    EXPECT_THAT(WhenIdle(), ElementsAre(-1, -1, 5, -2));

    StartEndless(-3);
    engine.Destroy();
    EXPECT_FALSE(engine.AddJob(7).isAccepted);
}

TEST_F(JobEngineTest, IsFreeOfAJobThatMayNeverEnd)
{
    std::atomic<bool> isHeld = true;
    const auto wait = [&](int, const std::atomic<bool>&) {
        isHeld.wait(true);
        return JobRet::Done;
    };
    engine.AddPriorityJob(8, Engine::Priority::AtOnce, wait);
    const auto isStuck = [](int job) { return job == 8; };
    EXPECT_FALSE(engine.Destroy(isStuck));
    isHeld = false;
    isHeld.notify_all();
    EXPECT_TRUE(engine.Destroy(isStuck));
}

} // namespace
