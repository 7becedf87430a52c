#include "Common/Platform/Files.h"

#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/CTemporaryFolder.h"
#include "Common/Platform/CVerifiedCopy.h"
#include "Common/Platform/FileCopies.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/FileUse.h"
#include "Common/Platform/Volumes.h"

#include <QDir>
#include <QTemporaryDir>

#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/mount.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <sys/xattr.h>

#include <atomic>
#include <csignal>
#include <thread>

using namespace Qt::StringLiterals;
using namespace orv;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace {

class Files : public testing::Test {
protected:
    QString Path(const QString& name) const { return m_folder.path() + u'/' + name; }
    void Write(const QString& name, QByteArrayView bytes) const
    {
        const auto file = OpenFile(Path(name), QIODevice::WriteOnly);
        ASSERT_TRUE(file) << file.error().message;
        ASSERT_EQ((*file)->write(bytes.data(), bytes.size()), bytes.size());
    }
    QByteArray Read(const QString& name) const { return ReadWholeFile(Path(name)).value_or("(none)"); }
    QStringList Names() const
    {
        QStringList names;
        for (CFolderReader reader(m_folder.path()); reader.Next();)
            names.append(reader.Name());
        names.sort();
        return names;
    }

    const QTemporaryDir m_folder;
};

TEST_F(Files, AnyNameCanBeListedOpenedRenamedAndDeleted)
{
    const std::string bytes = ToFileBytes(m_folder.path()) + "/caf\xE9\\ ";
    const int file = creat(bytes.c_str(), 0600);
    ASSERT_GE(file, 0);
    close(file);

    ASSERT_EQ(Names().size(), 1);
    const QString name = Names().front();
    EXPECT_EQ(GetFileInfo(Path(name))->kind, FileKind::File);
    Write(name, "x");
    EXPECT_EQ(GetFileInfo(Path(name))->size, 1U);
    Write(u"taken"_s, "y");
    EXPECT_EQ(RenameFile(Path(name), Path(u"taken"_s)).error().code, EEXIST);
    EXPECT_TRUE(RenameFile(Path(name), Path(u"taken"_s), IfThere::Replace));
    EXPECT_EQ(Read(u"taken"_s), "x");
    EXPECT_TRUE(DeleteFile(Path(u"taken"_s)));
    EXPECT_EQ(DeleteFile(Path(u"taken"_s)).error().code, ENOENT);
}

TEST_F(Files, DeletingATreeStopsAtLinksAndGoesOnAfterFailures)
{
    QStringList created;
    ASSERT_TRUE(CreateFolders(Path(u"tree/a/b"_s), &created));
    EXPECT_EQ(created.size(), 3);
    Write(u"keep"_s, "k");
    Write(u"tree/a/b/file"_s, "f");
    ASSERT_EQ(symlink("../..", ToFileBytes(Path(u"tree/a/up"_s)).c_str()), 0);
    EXPECT_TRUE(DeleteFolderTree(Path(u"tree"_s)));
    EXPECT_THAT(Names(), UnorderedElementsAre(u"keep"_s));
}

TEST_F(Files, UnfinishedWorkGoesEvenWhenItsProgramWasKilled)
{
    const pid_t killed = fork();
    if (killed == 0) {
        const CTemporaryFolder folder(m_folder.path());
        Write(folder.GetPath().section(u'/', -1) + u"/page.jpg"_s, "x");
        _exit(0);
    }
    ASSERT_EQ(waitpid(killed, nullptr, 0), killed);
    ASSERT_EQ(Names().size(), 1);
    {
        const CTemporaryFolder mine(m_folder.path()), other(m_folder.path());
        EXPECT_EQ(Names().size(), 2);
        EXPECT_FALSE(mine.GetPath().isEmpty() || other.GetPath().isEmpty());
    }
    EXPECT_TRUE(Names().isEmpty());
    EXPECT_EQ(CTemporaryFolder(Path(u"none"_s)).GetError(), ENOENT);
}

TEST_F(Files, WhatAKilledCopyLeavesGoesWhileAnotherIsWritten)
{
    const pid_t killed = fork();
    if (killed == 0) {
        CFileReplacement file(Path(u"a.mov"_s));
        _exit(file.Open() && file.Write("half") ? 0 : 1);
    }
    int status = 1;
    ASSERT_EQ(waitpid(killed, &status, 0), killed);
    ASSERT_EQ(status, 0);
    CFileReplacement other(Path(u"b.mov"_s));
    ASSERT_TRUE(other.Open());
    const auto count = [&] { return QDir(m_folder.path()).count() - 2; }; // those that no list shows, too
    ASSERT_EQ(count(), 2);
    RemoveUnfinishedFiles(m_folder.path(), std::chrono::hours(24), std::chrono::seconds(0));
    EXPECT_EQ(count(), 1);
    EXPECT_TRUE(other.Commit());
    EXPECT_THAT(Names(), UnorderedElementsAre(u"b.mov"_s));
}

TEST_F(Files, WhoBeginsToWriteWhileWeAskIfSomebodyDoesEndsNobody)
{
    Write(u"a.jpg"_s, "picture");
    const std::jthread writer([&](const std::stop_token& stop) {
        while (!stop.stop_requested())
            static_cast<void>(OpenFile(Path(u"a.jpg"_s), QIODevice::ReadWrite));
    });
    const auto begin = std::chrono::steady_clock::now();
    while (std::chrono::steady_clock::now() - begin < std::chrono::milliseconds(500))
        static_cast<void>(IsBeingWritten(Path(u"a.jpg"_s)));
}

TEST_F(Files, TheTrashKeepsFilesOfTheSameName)
{
    for (const char* content : {"1", "2"}) {
        Write(u"a b.jpg"_s, content);
        const Result<> moved = MoveToTrash(Path(u"a b.jpg"_s));
        if (!moved && moved.error().code == ENOTSUP)
            GTEST_SKIP() << "no trash on this volume";
        ASSERT_TRUE(moved) << moved.error().message;
    }
    EXPECT_TRUE(Names().isEmpty());
}

TEST_F(Files, TheTrashOfAnotherVolumeKnowsThePlaceBehindALink)
{
    const QTemporaryDir disk(u"/dev/shm/XXXXXX"_s);
    const QString mountPoint = u"/dev/shm"_s, below = disk.path().mid(mountPoint.size() + 1);
    if (!disk.isValid() || FindMountPoint(disk.path()) != mountPoint || FindMountPoint(m_folder.path()) == mountPoint)
        GTEST_SKIP() << "no second volume";
    ASSERT_TRUE(CreateFolders(disk.path() + u"/Rome"_s));
    ASSERT_EQ(symlink(ToFileBytes(disk.path()).c_str(), ToFileBytes(Path(u"Pictures"_s)).c_str()), 0);
    const QString name = below + u".jpg"_s;
    Write(u"Pictures/Rome/"_s + name, "x");
    const Result<> moved = MoveToTrash(Path(u"Pictures/Rome/"_s + name));
    ASSERT_TRUE(moved) << moved.error().message;

    const QString trash = mountPoint + u"/.Trash-"_s + QString::number(getuid());
    const QString note = trash + u"/info/"_s + name + u".trashinfo"_s;
    EXPECT_THAT(ReadWholeFile(note).value_or(QByteArray()).toStdString(),
        testing::HasSubstr("\nPath=" + ToFileBytes(below + u"/Rome/"_s + name) + '\n'));
    EXPECT_TRUE(DeleteFile(note));
    EXPECT_TRUE(DeleteFile(trash + u"/files/"_s + name));
}

TEST_F(Files, ADriveThatIsTakenAwayGetsNoTrashOnTheDiskBelowIt)
{
    const QByteArray drive = m_folder.path().toUtf8();
    for (int round = 0; round < 5; ++round) {
        if (mount("drive", drive.constData(), "tmpfs", 0, nullptr) != 0)
            GTEST_SKIP() << "this user may not mount";
        for (int i = 0; i < 200; ++i)
            Write(QString::number(i), "x");
        std::atomic<int> next = 0;
        std::vector<std::jthread> threads;
        for (int i = 0; i < 4; ++i)
            threads.emplace_back([&] {
                while (MoveToTrash(Path(QString::number(next++)))) { }
            });
        while (next < 4)
            std::this_thread::yield();
        umount2(drive.constData(), MNT_DETACH);
        threads.clear();
        ASSERT_THAT(QDir(m_folder.path()).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot), IsEmpty());
    }
}

