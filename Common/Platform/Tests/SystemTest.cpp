#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileAssociations.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/NamedLock.h"
#include "Common/Platform/Programs.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/Platform/Tests/SilentDisk.h"
#include "Common/Platform/Volumes.h"

#include <QCoreApplication>
#include <QProcess>
#include <QTemporaryDir>
#include <QThread>

#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/mount.h>
#include <unistd.h>

#include <csignal>
#include <future>
#include <mutex>

using namespace Qt::StringLiterals;
using namespace orv;

namespace {

TEST(NamedLock, DISABLED_Hold)
{
    CNamedMutex lock(u"Test/Instance"_s);
    if (lock.TryLock())
        QThread::sleep(100);
}

TEST(NamedLock, AKilledOwnerGivesItBack)
{
    QProcess other;
    other.start(QCoreApplication::applicationFilePath(),
        {u"--gtest_also_run_disabled_tests"_s, u"--gtest_filter=NamedLock.DISABLED_Hold"_s});
    CNamedMutex lock(u"Test/Instance"_s);
    for (int i = 0; i < 1000 && !FindLockOwner(u"Test/Instance"_s); ++i)
        QThread::msleep(5);
    EXPECT_EQ(FindLockOwner(u"Test/Instance"_s), static_cast<int>(other.processId()));
    EXPECT_FALSE(lock.TryLock());
    other.kill();
    EXPECT_TRUE(lock.Lock(std::chrono::seconds(5)));
    other.waitForFinished();
    lock.Unlock();
    EXPECT_EQ(FindLockOwner(u"Test/Instance"_s), std::nullopt);
}

TEST(NamedLock, ASemaphoreHasItsPlaces)
{
    CNamedSemaphore a(u"places"_s, 2), b(u"places"_s, 2), c(u"places"_s, 2);
    EXPECT_TRUE(a.TryLock() && b.TryLock());
    EXPECT_FALSE(c.TryLock());
    a.Unlock();
    EXPECT_TRUE(c.Lock(std::chrono::milliseconds(0)));
}

TEST(NamedLock, AHomeThatCantBeWrittenHasLocksWhereOnlyItsUserWrites)
{
    const QTemporaryDir runtime;
    const QByteArray home = qgetenv("HOME"), state = qgetenv("XDG_STATE_HOME"), before = qgetenv("XDG_RUNTIME_DIR");
    qputenv("HOME", "/proc/nobody");
    qunsetenv("XDG_STATE_HOME");
    qputenv("XDG_RUNTIME_DIR", runtime.path().toUtf8());
    {
        CNamedMutex first(u"Test/ReadOnly"_s), second(u"Test/ReadOnly"_s);
        EXPECT_TRUE(first.TryLock());
        EXPECT_FALSE(second.TryLock());
        EXPECT_FALSE(QDir(runtime.path()).isEmpty());
    }
    qputenv("HOME", home);
    state.isNull() ? qunsetenv("XDG_STATE_HOME") : qputenv("XDG_STATE_HOME", state);
    before.isNull() ? qunsetenv("XDG_RUNTIME_DIR") : qputenv("XDG_RUNTIME_DIR", before);
}

TEST(Programs, DISABLED_Run)
{
    const CProgramMark mark(u"TestProgram"_s);
    signal(SIGTERM, SIG_IGN); // as one that hangs
    QThread::sleep(mark.IsFirst() ? 100 : 0);
}

TEST(Programs, AreFoundByTheirMarkAndEnded)
{
    const QString file = QCoreApplication::applicationFilePath();
    ASSERT_TRUE(StartProgram(file.mid(file.lastIndexOf(u'/') + 1),
        {u"--gtest_also_run_disabled_tests"_s, u"--gtest_filter=Programs.DISABLED_Run"_s}));
    for (int i = 0; i < 1000 && !FindProgram(u"TestProgram"_s); ++i)
        QThread::msleep(5);
    EXPECT_TRUE(FindProgram(u"TestProgram"_s));
    EXPECT_FALSE(CProgramMark(u"TestProgram"_s).IsFirst());
    EXPECT_TRUE(EndProgram(u"TestProgram"_s, std::chrono::milliseconds(50)));
    EXPECT_FALSE(FindProgram(u"TestProgram"_s));
    EXPECT_EQ(StartProgram(u"NoSuchProgram"_s).error().code, ENOENT);
}

TEST(Programs, WhoHasNoneForAFileIsTold)
{
    const QTemporaryDir folder;
    const auto write = [&](const QString& name, const QByteArray& text) {
        const QString path = folder.path() + u'/' + name;
        EXPECT_TRUE((*OpenFile(path, QIODevice::WriteOnly))->write(text));
        return path;
    };
    QFile::setPermissions(write(u"xdg-open"_s, "#!/bin/sh\nexit $(cat \"$1\")\n"), QFile::ReadOwner | QFile::ExeOwner);
    const QByteArray before = qgetenv("PATH");
    qputenv("PATH", QFile::encodeName(folder.path()) + ':' + before);

    std::vector<QString> toldOf;
    for (const QString& path : {write(u"opens"_s, "0"), write(u"no program \uF7E9"_s, "3"), write(u"it fails"_s, "4"),
             folder.filePath(u"isn't there"_s)})
        OpenWithUserProgram(path, [&toldOf, path] { toldOf.push_back(path.section(u'/', -1)); });
    EXPECT_TRUE(toldOf.empty());
    for (int i = 0; i < 2000 && toldOf.size() < 3; ++i) {
        QThread::msleep(5);
        QCoreApplication::processEvents();
    }
    EXPECT_THAT(toldOf, testing::UnorderedElementsAre(u"no program \uF7E9"_s, u"it fails"_s, u"isn't there"_s));
    qputenv("PATH", before);
}

TEST(Programs, StartAtLoginAsTheDesktopReadsIt)
{
    const QString file = GetKnownFolder(KnownFolder::DesktopSettings) + u"/autostart/MirellTest.desktop"_s;
    ASSERT_TRUE(SetStartAtLogin(u"MirellTest"_s, true, {u"/tray"_s, u"50% of \"a\\b\""_s}));
    EXPECT_TRUE(StartsAtLogin(u"MirellTest"_s));
    EXPECT_TRUE(ReadWholeFile(file)->contains(R"( /tray "50%% of \\"a\\\\b\\"")"));
    for (const QByteArray line : {"Hidden=true\n", "X-GNOME-Autostart-enabled=false\n"}) {
        ASSERT_TRUE(SetStartAtLogin(u"MirellTest"_s, true));
        (*OpenFile(file, QIODevice::WriteOnly | QIODevice::Append))->write(line);
        EXPECT_FALSE(StartsAtLogin(u"MirellTest"_s)) << line.constData();
    }
    EXPECT_TRUE(SetStartAtLogin(u"MirellTest"_s, false));
    EXPECT_TRUE(SetStartAtLogin(u"MirellTest"_s, false));
    EXPECT_FALSE(StartsAtLogin(u"MirellTest"_s));
}

TEST(FileAssociations, ChangeTheirOwnLinesOnly)
{
    const QString list = GetKnownFolder(KnownFolder::DesktopSettings) + u"/mimeapps.list"_s;
    ASSERT_TRUE(MakeDefaultProgram(u"MirellTest"_s, u"Test"_s, {u"image/png"_s})); // no list yet
    EXPECT_TRUE(OpensByDefault(u"MirellTest"_s, u"image/png"_s));

    const auto file = OpenFile(list, QIODevice::WriteOnly);
    (*file)->write("[Default Applications]\nimage/jpeg=other.desktop;\ntext/plain=edit.desktop\n"
                   "[Added Associations]\nimage/png=MirellTest.desktop;\n");
    (*file)->close();
    EXPECT_FALSE(OpensByDefault(u"MirellTest"_s, u"image/png"_s));
    ASSERT_TRUE(MakeDefaultProgram(u"MirellTest"_s, u"Test"_s, {u"image/jpeg"_s}));
    EXPECT_EQ(*ReadWholeFile(list),
        "[Default Applications]\nimage/jpeg=MirellTest.desktop;other.desktop;\ntext/plain=edit.desktop\n"
        "[Added Associations]\nimage/png=MirellTest.desktop;\n");
    ASSERT_TRUE(GiveUpDefaultProgram(u"MirellTest"_s, {u"image/jpeg"_s, u"image/gif"_s}));
    EXPECT_EQ(*ReadWholeFile(list),
        "[Default Applications]\nimage/jpeg=other.desktop;\ntext/plain=edit.desktop\n"
        "[Added Associations]\nimage/png=MirellTest.desktop;\n");
}

TEST(Volumes, EveryPathLiesOnOne)
{
    const auto root = FindVolume(u"/"_s), missing = FindVolume(u"/no such/folder"_s);
    ASSERT_TRUE(root && missing);
    EXPECT_EQ(root->mountPoint, u"/"_s);
    EXPECT_EQ(missing->mountPoint, u"/"_s);
    EXPECT_GE(root->discId.size(), 8);
    EXPECT_EQ(root->discId, FindVolume(u"/"_s)->discId);
    EXPECT_EQ(FindMountPoint(u"/proc/self/fd"_s), u"/proc"_s);
    EXPECT_FALSE(GetVolumes().empty());
    EXPECT_GT(GetDiskSpace(u"/"_s)->total, 0U);
}

TEST(Volumes, ADiskThatIsAwayIsMissedWhereTheSystemPutsIt)
{
    const QTemporaryDir folder;
    const QString table = folder.filePath(u"fstab"_s), disk = folder.filePath(u"My disk"_s);
    const QByteArray line = "LABEL=Photos " + folder.path().toUtf8() + "/My\\040disk ext4 defaults 0 2\n";
    ASSERT_TRUE(ReplaceFile(table, "# disks\n" + line + "proc /proc proc defaults 0 0\nUUID=1 none swap sw 0 0\n"));
    const auto find = [&](const QString& path) { return FindEmptyMountPoint(path, table.toUtf8().constData()); };
    EXPECT_EQ(find(disk + u"/Trips"_s), disk);
    EXPECT_EQ(find(disk + u"s/Trips"_s), QString());
    EXPECT_EQ(find(u"/proc/Trips"_s), QString());

    const auto isAway = [&] { return IsDiskAway(disk + u"/Trips/2026"_s, table.toUtf8().constData()); };
    ASSERT_TRUE(CreateFolders(disk + u"/Trips"_s));
    EXPECT_TRUE(isAway());
    ASSERT_TRUE(ReplaceFile(disk + u"/Trips/a.jpg"_s, "a picture"));
    EXPECT_FALSE(isAway()) << "people have given that disk up";
}

TEST(Volumes, TheWatchTellsWhatComesAndGoes)
{
    const QTemporaryDir folder;
    const QByteArray path = folder.path().toUtf8();
    std::mutex lock; // guards the list
    QStringList events;
    CVolumeWatch watch;
    ASSERT_TRUE(watch.Start([&](const std::vector<Volume>& arrived, const std::vector<Volume>& removed) {
        const std::lock_guard guard(lock);
        for (const Volume& volume : arrived)
            events += u'+' + volume.mountPoint;
        for (const Volume& volume : removed)
            events += u'-' + volume.mountPoint;
    }));
    const auto waitFor = [&](const QString& event) {
        for (int i = 0; i < 1000; ++i, QThread::msleep(5))
            if (const std::lock_guard guard(lock); events.contains(event))
                return true;
        return false;
    };
    if (mount("tmpfs", path.constData(), "tmpfs", 0, "size=64k") != 0)
        GTEST_SKIP() << "this user may not mount";
    EXPECT_TRUE(waitFor(u'+' + folder.path()));
    EXPECT_EQ(FindMountPoint(folder.path() + u"/a/b"_s), folder.path());
    ASSERT_EQ(mount("tmpfs", path.constData(), "tmpfs", 0, "size=64k"), 0); // as who mounts a dead share again
    EXPECT_EQ(std::ranges::count(GetVolumes(), folder.path(), &Volume::mountPoint), 1);
    for (int mounted = 2; mounted > 0; --mounted)
        umount2(path.constData(), MNT_DETACH); // others may be looking at it
    EXPECT_TRUE(waitFor(u'-' + folder.path()));
}

TEST(Volumes, NobodyHasToWaitForADiskThatIsSilent)
{
    SilentDisk disk;
    if (!disk.IsMounted())
        GTEST_SKIP() << "this user may not mount";
    std::stop_source stop;
    auto answer = std::async([&] { return WaitForDisk(disk.Path(), stop.get_token()); });
    EXPECT_TRUE(std::ranges::any_of(GetVolumes(), [&](const Volume& each) { return each.mountPoint == disk.Path(); }));
    EXPECT_TRUE(WaitForDisk(u"/no such/file"_s, stop.get_token()));
    EXPECT_TRUE(AnswersSoon(u"/no such/file"_s));
    EXPECT_FALSE(AnswersSoon(disk.Path()));
    EXPECT_TRUE(IsSilent(disk.Path()));
    EXPECT_EQ(answer.wait_for(std::chrono::milliseconds(50)), std::future_status::timeout);
    stop.request_stop();
    EXPECT_FALSE(answer.get());
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < 50; ++i)
        EXPECT_TRUE(IsSilent(disk.Path() + u'/' + QString::number(i)));
    EXPECT_TRUE(StaysSilent(disk.Path(), stop.get_token()));
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(4)) << "each folder is waited for";

    const QTemporaryDir folder;
    const QByteArray place = folder.path().toUtf8();
    EXPECT_FALSE(StaysSilent(folder.path()));
    ASSERT_EQ(mount(disk.Bytes().constData(), place.constData(), nullptr, MS_BIND, nullptr), 0);
    EXPECT_TRUE(IsSilent(folder.path())) << "what its folder said before counts still";
    umount2(place.constData(), MNT_DETACH);

    EXPECT_FALSE(AwaitVolumes([] { return false; }));
    int patience = 600; // half a minute: other tests have silent disks, too
    EXPECT_TRUE(AwaitVolumes([&] {
        disk.Release(); // it answers at last
        return --patience > 0;
    }));
}

TEST(Volumes, SharesAreNamedAsCatalogsKnowThem)
{
    struct {
        QString source, name;
    } const cases[] = {
        {u"//nas/photos"_s, u"\\\\nas\\photos"_s},
        {u"nas:/export/photos"_s, u"\\\\nas\\export\\photos"_s},
        {u"ann@nas:/home"_s, u"\\\\nas\\home"_s},
    };
    for (const auto& [source, name] : cases) {
        Volume volume;
        volume.source = source;
        volume.type = VolumeType::Remote;
        EXPECT_EQ(ToRootName(volume), name);
    }
}

} // namespace
