// The disk that holds the catalog has no room for what was said about a picture that comes back, or for that of a copy.
#include "Common/ArchiveFiles/CArchives.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Catalog/Model/CatalogPaths.h"
#include "Common/Catalog/Model/CFileOpRequest.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/Catalog/Model/EmbedCatalogData.h"
#include "Common/Catalog/Model/MissingFiles.h"
#include "Common/Catalog/Model/RecordMoves.h"
#include "Common/Catalog/Tests/CatalogFixture.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/SpecialFolders.h"

#include <fstream>
#include <future>

namespace fs = std::filesystem;

namespace {

class FullDiskTest : public CatalogTest {
protected:
    void SetUp() override
    {
        fs::create_directory(disk);
        if (std::system(("mount -t tmpfs -o size=16m none '" + disk.string() + "' 2>/dev/null").c_str()) != 0)
            GTEST_SKIP() << "this user may not mount";
        WritePicture("a.jpg");
        Open();
        CDBIDVector keywords;
        for (int i = 0; i < keywordCount; ++i)
            keywords.Add(ObtainKeyword(*data, u"keyword %1"_s.arg(i)));
        fs::create_directory(Pictures("trip"));
        ASSERT_TRUE(data->GetKeywordHelper()->AssignKeywords(keywords, CDirRefTable({Entry("a.jpg"), Entry("trip")})));
        ASSERT_TRUE(Entry("a.jpg")->SetRating(4) && Entry("trip")->SetRating(4));
    }
    void TearDown() override
    {
        Close();
        for (const fs::path& one : {disk, secretDisk})
            static_cast<void>(std::system(("umount -l '" + one.string() + "' 2>/dev/null").c_str()));
    }
    void Fill(unsigned freePages) const
    {
        constexpr unsigned pageSize = 4096;
        std::ofstream(filler) << std::string(16 << 20, 'x');
        fs::resize_file(filler, (fs::file_size(filler) / pageSize - freePages) * pageSize);
    }
    // True when the catalog has taken all.
    [[nodiscard]] bool ScanWithLittleRoom(const std::string& folder = "")
    {
        CBrowseParam param;
        param.entries.Add(Entry(folder));
        const auto job = manager->BrowseAndScan({param}, {}, {});
        EXPECT_TRUE(QTest::qWaitFor([&] { return job->GetState() == CFolderEnumJob::State::Finished; }, 20'000));
        return job->GetFault().isEmpty();
    }
    void ExpectAll(int stars = 4, const std::string& name = "a.jpg") const
    {
        EXPECT_EQ(Entry(name)->GetRating(LoadMode::CatalogAgain), stars);
        EXPECT_EQ(data->GetKeywordHelper()->GetEntryKeywords(CDirRefTable({Entry(name)})).size(), keywordCount);
    }

    static constexpr int keywordCount = 300;
    const fs::path disk = home.path().toStdString() + "/catalog", filler = disk / "filler";
    const fs::path secretDisk = orv::ToFileBytes(CPrivateFolderRoot::GetDataFolder());
};

TEST_F(FullDiskTest, TheNextScanBringsWhatWaitsForAPictureFromTheTrash)
{
    const fs::path trash = orv::ToFileBytes(orv::LocalDataPath(u"Trash"_s));
    bool isTaken = false;
    for (unsigned freePages = 0; !isTaken && !HasFailure(); ++freePages) { // each lets the catalog take some more of it
        SCOPED_TRACE(freePages);
        fs::remove_all(trash);
        CFileOpRequest request(FileOpKind::Delete);
        request.AddEntry(Entry("a.jpg"));
        ASSERT_EQ(request.Run(), FileOpResult::Done);
        Fill(freePages);
        fs::rename(trash / "files/a.jpg", Pictures("a.jpg"));
        isTaken = ScanWithLittleRoom();
        EXPECT_FALSE(isTaken && freePages == 0);
        const int stars = Entry("a.jpg")->SetRating(5) ? 5 : 4;
        if (!isTaken)
            WritePicture("a.jpg", 61); // by an editor
        fs::remove(filler);
        Scan();
        ExpectAll(stars);
        ASSERT_TRUE(Entry("a.jpg")->SetRating(4));
    }
}

// Some rename the old file before they write the new one, which may be seen in between.
TEST_F(FullDiskTest, TheOldAndTheNewFileOfAnEditorHaveWhatWasSaid)
{
    const std::string kept = "a_original.jpg";
    int width = 60;
    for (const bool isSeenBetween : {false, true}) {
        bool isTaken = false;
        for (unsigned freePages = 0; !isTaken && !HasFailure(); ++freePages) {
            SCOPED_TRACE(std::to_string(isSeenBetween) + ' ' + std::to_string(freePages));
            Scan();
            fs::rename(Pictures("a.jpg"), Pictures(kept));
            if (isSeenBetween)
                Scan();
            WritePicture("a.jpg", ++width);
            Fill(freePages);
            isTaken = ScanWithLittleRoom();
            fs::remove(filler);
            Scan();
            ExpectAll(4, "a.jpg");
            ExpectAll(4, kept);
            fs::remove(Pictures(kept));
            data->RemoveEntry(Entry(kept), true);
        }
    }
}

TEST_F(FullDiskTest, APictureThatOthersMovedAndEditedGetsWhatWasSaidOnceThereIsRoom)
{
    const auto take = [&](const std::string& name, const QString& title) {
        WritePicture(name);
        ExifMetadata exif;
        exif.Add(ExifMetadataItem::Text(36867, u"2024:07:01 10:00:00"_s));
        exif.Add(ExifMetadataItem::Text(270, title));
        ASSERT_TRUE(WriteFileMetadata(Entry(name)->GetPath(), {.exif = &exif}));
    };
    std::string name = "a.jpg";
    take(name, u"old"_s);
    Scan();
    bool isTaken = false;
    for (unsigned freePages = 0; !isTaken && !HasFailure(); ++freePages) {
        SCOPED_TRACE(freePages);
        const DirEntryRefCountPtr old = Entry(name);
        fs::remove(Pictures(name));
        const std::string folder = "trip " + std::to_string(freePages);
        fs::create_directory(Pictures(folder));
        name = folder + "/a.jpg";
        take(name, QString::fromStdString(folder));
        Fill(freePages);
        isTaken = ScanWithLittleRoom(folder);
        fs::remove(filler);
        Scan();
        ExpectAll(4, name);
        data->RemoveEntry(old, true);
    }
}

TEST_F(FullDiskTest, APictureLeavesThePrivateFolderOnlyWithWhatWasSaid)
{
    orv::CArchives::Start();
    orv::CArchives::Get().SetSecretFolder(CPrivateFolderRoot::GetDataFolder());
    const auto root = CPrivateFolderRoot::Get(*data);
    ASSERT_TRUE(root->CreateStorageFolder(u"sesame"_s));
    const DirEntryRefCountPtr secrets = data->GetSpecialEntry(EntryKind::PrivateFolderRoot);
    int asked = 0;
    const auto move = [&](const DirEntryRefCountPtr& entry, const DirEntryRefCountPtr& folder, FileOpAnswer answer) {
        CFileOpRequest request(FileOpKind::Move);
        request.AddEntry(entry);
        request.targetFolder = folder;
        request.decide = [&](const FileOpContext& context) {
            if (context.state != FileOpContext::State::Failed)
                return context.state == FileOpContext::State::Exists ? FileOpAnswer::Replace : FileOpAnswer::Continue;
            ++asked;
            if (answer == FileOpAnswer::Retry)
                fs::remove(filler);
            return answer;
        };
        EXPECT_EQ(request.Run(), answer == FileOpAnswer::Cancel ? FileOpResult::Cancelled : FileOpResult::Done);
    };
    move(Entry("a.jpg"), secrets, FileOpAnswer::Continue);
    for (const FileOpAnswer answer : {FileOpAnswer::Skip, FileOpAnswer::Cancel, FileOpAnswer::Retry}) {
        CDirRefTable hidden;
        secrets->EnumerateChildren(hidden);
        ASSERT_EQ(hidden.GetCount(), 1);
        Fill(0);
        move(hidden[0], Entry(""), answer);
        EXPECT_EQ(fs::exists(Pictures("a.jpg")), answer == FileOpAnswer::Retry);
    }
    EXPECT_EQ(asked, 3);
    ExpectAll();
    EXPECT_TRUE(root->DeletePrivateFolders());
}

TEST_F(FullDiskTest, ACopyHasWhatWasSaidOrThePersonHearsOfIt)
{
    ASSERT_TRUE(orv::CopyFile(Entry("a.jpg")->GetPath(), Entry("written.jpg")->GetPath()));
    const DirEntryRefCountPtr written = Entry("written.jpg");
    ASSERT_EQ(CopyRecord(*Entry("a.jpg"), written), RecordCopy::Done);
    ASSERT_TRUE(std::async(std::launch::async, [&] { return EmbedCatalogData(written); }).get());
    const auto copy = [&](const std::string& name, FileOpAnswer answer) {
        CFileOpRequest request(FileOpKind::Copy);
        request.AddEntry(Entry(name));
        request.targetFolder = Entry("below");
        bool isAsked = false;
        request.decide = [&](const FileOpContext& context) {
            if (context.state != FileOpContext::State::LacksWords)
                return FileOpAnswer::Continue;
            isAsked = true;
            if (answer == FileOpAnswer::Retry)
                fs::remove(filler);
            return answer;
        };
        EXPECT_EQ(request.Run(), FileOpResult::Done);
        EXPECT_EQ(fs::exists(Pictures("below/" + name)), !isAsked || answer != FileOpAnswer::Skip);
        return isAsked;
    };
    bool isTaken = false;
    for (unsigned freePages = 0; !isTaken && !HasFailure(); ++freePages) { // each lets the catalog take some more of it
        isTaken = true;
        for (const std::string name : {"written.jpg", "a.jpg", "trip"}) {
            SCOPED_TRACE(name + ' ' + std::to_string(freePages));
            Fill(freePages);
            const bool isRefused = copy(name, FileOpAnswer::Skip);
            if (freePages == 0)
                EXPECT_EQ(isRefused, name != "written.jpg"); // the next scan finds the rest in the file
            if (isRefused)
                copy(name, FileOpAnswer::Retry);
            isTaken = isTaken && !isRefused;
            fs::remove(filler);
            Scan();
            ExpectAll(4, "below/" + name);
            fs::remove(Pictures("below/" + name));
            data->RemoveEntry(Entry("below/" + name), true);
        }
    }
    Fill(0);
    EXPECT_TRUE(copy("a.jpg", FileOpAnswer::Continue));
}

TEST_F(FullDiskTest, WhatWasSaidAboutPicturesThatOthersMovedDoesntGoWithTheirOldFolder)
{
    constexpr int count = 150; // the tables have room for some more
    for (int i = 0; i < count; ++i) {
        const std::string name = "below/" + std::to_string(i) + ".jpg";
        WritePicture(name, 10 + i);
        ASSERT_TRUE(Entry(name)->SetRating(3));
    }
    const QTemporaryDir drive(u"/dev/shm/orv-XXXXXX"_s);
    for (const FileOpKind kind : {FileOpKind::Delete, FileOpKind::Move}) {
        SCOPED_TRACE(static_cast<int>(kind));
        Scan();
        fs::rename(Pictures("below"), Pictures("new"));
        fs::create_directory(Pictures("below"));
        Fill(0);
        CFileOpRequest request(kind);
        request.AddEntry(Entry("below"));
        request.targetFolder = data->GetEntryForPath(drive.path());
        request.decide = [&](const FileOpContext& context) {
            if (context.state != FileOpContext::State::Failed)
                return FileOpAnswer::Continue;
            EXPECT_TRUE(fs::exists(Pictures("below")));
            fs::remove(filler);
            return FileOpAnswer::Retry;
        };
        ASSERT_EQ(request.Run(), FileOpResult::Done);
        EXPECT_FALSE(fs::exists(Pictures("below")));
        fs::remove(filler);
        fs::rename(Pictures("new"), Pictures("below"));
        Scan();
        EXPECT_EQ(Find({.ratings = {3}}).size(), count);
    }
}

TEST_F(FullDiskTest, WhoDoesntWantACopyWithoutItsStarsHasNoneInTheArchive)
{
    orv::CArchives::Start();
    WritePicture("b.jpg");
    std::ofstream(Pictures("a.jpg.xmp")) << "<x:xmpmeta/>";
    for (const auto& [answer, copies] : {std::pair(FileOpAnswer::Skip, std::set<std::string>{"b.jpg"}),
             {FileOpAnswer::Cancel, {}}, {FileOpAnswer::Continue, {"a.jpg", "a.jpg.xmp", "b.jpg"}}}) {
        ASSERT_TRUE(orv::CArchives::Get().Create(orv::FromFileBytes(Pictures("x.zip")), {}, {}));
        Fill(0);
        CFileOpRequest request(FileOpKind::Copy);
        request.AddEntries(CDirRefTable({Entry("a.jpg"), Entry("b.jpg")}));
        request.targetFolder = Entry("x.zip");
        request.decide = [wanted = answer](const FileOpContext& context) {
            return context.state == FileOpContext::State::LacksWords ? wanted : FileOpAnswer::Continue;
        };
        EXPECT_EQ(request.Run(), answer == FileOpAnswer::Cancel ? FileOpResult::Cancelled : FileOpResult::Done);
        std::set<std::string> found;
        CDirRefTable children;
        Entry("x.zip")->EnumerateChildren(children);
        for (const DirEntryRefCountPtr& child : children)
            found.insert(orv::ToFileBytes(child->GetName()));
        EXPECT_EQ(found, copies);
        fs::remove(filler);
        fs::remove(Pictures("x.zip"));
    }
    ExpectAll();
}

TEST_F(FullDiskTest, AMovedPictureThatTheCatalogCantFollowIsNoMissingOne)
{
    const auto go = [](double) { return true; };
    const QByteArray oldHome = qgetenv("HOME");
    qputenv("HOME", home.path().toUtf8()); // it is looked for there
    fs::create_directories(Pictures("new/folder"));
    fs::rename(Pictures("a.jpg"), Pictures("new/folder/a.jpg"));
    Fill(0);
    EXPECT_FALSE(FollowMovedFiles(*data, go));
    fs::remove(filler);
    EXPECT_EQ(FollowMovedFiles(*data, go).value().count, 1);
    qputenv("HOME", oldHome);
    ExpectAll(4, "new/folder/a.jpg");
}

// People free the disk that way.
TEST_F(FullDiskTest, WhatIsPrivateCanLeaveAFullDisk)
{
    orv::CArchives::Start();
    fs::create_directories(secretDisk);
    ASSERT_EQ(std::system(("mount -t tmpfs -o size=1m none '" + secretDisk.string() + "'").c_str()), 0);
    const auto root = CPrivateFolderRoot::Get(*data);
    ASSERT_TRUE(root->CreateStorageFolder(u"sesame"_s));
    const DirEntryRefCountPtr secrets = data->GetSpecialEntry(EntryKind::PrivateFolderRoot);
    const auto move = [](const DirEntryRefCountPtr& entry, const DirEntryRefCountPtr& folder) {
        CFileOpRequest request(FileOpKind::Move);
        request.AddEntry(entry);
        request.targetFolder = folder;
        return request.Run();
    };
    const QString picture = Entry("a.jpg")->GetPath(), original = GetOriginalPathOf(picture);
    ASSERT_TRUE(orv::CreateFolders(orv::GetParentPath(original)));
    ASSERT_TRUE(orv::CopyFile(picture, original));
    ASSERT_EQ(move(Entry("a.jpg"), secrets), FileOpResult::Done);
    ASSERT_FALSE(orv::FileExists(original));
    std::ofstream(secretDisk / "filler") << std::string(1 << 20, 'x');
    EXPECT_EQ(move(data->GetEntryForPath(secrets->GetFolder()->GetChildPath(*secrets, u"a.jpg"_s)), Entry("")),
        FileOpResult::Done);
    EXPECT_TRUE(orv::FileExists(original));
    EXPECT_FALSE(secrets->HasChildren(false, false));
    ExpectAll();
}

} // namespace
