#include "Common/Catalog/Model/CFileOpRequest.h"
#include "Common/Catalog/Model/CFolderRoots.h"
#include "Common/Catalog/Tables/Folders/CDBFolderRootTable.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Volumes.h"
#include "Products/Mirell/Backup/Reminder.h"
#include "Products/Mirell/Backup/Tests/BackupFixture.h"

#include <QProcess>

using namespace std::string_literals;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

std::vector<std::string> ListUnit(const QString& unit)
{
    std::vector<std::string> files;
    const std::filesystem::path top = orv::ToFileBytes(unit);
    for (const auto& entry : std::filesystem::recursive_directory_iterator(top))
        if (entry.is_regular_file() && entry.path().parent_path() != top)
            files.push_back(entry.path().lexically_relative(top).native());
    std::ranges::sort(files);
    return files;
}

} // namespace

TEST_F(BackupFixture, EachStateComesBackFromAMovedBackup)
{
    for (const char* name : {"a.jpg", "b.jpg", "below/c.jpg", "same.jpg"})
        WritePicture(name);
    WriteText("b.jpg.xmp", "what b says");
    WriteText("[Originals]/a.jpg", "as a was");
    WritePicture("back\\slash \xE9.jpg");
    Open();
    Scan();
    Rate("a.jpg", 4);
    const auto firstFiles = ReadPictures();
    const BackupReport first = BackUp();
    ASSERT_TRUE(first.isDone) << first.failure.toStdString();
    EXPECT_THAT(first.notSaved, IsEmpty());
    QProcess check;
    check.setWorkingDirectory(first.unit.backupPath);
    check.start(u"sha256sum"_s, {u"--check"_s, u"--strict"_s, u"--quiet"_s, BackupSet::Checksums});
    ASSERT_TRUE(check.waitForFinished());
    EXPECT_EQ(check.exitCode(), 0) << check.readAllStandardError().toStdString();

    WritePicture("a.jpg", 80);
    WriteText("b.jpg.xmp", "what b says now"); // and nothing else of b
    std::filesystem::remove(Pictures("below/c.jpg"));
    Scan();
    data->RemoveEntry(Entry("below/c.jpg"), true);
    Rate("a.jpg", 5);
    const auto secondFiles = ReadPictures();
    const BackupReport second = BackUp(&first.unit);
    ASSERT_TRUE(second.isDone) << second.failure.toStdString();
    EXPECT_THAT(ListUnit(second.unit.backupPath),
        ElementsAre("pictures/[Originals]/a.jpg", "pictures/a.jpg", "pictures/b.jpg", "pictures/b.jpg.xmp"));

    Close();
    ASSERT_TRUE(orv::DeleteFolderTree(Path("catalog")));
    ASSERT_TRUE(orv::RenameFile(Path("backups"), Path("moved")));
    const std::vector<CBackupInfo> units = FindBackupsIn(Path("moved"));
    ASSERT_EQ(units.size(), 2);
    EXPECT_EQ(FindBackupsIn(orv::GetParentPath(Path("moved"))).size(), 2) << "the disk is chosen, not the folder on it";
    struct {
        size_t unit;
        const std::map<std::string, QByteArray>& files;
        int rating;
    } states[] = {{0, firstFiles, 4}, {1, secondFiles, 5}, {0, firstFiles, 4}};
    std::filesystem::remove_all(Pictures(""));
    for (int number = 0; const auto& [unit, files, rating] : states) {
        const QString catalog = Path("restored") + QString::number(number++);
        AgreeingHost host;
        const RestoreReport report = CRestore(catalog, units[unit]).Run(host);
        ASSERT_TRUE(report.isDone) << report.failure.toStdString();
        EXPECT_THAT(report.notRestored, IsEmpty()) << report.notRestored.join(u'\n').toStdString();
        EXPECT_THAT(host.asked, IsEmpty()) << "the disk is the same";
        const auto restored = ReadPictures();
        for (const auto& [name, bytes] : files)
            EXPECT_TRUE(restored.contains(name) && restored.at(name) == bytes) << name;
        EXPECT_EQ(ReadRating(catalog, u"a.jpg"_s), rating);
    }
    EXPECT_EQ(ReadPictures().size(), firstFiles.size()) << "old ones went to the trash, not beside the new ones";
}

