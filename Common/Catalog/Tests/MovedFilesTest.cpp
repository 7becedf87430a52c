// Other programs move, rename and delete pictures about which people have said something.
#include "Common/Catalog/Browse/CScanPause.h"
#include "Common/Catalog/Browse/ThumbnailMaker.h"
#include "Common/Catalog/Model/AssetFields.h"
#include "Common/Catalog/Model/CatalogPaths.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CFileOpRequest.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Catalog/Model/CPictureTurn.h"
#include "Common/Catalog/Model/EmbedCatalogData.h"
#include "Common/Catalog/Model/EntryAssets.h"
#include "Common/Catalog/Model/RecordMoves.h"
#include "Common/Catalog/Model/TrashNotes.h"
#include "Common/Catalog/Records/WaitingName.h"
#include "Common/Catalog/Requests/CConnectionManager.h"
#include "Common/Catalog/Tests/CatalogFixture.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/Metadata/Sidecar.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Tests/SilentDisk.h"
#include "Common/Platform/Volumes.h"
#include "Common/RImage/SaveImageAs.h"

#include <QPainter>

#include <fcntl.h>

#include <fstream>
#include <future>
#include <thread>

using testing::ElementsAre;
using testing::UnorderedElementsAre;
namespace fs = std::filesystem;

namespace {

class MovedFilesTest : public CatalogTest {
protected:
    MovedFilesTest()
    {
        WritePicture("a.jpg");
        WritePicture("other.jpg", 70);
        Open();
        keyword = ObtainKeyword(*data, u"beach"_s);
        EXPECT_TRUE(data->GetKeywordHelper()->AssignKeywords({keyword}, CDirRefTable({Entry("a.jpg")})));
        EXPECT_TRUE(Entry("a.jpg")->SetRating(4));
    }
    void TakePicture(
        const std::string& name, const QString& date, QRect white = s_left, const QString& partsOfSecond = {}) const
    {
        WritePicture(name, 90);
        QImage picture(Entry(name)->GetPath());
        QPainter(&picture).fillRect(white, Qt::white);
        ASSERT_TRUE(picture.save(Entry(name)->GetPath()));
        ExifMetadata exif;
        exif.Add(ExifMetadataItem::Text(36867, date));
        if (!partsOfSecond.isEmpty())
            exif.Add(ExifMetadataItem::Text(37521, partsOfSecond));
        ASSERT_TRUE(WriteFileMetadata(Entry(name)->GetPath(), {.exif = &exif}));
    }
    // Somebody gives it 3 stars before others edit it under another name.
    void RateAndWriteAnew(const std::string& from, const std::string& to, bool keepsFile = false)
    {
        const QString date = u"2024:07:01 10:00:%1"_s.arg(std::stoi(from) % 60, 2, 10, QChar(u'0'));
        TakePicture(from, date, s_left, u"11"_s);
        Scan();
        ASSERT_TRUE(Entry(from)->SetRating(3));
        TakePicture(to, date, {0, 0, 40, 40}, u"11"_s);
        if (keepsFile) {
            fs::copy_file(Pictures(to), Pictures(from), fs::copy_options::overwrite_existing);
            fs::rename(Pictures(from), Pictures(to));
        }
        fs::remove(Pictures(from));
        ASSERT_TRUE(Entry(to)->Exists(true));
    }
    // Into an empty trash.
    void Delete(const std::string& name) const
    {
        fs::remove_all(trash.parent_path());
        CFileOpRequest deleting(FileOpKind::Delete);
        deleting.AddEntry(Entry(name));
        ASSERT_EQ(deleting.Run(), FileOpResult::Done);
    }
    void Copy(const std::string& from, const std::string& to) const
    {
        ASSERT_TRUE(orv::CopyFile(Entry(from)->GetPath(), Entry(to)->GetPath()));
    }
    [[nodiscard]] std::vector<std::string> FindPaths(const CatalogQuery& query) const
    {
        std::vector<std::string> paths;
        EXPECT_EQ(RunCatalogQuery(*data, query, {},
                      [&](const CDirRefTable& found) {
                          for (const DirEntryRefCountPtr& entry : found)
                              paths.push_back(orv::ToFileBytes(entry->GetPath()).substr(Pictures("").size())
                                  + (entry->IsOrphan() ? " (gone)" : ""));
                          return true;
                      }),
            CatalogResult::Done);
        return paths;
    }
    // The pictures that have the rating and the keyword.
    [[nodiscard]] std::vector<std::string> FindOurs() const
    {
        return FindPaths({.keywords = {keyword}, .ratings = {4}});
    }

