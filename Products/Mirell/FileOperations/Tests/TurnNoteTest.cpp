#include "Common/Catalog/Model/CEditedMarks.h"
#include "Common/Catalog/Model/CImageProxyUtil.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Catalog/Model/CPictureTurn.h"
#include "Common/Catalog/Tests/CatalogFixture.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/PImage/Develop/Settings/DevelopText.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/Files.h"
#include "Common/RImage/Image.h"
#include "Products/Mirell/FileOperations/CTurnNote.h"
#include "Products/Mirell/FileOperations/TurnPicture.h"
#include "Products/Mirell/FileOperations/Unfinished/CBatchJournal.h"

#include <QProcess>

#include <thread>

using namespace std::chrono_literals;
using testing::ElementsAre;

namespace {

using TurnNote = CatalogTest;

// The size of a BMP file stays when it is turned.
TEST_F(TurnNote, AfterAKillTheRestIsTurnedAndNothingTwice)
{
    const std::vector<std::string> names{
        "done.bmp", "done.dng", "begun.jpg", "waits.bmp", "rated.dng", "locked.jpg", "exchanged.jpg"};
    const QString camera = orv::FromFileBytes(Pictures("done.dng"));
    ASSERT_EQ(QProcess::execute(u"../../../../tools/make-camera-file"_s, {u"xc:red"_s, camera, u"--size=60x40"_s}), 0);
    Open();
    std::deque<WaitingTurn> waiting;
    for (const std::string& name : names) {
        if (!name.ends_with(".dng"))
            WritePicture(name);
        else if (name != "done.dng")
            std::filesystem::copy_file(Pictures("done.dng"), Pictures(name));
        waiting.push_back({Entry(name), 90});
    }
    CTurnNote note;
    note.Keep(waiting, {});
    WritePicture("begun.jpg", 80); // a person goes on with those that wait
    for (int i = 0; i < 3; ++i) {
        note.Begin(*waiting[i].picture);
        if (i < 2)
            EXPECT_FALSE(TurnPicture(*waiting[i].picture, 90, {}).fault);
    }
    const auto resume = [&] { return CTurnNote::Resume(*data, {}); };
    EXPECT_FALSE(resume()) << "it still runs";

    const QString journal = data->GetCatalogPath() + u"/Unfinished turns.json"_s;
    QByteArray left = *orv::ReadWholeFile(journal);
    note.End();
    EXPECT_FALSE(orv::FileExists(journal));
    ASSERT_TRUE(orv::ReplaceFile(journal, left.replace(CBatchJournal::GetThisProgram().toUtf8(), "killed")));
    ASSERT_TRUE(Entry("rated.dng")->SetRating(4));
    ASSERT_TRUE(orv::SetReadOnly(Entry("locked.jpg")->GetPath(), true));
    WritePicture("exchanged.jpg", 70);

    const auto resumed = resume();
    ASSERT_TRUE(resumed);
    EXPECT_THAT(resumed->leftOut, ElementsAre(Entry("locked.jpg")->GetPath(), Entry("exchanged.jpg")->GetPath()));
    EXPECT_FALSE(resume());
    for (const std::string& name : names) {
        const bool isTurned = name != "locked.jpg" && name != "exchanged.jpg";
        EXPECT_EQ(Entry(name)->GetHeight(LoadMode::File) > 40, isTurned) << name;
    }
}

TEST_F(TurnNote, TwoWindowsTurnACameraFileTwice)
{
    const QString path = orv::FromFileBytes(Pictures("both.dng"));
    ASSERT_EQ(QProcess::execute(u"../../../../tools/make-camera-file"_s, {u"xc:red"_s, path, u"--size=60x40"_s}), 0);
    Open();
    const auto turn = [&] { EXPECT_FALSE(TurnPicture(*Entry("both.dng"), 90, {}).fault); };
    {
        const std::jthread other(turn);
        turn();
    }
    EXPECT_LE(Entry("both.dng")->GetHeight(LoadMode::File), 40);
}

TEST_F(TurnNote, ALinkToADevelopedPictureTurnsItsSettings)
{
    WritePicture("a.jpg");
    std::filesystem::create_symlink("a.jpg", Pictures("link.jpg"));
    Open();
    const DirEntryRefCountPtr picture = Entry("a.jpg");
    orv::CDevelopParams dark;
    dark.Exposure.Active = true;
    dark.Exposure.Exposure = -1;
    ASSERT_TRUE(CImageProxyUtil::Store(picture, {orv::SerializeDevelopParams(dark)}));
    EXPECT_FALSE(TurnPicture(*Entry("link.jpg"), 90, {}).fault);
    EXPECT_EQ(picture->GetHeight(LoadMode::File), 60);
    EXPECT_TRUE(CImageProxyUtil::ShowsSettings(*picture)) << "developing it again would turn it back";
}

TEST_F(TurnNote, FacesAreInTheirPlacesWhenTheOriginalOfATurnedPictureIsRestored)
{
    WritePicture("a.jpg");
    Open();
    const DirEntryRefCountPtr picture = Entry("a.jpg");
    const QString regions = u"60,40\n0,0.5,0.25,0.25,0.5,9999,0,1,0,0,0,Anna"_s;
    OrvMetadata face;
    face.Set(OwnKey::Regions, regions);
    ASSERT_TRUE(WriteFileMetadata(picture->GetPath(), {.own = &face}));
    COriginalsController& originals = data->GetOriginalsController();
    const CEditedMarks marks(picture);
    ASSERT_TRUE(originals.KeepOriginal(picture->GetPath())); // its colours were edited
    originals.OnReplaced(picture->GetPath());
    marks.Move({60, 40}, {60, 40}, {});
    EXPECT_FALSE(TurnPicture(*picture, 90, {}).fault);
    ASSERT_TRUE(originals.RestoreOriginals(CDirRefTable({picture})));
    EXPECT_EQ(orv::Image(picture->GetPath()).GetProgramMetadata().FindItem(OwnKey::Regions)->GetText(), regions);
}

TEST_F(TurnNote, NoPictureIsTurnedWhileItGetsAnotherName)
{
    Open();
    WritePicture("a.jpg");
    const DirEntryRefCountPtr picture = Entry("a.jpg");
    auto renaming = std::make_optional<CPictureTurn>(picture);
    std::jthread turn([&] { EXPECT_FALSE(TurnPicture(*picture, 90, {}).fault); });
    std::this_thread::sleep_for(200ms);
    std::filesystem::rename(Pictures("a.jpg"), Pictures("b.jpg"));
    data->EntryRenamed(picture, orv::FromFileBytes(Pictures("b.jpg")));
    EXPECT_EQ(picture->GetHeight(LoadMode::File), 40);
    renaming.reset();
    turn.join();
    EXPECT_EQ(picture->GetHeight(LoadMode::File), 60);
}

TEST_F(TurnNote, APictureThatOthersHaveRenamedKeepsItsStarsWhenItIsTurned)
{
    WritePicture("a.jpg");
    Open();
    Scan();
    ASSERT_TRUE(Entry("a.jpg")->SetRating(4));
    std::filesystem::rename(Pictures("a.jpg"), Pictures("b.jpg"));
    EXPECT_FALSE(TurnPicture(*Entry("b.jpg"), 90, {}).fault); // before any scan
    EXPECT_EQ(Entry("b.jpg")->GetRating(LoadMode::CatalogAgain), 4);
}

} // namespace
