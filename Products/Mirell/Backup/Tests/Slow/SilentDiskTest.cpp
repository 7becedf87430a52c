// A share whose server is gone holds neither backups nor restores.
#include "Common/Platform/Tests/SilentDisk.h"

#include "Common/Catalog/Model/CFolderRoots.h"
#include "Common/Catalog/Tables/Folders/CDBFolderRootTable.h"
#include "Common/Platform/Volumes.h"
#include "Common/ThemeLib/Wizard/CWorkPage.h"
#include "Products/Mirell/Backup/Tests/BackupFixture.h"
#include "Products/Mirell/Backup/Wizard/CRestoreWizard.h"

#include <QApplication>
#include <QPushButton>
#include <QTest>
#include <QTimer>

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::Field;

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

TEST_F(BackupFixture, ASilentShareInTheFolderIsNamed)
{
    WritePicture("a.jpg");
    Open();
    Scan();
    const SilentDisk share;
    if (!share.IsMounted())
        GTEST_SKIP() << "this user may not mount";
    const std::vector<orv::Volume> volumes = orv::GetVolumes();
    CDBFolderRootRec root = MakeFolderRoot(*std::ranges::find(volumes, share.Path(), &orv::Volume::mountPoint));
    root.FOLD_RT_ID = data->GetFolderRoots()->FindRootOf(Entry("a.jpg")->GetAssetID(LoadMode::Catalog));
    root.TS = data->GetFolderRoots()->GetRoot(root.FOLD_RT_ID).TS;
    ASSERT_TRUE(data->GetDatabase()->Do(CDatabaseRequestManager::EditFolderRoot, root)); // there is the picture
    CBackupInfo info = MakeInfo();
    info.rootFolderPath = u"/"_s;
    std::vector<CBackupAsset> assets;
    EXPECT_TRUE(data->GetDatabase()->Do(CDatabaseRequestManager::GetBackupAssets, info, assets));
    EXPECT_THAT(assets, ElementsAre(Field(&CBackupAsset::isDiskAbsent, true))) << "it would be left out without a word";
}

TEST_F(BackupFixture, ARestoreThatAShareHoldsIsLeftAndAnotherWorks)
{
    WritePicture("a.jpg");
    Open();
    Scan();
    const BackupReport made = BackUp();
    ASSERT_TRUE(made.isDone) << made.failure.toStdString();
    RememberBackup(Path("catalog"), made.unit.backupPath);
    if (!SilentDisk().IsMounted())
        GTEST_SKIP() << "this user may not mount";

    std::optional<SilentDisk> share;
    WizardPtr<CRestoreWizard> wizard(new CRestoreWizard(nullptr, nullptr, Path("catalog")));
    const auto* const work = wizard->findChild<CWorkPage*>();
    int steps = 0;
    QTimer person;
    person.callOnTimeout([&] {
        auto* const open = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        if (++steps == 1000)
            share.reset(); // else a failure would hold this test for ever
        if (open == wizard.get() && !work->IsRunning() && wizard->GetActivePage()->IsComplete()) {
            QMetaObject::invokeMethod(wizard.get(), &CMirellWizard::Next, Qt::QueuedConnection); // which asks
        } else if (open == wizard.get() && work->IsRunning()) {
            open->reject();
        } else if (open && open != wizard.get()) { // the server goes while the person thinks
            std::filesystem::rename(Path("backups").toStdString(), Path("away").toStdString());
            std::filesystem::create_symlink(share.emplace().Path().toStdString(), Path("backups").toStdString());
            for (auto* const button : open->findChildren<QPushButton*>())
                if (button->text() == u"Restore"_s)
                    button->click();
        }
    });
    person.start(10);
    EXPECT_EQ(wizard->exec(), QDialog::Rejected);
    person.stop();
    EXPECT_LT(steps, 1000);
    wizard.reset();
    share.reset();
    EXPECT_TRUE(QTest::qWaitFor([&] { return !work->IsRunning(); }, 30'000)); // it stays, and the work uses it

    std::filesystem::remove(Path("backups").toStdString());
    std::filesystem::rename(Path("away").toStdString(), Path("backups").toStdString());
    Close();
    AgreeingHost host;
    const RestoreReport second = CRestore(Path("catalog"), made.unit).Run(host);
    EXPECT_TRUE(second.isDone) << second.failure.toStdString();
}