    static constexpr QRect s_left{0, 0, 45, 40}, s_middle{30, 0, 30, 40}, s_right{45, 0, 45, 40};
    const fs::path trash = orv::ToFileBytes(orv::LocalDataPath(u"Trash/files"_s));
    int64_t keyword = 0;
};

TEST_F(MovedFilesTest, TheNextScanOfTheNewPlaceBringsTheRecord)
{
    fs::rename(Pictures("a.jpg"), Pictures("below/a.jpg"));
    Scan("below");
    EXPECT_THAT(FindOurs(), ElementsAre("below/a.jpg"));

    fs::rename(Pictures("below"), Pictures("2019"));
    Scan();
    EXPECT_THAT(FindOurs(), ElementsAre("2019/a.jpg"));

    Copy("2019/a.jpg", "a.jpg"); // as to a stick, which keeps no parts of seconds
    fs::last_write_time(
        Pictures("a.jpg"), std::chrono::floor<std::chrono::seconds>(fs::last_write_time(Pictures("a.jpg"))));
    fs::remove_all(Pictures("2019"));
    Scan();
    EXPECT_THAT(FindOurs(), ElementsAre("a.jpg"));

    if (Entry("a.jpg")->GetCreatedTime(LoadMode::File) == orv::FileTime::None)
        return; // on such a file system nothing tells a renamed picture from a copy of it
    fs::rename(Pictures("a.jpg"), Pictures("lake.jpeg"));
    ASSERT_TRUE(Entry("lake.jpeg")->SetLabel(u"Red"_s)); // before any scan
    EXPECT_THAT(FindOurs(), ElementsAre("lake.jpeg"));
    EXPECT_THAT(Find({.special = SpecialImageWell}), UnorderedElementsAre("lake.jpeg", "other.jpg"));

    fs::rename(Pictures("lake.jpeg"), Pictures("2024-07-01.jpeg")); // by a tool that also sets the time of change
    fs::last_write_time(
        Pictures("2024-07-01.jpeg"), fs::last_write_time(Pictures("other.jpg")) - std::chrono::hours(9));
    Scan();
    EXPECT_THAT(FindOurs(), ElementsAre("2024-07-01.jpeg"));
}

TEST_F(MovedFilesTest, ACopyTakesOverOnlyWhenThePictureIsGone)
{
    Copy("a.jpg", "below/a.jpg");
    Scan();
    EXPECT_THAT(FindOurs(), ElementsAre("a.jpg"));
    fs::remove(Pictures("a.jpg"));
    Scan();
    EXPECT_THAT(FindOurs(), ElementsAre("below/a.jpg"));
}

TEST_F(MovedFilesTest, APictureThatOthersCopyAndThenMoveKeepsWhatWasSaidAlsoWhenItsCopyIsSeenFirst)
{
    if (Entry("a.jpg")->GetCreatedTime(LoadMode::File) == orv::FileTime::None)
        GTEST_SKIP() << "nothing tells a picture from its copy here";
    Copy("a.jpg", "below/a.jpg");
    fs::create_directory(Pictures("alps"));
    fs::rename(Pictures("a.jpg"), Pictures("alps/a.jpg"));
    Scan("below");
    Scan("alps");
    EXPECT_THAT(FindOurs(), UnorderedElementsAre("alps/a.jpg", "below/a.jpg"));

    for (const std::string first : {"alps", "below"}) { // and back
        const std::string folder = first == "alps" ? "lake" : "sea", now = folder + "/a.jpg";
        fs::create_directory(Pictures(folder));
        fs::rename(Pictures("alps/a.jpg"), Pictures(now));
        Copy(now, "alps/a.jpg");
        Scan(first == "alps" ? "alps" : folder);
        Scan();
        EXPECT_EQ(Entry(now)->GetRating(LoadMode::CatalogAgain), 4) << now;
        EXPECT_EQ(Entry("alps/a.jpg")->GetRating(LoadMode::CatalogAgain), 4) << now;
    }
}

// The copy has its record until it is found.
TEST_F(MovedFilesTest, WhatPeopleDoWithTheCopyDoesNothingToAPictureThatOthersHaveMoved)
{
    if (Entry("a.jpg")->GetCreatedTime(LoadMode::File) == orv::FileTime::None)
        GTEST_SKIP() << "nothing tells a picture from its copy here";
    std::string place = "a.jpg";
    for (const std::string action : {"rated", "deleted"}) {
        fs::create_directory(Pictures(action));
        Copy(place, "below/a.jpg");
        fs::rename(Pictures(place), Pictures(action + "/a.jpg"));
        place = action + "/a.jpg";
        Scan("below");
        ASSERT_TRUE(Entry("below/a.jpg")->SetRating(2));
        if (action == "deleted")
            Delete("below/a.jpg");
        Scan(action);
        EXPECT_THAT(FindOurs(), ElementsAre(place));
        fs::remove(Pictures("below/a.jpg"));
        Scan();
    }
}

TEST_F(MovedFilesTest, APictureThatWeHaveCopiedKeepsWhatWasSaidWhenOthersMoveIt)
{
    CFileOpRequest copy(FileOpKind::Copy);
    copy.AddEntry(Entry("a.jpg"));
    copy.targetFolder = Entry("below");
    ASSERT_EQ(copy.Run(), FileOpResult::Done);
    fs::rename(Pictures("a.jpg"), Pictures("lake.jpg"));
    EXPECT_EQ(MarkOrphans(CDirRefTable({Entry("a.jpg")})).GetCount(), 1); // its old folder is looked at first
    Scan();
    EXPECT_THAT(FindOurs(), UnorderedElementsAre("below/a.jpg", "lake.jpg"));
}

TEST_F(MovedFilesTest, WhatWasSaidGoesAlongWithPicturesThatOthersRenameJustBeforeOrAfterWeCopyThem)
{
    const auto copy = [&](const std::string& name) {
        CFileOpRequest request(FileOpKind::Copy);
        request.AddEntry(Entry(name));
        request.targetFolder = Entry("below");
        ASSERT_EQ(request.Run(), FileOpResult::Done);
    };
    fs::rename(Pictures("a.jpg"), Pictures("lake.jpg"));
    copy("lake.jpg");
    fs::rename(Pictures("below/lake.jpg"), Pictures("below/1.jpg"));
    Scan();
    EXPECT_THAT(FindOurs(), UnorderedElementsAre("lake.jpg", "below/1.jpg"));

    ASSERT_EQ(
        renameat2(AT_FDCWD, Pictures("lake.jpg").c_str(), AT_FDCWD, Pictures("other.jpg").c_str(), RENAME_EXCHANGE), 0);
    copy("lake.jpg");
    Scan();
    EXPECT_THAT(FindOurs(), UnorderedElementsAre("other.jpg", "below/1.jpg"));
}

TEST_F(MovedFilesTest, WhatWasSaidGoesAlongWithPicturesThatOthersRenameInAFolderBeforeThatGoesToAnotherDisk)
{
    const QTemporaryDir drive(u"/dev/shm/XXXXXX"_s);
    fs::rename(Pictures("a.jpg"), Pictures("below/a.jpg"));
    Scan();
    for (const auto& [kind, name] : {std::pair(FileOpKind::Copy, "lake.jpg"), {FileOpKind::Move, "sea.jpg"}}) {
        fs::rename(Pictures(kind == FileOpKind::Copy ? "below/a.jpg" : "below/lake.jpg"),
            Pictures(std::string("below/") + name));
        CFileOpRequest request(kind);
        request.AddEntry(Entry("below"));
        request.targetFolder = data->GetEntryForPath(drive.path());
        if (kind == FileOpKind::Move)
            request.newName = u"moved"_s;
        ASSERT_EQ(request.Run(), FileOpResult::Done);
        const QString arrived = drive.path() + (kind == FileOpKind::Copy ? u"/below/"_s : u"/moved/"_s);
        EXPECT_EQ(data->GetEntryForPath(arrived + QString::fromLatin1(name))->GetRating(LoadMode::CatalogAgain), 4);
    }
}

// Both were born in one moment, or their disk doesn't tell when, and one came from a card that rounds times.
TEST_F(MovedFilesTest, ACopyTakesNothingFromAPictureThatIsStillThere)
{
    const auto born = [&](const char* name) { return Milliseconds(orv::GetFileInfo(Entry(name)->GetPath())->created); };
    do {
        fs::remove(Pictures("c.jpg"));
        fs::remove(Pictures("below/c.jpg"));
        std::ofstream(Pictures("c.jpg")).close();
        std::ofstream(Pictures("below/c.jpg")).close();
    } while (born("c.jpg") != born("below/c.jpg"));
    const auto second = std::chrono::floor<std::chrono::seconds>(fs::last_write_time(Pictures("a.jpg")));
    for (const auto& [name, part] : {std::pair("c.jpg", 0), std::pair("below/c.jpg", 500)}) {
        fs::copy_file(Pictures("a.jpg"), Pictures(name), fs::copy_options::overwrite_existing);
        fs::last_write_time(Pictures(name), second + std::chrono::milliseconds(part));
    }
    ASSERT_TRUE(Entry("c.jpg")->SetRating(3));
    ASSERT_TRUE(Entry("below/c.jpg")->SetRating(2));
    EXPECT_THAT(FindPaths({.ratings = {3}}), ElementsAre("c.jpg"));
    EXPECT_THAT(FindPaths({.ratings = {2}}), ElementsAre("below/c.jpg"));
}

TEST_F(MovedFilesTest, ACopyOnTheDiskThatReplacesAnotherKnowsWhatWasSaid)
{
    using Request = CDatabaseRequestManager;
    CDBFolderRootRec old{.NAME = "/old", .DISC_ID = "4711", .ROOT_TYPE = "Local", .SYS_PATH = "/old"};
    int64_t folderID = 0;
    ASSERT_TRUE(data->GetDatabase()->Do(Request::AddFolderRoot, old, folderID));
    CDBAssetRec record;
    ASSERT_TRUE(data->GetDatabase()->Do(Request::GetAssetInfo, Entry("a.jpg")->GetAssetID(LoadMode::Catalog),
        AssetField::FOLDER_ID | AssetField::NAME, CDBIDVector(), record));
    record.FOLDER_ID = folderID;                                // as if the picture had been there all the time
    record.NAME = GetWaitingName(record.NAME, record.ASSET_ID); // and its folder had been deleted there
    record.FILE_TP_ID = Entry("a.jpg")->GetFileTypeID();
    ASSERT_TRUE(data->GetDatabase()->Do(Request::MoveAsset, record));
    Entry("a.jpg")->ForgetRecord();
    Scan();
    EXPECT_EQ(Entry("a.jpg")->GetRating(LoadMode::CatalogAgain), 4);
}

TEST_F(MovedFilesTest, APictureOfADriveTakesNothingFromTheOneInTheFolderWhereThatIsMounted)
{
    fs::create_directory(Pictures("drive"));
    for (const char* folder : {"drive/", "below/"})
        fs::copy_file(Pictures("a.jpg"), Pictures(folder) + "a.jpg");
    for (const char* folder : {"drive/", "below/"})
        fs::last_write_time(Pictures(folder) + "a.jpg", fs::last_write_time(Pictures("a.jpg")));
    ASSERT_TRUE(Entry("below/a.jpg")->SetRating(1));
    const std::string drive = Pictures("drive"), place = Pictures("below");
    if (mount(drive.c_str(), place.c_str(), nullptr, MS_BIND, nullptr) != 0)
        GTEST_SKIP() << "this user may not mount";
    const auto unmount = qScopeGuard([&] { umount2(place.c_str(), MNT_DETACH); });
    const DirEntryRefCountPtr picture = Entry("below/a.jpg");
    EXPECT_TRUE(QTest::qWaitFor([&] { return picture->GetAssetID(LoadMode::Loaded) == 0; }));
    WritePicture("drive/a.jpg", 90); // the same folder
    EXPECT_TRUE(picture->Exists(true) && picture->SetRating(3));
    fs::copy_file(Pictures("a.jpg"), place + "/a.jpg", fs::copy_options::overwrite_existing);
    fs::last_write_time(place + "/a.jpg", fs::last_write_time(Pictures("a.jpg")));
    Scan("below");
    EXPECT_EQ(picture->GetRating(LoadMode::CatalogAgain), 3);
}

TEST_F(MovedFilesTest, ALostPictureStaysAsAnOrphanUntilItComesBack)
{
    fs::create_directory(Pictures("../away"));
    fs::rename(Pictures("a.jpg"), Pictures("../away/a.jpg"));
    WritePicture("below/a.jpg", 80); // another one of this name
    Scan();
    EXPECT_THAT(FindOurs(), ElementsAre("a.jpg (gone)"));

    CFileOpRequest back(FileOpKind::Copy);
    back.AddEntry(Entry("../away/a.jpg"));
    back.targetFolder = Entry("");
    ASSERT_EQ(back.Run(), FileOpResult::Done);
    Scan();
    EXPECT_THAT(FindOurs(), testing::Contains("a.jpg")) << "so has the one from which it was copied";
}

// Others have taken it elsewhere, and we bring another one, or a folder of others, to where it was.
TEST_F(MovedFilesTest, ALostPictureKeepsWhatWasSaidWhenWePutAnotherInItsPlace)
{
    WritePicture("below/a.jpg", 80);
    Scan();
    fs::create_directory(Pictures("away"));
    fs::rename(Pictures("a.jpg"), Pictures("away/a.jpg"));
    CFileOpRequest move(FileOpKind::Move);
    move.AddEntry(Entry("below/a.jpg"));
    move.targetFolder = Entry("");
    ASSERT_EQ(move.Run(), FileOpResult::Done);
    Scan("away");
    EXPECT_THAT(FindOurs(), ElementsAre("away/a.jpg"));

    WritePicture("below/a.jpg", 90);
    Scan("below");
    fs::rename(Pictures("away"), Pictures("2019"));
    fs::rename(Pictures("below"), Pictures("away"));
    data->EntryRenamed(Entry("below"), Entry("away")->GetPath());
    Scan("2019");
    EXPECT_THAT(FindOurs(), ElementsAre("2019/a.jpg"));
}

TEST_F(MovedFilesTest, ALostPictureKeepsWhatWasSaidWhenWeDeleteTheFolderWhereItWas)
{
    for (const std::string from : {"", "first"}) {
        fs::create_directories(Pictures("next/old"));
        fs::rename(Pictures(from + "/a.jpg"), Pictures("next/old/a.jpg"));
        Scan("next");
        ASSERT_THAT(FindOurs(), ElementsAre("next/old/a.jpg"));
        fs::create_directory(Pictures("first"));
        fs::rename(Pictures("next/old/a.jpg"), Pictures("first/a.jpg"));
        CFileOpRequest remove(FileOpKind::Delete);
        remove.AddEntry(Entry("next"));
        ASSERT_EQ(remove.Run(), FileOpResult::Done);
        EXPECT_THAT(FindOurs(), ElementsAre()) << "others may have deleted it";
        Scan("first");
        EXPECT_THAT(FindOurs(), ElementsAre("first/a.jpg"));
    }
}

TEST_F(MovedFilesTest, StarsInASidecarThatOthersLeftBehindStayWhenWeMoveOrDeleteTheFolder)
{
    const QTemporaryDir drive(u"/dev/shm/orv-XXXXXX"_s);
    if (!drive.isValid())
        GTEST_SKIP() << "there is no second drive";
    for (const auto& [kind, rating] : {std::pair(FileOpKind::Move, 3), {FileOpKind::Delete, 5}}) {
        const std::string name = std::to_string(rating) + ".bmp", below = "below/" + name;
        fs::create_directory(Pictures("below"));
        ASSERT_TRUE(QImage(rating, 8, QImage::Format_RGB32).save(Entry(below)->GetPath()));
        ASSERT_TRUE(Entry(below)->SetRating(rating));
        ASSERT_TRUE(EmbedCatalogData(Entry(below)));
        Scan();
        fs::rename(Pictures(below), Pictures(name));
        CFileOpRequest request(kind);
        request.AddEntry(Entry("below"));
        request.targetFolder = data->GetEntryForPath(drive.path());
        ASSERT_EQ(request.Run(), FileOpResult::Done);
        Scan();
        EXPECT_THAT(Find({.ratings = {rating}}), ElementsAre(name));
        EXPECT_TRUE(Entry(name)->IsMetadataPending(LoadMode::CatalogAgain));
    }
}

TEST_F(MovedFilesTest, AFolderThatAnotherProgramTookOutOfTheCatalogCanStillBeDeleted)
{
    const DirEntryRefCountPtr folder = Entry("below"); // a window shows it
    ASSERT_TRUE(data->GetDatabase()->Do(CDatabaseRequestManager::DeleteFolder, folder->GetCatalogFolderID(true), true));
    Delete("below");
    EXPECT_FALSE(fs::exists(Pictures("below")));
}

TEST_F(MovedFilesTest, APictureThatOthersTookOutOfAFolderSurvivesThatAlsoWhenAnotherOneHasItsName)
{
    TakePicture("below/a.jpg", u"2024:07:01 10:00:00"_s);
    Scan();
    ASSERT_TRUE(Entry("below/a.jpg")->SetRating(3));
    fs::rename(Pictures("below/a.jpg"), Pictures("lake.jpg"));
    TakePicture("below/a.jpg", u"2024:08:01 10:00:00"_s, s_middle);
    CFileOpRequest request(FileOpKind::Delete);
    request.AddEntry(Entry("below"));
    request.deleteForEver = true;
    ASSERT_EQ(request.Run(), FileOpResult::Done);
    Scan();
    EXPECT_THAT(FindPaths({.ratings = {3}}), ElementsAre("lake.jpg"));
}

TEST_F(MovedFilesTest, NothingIsDeletedOrCopiedWhileTheCatalogDoesntTellWhatWasSaid)
{
    Close(); // no entry remembers its record
    Open();
    CConnectionManager::Get().Retire(data->GetCatalogPath());              // from now on it gives no answer
    const std::string excluded = "MirellBK_2026-12-31", copies = "copies"; // as those of sticks, nobody is asked for it
    for (const std::string& folder : {excluded, copies})
        fs::create_directory(Pictures(folder));
    const struct {
        std::string name;
        FileOpKind kind = FileOpKind::Delete;
        bool isForEver = false;
    } cases[]{{"below", FileOpKind::Delete, true}, {"below"}, {"a.jpg"}, {"a.jpg", FileOpKind::Copy},
        {excluded, FileOpKind::Delete, true}};
    for (const auto& [name, kind, isForEver] : cases) {
        CFileOpRequest request(kind);
        request.AddEntry(Entry(name));
        request.targetFolder = kind == FileOpKind::Copy ? Entry(copies) : DirEntryRefCountPtr();
        request.deleteForEver = isForEver;
        bool isAsked = false;
        request.decide = [&](const FileOpContext& context) {
            using enum FileOpContext::State;
            isAsked = isAsked || context.state == Failed || context.state == LacksWords;
            return isAsked ? FileOpAnswer::Skip : FileOpAnswer::Continue;
        };
        EXPECT_EQ(request.Run(), FileOpResult::Done);
        EXPECT_EQ(isAsked, name != excluded) << name << isForEver;
        EXPECT_EQ(fs::exists(Pictures(name)), isAsked);
        EXPECT_TRUE(fs::is_empty(Pictures(copies)));
    }
}

// It is still listed, for its stars, and can't be opened there.
TEST_F(MovedFilesTest, ALostPictureKeepsWhatWasSaidWhenItIsDeletedWhereItWas)
{
    ASSERT_TRUE(Entry("a.jpg")->SetCaption(u"Lake"_s));
    fs::rename(Pictures("a.jpg"), Pictures("below/a.jpg"));
    Delete("a.jpg");
    EXPECT_THAT(FindOurs(), testing::IsEmpty());
    EXPECT_THAT(Find({.text = u"lake"_s}), testing::IsEmpty());
    Scan("below");
    EXPECT_THAT(FindOurs(), ElementsAre("below/a.jpg"));
}

TEST_F(MovedFilesTest, WhatComesBackFromTheTrashIsAsItWas)
{
    fs::rename(Pictures("a.jpg"), Pictures("below/a.jpg"));
    Scan();
    ASSERT_TRUE(Entry("below/a.jpg")->SetLabel(u"Red"_s));
    for (const fs::path deleted : {"below/a.jpg", "below"}) {
        Delete(deleted);
        fs::create_directory(Pictures("below"));
        WritePicture("below/a.jpg", 80); // another one of this name gets nothing
        Scan();
        EXPECT_THAT(FindOurs(), ElementsAre());
        CFileOpRequest other(FileOpKind::Delete);
        other.AddEntry(Entry(deleted));
        other.deleteForEver = true;
        ASSERT_EQ(other.Run(), FileOpResult::Done);

        fs::rename(trash / deleted.filename(), Pictures(deleted));
        Scan();
        EXPECT_THAT(FindOurs(), ElementsAre("below/a.jpg")) << deleted;
        EXPECT_EQ(Entry("below/a.jpg")->GetLabel(LoadMode::Catalog), u"Red"_s);
    }
}

// Its sidecar comes back later, or never.
TEST_F(MovedFilesTest, WhatWasWrittenBesideAFileComesBackFromTheTrashWithIt)
{
    ASSERT_TRUE(QImage(8, 8, QImage::Format_RGB32).save(Entry("b.bmp")->GetPath()));
    Copy("other.jpg", "c.cr2");
    std::ofstream(Pictures("d.txt")) << "text";
    Scan();
    for (const auto& [name, sidecar] : {std::pair("b.bmp", "b.bmp.xmp"), {"c.cr2", "c.xmp"}, {"d.txt", "d.txt.xmp"}}) {
        ASSERT_TRUE(Entry(name)->SetRating(3));
        ASSERT_TRUE(EmbedCatalogData(Entry(name)));
        Delete(name);
        Scan();
        EXPECT_THAT(Find({.ratings = {3}}), ElementsAre());
        fs::rename(trash / name, Pictures(name));
        Scan();
        fs::rename(trash / sidecar, Pictures("sidecar"));
        Delete(name);
        fs::rename(trash / name, Pictures(name));
        Scan();
        fs::rename(Pictures("sidecar"), Pictures(sidecar));
        Scan();
        EXPECT_THAT(Find({.ratings = {3}}), ElementsAre(name));
        ASSERT_TRUE(Entry(name)->SetRating(0));
    }
    Copy("other.jpg", "developed.cr2");
    Scan();
    ASSERT_TRUE(Entry("developed.cr2")->SaveDevelopSettings(u"<red/>"_s));
    Delete("developed.cr2");
    fs::rename(trash / "developed.cr2", Pictures("developed.cr2"));
    Scan();
    EXPECT_FALSE(Entry("developed.cr2")->IsMetadataPending(LoadMode::CatalogAgain)); // nobody has said anything

    ASSERT_TRUE(Entry("developed.cr2")->SetRating(3));
    ASSERT_TRUE(EmbedCatalogData(Entry("developed.cr2")));
    ASSERT_TRUE(Entry("developed.cr2")->SetTagged(true)); // which no file has
    Delete("developed.cr2");
    fs::rename(trash / "developed.cr2", Pictures("developed.cr2"));
    Scan();
    EXPECT_TRUE(Entry("developed.cr2")->IsMetadataPending(LoadMode::CatalogAgain)); // its stars are in no file now
}

TEST_F(MovedFilesTest, WhoGetsAnotherNameMeanwhileHasItWhenAPictureComesBackFromTheTrash)
{
    using Request = CDatabaseRequestManager;
    CDatabaseAccess& database = *data->GetDatabase();
    Scan();
    CDBPersonRec ann{.NAME = u"Ann"_s};
    ASSERT_TRUE(database.Do(Request::AddPerson, ann));
    const auto record = [&] { return Entry("a.jpg")->GetAssetID(LoadMode::CatalogAgain); };
    std::vector<CDBManualFaceRec> drawn(1);
    drawn[0].ASSET_ID = record();
    drawn[0].ISMANUAL = true;
    drawn[0].personID = ann.PERSON_ID;
    std::vector<CDBDetectedFaceRec> found;
    CDBIDVector unused;
    ASSERT_TRUE(database.Do(Request::ReplaceFacesForAsset, record(), drawn, found, unused));
    ASSERT_TRUE(database.SetFaceEntriesChanged({record()}));
    Delete("a.jpg");
    ann.NAME = u"Ann Lee"_s;
    ASSERT_TRUE(database.Do(Request::EditPerson, ann));

    fs::rename(trash / "a.jpg", Pictures("a.jpg"));
    Scan();
    std::vector<CDBFaceRec> faces;
    ASSERT_TRUE(database.Do(Request::GetAssetFaceList, record(), faces));
    ASSERT_EQ(faces.size(), 1);
    QString name;
    ASSERT_TRUE(database.Do(Request::FindPersonNameByManualFaceID, faces[0].FACE_ID, name));
    EXPECT_EQ(name, u"Ann Lee");
}

TEST_F(MovedFilesTest, WhatOthersBringBackFromTheTrashElsewhereIsAsItWas)
{
    fs::create_directory(Pictures("below/alps"));
    fs::rename(Pictures("a.jpg"), Pictures("below/alps/a.jpg"));
    Scan();
    if (Entry("below/alps/a.jpg")->GetCreatedTime(LoadMode::File) == orv::FileTime::None)
        GTEST_SKIP() << "nothing tells a renamed picture here";
    for (const auto& [deleted, back, picture] :
        {std::tuple("below", "2019", "2019/alps/a.jpg"), {"2019/alps/a.jpg", "lake.jpg", "lake.jpg"}}) {
        Delete(deleted);
        fs::rename(trash / fs::path(deleted).filename(), Pictures(back));
        Scan();
        EXPECT_THAT(FindOurs(), ElementsAre(picture));
    }
}

TEST_F(MovedFilesTest, APictureThatCouldNotGoToTheTrashKeepsWhatIsSaidAboutItLater)
{
    fs::remove_all(trash.parent_path());
    fs::create_directories(trash.parent_path());
    std::ofstream(trash).close(); // where its folder belongs
    CFileOpRequest deleting(FileOpKind::Delete);
    deleting.AddEntry(Entry("a.jpg"));
    EXPECT_NE(deleting.Run(), FileOpResult::Done);
    fs::remove(trash);
    ASSERT_TRUE(Entry("a.jpg")->SetRating(2));
    fs::rename(Pictures("a.jpg"), Pictures("below/lake.jpg"));
    Scan();
    EXPECT_THAT(FindPaths({.keywords = {keyword}, .ratings = {2}}), ElementsAre("below/lake.jpg"));
}

TEST_F(MovedFilesTest, WeTakeTheRecordToAnotherDriveAndBack)
{
    const QTemporaryDir drive(u"/dev/shm/orv-XXXXXX"_s);
    if (!drive.isValid())
        GTEST_SKIP() << "there is no second drive";
    const auto move = [&](const DirEntryRefCountPtr& entry, const DirEntryRefCountPtr& folder) {
        CFileOpRequest request(FileOpKind::Move);
        request.AddEntry(entry);
        request.targetFolder = folder;
        EXPECT_EQ(request.Run(), FileOpResult::Done);
    };
    for (const bool isJustBackFromTheTrash : {false, true}) {
        if (isJustBackFromTheTrash) {
            Delete("a.jpg");
            fs::rename(trash / "a.jpg", Pictures("a.jpg"));
        }
        fs::create_directory(Pictures("below"));
        move(Entry("a.jpg"), Entry("below"));
        move(Entry("below"), data->GetEntryForPath(drive.path()));
        EXPECT_FALSE(fs::exists(Pictures("below")));
        move(data->GetEntryForPath(drive.filePath(u"below/a.jpg"_s)), Entry(""));
        fs::remove_all(orv::ToFileBytes(drive.filePath(u"below"_s)));
        if (isJustBackFromTheTrash)
            Scan();
        EXPECT_THAT(FindOurs(), ElementsAre("a.jpg"));
    }
}

TEST_F(MovedFilesTest, AFolderStaysOutOfTheCatalogAtItsNewPlaceUnlessThatIsNotWanted)
{
    int round = 0;
    for (const FileOpKind kind : {FileOpKind::Copy, FileOpKind::Move})
        for (const bool keeps : {true, false}) {
            const std::string name = "private" + std::to_string(++round);
            fs::create_directory(Pictures(name));
            ASSERT_TRUE(Entry(name)->SetExclusionState(true));
            CFileOpRequest request(kind);
            request.AddEntry(Entry(name));
            request.targetFolder = Entry("below");
            request.keepExclusion = keeps;
            ASSERT_EQ(request.Run(), FileOpResult::Done);
            EXPECT_EQ(Entry("below/" + name)->IsExcluded(), keeps) << round;
        }
}

TEST_F(MovedFilesTest, TheCatalogFollowsWhileAWindowShowsTheTree)
{
    CBrowseParam param;
    param.entries.Add(Entry(""));
    param.withSubfolders = true;
    const auto job = manager->Browse(param, {});
    ASSERT_TRUE(QTest::qWaitFor([&] { return job->GetState() == CFolderEnumJob::State::Listed; }));
    manager->Scan(job, {});
    ASSERT_TRUE(QTest::qWaitFor([&] { return job->GetState() == CFolderEnumJob::State::Finished; }, 20'000));
    const auto becomes = [&](const std::string& path) {
        return QTest::qWaitFor([&] { return FindOurs() == std::vector{path}; }, 20'000);
    };

    CFileOpRequest copy(FileOpKind::Copy); // our own work holds the scans up, and doesn't end them
    copy.AddEntry(Entry("other.jpg"));
    copy.targetFolder = Entry("below");
    ASSERT_EQ(copy.Run(), FileOpResult::Done);

    fs::create_directories(Pictures("below/new/deep"));
    fs::rename(Pictures("a.jpg"), Pictures("below/new/deep/a.jpg"));
    ASSERT_TRUE(becomes("below/new/deep/a.jpg"));
    fs::rename(Pictures("below/new"), Pictures("below/old"));
    ASSERT_TRUE(becomes("below/old/deep/a.jpg"));

    fs::rename(Pictures("below/old/deep/a.jpg"), Pictures("below/old/deep/a.jpg~")); // as editors save
    WritePicture("below/old/deep/a.jpg", 90);
    ASSERT_TRUE(
        QTest::qWaitFor([&] { return Entry("below/old/deep/a.jpg")->GetWidth(LoadMode::CatalogAgain) == 90; }, 20'000));
    fs::remove_all(Pictures("below/old"));
    EXPECT_TRUE(QTest::qWaitFor([&] { return FindOurs().at(0).ends_with("(gone)"); }, 20'000));
}

TEST_F(MovedFilesTest, NothingLeavesTheCatalogUnasked)
{
    ASSERT_TRUE(Entry("below")->SetExclusionState(true));
    for (const FileOpAnswer answer : {FileOpAnswer::Skip, FileOpAnswer::Continue}) {
        CFileOpRequest move(FileOpKind::Move);
        move.AddEntry(Entry("a.jpg"));
        move.targetFolder = Entry("below");
        move.decide = [=](FileOpContext& context) {
            return context.state == FileOpContext::State::LeavesCatalog ? answer : FileOpAnswer::Continue;
        };
        ASSERT_EQ(move.Run(), FileOpResult::Done);
        EXPECT_EQ(fs::exists(Pictures("a.jpg")), answer == FileOpAnswer::Skip);
    }
}

TEST_F(MovedFilesTest, WhatWasDeletedThroughALinkToADriveIsKnownThere)
{
    const QTemporaryDir drive(u"/dev/shm/XXXXXX"_s);
    if (!drive.isValid() || orv::FindMountPoint(drive.path()) == u"/")
        GTEST_SKIP() << "no second volume";
    fs::create_directory_symlink(orv::ToFileBytes(drive.path()), Pictures("linked"));
    fs::copy_file(Pictures("a.jpg"), Pictures("linked/a.jpg"));
    ASSERT_TRUE(Entry("linked/a.jpg")->SetRating(4));
    const TrashNotes notes(Entry("linked/a.jpg"));
    ASSERT_TRUE(!notes.IsEmpty() && notes.Keep());
    for (const DirEntryRefCountPtr& file : {Entry("linked/a.jpg"), data->GetEntryForPath(drive.filePath(u"a.jpg"_s))})
        EXPECT_TRUE(file->Exists(true) && TrashNotes::AreKeptFor(*file)) << file->GetPath().toStdString();
}

TEST_F(MovedFilesTest, APictureThatIsSavedOverComesBackFromTheTrashAsItWas)
{
    fs::remove_all(trash.parent_path());
    Copy("other.jpg", "a.jpg.xmp");
    orv::SaveAsParams params;
    params.sourcePath = Entry("other.jpg")->GetPath();
    params.targetPath = Entry("a.jpg")->GetPath();
    params.originals = &data->GetOriginalsController();
    ASSERT_TRUE(SaveImageAs(params));
    EXPECT_TRUE(fs::exists(trash / "a.jpg.xmp"));
    Scan(); // the name has a record again
    EXPECT_THAT(FindOurs(), ElementsAre());
    fs::remove(Pictures("a.jpg"));
    fs::rename(trash / "a.jpg", Pictures("a.jpg"));
    Scan();
    EXPECT_THAT(FindOurs(), ElementsAre("a.jpg"));
}

// Two windows show their folder, and the indexer reads it.
TEST_F(MovedFilesTest, PicturesThatComeBackOverOthersGetTheirRecordsFromWhoeverIsFirst)
{
    fs::remove_all(trash.parent_path());
    CFileOpRequest request(FileOpKind::Delete);
    for (int n = 1; n <= 30; ++n) {
        WritePicture(std::to_string(n) + ".jpg", 100 + n);
        ASSERT_TRUE(Entry(std::to_string(n) + ".jpg")->SetRating(3));
        request.AddEntry(Entry(std::to_string(n) + ".jpg"));
    }
    ASSERT_EQ(request.Run(), FileOpResult::Done);
    for (const auto& picture : fs::directory_iterator(trash))
        WritePicture(picture.path().filename(), 200);
    Scan();
    for (const auto& picture : fs::directory_iterator(trash)) {
        fs::rename(picture, Pictures(picture.path().filename()));
        const DirEntryRefCountPtr back = Entry(picture.path().filename());
        EXPECT_TRUE(back->Exists(true));
        std::vector<std::jthread> scans(3);
        for (std::jthread& scan : scans)
            scan = std::jthread([&back] {
                CDirRefTable refused;
                AdoptRecords(CDirRefTable({back}), {}, &refused);
                EXPECT_TRUE(refused.IsEmpty());
            });
    }
    EXPECT_EQ(FindPaths({.ratings = {3}}).size(), 30U);
}

TEST_F(MovedFilesTest, RecordsFollowARowOfNewNames)
{
    for (int n = 1; n <= 3; ++n) {
        WritePicture(std::to_string(n) + ".jpg", 100 * n);
        ASSERT_TRUE(Entry(std::to_string(n) + ".jpg")->SetRating(n));
    }
    if (Entry("1.jpg")->GetCreatedTime(LoadMode::File) == orv::FileTime::None)
        GTEST_SKIP() << "nothing tells a renamed picture here";
    Scan();
    for (int n = 3; n >= 1; --n)
        fs::rename(Pictures(std::to_string(n) + ".jpg"), Pictures(std::to_string(n + 1) + ".jpg"));
    WritePicture("1.jpg", 50);
    EXPECT_FALSE(IsAsCataloged(*Entry("1.jpg"))) << "nobody may write into it yet what was said about the other one";
    Scan();
    EXPECT_TRUE(IsAsCataloged(*Entry("1.jpg")));
    for (int n = 1; n <= 3; ++n)
        EXPECT_THAT(Find({.ratings = {n}}), ElementsAre(std::to_string(n + 1) + ".jpg"));
}

// Some disks don't tell when a file was born.
TEST_F(MovedFilesTest, ARenamedPictureIsKnownByItsContentsWhenItsDiskTellsNothingElse)
{
    using Request = CDatabaseRequestManager;
    using namespace AssetField;
    CDatabaseAccess& database = *data->GetDatabase();
    const int64_t assetID = Entry("a.jpg")->GetAssetID(LoadMode::Catalog);
    ASSERT_TRUE(database.ChangeAssets({assetID}, {.ChangedFields = FTCREATED}));
    CDBAssetRec renamed;
    ASSERT_TRUE(database.Do(Request::GetAssetInfo, assetID, SIZE | FTMODIFIED | FTCREATED, CDBIDVector(), renamed));
    renamed.NAME = "lake.jpg";
    std::vector<std::vector<CDBAssetRec>> alike;
    ASSERT_TRUE(database.Do(Request::FindAssetsLike, std::vector{renamed}, alike));
    ASSERT_EQ(alike[0].size(), 1U);
    EXPECT_EQ(alike[0][0].ASSET_ID, assetID);
}

// Uncompressed ones of a burst.
TEST_F(MovedFilesTest, OfRenamedPicturesThatWereMadeInOneMomentTheLooksTellWhichIsWhich)
{
    for (const int n : {1, 2, 3, 5}) {
        QImage picture(900, 400, QImage::Format_RGB32);
        picture.fill(Qt::blue);
        QPainter(&picture).fillRect(300 + n, 100, 300, 200, Qt::white);
        ASSERT_TRUE(picture.save(Entry(std::to_string(n) + ".bmp")->GetPath()));
        fs::last_write_time(Pictures(std::to_string(n) + ".bmp"), fs::last_write_time(Pictures("1.bmp")));
    }
    Scan();
    CDBAssetRec born{.ChangedFields = AssetField::FTCREATED};
    born.FTCREATED = Entry("2.bmp")->GetCreatedTime(LoadMode::File);
    const auto setBorn = [&](std::initializer_list<int> pictures) {
        for (const int n : pictures)
            ASSERT_TRUE(data->GetDatabase()->ChangeAssets(
                {Entry(std::to_string(n) + ".bmp")->GetAssetID(LoadMode::CatalogAgain)}, born));
    };
    setBorn({1, 2, 3, 5});
    for (const int n : {1, 3, 5})
        ASSERT_TRUE(Entry(std::to_string(n) + ".bmp")->SetRating(n));
    fs::create_directory(Pictures("../away"));
    for (const int n : {1, 3})
        fs::rename(Pictures(std::to_string(n) + ".bmp"), Pictures("../away/" + std::to_string(n) + ".bmp"));
    fs::rename(Pictures("2.bmp"), Pictures("lake.bmp"));
    Scan();
    EXPECT_EQ(Entry("lake.bmp")->GetRating(LoadMode::CatalogAgain), 0);
    EXPECT_THAT(FindPaths({.ratings = {1}}), ElementsAre("1.bmp (gone)"));
    EXPECT_THAT(FindPaths({.ratings = {3}}), ElementsAre("3.bmp (gone)"));

    fs::rename(Pictures("lake.bmp"), Pictures("sea.bmp"));
    ASSERT_TRUE(QImage(Entry("5.bmp")->GetPath()).scaled(90, 40).save(Entry("5.bmp")->GetPath())); // by an editor
    ASSERT_TRUE(Entry("sea.bmp")->SetLabel(u"Red"_s));                                             // before any scan
    EXPECT_THAT(FindPaths({.ratings = {5}}), ElementsAre("5.bmp"));

    for (const int n : {1, 3})
        fs::rename(Pictures("../away/" + std::to_string(n) + ".bmp"), Pictures(std::to_string(n) + ".bmp"));
    Scan();
    setBorn({1, 3});
    fs::rename(Pictures("sea.bmp"), Pictures("bay.bmp")); // the only one that is gone
    ASSERT_TRUE(QImage(Entry("3.bmp")->GetPath()).scaled(90, 40).save(Entry("3.bmp")->GetPath()));
    Scan();
    EXPECT_THAT(FindPaths({.ratings = {3}}), ElementsAre("3.bmp"));
    EXPECT_EQ(Entry("bay.bmp")->GetLabel(LoadMode::CatalogAgain), u"Red"_s);
}

// As after an import: only the pictures that somebody has looked at have them.
TEST_F(MovedFilesTest, ARenamedPictureFindsItsStarsWhereOthersHaveNoThumbnails)
{
    Copy("a.jpg", "below/a.jpg");
    for (const int n : {1, 2, 3}) {
        const std::string name = std::to_string(n) + ".bmp";
        QImage picture(900, 400, QImage::Format_RGB32);
        picture.fill(Qt::blue);
        QPainter(&picture).fillRect(300 + 4 * n, 100, 300, 200, Qt::white);
        ASSERT_TRUE(picture.save(Entry(name)->GetPath()));
        fs::last_write_time(Pictures(name), fs::last_write_time(Pictures("1.bmp")));
    }
    Scan("", {.makeThumbnails = false});
    EXPECT_FALSE(MakeThumbnail(*Entry("2.bmp"), {200, 200}, {}).isNull());
    data->GetCatalogWriter()->WaitUntilStored({});
    ASSERT_TRUE(Entry("2.bmp")->SetRating(2));
    const auto setBorn = [&](const std::string& name, const std::string& with) {
        CDBAssetRec born{.ChangedFields = AssetField::FTCREATED};
        born.FTCREATED = Entry(with)->GetCreatedTime(LoadMode::File);
        ASSERT_TRUE(data->GetDatabase()->ChangeAssets({Entry(name)->GetAssetID(LoadMode::CatalogAgain)}, born));
    };
    setBorn("below/a.jpg", "a.jpg");
    for (const char* const name : {"1.bmp", "3.bmp"})
        setBorn(name, "2.bmp");

    fs::remove(Pictures("below/a.jpg"));
    for (const std::string name : {"a.jpg", "1.bmp", "2.bmp", "3.bmp"})
        fs::rename(Pictures(name), Pictures("lake " + name));
    Scan();
    EXPECT_THAT(FindOurs(), ElementsAre("lake a.jpg"));
    EXPECT_THAT(FindPaths({.ratings = {2}}), ElementsAre("lake 2.bmp"));
}

TEST_F(MovedFilesTest, ANewPictureThatIsScannedFirstTakesNothingFromTheOneThatHadItsName)
{
    if (Entry("a.jpg")->GetCreatedTime(LoadMode::File) == orv::FileTime::None)
        GTEST_SKIP() << "nothing tells a renamed picture here";
    fs::rename(Pictures("a.jpg"), Pictures("lake.jpg"));
    WritePicture("a.jpg", 50);
    CBrowseParam param;
    param.entries.Add(Entry(""));
    const auto job = manager->Browse(param, {});
    ASSERT_TRUE(QTest::qWaitFor([&] { return job->GetState() == CFolderEnumJob::State::Listed; }));
    CScanParam scan;
    scan.visibleEntries = [&, isNext = false, end = QDeadlineTimer(10'000)]() mutable {
        while (
            std::exchange(isNext, true) && Entry("a.jpg")->GetWidth(LoadMode::CatalogAgain) != 50 && !end.hasExpired())
            std::this_thread::sleep_for(std::chrono::milliseconds(10)); // for it to be stored
        return CDirRefTable({Entry("a.jpg")});
    };
    manager->Scan(job, scan);
    ASSERT_TRUE(QTest::qWaitFor([&] { return job->GetState() == CFolderEnumJob::State::Finished; }, 20'000));
    EXPECT_THAT(FindOurs(), ElementsAre("lake.jpg"));
}

TEST_F(MovedFilesTest, ThePicturesOfTheNextCardGetNothingFromThoseThatHadTheirNames)
{
    const auto second = std::chrono::floor<std::chrono::seconds>(fs::last_write_time(Pictures("a.jpg")));
    TakePicture("a.jpg", u"2024:07:01 10:00:00"_s);
    fs::last_write_time(Pictures("a.jpg"), second);
    Scan();
    fs::create_directory(Pictures("../away"));
    fs::rename(Pictures("a.jpg"), Pictures("../away/a.jpg"));
    Scan();
    TakePicture("a.jpg", u"2024:08:01 10:00:00"_s, s_middle);
    fs::last_write_time(Pictures("a.jpg"), second + std::chrono::milliseconds(500)); // many disks would round it
    Scan();
    EXPECT_EQ(Entry("a.jpg")->GetRating(LoadMode::CatalogAgain), 0);
    fs::rename(Pictures("../away"), Pictures("july"));
    Scan();
    EXPECT_THAT(FindOurs(), ElementsAre("july/a.jpg"));
}

// Some cameras write files of one size, and no time of birth: then the disk gives all of them the same one.
TEST_F(MovedFilesTest, TheNextPictureOnACardGetsNothingFromOneThatOthersDeleted)
{
    if (Entry("a.jpg")->GetCreatedTime(LoadMode::File) == orv::FileTime::None)
        GTEST_SKIP() << "nothing tells a renamed picture here";
    constexpr int size = 100'000;
    TakePicture("a.jpg", u"2024:07:01 10:00:00"_s);
    fs::resize_file(Pictures("a.jpg"), size);
    Scan();
    fs::remove(Pictures("a.jpg"));
    TakePicture("b.jpg", u"2024:08:01 10:00:00"_s, s_middle);
    fs::resize_file(Pictures("b.jpg"), size);
    CDBAssetRec born{.ChangedFields = AssetField::FTCREATED};
    born.FTCREATED = Entry("b.jpg")->GetCreatedTime(LoadMode::File);
    ASSERT_TRUE(data->GetDatabase()->ChangeAssets({Entry("a.jpg")->GetAssetID(LoadMode::Catalog)}, born));
    Scan();
    EXPECT_EQ(Entry("b.jpg")->GetRating(LoadMode::CatalogAgain), 0);
    EXPECT_THAT(FindOurs(), ElementsAre("a.jpg (gone)"));
}

TEST_F(MovedFilesTest, APictureThatIsStillComingGetsNothingFromTheOneThatHadItsName)
{
    TakePicture("a.jpg", u"2024:07:01 10:00:00"_s);
    Scan();
    fs::rename(Pictures("a.jpg"), Pictures("../july.jpg"));
    Scan();
    TakePicture("../august.jpg", u"2024:08:01 10:00:00"_s, s_middle);
    std::ofstream(Pictures("a.jpg")).close();
    Scan();
    fs::copy_file(Pictures("../august.jpg"), Pictures("a.jpg"), fs::copy_options::overwrite_existing);
    Scan();
    EXPECT_EQ(Entry("a.jpg")->GetRating(LoadMode::CatalogAgain), 0);
    fs::rename(Pictures("../july.jpg"), Pictures("below/a.jpg"));
    Scan();
    EXPECT_THAT(FindOurs(), ElementsAre("below/a.jpg"));
}

TEST_F(MovedFilesTest, APictureFromABackupKeepsItsStarsAlsoWhenItGetsANewNameThen)
{
    if (Entry("a.jpg")->GetCreatedTime(LoadMode::File) == orv::FileTime::None)
        GTEST_SKIP() << "nothing tells a renamed picture here";
    Scan();
    Copy("a.jpg", "../backup.jpg");
    fs::remove(Pictures("a.jpg"));
    Copy("../backup.jpg", "a.jpg");
    Scan();
    fs::rename(Pictures("a.jpg"), Pictures("lake.jpg"));
    Scan();
    EXPECT_THAT(FindOurs(), ElementsAre("lake.jpg"));
}

// As "cp" and some file managers replace a picture, and some editors save it.
TEST_F(MovedFilesTest, WhatIsWrittenIntoTheFileOfAPictureIsAnotherOneIfItsDateAndItsLookSaySo)
{
    TakePicture("a.jpg", u"2024:07:01 10:00:00"_s, s_left, u"332084"_s);
    Scan();
    const struct {
        QString date, partsOfSecond;
        QRect white;
        int stars;
    } written[]{
        {u"2024:07:01 11:00:00"_s, u"332084"_s, s_left, 4},   // the clock was wrong
        {u"2024:07:01 11:00:00"_s, u"332084"_s, s_middle, 4}, // edited
        {u"2024:07:01 12:00:00"_s, u"332084"_s, s_left, 4},   // both
        {u"2024:07:01 12:00:00"_s, u"332000"_s, s_middle, 4}, // by an editor that rounds the time
        {u"2024:07:01 12:00:00"_s, u"332"_s, s_left, 4},
        {u"2024:07:01 12:00:00"_s, u"519928"_s, {32, 0, 30, 40}, 0}, // the next one of a burst
        {u"2024:08:01 10:00:00"_s, u"712004"_s, s_left, 0},          // the next card's
        {u"2024:08:01 10:00:00"_s, u"50"_s, {2, 0, 45, 40}, 0},      // of a burst again
        {u"2024:08:01 10:00:00"_s, u"55"_s, {4, 0, 45, 40}, 0},
        {u"2024:08:01 10:00:00"_s, u"05"_s, {6, 0, 45, 40}, 0},
    };
    for (const auto& [date, partsOfSecond, white, stars] : written) {
        ASSERT_TRUE(Entry("a.jpg")->SetRating(4));
        TakePicture("../new.jpg", date, white, partsOfSecond);
        fs::copy_file(Pictures("../new.jpg"), Pictures("a.jpg"), fs::copy_options::overwrite_existing);
        Scan();
        EXPECT_EQ(Entry("a.jpg")->GetRating(LoadMode::CatalogAgain), stars)
            << date.toStdString() << ' ' << partsOfSecond.toStdString();
    }
}

TEST_F(MovedFilesTest, WhatHasComeWhileNobodyLookedIsAnotherPictureIfItsDateAndItsLookSaySo)
{
    const struct {
        QString date;
        QRect white;
        const char* oneWithStars;
    } now[]{
        {u"2024:08:01 10:00:00"_s, s_middle, "july/1.jpg"}, // the next card's
        {u"2024:07:01 11:00:00"_s, s_right, "2.jpg"},       // the clock was wrong, and it was turned
        {u"2024:07:01 10:00:00"_s, s_middle, "3.jpg"},      // edited
    };
    const auto nameOf = [&](const auto& picture) { return std::to_string(1 + (&picture - now)) + ".jpg"; };
    for (const auto& picture : now) {
        TakePicture(nameOf(picture), u"2024:07:01 10:00:00"_s);
        ASSERT_TRUE(Entry(nameOf(picture))->SetRating(3));
    }
    Scan();
    fs::create_directory(Pictures("../away"));
    for (const auto& picture : now) {
        fs::rename(Pictures(nameOf(picture)), Pictures("../away/" + nameOf(picture)));
        TakePicture(nameOf(picture), picture.date, picture.white);
    }
    Scan();
    fs::rename(Pictures("../away"), Pictures("july"));
    Scan();
    for (const auto& picture : now)
        EXPECT_EQ(Entry(picture.oneWithStars)->GetRating(LoadMode::CatalogAgain), 3) << picture.oneWithStars;
    EXPECT_EQ(Entry("1.jpg")->GetRating(LoadMode::CatalogAgain), 0);
}

// As tools correct dates, and name the pictures after them.
TEST_F(MovedFilesTest, PicturesThatOthersRewriteUnderNewNamesAreKnownByTheirLooksIfOnlyOneFits)
{
    const auto write = [&](const std::string& name, const QString& date, QRect white) {
        TakePicture("../new.jpg", date, white);
        fs::copy_file(Pictures("../new.jpg"), Pictures(name)); // born later than the old one
    };
    write("1.jpg", u"2024:07:01 10:00:00"_s, s_left);
    write("2.jpg", u"2024:07:01 10:00:05"_s, s_middle);
    write("3.jpg", u"2024:07:01 10:00:10"_s, s_right);
    Scan();
    for (const int n : {1, 2, 3})
        ASSERT_TRUE(Entry(std::to_string(n) + ".jpg")->SetRating(n));
    const auto changed = fs::last_write_time(Pictures("1.jpg"));
    for (const char* const name : {"1.jpg", "2.jpg", "3.jpg"})
        fs::remove(Pictures(name));
    write("11-00-00.jpg", u"2024:07:01 11:00:00"_s, s_left);
    fs::last_write_time(Pictures("11-00-00.jpg"), changed); // as some tools leave it
    write("11-00-05.jpg", u"2024:07:01 11:00:05"_s, s_middle);
    write("11-00-05 copy.jpg", u"2024:07:01 11:00:05"_s, s_middle);
    Scan();
    EXPECT_THAT(FindPaths({.ratings = {1}}), ElementsAre("11-00-00.jpg"));
    const auto taken = [&](const char* name) { return Milliseconds(Entry(name)->GetExifDate(LoadMode::CatalogAgain)); };
    EXPECT_EQ(taken("11-00-00.jpg") + 5000, taken("11-00-05.jpg")) << "the date is still the old one";
    EXPECT_THAT(FindPaths({.ratings = {2}}), ElementsAre("2.jpg (gone)"));
    EXPECT_THAT(FindPaths({.ratings = {3}}), ElementsAre("3.jpg (gone)"));

    fs::create_directory(Pictures("alps"));
    write("alps/11-00-00.jpg", u"2024:07:01 12:00:00"_s, s_left);
    fs::rename(Pictures("11-00-00.jpg"), Pictures("below/11-00-00.jpg"));
    Scan("below");
    fs::remove_all(Pictures("below"));
    Scan("alps");
    EXPECT_THAT(FindPaths({.ratings = {1}}), ElementsAre("alps/11-00-00.jpg"));

    fs::rename(Pictures("alps/11-00-00.jpg"), Pictures("alps/1.jpg"));
    write("alps/2.jpg", u"2024:07:01 13:00:00"_s, s_middle);
    Scan("alps");
    ASSERT_TRUE(Entry("alps/2.jpg")->SetRating(5));
    fs::remove(Pictures("alps/1.jpg"));
    fs::remove(Pictures("alps/2.jpg"));
    write("alps/1.jpg", u"2024:07:01 11:00:00"_s, s_middle); // numbered by the corrected dates
    write("alps/2.jpg", u"2024:07:01 12:00:01"_s, s_left);
    Scan("alps");
    EXPECT_THAT(FindPaths({.ratings = {1}}), ElementsAre("alps/2.jpg"));
    EXPECT_THAT(FindPaths({.ratings = {5}}), ElementsAre("alps/1.jpg"));

    fs::create_directory(Pictures("lake"));
    fs::rename(Pictures("alps/1.jpg"), Pictures("lake/1.jpg"));
    Scan();
    fs::remove_all(Pictures("alps"));
    fs::remove_all(Pictures("lake"));
    fs::create_directory(Pictures("2024 alps"));
    fs::create_directory(Pictures("2024 lake"));
    write("2024 alps/2.jpg", u"2024:07:01 14:00:00"_s, s_left);
    write("2024 lake/1.jpg", u"2024:07:01 14:00:01"_s, s_middle);
    Scan("2024 alps");
    Scan("2024 lake");
    EXPECT_THAT(FindPaths({.ratings = {1}}), ElementsAre("2024 alps/2.jpg"));
    EXPECT_THAT(FindPaths({.ratings = {5}}), ElementsAre("2024 lake/1.jpg"));
}

TEST_F(MovedFilesTest, APictureThatOthersRewriteIsKnownAlsoWhileTheCatalogIsBusy)
{
    TakePicture("1.jpg", u"2024:07:01 10:00:00"_s);
    TakePicture("below/new.jpg", u"2024:07:01 11:00:00"_s);
    Scan();
    ASSERT_TRUE(Entry("1.jpg")->SetRating(1));
    fs::remove(Pictures("1.jpg"));
    const CDirRefTable lost({Entry("1.jpg")}), come({Entry("below/new.jpg")}); // no other scan looks for it again
    AskWhileBusy(*data->GetDatabase(), [&] { EXPECT_EQ(FollowRewritten(lost, come, {}).GetCount(), 1); });
    EXPECT_THAT(FindPaths({.ratings = {1}}), ElementsAre("below/new.jpg"));
}

TEST_F(MovedFilesTest, APictureThatOthersEditBeforeItOrItsFolderGetsAnotherNameKeepsWhatWasSaid)
{
    constexpr QRect edited{0, 0, 40, 40};
    TakePicture("below/1.jpg", u"2024:07:01 10:00:00"_s);
    TakePicture("2.jpg", u"2024:07:01 11:00:00"_s);
    TakePicture("below/3.jpg", u"2000:01:01 00:00:00"_s);
    Scan();
    for (const auto& [name, rating] : {std::pair("below/1.jpg", 1), {"2.jpg", 2}, {"below/3.jpg", 3}})
        ASSERT_TRUE(Entry(name)->SetRating(rating));
    fs::rename(Pictures("below"), Pictures("../away"));
    fs::create_directory(Pictures("alps"));
    TakePicture("alps/1.jpg", u"2024:07:01 10:00:00"_s, edited);   // a new file
    TakePicture("alps/3.jpg", u"2000:01:01 00:00:00"_s, s_middle); // of another card, and of a clock that was never set
    TakePicture("new.jpg", u"2024:07:01 11:00:00"_s, edited);
    fs::copy_file(Pictures("new.jpg"), Pictures("2.jpg"), fs::copy_options::overwrite_existing); // in the old one
    fs::remove(Pictures("new.jpg"));
    fs::rename(Pictures("2.jpg"), Pictures("lake.jpg"));
    Scan();
    EXPECT_THAT(FindPaths({.ratings = {1}}), UnorderedElementsAre("alps/1.jpg", "below/1.jpg (gone)"));
    if (Entry("lake.jpg")->GetCreatedTime(LoadMode::File) != orv::FileTime::None)
        EXPECT_THAT(FindPaths({.ratings = {2}}), ElementsAre("lake.jpg"));
    EXPECT_THAT(FindPaths({.ratings = {3}}), ElementsAre("below/3.jpg (gone)"));

    fs::rename(Pictures("../away"), Pictures("archive")); // the edited one was only a version
    Scan();
    EXPECT_THAT(FindPaths({.ratings = {1}}), UnorderedElementsAre("alps/1.jpg", "archive/1.jpg"));
    EXPECT_THAT(FindPaths({.ratings = {3}}), ElementsAre("archive/3.jpg"));
}

TEST_F(MovedFilesTest, AnEditedPictureKeepsWhatWasSaidWhicheverOfItsFoldersIsSeenFirst)
{
    const QString unset = u"2000:01:01 00:00:00"_s; // as in cameras without a clock
    const struct {
        const char *before, *now;
        std::vector<std::string> scanned; // once others were there
    } moves[]{{"old alps", "alps", {"alps"}}, {"old lake", "lake", {""}}, {"below/sea", "2024/sea", {"2024", "below"}},
        {"below/bay", "2024/bay", {"below", "2024"}}};
    for (const auto& [before, now, scanned] : moves) {
        const std::string stem = fs::path(now).filename();
        const std::string edited = "/" + stem + " 1.jpg", other = "/" + stem + " 2.jpg";
        fs::create_directories(Pictures(before));
        TakePicture(before + edited, u"2024:07:01 10:00:00"_s);
        TakePicture(before + other, unset);
        Scan();
        for (const std::string& name : {edited, other})
            ASSERT_TRUE(Entry(before + name)->SetRating(3));
        fs::remove_all(Pictures(before));
        if (scanned.size() == 1)
            Scan();
        fs::create_directories(Pictures(now));
        TakePicture(now + edited, u"2024:07:01 10:00:00"_s, {0, 0, 40, 40});
        TakePicture(now + other, unset, s_middle);
        for (const std::string& folder : scanned)
            Scan(folder);
        EXPECT_EQ(Entry(now + edited)->GetRating(LoadMode::CatalogAgain), 3) << now;
        EXPECT_EQ(Entry(now + other)->GetRating(LoadMode::CatalogAgain), 0) << now;
    }
}

TEST_F(MovedFilesTest, APictureThatOthersEditAndMoveAgainAndAgainKeepsWhatWasSaidLast)
{
    TakePicture("below/1.jpg", u"2024:07:01 10:00:00"_s);
    Scan();
    ASSERT_TRUE(Entry("below/1.jpg")->SetRating(1));
    for (const int n : {2, 3, 4}) {
        const std::string folder = std::to_string(n), name = folder + "/1.jpg";
        fs::remove_all(Pictures(n == 2 ? "below" : std::to_string(n - 1)));
        fs::create_directory(Pictures(folder));
        TakePicture(name, u"2024:07:01 10:00:00"_s, {0, 0, 45 - n, 40});
        Scan();
        EXPECT_EQ(Entry(name)->GetRating(LoadMode::CatalogAgain), n - 1);
        ASSERT_TRUE(Entry(name)->SetRating(n));
    }
}

TEST_F(MovedFilesTest, PicturesOfABurstThatOthersWriteAnewUnderOtherNamesKeepWhatWasSaidOfEach)
{
    const QString date = u"2024:07:01 10:00:00"_s;
    const struct {
        const char *before, *now;
        QString partsOfSecond;
        int x;
    } pictures[]{{"1.jpg", "below/2.jpg", u"11"_s, 30}, {"2.jpg", "below/lake.jpg", u"52"_s, 32}};
    for (const auto& picture : pictures)
        TakePicture(picture.before, date, {picture.x, 0, 30, 40}, picture.partsOfSecond);
    Scan();
    for (const auto& picture : pictures)
        ASSERT_TRUE(Entry(picture.before)->SetRating(1 + picture.x % 5));
    for (const auto& picture : pictures) {
        fs::remove(Pictures(picture.before));
        TakePicture(picture.now, date, {picture.x, 0, 25, 40}, picture.partsOfSecond);
    }
    Scan("below");
    for (const auto& picture : pictures)
        EXPECT_EQ(Entry(picture.now)->GetRating(LoadMode::CatalogAgain), 1 + picture.x % 5) << picture.now;
}

TEST_F(MovedFilesTest, APictureThatOthersWriteAnewUnderAnotherNameKeepsWhatWasSaidAlsoWhenWeAreFasterThanItsScan)
{
    for (const bool keepsFile : {false, true}) {
        const std::string name = keepsFile ? "below/alps.jpg" : "below/lake.jpg";
        RateAndWriteAnew(keepsFile ? "4.jpg" : "1.jpg", name, keepsFile);
        EXPECT_TRUE(Entry(name)->SetCaption(u"Alps"_s));
        Scan();
        EXPECT_EQ(Entry(name)->GetRating(LoadMode::CatalogAgain), 3) << name;
        EXPECT_EQ(Entry(name)->GetCaption(LoadMode::CatalogAgain), u"Alps") << name;
    }

    RateAndWriteAnew("2.jpg", "below/rated.jpg");
    EXPECT_TRUE(Entry("below/rated.jpg")->SetRating(5, StoreMode::FileAndCatalog));
    Scan();
    EXPECT_EQ(Entry("below/rated.jpg")->GetRating(LoadMode::CatalogAgain), 5);

    RateAndWriteAnew("3.jpg", "below/turned.jpg");
    const QString turned = Entry("below/turned.jpg")->GetPath();
    const auto metadata = ReadFileMetadata(turned, 1U << orv::kExif);
    ASSERT_TRUE(metadata && QImage(turned).transformed(QTransform().rotate(90)).save(turned));
    const ExifMetadata exif = (*metadata)->GetExif();
    ASSERT_TRUE(WriteFileMetadata(turned, {.exif = &exif}));
    Scan();
    EXPECT_EQ(Entry("below/turned.jpg")->GetRating(LoadMode::CatalogAgain), 3);
}

// The scan and the labels meet in every order.
TEST_F(MovedFilesTest, WhatIsSaidAmidTheScanOfAPictureThatOthersWriteAnewStaysBesideItsStars)
{
    const int wanted = qEnvironmentVariableIntValue("ROUNDS");
    for (int round = 0; round < std::max(wanted, 10); ++round) {
        const std::string name = "below/" + std::to_string(round) + "-new.jpg";
        RateAndWriteAnew(std::to_string(round) + ".jpg", name, true);
        std::atomic<bool> isScanned = false;
        std::jthread labels([&, picture = Entry(name)] {
            while (!isScanned)
                EXPECT_TRUE(picture->SetLabel(u"Green"_s));
            EXPECT_TRUE(picture->SetLabel(u"Red"_s));
        });
        Scan();
        isScanned = true;
        labels.join();
        EXPECT_EQ(Entry(name)->GetRating(LoadMode::CatalogAgain), 3) << round;
        EXPECT_EQ(Entry(name)->GetLabel(LoadMode::CatalogAgain), u"Red") << round;
        fs::remove(Pictures(name)); // else the folder would grow
    }
}

// Some cameras number each card anew.
TEST_F(MovedFilesTest, APictureThatOthersMoveAndEditKeepsWhatWasSaidWhenTheNextCardHasTakenItsPlace)
{
    if (Entry("a.jpg")->GetCreatedTime(LoadMode::File) == orv::FileTime::None)
        GTEST_SKIP() << "nothing tells the file here";
    TakePicture("a.jpg", u"2024:07:01 10:00:00"_s);
    Scan();
    fs::rename(Pictures("a.jpg"), Pictures("below/a.jpg"));
    TakePicture("new.jpg", u"2024:07:01 10:00:00"_s, {0, 0, 40, 40});
    fs::copy_file(Pictures("new.jpg"), Pictures("below/a.jpg"), fs::copy_options::overwrite_existing);
    fs::remove(Pictures("new.jpg"));
    TakePicture("a.jpg", u"2024:08:01 10:00:00"_s, s_middle);
    Scan("below");
    Scan();
    EXPECT_THAT(FindOurs(), ElementsAre("below/a.jpg"));

    // Nor does it lose them to its old version, which one editor has written and the next one put aside.
    TakePicture("new.jpg", u"2024:07:01 10:00:00"_s, s_right);
    fs::copy_file(Pictures("new.jpg"), Pictures("below/a.jpg"), fs::copy_options::overwrite_existing);
    fs::rename(Pictures("below/a.jpg"), Pictures("below/a_original.jpg"));
    fs::rename(Pictures("new.jpg"), Pictures("below/a.jpg"));
    Scan();
    EXPECT_EQ(Entry("below/a.jpg")->GetRating(LoadMode::CatalogAgain), 4);
}

TEST_F(MovedFilesTest, FacesThatPeopleDrewStayInAPictureThatOthersRewriteUnderANewName)
{
    TakePicture("10-00-00.jpg", u"2024:07:01 10:00:00"_s);
    Scan();
    const int64_t record = Entry("10-00-00.jpg")->GetAssetID(LoadMode::Catalog);
    ASSERT_TRUE(data->GetDatabase()->SetFaceEntriesChanged({record})); // they belong to it
    fs::remove(Pictures("10-00-00.jpg"));
    TakePicture("11-00-00.jpg", u"2024:07:01 11:00:00"_s);
    Scan();
    EXPECT_EQ(Entry("11-00-00.jpg")->GetAssetID(LoadMode::CatalogAgain), record);
}

TEST_F(MovedFilesTest, ALostPictureIsNotSoughtInASmallerVersionNorAmongAFullCard)
{
    const auto paint = [&](const char* name, int width, int white) {
        QImage picture(width, width * 2 / 3, QImage::Format_RGB32);
        picture.fill(Qt::black);
        QPainter(&picture).fillRect(0, 0, width * white / 4, width, Qt::white);
        ASSERT_TRUE(picture.save(Entry(name)->GetPath()));
    };
    const auto lose = [&](const char* name) {
        ASSERT_TRUE(Entry(name)->SetRating(1));
        fs::remove(Pictures(name));
    };
    paint("alps.png", 960, 1);
    paint("lake.png", 960, 2);
    Scan();
    lose("alps.png");
    paint("for the web.png", 480, 1);
    Scan();
    lose("lake.png");
    paint("below/0.png", 960, 2);
    for (int n = 1; n < 30; ++n)
        Copy("other.jpg", "below/" + std::to_string(n) + ".jpg");
    Scan();
    EXPECT_THAT(FindPaths({.ratings = {1}}), UnorderedElementsAre("alps.png (gone)", "lake.png (gone)"));
}

TEST_F(MovedFilesTest, WhoSpeaksOfAPictureBeforeItsScanDoesntMeanTheOneThatHadItsName)
{
    if (Entry("a.jpg")->GetCreatedTime(LoadMode::File) == orv::FileTime::None)
        GTEST_SKIP() << "nothing tells a new file here";
    const int64_t other = ObtainKeyword(*data, u"harbour"_s);
    fs::create_directory(Pictures("../away"));
    const struct {
        std::string name, newPlace;
        QRect white;
    } pictures[]{{"1.jpg", "../away/1.jpg", s_middle}, {"2.jpg", "bay.jpg", s_left}}; // the second two look alike
    for (const auto& picture : pictures) {
        TakePicture(picture.name, u"2024:07:01 10:00:00"_s);
        ASSERT_TRUE(Entry(picture.name)->SetRating(3));
    }
    Scan();
    for (const auto& picture : pictures) {
        fs::rename(Pictures(picture.name), Pictures(picture.newPlace));
        TakePicture(picture.name, u"2024:08:01 10:00:00"_s, picture.white);
        ASSERT_TRUE(Entry(picture.name)->Exists(true)); // as a viewer does that shows it
    }
    ASSERT_TRUE(Entry("1.jpg")->SetRating(5));
    {
        const CScanPause copying({Entry("below")->GetPath()}); // holds up the scans, and takes long
        ASSERT_TRUE(data->GetKeywordHelper()->AssignKeywords({other}, CDirRefTable({Entry("2.jpg")})));
    }
    fs::rename(Pictures("../away"), Pictures("july"));
    Scan();
    EXPECT_THAT(FindPaths({.ratings = {3}}), UnorderedElementsAre("july/1.jpg", "bay.jpg"));
    EXPECT_THAT(FindPaths({.ratings = {5}}), ElementsAre("1.jpg"));
    EXPECT_THAT(FindPaths({.keywords = {other}}), ElementsAre("2.jpg"));
}

TEST_F(MovedFilesTest, WhatWasWrittenIntoAPictureIsNotLostWithItWhenAnotherOneReplacesIt)
{
    TakePicture("a.jpg", u"2024:07:01 10:00:00"_s);
    Scan();
    std::thread([&] { EXPECT_TRUE(EmbedCatalogData(Entry("a.jpg"))); }).join(); // the window's isn't told keywords
    Scan();
    TakePicture("new.jpg", u"2024:08:01 10:00:00"_s, s_middle);
    fs::rename(Pictures("new.jpg"), Pictures("a.jpg"));
    Scan();
    EXPECT_EQ(Entry("a.jpg")->GetRating(LoadMode::CatalogAgain), 0);
    EXPECT_THAT(FindOurs(), ElementsAre(testing::MatchesRegex("a~[0-9]+\\.jpg \\(gone\\)")));
}

// Whoever exchanges the names of pictures may do so with their sidecars later: those stay where they are.
TEST_F(MovedFilesTest, WhatASidecarSaysOfAnotherPictureIsNotTakenOver)
{
    std::map<std::string, int> pictures{{"1.bmp", 1}, {"2.bmp", 2}};
    for (const auto& [name, n] : pictures) {
        ASSERT_TRUE(QImage(8 * n, 8, QImage::Format_RGB32).save(Entry(name)->GetPath()));
        ASSERT_TRUE(Entry(name)->SetRating(n));
    }
    Scan();
    for (const bool withSidecars : {false, true}) {
        for (const auto& [name, n] : pictures)
            ASSERT_TRUE(EmbedCatalogData(Entry(name)));
        for (const std::string extension : {".bmp", ".bmp.xmp"})
            if (withSidecars || extension == ".bmp")
                ASSERT_EQ(renameat2(AT_FDCWD, Pictures("1" + extension).c_str(), AT_FDCWD,
                              Pictures("2" + extension).c_str(), RENAME_EXCHANGE),
                    0);
        std::swap(pictures["1.bmp"], pictures["2.bmp"]);
        Scan();
        for (const auto& [name, n] : pictures) {
            EXPECT_THAT(Find({.ratings = {n}}), ElementsAre(name));
            EXPECT_EQ(Entry(name)->IsMetadataPending(LoadMode::CatalogAgain), !withSidecars);
            const auto ofFile = ReadPictureSummary(Entry(name)->GetPath());
            EXPECT_EQ(ofFile ? ofFile->rating : 0, withSidecars ? n : 3 - n);
        }
    }
}

TEST_F(MovedFilesTest, APictureOfWhichNobodySaidAnythingGetsNothingFromTheSidecarAtItsNewName)
{
    const auto time = fs::last_write_time(Pictures("a.jpg"));
    for (const int rated : {1, 2, 3}) { // whichever is listed first
        const auto nameOf = [=](int n) { return std::to_string(10 * rated + n) + ".bmp"; };
        for (int n = 1; n <= 3; ++n) {
            QImage picture(8, 8, QImage::Format_RGB32);
            picture.fill(80 * n); // alike, and born in one moment, nobody could tell them apart
            ASSERT_TRUE(picture.save(Entry(nameOf(n))->GetPath()));
            fs::last_write_time(Pictures(nameOf(n)), time - std::chrono::hours(n));
        }
        ASSERT_TRUE(Entry(nameOf(rated))->SetRating(rated));
        ASSERT_TRUE(EmbedCatalogData(Entry(nameOf(rated))));
        Scan();
        fs::rename(Pictures(nameOf(3)), Pictures("away"));
        fs::rename(Pictures(nameOf(2)), Pictures(nameOf(3)));
        fs::rename(Pictures(nameOf(1)), Pictures(nameOf(2)));
        fs::rename(Pictures("away"), Pictures(nameOf(1)));
        Scan();
        EXPECT_THAT(FindPaths({.ratings = {rated}}), ElementsAre(nameOf(rated % 3 + 1)));
    }
    EXPECT_THAT(FindPaths({.text = u"bmp"_s}), testing::Each(testing::Not(testing::HasSubstr("(gone)"))));
}

// A camera that keeps its last three pictures
TEST_F(MovedFilesTest, ARowThatLosesItsLastPictureAgainAndAgainLeavesNothingBehind)
{
    const auto nameOf = [&](int n) { return Pictures("row " + std::to_string(n) + ".jpg"); };
    for (int round = 0; round < 4; ++round) {
        fs::remove(nameOf(3));
        for (const int n : {2, 1})
            if (fs::exists(nameOf(n)))
                fs::rename(nameOf(n), nameOf(n + 1));
        WritePicture("row 1.jpg", 50 + 10 * round);
        Scan();
    }
    EXPECT_THAT(FindPaths({.text = u"row"_s}), UnorderedElementsAre("row 1.jpg", "row 2.jpg", "row 3.jpg"));
}

TEST_F(MovedFilesTest, APictureThatIsScannedBeforeItsCopyHasItsDateIsThereOnce)
{
    const auto time = fs::last_write_time(Pictures("a.jpg")) - std::chrono::hours(1);
    fs::last_write_time(Pictures("a.jpg"), time);
    Scan();
    fs::copy_file(Pictures("a.jpg"), Pictures("below/a.jpg"));
    Scan();
    fs::last_write_time(Pictures("below/a.jpg"), time);
    fs::remove(Pictures("a.jpg"));
    Scan();
    EXPECT_THAT(FindOurs(), ElementsAre("below/a.jpg"));
    EXPECT_THAT(FindPaths({.text = u"jpg"_s}), UnorderedElementsAre("below/a.jpg", "other.jpg"));
}

TEST_F(MovedFilesTest, ARowOfNewNamesLeavesTheSidecarsBehind)
{
    for (int n = 1; n <= 2; ++n) {
        const auto picture = Entry(std::to_string(n) + ".bmp");
        ASSERT_TRUE(QImage(8 * n, 8, QImage::Format_RGB32).save(picture->GetPath()));
        ASSERT_TRUE(picture->SetRating(n));
        ASSERT_TRUE(EmbedCatalogData(picture));
    }
    Scan();
    for (int n = 2; n >= 1; --n)
        fs::rename(Pictures(std::to_string(n) + ".bmp"), Pictures(std::to_string(n + 1) + ".bmp"));
    Scan();
    for (int n = 1; n <= 2; ++n) {
        const std::string name = std::to_string(n + 1) + ".bmp";
        EXPECT_THAT(Find({.ratings = {n}}), ElementsAre(name));
        EXPECT_TRUE(Entry(name)->IsMetadataPending(LoadMode::CatalogAgain)) << name;
    }
}

TEST_F(MovedFilesTest, AFileIsReadAgainWhenOnlyItsSizeOrItsSidecarTells)
{
    ASSERT_TRUE(QImage(8, 8, QImage::Format_RGB32).save(Entry("b.bmp")->GetPath()));
    Scan();
    const auto time = fs::last_write_time(Pictures("a.jpg"));
    WritePicture("a.jpg", 300);
    fs::last_write_time(Pictures("a.jpg"), time);
    IptcMetadata iptc;
    iptc.Add({120 * 65536 + 2, {u"stormy\nharbour,gulls;boats"_s}});
    ASSERT_TRUE(WriteSidecar(Entry("b.bmp")->GetPath(), {.iptc = &iptc}));
    Scan();
    EXPECT_EQ(Entry("a.jpg")->GetWidth(LoadMode::CatalogAgain), 300);
    for (const QString& word : {u"stormy"_s, u"harbour"_s, u"gulls,boats"_s})
        EXPECT_THAT(Find({.text = word}), ElementsAre("b.bmp")) << word.toStdString();
    EXPECT_THAT(Find({.text = u"below"_s}), ElementsAre()) << "a folder is no picture";
    EXPECT_THAT(Find({.special = SpecialImageWell}), UnorderedElementsAre("a.jpg", "b.bmp", "other.jpg"));

    fs::last_write_time(Pictures("b.bmp"), time - std::chrono::hours(1)); // its sidecar stays the newer one
    Scan();
    EXPECT_TRUE(IsAsCataloged(*Entry("b.bmp"))) << "else nothing would ever be written into it again";
}

// Somebody rates it where it was, and another program has just brought its record to the new place.
TEST_F(MovedFilesTest, TwoRecordsOfOnePictureBecomeOne)
{
    using Request = CDatabaseRequestManager;
    const DirEntryRefCountPtr picture = Entry("a.jpg");
    CDBAssetRec rated;
    rated.NAME = "before.jpg";
    rated.FOLDER_ID = picture->GetFolderID(true);
    rated.FILE_TP_ID = picture->GetFileTypeID();
    rated.RATING = 2;
    rated.ORVDBUPOFF = TriState::Yes;
    ASSERT_TRUE(data->GetDatabase()->Do(Request::AddAsset, rated));
    ASSERT_TRUE(MoveRecord(rated.ASSET_ID, *picture));
    EXPECT_THAT(FindPaths({.keywords = {keyword}, .ratings = {2}}), ElementsAre("a.jpg"));
}

TEST_F(MovedFilesTest, ACopyTakesNothingFromAPictureThatWeAreMoving)
{
    const DirEntryRefCountPtr moved = Entry("a.jpg");
    Copy("a.jpg", "below/a.jpg");
    {
        const CScanPause pause({moved->GetPath()});
        fs::rename(Pictures("a.jpg"), Pictures("moved.jpg")); // its record hasn't followed yet
        EXPECT_TRUE(Entry("below/a.jpg")->SetRating(2));
        EXPECT_TRUE(data->GetKeywordHelper()->AssignKeywords({keyword}, CDirRefTable({Entry("below/a.jpg")})));
        data->EntryRenamed(moved, orv::FromFileBytes(Pictures("moved.jpg")));
    }
    EXPECT_THAT(FindOurs(), ElementsAre("moved.jpg"));
    EXPECT_THAT(FindPaths({.keywords = {keyword}, .ratings = {2}}), ElementsAre("below/a.jpg"));
}

// Unpacked or copied together, they have one size and are born in one moment. We write into a new file, and the scan
// sees this before the record knows it; or it has read the old one, and stores that later.
TEST_F(MovedFilesTest, APictureIntoWhichWeWriteKeepsItsStarsBesideANewOneThatIsLikeItWas)
{
    const std::string one = Pictures("1.jpg"), other = Pictures("2.jpg"),
                      next = home.path().toStdString() + "/next.jpg";
    const auto getBirth = [](const std::string& path) {
        return Milliseconds(orv::GetFileInfo(orv::FromFileBytes(path)).value_or(orv::FileInfo()).created);
    };
    const auto areTwins = [&] { return getBirth(one) == getBirth(other) && getBirth(one) == getBirth(next); };
    for (int attempt = 0; attempt < 100 && (attempt == 0 || !areTwins()); ++attempt) {
        for (const std::string& path : {one, other, next})
            fs::remove(path);
        for (const std::string& path : {one, other, next})
            std::ofstream{path};
    }
    if (!areTwins() || getBirth(next) == 0)
        GTEST_SKIP() << "no two files are born in one moment here";
    for (const std::string& path : {one, other, next}) {
        fs::copy_file(Pictures("a.jpg"), path, fs::copy_options::overwrite_existing);
        fs::last_write_time(path, fs::last_write_time(Pictures("a.jpg")));
    }
    const DirEntryRefCountPtr picture = Entry("1.jpg");
    ASSERT_TRUE(picture->SetRating(5));
    CDBAssetRec old;
    PutFileFacts(*picture, old);

    std::promise<void> isWritten, isScanned;
    std::thread writer([&] {
        const CPictureTurn turn(picture);
        OrvMetadata stars;
        stars.Set(OwnKey::Rating, 5);
        EXPECT_TRUE(WriteFileMetadata(picture->GetPath(), {.own = &stars}));
        isWritten.set_value();
        isScanned.get_future().wait();
        EXPECT_TRUE(picture->WriteMetadataFields({}));
    });
    isWritten.get_future().wait();
    Scan();
    isScanned.set_value();
    writer.join();
    EXPECT_THAT(FindPaths({.ratings = {5}}), ElementsAre("1.jpg"));

    old.ASSET_ID = picture->GetAssetID(LoadMode::Catalog);
    int32_t missing = 0;
    std::vector<CDBAssetRec> late{old};
    ASSERT_TRUE(data->GetDatabase()->Do(CDatabaseRequestManager::UpdateAssets, late, false, false, missing));
    fs::rename(next, Pictures("3.jpg"));
    Scan();
    EXPECT_THAT(FindPaths({.ratings = {5}}), ElementsAre("1.jpg"));
}

TEST_F(MovedFilesTest, APictureThatOthersMoveWhileWeWorkOnItKeepsItsStars)
{
    std::promise<void> isBegun, hasMoved;
    std::thread work([&] {
        const CPictureTurn turn(Entry("a.jpg"));
        isBegun.set_value();
        hasMoved.get_future().wait();
    });
    isBegun.get_future().wait();
    fs::rename(Pictures("a.jpg"), Pictures("below/a.jpg"));
    Scan();
    hasMoved.set_value();
    work.join();
    EXPECT_THAT(FindOurs(), ElementsAre("below/a.jpg"));
}

TEST_F(MovedFilesTest, APictureThatOthersMoveWhileWeWorkOnItKeepsItsStarsAlsoWhenTheNextOneHasItsPlace)
{
    TakePicture("a.jpg", u"2024:07:01 10:00:00"_s, s_left, u"11"_s);
    TakePicture("../next.jpg", u"2024:08:01 10:00:00"_s, s_middle, u"52"_s);
    Scan();
    std::promise<void> isBegun, isScanned;
    std::thread work([&] {
        const CPictureTurn turn(Entry("a.jpg"));
        isBegun.set_value();
        isScanned.get_future().wait();
    });
    isBegun.get_future().wait();
    fs::rename(Pictures("a.jpg"), Pictures("below/b.jpg"));
    fs::rename(Pictures("../next.jpg"), Pictures("a.jpg"));
    Scan("below");
    isScanned.set_value();
    work.join();
    Scan();
    EXPECT_THAT(FindOurs(), ElementsAre("below/b.jpg"));
}

TEST_F(MovedFilesTest, WhatOthersPutInThePlaceOfAPictureThatWeHaveWrittenIsAnotherOneAlsoBeforeAScan)
{
    TakePicture("a.jpg", u"2024:07:01 10:00:00"_s, s_left, u"11"_s);
    TakePicture("../next.jpg", u"2024:08:01 10:00:00"_s, s_middle, u"52"_s);
    Scan();
    const DirEntryRefCountPtr picture = Entry("a.jpg");
    ASSERT_TRUE(picture->SetRating(5, StoreMode::FileAndCatalog));
    fs::rename(Pictures("../next.jpg"), Pictures("a.jpg"));
    ASSERT_TRUE(picture->SetLabel(u"Red"_s));
    EXPECT_EQ(picture->GetRating(LoadMode::CatalogAgain), 0);
}

TEST_F(MovedFilesTest, WhatIsSaidAboutAPictureThatOthersTakeOutOfAFolderInWhichWeWorkIsAddedToTheRest)
{
    {
        const CScanPause copying({Entry("")->GetPath() + u'/'});
        fs::rename(Pictures("a.jpg"), Pictures("below/a.jpg"));
        EXPECT_TRUE(Entry("below/a.jpg")->SetRating(5));
    }
    Scan();
    EXPECT_THAT(FindPaths({.keywords = {keyword}, .ratings = {5}}), ElementsAre("below/a.jpg"));
}

TEST_F(MovedFilesTest, AKeywordThatIsGivenWhileWeMoveANewPictureStays)
{
    const DirEntryRefCountPtr moved = Entry("other.jpg");
    const CScanPause pause({moved->GetPath()});
    fs::rename(Pictures("other.jpg"), Pictures("below/other.jpg"));
    EXPECT_TRUE(data->GetKeywordHelper()->AssignKeywords({keyword}, CDirRefTable({moved})));
    data->EntryRenamed(moved, orv::FromFileBytes(Pictures("below/other.jpg")));
    EXPECT_THAT(FindPaths({.keywords = {keyword}}), UnorderedElementsAre("a.jpg", "below/other.jpg"));
}

TEST_F(MovedFilesTest, WhatIsSaidAboutANewPictureThatOthersHaveJustMovedGoesAlong)
{
    const DirEntryRefCountPtr rated = Entry("other.jpg"), named = Entry("new.jpg");
    WritePicture("new.jpg", 80);
    for (const DirEntryRefCountPtr& picture : {rated, named}) {
        ASSERT_TRUE(picture->Exists(true));
        fs::rename(orv::ToFileBytes(picture->GetPath()), Pictures("below/" + orv::ToFileBytes(picture->GetName())));
    }
    EXPECT_TRUE(rated->SetRating(3));
    EXPECT_TRUE(data->GetKeywordHelper()->AssignKeywords({keyword}, CDirRefTable({named})));
    Scan();
    EXPECT_THAT(FindPaths({.ratings = {3}}), ElementsAre("below/other.jpg"));
    EXPECT_THAT(FindPaths({.keywords = {keyword}}), UnorderedElementsAre("a.jpg", "below/new.jpg"));
}

TEST_F(MovedFilesTest, AKeywordFindsThePictureThatGetsAnotherRecordJustThen)
{
    using Request = CDatabaseRequestManager;
    bool isFirst = true;
    EXPECT_TRUE(AddAssignments(*data, CDirRefTable({Entry("other.jpg")}), {}, [&](const CDBIDVector& ids) {
        if (std::exchange(isFirst, false)) // as when its folder moves
            EXPECT_TRUE(data->GetDatabase()->Do(Request::DeleteAsset, ids.GetAt(0)));
        return data->GetDatabase()->Do(Request::AddAssetsToKeywords, CDBIDVector{keyword}, ids);
    }));
    EXPECT_THAT(FindPaths({.keywords = {keyword}}), UnorderedElementsAre("a.jpg", "other.jpg"));
}

// The scan, the stars and the folder's move meet in every order.
TEST_F(MovedFilesTest, StarsThatAreGivenWhileTheirFolderMovesStay)
{
    fs::create_directory(Pictures("alps"));
    for (const char* name : {"alps/1.jpg", "alps/2.jpg"})
        WritePicture(name, 80);
    const int wanted = qEnvironmentVariableIntValue("ROUNDS"); // a lost one is rare: one in thousands
    for (int round = 0; round < std::max(wanted, 20); ++round) {
        const std::string from = round % 2 ? "below/alps" : "alps", to = round % 2 ? "alps" : "below/alps";
        const int rating = 1 + round % 3;
        CBrowseParam param;
        param.entries.Add(Entry(""));
        param.withSubfolders = true;
        manager->BrowseAndScan({param}, {}, {});
        QTest::qWait(round * 7 % 40);
        const CDirRefTable pictures({Entry(from + "/1.jpg"), Entry(from + "/2.jpg")});
        std::jthread stars([=] {
            for (const DirEntryRefCountPtr& picture : pictures)
                EXPECT_TRUE(picture->SetRating(rating));
        });
        std::this_thread::sleep_for(std::chrono::microseconds(round * 631 % 5000));
        CFileOpRequest move(FileOpKind::Move);
        move.AddEntry(Entry(from));
        move.targetFolder = Entry(round % 2 ? "" : "below");
        ASSERT_EQ(move.Run(), FileOpResult::Done);
        stars.join();
        EXPECT_THAT(FindPaths({.ratings = {rating}}), UnorderedElementsAre(to + "/1.jpg", to + "/2.jpg")) << round;
    }
}

TEST_F(MovedFilesTest, ARenamedPictureKeepsItsStarsWhenItsOriginalIsRestoredBeforeAnyScan)
{
    COriginalsController& originals = data->GetOriginalsController();
    ASSERT_TRUE(originals.KeepOriginal(Entry("a.jpg")->GetPath()));
    WritePicture("a.jpg", 80);
    Scan();
    fs::rename(Pictures("a.jpg"), Pictures("b.jpg"));
    ASSERT_TRUE(originals.RestoreOriginal(Entry("b.jpg")));
    EXPECT_EQ(QImage(Entry("b.jpg")->GetPath()).width(), 60);
    EXPECT_EQ(Entry("b.jpg")->GetRating(LoadMode::CatalogAgain), 4);
}

TEST_F(MovedFilesTest, ACopyOnAShareWhoseServerIsGoneHoldsNobody)
{
    SilentDisk share;
    if (!share.IsMounted())
        GTEST_SKIP() << "this user may not mount";
    ASSERT_TRUE(orv::CopyFile(Entry("a.jpg")->GetPath(), Entry("below/a.jpg")->GetPath()));
    Scan();
    fs::create_directory(Pictures("new"));
    ASSERT_TRUE(orv::CopyFile(Entry("a.jpg")->GetPath(), Entry("new/a.jpg")->GetPath()));
    const std::string place = Pictures("below");
    ASSERT_EQ(mount(share.Bytes().constData(), place.c_str(), nullptr, MS_BIND, nullptr), 0);
    auto rated = std::async(std::launch::async, [picture = Entry("new/a.jpg")] { return picture->SetRating(3); });
    EXPECT_EQ(rated.wait_for(std::chrono::seconds(30)), std::future_status::ready);
    share.Release();
    umount2(place.c_str(), MNT_DETACH);
    EXPECT_TRUE(rated.get());
}

} // namespace
