// Imports that end in the middle, killed or on a full disk: the catalog is the old or the new one.
#include "Common/Catalog/Browse/CStagedCatalog.h"
#include "Common/Catalog/Tables/CatalogCheck.h"
#include "Common/Catalog/Tables/CDBConnectionCore.h"
#include "Products/Mirell/Backup/Tests/BackupFixture.h"
#include "Products/Mirell/Maintenance/Engine/ExchangeRun.h"

#include <QElapsedTimer>
#include <QProcess>

#include <sys/resource.h>

#include <csignal>

namespace {

constexpr auto HomeVariable = "ORV_IMPORT_HOME", LimitVariable = "ORV_IMPORT_LIMIT";

struct EndedImport : BackupFixture {
    // In a program of its own, whose files can't become larger than the limit. Answers how long it took.
    qint64 RunChild(qint64 killAfterMs, rlim_t largestFile = RLIM_INFINITY) const
    {
        QProcess child;
        auto environment = QProcessEnvironment::systemEnvironment();
        environment.insert(HomeVariable, home.path());
        environment.insert(LimitVariable, QString::number(largestFile));
        child.setProcessEnvironment(environment);
        QElapsedTimer time;
        time.start();
        child.start(QCoreApplication::applicationFilePath(),
            {u"--gtest_also_run_disabled_tests"_s, u"--gtest_filter=ImportChild.*"_s});
        if (killAfterMs > 0 && !child.waitForFinished(static_cast<int>(killAfterMs)))
            child.kill();
        EXPECT_TRUE(child.state() == QProcess::NotRunning || child.waitForFinished(60'000));
        return time.elapsed();
    }

    // 1: as before, 5: imported
    [[nodiscard]] int LookAtCatalog() const
    {
        FinishStagedCatalog(Path("catalog"));
        CDBConnectionCore core;
        CatalogFindings found;
        EXPECT_EQ(core.Connect(Path("catalog"), CatalogAccess::Shared), CatalogResult::Success);
        EXPECT_EQ(CheckCatalog(core.Tables(), found), CatalogResult::Success);
        EXPECT_EQ(found.faults.join(u'\n').toStdString(), "");
        EXPECT_EQ(core.Disconnect(), CatalogResult::Success);
        EXPECT_FALSE(orv::FileExists(Path("catalog.new")));
        return ReadRating(Path("catalog"), u"p1.jpg"_s);
    }
};

} // namespace

TEST_F(EndedImport, LeavesOneOfTheTwoCatalogs)
{
    for (int i = 0; i < 30; ++i)
        WritePicture("p" + std::to_string(i) + ".jpg", 60 + i);
    Open();
    Scan();
    Rate("p1.jpg", 5);
    ASSERT_TRUE(RunExport(*data->GetDatabase(), {.folder = Path("out"), .name = "Gift", .what = {}}, [](int, double) {
        return true;
    }).isDone);
    Rate("p1.jpg", 1);
    Close();
    std::filesystem::copy(Path("catalog").toStdString(), Path("kept").toStdString());
    const auto begin = [&] {
        ASSERT_TRUE(orv::DeleteFolderTree(Path("catalog")));
        std::filesystem::copy(Path("kept").toStdString(), Path("catalog").toStdString());
    };

    const qint64 whole = RunChild(0);
    EXPECT_EQ(LookAtCatalog(), 5);
    constexpr int kills = 12;
    for (int i = 1; i < kills; ++i) {
        begin();
        RunChild(std::max<qint64>(whole * i / kills, 1));
        const int rating = LookAtCatalog();
        EXPECT_TRUE(rating == 1 || rating == 5) << rating << " after " << i;
    }
    for (const rlim_t limit : {100, 5'000, 20'000, 70'000}) {
        begin();
        RunChild(0, limit);
        EXPECT_EQ(LookAtCatalog(), 1) << limit;
    }
    begin();
    RunChild(0);
    EXPECT_EQ(LookAtCatalog(), 5);
}

// Not a test: what the one above starts.
TEST(ImportChild, DISABLED_Works)
{
    const QString home = qEnvironmentVariable(HomeVariable);
    signal(SIGXFSZ, SIG_IGN); // a write fails instead
    CDataManager data(DataManagerInit{home + u"/catalog"_s});
    ASSERT_TRUE(data.ConnectCatalog());
    const rlimit limit{qEnvironmentVariable(LimitVariable).toULongLong(), RLIM_INFINITY};
    setrlimit(RLIMIT_FSIZE, &limit);
    const ExchangeReport report = RunImport(
        *data.GetDatabase(), {.source = home + u"/out/Gift"_s}, [](std::vector<OldDisk>&) { return false; },
        [](int, double) { return true; });
    EXPECT_TRUE(report.isDone || limit.rlim_cur != RLIM_INFINITY) << report.failure.toStdString();
}
