#include "Common/Platform/FileCopies.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Utils/PathUtils.h"
#include "Products/Mirell/Sync/Engine/CSyncEngine.h"

using namespace Qt::StringLiterals;
using testing::ElementsAre;

namespace {

class FolderSync : public testing::Test {
protected:
    FolderSync()
    {
        settings.source = m_folder.filePath(u"Pictures"_s);
        settings.destination = m_folder.filePath(u"Backup"_s);
        settings.destinationVolume = GetVolumeSignature(settings.destination);
        Write(u"Pictures/a.jpg"_s, "first");
        Write(u"Pictures/Trip 100% #1/b \"x\".jpg"_s, "second");
    }
    void Write(const QString& path, const QByteArray& contents, int secondsAgo = 100)
    {
        const QString file = m_folder.filePath(path);
        ASSERT_TRUE(orv::CreateFolders(orv::GetParentPath(file)));
        (*orv::OpenFile(file, QIODevice::WriteOnly | QIODevice::Truncate))->write(contents);
        ASSERT_TRUE(orv::SetModifiedTime(file, orv::FileTime(int64_t(m_now) - secondsAgo * 10'000'000LL)));
    }
    [[nodiscard]] QByteArray Read(const QString& path) const
    {
        return orv::ReadWholeFile(m_folder.filePath(path)).value_or("missing");
    }
    SyncReport Run(CSyncEngine::Host host = {}) { return CSyncEngine(settings, std::move(host)).Run(); }

