// Catalogs that leave and come back, through everything that the wizards call.
#include "Products/Mirell/Maintenance/Engine/ExchangeRun.h"

#include "Common/Catalog/Browse/CatalogDescriptor.h"
#include "Common/Catalog/Interfaces/CDBKeywordInterface.h"
#include "Common/Catalog/Model/CatalogPaths.h"
#include "Common/Catalog/Model/MissingFiles.h"
#include "Common/Platform/KnownFolders.h"
#include "Products/Mirell/Backup/Tests/BackupFixture.h"

#include <linux/capability.h>
#include <sys/syscall.h>
#include <unistd.h>

using testing::ElementsAre;

namespace {

const AskForDisks s_nobody = [](std::vector<OldDisk>&) { return false; };
const StepProgress s_go = [](int, double) { return true; };

struct ExchangeRun : BackupFixture {
    ExchangeRun()
    {
        qputenv("HOME", home.path().toUtf8()); // moved files are looked for there
        WritePicture("a.jpg"); // of different sizes: all are made in one moment, and nothing else tells them apart
        WritePicture("b.jpg", 100);
        WritePicture("below/c.jpg", 120);
        Open();
        Scan();
        Rate("a.jpg", 4);
    }
    ~ExchangeRun() override { qputenv("HOME", oldHome); }

    [[nodiscard]] CDatabaseAccess& Database() const { return *data->GetDatabase(); }
    [[nodiscard]] ExportChoice Choose(const char* name) const
    {
        return {.folder = Path("out"), .name = name, .what = {}};
    }
    void Export(const ExportChoice& choice) const
    {
        EXPECT_EQ(CheckExportTarget(choice, Database().GetPath()).toStdString(), "");
        const ExchangeReport report = RunExport(Database(), choice, s_go);
        EXPECT_TRUE(report.isDone) << report.failure.toStdString();
    }
    static std::vector<std::string> ReadKeywords(const QString& catalog)
    {
        CDBConnection connection;
        EXPECT_EQ(connection.Connect(catalog, CatalogAccess::Shared), CatalogResult::Success);
        CollectionClass<CDBKeywordRec> keywords;
        EXPECT_EQ(connection.Get<CDBKeywordInterface>()->GetKeywordRootRecList(keywords), CatalogResult::Success);
        std::vector<std::string> names;
        for (const CDBKeywordRec& keyword : keywords)
            names.push_back(keyword.NAME.toStdString());
        return names;
    }
    // What lies beside the catalog, without its own files.
    [[nodiscard]] std::vector<std::string> Neighbours() const
    {
        std::vector<std::string> names;
        for (orv::CFolderReader folder(home.path()); folder.Next();)
            if (folder.Name().startsWith(u"catalog"))
                names.push_back(folder.Name().toStdString());
        std::ranges::sort(names);
        return names;
    }

    const QByteArray oldHome = qgetenv("HOME");
};

// Takes from this thread that the administrator may read everything.
struct UsualRights {
    UsualRights()
    {
        syscall(SYS_capget, &header, before);
        __user_cap_data_struct usual[] = {before[0], before[1]};
        usual[0].effective &= ~(1U << CAP_DAC_OVERRIDE | 1U << CAP_DAC_READ_SEARCH);
        syscall(SYS_capset, &header, usual);
    }
    ~UsualRights() { syscall(SYS_capset, &header, before); }

    __user_cap_header_struct header{.version = _LINUX_CAPABILITY_VERSION_3, .pid = 0};
    __user_cap_data_struct before[2] = {};
};

} // namespace