TEST_F(BackupFixture, WhatWasRestoredIsntSavedAgain)
{
    for (const char* name : {"a.jpg", "b.jpg"})
        WritePicture(name);
    WriteText("b.jpg.xmp", "what b says");
    Open();
    Scan();
    const BackupReport first = BackUp();
    ASSERT_TRUE(first.isDone);
    for (const char* name : {"a.jpg", "b.jpg", "b.jpg.xmp"})
        std::filesystem::remove(Pictures(name));
    AgreeingHost host;
    ASSERT_TRUE(CRestore(Path("restored"), first.unit).Run(host).isDone);
    ASSERT_TRUE(orv::CopyFile(first.unit.backupPath + u"/pictures/a.jpg"_s, orv::FromFileBytes(Pictures("a.jpg")),
        orv::IfThere::Replace)); // by a restore that was killed
    ASSERT_TRUE(CRestore(Path("again"), first.unit).Run(host).isDone);
    const BackupReport second = BackUp(&first.unit);
    ASSERT_TRUE(second.isDone) << second.failure.toStdString();
    EXPECT_THAT(ListUnit(second.unit.backupPath), IsEmpty());
    WritePicture("a.jpg", 80);
    EXPECT_EQ(BackUp(&second.unit).fileCount, 1);
}

TEST_F(BackupFixture, ADamagedCopyLeavesItsPictureAlone)
{
    WritePicture("a.jpg");
    WritePicture("b.jpg");
    Open();
    Scan();
    const BackupReport made = BackUp();
    ASSERT_TRUE(made.isDone);
    Close();
    {
        const auto copy = orv::OpenFile(made.unit.backupPath + u"/pictures/a.jpg"_s, QIODevice::ReadWrite);
        ASSERT_TRUE(copy);
        (*copy)->seek(100);
        (*copy)->write("x");
    }
    WriteText("a.jpg", "edited");
    WriteText("b.jpg", "edited");
    AgreeingHost host;
    const RestoreReport report = CRestore(Path("restored"), made.unit).Run(host);
    ASSERT_TRUE(report.isDone) << report.failure.toStdString();
    EXPECT_EQ(report.notRestored.size(), 1);
    EXPECT_EQ(ReadPictures()["a.jpg"], "edited");
    EXPECT_NE(ReadPictures()["b.jpg"], "edited");

    const auto archive = orv::OpenFile(made.unit.backupPath + u'/' + BackupSet::Archive, QIODevice::ReadWrite);
    (*archive)->seek(5000);
    (*archive)->write("damaged"); // one letter may stand there already
    archive->get()->flush();
    const RestoreReport refused = CRestore(Path("second"), made.unit).Run(host);
    EXPECT_FALSE(refused.isDone);
    EXPECT_FALSE(orv::FileExists(Path("second")));
}

TEST_F(BackupFixture, ADamagedListOrDescriptionIsRefused)
{
    WritePicture("a.jpg");
    Open();
    Scan();
    const BackupReport made = BackUp();
    ASSERT_TRUE(made.isDone);
    Close();
    WriteText("a.jpg", "edited");
    AgreeingHost host;
    for (const QString& name : {BackupSet::Checksums, BackupSet::Descriptor}) {
        const QString path = orv::PathCombine(made.unit.backupPath, name);
        const QByteArray whole = *orv::ReadWholeFile(path);
        ASSERT_TRUE(orv::ReplaceFile(path, whole.first(whole.size() - 40)));
        EXPECT_FALSE(CRestore(Path("restored"), made.unit).Run(host).isDone) << name.toStdString();
        EXPECT_EQ(ReadPictures()["a.jpg"], "edited");
        ASSERT_TRUE(orv::ReplaceFile(path, whole));
    }
    EXPECT_TRUE(CRestore(Path("restored"), made.unit).Run(host).isDone);
}