TEST_F(Files, ReplacementKeepsWhatBelongsToTheFile)
{
    Write(u"a.jpg"_s, "old");
    const std::string path = ToFileBytes(Path(u"a.jpg"_s));
    chmod(path.c_str(), 0640);
    const bool hasAttributes = setxattr(path.c_str(), "user.tag", "sea", 3, 0) == 0;
    ASSERT_TRUE(SetModifiedTime(Path(u"a.jpg"_s), FileTime(132'000'000'000'000'001)));
    ASSERT_EQ(symlink("a.jpg", ToFileBytes(Path(u"link.jpg"_s)).c_str()), 0);

    CFileReplacement file(Path(u"link.jpg"_s));
    file.KeepTimes();
    ASSERT_TRUE(file.Open());
    EXPECT_THAT(Names(), UnorderedElementsAre(u"a.jpg"_s, u"link.jpg"_s)); // the new one isn't anybody's yet
    ASSERT_TRUE(file.Write("new"));
    EXPECT_EQ(Read(u"a.jpg"_s), "old");
    ASSERT_TRUE(file.Commit());

    EXPECT_EQ(Read(u"a.jpg"_s), "new");
    EXPECT_TRUE(GetFileInfo(Path(u"link.jpg"_s))->isLink);
    EXPECT_EQ(GetFileInfo(Path(u"a.jpg"_s))->modified, FileTime(132'000'000'000'000'001));
    struct stat data = {};
    stat(path.c_str(), &data);
    EXPECT_EQ(data.st_mode & 07777, 0640U);
    char tag[8] = {};
    EXPECT_EQ(getxattr(path.c_str(), "user.tag", tag, sizeof tag), hasAttributes ? 3 : -1);
}

TEST_F(Files, AFailedReplacementLeavesTheOriginalAndNothingElse)
{
    const auto fails = [&](const char* what, int code, const std::function<Result<>(CFileReplacement&)>& steps) {
        SCOPED_TRACE(what);
        Write(u"a.jpg"_s, "old");
        {
            CFileReplacement file(Path(u"a.jpg"_s));
            ASSERT_TRUE(file.Open());
            const Result<> done = steps(file);
            ASSERT_FALSE(done);
            EXPECT_EQ(done.error().code, code) << done.error().message;
        }
        EXPECT_EQ(Read(u"a.jpg"_s).left(3), "old");
        EXPECT_THAT(Names(), UnorderedElementsAre(u"a.jpg"_s));
    };
    fails("given up", EIO,
        [](CFileReplacement& file) { return file.Write("half") ? Result<>(Failure("", EIO)) : Result<>(); });
    fails("changed by somebody else", ESTALE, [&](CFileReplacement& file) {
        Write(u"a.jpg"_s, "older");
        return file.Write("new") ? file.Commit() : Result<>();
    });
    fails("changed by somebody else while the person is asked about the original", ESTALE, [&](CFileReplacement& file) {
        file.BeforeRename([this]() -> Result<> {
            Write(u"a.jpg"_s, "older");
            return {};
        });
        return file.Commit();
    });
    fails("no copy of the original", ENOSPC, [](CFileReplacement& file) {
        file.BeforeRename([]() -> Result<> { return Failure("", ENOSPC); });
        return file.Commit();
    });
    fails("disk full, and the caller goes on", EIO, [](CFileReplacement& file) {
        signal(SIGXFSZ, SIG_IGN);
        rlimit limit = {};
        getrlimit(RLIMIT_FSIZE, &limit);
        const rlimit small = {1000, limit.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
        const bool written = file.Write(QByteArray(5000, 'x')).has_value();
        setrlimit(RLIMIT_FSIZE, &limit);
        EXPECT_FALSE(written);
        return file.Commit();
    });
}

TEST_F(Files, ThreadsReplaceAFileOneAfterTheOther)
{
    Write(u"count"_s, "0");
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([this] {
            for (int n = 0; n < 10; ++n) {
                CFileReplacement file(Path(u"count"_s));
                ASSERT_TRUE(file.Open());
                ASSERT_TRUE(file.Write(QByteArray::number(Read(u"count"_s).toInt() + 1)));
                ASSERT_TRUE(file.Commit());
            }
        });
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_EQ(Read(u"count"_s), "40");
}

TEST_F(Files, VerifiedCopiesAppearTogetherOrNotAtAll)
{
    enum class Mishap { None, Changed, Taken };
    for (const Mishap mishap : {Mishap::None, Mishap::Changed, Mishap::Taken}) {
        SCOPED_TRACE(int(mishap));
        CVerifiedCopy copy({Path(u"backup"_s), Path(u"picture"_s)});
        ASSERT_TRUE(copy.Open());
        for (int i = 0; i < 3; ++i)
            ASSERT_TRUE(copy.Write(QByteArray(5 << 20, char('a' + i))));
        if (mishap == Mishap::Changed) { // as a bad disk does
            const auto file = OpenFile(copy.GetTemporaryPaths().last(), QIODevice::ReadWrite);
            ASSERT_TRUE(file && (*file)->seek(7'000'000) && (*file)->putChar('x'));
        }
        if (mishap == Mishap::Taken)
            Write(u"picture"_s, "another");
        const Result<> done = copy.Commit(FileTime(132'000'000'000'000'000));
        EXPECT_EQ(done ? 0 : done.error().code,
            mishap == Mishap::None        ? 0
                : mishap == Mishap::Taken ? EEXIST
                                          : EBADMSG);
        if (mishap == Mishap::None) {
            EXPECT_EQ(
                Read(u"picture"_s), QByteArray(5 << 20, 'a') + QByteArray(5 << 20, 'b') + QByteArray(5 << 20, 'c'));
            EXPECT_EQ(Read(u"backup"_s), Read(u"picture"_s));
            EXPECT_EQ(*HashFileOnDisk(Path(u"backup"_s)), copy.GetHash());
            ASSERT_TRUE(DeleteFile(Path(u"backup"_s)) && DeleteFile(Path(u"picture"_s)));
        } else {
            EXPECT_FALSE(FileExists(Path(u"backup"_s)));
            EXPECT_EQ(FileExists(Path(u"picture"_s)), mishap == Mishap::Taken);
        }
    }
}

TEST_F(Files, CopiesAreWholeOrAbsent)
{
    const QByteArray content(20 << 20, 'p');
    Write(u"a"_s, content);
    ASSERT_TRUE(SetModifiedTime(Path(u"a"_s), FileTime(132'000'000'000'000'000)));
    EXPECT_EQ(
        CopyFile(Path(u"a"_s), Path(u"b"_s), IfThere::Fail, [](uint64_t) { return false; }).error().code, ECANCELED);
    EXPECT_THAT(Names(), UnorderedElementsAre(u"a"_s));
    uint64_t done = 0;
    ASSERT_TRUE(CopyFile(Path(u"a"_s), Path(u"b"_s), IfThere::Fail, [&](uint64_t now) { return (done = now) > 0; }));
    EXPECT_EQ(done, 20U << 20);
    EXPECT_EQ(Read(u"b"_s), content);
    EXPECT_EQ(GetFileInfo(Path(u"b"_s))->modified, FileTime(132'000'000'000'000'000));
    EXPECT_EQ(CopyFile(Path(u"a"_s), Path(u"b"_s)).error().code, EEXIST);
    EXPECT_FALSE(CopyFilesOf(Path(u"a folder that can't be read"_s), Path(u""_s)));
}

TEST_F(Files, NewFilesOfManyThreadsGetTheUsualRights)
{
    const mode_t before = umask(027);
    {
        std::vector<std::jthread> threads;
        for (int i = 0; i < 8; ++i)
            threads.emplace_back([this, i] {
                for (int n = 0; n < 8; ++n)
                    EXPECT_TRUE(ReplaceFile(Path(QString::number(i * 8 + n)), "new"));
            });
    }
    EXPECT_EQ(umask(before), 027U);
    for (const QString& name : Names()) {
        struct stat data = {};
        stat(ToFileBytes(Path(name)).c_str(), &data);
        EXPECT_EQ(data.st_mode & 07777, 0640U);
    }
}

TEST_F(Files, ANewFileHarmsNoOther)
{
    Write(u"a"_s, "precious");
    Write(u"b"_s, "new");
    Write(u"ORVabc123.tmp"_s, "mine");
    ASSERT_TRUE(SetModifiedTime(Path(u"ORVabc123.tmp"_s), FileTime(132'000'000'000'000'000)));
    ASSERT_TRUE(CreateLink(u"a"_s, Path(u"link"_s)));
    ASSERT_TRUE(CreateLink(u"nothing"_s, Path(u"broken"_s)));
    for (const QString& taken : {u"a"_s, u"link"_s, u"broken"_s}) {
        CFileReplacement file(Path(taken));
        ASSERT_TRUE(file.Open());
        const Result<> done = file.Commit(IfThere::Fail);
        EXPECT_EQ(done ? 0 : done.error().code, EEXIST);
    }
    ASSERT_TRUE(CopyFile(Path(u"b"_s), Path(u"link"_s), IfThere::Replace));
    EXPECT_EQ(Read(u"link"_s), "new");
    EXPECT_EQ(Read(u"a"_s), "precious");
    EXPECT_THAT(Names(), testing::Contains(u"ORVabc123.tmp"_s));
}

TEST_F(Files, NobodyWaitsForAPipe)
{
    ASSERT_EQ(mkfifo(ToFileBytes(Path(u"p.jpg"_s)).c_str(), 0600), 0);
    EXPECT_FALSE(ReadWholeFile(Path(u"p.jpg"_s)));
    EXPECT_FALSE(CopyFile(Path(u"p.jpg"_s), Path(u"q.jpg"_s)));
}

} // namespace
