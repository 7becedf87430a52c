#include "indexer/Work/CatalogWork.h"

#include "Common/Catalog/Tests/CatalogFixture.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/Platform/Tests/LooseCable.h"

#include <fstream>

namespace {

class CatalogWork : public CatalogTest {
protected:
    CatalogWork() { Open(); }
    [[nodiscard]] QString Path(const std::string& name) const { return orv::FromFileBytes(Pictures(name)); }
    FolderScan Index(const std::string& folder, Wanted wanted = Wanted::Pictures)
    {
        return CatalogFolder(*data, Path(folder), {}, wanted, {});
    }
};

TEST_F(CatalogWork, CatalogsOneFolderAndCountsWhatIsDamaged)
{
    WritePicture("a.jpg");
    WritePicture("below/b.jpg");
    std::ofstream(Pictures("broken.jpg")) << "no picture at all";
    std::ofstream(Pictures("notes.txt")) << "notes";

    const FolderScan pictures = Index("");
    EXPECT_TRUE(pictures.isComplete);
    EXPECT_EQ(pictures.filesDone, 1);
    EXPECT_EQ(pictures.filesFailed, 1);
    EXPECT_THAT(Find({.special = SpecialMedia}), testing::UnorderedElementsAre("a.jpg", "broken.jpg"));
    EXPECT_EQ(Index("", Wanted::AllFiles).filesDone, 2);

    ASSERT_TRUE(Entry("below")->SetExclusionState(true));
    EXPECT_TRUE(Index("below").isComplete);
    EXPECT_THAT(Find({.special = SpecialMedia}), testing::Not(testing::Contains("b.jpg")));
    EXPECT_FALSE(Index("nowhere").isComplete);
}

TEST_F(CatalogWork, APictureThatCantBeReadNowIsReadByTheNextScan)
{
    WritePicture("below/a.jpg");
    OrvMetadata words;
    words.Set(OwnKey::Rating, {u"4"_s});
    ASSERT_TRUE(WriteFileMetadata(Path("below/a.jpg"), {.own = &words}));
    LooseCable& cable = LooseCable::Get();
    const QString picture = cable.Mount(home.path() + u"/pictures"_s) + u"/below/a.jpg"_s;
    for (const bool isPlugged : {false, true}) {
        cable.isPlugged = isPlugged;
        EXPECT_EQ(CatalogFiles(*data, {picture}, {}, {}), isPlugged);
    }
    EXPECT_EQ(data->GetEntryForPath(picture)->GetRating(LoadMode::CatalogAgain), 4);
}

TEST_F(CatalogWork, CountsRecordsWithoutFilesAndDeletesNone)
{
    for (const char* name : {"a.jpg", "b.jpg", "c.jpg"})
        WritePicture(name);
    EXPECT_TRUE(CatalogFiles(*data, {Path("a.jpg"), Path("b.jpg"), Path("c.jpg"), Path("gone.jpg")}, {}, {}));
    ASSERT_TRUE(orv::DeleteFile(Path("b.jpg")));
    for (int i = 0; i < 2; ++i) {
        const auto count = CountOrphans(*data, {});
        ASSERT_TRUE(count);
        EXPECT_EQ(count->orphans, 1);
        EXPECT_EQ(count->others, 2);
    }
}

TEST_F(CatalogWork, LeavesACatalogAloneThatNeedsThePerson)
{
    const QString catalog = home.path() + u"/catalog"_s;
    EXPECT_TRUE(IsCatalogReady(catalog));
    EXPECT_FALSE(IsCatalogReady(home.path() + u"/other"_s));
    EXPECT_FALSE(orv::FileExists(home.path() + u"/other"_s));
    Close();
    std::filesystem::resize_file((catalog + u"/Asset.dbf"_s).toStdString(), 40);
    EXPECT_FALSE(IsCatalogReady(catalog));
}

} // namespace
