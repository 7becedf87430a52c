#include "Products/Mirell/PhotoDiscs/Engine/PhotoDiscs.h"

#include "Common/Catalog/Folders/CDiscFiles.h"
#include "Common/Catalog/Folders/COfflineFolder.h"
#include "Common/Catalog/Model/CatalogPaths.h"
#include "Common/Catalog/Model/CFileOpRequest.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/Catalog/Tests/CatalogFixture.h"
#include "Common/PImage/CDIBPtr.h"
#include "Products/Mirell/PhotoDiscs/Engine/DiscCatalog.h"

#include <QScopeGuard>

#include <fstream>

using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {

class PhotoDiscsTest : public CatalogTest {
protected:
    PhotoDiscsTest()
    {
        static const bool isKnown = (CDiscFiles::Start(), true);
        static_cast<void>(isKnown);
        disc = {.mountPoint = home.path() + u"/pictures"_s, .label = u"ROME"_s, .discId = u"1234"_s};
        CDiscFiles::Get().getVolumes = [this] { return isIn ? std::vector{disc} : std::vector<orv::Volume>(); };
    }
    ~PhotoDiscsTest() override { CDiscFiles::Get().getVolumes = orv::GetVolumes; }

    void Put(bool in)
    {
        isIn = in;
        CDiscFiles::Get().LookAtDrives();
    }
    DiscReport Scan()
    {
        EXPECT_TRUE(StorePhotoDisc(*data, u"Rome"_s, disc));
        return ScanPhotoDisc(*data, u"Rome"_s, [](int, int) {}, {});
    }
    [[nodiscard]] DirEntryRefCountPtr OnDisc(const QString& below) const
    {
        return data->GetEntryForPath(CDiscFiles::GetPath(u"Rome"_s) + u'/' + below);
    }
    [[nodiscard]] std::vector<std::string> List() const
    {
        CDirRefTable all;
        std::vector<std::string> names;
        CBrowseAndScanManager::BrowseEntry(data->GetSpecialEntry(EntryKind::OfflineContainer), all, true);
        for (const DirEntryRefCountPtr& entry : all)
            names.push_back(entry->GetDisplayPath().toStdString());
        return names;
    }

    orv::Volume disc;
    bool isIn = true;
};

TEST_F(PhotoDiscsTest, IsKnownOnTheShelf)
{
    WritePicture("a.jpg", 90);
    WritePicture("below/b #1%.jpg");
    Open();
    EXPECT_EQ(Scan().failure.toStdString(), "");
    Put(false);
    EXPECT_THAT(List(), UnorderedElementsAre("Rome", "Rome/a.jpg", "Rome/below", "Rome/below/b #1%.jpg"));
    const DirEntryRefCountPtr picture = OnDisc(u"a.jpg"_s);
    EXPECT_TRUE(IsAway(*picture));
    EXPECT_EQ(picture->GetWidth(LoadMode::Catalog), 90);
    orv::CDIBPtr thumbnail;
    EXPECT_TRUE(picture->GetCatalogThumbnail(thumbnail));
    EXPECT_TRUE(picture->SetRating(4));
    EXPECT_FALSE(picture->IsMetadataPending(LoadMode::CatalogAgain)); // nothing can be written there
    EXPECT_THAT(Find({.ratings = {4}}), ElementsAre("a.jpg"));
    EXPECT_THAT(orv::OpenFile(picture->GetPath()).error().message, testing::HasSubstr("Rome"));

    Put(true);
    EXPECT_FALSE(IsAway(*picture));
    EXPECT_EQ(*orv::ReadWholeFile(picture->GetPath()), *orv::ReadWholeFile(orv::FromFileBytes(Pictures("a.jpg"))));
}

TEST_F(PhotoDiscsTest, BrowsingNeverTakesAnotherDiscForIt)
{
    WritePicture("a.jpg", 90);
    Open();
    CDiscFiles::Get().SetIdMode(CDiscFiles::IdMode::Label);
    Scan();
    EXPECT_TRUE(OnDisc(u"a.jpg"_s)->SetRating(3));
    WritePicture("a.jpg", 50); // another disc with the same label
    disc.discId = u"9999"_s;
    Put(true);
    CDirRefTable all;
    CBrowseAndScanManager::BrowseEntry(OnDisc({}), all, true);
    EXPECT_TRUE(CBrowseAndScanManager::ScanEntries(*data, all, {}));
    EXPECT_EQ(OnDisc(u"a.jpg"_s)->GetWidth(LoadMode::CatalogAgain), 90);

    CDiscFiles::Get().SetIdMode(CDiscFiles::IdMode::SerialNumber);
    EXPECT_TRUE(IsAway(*OnDisc(u"a.jpg"_s)));
}

TEST_F(PhotoDiscsTest, AnUpdateTakesWhatIsNewAndKeepsWhatWasSaid)
{
    WritePicture("a.jpg");
    WritePicture("b.jpg");
    Open();
    Scan();
    EXPECT_TRUE(OnDisc(u"a.jpg"_s)->SetRating(5));
    EXPECT_TRUE(OnDisc(u"b.jpg"_s)->SetRating(2));
    std::filesystem::remove(Pictures("b.jpg"));
    WritePicture("c.jpg");
    disc.discId = u"5678"_s; // a session more
    EXPECT_EQ(Scan().files, 2);
    EXPECT_EQ(OnDisc(u"a.jpg"_s)->GetRating(LoadMode::CatalogAgain), 5);
    EXPECT_EQ(OnDisc(u"b.jpg"_s)->GetRating(LoadMode::CatalogAgain), 2);
    EXPECT_TRUE(OnDisc(u"b.jpg"_s)->IsOrphan(LoadMode::CatalogAgain));
    EXPECT_NE(OnDisc(u"c.jpg"_s)->GetAssetID(LoadMode::Catalog), 0);
}

TEST_F(PhotoDiscsTest, IsRenamedAndRemovedWithoutItsFiles)
{
    WritePicture("a.jpg");
    Open();
    Scan();
    EXPECT_TRUE(OnDisc(u"a.jpg"_s)->SetRating(5));
    Put(false);
    CFileOpRequest rename(FileOpKind::Rename);
    rename.AddEntry(data->GetEntryForPath(CDiscFiles::GetPath(u"Rome"_s)));
    rename.newName = u"Old Rome"_s;
    EXPECT_EQ(rename.Run(), FileOpResult::Done) << rename.GetError().toStdString();
    EXPECT_THAT(List(), UnorderedElementsAre("Old Rome", "Old Rome/a.jpg"));
    EXPECT_EQ(data->GetEntryForPath(CDiscFiles::GetPath(u"Old Rome/a.jpg"_s))->GetRating(LoadMode::CatalogAgain), 5);

    CFileOpRequest remove(FileOpKind::Delete);
    remove.AddEntry(data->GetEntryForPath(CDiscFiles::GetPath(u"Old Rome"_s)));
    remove.deleteForEver = true;
    EXPECT_EQ(remove.Run(), FileOpResult::Done) << remove.GetError().toStdString();
    EXPECT_THAT(List(), ElementsAre());
    EXPECT_THAT(Find({.ratings = {5}}), ElementsAre());
    EXPECT_TRUE(std::filesystem::exists(Pictures("a.jpg")));
}

TEST_F(PhotoDiscsTest, TwoOnTheShelfNeverGetOneName)
{
    WritePicture("a.jpg");
    Open();
    Scan();
    Put(false);
    ASSERT_TRUE(StorePhotoDisc(*data, u"Oslo"_s, {.label = u"OSLO"_s, .discId = u"5678"_s}));
    CFileOpRequest rename(FileOpKind::Rename);
    rename.AddEntry(data->GetEntryForPath(CDiscFiles::GetPath(u"Oslo"_s)));
    rename.newName = u"rome"_s;
    EXPECT_NE(rename.Run(), FileOpResult::Done);
    EXPECT_THAT(rename.GetError().toStdString(), testing::HasSubstr("Another disc is called “rome”"));
    EXPECT_THAT(List(), UnorderedElementsAre("Oslo", "Rome", "Rome/a.jpg"));

    CFileOpRequest spelling(FileOpKind::Rename);
    spelling.AddEntry(data->GetEntryForPath(CDiscFiles::GetPath(u"Oslo"_s)));
    spelling.newName = u"OSLO"_s;
    EXPECT_EQ(spelling.Run(), FileOpResult::Done) << spelling.GetError().toStdString();
    EXPECT_THAT(List(), UnorderedElementsAre("OSLO", "Rome", "Rome/a.jpg"));
}

TEST_F(PhotoDiscsTest, ACatalogTravelsWithItsDisc)
{
    WritePicture("a.jpg");
    WritePicture("below/b.jpg");
    WritePicture("secret.jpg");
    Open();
    CatalogTest::Scan();
    ASSERT_TRUE(Entry("a.jpg")->SetRating(4));
    ASSERT_TRUE(Entry("below/b.jpg")->SetCaption(u"Lake"_s));
    const QString catalog = home.path() + u"/disc catalog"_s;
    ASSERT_TRUE(orv::CreateFolders(catalog));
    const std::vector<DiscPlace> places{{Entry("a.jpg")->GetAssetID(LoadMode::Catalog), u"Best/Ä 1.jpg"_s},
        {Entry("below/b.jpg")->GetAssetID(LoadMode::Catalog), u"b.jpg"_s}};
    ASSERT_EQ(MakeDiscCatalog(*data, places, u"Trip"_s, catalog, [](int) { return true; }), CatalogResult::Done);
    EXPECT_EQ(Entry("a.jpg")->GetRating(LoadMode::CatalogAgain), 4); // ours is as it was
    Close();

    std::filesystem::remove_all(home.path().toStdString() + "/catalog");
    Open();
    disc.mountPoint = home.path() + u"/disc"_s;
    ASSERT_TRUE(orv::CreateFolders(disc.mountPoint) && StorePhotoDisc(*data, u"Rome"_s, disc));
    const DiscReport report = ImportPhotoDisc(*data, u"Rome"_s, {catalog}, [](int, int) {}, {});
    EXPECT_EQ(report.failure.toStdString(), "");
    EXPECT_EQ(report.files, 2);
    EXPECT_THAT(List(), UnorderedElementsAre("Rome", "Rome/b.jpg", "Rome/Best", "Rome/Best/Ä 1.jpg"));
    EXPECT_THAT(Find({.ratings = {4}}), ElementsAre("Ä 1.jpg"));
    EXPECT_EQ(OnDisc(u"b.jpg"_s)->GetCaption(LoadMode::Catalog), u"Lake"_s);
    orv::CDIBPtr thumbnail;
    EXPECT_TRUE(OnDisc(u"b.jpg"_s)->GetCatalogThumbnail(thumbnail));

    // A second time, after something was said here.
    EXPECT_TRUE(OnDisc(u"Best/Ä 1.jpg"_s)->SetRating(2));
    EXPECT_TRUE(OnDisc(u"b.jpg"_s)->SetCaption({}));
    EXPECT_EQ(ImportPhotoDisc(*data, u"Rome"_s, {catalog}, [](int, int) {}, {}).files, 2);
    EXPECT_EQ(OnDisc(u"Best/Ä 1.jpg"_s)->GetRating(LoadMode::CatalogAgain), 2);
    EXPECT_EQ(OnDisc(u"b.jpg"_s)->GetCaption(LoadMode::CatalogAgain), u"Lake"_s);
    EXPECT_EQ(List().size(), 4U);
    Put(false); // there may have been more on it
    EXPECT_NE(ImportPhotoDisc(*data, u"Rome"_s, {catalog}, [](int, int) {}, {}).failure, QString());

    // A program that was killed amid this left the disc in which it compared.
    ASSERT_TRUE(StorePhotoDisc(*data, u"Rome 2"_s, {.label = u"Rome 2"_s, .discId = u"import 1 Rome 2"_s}));
    RemoveInterruptedImports(*data);
    EXPECT_EQ(List().size(), 4U);
}

TEST_F(PhotoDiscsTest, WhatDoesntFitOnTheDiskIsMissedAloud)
{
    const std::string disk = home.path().toStdString(), filler = disk + "/filler";
    if (std::system(("mount -t tmpfs -o size=16m none '" + disk + "' 2>/dev/null").c_str()) != 0)
        GTEST_SKIP() << "this user may not mount";
    const auto unmount = qScopeGuard([&] {
        Close();
        static_cast<void>(std::system(("umount -l '" + disk + "'").c_str()));
    });
    const auto fill = [&](size_t freePages) {
        constexpr size_t pageSize = 4096;
        std::filesystem::remove(filler);
        std::ofstream(filler) << std::string(std::filesystem::space(disk).available - freePages * pageSize, 'x');
    };
    std::filesystem::create_directories(Pictures(""));
    WritePicture("a.jpg");
    Open();
    CatalogTest::Scan();
    CDBIDVector keywords;
    for (int i = 0; i < 300; ++i)
        keywords.Add(ObtainKeyword(*data, u"keyword %1"_s.arg(i)));
    ASSERT_TRUE(data->GetKeywordHelper()->AssignKeywords(keywords, CDirRefTable({Entry("a.jpg")})));
    const int64_t id = Entry("a.jpg")->GetAssetID(LoadMode::Catalog);
    const QString whole = home.path() + u"/whole"_s, half = home.path() + u"/half"_s;
    ASSERT_TRUE(orv::CreateFolders(whole) && orv::CreateFolders(half));
    const std::vector<DiscPlace> places{{id, u"a.jpg"_s}, {id, u"again.jpg"_s}, {id, u"third.jpg"_s}};
    EXPECT_EQ(MakeDiscCatalog(*data, places, u"Trip"_s, whole, [](int) { return true; }), CatalogResult::Done);
    const auto fillForSecond = [&](int percent) {
        if (percent > 50 && percent < 60)
            fill(0);
        else
            std::filesystem::remove(filler);
        return true;
    };
    EXPECT_NE(MakeDiscCatalog(*data, places, u"Trip"_s, half, fillForSecond), CatalogResult::Done);

    EXPECT_EQ(Scan().failure.toStdString(), "");
    bool isTaken = false;
    for (size_t freePages = 0; !isTaken && !HasFailure(); freePages = 2 * freePages + 1) { // it takes more each time
        const auto fillWhenRead = [&](int done, int total) {
            if (done == total)
                fill(freePages);
        };
        isTaken = ImportPhotoDisc(*data, u"Rome"_s, {whole}, fillWhenRead, {}).failure.isEmpty();
        EXPECT_FALSE(isTaken && freePages == 0);
        std::filesystem::remove(filler);
    }
    EXPECT_EQ(data->GetKeywordHelper()->GetEntryKeywords(CDirRefTable({OnDisc(u"a.jpg"_s)})).size(), 300);
}

} // namespace
