// The original of an edited picture, when other programs rename, replace and delete pictures.
#include "Common/Metadata/KeptOriginals.h"

#include "Common/Catalog/Browse/CScanPause.h"
#include "Common/Catalog/Model/CDevelopOutputController.h"
#include "Common/Catalog/Model/CKeptVersions.h"
#include "Common/Catalog/Model/CNoNewOriginals.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Catalog/Tests/CatalogFixture.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/Metadata/RelatedPaths.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/RotateImageFile.h"

#include <fcntl.h>
#include <sys/xattr.h>

#include <fstream>

namespace fs = std::filesystem;

namespace {

class KeptOriginalsTest : public CatalogTest {
protected:
    KeptOriginalsTest() { Open(); }

    void Take(const std::string& name, int width, const QString& date = {}) const
    {
        WritePicture(name, width);
        if (!date.isEmpty())
            SetDate(name, date);
    }
    void SetDate(const std::string& name, const QString& date, const QString& camera = {}) const
    {
        ExifMetadata exif;
        exif.Add(ExifMetadataItem::Text(36867, date));
        if (!camera.isEmpty())
            exif.Add(ExifMetadataItem::Text(272, camera));
        ASSERT_TRUE(WriteFileMetadata(Entry(name)->GetPath(), {.exif = &exif}));
    }
    // The original is as wide as the picture was, the edited one is half as wide.
    void Edit(const std::string& name, const QString& date = {}) const
    {
        ASSERT_TRUE(COriginalsController::SaveOriginal(Entry(name)->GetPath()));
        Take(name, Entry(name)->GetImage()->GetNativeWidth() / 2, date);
        data->GetOriginalsController().OnReplaced(Entry(name)->GetPath());
    }
    void Show(const BrowseListener& listener)
    {
        CBrowseParam param;
        param.entries.Add(Entry(""));
        const auto job = manager->Browse(param, listener);
        ASSERT_TRUE(QTest::qWaitFor([&] { return job->GetState() == CFolderEnumJob::State::Listed; }));
        manager->Scan(job, {});
        ASSERT_TRUE(QTest::qWaitFor([&] { return job->GetState() == CFolderEnumJob::State::Finished; }, 20'000));
    }
    [[nodiscard]] int GetOriginalWidth(const std::string& name) const // 0: it has none
    {
        const auto original = Entry(name)->GetOriginalImage();
        return original ? original->GetNativeWidth() : 0;
    }
};

// It writes into the records of pictures that have changed, before any scan compares them.
struct Window
    : QObject
    , orv::MessageTarget {
    Window()
    {
        OnMsg<FolderChangedMsg>([](auto& message) {
            for (const DirEntryRefCountPtr& entry : message.changes.changed)
                entry->SetCaption(u"seen"_s, StoreMode::Catalog);
        });
    }
    ~Window() override { port.Close(); }

    orv::UiPort port{this};
};

TEST_F(KeptOriginalsTest, ItFollowsItsPictureHoweverThatWasRenamed)
{
    for (int n = 1; n <= 6; ++n) {
        const std::string name = std::to_string(n) + ".jpg";
        Take(name, 100 * n);
        ASSERT_TRUE(Entry(name)->SetRating(n % 5 + 1));
        Edit(name);
    }
    Scan();
    if (Entry("1.jpg")->GetCreatedTime(LoadMode::File) == orv::FileTime::None)
        GTEST_SKIP() << "nothing tells a renamed picture here";
    const std::pair<const char*, const char*> moves[]
        = {{"2.jpg", "x"}, {"1.jpg", "2.jpg"}, {"x", "1.jpg"}, // crosswise
            {"4.jpg", "below/lake.jpg"}, {"3.jpg", "4.jpg"}, {"6.jpg", "7.jpg"}, {"5.jpg", "6.jpg"}};
    for (const auto& [from, to] : moves)
        fs::rename(Pictures(from), Pictures(to));
    Take("5.jpg", 40); // another picture
    Scan();
    const std::pair<const char*, int> expected[] = {{"2.jpg", 100}, {"1.jpg", 200}, {"4.jpg", 300},
        {"below/lake.jpg", 400}, {"6.jpg", 500}, {"7.jpg", 600}, {"5.jpg", 0}};
    for (const auto& [name, width] : expected)
        EXPECT_EQ(GetOriginalWidth(name), width) << name;
}

TEST_F(KeptOriginalsTest, ItFollowsAtOnceWhileAWindowShowsTheFolder)
{
    Take("a.jpg", 100);
    std::ofstream(Pictures("b.CR2")) << "raw";
    std::ofstream(Pictures("b.xmp")) << "<settings/>";
    Edit("a.jpg");
    ASSERT_TRUE(Entry("a.jpg")->SetRating(4));
    Show({});
    Take("a.jpg", 70); // saved by an editor just before
    fs::rename(Pictures("a.jpg"), Pictures("lake.jpg"));
    fs::rename(Pictures("b.CR2"), Pictures("hill.CR2"));
    EXPECT_TRUE(QTest::qWaitFor([&] { return fs::exists(Pictures("[Originals]/lake.jpg")); }, 20'000));
    EXPECT_TRUE(QTest::qWaitFor([&] { return fs::exists(Pictures("hill.xmp")); }, 20'000));
    {
        const CScanPause ours; // who renames now is this program, and sees to it all
        fs::rename(Pictures("hill.CR2"), Pictures("top.CR2"));
        QTest::qWait(400);
        EXPECT_TRUE(fs::exists(Pictures("hill.xmp")));
    }
    EXPECT_THAT(Find({.ratings = {4}}), testing::ElementsAre("lake.jpg"));
    Take("a.jpg", 40);
    EXPECT_EQ(GetOriginalWidth("a.jpg"), 0);
    EXPECT_EQ(GetOriginalWidth("lake.jpg"), 100);
}

using Moves = std::vector<std::pair<std::string, std::string>>;
struct ExchangeTest
    : KeptOriginalsTest
    , testing::WithParamInterface<Moves> { };

TEST_P(ExchangeTest, EachPictureKeepsWhatIsItsOwnWhileAWindowShowsTheFolder)
{
    std::map<std::string, int> pictures{{"1.jpg", 1}, {"2.jpg", 2}, {"3.jpg", 3}};
    std::map<int, DirEntryRefCountPtr> entries; // what a list has selected
    for (const auto& [name, n] : pictures) {
        Take(name, 100 * n);
        ASSERT_TRUE(Entry(name)->SetRating(n));
        Edit(name);
        entries[n] = Entry(name);
    }
    Window window;
    Show({window, window.port});
    for (const auto& [from, to] : GetParam()) {
        if (to.empty()) {
            fs::remove(Pictures(from));
            pictures.erase(from);
            continue;
        }
        const bool isTaken = pictures.contains(to);
        std::swap(pictures[from], pictures[to]);
        if (!isTaken)
            pictures.erase(from);
        ASSERT_EQ(renameat2(AT_FDCWD, Pictures(from).c_str(), AT_FDCWD, Pictures(to).c_str(),
                      isTaken ? RENAME_EXCHANGE : RENAME_NOREPLACE),
            0);
    }
    const auto haveTheirs = [&] {
        return std::ranges::all_of(pictures, [&](const auto& one) {
            return Entry(one.first) == entries[one.second] && Find({.ratings = {one.second}}) == std::set{one.first}
            && GetOriginalWidth(one.first) == 100 * one.second;
        });
    };
    EXPECT_TRUE(QTest::qWaitFor(haveTheirs, 10'000));
}

INSTANTIATE_TEST_SUITE_P(Ways, ExchangeTest,
    testing::Values(Moves{{"1.jpg", "t"}, {"2.jpg", "1.jpg"}, {"t", "2.jpg"}}, Moves{{"1.jpg", "2.jpg"}},
        Moves{{"3.jpg", "4.jpg"}, {"2.jpg", "3.jpg"}, {"1.jpg", "2.jpg"}},
        Moves{{"1.jpg", ""}, {"2.jpg", "1.jpg"}, {"3.jpg", "2.jpg"}},
        Moves{{"1.jpg", "t.jpg"}, {"2.jpg", "1.jpg"}, {"3.jpg", "2.jpg"}, {"t.jpg", "3.jpg"}}));

TEST_F(KeptOriginalsTest, WhatIsThePicturesOwnIsThatOfItsNewVersionHoweverLateAnEditorWritesThat)
{
    const QString summer = u"2024:07:01 10:00:00"_s, winter = u"2025:01:05 09:00:00"_s;
    struct {
        std::string aside;
        QString before, after;
        std::set<std::string> owners;
    } const saves[] = {
        {"1.jpg~", {}, {}, {"1.jpg"}}, {"2_original.jpg", {}, {}, {"2.jpg", "2_original.jpg"}},
        {"Copy of 3.jpg", summer, summer, {"3.jpg", "Copy of 3.jpg"}},
        {"4~.jpg", summer, winter, {"4~.jpg"}}, // others, as all below
        {"5 (sunset).jpg", {}, {}, {"5 (sunset).jpg"}},
        {"lake.jpg", summer, summer, {"lake.jpg"}}, // of the same second
    };
    int n = 0;
    for (const auto& save : saves) {
        const std::string name = std::to_string(++n) + ".jpg";
        Take(name, 100 * n, save.before);
        ASSERT_TRUE(Entry(name)->SetLabel(QString::number(n)));
        Edit(name, save.before);
    }
    Show({});
    for (const auto& save : saves)
        fs::rename(Pictures(std::to_string(&save - saves + 1) + ".jpg"), Pictures(save.aside));
    ASSERT_TRUE(QTest::qWaitFor([&] { return Find({.labels = {u"6"_s}}).contains("lake.jpg"); }, 10'000));
    for (const auto& save : saves)
        Take(std::to_string(&save - saves + 1) + ".jpg", 33, save.after);
    for (const auto& save : saves) {
        const int number = static_cast<int>(&save - saves) + 1;
        const std::string name = std::to_string(number) + ".jpg";
        EXPECT_TRUE(QTest::qWaitFor(
            [&] {
                return Entry(name)->GetWidth(LoadMode::CatalogAgain) == 33
                    && Find({.labels = {QString::number(number)}}) == save.owners;
            },
            10'000))
            << name;
        EXPECT_EQ(GetOriginalWidth(name), save.owners.contains(name) ? 100 * number : 0);
    }
}

TEST_F(KeptOriginalsTest, WhatAnEditorWritesBesideAPictureAndRemovesTakesNothingAway)
{
    for (int n = 1; n <= 3; ++n) {
        const std::string name = std::to_string(n) + ".jpg";
        Take(name, 100 * n);
        ASSERT_TRUE(Entry(name)->SetRating(n));
        Edit(name);
    }
    Show({});
    const auto waitFor = [&](const char* name) {
        ASSERT_TRUE(QTest::qWaitFor([&] { return Find({.masks = u"*"_s}).contains(name); }, 10'000)) << name;
    };
    fs::rename(Pictures("1.jpg"), Pictures("1~.jpg"));
    Take("2.tmp.jpg", 32);
    Take("3.new.jpg", 33);
    for (const char* name : {"1~.jpg", "2.tmp.jpg", "3.new.jpg"})
        waitFor(name);
    fs::rename(Pictures("3.jpg"), Pictures("3.old.jpg"));
    waitFor("3.old.jpg");
    Take("1.jpg", 31);
    fs::rename(Pictures("2.tmp.jpg"), Pictures("2.jpg"));
    fs::rename(Pictures("3.new.jpg"), Pictures("3.jpg"));
    for (const char* name : {"1~.jpg", "3.old.jpg"})
        fs::remove(Pictures(name));
    for (int n = 1; n <= 3; ++n) {
        const std::string name = std::to_string(n) + ".jpg";
        EXPECT_TRUE(QTest::qWaitFor(
            [&] {
                return Entry(name)->GetWidth(LoadMode::CatalogAgain) == 30 + n
                    && Find({.ratings = {n}}) == std::set{name};
            },
            10'000))
            << name;
        EXPECT_EQ(GetOriginalWidth(name), 100 * n);
    }
}

TEST_F(KeptOriginalsTest, WhoExchangesTwoNamesStepByStepLosesNone)
{
    Take("a.jpg", 100);
    Take("b.jpg", 200);
    Edit("a.jpg");
    Edit("b.jpg");
    const auto follow = [&](const char* from, const char* to) {
        fs::rename(Pictures(from), Pictures(to));
        FollowPicture(orv::FromFileBytes(Pictures(from)), orv::FromFileBytes(Pictures(to)));
    };
    follow("a.jpg", "x");
    follow("b.jpg", "a.jpg");
    follow("x", "b.jpg");
    EXPECT_EQ(GetOriginalWidth("a.jpg"), 200);
    EXPECT_EQ(GetOriginalWidth("b.jpg"), 100);
    ASSERT_TRUE(data->GetOriginalsController().RestoreOriginal(Entry("a.jpg")));
    follow("b.jpg", "b.jpg.part");
    follow("a.jpg", "b.jpg");
    follow("b.jpg.part", "a.jpg");
    EXPECT_EQ(GetOriginalWidth("a.jpg"), 100);
    EXPECT_EQ(GetOriginalWidth("b.jpg"), 0);
    follow("b.jpg", "x");
    follow("a.jpg", "b.jpg");
    follow("x", "a.jpg");
    EXPECT_EQ(GetOriginalWidth("a.jpg"), 0);
    EXPECT_EQ(GetOriginalWidth("b.jpg"), 100);
}

TEST_F(KeptOriginalsTest, ItTakesOverWhoMayWriteThePictureAndItsTagsInFileManagers)
{
    Take("a.jpg", 100);
    Edit("a.jpg");
    const std::string path = Pictures("a.jpg");
    fs::permissions(path, fs::perms(0664));
    const bool hasAttributes = setxattr(path.c_str(), "user.xdg.tags", "sea", 3, 0) == 0;
    ASSERT_TRUE(data->GetOriginalsController().RestoreOriginal(Entry("a.jpg")));
    EXPECT_EQ(Entry("a.jpg")->GetImage()->GetNativeWidth(), 100);
    EXPECT_EQ(fs::status(path).permissions(), fs::perms(0664));
    char tag[8] = {};
    EXPECT_EQ(getxattr(path.c_str(), "user.xdg.tags", tag, sizeof tag), hasAttributes ? 3 : -1);
}

// As this program does while another catalog is open, or none.
TEST_F(KeptOriginalsTest, ItStaysWithAPictureThatTookItAlongToTheNameOfAnother)
{
    const QString first = u"2024:07:01 10:00:00"_s, second = u"2024:07:01 10:00:09"_s;
    Take("1.jpg", 100, first);
    Take("2.jpg", 200, second);
    Edit("1.jpg", first);
    for (const char* name : {"1.jpg", "2.jpg"})
        ASSERT_TRUE(Entry(name)->SetRating(3));
    Scan();
    fs::rename(Pictures("2.jpg"), Pictures("3.jpg"));
    for (const std::string ending : {".jpg", ".jpg.xmp"})
        fs::rename(Pictures("[Originals]/1" + ending), Pictures("[Originals]/2" + ending));
    fs::rename(Pictures("1.jpg"), Pictures("2.jpg"));
    Scan();
    EXPECT_EQ(GetOriginalWidth("2.jpg"), 100);
    EXPECT_EQ(GetOriginalWidth("3.jpg"), 0);
}

// As where there is no trash.
TEST_F(KeptOriginalsTest, APictureThatMakesRoomTakesAllThatIsItsOwnAlong)
{
    Take("a.jpg", 80);
    Edit("a.jpg");
    for (const char* const name : {"a.xmp", "a.wav", "a_2.xmp"})
        std::ofstream(Pictures(name)) << name;
    const auto path = RenameAside(Entry("a.jpg")->GetPath());
    ASSERT_TRUE(path) << path.error().message;
    EXPECT_EQ(*path, Entry("a_3.jpg")->GetPath());
    EXPECT_EQ(GetOriginalWidth("a_3.jpg"), 80);
    EXPECT_TRUE(fs::exists(Pictures("a_3.xmp")) && fs::exists(Pictures("a_3.wav")) && fs::exists(Pictures("a_2.xmp")));
    EXPECT_EQ(GetOriginalWidth("a.jpg"), 0);
    EXPECT_TRUE(FindRelatedPaths(Entry("a.jpg")->GetPath()).empty());
}

TEST_F(KeptOriginalsTest, ItIsFoundUnderAnyNameWhenItWentWithItsPictureBeforeOthersRenamedThat)
{
    const QString second = u"2024:07:01 10:00:00"_s; // of all: a burst
    for (int n = 1; n <= 5; ++n) {
        const std::string name = std::to_string(n) + ".jpg";
        Take(name, 100 * n, second);
        if (n <= 3)
            Edit(name, second);
        ASSERT_TRUE(Entry(name)->SetRating(n));
    }
    Scan();
    const auto rename = [&](const std::string& from, const std::string& to) { // here, without the catalog
        fs::rename(Pictures(from), Pictures(to));
        for (const std::string ending : {"", ".xmp"})
            if (fs::exists(Pictures("[Originals]/" + from + ending)))
                fs::rename(Pictures("[Originals]/" + from + ending), Pictures("[Originals]/" + to + ending));
    };
    rename("1.jpg", "6.jpg");
    rename("2.jpg", "7.jpg");
    rename("3.jpg", "8.jpg");
    rename("4.jpg", "3.jpg");
    const std::pair<const char*, const char*> moves[]
        = {{"6.jpg", "below/6.jpg"}, {"7.jpg", "x"}, {"8.jpg", "7.jpg"}, {"x", "8.jpg"}, {"5.jpg", "6.jpg"}};
    for (const auto& [from, to] : moves)
        fs::rename(Pictures(from), Pictures(to));
    Scan();
    const std::pair<const char*, int> expected[]
        = {{"below/6.jpg", 100}, {"8.jpg", 200}, {"7.jpg", 300}, {"3.jpg", 0}, {"6.jpg", 0}};
    for (const auto& [name, width] : expected)
        EXPECT_EQ(GetOriginalWidth(name), width) << name;
}

TEST_F(KeptOriginalsTest, ItIsFoundForAPictureOfWhichTheCatalogKnowsNothing)
{
    Take("a.jpg", 100);
    Edit("a.jpg");
    fs::rename(Pictures("a.jpg"), Pictures("b.jpg"));
    Take("a.jpg", 300);
    EXPECT_TRUE(COriginalsController::FindOriginal(*Entry("b.jpg")));
    EXPECT_EQ(GetOriginalWidth("b.jpg"), 100);
    EXPECT_EQ(GetOriginalWidth("a.jpg"), 0);
}

TEST_F(KeptOriginalsTest, ItStaysWhenOthersCorrectTheTimeAndRetouch)
{
    Take("a.jpg", 100, u"2024:07:01 10:00:00"_s);
    Edit("a.jpg", u"2024:07:01 10:00:00"_s);
    Take("a.jpg", 70, u"2024:07:01 11:00:00"_s);
    EXPECT_EQ(GetOriginalWidth("a.jpg"), 100);
}

TEST_F(KeptOriginalsTest, WhatOthersPutInThePlaceOfAnEditedPictureIsKeptWhenThatIsEdited)
{
    const fs::path trash = orv::ToFileBytes(orv::LocalDataPath(u"Trash/files"_s));
    fs::remove_all(trash.parent_path());
    const QString path = Entry("a.jpg")->GetPath();
    Take("a.jpg", 100);
    Edit("a.jpg");
    Edit("a.jpg"); // our own work isn't kept
    CNoNewOriginals none;
    EXPECT_EQ(orv::RotateImageFile(path, 90, &none), orv::PlugInOk);
    EXPECT_TRUE(COriginalsController::IsOriginalCertain(path));
    EXPECT_FALSE(fs::exists(trash / "a.jpg"));
    Take("a.jpg", 300); // without a date: nobody can tell whether that is the same one
    EXPECT_FALSE(COriginalsController::IsOriginalCertain(path));
    Edit("a.jpg");
    EXPECT_EQ(orv::Image(orv::FromFileBytes((trash / "a.jpg").string())).GetNativeWidth(), 300);
    EXPECT_EQ(GetOriginalWidth("a.jpg"), 100);
}

TEST_F(KeptOriginalsTest, TheEditedPictureThatALaterSittingReplacesGoesToTheTrashIfThatCanTakeIt)
{
    const fs::path trash = orv::ToFileBytes(orv::LocalDataPath(u"Trash/files"_s));
    const QString path = Entry("a.jpg")->GetPath();
    const struct {
        bool hasTrash;
        uint64_t allBytes;
        bool isKept;
    } cases[] = {{false, 0, false}, {true, uint64_t(1) << 60, false}, {true, 1000, true}};
    Take("a.jpg", 100);
    Edit("a.jpg");
    ASSERT_TRUE(Entry("a.jpg")->SetRating(4));
    for (const auto& each : cases) {
        fs::remove_all(trash.parent_path());
        fs::create_directories(trash.parent_path());
        if (!each.hasTrash)
            std::ofstream(trash) << "stands in its way";
        CKeptVersions versions(data->GetOriginalsController(), each.allBytes);
        ASSERT_TRUE(versions.KeepOriginal(path));
        Take("a.jpg", 30);
        versions.OnReplaced(path);
        EXPECT_EQ(fs::exists(trash / "a.jpg"), each.isKept);
        EXPECT_EQ(std::distance(fs::directory_iterator(Pictures("")), {}), 3) << "no double";
        if (!each.isKept)
            Take("a.jpg", 50), versions.OnReplaced(path);
    }
    Scan();
    fs::rename(trash / "a.jpg", Pictures("a.jpg")); // somebody wants it back
    Scan();
    EXPECT_EQ(Entry("a.jpg")->GetImage()->GetNativeWidth(), 50);
    EXPECT_THAT(Find({.ratings = {4}}), testing::ElementsAre("a.jpg"));
    EXPECT_EQ(GetOriginalWidth("a.jpg"), 100);
}

TEST_F(KeptOriginalsTest, ThatOfAnotherPictureIsNeverTaken)
{
    const QString summer = u"2024:07:01 10:00:00"_s, winter = u"2025:01:05 09:00:00"_s;
    Take("a.jpg", 100);
    SetDate("a.jpg", summer, u"one"_s);
    Edit("a.jpg", summer);
    SetDate("a.jpg", winter); // the camera's clock was wrong
    EXPECT_EQ(GetOriginalWidth("a.jpg"), 100);
    Edit("a.jpg", winter);
    EXPECT_EQ(GetOriginalWidth("a.jpg"), 100);
    CDevelopOutputController& output = data->GetDevelopOutputController();
    for (const int width : {30, 20}) {
        const auto developed = output.SaveDevelopedImage(Entry("a.jpg"),
            orv::FromQImage(QImage(width, 20, QImage::Format_RGB32)), CDevelopOutputController::Metadata::IsKept);
        ASSERT_TRUE(developed && Entry("a.jpg")->SaveDevelopSettings(u"<red/>"_s));
        ASSERT_TRUE(output.ReplaceWithDeveloped(Entry("a.jpg"), *developed));
        EXPECT_EQ(GetOriginalWidth("a.jpg"), 100);
    }

    fs::rename(Pictures("a.jpg"), Pictures("../away.jpg"));
    Take("a.jpg", 300);
    SetDate("a.jpg", winter, u"other"_s);
    const QString path = Entry("a.jpg")->GetPath();
    EXPECT_EQ(GetOriginalWidth("a.jpg"), 0);
    EXPECT_TRUE(FindRelatedPaths(path).empty());
    ASSERT_TRUE(data->GetOriginalsController().RestoreOriginal(Entry("a.jpg")));
    EXPECT_EQ(Entry("a.jpg")->GetImage()->GetNativeWidth(), 300);

    Edit("a.jpg", winter);
    EXPECT_EQ(GetOriginalWidth("a.jpg"), 300);
    ASSERT_TRUE(data->GetOriginalsController().RestoreOriginal(Entry("a.jpg")));
    EXPECT_EQ(Entry("a.jpg")->GetImage()->GetNativeWidth(), 300);
}

TEST_F(KeptOriginalsTest, EachKeepsItsOwnWhenPicturesAreEditedWhoseNamesOthersExchanged)
{
    Take("a.jpg", 100);
    Take("b.jpg", 200);
    Edit("a.jpg");
    Edit("b.jpg");
    fs::rename(Pictures("a.jpg"), Pictures("x"));
    fs::rename(Pictures("b.jpg"), Pictures("a.jpg"));
    fs::rename(Pictures("x"), Pictures("b.jpg"));
    Edit("a.jpg");
    EXPECT_EQ(GetOriginalWidth("a.jpg"), 200);
    EXPECT_TRUE(COriginalsController::FindOriginal(*Entry("b.jpg")));
    EXPECT_EQ(GetOriginalWidth("b.jpg"), 100);
}

} // namespace