TEST_F(BackupFixture, ALostCopyOfASidecarCostsNeitherThePictureNorItsSidecar)
{
    WritePicture("here.jpg");
    WritePicture("gone.jpg");
    WriteText("here.jpg.xmp", "of here");
    WriteText("gone.jpg.xmp", "of gone");
    Open();
    Scan();
    const BackupReport made = BackUp();
    ASSERT_TRUE(made.isDone);
    Close();
    for (const char* name : {"here", "gone"})
        std::filesystem::remove(made.unit.backupPath.toStdString() + "/pictures/" + name + ".jpg.xmp");
    std::filesystem::remove(Pictures("gone.jpg"));
    std::filesystem::remove(Pictures("gone.jpg.xmp"));
    AgreeingHost host;
    const RestoreReport report = CRestore(Path("restored"), made.unit).Run(host);
    ASSERT_TRUE(report.isDone) << report.failure.toStdString();
    EXPECT_EQ(report.notRestored.size(), 2) << report.notRestored.join(u'\n').toStdString();
    EXPECT_TRUE(report.notRestored.filter(u"No such file"_s).isEmpty()) << "of a picture that is here";
    const auto files = ReadPictures();
    EXPECT_EQ(files.at("here.jpg.xmp"), "of here");
    EXPECT_TRUE(files.contains("gone.jpg"));
}

TEST_F(BackupFixture, AFolderIsFoundThroughALinkAndDoesntCountAsDeletedWhileItIsAway)
{
    WritePicture("a.jpg");
    Open();
    Scan();
    CBackupInfo info = MakeInfo();
    info.rootFolderPath = Path("link");
    std::filesystem::create_symlink(Pictures(""), info.rootFolderPath.toStdString());
    const BackupReport first = CBackup(*data->GetDatabase(), info, 0).Run({});
    EXPECT_EQ(first.fileCount, 1) << first.failure.toStdString();

    info = first.unit;
    info.rootFolderPath += u" on a disk that isn't here"_s;
    const BackupReport update = BackUp(&info);
    EXPECT_FALSE(update.isDone);
    EXPECT_THAT(update.failure.toStdString(), testing::HasSubstr("isn't here"));
}

TEST_F(BackupFixture, ADiskThatIsMountedInTheFolderIsSavedAndStaysSavedWhileItIsAway)
{
    const QTemporaryDir disk(u"/dev/shm/XXXXXX"_s);
    if (orv::FindMountPoint(disk.path()) == orv::FindMountPoint(home.path()))
        GTEST_SKIP() << "no second volume";
    WritePicture("a.jpg");
    Open();
    Scan();
    ASSERT_TRUE(QFile::copy(Entry("a.jpg")->GetPath(), disk.filePath(u"b.jpg"_s)));
    Scan(data->GetEntryForPath(disk.path()));
    CBackupInfo info = MakeInfo();
    info.rootFolderPath = u"/"_s;
    info = CBackup(*data->GetDatabase(), info, 0).Run({}).unit;

    const auto isSaved = [&](bool isAway) {
        std::vector<CBackupAsset> assets;
        EXPECT_TRUE(data->GetDatabase()->Do(CDatabaseRequestManager::GetBackupAssets, info, assets));
        return std::ranges::any_of(assets, [&](const CBackupAsset& asset) {
            return asset.sourcePath == disk.filePath(u"b.jpg"_s) && asset.unitID != 0 && asset.isDiskAbsent == isAway;
        });
    };
    EXPECT_TRUE(isSaved(false));
    const int64_t id = data->GetEntryForPath(disk.filePath(u"b.jpg"_s))->GetAssetID(LoadMode::Catalog);
    orv::Volume away{.mountPoint = orv::FindMountPoint(disk.path()), .source = u"nas:/photos"_s, .discId = u"4711"_s};
    for (const orv::VolumeType type : {orv::VolumeType::Local, orv::VolumeType::Remote}) {
        away.type = type;
        CDBFolderRootRec root = MakeFolderRoot(away);
        root.FOLD_RT_ID = data->GetFolderRoots()->FindRootOf(id);
        root.TS = data->GetFolderRoots()->GetRoot(root.FOLD_RT_ID).TS;
        ASSERT_TRUE(data->GetDatabase()->Do(CDatabaseRequestManager::EditFolderRoot, root));
        EXPECT_TRUE(isSaved(true)) << "it would count as deleted";

        CBackupInfo other = MakeInfo();
        other.rootFolderPath = info.rootFolderPath;
        const BackupReport first = CBackup(*data->GetDatabase(), other, 0).Run({});
        EXPECT_TRUE(first.notSaved.join(u'\n').contains(disk.filePath(u"b.jpg"_s))) << "it would lack without a word";
    }
}

