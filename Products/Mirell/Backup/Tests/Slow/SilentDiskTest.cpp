// A share whose server is gone holds neither backups nor restores.
#include "Common/Platform/Tests/SilentDisk.h"

#include "Products/Mirell/Backup/Tests/BackupFixture.h"

TEST_F(BackupFixture, AShareWhoseServerIsGoneIsDoneWithout)
{
    WritePicture("a.jpg");
    WritePicture("b.jpg");
    Open();
    Scan();
    CBackupInfo info = MakeInfo();
    info.backupPath = Path("share");
    const BackupReport first = CBackup(*data->GetDatabase(), info, 0).Run({});
    ASSERT_TRUE(first.isDone) << first.failure.toStdString();
    WritePicture("a.jpg", 80);
    const BackupReport second = BackUp(&first.unit);
    ASSERT_TRUE(second.isDone) << second.failure.toStdString();
    RememberBackup(Path("catalog"), first.unit.backupPath);
    NoteLostBackup(first.unit.backupPath);

    const SilentDisk share;
    if (!share.IsMounted())
        GTEST_SKIP() << "this user may not mount";
    std::filesystem::remove_all(Path("share").toStdString());
    std::filesystem::create_symlink(share.Path().toStdString(), Path("share").toStdString());
    std::this_thread::sleep_for(std::chrono::seconds(2)); // until its last answer doesn't count any more
    info.name = u"Other"_s;
    const BackupReport refused = CBackup(*data->GetDatabase(), info, 0).Run({});
    EXPECT_TRUE(refused.failure.contains(u"isn't there"_s)) << refused.failure.toStdString();
    EXPECT_EQ(FindSeriesToUpdate(*data->GetDatabase()).size(), 1);
    WritePicture("b.jpg", 80);
    const BackupReport third = BackUp(&second.unit);
    ASSERT_TRUE(third.isDone) << third.failure.toStdString();
    EXPECT_EQ(third.fileCount, 1) << "what the second one has isn't copied again";

    info.rootFolderPath = Path("share");
    info.backupPath = Path("backups");
    EXPECT_FALSE(CBackup(*data->GetDatabase(), info, 0).Run({}).isDone);
    Close();
    std::filesystem::remove_all(Pictures(""));
    AgreeingHost host;
    const RestoreReport report = CRestore(Path("restored"), third.unit).Run(host);
    ASSERT_TRUE(report.isDone) << report.failure.toStdString();
    EXPECT_EQ(ReadPictures().size(), 2);
}
