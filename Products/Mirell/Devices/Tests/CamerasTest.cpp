// Cameras: a folder plays one, with the driver that real ones have, too.
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/Files.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/RegKey.h"
#include "Products/Mirell/Devices/Cameras/CWPDDeviceManager.h"

#include <QDir>

#include <cerrno>
#include <csignal>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

class CamerasTest : public testing::Test {
protected:
    CamerasTest()
    {
        QDir(m_folder.path()).mkpath(u"DCIM/100CANON"_s);
        Put(u"DCIM/100CANON/IMG_0001.JPG"_s, QByteArray(9'000'000, 'a') + "end");
        Put(u"DCIM/100CANON/a\\..\\up.jpg"_s, "leads nowhere");
        Put(u"DCIM/100CANON/Grüße #1%.jpg"_s, "b");
    }
    void Put(const QString& name, const QByteArray& contents)
    {
        ASSERT_TRUE(orv::ReplaceFile(m_folder.filePath(name), contents));
    }
    [[nodiscard]] CWPDDevice::Identity Identity() const
    {
        return {u"id"_s, u"Camera"_s, "Directory Browse", "disk:" + m_folder.path().toStdString()};
    }
    static QByteArray Read(CWPDDevice& device, const QString& path)
    {
        const auto file = device.OpenResource(path);
        return file ? (*file)->readAll() : QByteArray::fromStdString(file.error().message);
    }

    QTemporaryDir m_folder;
};

// The one that was started last. Former ones may still be listed, with higher numbers: those begin anew at some point.
pid_t FindHelper()
{
    std::pair<qint64, pid_t> last; // when it was started
    for (const QString& process : QDir(u"/proc"_s).entryList(QDir::Dirs)) {
        QFile status(u"/proc/%1/stat"_s.arg(process));
        if (process.toInt() > 0 && status.open(QFile::ReadOnly))
            if (const QByteArray line = status.readAll(); line.contains("(orv-device)"))
                if (const auto fields = line.split(')').last().split(' '); fields.value(2).toInt() == getpid())
                    last = std::max(last, {fields.value(20).toLongLong(), process.toInt()});
    }
    return last.second;
}

} // namespace

TEST_F(CamerasTest, ListsReadsAndDeletes)
{
    CWPDDevice device(Identity());
    const auto items = device.EnumerateChildren(u"DCIM/100CANON"_s);
    ASSERT_TRUE(items) << items.error().message;
    ASSERT_EQ((*items)->items.size(), 3U);
    for (const CWPDDevice::Item& item : (*items)->items) {
        EXPECT_FALSE(item.name.contains(u'/') || item.name.contains(u'\\'));
        if (item.deviceName.ends_with("up.jpg"))
            EXPECT_EQ(Read(device, u"DCIM/100CANON/"_s + item.name), "leads nowhere");
    }
    EXPECT_EQ(Read(device, u"DCIM/100CANON/Grüße #1%.jpg"_s), "b");
    const QByteArray large = Read(device, u"DCIM/100CANON/IMG_0001.JPG"_s);
    EXPECT_EQ(large.size(), 9'000'003);
    EXPECT_TRUE(large.endsWith("aend"));
    EXPECT_EQ(device.GetObject(u"DCIM/100CANON/none.jpg"_s).error().code, ENOENT);

    EXPECT_TRUE(device.DeleteObject(u"DCIM/100CANON/IMG_0001.JPG"_s));
    EXPECT_FALSE(QFile::exists(m_folder.filePath(u"DCIM/100CANON/IMG_0001.JPG"_s)));
    EXPECT_EQ(device.GetObject(u"DCIM/100CANON/IMG_0001.JPG"_s).error().code, ENOENT);
}