TEST_F(ExchangeRun, AnExportedCatalogBringsItsValuesBack)
{
    const int64_t keywordID = ObtainKeyword(*data, u"For next summer"_s); // no picture has it yet
    Export(Choose("Gift.DBIN "));
    EXPECT_EQ(CheckCatalogDescriptor(Path("out/Gift"), MissingDescriptor::IsReported), DescriptorState::Ours);
    ASSERT_TRUE(orv::ReplaceFile(Path("out/Gift/diary.txt"), "mine"));
    Rate("a.jpg", 5);
    Export(Choose("Gift")); // replaces the first one
    EXPECT_EQ(orv::ReadWholeFile(Path("out/Gift/diary.txt")).value_or(QByteArray()), "mine");
    EXPECT_EQ(ReadRating(Path("out/Gift"), u"a.jpg"_s), 5);

    ASSERT_TRUE(Database().Do(CDatabaseRequestManager::DeleteKeyword, keywordID, false));
    Rate("a.jpg", 1);
    Rate("b.jpg", 2);
    ASSERT_TRUE(orv::ReplaceFile(Path("catalog/notes.txt"), "mine"));
    // It may be stopped at any time.
    for (int last = 0; last < 12; last += 3) {
        int told = 0;
        const ExchangeReport report = RunImport(
            Database(), {.source = Path("out/Gift")}, s_nobody, [&](int, double) { return ++told <= last * last; });
        EXPECT_TRUE(report.wasCancelled) << last;
        EXPECT_EQ(ReadRating(Path("catalog"), u"a.jpg"_s), 1);
        EXPECT_THAT(Neighbours(), ElementsAre("catalog", "catalog.dbin"));
    }
    const ExchangeReport report = RunImport(Database(), {.source = Path("out/Gift")}, s_nobody, s_go);
    ASSERT_TRUE(report.isDone) << report.failure.toStdString();
    EXPECT_EQ(ReadRating(Path("catalog"), u"a.jpg"_s), 5);
    EXPECT_EQ(ReadRating(Path("catalog"), u"b.jpg"_s), 2) << "the other one says nothing";
    EXPECT_THAT(ReadKeywords(Path("catalog")), ElementsAre("For next summer"));
    int replaced = 0; // what it gave up can be had back
    for (orv::CFolderReader trash(orv::LocalDataPath(u"Trash/files"_s)); trash.Next();)
        if (trash.Name().startsWith(u"catalog before"_s) && trash.Kind() == orv::FileKind::Folder)
            replaced = ReadRating(orv::PathCombine(orv::LocalDataPath(u"Trash/files"_s), trash.Name()), u"a.jpg"_s);
    EXPECT_EQ(replaced, 1);
    EXPECT_TRUE(orv::FileExists(Path("catalog/notes.txt")));
    EXPECT_THAT(Neighbours(), ElementsAre("catalog", "catalog.dbin"));
}

TEST_F(ExchangeRun, WhatAHalfCopiedExportHasLostReplacesNothing)
{
    const int64_t id = Entry("below/c.jpg")->GetAssetID(LoadMode::Catalog);
    ASSERT_TRUE(Database().ChangeAssets({id}, {.CAPTION = u"Summer"_s, .ChangedFields = AssetField::CAPTION}));
    Export(Choose("Gift"));
    for (const char* file : {"out/Gift/Asset.dbf", "out/Gift/Asset.fpt"}) {
        const QByteArray whole = orv::ReadWholeFile(Path(file)).value_or(QByteArray());
        ASSERT_TRUE(orv::ReplaceFile(Path(file), whole.chopped(whole.size() / 4)));
        const ExchangeReport report = RunImport(Database(), {.source = Path("out/Gift")}, s_nobody, s_go);
        EXPECT_FALSE(report.isDone) << file;
        EXPECT_NE(report.failure, QString()) << file;
        ASSERT_TRUE(orv::ReplaceFile(Path(file), whole));
    }
    ASSERT_TRUE(orv::ReplaceFile(Path("out/Gift/Asset.dbf"), "torn"));
    EXPECT_NE(CheckImportSource(Path("out/Gift"), Database().GetPath()), QString());
}

TEST_F(ExchangeRun, NothingIsReplacedThatIsNoExport)
{
    const QString catalog = Database().GetPath();
    const struct {
        QString folder;
        const char* name;
        bool isRefused;
    } cases[] = {{home.path(), "catalog", true}, {home.path(), "catalog.dbin", true}, {catalog, "Inside", true},
        {home.path(), "", true}, {home.path(), " .dbin", true}, {home.path(), "../up", true},
        {home.path(), "pictures", true}, {home.path(), "New", false}};
    for (const auto& [folder, name, isRefused] : cases)
        EXPECT_EQ(!CheckExportTarget({.folder = folder, .name = name, .what = {}}, catalog).isEmpty(), isRefused)
            << name;
    EXPECT_NE(CheckImportSource(catalog, catalog), QString());
    EXPECT_NE(CheckImportSource(Path("pictures"), catalog), QString());

    ExportChoice nothing = Choose("Nothing"); // selected files that the catalog doesn't have
    nothing.what.isWhole = false;
    EXPECT_NE(RunExport(Database(), nothing, s_go).failure, QString());
    EXPECT_FALSE(orv::FileExists(nothing.GetPath()));

    WriteText("no text.txt", "no export");
    const ExchangeReport report
        = RunImport(Database(), {.source = orv::FromFileBytes(Pictures("no text.txt"))}, s_nobody, s_go);
    EXPECT_FALSE(report.isDone);
    EXPECT_NE(report.failure, QString());
}

