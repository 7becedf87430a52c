#include "tray/Hub/CIndexerScheduler.h"

#include <gmock/gmock.h>

using namespace std::chrono_literals;

namespace {

struct FakeTask : CTovrinTask {
    bool isDue = false, isTaken = true;
    int launches = 0;
    bool QueryTaskToRun() override { return isDue; }
    bool LaunchTask() override { return ++launches, isTaken; }
    void UpdateOptionsFromMirell() override { }
};

struct FakeIndexer : IIndexerControl {
    bool isRunning = false, isShuttingDown = false;
    std::optional<std::chrono::milliseconds> silence;
    int launches = 0, kills = 0;
    [[nodiscard]] bool IsRunning() const override { return isRunning; }
    [[nodiscard]] bool IsShuttingDown() const override { return isShuttingDown; }
    [[nodiscard]] std::optional<std::chrono::milliseconds> GetSilence() const override { return silence; }
    bool Launch() override { return ++launches, isRunning = true; }
    void Kill() override { ++kills; }
    bool Send(orv::IndexerTask, const QByteArray&) override { return true; }
};

struct IndexerScheduler : testing::Test {
    bool isMainRunning = false, hasReceivedFiles = false, isEnabled = true;
    FakeIndexer indexer;
    FakeTask check, folders;
    CIndexerScheduler scheduler{indexer, check, folders,
        {[this] { return isMainRunning; }, [this] { return hasReceivedFiles; }, [this] { return isEnabled; }},
        [](const char*, const char*) {}};
};

TEST_F(IndexerScheduler, StartsTheIndexerOnlyWhenNobodyNeedsTheMachine)
{
    struct Case {
        const char* what;
        bool isIdle, isMainRunning, isEnabled, isDue, hasReceivedFiles, isShuttingDown, starts;
    };
    for (const Case& one : {Case{"away", true, false, true, true, false, false, true},
             Case{"at the desk", false, false, true, true, false, false, false},
             Case{"MirellDesk runs", true, true, true, true, true, false, false},
             Case{"switched off", true, false, false, true, false, false, false},
             Case{"nothing to do", true, false, true, false, false, false, false},
             Case{"pictures from a phone", false, false, false, false, true, false, true},
             Case{"the last one still ends", true, false, true, true, true, true, false}}) {
        SCOPED_TRACE(one.what);
        scheduler.OnBusy();
        indexer.isRunning = false;
        indexer.launches = 0;
        indexer.isShuttingDown = one.isShuttingDown;
        isMainRunning = one.isMainRunning;
        isEnabled = one.isEnabled;
        folders.isDue = one.isDue;
        hasReceivedFiles = one.hasReceivedFiles;
        if (one.isIdle)
            scheduler.OnIdle();
        else
            scheduler.OnAlarm();
        EXPECT_EQ(indexer.launches, one.starts);
        EXPECT_EQ(scheduler.IsAlarmPaused(), one.starts); // else it tries again in a minute
    }
}

TEST_F(IndexerScheduler, HandsOutTheCheckFirstAndThenFolderByFolder)
{
    check.isDue = folders.isDue = true;
    scheduler.OnIdle();
    scheduler.OnCrawlerStarted();
    EXPECT_EQ(check.launches, 1);
    EXPECT_EQ(folders.launches, 0);
    check.isDue = false;
    scheduler.OnTaskDone();
    EXPECT_EQ(folders.launches, 1);
    EXPECT_TRUE(scheduler.IsAlarmPaused());
    folders.isDue = false;
    scheduler.OnTaskDone();
    EXPECT_EQ(folders.launches, 1);
    EXPECT_FALSE(scheduler.IsAlarmPaused());
}

TEST_F(IndexerScheduler, EndsTheIndexerWhenSomebodyComesBackAndWhenItHangs)
{
    folders.isDue = true;
    scheduler.OnIdle();
    scheduler.OnBusy();
    EXPECT_EQ(indexer.kills, 1);
    scheduler.OnCrawlerStarted(); // it was just being started
    EXPECT_EQ(indexer.kills, 2);

    scheduler.OnIdle();
    indexer.silence = 2min;
    scheduler.OnAliveAlarm();
    EXPECT_EQ(indexer.kills, 2);
    indexer.silence = 2min + 1ms;
    scheduler.OnAliveAlarm();
    EXPECT_EQ(indexer.kills, 3);
}

TEST_F(IndexerScheduler, DoesntStartItOverAndOverWhenTheCatalogNeedsThePerson)
{
    folders.isDue = true;
    scheduler.OnIdle();
    for (int minute = 0; minute < 10; ++minute) {
        indexer.isRunning = false;
        scheduler.OnCrawlerExited();
        scheduler.OnAlarm();
    }
    EXPECT_EQ(indexer.launches, 3);
    scheduler.OnMainExiting();
    scheduler.OnAlarm();
    EXPECT_EQ(indexer.launches, 4);
}

// Its task is lost with it.
TEST_F(IndexerScheduler, GoesOnAfterAnIndexerThatWentWithoutAWord)
{
    folders.isDue = true;
    scheduler.OnIdle();
    scheduler.OnCrawlerStarted();
    EXPECT_TRUE(scheduler.IsAlarmPaused());
    indexer.isRunning = false;
    EXPECT_FALSE(scheduler.IsAlarmPaused()); // within a minute
    indexer.silence = 5min;
    scheduler.OnAliveAlarm();
    EXPECT_EQ(indexer.launches, 2);
}

} // namespace