TEST_F(CamerasTest, ReadsAnotherPictureThatHasGotTheName)
{
    CWPDDevice device(Identity());
    const QString name = u"DCIM/100CANON/Grüße #1%.jpg"_s;
    EXPECT_EQ(Read(device, name), "b");
    Put(name, "c");
    ASSERT_TRUE(orv::SetModifiedTime(m_folder.filePath(name), orv::ToFileTime(timespec{1'000'000'000, 0})));
    std::this_thread::sleep_for(3s); // a listing counts as new for so long
    ASSERT_TRUE(device.EnumerateChildren(u"DCIM/100CANON"_s, CWPDDevice::Listing::IsNew));
    EXPECT_EQ(Read(device, name), "c");
}

TEST_F(CamerasTest, ReadsAFileOfWhichTheDeviceTellsNoSize)
{
    CWPDDevice device(Identity());
    const QString name = u"DCIM/100CANON/unknown.jpg"_s;
    Put(name, {});
    const auto item = device.GetObject(name);
    ASSERT_TRUE(item && item->info.size == 0);
    Put(name, "all of it"); // for the device it still has no size
    EXPECT_EQ(Read(device, name), "all of it");
}

TEST_F(CamerasTest, ADriverThatHangsOrCrashesCostsOneQuestion)
{
    CDeviceProcess process(
        std::move(orv::CPacket().Put(orv::DeviceCall::OpenCamera).PutText(Identity().model).PutText(Identity().port)));
    const orv::CPacket list = std::move(
        orv::CPacket().Put(orv::DeviceCall::ListFolder).PutText(std::string_view("/DCIM")).Put(uint32_t(0)));
    for (const int signal : {SIGSTOP, SIGSEGV}) {
        ASSERT_TRUE(process.Ask(list));
        const pid_t helper = FindHelper();
        ASSERT_GT(helper, 0);
        kill(helper, signal);
        process.SetPatience(1s);
        const auto failed = process.Ask(list);
        process.SetPatience(30s); // a busy machine starts the next one slowly
        ASSERT_FALSE(failed);
        EXPECT_EQ(failed.error().code, orv::DeviceDriverFailed);
    }
    EXPECT_TRUE(process.Ask(list));
}

TEST_F(CamerasTest, ComesAndGoesWithItsFolderAndIsReadLikeOne)
{
    const QString folder = m_folder.path(), away = folder + u"-away"_s;
    orv::RegKey(orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath))
        .SetString(u"CameraPorts"_s, u"Directory Browse=disk:"_s + folder);
    CWPDDeviceManager& manager = CWPDDeviceManager::Get();
    static const bool isKnown = (CWPDDeviceManager::Start(), true);
    ASSERT_TRUE(isKnown);
    std::atomic<int> arrived = 0, removed = 0;
    manager.Watch([&](const auto& came, const auto& went) {
        arrived += int(came.size());
        removed += int(went.size());
    });
    manager.WaitForFirstLook();
    const auto storages = manager.GetStorages();
    ASSERT_EQ(storages.size(), 1U);
    const QString picture = storages[0].path + u"/DCIM/100CANON/Grüße #1%.jpg"_s;
    EXPECT_TRUE(orv::IsFolder(storages[0].path + u"/DCIM"_s));
    const QString copy = m_folder.filePath(u"copy.jpg"_s);
    ASSERT_TRUE(orv::CopyFile(picture, copy));
    EXPECT_EQ(orv::ReadWholeFile(copy).value_or(QByteArray()), "b");
    EXPECT_EQ(orv::GetFileInfo(copy)->modified, orv::GetFileInfo(picture)->modified);
    EXPECT_FALSE(orv::OpenFile(picture, QIODevice::WriteOnly));

    const CWPDDevice::Identity identity = manager.FindDevice(picture)->GetIdentity();
    EXPECT_TRUE(manager.IsPluggedIn(identity));
    ASSERT_TRUE(QDir().rename(folder, away));
    EXPECT_FALSE(manager.IsPluggedIn(identity)); // at once
    EXPECT_TRUE(QTest::qWaitFor([&] { return removed == 1; }, 20'000));
    EXPECT_FALSE(orv::FileExists(picture));
    ASSERT_TRUE(QDir().rename(away, folder));
    EXPECT_TRUE(QTest::qWaitFor([&] { return arrived == 2; }, 20'000));
    EXPECT_TRUE(orv::FileExists(picture));
    manager.StopWatching();
}

TEST_F(CamerasTest, OfTwoWithOneNameEachKeepsItsPaths)
{
    QStringList ports;
    for (const QString& owner : {u"Ann"_s, u"Ben"_s}) {
        QDir(m_folder.path()).mkpath(owner + u"/EOS"_s);
        Put(owner + u"/EOS/IMG_0001.JPG"_s, owner.toUtf8());
        ports << u"Directory Browse=disk:"_s + m_folder.filePath(owner + u"/EOS"_s);
    }
    orv::RegKey(orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath))
        .SetString(u"CameraPorts"_s, ports.join(u'\n'));
    CWPDDeviceManager& manager = CWPDDeviceManager::Get();
    const auto count = [&] { return manager.GetStorages().size(); };
    manager.Watch({});
    ASSERT_TRUE(QTest::qWaitFor([&] { return count() == 2; }, 20'000));
    const auto second = manager.GetStorages()[1];
    ASSERT_TRUE(QDir(m_folder.path()).rename(u"Ann/EOS"_s, u"Ann/away"_s));
    ASSERT_TRUE(QTest::qWaitFor([&] { return count() == 1; }, 20'000));
    EXPECT_EQ(manager.GetStorages()[0].path, second.path);
    const auto picture = manager.Open(second.path + u"/IMG_0001.JPG"_s);
    ASSERT_TRUE(picture);
    EXPECT_EQ((*picture)->readAll(), "Ben");
    manager.StopWatching();
}
