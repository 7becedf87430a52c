#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Model/CFileOpRequest.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Catalog/Model/CPictureTurn.h"
#include "Common/Catalog/Model/LinksToRenamed.h"
#include "Common/Platform/FileCopies.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Utils/PathUtils.h"

#include <QDir>
#include <QTemporaryDir>
#include <QTest>

#include <gmock/gmock.h>
#include <sys/mount.h>
#include <sys/stat.h>

#include <fstream>
#include <thread>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using namespace std::string_literals;
using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {

class FileOperationsTest : public testing::Test {
protected:
    FileOperationsTest()
    {
        QDir(folder.path()).mkpath(u"from/[Originals]"_s);
        QDir(folder.path()).mkpath(u"to"_s);
    }

    void Write(const char* name, const std::string& text = "x") const
    {
        std::ofstream(folder.filePath(QString::fromUtf8(name)).toStdString()) << text;
    }
    [[nodiscard]] std::string Read(const char* name) const
    {
        const auto bytes = orv::ReadWholeFile(folder.filePath(QString::fromUtf8(name)));
        return bytes ? bytes->toStdString() : "missing";
    }
    [[nodiscard]] DirEntryRefCountPtr Entry(const char* name)
    {
        return data.GetEntryForPath(folder.filePath(QString::fromUtf8(name)));
    }
    [[nodiscard]] QStringList List(const char* name) const
    {
        return QDir(folder.filePath(QString::fromUtf8(name))).entryList(QDir::AllEntries | QDir::NoDotAndDotDot);
    }

    QTemporaryDir folder;
    CDataManager data{{}};
};

TEST_F(FileOperationsTest, RelatedFilesGoWithTheirPicture)
{
    Write("from/a.jpg");
    Write("from/a.jpg.xmp");
    Write("from/[Originals]/a.jpg", "original");
    Write("from/clip.MOV");
    Write("from/clip.THM");
    CFileOpRequest move(FileOpKind::Move);
    move.AddEntry(Entry("from/a.jpg"));
    move.AddEntry(Entry("from/clip.MOV"));
    move.targetFolder = Entry("to");
    ASSERT_EQ(move.Run(), FileOpResult::Done);
    EXPECT_THAT(
        List("to"), UnorderedElementsAre(u"[Originals]"_s, u"a.jpg"_s, u"a.jpg.xmp"_s, u"clip.MOV"_s, u"clip.THM"_s));
    EXPECT_THAT(List("from"), ElementsAre(u"[Originals]"_s));
    EXPECT_EQ(Read("to/[Originals]/a.jpg"), "original");
    EXPECT_EQ(move.GetCreated().GetCount(), 5);

    CFileOpRequest rename(FileOpKind::Rename);
    rename.AddEntry(Entry("to/a.jpg"));
    rename.newName = u"b.jpg"_s;
    ASSERT_EQ(rename.Run(), FileOpResult::Done);
    EXPECT_THAT(
        List("to"), UnorderedElementsAre(u"[Originals]"_s, u"b.jpg"_s, u"b.jpg.xmp"_s, u"clip.MOV"_s, u"clip.THM"_s));
    EXPECT_EQ(Read("to/[Originals]/b.jpg"), "original");

    CFileOpRequest remove(FileOpKind::Delete);
    remove.deleteForEver = true;
    remove.AddEntry(Entry("to/b.jpg"));
    ASSERT_EQ(remove.Run(), FileOpResult::Done);
    EXPECT_THAT(List("to"), UnorderedElementsAre(u"[Originals]"_s, u"clip.MOV"_s, u"clip.THM"_s));
    EXPECT_EQ(Read("to/[Originals]/b.jpg"), "missing");
}

TEST_F(FileOperationsTest, NothingIsOverwrittenUnasked)
{
    Write("from/a.jpg", "new");
    Write("to/a.jpg", "old");
    Write("to/a.jpg.xmp", "about the old one");
    const auto copy = [&](const std::function<FileOpAnswer(FileOpContext&)>& decide) {
        CFileOpRequest request(FileOpKind::Copy);
        request.AddEntry(Entry("from/a.jpg"));
        request.targetFolder = Entry("to");
        request.decide = [&](FileOpContext& context) {
            return context.state == FileOpContext::State::Progress ? FileOpAnswer::Continue : decide(context);
        };
        return request.Run();
    };
    EXPECT_EQ(copy([](auto&) { return FileOpAnswer::Skip; }), FileOpResult::Done);
    EXPECT_EQ(Read("to/a.jpg"), "old");
    EXPECT_EQ(copy([](auto&) { return FileOpAnswer::Cancel; }), FileOpResult::Cancelled);
    EXPECT_EQ(copy([](FileOpContext& context) { return context.name = u"b.jpg"_s, FileOpAnswer::Rename; }),
        FileOpResult::Done);
    EXPECT_EQ(Read("to/b.jpg"), "new");
    EXPECT_EQ(copy([](auto&) { return FileOpAnswer::Replace; }), FileOpResult::Done);
    EXPECT_EQ(Read("to/a.jpg"), "new");
    EXPECT_EQ(Read("to/a.jpg.xmp"), "missing");
}

TEST_F(FileOperationsTest, WhatIsReplacedGoesToTheTrashAndOnlyAtTheLastMoment)
{
    Write("from/replaced.jpg", "new");
    Write("to/replaced.jpg", "old");
    Write("from/sub", "a file");
    QDir(folder.path()).mkpath(u"to/sub/kept"_s);
    const auto run = [&](FileOpKind kind, const char* name, bool cancels) {
        CFileOpRequest request(kind);
        request.AddEntry(Entry(name));
        request.targetFolder = Entry("to");
        request.decide = [&](FileOpContext& context) {
            using State = FileOpContext::State;
            return context.state == State::Exists                                     ? FileOpAnswer::Replace
                : context.state == State::Progress && !(cancels && context.bytesDone) ? FileOpAnswer::Continue
                                                                                      : FileOpAnswer::Cancel;
        };
        return request.Run();
    };
    EXPECT_EQ(run(FileOpKind::Copy, "from/replaced.jpg", true), FileOpResult::Cancelled);
    EXPECT_EQ(Read("to/replaced.jpg"), "old");
    EXPECT_EQ(run(FileOpKind::Move, "from/replaced.jpg", false), FileOpResult::Done);
    EXPECT_EQ(Read("to/replaced.jpg"), "new");
    EXPECT_EQ(orv::ReadWholeFile(orv::LocalDataPath(u"Trash/files/replaced.jpg"_s)).value_or(""), "old");

    EXPECT_EQ(run(FileOpKind::Copy, "from/sub", false), FileOpResult::Cancelled); // a file never replaces a folder
    EXPECT_THAT(List("to/sub"), ElementsAre(u"kept"_s));
    ASSERT_EQ(mkfifo(folder.filePath(u"from/pipe.jpg"_s).toLocal8Bit(), 0600), 0);
    EXPECT_EQ(run(FileOpKind::Copy, "from/pipe.jpg", false), FileOpResult::Cancelled); // and doesn't wait for ever
}

TEST_F(FileOperationsTest, AnEditedPictureReplacesAnotherTogetherWithTheOriginals)
{
    QDir(folder.path()).mkpath(u"to/[Originals]"_s);
    const std::string names[] = {"/a.jpg", "/[Originals]/a.jpg", "/[Originals]/a.jpg.xmp"};
    for (const std::string& name : names) {
        Write(("from" + name).c_str(), "new");
        Write(("to" + name).c_str(), "old");
    }
    CFileOpRequest move(FileOpKind::Move);
    move.AddEntry(Entry("from/a.jpg"));
    move.targetFolder = Entry("to");
    move.decide = [](const FileOpContext& context) {
        using State = FileOpContext::State;
        return context.state == State::Exists  ? FileOpAnswer::Replace
            : context.state == State::Progress ? FileOpAnswer::Continue
                                               : FileOpAnswer::Cancel;
    };
    EXPECT_EQ(move.Run(), FileOpResult::Done);
    for (const std::string& name : names)
        EXPECT_EQ(Read(("to" + name).c_str()), "new") << name;
}

TEST_F(FileOperationsTest, AFolderIsCopiedWithoutAQuestionAndRelatedFilesShareTheFateOfTheirPicture)
{
    for (const char* name :
        {"from/a.CR2", "from/a.xmp", "from/a.CR2.xmp", "from/b.jpg", "from/b.jpg.xmp", "from/[Originals]/b.jpg"})
        Write(name);
    int questions = 0;
    CFileOpRequest copy(FileOpKind::Copy);
    copy.AddEntry(Entry("from"));
    copy.targetFolder = Entry("to");
    copy.decide = [&](FileOpContext& context) {
        if (context.state == FileOpContext::State::Progress)
            return FileOpAnswer::Continue;
        ++questions;
        context.name = u"c.CR2"_s;
        return context.entry->IsRaw() ? FileOpAnswer::Rename : FileOpAnswer::Skip;
    };
    ASSERT_EQ(copy.Run(), FileOpResult::Done);
    EXPECT_EQ(questions, 0);
    EXPECT_EQ(List("to/from"), List("from"));

    ASSERT_EQ(copy.Run(), FileOpResult::Done);
    EXPECT_EQ(questions, 2);
    EXPECT_EQ(copy.GetSkipped().GetAt(0), Entry("from/b.jpg"));
    EXPECT_THAT(List("to/from").filter(u"c."_s), UnorderedElementsAre(u"c.CR2"_s, u"c.xmp"_s, u"c.CR2.xmp"_s));
}

TEST_F(FileOperationsTest, LinksLeadToThePictureAndNeverTakeItsPlace)
{
    Write("from/a.jpg", "picture");
    Write("from/b.jpg");
    const auto link = [&](const std::vector<const char*>& names, const char* into) {
        CFileOpRequest request(FileOpKind::Link);
        for (const char* name : names)
            request.AddEntry(Entry(name));
        request.targetFolder = Entry(into);
        EXPECT_EQ(request.Run(), FileOpResult::Done);
        return request.GetProcessed().GetCount();
    };
    EXPECT_EQ(link({"from/a.jpg"}, "to"), 1);
    EXPECT_EQ(link({"from/a.jpg", "from/b.jpg"}, "to"), 1); // only the one that is missing
    EXPECT_EQ(link({"to/a.jpg"}, "from"), 1);
    EXPECT_EQ(QFileInfo(folder.filePath(u"from/a (2).jpg"_s)).symLinkTarget(), folder.filePath(u"from/a.jpg"_s));

    CFileOpRequest rename(FileOpKind::Rename);
    rename.AddEntry(Entry("from/a (2).jpg"));
    rename.newName = u"a.jpg"_s;
    EXPECT_EQ(rename.Run(), FileOpResult::Done);
    EXPECT_EQ(Read("from/a.jpg"), "picture");
}

TEST_F(FileOperationsTest, NamesThatAreTakenGetANumber)
{
    Write("from/a.jpg");
    for (int i = 0; i < 2; ++i) {
        CFileOpRequest copy(FileOpKind::Copy);
        copy.AddEntry(Entry("from/a.jpg"));
        copy.targetFolder = Entry("from");
        ASSERT_EQ(copy.Run(), FileOpResult::Done);
    }
    EXPECT_THAT(
        List("from"), UnorderedElementsAre(u"[Originals]"_s, u"a.jpg"_s, u"a - copy.jpg"_s, u"a - copy (2).jpg"_s));

    CFileOpRequest rename(FileOpKind::Rename);
    rename.AddEntry(Entry("from/a - copy.jpg"));
    rename.newName = u"a.jpg"_s;
    ASSERT_EQ(rename.Run(), FileOpResult::Done);
    EXPECT_EQ(rename.newName, u"a (2).jpg"_s);

    CFileOpRequest folders(FileOpKind::Rename);
    folders.AddEntry(Entry("from"));
    folders.newName = u"to"_s;
    EXPECT_EQ(folders.Run(), FileOpResult::NameTaken);
    folders.newName = u"a/b"_s;
    EXPECT_EQ(folders.Run(), FileOpResult::BadName);
}

TEST_F(FileOperationsTest, FoldersMergeAndNeverSwallowThemselves)
{
    Write("from/a.jpg", "new");
    Write("from/b.jpg", "new");
    QDir(folder.path()).mkpath(u"to/from"_s);
    Write("to/from/a.jpg", "old");
    ASSERT_TRUE(QFile::link(folder.filePath(u"to"_s), folder.filePath(u"from/link"_s)));
    CFileOpRequest move(FileOpKind::Move);
    move.AddEntry(Entry("from"));
    move.targetFolder = Entry("from/[Originals]");
    EXPECT_EQ(move.Run(), FileOpResult::IntoItself);

    move.targetFolder = Entry("to");
    ASSERT_EQ(move.Run(), FileOpResult::Done);
    EXPECT_EQ(Read("to/from/a.jpg"), "old"); // nobody said to replace it
    EXPECT_EQ(Read("from/a.jpg"), "new");    // so it stayed
    EXPECT_EQ(Read("to/from/b.jpg"), "new");
    EXPECT_TRUE(QFileInfo(folder.filePath(u"to/from/link"_s)).isSymLink()); // not what it leads to
    EXPECT_TRUE(QFileInfo::exists(folder.filePath(u"to"_s)));
}

TEST_F(FileOperationsTest, TheFirstOriginalStaysUntilItIsRestored)
{
    COriginalsController& originals = data.GetOriginalsController();
    const QString path = Entry("to")->GetPath() + u"/a.jpg"_s;
    Write("to/a.jpg", "first");
    for (const char* edited : {"second", "third"}) {
        ASSERT_TRUE(originals.KeepOriginal(path));
        Write("to/a.jpg", edited);
    }
    EXPECT_TRUE(originals.AnyHasOriginal(CDirRefTable({Entry("to/a.jpg")})));
    EXPECT_EQ(Read("to/[Originals]/a.jpg"), "first");
    EXPECT_TRUE(Entry("to/[Originals]")->IsHidden());

    ASSERT_TRUE(originals.RestoreOriginal(Entry("to/a.jpg")));
    EXPECT_EQ(Read("to/a.jpg"), "first");
    EXPECT_THAT(List("to"), ElementsAre(u"a.jpg"_s)); // neither the folder nor a temporary file
    Write("to/a.jpg", "can be written again");
    EXPECT_EQ(Read("to/a.jpg"), "can be written again");
}

TEST_F(FileOperationsTest, ThePersonDecidesWhenAnOriginalCannotBeKept)
{
    Write("to/a.jpg");
    Write("to/[Originals]", "a file stands in the folder's way");
    for (const bool agrees : {false, true}) {
        BrowseHostCallbacks host;
        host.AskToSaveWithoutOriginal = [agrees](bool hasFolder) { return agrees && !hasFolder; };
        InstallBrowseHostCallbacks(std::move(host));
        EXPECT_EQ(data.GetOriginalsController().KeepOriginal(Entry("to/a.jpg")->GetPath()).has_value(), agrees);
    }
    InstallBrowseHostCallbacks({});
}

TEST_F(FileOperationsTest, ACopyWithoutMetadataComesAlone)
{
    Write("from/a.jpg");
    Write("from/a.jpg.xmp");
    Write("from/phone.heic");
    CFileOpRequest copy(FileOpKind::Copy);
    copy.AddEntry(Entry("from/a.jpg"));
    copy.AddEntry(Entry("from/phone.heic"));
    copy.targetFolder = Entry("to");
    copy.keepMetadata = false;
    ASSERT_EQ(copy.Run(), FileOpResult::Done);
    EXPECT_THAT(List("to"), ElementsAre(u"a.jpg"_s, u"phone.heic"_s));
}

TEST_F(FileOperationsTest, ACopyThatKeepsTheEditsOfAnEarlierPictureSaysSo)
{
    Write("from/a.jpg");
    QDir(folder.path()).mkpath(u"to/[Originals]/a.jpg.xmp"_s); // where they are noted, nothing can be written
    CFileOpRequest copy(FileOpKind::Copy);
    copy.AddEntry(Entry("from/a.jpg"));
    copy.targetFolder = Entry("to");
    copy.keepMetadata = false;
    EXPECT_EQ(copy.Run(), FileOpResult::Failed);
    EXPECT_THAT(copy.GetError().toStdString(), testing::HasSubstr("still marked as edited"));
    EXPECT_EQ(Read("to/a.jpg"), "x");
}

TEST_F(FileOperationsTest, AReadOnlyFileGoesOnlyAfterAYes)
{
    Write("from/a.jpg");
    Write("from/a.jpg.xmp");
    ASSERT_TRUE(orv::SetReadOnly(Entry("from/a.jpg")->GetPath(), true));
    const auto run = [&](FileOpKind kind, FileOpAnswer answer) {
        CFileOpRequest request(kind);
        request.AddEntry(Entry("from/a.jpg"));
        request.newName = u"b.jpg"_s;
        request.confirmReadOnly = true;
        request.decide = [=](FileOpContext& context) {
            return context.state == FileOpContext::State::ReadOnly ? answer : FileOpAnswer::Continue;
        };
        return request.Run();
    };
    EXPECT_EQ(run(FileOpKind::Rename, FileOpAnswer::Cancel), FileOpResult::Cancelled);
    EXPECT_EQ(run(FileOpKind::Delete, FileOpAnswer::Skip), FileOpResult::Done);
    EXPECT_THAT(List("from"), UnorderedElementsAre(u"[Originals]"_s, u"a.jpg"_s, u"a.jpg.xmp"_s));
    EXPECT_EQ(run(FileOpKind::Delete, FileOpAnswer::Continue), FileOpResult::Done);
    EXPECT_THAT(List("from"), ElementsAre(u"[Originals]"_s));
}

TEST_F(FileOperationsTest, CancellingNeverPartsAPictureFromItsSidecar)
{
    Write("from/a.jpg");
    Write("from/a.jpg.xmp");
    Write("from/b.jpg");
    CFileOpRequest copy(FileOpKind::Copy);
    copy.AddEntries(CDirRefTable({Entry("from/a.jpg"), Entry("from/b.jpg")}));
    copy.targetFolder = Entry("to");
    copy.decide = [&](auto&) { return Read("to/a.jpg") == "missing" ? FileOpAnswer::Continue : FileOpAnswer::Cancel; };
    EXPECT_EQ(copy.Run(), FileOpResult::Cancelled);
    EXPECT_THAT(List("to"), ElementsAre(u"a.jpg"_s, u"a.jpg.xmp"_s));
}

TEST_F(FileOperationsTest, WindowsEndWithOneEntryForEachFile)
{
    Write("from/a.jpg");
    Write("from/b.jpg");
    Write("to/a.jpg");
    CDirRefTable listed({Entry("to/a.jpg"), Entry("to/b.jpg")}); // the second as a watch sees it arrive
    BrowseHostCallbacks window;
    window.OnDirEntriesAdded = [&](const CDirRefTable& entries) { listed.MergeNew(entries); };
    window.OnDirEntriesDeleted = [&](const CDirRefTable& entries) { listed.RemoveEntries(entries); };
    InstallBrowseHostCallbacks(window);
    CFileOpRequest move(FileOpKind::Move);
    move.AddEntries(CDirRefTable({Entry("from/a.jpg"), Entry("from/b.jpg")}));
    move.targetFolder = Entry("to");
    move.decide = [](auto&) { return FileOpAnswer::Replace; };
    EXPECT_EQ(move.Run(), FileOpResult::Done);
    InstallBrowseHostCallbacks({});
    EXPECT_TRUE(std::ranges::is_permutation(listed, std::vector{Entry("to/a.jpg"), Entry("to/b.jpg")}));
}

TEST_F(FileOperationsTest, PicturesLeaveTheWindowsWhileOthersAreStillDeleted)
{
    Write("from/a.jpg");
    Write("from/b.jpg");
    QStringList gone;
    BrowseHostCallbacks window;
    window.OnDirEntriesDeleted = [&](const CDirRefTable& entries) {
        for (const DirEntryRefCountPtr& entry : entries)
            gone.append(entry->GetName() + (Read("from/b.jpg") == "x" ? u" early"_s : u" late"_s));
    };
    InstallBrowseHostCallbacks(window);
    CFileOpRequest remove(FileOpKind::Delete);
    remove.AddEntries(CDirRefTable({Entry("from/a.jpg"), Entry("from/b.jpg")}));
    remove.decide = [](const FileOpContext& context) {
        std::this_thread::sleep_for(context.index == 0 ? 500ms : 0ms); // a slow disk
        return FileOpAnswer::Continue;
    };
    EXPECT_EQ(remove.Run(), FileOpResult::Done);
    InstallBrowseHostCallbacks({});
    EXPECT_THAT(gone, ElementsAre(u"a.jpg early"_s, u"b.jpg late"_s));
}

TEST_F(FileOperationsTest, WhoRenamesAPictureAndAtOnceDoesMoreGetsBoth)
{
    CFileOpRequest rename(FileOpKind::Rename), move(FileOpKind::Move);
    rename.newName = u"c.jpg"_s;
    move.targetFolder = Entry("to");
    for (CFileOpRequest* const next : {&rename, &move}) {
        Write("from/a.jpg");
        const DirEntryRefCountPtr picture = Entry("from/a.jpg");
        next->AddEntry(picture);
        auto renaming = std::make_optional<CPictureTurn>(picture);
        const std::jthread second([&] { EXPECT_EQ(next->Run(), FileOpResult::Done); });
        std::this_thread::sleep_for(50ms); // it waits
        const QString renamed = folder.filePath(u"from/b.jpg"_s);
        ASSERT_TRUE(orv::RenameFile(picture->GetPath(), renamed));
        data.EntryRenamed(picture, renamed);
        renaming.reset();
    }
    EXPECT_EQ(Read("from/c.jpg"), "x");
    EXPECT_EQ(Read("to/b.jpg"), "x");
}

TEST_F(FileOperationsTest, TheLongestNameGoesToTheTrashToo)
{
    const std::string name = "from/" + std::string(251, 'n') + ".jpg";
    Write(name.c_str());
    CFileOpRequest remove(FileOpKind::Delete);
    remove.AddEntry(Entry(name.c_str()));
    EXPECT_EQ(remove.Run(), FileOpResult::Done);
    EXPECT_EQ(Read(name.c_str()), "missing");
}

TEST_F(FileOperationsTest, AFailureStopsAndSaysWhy)
{
    Write("from/a.jpg");
    CFileOpRequest copy(FileOpKind::Copy);
    copy.AddEntry(Entry("from/gone.jpg"));
    copy.AddEntry(Entry("from/a.jpg"));
    copy.targetFolder = Entry("to");
    EXPECT_EQ(copy.Run(), FileOpResult::Failed);
    EXPECT_NE(copy.GetError(), QString());
    copy.decide = [](FileOpContext& context) {
        return context.state == FileOpContext::State::Failed ? FileOpAnswer::Skip : FileOpAnswer::Continue;
    };
    EXPECT_EQ(copy.Run(), FileOpResult::Done);
    EXPECT_THAT(List("to"), ElementsAre(u"a.jpg"_s));
}

TEST_F(FileOperationsTest, WhatMayBeThePictureItselfIsReplacedByNothingThatMoves)
{
    // Two mounts show one file with two devices, and else no difference. The clock goes in steps, so two files do, too.
    const QTemporaryDir other(u"/dev/shm/XXXXXX"_s);
    const QString there = other.filePath(u"a.jpg"_s), here = folder.filePath(u"from/a.jpg"_s);
    for (int attempt = 0; attempt < 1000 && !orv::MayBeOneFile(here, there); ++attempt) {
        QFile::remove(here);
        QFile::remove(there);
        Write("from/a.jpg", "new");
        std::ofstream(there.toStdString()) << "old";
    }
    if (!orv::MayBeOneFile(here, there) || orv::IsSameFile(here, there))
        GTEST_SKIP() << "no second volume";
    for (const FileOpKind kind : {FileOpKind::Move, FileOpKind::Copy}) {
        CFileOpRequest request(kind);
        request.AddEntry(Entry("from/a.jpg"));
        request.targetFolder = data.GetEntryForPath(other.path());
        request.decide = [](FileOpContext& context) {
            return context.state == FileOpContext::State::Exists ? FileOpAnswer::Replace
                : context.state == FileOpContext::State::Failed  ? FileOpAnswer::Skip
                                                                 : FileOpAnswer::Continue;
        };
        EXPECT_EQ(request.Run(), FileOpResult::Done);
        EXPECT_EQ(request.GetSkipped().GetCount(), kind == FileOpKind::Move ? 1 : 0); // never in silence
        EXPECT_EQ(Read("from/a.jpg"), "new");
        EXPECT_EQ(orv::ReadWholeFile(there).value_or(""), kind == FileOpKind::Move ? "old" : "new");
    }
}

TEST_F(FileOperationsTest, WhatDropsOutWithItsCardIsAskedAbout)
{
    const QString card = folder.filePath(u"from"_s), away = folder.filePath(u"away"_s);
    for (const char* name : {"from/a.jpg", "from/a.jpg.xmp", "from/b.jpg", "from/b.jpg.xmp"})
        Write(name);
    for (const FileOpAnswer answer : {FileOpAnswer::Skip, FileOpAnswer::Retry}) {
        int copied = 0, asked = 0;
        BrowseHostCallbacks host;
        host.OnPictureCopied = [&](const auto&...) {
            if (++copied == 1)
                EXPECT_TRUE(orv::RenameFile(card, away));
        };
        InstallBrowseHostCallbacks(std::move(host));
        CFileOpRequest request(FileOpKind::Copy);
        request.AddEntry(Entry("from"));
        request.targetFolder = Entry("to");
        request.newName = answer == FileOpAnswer::Skip ? u"half"_s : u"whole"_s;
        request.decide = [&](const FileOpContext& context) {
            if (context.state != FileOpContext::State::Failed)
                return FileOpAnswer::Continue;
            ++asked;
            return orv::RenameFile(away, card) ? answer : FileOpAnswer::Cancel; // it is back
        };
        EXPECT_EQ(request.Run(), FileOpResult::Done);
        EXPECT_EQ(asked, 1);
    }
    InstallBrowseHostCallbacks({});
    EXPECT_EQ(List("to/half").filter(u".jpg"_s).size(), 2); // a picture and its sidecar
    EXPECT_EQ(List("to/whole").filter(u".jpg"_s).size(), 4);
}

TEST_F(FileOperationsTest, WhatWasAwayMayTurnOutToBeAFolder)
{
    CFileOpRequest move(FileOpKind::Move);
    move.AddEntry(Entry("from/late"));
    move.targetFolder = Entry("to");
    move.decide = [&](const FileOpContext& context) {
        if (context.state != FileOpContext::State::Failed)
            return FileOpAnswer::Continue;
        QDir(folder.path()).mkpath(u"from/late"_s);
        Write("from/late/a.jpg");
        return FileOpAnswer::Retry;
    };
    EXPECT_EQ(move.Run(), FileOpResult::Done);
    EXPECT_EQ(Read("to/late/a.jpg"), "x");
}

TEST_F(FileOperationsTest, WhatGoesAwayWithItsCardDoesntCountAsDeleted)
{
    const QTemporaryDir volume(u"/dev/shm/XXXXXX"_s);
    const QString card = folder.filePath(u"card"_s);
    if (!volume.isValid() || orv::GetFileInfo(volume.path())->device == orv::GetFileInfo(folder.path())->device)
        GTEST_SKIP() << "no second volume";
    ASSERT_TRUE(orv::CreateLink(volume.path(), card));
    CFileOpRequest request(FileOpKind::Delete);
    for (const char* name : {"card/a.jpg", "card/b.jpg"}) {
        Write(name);
        request.AddEntry(Entry(name));
    }
    request.deleteForEver = true;
    request.decide = [&](const FileOpContext& context) {
        if (context.index == 1 && orv::DeleteFile(card))
            QDir(folder.path()).mkdir(u"card"_s); // where it was mounted
        return FileOpAnswer::Continue;
    };
    EXPECT_EQ(request.Run(), FileOpResult::NotAllowed);
    EXPECT_EQ(request.GetProcessed().GetCount(), 1);
    EXPECT_TRUE(QFile::exists(volume.filePath(u"b.jpg"_s)));
}

TEST_F(FileOperationsTest, WhatHasNoRoomInTheTrashOfAFullDiskCanBeDeletedForEver)
{
    QDir(folder.path()).mkdir(u"full"_s);
    const std::string disk = folder.filePath(u"full"_s).toStdString();
    if (mount("full", disk.c_str(), "tmpfs", 0, "size=64k") != 0)
        GTEST_SKIP() << "this user may not mount";
    Write("full/a.jpg");
    Write("full/rest", std::string(100'000, 'x')); // as much of it as there is room for
    CFileOpRequest request(FileOpKind::Delete);
    request.AddEntry(Entry("full/a.jpg"));
    request.decide = [&](const FileOpContext& context) {
        if (context.state == FileOpContext::State::Progress)
            return FileOpAnswer::Continue;
        EXPECT_EQ(context.state, FileOpContext::State::NoTrash);
        EXPECT_TRUE(context.isDiskFull);
        return FileOpAnswer::Replace;
    };
    EXPECT_EQ(request.Run(), FileOpResult::Done);
    EXPECT_THAT(List("full"), ElementsAre(u"rest"_s));
    umount2(disk.c_str(), MNT_DETACH);
}

TEST_F(FileOperationsTest, SkippedPicturesKeepTheirSidecarsOnACardThatComesBack)
{
    const QTemporaryDir volume(u"/dev/shm/XXXXXX"_s);
    const QString card = folder.filePath(u"card"_s);
    if (!volume.isValid() || orv::GetFileInfo(volume.path())->device == orv::GetFileInfo(folder.path())->device)
        GTEST_SKIP() << "no second volume";
    for (const bool leavesMountPoint : {false, true}) {
        const auto comes = [&] { return orv::DeleteFolderTree(card) && orv::CreateLink(volume.path(), card); };
        ASSERT_TRUE(orv::CreateLink(volume.path(), card) || comes());
        QDir(card).mkpath(u"in/[Originals]"_s);
        for (const char* name : {"a.jpg", "a.jpg.xmp", "b.jpg", "b.jpg.xmp", "[Originals]/b.jpg", "c.jpg", "c.jpg.xmp"})
            Write(("card/in/"s + name).c_str());
        CFileOpRequest move(FileOpKind::Move);
        move.AddEntry(Entry("card/in"));
        move.targetFolder = Entry("to");
        move.decide = [&](const FileOpContext& context) {
            const QString name = context.entry->GetName();
            if (context.state == FileOpContext::State::Failed)
                return name == u"b.jpg" ? FileOpAnswer::Skip : comes() ? FileOpAnswer::Retry : FileOpAnswer::Cancel;
            if (name == u"b.jpg") {
                EXPECT_TRUE(orv::DeleteFile(card));
                EXPECT_TRUE(orv::CreateFolders(leavesMountPoint ? card + u"/in"_s : card));
            }
            return FileOpAnswer::Continue;
        };
        EXPECT_EQ(move.Run(), FileOpResult::Done);
        EXPECT_THAT(List("card/in"), UnorderedElementsAre(u"[Originals]"_s, u"b.jpg"_s, u"b.jpg.xmp"_s));
        EXPECT_EQ(Read("card/in/[Originals]/b.jpg"), "x");
        EXPECT_THAT(List("to/in").filter(u"jpg"_s),
            UnorderedElementsAre(u"a.jpg"_s, u"a.jpg.xmp"_s, u"c.jpg"_s, u"c.jpg.xmp"_s));
        ASSERT_TRUE(orv::DeleteFolderTree(folder.filePath(u"to/in"_s)));
    }
}

TEST_F(FileOperationsTest, ASidecarOfTwoPicturesStaysWhileOneOfThemDoes)
{
    const auto run = [&](FileOpKind kind, const char* name, const QString& newName = {}) {
        CFileOpRequest request(kind);
        request.AddEntry(Entry(name));
        request.targetFolder = Entry("to");
        request.newName = newName;
        request.decide = [](FileOpContext& context) {
            return context.state == FileOpContext::State::SidecarTaken ? FileOpAnswer::KeepBoth
                                                                       : FileOpAnswer::Continue;
        };
        EXPECT_EQ(request.Run(), FileOpResult::Done) << name;
    };
    for (const char* name : {"from/x.CRW", "from/x.dng", "from/x.NEF", "from/x.xmp"})
        Write(name, "ours");
    run(FileOpKind::Delete, "from/x.NEF");
    run(FileOpKind::Move, "from/x.dng");
    EXPECT_EQ(Read("from/x.xmp") + Read("to/x.xmp"), "oursours");
    run(FileOpKind::Move, "from/x.CRW");
    EXPECT_THAT(List("from"), ElementsAre(u"[Originals]"_s));
    EXPECT_THAT(List("to"), UnorderedElementsAre(u"x.CRW"_s, u"x.dng"_s, u"x.xmp"_s));

    Write("from/x.KDC");
    Write("from/x.xmp", "another");
    run(FileOpKind::Copy, "from/x.KDC");
    run(FileOpKind::Rename, "to/x (2).KDC", u"x.KDC"_s);
    EXPECT_EQ(Read("to/x.xmp"), "ours");
    EXPECT_EQ(Read("to/x (3).xmp"), "another");
    run(FileOpKind::Rename, "to/x.dng", u"y.dng"_s);
    EXPECT_EQ(Read("to/x.xmp") + Read("to/y.xmp"), "oursours");
}

// Some programs put "x.xmp" beside every picture.
TEST_F(FileOperationsTest, ASidecarWithoutACameraFileGoesWithTheOtherPictures)
{
    const char cameraFile[] = R"(<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF
        xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#"><rdf:Description rdf:about=""
        xmlns:photoshop="http://ns.adobe.com/photoshop/1.0/" photoshop:SidecarForExtension="NEF"/>
        </rdf:RDF></x:xmpmeta>)";
    for (const char* name : {"from/a.jpg", "from/pair.jpg", "from/pair.CR2", "from/pair.xmp", "from/left.jpg",
             "from/taken.jpg", "from/film.Png", "from/film.mov", "from/film.XMP", "to/taken.CR2"})
        Write(name);
    Write("from/a.xmp", "export");
    Write("from/left.xmp", cameraFile); // which lies elsewhere
    Write("from/taken.xmp", "export");
    Write("to/taken.xmp", "camera file");
    CFileOpRequest move(FileOpKind::Move);
    for (const char* name : {"from/a.jpg", "from/pair.jpg", "from/left.jpg", "from/taken.jpg", "from/film.mov"})
        move.AddEntry(Entry(name));
    move.targetFolder = Entry("to");
    move.decide = [](auto&) { return FileOpAnswer::KeepBoth; };
    ASSERT_EQ(move.Run(), FileOpResult::Done);
    EXPECT_THAT(List("to"),
        UnorderedElementsAre(u"a.jpg"_s, u"a.xmp"_s, u"pair.jpg"_s, u"left.jpg"_s, u"taken.CR2"_s, u"taken.xmp"_s,
            u"taken (2).jpg"_s, u"taken (2).xmp"_s, u"film.mov"_s, u"film.XMP"_s));
    EXPECT_EQ(Read("to/taken.xmp"), "camera file");
    EXPECT_THAT(List("from"),
        UnorderedElementsAre(
            u"[Originals]"_s, u"pair.CR2"_s, u"pair.xmp"_s, u"left.xmp"_s, u"film.Png"_s, u"film.XMP"_s));

    CFileOpRequest rename(FileOpKind::Rename);
    rename.AddEntry(Entry("to/a.jpg"));
    rename.newName = u"taken.jpg"_s;
    ASSERT_EQ(rename.Run(), FileOpResult::Done);
    EXPECT_EQ(Read("to/taken (3).xmp"), "export");
}

TEST_F(FileOperationsTest, NoCameraFileTakesOverTheSidecarOfAnotherPicture)
{
    const struct {
        QString there, comes, after;
    } cases[] = {
        {u"x.NEF"_s, u"x.Jpg, x.xmp"_s, u"x.NEF, x (2).Jpg, x (2).xmp"_s},
        {u"x.jpg, x.xmp"_s, u"x.NEF"_s, u"x.jpg, x.xmp, x (2).NEF"_s},
        {u"x.png, x.xmp"_s, u"x.jpg, x.nef, x.wav"_s, u"x.png, x.xmp, x (2).jpg, x (2).nef, x (2).wav"_s},
        {u"x.CRW"_s, u"x.mov, x.jpg, x.xmp"_s, u"x.CRW, x (2).mov, x (2).jpg, x (2).xmp"_s},
        // What belongs together, or does no harm
        {u"x.mov"_s, u"x.jpg, x.NEF, x.xmp"_s, u"x.mov, x.jpg, x.NEF, x.xmp"_s},
        {u"x.jpg"_s, u"x.NEF, x.xmp"_s, u"x.jpg, x.NEF, x.xmp"_s},
        {u"x.NEF, x.xmp"_s, u"x.jpg"_s, u"x.NEF, x.xmp, x.jpg"_s},
        {u"x.jpg, x.xmp"_s, u"x.mov"_s, u"x.jpg, x.xmp, x.mov"_s},
        {u"x.CR2"_s, u"x.dng, x.xmp"_s, u"x.CR2, x.dng, x.xmp"_s},
        {u"x.NEF"_s, u"x.jpg, x.wav"_s, u"x.NEF, x.jpg, x.wav"_s},
    };
    const auto split = [](const QString& names) { return names.split(u", "_s); };
    for (const auto& [there, comes, after] : cases)
        for (const FileOpKind kind : {FileOpKind::Copy, FileOpKind::Move}) {
            SCOPED_TRACE((there + u" + "_s + comes).toStdString());
            for (const char* each : {"from", "to"})
                for (const QString& name : List(each))
                    QFile::remove(folder.filePath(QString::fromUtf8(each) + u'/' + name));
            for (const QString& name : split(there))
                Write(("to/" + name.toStdString()).c_str(), "there");
            CFileOpRequest request(kind);
            for (const QString& name : split(comes)) {
                Write(("from/" + name.toStdString()).c_str(), "comes");
                request.AddEntry(Entry(("from/" + name.toStdString()).c_str()));
            }
            request.targetFolder = Entry("to");
            request.decide = [](FileOpContext& context) {
                return context.state == FileOpContext::State::SidecarTaken ? FileOpAnswer::KeepBoth
                                                                           : FileOpAnswer::Continue;
            };
            ASSERT_EQ(request.Run(), FileOpResult::Done);
            EXPECT_THAT(List("to"), testing::UnorderedElementsAreArray(split(after)));
        }

    for (const char* name : {"to/a.NEF", "to/b.jpg", "to/b.xmp", "to/c.NEF"})
        Write(name);
    for (const auto& [from, to] : {std::pair("to/b.jpg", u"a.jpg"_s), {"to/c.NEF", u"a (2).NEF"_s}}) {
        CFileOpRequest rename(FileOpKind::Rename);
        rename.AddEntry(Entry(from));
        rename.newName = to;
        ASSERT_EQ(rename.Run(), FileOpResult::Done);
    }
    EXPECT_EQ(Read("to/a (2).jpg") + Read("to/a (2).xmp") + Read("to/a (2) (2).NEF"), "xxx");
}

TEST_F(FileOperationsTest, APairKeepsOneName)
{
    for (const char* name : {"from/x.CR2", "from/x.jpg", "from/x.xmp", "to/x.jpg", "to/x (2).CR2"})
        Write(name);
    CFileOpRequest copy(FileOpKind::Copy);
    copy.AddEntries(CDirRefTable({Entry("from/x.CR2"), Entry("from/x.jpg")}));
    copy.targetFolder = Entry("to");
    copy.decide = [](auto&) { return FileOpAnswer::KeepBoth; };
    EXPECT_EQ(copy.Run(), FileOpResult::Done);
    EXPECT_THAT(
        List("to"), UnorderedElementsAre(u"x.jpg"_s, u"x (2).CR2"_s, u"x (3).CR2"_s, u"x (3).jpg"_s, u"x (3).xmp"_s));
}

TEST_F(FileOperationsTest, PairsOfSeveralFoldersStayPairs)
{
    CFileOpRequest move(FileOpKind::Move);
    for (const char* name : {"2/x.CR2", "3/x.CR2", "1/x.jpg", "2/x.jpg", "3/x.jpg"}) { // as a list has them by type
        QDir(folder.path()).mkpath(u"from/"_s + QLatin1Char(name[0]));
        Write(("from/"s + name).c_str(), {name[0]});
        move.AddEntry(Entry(("from/"s + name).c_str()));
    }
    move.targetFolder = Entry("to");
    move.decide = [](auto&) { return FileOpAnswer::KeepBoth; };
    EXPECT_EQ(move.Run(), FileOpResult::Done);
    EXPECT_EQ(List("to").size(), 5);
    for (const char* stem : {"to/x", "to/x (2)"})
        EXPECT_EQ(Read((stem + ".CR2"s).c_str()), Read((stem + ".jpg"s).c_str())) << stem;
}

TEST_F(FileOperationsTest, APictureStaysWhenItsRelatedFilesCannotGo)
{
    for (const char* name : {"from/a.jpg", "from/a.jpg.xmp", "from/[Originals]/a.jpg", "to/[Originals]"})
        Write(name);
    CFileOpRequest move(FileOpKind::Move);
    move.AddEntry(Entry("from/a.jpg"));
    move.targetFolder = Entry("to");
    EXPECT_EQ(move.Run(), FileOpResult::Failed);
    EXPECT_THAT(List("to"), ElementsAre(u"[Originals]"_s));
    EXPECT_THAT(List("from"), UnorderedElementsAre(u"[Originals]"_s, u"a.jpg"_s, u"a.jpg.xmp"_s));
}

TEST_F(FileOperationsTest, AFolderKeepsItsRightsItsDateAndWhereItsLinksLead)
{
    const QString from = folder.filePath(u"from"_s), copy = folder.filePath(u"to/from"_s);
    const auto date = orv::FileTime(132'000'000'000'000'000);
    Write("outside.jpg", "outside");
    Write("from/a.jpg");
    ASSERT_TRUE(
        orv::CreateLink(u"../outside.jpg"_s, from + u"/out.jpg"_s) && orv::CreateLink(u"a.jpg"_s, from + u"/in.jpg"_s));
    ASSERT_TRUE(chmod(from.toLocal8Bit(), 0700) == 0 && orv::SetModifiedTime(from, date));
    CFileOpRequest request(FileOpKind::Copy);
    request.AddEntry(Entry("from"));
    request.targetFolder = Entry("to");
    ASSERT_EQ(request.Run(), FileOpResult::Done);
    EXPECT_EQ(QFileInfo(copy).permissions(), QFileInfo(from).permissions());
    EXPECT_EQ(orv::GetFileInfo(copy)->modified, date);
    EXPECT_EQ(Read("to/from/out.jpg"), "outside");
    EXPECT_TRUE(orv::IsSameFile(copy + u"/in.jpg"_s, copy + u"/a.jpg"_s));
}

TEST_F(FileOperationsTest, LinksThatMoveWithTheirPictureStillLeadThere)
{
    const QTemporaryDir volume(u"/dev/shm/XXXXXX"_s);
    QDir(folder.path()).mkpath(u"from/below"_s);
    Write("outside.jpg");
    Write("from/below/a.jpg");
    const QString from = folder.filePath(u"from"_s);
    ASSERT_TRUE(orv::CreateLink(from + u"/below/a.jpg"_s, from + u"/full.jpg"_s)
        && orv::CreateLink(u"below/a.jpg"_s, from + u"/short.jpg"_s)
        && orv::CreateLink(from + u"/below"_s, from + u"/folder"_s)
        && orv::CreateLink(u"../outside.jpg"_s, from + u"/out.jpg"_s));
    const auto move = [&](const QStringList& paths, const QString& to) {
        CFileOpRequest request(FileOpKind::Move);
        for (const QString& path : paths)
            request.AddEntry(data.GetEntryForPath(path));
        request.targetFolder = data.GetEntryForPath(to);
        EXPECT_EQ(request.Run(), FileOpResult::Done);
        for (const char* name : {"full.jpg", "short.jpg", "out.jpg", "folder"})
            EXPECT_TRUE(QFile::exists(
                to + (paths.size() == 1 ? u'/' + orv::GetFileNamePart(paths[0]) + u'/' : u"/"_s) + QLatin1String(name)))
                << name << " in " << to.toStdString();
    };
    move({from}, folder.filePath(u"to"_s)); // whole
    CFileOpRequest rename(FileOpKind::Rename);
    rename.AddEntry(Entry("to/from"));
    rename.newName = u"renamed"_s;
    EXPECT_EQ(rename.Run(), FileOpResult::Done);
    EXPECT_EQ(Read("to/renamed/full.jpg"), "x");
    move({folder.filePath(u"to/renamed"_s)}, volume.path());
    const QString there = volume.filePath(u"renamed/"_s);
    move({there + u"full.jpg"_s, there + u"below/a.jpg"_s, there + u"short.jpg"_s, there + u"out.jpg"_s,
             there + u"folder"_s},
        folder.path());
}

TEST_F(FileOperationsTest, LinksThatAreNotFoundInTimeAreMendedAfterTheMove)
{
    QDir(folder.path()).mkpath(u"from/below"_s);
    for (const char* name : {"outside.jpg", "from/below/a.jpg", "to/outside.jpg"})
        Write(name, name);
    const QString from = folder.filePath(u"from"_s), to = folder.filePath(u"to/from"_s);
    ASSERT_TRUE(orv::CreateLink(from + u"/below/a.jpg"_s, from + u"/full.jpg"_s)
        && orv::CreateLink(u"a.jpg"_s, from + u"/below/short.jpg"_s)
        && orv::CreateLink(u"../outside.jpg"_s, from + u"/out.jpg"_s));
    {
        const DirEntryRefCountPtr entry = Entry("from");
        CMovingLinks links;
        links.Find(CDirRefTable({entry}), 0ms);
        ASSERT_TRUE(orv::RenameFile(from, to));
        data.EntryRenamed(entry, to);
    }
    EXPECT_TRUE(QTest::qWaitFor(
        [&] { return Read("to/from/full.jpg") == "from/below/a.jpg" && Read("to/from/out.jpg") == "outside.jpg"; }));
    EXPECT_EQ(orv::ReadLinkText(to + u"/below/short.jpg"_s), u"a.jpg"_s);
}

} // namespace
