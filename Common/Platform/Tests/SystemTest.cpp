#include "Common/Platform/NamedLock.h"
#include "Common/Platform/Volumes.h"

#include <QCoreApplication>
#include <QProcess>
#include <QThread>

#include <gmock/gmock.h>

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