TEST_F(BackupFixture, ACatalogThatWentBackGoesOnFromThatDay)
{
    WritePicture("a.jpg");
    Open();
    Scan();
    const BackupReport first = BackUp();
    WritePicture("a.jpg", 80);
    const BackupReport second = BackUp(&first.unit);
    ASSERT_TRUE(second.isDone) << second.failure.toStdString();
    Close();
    AgreeingHost host;
    ASSERT_TRUE(CRestore(Path("restored"), first.unit).Run(host).isDone);
    const auto firstFiles = ReadPictures();

    // As another program: this one opens no catalog again that it has replaced.
    ASSERT_TRUE(orv::RenameFile(Path("restored"), Path("reopened")));
    CDataManager restored(DataManagerInit{Path("reopened")});
    ASSERT_TRUE(restored.ConnectCatalog());
    const std::vector<CBackupInfo> series = FindSeriesToUpdate(*restored.GetDatabase());
    ASSERT_EQ(series.size(), 1);
    CBackupInfo info = series.front();
    EXPECT_TRUE(BackupSet::IsSameUnit(info, first.unit));
    info.backupPath = Path("backups");
    const BackupReport third = CBackup(*restored.GetDatabase(), info, info.unitID).Run({});
    ASSERT_TRUE(third.isDone) << third.failure.toStdString();
    std::filesystem::remove_all(Pictures(""));
    ASSERT_TRUE(CRestore(Path("again"), third.unit).Run(host).isDone);
    EXPECT_EQ(ReadPictures(), firstFiles);
}

TEST_F(BackupFixture, PicturesFromTheTrashKeepTheirStarsAfterARestore)
{
    const std::string trash = orv::ToFileBytes(orv::LocalDataPath(u"Trash"_s));
    std::filesystem::remove_all(trash);
    Open();
    const auto rateAndDelete = [&](const char* name) {
        WritePicture(name);
        Scan();
        ASSERT_TRUE(Entry(name)->SetRating(4));
        CFileOpRequest request(FileOpKind::Delete);
        request.AddEntry(Entry(name));
        ASSERT_EQ(request.Run(), FileOpResult::Done);
    };
    WritePicture("stays.jpg");
    Scan();
    const BackupReport first = BackUp();
    rateAndDelete("before.jpg");
    const BackupReport second = BackUp(&first.unit);
    rateAndDelete("after.jpg");
    Close();
    AgreeingHost host;
    QString catalog = Path("catalog");
    for (const BackupReport& backup : {first, second}) { // the wrong day, then the right one
        ASSERT_TRUE(backup.isDone) << backup.failure.toStdString();
        const RestoreReport report = CRestore(catalog, backup.unit).Run(host);
        ASSERT_TRUE(report.isDone) << report.failure.toStdString();
        // As another program: this one opens no catalog again that it has replaced.
        ASSERT_TRUE(orv::RenameFile(catalog, catalog + u'2'));
        catalog += u'2';
    }

    for (const char* name : {"before.jpg", "after.jpg"})
        std::filesystem::rename(trash + "/files/" + name, Pictures(name));
    data = std::make_unique<CDataManager>(DataManagerInit{catalog});
    ASSERT_TRUE(data->ConnectCatalog());
    manager = std::make_unique<CBrowseAndScanManager>(*data);
    Scan();
    EXPECT_EQ(Entry("before.jpg")->GetRating(LoadMode::Catalog), 4);
    EXPECT_EQ(Entry("after.jpg")->GetRating(LoadMode::Catalog), 4);
}

