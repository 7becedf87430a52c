// A real catalog over a real folder, through everything above the tables.
#include "Common/Catalog/Browse/CatalogQueries.h"
#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CatalogPaths.h"
#include "Common/Catalog/Model/CCategoryHelper.h"
#include "Common/Catalog/Model/CFileOpRequest.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/Catalog/Model/CMetadataHandler.h"
#include "Common/Metadata/CFieldChanges.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/Platform/FileName.h"

#include <QImage>
#include <QTemporaryDir>
#include <QTest>

#include <gmock/gmock.h>

#include <filesystem>
#include <future>

using namespace Qt::StringLiterals;
using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {

class CatalogTest : public testing::Test {
protected:
    CatalogTest() { std::filesystem::create_directories(Pictures("below")); }
    ~CatalogTest() override
    {
        Close();
        std::filesystem::remove_all(home.path().toStdString());
    }

    [[nodiscard]] std::string Pictures(const std::string& name) const
    {
        return home.path().toStdString() + "/pictures/" + name;
    }
    void WritePicture(const std::string& name, int width = 60) const
    {
        QImage picture(width, 40, QImage::Format_RGB32);
        picture.fill(Qt::blue);
        ASSERT_TRUE(picture.save(home.path() + u"/a.jpg"_s));
        std::filesystem::rename(home.path().toStdString() + "/a.jpg", Pictures(name));
    }

    void Open()
    {
        data = std::make_unique<CDataManager>(DataManagerInit{home.path() + u"/catalog"_s});
        ASSERT_TRUE(data->ConnectCatalog()) << data->GetConnectError().toStdString();
        manager = std::make_unique<CBrowseAndScanManager>(*data);
    }
    void Close()
    {
        manager.reset();
        data.reset();
    }
    [[nodiscard]] DirEntryRefCountPtr Entry(const std::string& name) const
    {
        return data->GetEntryForPath(orv::FromFileBytes(Pictures(name)));
    }

    void Scan()
    {
        CBrowseParam param;
        param.entries.Add(Entry(""));
        param.withSubfolders = true;
        const auto job = manager->BrowseAndScan(param, {}, {});
        ASSERT_TRUE(QTest::qWaitFor([&] { return job->GetState() == CFolderEnumJob::State::Finished; }, 20'000));
    }
    std::set<std::string> Find(const CatalogQuery& query) const
    {
        std::set<std::string> names;
        EXPECT_EQ(RunCatalogQuery(*data, query, {},
                      [&](const CDirRefTable& found) {
                          for (const DirEntryRefCountPtr& entry : found)
                              names.insert(orv::ToFileBytes(entry->GetName()));
                          return true;
                      }),
            CatalogResult::Done);
        return names;
    }

    QTemporaryDir home;
    std::unique_ptr<CDataManager> data;
    std::unique_ptr<CBrowseAndScanManager> manager;
};

TEST_F(CatalogTest, WhatPeopleSaySurvivesARestart)
{
    WritePicture("a.jpg");
    Open();
    ASSERT_TRUE(Entry("a.jpg")->SetRating(4)); // before any scan
    ASSERT_TRUE(Entry("a.jpg")->SetCaption(u"Lake"_s));
    Close();

    Open();
    EXPECT_EQ(Entry("a.jpg")->GetRating(LoadMode::Catalog), 4);
    EXPECT_EQ(Entry("a.jpg")->GetCaption(LoadMode::Catalog), u"Lake"_s);
}

TEST_F(CatalogTest, FindsWhatWasScanned)
{
    WritePicture("a.jpg");
    WritePicture("below/b.jpg", 90);
    OrvMetadata own;
    own.Set(OwnKey::Rating, 3);
    own.Set(OwnKey::Keywords, {u"beach"_s, u"sun"_s});
    own.Set(OwnKey::Caption, u"A day at the sea"_s);
    ASSERT_TRUE(WriteFileMetadata(orv::FromFileBytes(Pictures("below/b.jpg")), {.own = &own}));
    Open();
    Scan();

    EXPECT_THAT(Find({.special = SpecialImageWell}), UnorderedElementsAre("a.jpg", "b.jpg"));
    EXPECT_THAT(Find({.ratings = {3}}), ElementsAre("b.jpg"));
    EXPECT_THAT(Find({.text = u"sea"_s}), ElementsAre("b.jpg"));
    CatalogQuery inFolder;
    inFolder.folders.Add(Entry("below"));
    EXPECT_THAT(Find(inFolder), ElementsAre("b.jpg"));

    const auto trees = data->GetKeywordHelper()->GetKeywordTrees();
    ASSERT_EQ(trees.size(), 2U);
    EXPECT_THAT(Find({.keywords = {trees[0].GetAt(0).KW_ID}}), ElementsAre("b.jpg"));
    const DirEntryRefCountPtr picture = Entry("below/b.jpg");
    std::async(std::launch::async, [&] {
        MetadataValue value;
        EXPECT_TRUE(picture->GetMetadata(MDSF_DB_KEYWORDS, value, LoadMode::Catalog));
    }).wait();
    MetadataValue keywords; // the window's thread never asks
    QStringList names;
    ASSERT_TRUE(picture->GetMetadata(MDSF_DB_KEYWORDS, keywords, LoadMode::Loaded));
    EXPECT_TRUE(keywords.GetStrings(names));
    EXPECT_THAT(names, UnorderedElementsAre(u"beach"_s, u"sun"_s));
    EXPECT_EQ(Entry("below/b.jpg")->GetWidth(LoadMode::Catalog), 90);
    MetadataValue type;
    QString text;
    ASSERT_TRUE(picture->GetMetadata(MDSF_IMAGE_TYPE, type, LoadMode::Loaded));
    EXPECT_TRUE(type.FormatForDisplay(text));
    EXPECT_EQ(text, u"JPEG"_s);
}

TEST_F(CatalogTest, FollowsWhatOtherProgramsWriteIntoFilesAndTakeOut)
{
    WritePicture("a.jpg");
    Open();
    const auto write = [&](const QString& title) { // as another program: the catalog isn't told
        MetadataValue value;
        if (title.isEmpty())
            value.SetEmpty(&CMetadataFieldDefn::GetBuiltIn(MDSF_IPTC_OBJECTNAME));
        else
            value.SetFromText(&CMetadataFieldDefn::GetBuiltIn(MDSF_IPTC_OBJECTNAME), title);
        CFieldChanges changes;
        changes.Add(value);
        ASSERT_TRUE(WriteFieldChanges(orv::FromFileBytes(Pictures("a.jpg")), changes));
    };
    const auto read = [&] {
        MetadataValue value;
        QString text;
        Entry("a.jpg")->GetMetadata(MDSF_IPTC_OBJECTNAME, value, LoadMode::CatalogAgain);
        value.GetText(text);
        return text;
    };
    for (const QString& title : {u"Lake"_s, u"Sea"_s, QString()}) {
        write(title);
        Close();
        Open();
        Scan();
        EXPECT_EQ(read(), title);
    }
    write(u"Lake"_s);
    MetadataValue value;
    Entry("a.jpg")->GetMetadata(MDSF_EXIF_MAKE, value, LoadMode::FileAndStore);
    EXPECT_EQ(read(), u"Lake"_s);
    write({});
    Entry("a.jpg")->GetMetadata(MDSF_EXIF_MAKE, value, LoadMode::FileAndStore);
    EXPECT_EQ(read(), QString());
}

TEST_F(CatalogTest, KnowsWhichPicturesWereDevelopedOrHaveSnapshots)
{
    WritePicture("a.jpg");
    const QString path = orv::FromFileBytes(Pictures("a.jpg"));
    OrvMetadata own;
    own.Set(OwnKey::DevelopSettings, u"<settings/>"_s);
    own.Set(OwnKey::Snapshots, {u"<s>1</s>"_s, u"<s>2</s>"_s});
    ASSERT_TRUE(WriteFileMetadata(path, {.own = &own}));
    for (const bool has : {true, false}) {
        Open();
        Scan();
        EXPECT_EQ(Entry("a.jpg")->IsDeveloped(LoadMode::CatalogAgain), has);
        EXPECT_EQ(Entry("a.jpg")->HasSnapshots(LoadMode::CatalogAgain), has);
        Close();
        own.Set(OwnKey::DevelopSettings, QStringList());
        own.Set(OwnKey::Snapshots, QStringList());
        ASSERT_TRUE(WriteFileMetadata(path, {.own = &own}));
    }
}

TEST_F(CatalogTest, TypedKeywordsFindTheirPlaceInTheTree)
{
    Open();
    const int64_t dogs = ObtainTypedKeyword(*data, u"Dogs<Animals"_s);
    EXPECT_EQ(ObtainTypedKeyword(*data, u" dogs < animals <"_s), dogs);
    EXPECT_EQ(ObtainTypedKeyword(*data, u"Dogs"_s), dogs);
    EXPECT_NE(ObtainTypedKeyword(*data, u"Dogs<Toys"_s), dogs);
    EXPECT_EQ(ObtainTypedKeyword(*data, u" < "_s), 0);
    CDBKeywordRec keyword, parent;
    ASSERT_TRUE(data->GetKeywordHelper()->GetKeywordInfo(dogs, keyword));
    ASSERT_TRUE(data->GetKeywordHelper()->GetKeywordInfo(keyword.PRNT_ID, parent));
    EXPECT_EQ(QString(parent.NAME), u"Animals"_s);
}

TEST_F(CatalogTest, RecordsFollowTheirFiles)
{
    const std::vector<std::string> names{"plain.jpg", "bad\xff.jpg", "back\\slash.jpg", "a:b>c.jpg", "blank .jpg"};
    Open();
    for (const std::string& name : names) {
        WritePicture(name);
        ASSERT_TRUE(Entry(name)->SetRating(5));
    }
    Scan();
    EXPECT_EQ(Find({.ratings = {5}}).size(), names.size());

    CFileOpRequest move(FileOpKind::Move);
    for (const std::string& name : names)
        move.AddEntry(Entry(name));
    move.targetFolder = Entry("below");
    ASSERT_EQ(move.Run(), FileOpResult::Done);
    CFileOpRequest rename(FileOpKind::Rename);
    rename.AddEntry(Entry("below"));
    rename.newName = u"moved"_s;
    ASSERT_EQ(rename.Run(), FileOpResult::Done);
    Close();

    Open();
    CatalogQuery query{.ratings = {5}};
    query.folders.Add(Entry("moved"));
    EXPECT_EQ(Find(query).size(), names.size());
    for (const std::string& name : names)
        EXPECT_EQ(Entry("moved/" + name)->GetRating(LoadMode::Catalog), 5) << name;

    CFileOpRequest remove(FileOpKind::Delete);
    remove.deleteForEver = true;
    remove.AddEntry(Entry("moved"));
    ASSERT_EQ(remove.Run(), FileOpResult::Done);
    EXPECT_THAT(Find({.ratings = {5}}), testing::IsEmpty());
}

TEST_F(CatalogTest, CategoriesAndKeywordsGatherPictures)
{
    WritePicture("a.jpg");
    WritePicture("b.jpg");
    Open();
    CCategoryHelper& categories = *data->GetCategoryHelper();
    EXPECT_EQ(categories.GetCategoryTrees().size(), 4U); // a new catalog has some
    CDBCategoryRec holidays, lake;
    ASSERT_TRUE(categories.CreateCategory(0, u"Holidays"_s, holidays));
    ASSERT_TRUE(categories.CreateCategory(holidays.CAT_ID, u"Lake"_s, lake));
    ASSERT_TRUE(categories.AssignEntries(lake.CAT_ID, CDirRefTable({Entry("a.jpg")})));
    EXPECT_TRUE(Entry("a.jpg")->IsCategorized(LoadMode::Catalog));
    EXPECT_THAT(Find({.categories = {holidays.CAT_ID}}), ElementsAre("a.jpg"));
    EXPECT_EQ(categories.GetEntryCategories(CDirRefTable({Entry("a.jpg"), Entry("b.jpg")})),
        (std::map<int64_t, LinkStatus>{{lake.CAT_ID, LinkStatus::All}}));

    ASSERT_TRUE(categories.MoveCategory(lake.CAT_ID, 0));
    EXPECT_THAT(Find({.categories = {holidays.CAT_ID}}), testing::IsEmpty());
    EXPECT_THAT(Find({.categories = {lake.CAT_ID}}), ElementsAre("a.jpg"));
    ASSERT_TRUE(categories.DeleteCategory(lake.CAT_ID));
    EXPECT_FALSE(Entry("a.jpg")->IsCategorized(LoadMode::CatalogAgain));
}

} // namespace
