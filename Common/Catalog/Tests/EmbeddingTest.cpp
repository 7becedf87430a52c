// What people said goes into the files, and from there into a new catalog.
#include "Common/ArchiveFiles/CArchives.h"
#include "Common/Catalog/Model/CatalogPaths.h"
#include "Common/Catalog/Model/CCategoryHelper.h"
#include "Common/Catalog/Model/CCollectionHelper.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/Catalog/Model/CMetadataUtility.h"
#include "Common/Catalog/Model/EmbedCatalogData.h"
#include "Common/Catalog/Tests/CatalogFixture.h"
#include "Common/Metadata/FileMetadata.h"

#include <fstream>
#include <future>

using testing::UnorderedElementsAre;

namespace {

class EmbeddingTest : public CatalogTest {
protected:
    // On a worker, as always: the window's thread isn't told names that it would have to wait for.
    static orv::Result<> Embed(const DirEntryRefCountPtr& entry)
    {
        return std::async(std::launch::async, [&] { return EmbedCatalogData(entry); }).get();
    }
    [[nodiscard]] PictureSummary Said(const std::string& name) const
    {
        return ReadPictureSummary(orv::FromFileBytes(Pictures(name))).value_or(PictureSummary());
    }
    void Describe(const std::string& name)
    {
        const CDirRefTable one({Entry(name)});
        ASSERT_TRUE(Entry(name)->SetRating(4) && Entry(name)->SetLabel(u"Red"_s) && Entry(name)->SetCaption(u"Seё"_s));
        ASSERT_TRUE(data->GetKeywordHelper()->AssignKeywords({ObtainKeyword(*data, u"Animals|Cats"_s)}, one));
        ASSERT_TRUE(data->GetCategoryHelper()->AssignEntries(ObtainCategory(*data, u"People:Family"_s), one));
        ASSERT_TRUE(data->GetCollectionHelper()->AssignEntries(ObtainCollection(*data, u"Best: of\\: 2024"_s), one));
    }
};

TEST_F(EmbeddingTest, ANewCatalogGetsEverythingBackFromTheFiles)
{
    WritePicture("a.jpg");
    WritePicture("b.jpg");
    std::filesystem::rename(Pictures("b.jpg"), Pictures("b.cr2")); // its name says that it is never written
    const auto bytesOfRaw = std::filesystem::last_write_time(Pictures("b.cr2"));
    std::ofstream(Pictures("c.txt")) << "text";
    ASSERT_TRUE(orv::CArchives::Get().Create(orv::FromFileBytes(Pictures("d.zip")), {}, {}));
    Open();
    Scan();
    for (const char* const name : {"a.jpg", "b.cr2", "c.txt", "d.zip"})
        Describe(name);
    const auto pending = FindPendingEntries(*data, [] { return false; });
    ASSERT_TRUE(pending);
    ASSERT_EQ(pending->ofCatalog.GetCount(), 4);
    for (const DirEntryRefCountPtr& entry : pending->ofCatalog) {
        const auto written = Embed(entry);
        EXPECT_TRUE(written) << written.error().message;
        EXPECT_FALSE(entry->IsMetadataPending());
    }
    EXPECT_EQ(FindPendingEntries(*data, [] { return false; })->ofCatalog.GetCount(), 0);
    EXPECT_TRUE(std::filesystem::exists(Pictures("b.xmp")));
    EXPECT_EQ(std::filesystem::last_write_time(Pictures("b.cr2")), bytesOfRaw);

    Close();
    std::filesystem::remove_all((home.path() + u"/catalog"_s).toStdString());
    Open();
    Scan();
    const DirEntryRefCountPtr picture = Entry("a.jpg");
    EXPECT_THAT(Find({.ratings = {4}}), UnorderedElementsAre("a.jpg", "b.cr2", "c.txt", "d.zip"));
    EXPECT_EQ(picture->GetLabel(LoadMode::Catalog), u"Red"_s);
    EXPECT_EQ(picture->GetCaption(LoadMode::Catalog), u"Seё"_s);
    const CDirRefTable one({picture});
    EXPECT_TRUE(data->GetKeywordHelper()->GetEntryKeywords(one).contains(ObtainKeyword(*data, u"Animals|Cats"_s)));
    EXPECT_TRUE(data->GetCategoryHelper()->GetEntryCategories(one).contains(ObtainCategory(*data, u"People:Family"_s)));
    EXPECT_EQ(data->GetCollectionHelper()->GetEntryCollections(one).size(), 1U);
    EXPECT_FALSE(picture->IsMetadataPending(LoadMode::CatalogAgain));
}

TEST_F(EmbeddingTest, ACatalogThatCantBeReadDoesntMeanThatNothingWaits)
{
    WritePicture("a.jpg");
    CDataManager closed({orv::FromFileBytes(Pictures("a.jpg"))}); // where no catalog can be
    const CDirRefTable one({closed.GetEntryForPath(orv::FromFileBytes(Pictures("a.jpg")))});
    EXPECT_FALSE(FindPendingEntries(closed, one));
}

TEST_F(EmbeddingTest, WhatIsTakenAwayInTheCatalogGoesFromTheFile)
{
    WritePicture("a.jpg");
    Open();
    Scan();
    Describe("a.jpg");
    const DirEntryRefCountPtr picture = Entry("a.jpg");
    ASSERT_TRUE(Embed(picture));
    ASSERT_TRUE(picture->SetRating(0) && data->GetKeywordHelper()->RemoveAllKeywords(CDirRefTable({picture})));
    ASSERT_TRUE(Embed(picture));
    EXPECT_EQ(Said("a.jpg").rating, 0);
    EXPECT_TRUE(Said("a.jpg").keywords.isEmpty());
    EXPECT_EQ(Said("a.jpg").caption, u"Seё"_s);
}

// Somebody rates a picture as soon as it is listed: what its file says wasn't read yet, and must not be lost.
TEST_F(EmbeddingTest, AFileKeepsWhatNoScanHasRead)
{
    WritePicture("a.jpg");
    OrvMetadata own;
    own.Set(OwnKey::Caption, u"Lake"_s);
    own.Set(OwnKey::Keywords, {u"beach"_s});
    ASSERT_TRUE(WriteFileMetadata(orv::FromFileBytes(Pictures("a.jpg")), {.own = &own}));
    Open();
    ASSERT_TRUE(Entry("a.jpg")->SetRating(5));
    ASSERT_TRUE(Embed(Entry("a.jpg")));
    EXPECT_EQ(Said("a.jpg").rating, 5);
    EXPECT_EQ(Said("a.jpg").caption, u"Lake"_s);
    EXPECT_EQ(Said("a.jpg").keywords, QStringList{u"beach"_s});
}

TEST_F(EmbeddingTest, AFileKeepsWhatNobodyWantedInTheCatalog)
{
    OrvMetadata own;
    own.Set(OwnKey::Caption, u"Lake"_s);
    own.Set(OwnKey::Keywords, {u"beach"_s});
    for (const char* const name : {"a.jpg", "b.jpg"}) {
        WritePicture(name);
        ASSERT_TRUE(WriteFileMetadata(orv::FromFileBytes(Pictures(name)), {.own = &own}));
    }
    Open();
    const DirEntryRefCountPtr picture = Entry("a.jpg"), other = Entry("b.jpg");
    const auto hasKeyword = [&](const DirEntryRefCountPtr& entry) {
        return !data->GetKeywordHelper()->GetEntryKeywords(CDirRefTable({entry})).empty();
    };
    CScanParam scan;
    scan.importCatalogData = false;
    Scan("", scan);
    Scan(); // its folder is looked at
    EXPECT_EQ(picture->GetCaption(LoadMode::CatalogAgain), QString());
    EXPECT_FALSE(hasKeyword(picture));

    ASSERT_TRUE(picture->SetRating(5));
    ASSERT_TRUE(Embed(picture));
    EXPECT_EQ(Said("a.jpg").rating, 5);
    EXPECT_EQ(Said("a.jpg").caption, u"Lake"_s);
    EXPECT_EQ(Said("a.jpg").keywords, QStringList{u"beach"_s});
    Scan();
    EXPECT_TRUE(hasKeyword(picture)) << "from now on, both say the same";
    EXPECT_FALSE(hasKeyword(other));
    ASSERT_TRUE(picture->SetRating(0));
    ASSERT_TRUE(Embed(picture));
    EXPECT_EQ(Said("a.jpg").rating, 0);
    EXPECT_EQ(Said("a.jpg").keywords, QStringList{u"beach"_s});

    scan.importCatalogData = scan.refresh = true; // "Read again", without the camera's data
    scan.importExifMetadata = false;
    Scan("", scan);
    EXPECT_EQ(other->GetCaption(LoadMode::CatalogAgain), u"Lake"_s);
    EXPECT_TRUE(hasKeyword(other));
}

TEST_F(EmbeddingTest, WhatNobodyWantedComesOnceItIsWanted)
{
    WritePicture("a.jpg");
    OrvMetadata own;
    own.Set(OwnKey::Caption, u"Lake"_s);
    ExifMetadata exif;
    exif.Add(ExifMetadataItem::Text(36867, u"2024:07:01 10:00:00"_s));
    ASSERT_TRUE(WriteFileMetadata(orv::FromFileBytes(Pictures("a.jpg")), {.exif = &exif, .own = &own}));
    Open();
    Scan("", {.importCatalogData = false});
    const DirEntryRefCountPtr picture = Entry("a.jpg");
    const orv::FileTime taken = picture->GetExifDate(LoadMode::CatalogAgain);
    EXPECT_EQ(picture->GetCaption(LoadMode::CatalogAgain), QString());
    EXPECT_NE(taken, orv::FileTime::None);

    Scan("", {.importExifMetadata = false, .importLeftOut = true});
    EXPECT_EQ(picture->GetCaption(LoadMode::CatalogAgain), u"Lake"_s);
    EXPECT_EQ(picture->GetExifDate(LoadMode::CatalogAgain), taken) << "the catalog has it already";
}

// A smaller copy, for example. Its metadata came along, or didn't.
TEST_F(EmbeddingTest, ACopyWaitsOnlyForWhatItsFileDoesNotSay)
{
    WritePicture("a.jpg");
    Open();
    Scan();
    Describe("a.jpg");
    ASSERT_TRUE(Embed(Entry("a.jpg")));
    std::filesystem::copy_file(Pictures("a.jpg"), Pictures("whole.jpg"));
    WritePicture("bare.jpg");
    for (const char* const name : {"whole.jpg", "bare.jpg"}) {
        const auto copy = [&] { return CMetadataUtility::CopyCatalogMetadata(Entry("a.jpg"), Entry(name)); };
        ASSERT_TRUE(std::async(std::launch::async, copy).get());
        EXPECT_EQ(Entry(name)->IsMetadataPending(LoadMode::CatalogAgain), std::string_view(name) == "bare.jpg") << name;
    }
}

TEST_F(EmbeddingTest, PicturesOfACopiedKeywordCategoryOrCollectionWaitForTheCopy)
{
    WritePicture("a.jpg");
    Open();
    Scan();
    Describe("a.jpg");
    const auto waitsAfter = [&](auto copy) {
        return SetMetadataPending(CDirRefTable({Entry("a.jpg")}), false) && copy()
            && Entry("a.jpg")->IsMetadataPending(LoadMode::CatalogAgain);
    };
    CDBKeywordRec keyword;
    int64_t id = 0;
    EXPECT_TRUE(waitsAfter([&] {
        return data->GetKeywordHelper()->CopyKeyword(
            ObtainKeyword(*data, u"Animals"_s), ObtainKeyword(*data, u"At home"_s), keyword);
    }));
    EXPECT_TRUE(waitsAfter([&] {
        return data->GetCategoryHelper()->CopyCategory(
            ObtainCategory(*data, u"People"_s), ObtainCategory(*data, u"Trips"_s), id);
    }));
    EXPECT_TRUE(waitsAfter([&] {
        return data->GetCollectionHelper()->CopyCollection(
            ObtainCollection(*data, u"Best"_s), ObtainCollection(*data, u"Wall"_s), id);
    }));
}

TEST_F(EmbeddingTest, WhatCannotBeWrittenGoesOnWaiting)
{
    WritePicture("a.jpg");
    Open();
    Scan();
    ASSERT_TRUE(Entry("a.jpg")->SetRating(5));
    std::filesystem::permissions(Pictures("a.jpg"), std::filesystem::perms::owner_read);
    const auto written = Embed(Entry("a.jpg"));
    ASSERT_FALSE(written);
    EXPECT_EQ(written.error().code, EACCES);
    EXPECT_TRUE(Entry("a.jpg")->IsMetadataPending(LoadMode::CatalogAgain));
}

} // namespace