TEST_F(BackupFixture, ItsPicturesStayOutOfTheCatalogWhereverItLies)
{
    WritePicture("a.jpg");
    Open();
    Scan();
    const std::string unit = orv::ToFileBytes(orv::GetFileNamePart(BackUp().unit.backupPath)),
                      copy = "old backups/" + unit + "/pictures/a.jpg";
    ASSERT_TRUE(orv::RenameFile(Path("backups"), Path("pictures/old backups")));
    Scan();
    EXPECT_TRUE(std::filesystem::exists(Pictures(copy)));
    EXPECT_EQ(Entry(copy)->GetAssetID(LoadMode::Catalog), 0);
    EXPECT_TRUE(Entry("old backups/" + unit)->SetExclusionState(false)); // a person wants them
    Scan();
    EXPECT_NE(Entry(copy)->GetAssetID(LoadMode::CatalogAgain), 0);
}

TEST_F(BackupFixture, WhetherItsFolderIsInTheCatalogGoesAlongWithIt)
{
    const std::string left = "MirellBK_2026-12-24", included = "MirellBK_2026-12-25 (copy)";
    for (const std::string& folder : {left, included, "below"s, "MirellBK_Rome"s})
        std::filesystem::create_directories(Pictures(folder));
    Open();
    EXPECT_FALSE(Entry("MirellBK_Rome")->IsExcluded()); // somebody's own
    ASSERT_TRUE(Entry(included)->SetExclusionState(false));

    CFileOpRequest rename(FileOpKind::Rename);
    rename.AddEntry(Entry(left));
    rename.newName = u"Old"_s;
    ASSERT_EQ(rename.Run(), FileOpResult::Done);
    EXPECT_TRUE(Entry("Old")->IsExcluded());
    CFileOpRequest copy(FileOpKind::Copy);
    copy.AddEntry(Entry(included));
    copy.targetFolder = Entry("below");
    ASSERT_EQ(copy.Run(), FileOpResult::Done);
    EXPECT_FALSE(Entry("below/" + included)->IsExcluded());
}

TEST_F(BackupFixture, AnotherProgramLeavesARunningBackupAlone)
{
    WritePicture("a.jpg");
    Open();
    Scan();
    const BackupReport made = BackUp(nullptr, [&](BackupStep step, double) {
        if (step == BackupStep::Files)
            CBackup::RemoveUnfinished(*data->GetDatabase()); // as the next backup begins
        return true;
    });
    ASSERT_TRUE(made.isDone) << made.failure.toStdString();
    EXPECT_THAT(made.notSaved, IsEmpty());
    EXPECT_THAT(ListUnit(made.unit.backupPath), ElementsAre("pictures/a.jpg"));
}

TEST_F(BackupFixture, AWholeOneIsListedWithoutItsDiskAlsoAfterAKill)
{
    WritePicture("a.jpg");
    Open();
    Scan();
    const BackupReport made = BackUp();
    ASSERT_TRUE(made.isDone) << made.failure.toStdString();
    NoteUnfinishedBackup(made.unit.backupPath, true); // as a kill at the very end leaves it
    const auto count = [&] { return FindBackups(data->GetDatabase(), Path("catalog")).size(); };
    EXPECT_EQ(count(), 1U);
    ASSERT_TRUE(orv::RenameFile(Path("backups"), Path("away")));
    EXPECT_EQ(count(), 1U);
}

