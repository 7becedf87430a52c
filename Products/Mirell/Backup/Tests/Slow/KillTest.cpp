// Backups and restores that end in the middle: nothing is lost, and the next one works.
#include "Common/Catalog/Browse/CStagedCatalog.h"
#include "Common/Catalog/Tables/CatalogCheck.h"
#include "Common/Catalog/Tables/CDBConnectionCore.h"
#include "Products/Mirell/Backup/Tests/BackupFixture.h"

#include <QElapsedTimer>
#include <QProcess>

namespace {

constexpr auto HomeVariable = "ORV_BACKUP_HOME", WorkVariable = "ORV_BACKUP_WORK";
constexpr int Kills = 10;

struct Killed : BackupFixture {
    // The same work in a program of its own. It is killed after this time; 0: never. Answers how long it took.
    qint64 RunChild(const char* work, qint64 killAfterMs) const
    {
        QProcess child;
        auto environment = QProcessEnvironment::systemEnvironment();
        environment.insert(HomeVariable, home.path());
        environment.insert(WorkVariable, work);
        child.setProcessEnvironment(environment);
        QElapsedTimer time;
        time.start();
        child.start(QCoreApplication::applicationFilePath(),
            {u"--gtest_also_run_disabled_tests"_s, u"--gtest_filter=BackupChild.*"_s});
        if (killAfterMs > 0 && !child.waitForFinished(static_cast<int>(killAfterMs)))
            child.kill();
        EXPECT_TRUE(child.state() == QProcess::NotRunning || child.waitForFinished(60'000));
        EXPECT_TRUE(killAfterMs > 0 || child.exitCode() == 0) << child.readAllStandardOutput().toStdString();
        return time.elapsed();
    }

    void ExpectWholeCatalog() const
    {
        FinishStagedCatalog(Path("catalog"));
        CDBConnectionCore core;
        ASSERT_EQ(core.Connect(Path("catalog"), CatalogAccess::Shared), CatalogResult::Success);
        CatalogFindings found;
        EXPECT_EQ(CheckCatalog(core.Tables(), found), CatalogResult::Success);
        EXPECT_EQ(found.faults.join(u'\n').toStdString(), "");
    }
    static void ExpectWhole(const QString& unit)
    {
        QProcess check;
        check.setWorkingDirectory(unit);
        check.start(u"sha256sum"_s, {u"--check"_s, u"--quiet"_s, BackupSet::Checksums});
        EXPECT_TRUE(check.waitForFinished());
        EXPECT_EQ(check.exitCode(), 0);
    }

    CBackupInfo MakeFirst()
    {
        for (int i = 0; i < 30; ++i)
            WritePicture("p" + std::to_string(i) + ".jpg", 60 + i);
        Open();
        Scan();
        Rate("p1.jpg", 3);
        const BackupReport first = BackUp();
        EXPECT_TRUE(first.isDone) << first.failure.toStdString();
        for (int i = 0; i < 30; ++i)
            WritePicture("p" + std::to_string(i) + ".jpg", 160 + i);
        Scan();
        Rate("p1.jpg", 5);
        Close();
        return first.unit;
    }
};

} // namespace

TEST_F(Killed, ABackupLeavesTheCatalogAndTheEarlierOnes)
{
    const CBackupInfo first = MakeFirst();
    const qint64 whole = RunChild("backup", 0);
    for (int i = 1; i < Kills; ++i) {
        RunChild("backup", whole * i / Kills);
        ExpectWhole(first.backupPath);
        ExpectWholeCatalog();
    }
    Open();
    const QString backups = Path("backups"), away = Path("away");
    ASSERT_TRUE(orv::RenameFile(backups, away));
    for (const CBackupInfo& unit : FindBackups(data->GetDatabase(), Path("catalog")))
        EXPECT_TRUE(BackupSet::ReadUnit(QString(unit.backupPath).replace(backups, away))) << "it was killed";
    ASSERT_TRUE(orv::RenameFile(away, backups));
    const BackupReport next = BackUp(&first);
    EXPECT_TRUE(next.isDone) << next.failure.toStdString();
    for (const CBackupInfo& unit : FindBackupsIn(Path("backups")))
        ExpectWhole(unit.backupPath);
    std::vector<CBackupInfo> known;
    EXPECT_TRUE(data->GetDatabase()->Do(CDatabaseRequestManager::GetBackupList, known));
    for (const CBackupInfo& unit : known)
        EXPECT_TRUE(BackupSet::ReadUnit(unit.backupPath)) << "what was killed is tidied up";
}

TEST_F(Killed, ARestoreLeavesOneOfTheTwoStates)
{
    const CBackupInfo first = MakeFirst();
    const auto edited = ReadPictures();
    std::filesystem::copy(Path("catalog").toStdString(), Path("kept").toStdString());
    const qint64 whole = RunChild("restore", 0);
    EXPECT_EQ(ReadRating(Path("catalog"), u"p1.jpg"_s), 3);
    const auto restored = ReadPictures();
    for (int i = 1; i < Kills; ++i) {
        ASSERT_TRUE(orv::DeleteFolderTree(Path("catalog")));
        std::filesystem::copy(Path("kept").toStdString(), Path("catalog").toStdString());
        for (const auto& [name, bytes] : edited)
            WriteText(name, bytes);
        RunChild("restore", whole * i / Kills);
        ExpectWholeCatalog();
        const int rating = ReadRating(Path("catalog"), u"p1.jpg"_s);
        EXPECT_TRUE(rating == 3 || rating == 5) << rating;
        const auto now = ReadPictures();
        for (const auto& [name, bytes] : edited)
            EXPECT_TRUE(now.contains(name) && (now.at(name) == bytes || now.at(name) == restored.at(name))) << name;
        EXPECT_FALSE(orv::FileExists(Path("catalog.new")));
    }
}

// Not a test: what the two above start.
TEST(BackupChild, DISABLED_Works)
{
    const QString home = qEnvironmentVariable(HomeVariable);
    const auto units = FindBackupsIn(home + u"/backups"_s);
    ASSERT_FALSE(units.empty());
    if (qEnvironmentVariable(WorkVariable) == u"restore") {
        AgreeingHost host;
        const RestoreReport report = CRestore(home + u"/catalog"_s, units.front()).Run(host);
        EXPECT_TRUE(report.isDone) << report.failure.toStdString();
        return;
    }
    CDataManager data(DataManagerInit{home + u"/catalog"_s});
    ASSERT_TRUE(data.ConnectCatalog());
    CBackupInfo info = units.front();
    info.backupPath = home + u"/backups"_s;
    const BackupReport report = CBackup(*data.GetDatabase(), info, info.unitID).Run({});
    EXPECT_TRUE(report.isDone) << report.failure.toStdString();
}
