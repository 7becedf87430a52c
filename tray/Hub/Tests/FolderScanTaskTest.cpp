#include "Common/Platform/Files.h"
#include "Common/Settings/CGlobalOptions.h"
#include "tray/Hub/CFolderScanTask.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <QTest>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

namespace {

struct TaskTaker : IIndexerControl {
    QString folder;
    orv::FolderScanRecord last;
    [[nodiscard]] bool IsRunning() const override { return true; }
    [[nodiscard]] bool IsShuttingDown() const override { return false; }
    [[nodiscard]] std::optional<std::chrono::milliseconds> GetSilence() const override { return {}; }
    bool Launch() override { return true; }
    void Kill() override { }
    bool Send(orv::IndexerTask, const QByteArray& payload) override
    {
        last = orv::FolderScanRecord::Parse(payload).value_or(orv::FolderScanRecord());
        folder = last.folder;
        return true;
    }
};

struct FolderScanTask : testing::Test {
    FolderScanTask()
    {
        for (const auto& path : {u"2024/Summer"_s, u"2025"_s, u".hidden"_s, u"2025/[Originals]"_s})
            QDir(m_home.path()).mkpath(path);
        QFile::link(m_home.path(), m_home.filePath(u"2025/up"_s));
        Choose({{.folder = orv::ItemId::FromPath(m_home.path())}});
    }
    static void Choose(std::vector<orv::ScannerFolder> folders)
    {
        orv::CCrawlerOptions::SetCatalogName(orv::GetCurrentCatalogPath());
        orv::COptions options;
        options.Get<orv::CCrawlerOptions>()->folders = std::move(folders);
    }
    // The folders that are handed out until none is due, by their names.
    std::vector<std::string> DoAll(CFolderScanTask& task, bool succeeds = true)
    {
        std::vector<std::string> done;
        while (task.QueryTaskToRun() && task.LaunchTask() && done.size() < 20) {
            done.push_back(QDir(m_home.path()).relativeFilePath(m_indexer.folder).toStdString());
            QTest::qSleep(2); // a change within the same millisecond may have been too late for it
            m_indexer.last.scanned = orv::GetTimeNow();
            QTest::qSleep(2);
            task.OnFolderDone(m_indexer.last, succeeds);
        }
        return done;
    }

    QTemporaryDir m_home;
    TaskTaker m_indexer;
};

TEST_F(FolderScanTask, HandsOutWhatLiesBelowTheChosenFoldersOnceAndThenWhatHasChanged)
{
    std::atomic<int> changes = 0;
    {
        CFolderScanTask task(m_indexer, [&](const CFolderMonitor::Change&) { ++changes; });
        task.PrepareForIdle({});
        EXPECT_THAT(DoAll(task), testing::UnorderedElementsAre(".", "2024", "2024/Summer", "2025"));
        EXPECT_THAT(DoAll(task), testing::IsEmpty());
        QFile(m_home.filePath(u"2024/Summer/new.jpg"_s)).open(QIODevice::WriteOnly);
        EXPECT_TRUE(QTest::qWaitFor([&] { return changes > 0; }));
        task.OnFolderChanged({m_home.filePath(u"2024/Summer"_s)});
        EXPECT_THAT(DoAll(task), testing::ElementsAre("2024/Summer"));
    }
    // It remembers, and sees what has happened without it.
    QTest::qSleep(20);
    QFile(m_home.filePath(u"2025/new.jpg"_s)).open(QIODevice::WriteOnly);
    CFolderScanTask task(m_indexer, [](const CFolderMonitor::Change&) {});
    task.PrepareForIdle({});
    const std::vector<std::string> again = DoAll(task);
    EXPECT_THAT(again, testing::Contains("2025"));
    EXPECT_THAT(again, testing::Not(testing::Contains(".")));
}

TEST_F(FolderScanTask, LeavesAFolderAfterThreeFailuresUntilItChangesOrAnotherDay)
{
    Choose({{.folder = orv::ItemId::FromPath(m_home.filePath(u"2024"_s)), .subFolders = false}});
    {
        CFolderScanTask task(m_indexer, [](const CFolderMonitor::Change&) {});
        task.PrepareForIdle({});
        EXPECT_EQ(DoAll(task, false).size(), 3);
    }
    CFolderScanTask task(m_indexer, [](const CFolderMonitor::Change&) {});
    task.PrepareForIdle({});
    EXPECT_EQ(DoAll(task, false).size(), 1) << "the disk may have room again";
    task.OnFolderChanged({m_home.filePath(u"2024"_s)});
    EXPECT_EQ(DoAll(task).size(), 1);
}

} // namespace