TEST_F(BackupFixture, WhatAMissingOrStrangeBackupHeldIsListed)
{
    for (const char* name : {"a.jpg", "b.jpg", "c.jpg"})
        WritePicture(name);
    Open();
    Scan();
    const BackupReport first = BackUp();
    WritePicture("b.jpg", 80);
    WritePicture("c.jpg", 80);
    Scan();
    const BackupReport second = BackUp(&first.unit);
    ASSERT_TRUE(second.isDone);
    Close();
    ASSERT_TRUE(orv::DeleteFolderTree(first.unit.backupPath)); // with the only copy of a
    const std::string copy = second.unit.backupPath.toStdString() + "/pictures/b.jpg";
    std::filesystem::remove(copy);
    std::filesystem::create_symlink("/etc/hostname", copy);
    std::filesystem::remove_all(Pictures(""));
    AgreeingHost host;
    const RestoreReport report = CRestore(Path("restored"), second.unit).Run(host);
    ASSERT_TRUE(report.isDone) << report.failure.toStdString();
    EXPECT_EQ(report.notRestored.size(), 2) << report.notRestored.join(u'\n').toStdString();
    EXPECT_EQ(ReadPictures().size(), 1);
}

TEST_F(BackupFixture, ATakenNameBecomesANumberAndItsSidecarFollows)
{
    // Two folders of the person that are called alike.
    const QString settings = qEnvironmentVariable("XDG_CONFIG_HOME") + u"/user-dirs.dirs"_s;
    ASSERT_TRUE(orv::CreateFolders(orv::GetParentPath(settings)));
    const std::string folders
        = "XDG_PICTURES_DIR=\"" + Pictures("one/Media") + "\"\nXDG_VIDEOS_DIR=\"" + Pictures("two/Media") + "\"\n";
    ASSERT_TRUE(orv::ReplaceFile(settings, QByteArray::fromStdString(folders)));
    for (const char* place : {"one", "two"}) {
        WriteText(place + "/Media/a.jpg.xmp"s, place);
        WritePicture(place + "/Media/a.jpg"s, place == "one"s ? 60 : 70);
    }
    Open();
    Scan();
    CBackupInfo info = MakeInfo(BackupFlag::Images);
    info.rootFlags = BackupFlag::WithoutThumbnails | BackupFlag::Images | BackupFlag::FromLocalDisks;
    info.rootFolderPath.clear();
    const auto files = ReadPictures();
    const BackupReport made = CBackup(*data->GetDatabase(), info, 0).Run({});
    ASSERT_TRUE(made.isDone) << made.failure.toStdString();
    EXPECT_THAT(ListUnit(made.unit.backupPath), ElementsAre("Media/a.jpg", "Media/a.jpg.xmp"));
    EXPECT_THAT(made.notSaved, IsEmpty());
    Close();
    std::filesystem::remove_all(Pictures(""));
    AgreeingHost host;
    EXPECT_TRUE(CRestore(Path("restored"), made.unit).Run(host).isDone);
    EXPECT_EQ(ReadPictures(), files);
    std::filesystem::remove(settings.toStdString());
}

TEST_F(BackupFixture, LinkedPicturesComeBackWhereTheFolderIsNow)
{
    const QString settings = qEnvironmentVariable("XDG_CONFIG_HOME") + u"/user-dirs.dirs"_s;
    ASSERT_TRUE(orv::CreateFolders(orv::GetParentPath(settings)));
    const std::string link = Path("Mine").toStdString();
    ASSERT_TRUE(orv::ReplaceFile(settings, QByteArray::fromStdString("XDG_PICTURES_DIR=\"" + link + "\"\n")));
    std::filesystem::create_directories(Pictures("old disk"));
    WritePicture("old disk/a.jpg");
    std::filesystem::create_symlink(Pictures("old disk"), link);
    Open();
    Scan();
    const BackupReport made = BackUp();
    ASSERT_TRUE(made.isDone) << made.failure.toStdString();
    Close();
    std::filesystem::remove_all(Pictures("old disk"));
    std::filesystem::remove(link);
    std::filesystem::create_directory(link);
    AgreeingHost host;
    EXPECT_TRUE(CRestore(Path("restored"), made.unit).Run(host).isDone);
    EXPECT_TRUE(std::filesystem::exists(link + "/a.jpg"));
    std::filesystem::remove(settings.toStdString());
}

