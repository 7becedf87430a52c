#include "Products/Mirell/Lightroom/Engine/LightroomImport.h"

#include "Common/Catalog/Model/CCollectionHelper.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/Utils/PathUtils.h"
#include "Products/Mirell/Backup/Tests/BackupFixture.h"
#include "Products/Mirell/Lightroom/Engine/CLightroomCatalog.h"
#include "Products/Mirell/Lightroom/Tests/LightroomSample.h"

#include <sqlite3.h>

using testing::Pair, testing::UnorderedElementsAre;

namespace {

struct LightroomImport : BackupFixture {
    LightroomImport()
    {
        WritePicture("a.jpg");
        WritePicture("below/b.jpg");
        Open();
        Scan();
        Rate("below/b.jpg", 4);
        std::filesystem::create_directory(Path("lr").toStdString());
        sqlite3* made = nullptr;
        EXPECT_EQ(sqlite3_open(choice.path.toUtf8(), &made), SQLITE_OK);
        file.reset(made);
        Do("pragma journal_mode=wal");
        Do(LightroomSample);
    }
    void Do(const char* command) const
    {
        char* error = nullptr;
        EXPECT_EQ(sqlite3_exec(file.get(), command, nullptr, nullptr, &error), SQLITE_OK) << (error ? error : "");
    }
    LightroomReport Run()
    {
        return RunLightroomImport(
            *data, choice, {.progress = [](LightroomStep, double) { return true; }, .askForFolders = ask});
    }
    [[nodiscard]] std::map<std::string, std::string> GetCollections() const
    {
        std::map<std::string, std::string> parents;
        for (const CDBCollectionTree& tree : data->GetCollectionHelper()->GetCollectionTrees())
            for (const CDBCollectionRec& each : tree)
                for (const CDBCollectionRec& parent : tree)
                    if (parent.COL_ID == each.PRNT_ID && !(each.ATTRIBS & CollectionAttribute::Smart))
                        parents[each.NAME.toStdString()] = parent.NAME.toStdString();
        return parents;
    }

    LightroomChoice choice{.path = Path("lr/mine.lrcat")};
    AskForDisks ask = [](std::vector<OldDisk>&) {
        ADD_FAILURE() << "asked";
        return false;
    };
    std::unique_ptr<sqlite3, int (*)(sqlite3*)> file{nullptr, sqlite3_close};
};

} // namespace

TEST_F(LightroomImport, BringsWhatPeopleHaveSaid)
{
    const QByteArray before
        = orv::ReadWholeFile(choice.path).value(); // its news are still beside it, as of a running program
    const LightroomReport report = Run();
    ASSERT_TRUE(report.isDone) << report.failure.toStdString();
    EXPECT_EQ(report.found, 2);
    EXPECT_EQ(report.missing, 3);
    EXPECT_EQ(report.missingFolders.size(), 2);
    EXPECT_EQ(orv::ReadWholeFile(choice.path).value(), before);

    const DirEntryRefCountPtr a = Entry("a.jpg"), b = Entry("below/b.jpg");
    EXPECT_EQ(a->GetRating(LoadMode::CatalogAgain), 3) << "that of the picture, not of its virtual copy";
    EXPECT_EQ(a->GetLabel(LoadMode::CatalogAgain), u"Red");
    EXPECT_EQ(b->GetRating(LoadMode::CatalogAgain), 0) << "as the person was told";
    EXPECT_THAT(GetCollections(),
        UnorderedElementsAre(Pair("Trips", "My collections"), Pair("Rome", "Trips"), Pair("About", testing::_),
            Pair("Round", testing::_)));
    EXPECT_TRUE(a->IsInCollection(LoadMode::CatalogAgain));
    EXPECT_FALSE(b->IsInCollection(LoadMode::CatalogAgain));
    EXPECT_TRUE(a->HasKeywords(LoadMode::CatalogAgain) && b->HasKeywords(LoadMode::CatalogAgain));
    CKeywordTree keywords;
    for (const CDBKeywordTree& tree : data->GetKeywordHelper()->GetKeywordTrees())
        for (const CDBKeywordRec& keyword : tree)
            keywords.Insert(keyword);
    EXPECT_NE(keywords.FindChild(keywords.FindChild(0, u"Family"_s), u"Kids"_s), 0);
    EXPECT_NE(keywords.FindChild(0, u"a_b"_s), 0);

    const size_t count = GetCollections().size();
    EXPECT_TRUE(Run().isDone);
    EXPECT_EQ(GetCollections().size(), count) << "a second import finds what the first has made";
}

TEST_F(LightroomImport, ASecondImportFindsALongNameThatWasTaken)
{
    CCollectionHelper& helper = *data->GetCollectionHelper();
    const auto countAll = [&] {
        size_t count = 0;
        for (const CDBCollectionTree& tree : helper.GetCollectionTrees())
            count += tree.GetCount();
        return count;
    };
    CDBCollectionRec plain{.NAME = QString(255, u'a')};
    ASSERT_TRUE(helper.CreateCollection(helper.GetCollectionTrees()[0].GetAt(0).COL_ID, plain));
    Do(("update AgLibraryCollection set name = '" + std::string(255, 'a') + "' where name = 'Trips'").c_str()); // a set
    ASSERT_TRUE(Run().isDone);
    const size_t count = countAll();
    EXPECT_TRUE(Run().isDone);
    EXPECT_EQ(countAll(), count);
}

TEST_F(LightroomImport, PicturesInALeftOutFolderDontKeepTheOthersFromTheirKeywords)
{
    ASSERT_TRUE(Entry("below")->SetExclusionState(true));
    const LightroomReport report = Run();
    EXPECT_TRUE(report.isDone) << report.failure.toStdString();
    EXPECT_EQ(report.leftOut, 1);
    EXPECT_TRUE(Entry("a.jpg")->HasKeywords(LoadMode::CatalogAgain));
    EXPECT_TRUE(Entry("a.jpg")->IsInCollection(LoadMode::CatalogAgain));
}

TEST_F(LightroomImport, AsksForFoldersOfAnotherMachine)
{
    Do("update AgLibraryRootFolder set relativePathFromCatalog = null");
    int asked = 0;
    ask = [&](std::vector<OldDisk>& folders) {
        ++asked;
        EXPECT_EQ(folders.size(), 1);
        EXPECT_EQ(folders[0].lastPlace, u"C:/Users/Ann/pictures/");
        folders[0].newPlace = asked == 1 ? QString() : orv::FromFileBytes(Pictures("")).chopped(1);
        return true;
    };
    const LightroomReport none = Run();
    EXPECT_FALSE(none.isDone);
    EXPECT_NE(none.failure, QString());
    EXPECT_EQ(Entry("below/b.jpg")->GetRating(LoadMode::CatalogAgain), 4);
    EXPECT_TRUE(Run().isDone);
}

TEST_F(LightroomImport, RefusesWhatIsNoSuchCatalog)
{
    Do("drop table AgLibraryFile");
    EXPECT_NE(Run().failure, QString());
    file.reset();
    ASSERT_TRUE(orv::ReplaceFile(choice.path, QByteArray(5000, 'x')));
    EXPECT_NE(Run().failure, QString());
    choice.path = Path("nothing.lrcat");
    EXPECT_NE(Run().failure, QString());
    std::stop_source stop;
    stop.request_stop();
    EXPECT_FALSE(CLightroomCatalog::Read(choice.path, stop.get_token()));
}
