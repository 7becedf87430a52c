#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CDirEntryFactory.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Platform/CFileReplacement.h"
#include "Products/Mirell/Background/CBackgroundEngine.h"

#include <QSemaphore>

#include <cerrno>

using namespace Qt::StringLiterals;

namespace {

// Runs until it is let go, or stopped.
class GatedTask final : public CBackgroundTask {
public:
    GatedTask(DirEntryRefCountPtr picture, QSemaphore& gate, QStringList& log)
        : CBackgroundTask(BackgroundTaskType::RipGeneration, std::move(picture))
        , m_gate(gate)
        , m_log(log)
    {
    }
    orv::Result<> Run(const orv::Progress& progress) override
    {
        m_log << u"begins "_s + GetEntry()->GetName();
        while (!m_gate.tryAcquire(1, 5))
            if (!progress(1, 2))
                return orv::Failure("stopped", ECANCELED);
        m_log << u"ends "_s + GetEntry()->GetName();
        return {};
    }
    QString GetDescription() const override { return GetEntry()->GetName(); }

private:
    QSemaphore& m_gate;
    QStringList& m_log;
};

struct BackgroundEngineTest : testing::Test {
    QTemporaryDir folder;
    CDataManager data{{folder.path()}};
    QSemaphore gate;
    QStringList log; // of one worker at a time

    DirEntryRefCountPtr Picture(const QString& name) { return data.GetEntryForPath(folder.filePath(name)); }
    int Add(CBackgroundEngine& engine, const QString& name)
    {
        return engine.AddTask(std::make_shared<GatedTask>(Picture(name), gate, log));
    }
    static void WaitFor(const std::function<bool()>& condition) { ASSERT_TRUE(QTest::qWaitFor(condition)); }
};

} // namespace

TEST_F(BackgroundEngineTest, RunsOneAfterTheOtherAndANewerTaskReplacesTheOlder)
{
    CBackgroundEngine engine(data);
    const int first = Add(engine, u"a.cr2"_s);
    WaitFor([&] { return engine.GetTaskInfo(first)->percent == 50; });
    Add(engine, u"b.cr2"_s);
    const int again = Add(engine, u"b.cr2"_s);
    EXPECT_EQ(engine.GetTaskIds(), std::vector({first, again}));
    EXPECT_EQ(engine.GetTaskId(Picture(u"b.cr2"_s)), again);

    engine.CancelTask(first);
    WaitFor([&] { return engine.GetTaskInfo(again)->percent == 50; });
    gate.release();
    WaitFor([&] { return !engine.HasTasks(); });
    EXPECT_EQ(log, QStringList({u"begins a.cr2"_s, u"begins b.cr2"_s, u"ends b.cr2"_s}));
}

TEST_F(BackgroundEngineTest, NothingRunsWhileItIsHeldAndOnePictureCanBeFinishedAtOnce)
{
    CBackgroundEngine engine(data);
    const int first = Add(engine, u"a.cr2"_s);
    WaitFor([&] { return engine.GetTaskInfo(first)->percent == 50; });
    engine.Pause();
    engine.Pause();
    {
        CBackgroundEngine::CHold hold;
        engine.Resume();
        Add(engine, u"b.cr2"_s);
        WaitFor([&] { return engine.GetTaskInfo(first)->status == BackgroundTaskStatus::Paused; });
        log.clear();
        gate.release();
        ASSERT_TRUE(hold.FinishTasksOf(CDirRefTable({Picture(u"b.cr2"_s)}), [](int, int) { return true; }));
        EXPECT_EQ(log, QStringList({u"begins b.cr2"_s, u"ends b.cr2"_s}));
        EXPECT_EQ(engine.GetTaskIds(), std::vector{first});
    }
    gate.release();
    WaitFor([&] { return !engine.HasTasks(); });
    EXPECT_EQ(log.last(), u"ends a.cr2");
}

TEST_F(BackgroundEngineTest, WhatIsPrivateIsNeverNoted)
{
    CBackgroundEngine engine(data);
    engine.Pause();
    const QString secrets = CPrivateFolderRoot::GetDataFolder() + u"/1"_s;
    data.GetEntryFactory().SetPrivatePath(secrets);
    EXPECT_FALSE(engine.AddRIPGenerationTask(data.GetEntryForPath(secrets + u"/0.zip/Trip/secret.cr2"_s)));
    EXPECT_TRUE(engine.AddRIPGenerationTask(Picture(u"a.cr2"_s)));
}

TEST_F(BackgroundEngineTest, WhatComesBeforeTheLastRunsPicturesWaitsBesideThem)
{
    for (const QString& name : {u"a.cr2"_s, u"b.cr2"_s}) { // two short runs
        ASSERT_TRUE(orv::ReplaceFile(folder.filePath(name), "x"));
        CBackgroundEngine engine(data);
        engine.Pause();
        engine.AddRIPGenerationTask(Picture(name));
    }
    CBackgroundEngine engine(data);
    engine.Pause();
    engine.RestoreTasks();
    WaitFor([&] { return engine.GetTaskIds().size() == 2; });
}