TEST_F(ExchangeRun, OnlyWhatIsGoneCountsAsMissing)
{
    std::filesystem::remove(Pictures("a.jpg"));
    std::filesystem::remove_all(Pictures("below"));
    std::filesystem::remove(Pictures("b.jpg"));
    std::filesystem::create_symlink("nowhere", Pictures("b.jpg"));
    const auto missing = FindMissingFiles(Database(), [](double) { return true; });
    ASSERT_TRUE(missing);
    std::vector<std::string> names;
    for (const QString& path : missing->paths)
        names.push_back(orv::ToFileBytes(path).substr(Pictures("").size()));
    EXPECT_THAT(names, ElementsAre("a.jpg", "below", "below/c.jpg"));
    std::filesystem::create_symlink("disk that isn't mounted", Pictures("below"));
    EXPECT_EQ(FindMissingFiles(Database(), [](double) { return true; })->paths.size(), 1);
    ASSERT_TRUE(Database().Do(CDatabaseRequestManager::RemoveOrphans, missing->folderItemIDs, missing->assetIDs));
    EXPECT_THAT(Find({}), ElementsAre("b.jpg"));
    EXPECT_FALSE(FindMissingFiles(Database(), [](double) { return false; })) << "cancelled";
}

TEST_F(ExchangeRun, WhatCameBackIsntMissingAnyMore)
{
    const auto go = [](double) { return true; };
    std::filesystem::remove(Pictures("a.jpg"));
    std::filesystem::rename(Pictures("below"), Pictures("") + "../elsewhere");
    const auto before = FindMissingFiles(Database(), go);
    ASSERT_TRUE(before);
    EXPECT_EQ(before->paths.size(), 3);
    std::filesystem::rename(Pictures("") + "../elsewhere", Pictures("below"));
    std::filesystem::remove(Pictures("b.jpg")); // nobody was asked about it
    const auto still = FindStillMissing(Database(), *before, go);
    ASSERT_TRUE(still);
    EXPECT_EQ(still->paths, QStringList{orv::FromFileBytes(Pictures("a.jpg"))});
    ASSERT_TRUE(Database().Do(CDatabaseRequestManager::RemoveOrphans, still->folderItemIDs, still->assetIDs));
    EXPECT_THAT(Find({}), ElementsAre("b.jpg", "c.jpg"));
}

TEST_F(ExchangeRun, FilesThatOthersMovedUnseenKeepTheirRecords)
{
    if (Entry("a.jpg")->GetCreatedTime(LoadMode::File) == orv::FileTime::None)
        GTEST_SKIP() << "nothing tells a copy here";
    const auto go = [](double) { return true; };
    Rate("b.jpg", 1);
    Rate("below/c.jpg", 3);
    Close();
    std::filesystem::create_directories(Pictures("2019/sea"));
    const auto copy = [&](const std::string& from, const std::string& to) {
        ASSERT_TRUE(orv::CopyFile(orv::FromFileBytes(Pictures(from)), orv::FromFileBytes(Pictures(to))));
    };
    copy("a.jpg", "2019/a.jpg"); // a backup, in which we look first
    std::filesystem::rename(Pictures("a.jpg"), Pictures("2019/sea/a.jpg"));
    std::filesystem::rename(Pictures("b.jpg"), Pictures("lake.jpg"));
    std::filesystem::rename(Pictures("below"), Pictures("2019/snow"));
    Open();
    EXPECT_EQ(FollowMovedFiles(*data, go).value().count, 3);
    const auto missing = FindMissingFiles(Database(), go);
    ASSERT_TRUE(missing);
    EXPECT_EQ(missing->paths, QStringList{orv::FromFileBytes(Pictures("below"))});
    ASSERT_TRUE(Database().Do(CDatabaseRequestManager::RemoveOrphans, missing->folderItemIDs, missing->assetIDs));
    const std::pair<const char*, int> now[] = {{"2019/sea/a.jpg", 4}, {"lake.jpg", 1}, {"2019/snow/c.jpg", 3}};
    for (const auto& [name, stars] : now)
        EXPECT_EQ(Entry(name)->GetRating(LoadMode::CatalogAgain), stars) << name;
}