TEST_F(BackupFixture, PicturesStayWhenTheirFolderIsNowOneThatWasInIt)
{
    const QString settings = qEnvironmentVariable("XDG_CONFIG_HOME") + u"/user-dirs.dirs"_s;
    ASSERT_TRUE(orv::CreateFolders(orv::GetParentPath(settings)));
    const auto choose = [&](const std::string& folder) {
        return orv::ReplaceFile(settings, QByteArray::fromStdString("XDG_PICTURES_DIR=\"" + folder + "\"\n"));
    };
    ASSERT_TRUE(choose(Pictures("all")));
    std::filesystem::create_directories(Pictures("all/new"));
    WritePicture("all/new/a.jpg");
    Open();
    Scan();
    const BackupReport made = BackUp();
    ASSERT_TRUE(made.isDone) << made.failure.toStdString();
    Close();
    ASSERT_TRUE(choose(Pictures("all/new")));
    std::filesystem::remove(Pictures("all/new/a.jpg"));
    AgreeingHost host;
    const RestoreReport report = CRestore(Path("restored"), made.unit).Run(host);
    EXPECT_TRUE(report.isDone) << report.failure.toStdString();
    EXPECT_TRUE(std::filesystem::exists(Pictures("all/new/a.jpg")));
    std::filesystem::remove(settings.toStdString());
}

TEST_F(BackupFixture, ACancelledRestoreSaysWhatItHasDone)
{
    for (const char* name : {"a.jpg", "b.jpg", "c.jpg"})
        WritePicture(name);
    Open();
    Scan();
    const BackupReport made = BackUp();
    ASSERT_TRUE(made.isDone);
    std::filesystem::remove_all(Pictures(""));
    AgreeingHost host;
    host.onProgress = [](RestoreStep step, double part) { return step != RestoreStep::Files || part < 0.5; };
    const RestoreReport report = CRestore(Path("catalog"), made.unit).Run(host);
    EXPECT_TRUE(report.wasCancelled);
    EXPECT_EQ(report.restored.size(), 2);
    EXPECT_TRUE(data->GetDatabase()->Do(CDatabaseRequestManager::ProbeConnection)) << "the catalog is as it was";
    EXPECT_FALSE(orv::FileExists(Path("catalog.new")));
}

TEST_F(BackupFixture, WhatIsStoppedLeavesNothing)
{
    WritePicture("a.jpg");
    Open();
    Scan();
    const BackupReport good = BackUp();
    ASSERT_TRUE(good.isDone);
    for (const BackupStep stopped : {BackupStep::Prepare, BackupStep::Files, BackupStep::Catalog, BackupStep::Proof}) {
        WritePicture("a.jpg", 100 + static_cast<int>(stopped));
        const BackupReport report = BackUp(&good.unit, [&](BackupStep step, double part) {
            return step != stopped || (step == BackupStep::Catalog && part == 0); // amid its copying
        });
        EXPECT_TRUE(report.wasCancelled);
        EXPECT_EQ(report.failure, QString());
        EXPECT_THAT(report.notSaved, IsEmpty());
        EXPECT_EQ(FindBackupsIn(Path("backups")).size(), 1);
        EXPECT_EQ(std::distance(std::filesystem::directory_iterator(Path("backups").toStdString()), {}), 1);
        std::vector<CBackupInfo> known;
        EXPECT_TRUE(data->GetDatabase()->Do(CDatabaseRequestManager::GetBackupList, known));
        EXPECT_EQ(known.size(), 1);
    }
    CBackupInfo inside = MakeInfo(BackupFlag::OnlyCatalog);
    inside.backupPath = Path("catalog/backups");
    EXPECT_FALSE(CBackup(*data->GetDatabase(), inside, 0).Run({}).isDone);
}