    QTemporaryDir m_folder;
    const orv::FileTime m_now = orv::GetFileInfo(m_folder.path())->modified;
    SyncJobSettings settings;
};

TEST_F(FolderSync, CopiesWhatIsNewAndDeletesNothing)
{
    Write(u"Backup/only there.jpg"_s, "kept");
    ASSERT_TRUE(orv::CreateFolders(m_folder.filePath(u"Pictures/Empty"_s)));
    ASSERT_TRUE(orv::CreateLink(u"a.jpg"_s, m_folder.filePath(u"Pictures/link.jpg"_s)));
    const SyncReport first = Run();
    EXPECT_EQ(first.failure, u""_s);
    EXPECT_EQ(std::pair(first.copied, first.problems.size()), std::pair(3, size_t(0)));
    EXPECT_EQ(Read(u"Backup/Trip 100% #1/b \"x\".jpg"_s), "second");
    EXPECT_EQ(Read(u"Backup/only there.jpg"_s), "kept");
    EXPECT_TRUE(orv::IsFolder(m_folder.filePath(u"Backup/Empty"_s)));
    EXPECT_EQ(*orv::ReadLinkText(m_folder.filePath(u"Backup/link.jpg"_s)), u"a.jpg"_s);

    const SyncReport second = Run();
    EXPECT_EQ(std::pair(second.copied, second.unchanged), std::pair(0, 3));
}

TEST_F(FolderSync, TreatsCopiesThatDifferAsItWasTold)
{
    const auto reset = [&] {
        Write(u"Pictures/a.jpg"_s, "changed");
        Write(u"Backup/a.jpg"_s, "older", 1000);
        Write(u"Pictures/c.jpg"_s, "mine");
        Write(u"Backup/c.jpg"_s, "edited there", 10);
    };
    const auto results = [&] { return std::pair(Read(u"Backup/a.jpg"_s), Read(u"Backup/c.jpg"_s)); };
    using Pair = std::pair<QByteArray, QByteArray>;

    reset(); // nobody is there
    SyncReport report = Run();
    EXPECT_EQ(results(), Pair("older", "edited there"));
    EXPECT_EQ(report.left.size(), 2);

    settings.replacesOlder = true;
    EXPECT_EQ(Run().left.size(), 1);
    EXPECT_EQ(results(), Pair("changed", "edited there"));

    reset();
    settings.replacesOlder = false;
    QStringList asked;
    const auto ask = [&](const QString& source, const QString&, int) {
        asked << orv::GetFileNamePart(source);
        return asked.size() == 1 ? SyncAnswer::Replace : SyncAnswer::Stop;
    };
    report = Run({.ask = ask});
    EXPECT_EQ(asked.size(), 2);
    EXPECT_TRUE(report.wasStopped);
    EXPECT_EQ(report.left.size(), 1);

    reset();
    settings.conflict = SyncConflict::Replace;
    EXPECT_EQ(Run().copied, 2);
    EXPECT_EQ(results(), Pair("changed", "mine"));
}

TEST_F(FolderSync, TellsEqualContentsFromADate)
{
    Write(u"Backup/a.jpg"_s, "first", 5000);
    EXPECT_EQ(Run().copied, 1);
    EXPECT_EQ(orv::GetFileInfo(m_folder.filePath(u"Backup/a.jpg"_s))->modified,
        orv::GetFileInfo(m_folder.filePath(u"Pictures/a.jpg"_s))->modified);
}

TEST_F(FolderSync, RefusesWhatWouldGoWrong)
{
    const SyncJobSettings good = settings;
    const auto refuses = [&](auto change) {
        settings = good;
        change();
        return !Run().failure.isEmpty();
    };
    EXPECT_TRUE(refuses([&] { ++settings.destinationVolume; }));
    EXPECT_TRUE(refuses([&] { settings.destination = settings.source + u"/Backup"_s; }));
    EXPECT_TRUE(refuses([&] { settings.destination = m_folder.path(); }));
    EXPECT_TRUE(refuses([&] { settings.source = m_folder.filePath(u"missing"_s); }));
    EXPECT_TRUE(refuses([&] {
        settings.source = m_folder.filePath(u"Unmounted"_s);
        ASSERT_TRUE(orv::CreateFolders(settings.source));
    }));
    EXPECT_FALSE(orv::FileExists(good.destination));
}

TEST_F(FolderSync, GoesOnBesideWhatIsInTheWay)
{
    Write(u"Backup/Trip 100% #1"_s, "a file");
    ASSERT_TRUE(orv::CreateFolders(m_folder.filePath(u"Backup/a.jpg"_s)));
    Write(u"Pictures/z.jpg"_s, "last");
    const SyncReport report = Run();
    EXPECT_EQ(report.problems.size(), 2U);
    EXPECT_EQ(Read(u"Backup/z.jpg"_s), "last");
}

TEST(SyncJob, KeepsItsSettingsAsCatalogsDo)
{
    const SyncJobSettings settings{.conflict = SyncConflict::Replace,
        .source = orv::FromFileBytes("/home/anna/Pic\xFFtures\n2%"),
        .destination = u"/media/\U0001F4F7"_s,
        .replacesOlder = true,
        .destinationVolume = 0x80000000};
    const QByteArray block = settings.ToBlock();
    ASSERT_EQ(block.size(), 1584);
    EXPECT_EQ(block.sliced(0, 6), QByteArray("\x02\0\0\0/\0", 6));
    EXPECT_EQ(block.sliced(1568, 16), QByteArray("\1\0\0\0\0\0\0\0\0\0\0\0\0\0\0\x80", 16));
    EXPECT_EQ(SyncJobSettings::FromBlock(block)->source, settings.source);

    ASSERT_TRUE(WriteSyncFile(u"Second disk"_s, settings));
    QString name;
    const auto read = ReadSyncFile(u"Second disk.ini"_s, &name);
    ASSERT_TRUE(read);
    EXPECT_EQ(read->ToBlock(), block);
    EXPECT_EQ(name, u"Second disk"_s);
    EXPECT_TRUE(HasSyncFile(u"second DISK"_s));
    EXPECT_FALSE(ReadSyncFile(u"../Sync/Second disk.ini"_s));
    EXPECT_EQ(CleanSyncName(u"a/b:c\n\U0001F4F7"_s), u"abc\U0001F4F7"_s);
    EXPECT_EQ(CleanSyncName(QString(300, u'ж')).toUtf8().size(), 80);
    EXPECT_TRUE(DeleteSyncFile(u"Second disk"_s));
}

} // namespace