TEST_F(ExchangeRun, FoldersThatCantBeReadAreNamedWhileRatedFilesAreMissing)
{
    using std::filesystem::perms;
    const UsualRights rights;
    const auto follow = [&] { return FollowMovedFiles(*data, [](double) { return true; }).value_or(MovedFiles()); };
    for (const char* folder : {"closed", "listed", "lost+found", "excluded"})
        std::filesystem::create_directories(Pictures(folder));
    ASSERT_TRUE(Entry("excluded")->SetExclusionState(true));
    std::filesystem::rename(Pictures("a.jpg"), Pictures("closed/a.jpg"));
    std::filesystem::remove(Pictures("b.jpg")); // nobody had said anything about it
    std::filesystem::permissions(Pictures("closed"), perms::none);
    std::filesystem::permissions(Pictures("listed"), perms::owner_read);
    std::filesystem::permissions(Pictures("lost+found"), perms::none);
    std::filesystem::permissions(Pictures("excluded"), perms::none);
    QStringList unread = follow().unread;
    unread.sort();
    EXPECT_EQ(unread, (QStringList{orv::FromFileBytes(Pictures("closed")), orv::FromFileBytes(Pictures("listed"))}));
    std::filesystem::permissions(Pictures("closed"), perms::owner_all);
    const MovedFiles moved = follow();
    EXPECT_EQ(moved.count, 1);
    EXPECT_EQ(moved.unread, QStringList());
    EXPECT_EQ(Entry("closed/a.jpg")->GetRating(LoadMode::CatalogAgain), 4);
}

TEST_F(ExchangeRun, FilesKeepTheirRecordsWhenOthersTookTheirNamesOrOnlyCopiesAreLeft)
{
    const auto go = [](double) { return true; };
    std::filesystem::create_directories(Pictures("sea"));
    std::filesystem::create_directories(Pictures("trip"));
    WritePicture("sea/c.jpg", 70);
    WritePicture("trip/e.jpg", 140);
    WritePicture("d.jpg", 80);
    Scan();
    Rate("below/c.jpg", 3);
    Rate("sea/c.jpg", 2);
    Rate("trip/e.jpg", 5);
    Close();
    std::filesystem::rename(Pictures("trip/e.jpg"), Pictures("trip/first.jpg"));
    std::filesystem::rename(Pictures("trip"), Pictures("voyage"));
    std::filesystem::rename(Pictures("below"), Pictures("old"));
    std::filesystem::rename(Pictures("sea"), Pictures("below"));
    std::filesystem::create_directories(Pictures("copies"));
    ASSERT_TRUE(orv::CopyFile(orv::FromFileBytes(Pictures("a.jpg")), orv::FromFileBytes(Pictures("copies/a.jpg"))));
    std::filesystem::remove(Pictures("a.jpg"));
    ASSERT_TRUE(orv::CopyFile(orv::FromFileBytes(Pictures("d.jpg")), orv::FromFileBytes(Pictures("copies/d.jpg"))));
    std::filesystem::remove(Pictures("d.jpg")); // nobody has said anything about it: it is only deleted
    Open();
    const bool isBirthKnown = Entry("b.jpg")->GetCreatedTime(LoadMode::File) != orv::FileTime::None;
    EXPECT_EQ(FollowMovedFiles(*data, go).value().count, isBirthKnown ? 4 : 5); // else "d.jpg" may have been moved
    const std::pair<const char*, int> now[]
        = {{"old/c.jpg", 3}, {"below/c.jpg", 2}, {"copies/a.jpg", 4}, {"voyage/first.jpg", 5}};
    for (const auto& [name, stars] : now)
        EXPECT_EQ(Entry(name)->GetRating(LoadMode::CatalogAgain), stars) << name;
}