TEST_F(BackupFixture, NothingIsWrittenInPlaceOfALostDrive)
{
    for (const char* name : {"a.jpg", "b.jpg", "c.jpg"})
        WritePicture(name);
    Open();
    Scan();
    const std::string drive = Path("backups").toStdString(), away = drive + ".away";
    for (const BackupStep when : {BackupStep::Files, BackupStep::Catalog, BackupStep::Proof}) {
        std::once_flag once;
        const BackupReport report = BackUp(nullptr, [&](BackupStep step, double) {
            if (step == when)
                std::call_once(once, [&] {
                    std::filesystem::rename(drive, away);
                    std::filesystem::create_directory(drive); // where it was mounted
                });
            return true;
        });
        EXPECT_FALSE(report.isDone);
        EXPECT_TRUE(report.lostDrive);
        EXPECT_TRUE(std::filesystem::remove(drive)) << "it was empty";
        std::filesystem::rename(away, drive);
    }
    EXPECT_TRUE(BackUp().isDone);
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(drive), {}), 1) << "the unfinished ones are gone";
}

TEST(BackupSet, DescriptionsSayWhatTheyWereGiven)
{
    CBackupInfo info{.name = u"Müller :: 2"_s, .date = GetCurrentFileTime(), .rootID = 3, .unitID = int64_t{1} << 40};
    info.rootFlags = BackupFlag::Images | BackupFlag::FromFolder;
    info.rootFolderPath = u"/home/anna/Pictures"_s;
    info.homePath = u"/home/anna"_s;
    const auto read = BackupSet::ParseDescriptor(BackupSet::ToDescriptor(info));
    ASSERT_TRUE(read);
    EXPECT_TRUE(BackupSet::IsSameUnit(*read, info));
    EXPECT_EQ(BackupSet::ToDescriptor(*read), BackupSet::ToDescriptor(info));

    const auto parse = [](const QString& text) {
        return BackupSet::ParseDescriptor(
            {reinterpret_cast<const char*>(text.utf16()), static_cast<qsizetype>(text.size() * 2)});
    };
    EXPECT_EQ(parse(u"Comment::x\n\nUnitID::7\nMaster::true"_s)->unitID, 7);
    EXPECT_FALSE(parse(u"UnitID::7\nNote"_s));
    EXPECT_FALSE(parse({}));
}

TEST(BackupSet, FilesLieBelowTheFolderThatPeopleKnow)
{
    const BackupSet::UserFolders folders{u"/home/anna/Pictures"_s, {}, {}, u"/home/anna/Documents"_s, {}, {}};
    const struct {
        QString path, root;
        std::string place;
    } cases[] = {{u"/home/anna/Pictures/2020/a.jpg"_s, {}, "Pictures/2020/a.jpg"},
        {u"/home/anna/Pictures2/a.jpg"_s, {}, "home/anna/Pictures2/a.jpg"}, {u"/photos/a.jpg"_s, {}, "photos/a.jpg"},
        {u"/photos/photos/a.jpg"_s, u"/photos"_s, "photos/photos/a.jpg"},
        {u"/data/Family/2020/a.jpg"_s, u"/data/Family"_s, "Family/2020/a.jpg"}, {u"/a.jpg"_s, u"/"_s, "a.jpg"}};
    for (const auto& [path, root, place] : cases)
        EXPECT_EQ(BackupSet::GetPlaceInUnit(path, root, folders).toStdString(), place);
}

TEST(BackupReminder, ComesWhenItsTimeHasPassed)
{
    const QDateTime now(QDate(2026, 3, 31), QTime(10, 0), Qt::UTC);
    const struct {
        int interval;
        QDateTime last;
        bool isDue;
    } cases[] = {{0, now.addSecs(-604'800), true}, {0, now.addSecs(-604'799), false}, {2, now.addDays(-20), false},
        {2, now.addDays(-32), true}, {6, now.addDays(-364), false}, {7, now.addYears(-9), false},
        {0, now.addDays(1), false}};
    for (const auto& [interval, last, isDue] : cases)
        EXPECT_EQ(IsBackupDueAfter(interval, last, now), isDue) << interval << ' ' << last.toString().toStdString();
}
