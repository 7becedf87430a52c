#include "Common/Catalog/Browse/CDataManager.h"
#include "Products/Mirell/Online/Model/CFolderSync.h"
#include "Products/Mirell/Online/Model/COnlineFile.h"
#include "Products/Mirell/Online/Model/COnlineTransferQueue.h"

#include <QTemporaryDir>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using enum OnlineTransferState;
using testing::ElementsAre;
using Direction = COnlineSyncFolderRec::Direction;

TEST(TransferQueue, GoesOnFromItsFile)
{
    const QTemporaryDir folder;
    QFile package(folder.filePath(u"package.zip"_s));
    ASSERT_TRUE(package.open(QIODevice::WriteOnly) && package.write(QByteArray(100'000, 'x')) == 100'000);
    package.close();
    COnlineTransferEntry entry{.localPath = u"/home/ann/a & ü.jpg"_s,
        .onlinePath = u"//mirell-online-root/u1/"_s + QString(300, u'n'),
        .packagePath = package.fileName(),
        .servicePackage = u"/packages/7"_s,
        .builtFrom = u"20261227190557"_s,
        .blocks = BlockStateArray(2),
        .uploadType = UploadType::Small,
        .replaces = u"20261227190558 7"_s,
        .arrivals = u".arriving/"_s,
        .totalBytes = 100'000,
        .doneBytes = 65'536};
    entry.blocks.MarkDone(0);
    for (const TransferKind kind : {TransferKind::Upload, TransferKind::Download}) {
        COnlineTransferQueue queue(kind);
        for (const OnlineTransferState state : {Transferring, Finished, Failed, Cancelled, Cancelling, Pausing}) {
            entry.state = state;
            queue.Add(entry);
        }
        const QByteArray bytes = queue.ToBytes();
        const auto read = COnlineTransferQueue::FromBytes(kind, bytes);
        ASSERT_TRUE(read && read->size() == 3);
        EXPECT_EQ(read->at(0).state, Paused);
        EXPECT_EQ(read->at(1).state, Failed);
        EXPECT_EQ(read->at(2).localPath, entry.localPath);
        EXPECT_EQ(read->at(2).onlinePath, entry.onlinePath);
        EXPECT_EQ(read->at(2).packagePath, entry.packagePath);
        EXPECT_EQ(read->at(2).builtFrom, entry.builtFrom);
        EXPECT_EQ(read->at(2).replaces, kind == TransferKind::Upload ? entry.replaces : QString());
        EXPECT_EQ(read->at(2).arrivals, kind == TransferKind::Upload ? entry.arrivals : QString());
        EXPECT_TRUE(read->at(2).blocks.IsDone(0) && read->at(2).blocks.IsPending(1));
        EXPECT_FALSE(COnlineTransferQueue::FromBytes(kind, bytes.chopped(1)));
        EXPECT_FALSE(COnlineTransferQueue::FromBytes(kind, QByteArray(50, '\xff')));
    }
    ASSERT_TRUE(package.remove()); // then it is built anew
    entry.state = Paused;
    COnlineTransferQueue queue(TransferKind::Upload);
    queue.Add(entry);
    EXPECT_EQ(COnlineTransferQueue::FromBytes(TransferKind::Upload, queue.ToBytes())->at(0).blocks.GetCount(), 0U);
}

TEST(TransferQueue, GoesOnAboveFourGigabytes)
{
    constexpr int64_t size = 5LL << 30, block = BlockStateArray::BlockSize;
    const QTemporaryDir folder;
    QFile package(folder.filePath(u"film.zip"_s));
    ASSERT_TRUE(package.open(QIODevice::WriteOnly) && package.resize(size)); // without taking room
    COnlineTransferEntry entry{.localPath = u"/home/ann/film.mp4"_s,
        .onlinePath = u"//mirell-online-root/u1/film.mp4"_s,
        .packagePath = package.fileName(),
        .blocks = BlockStateArray(size / block),
        .state = Paused,
        .totalBytes = size,
        .doneBytes = size - block};
    for (size_t done = 1; done < entry.blocks.GetCount(); ++done)
        entry.blocks.MarkDone(done);
    COnlineTransferQueue queue(TransferKind::Upload);
    queue.Add(entry);
    const auto read = COnlineTransferQueue::FromBytes(TransferKind::Upload, queue.ToBytes());
    ASSERT_TRUE(read && read->size() == 1);
    EXPECT_EQ(read->at(0).totalBytes, size);
    EXPECT_EQ(read->at(0).doneBytes, size - block);
    EXPECT_TRUE(package.resize(size - block)); // not the same any more
    EXPECT_EQ(COnlineTransferQueue::FromBytes(TransferKind::Upload, queue.ToBytes())->at(0).doneBytes, 0);
}

TEST(OnlineFiles, GoAlongToAnotherWorkFolder)
{
    const QTemporaryDir folder;
    const QString from = folder.filePath(u"from"_s), to = folder.filePath(u"to/new"_s);
    const QString list = u"/OnlineSyncList-host-443-u1.dat"_s, other = u"/accounts.dat"_s;
    ASSERT_TRUE(WriteOnlineFile(from + list, "pairs") && WriteOnlineFile(from + other, "somebody's own"));
    ASSERT_TRUE(MoveOnlineFiles(from, to));
    EXPECT_EQ(ReadOnlineFile(to + list), "pairs");
    EXPECT_FALSE(QFile::exists(from + list));
    EXPECT_TRUE(QFile::exists(from + other));
    EXPECT_FALSE(MoveOnlineFiles(to, from + other)); // no folder
    EXPECT_TRUE(QFile::exists(to + list));
}

TEST(SyncList, ComesBackFromItsFile)
{
    COnlineSyncList list;
    COnlineSyncFolderRec pair{
        .localPath = u"/home/ann/Rome"_s, .onlinePath = u"Trips/Rome"_s, .direction = Direction::Both, .uploadType = 2};
    EXPECT_EQ(list.Add({.localPath = u"/a"_s}), 1);
    EXPECT_EQ(list.Add(pair), 2);
    list.Remove(1);
    COnlineSyncList read;
    ASSERT_TRUE(read.FromBytes(list.ToBytes()));
    EXPECT_EQ(read.Get(read.FindByOnlinePath(u"Trips/Rome"_s)), pair);
    EXPECT_FALSE(read.FromBytes(list.ToBytes().chopped(2)));
    pair.toldFilms = {u"/home/ann/Rome/a.mov"_s, u"/home/ann/Rome/b.avi"_s};
    pair.kept = {u"day 1/c.jpg"_s};
    list.Update(2, pair);
    list.Add({.localPath = u"/a"_s});
    ASSERT_TRUE(read.FromBytes(list.ToBytes()));
    EXPECT_EQ(read.Get(read.FindByLocalPath(pair.localPath)), pair);
    EXPECT_FALSE(read.FromBytes("damaged"));
    EXPECT_THAT(read.GetIds(), ElementsAre());
}

TEST(SyncList, LetsOneFolderUploadToAnOnlineFolder)
{
    COnlineSyncList list;
    list.Add({.localPath = u"/copy"_s, .onlinePath = u"Trip"_s, .direction = Direction::Down});
    list.Add({.localPath = u"/2024/trip"_s, .onlinePath = u"Trip"_s});
    list.Add({.localPath = u"/2025/trip"_s, .onlinePath = u"trip"_s, .direction = Direction::Both});
    list.Add({.localPath = u"/2025/trip 2"_s, .onlinePath = u"Trip 2"_s});
    std::vector<int> first;
    for (const int id : list.GetIds())
        first.push_back(list.FindFirstUploader(id));
    EXPECT_THAT(first, ElementsAre(1, 2, 2, 4));
}

TEST(FolderSync, TakesOverOnlyWhatIsMissingOrOlder)
{
    const auto items = [](std::initializer_list<std::pair<const char*, int>> files) {
        CFolderSync::Items result;
        for (const auto& [name, seconds] : files) {
            const QString text = QString::fromLatin1(name);
            result[text.toLower()] = {
                .name = text, .path = u'/' + text, .modified = orv::FileTime(int64_t(1e17) + seconds * 10'000'000LL)};
        }
        return result;
    };
    const auto here = items({{"A.JPG", 100}, {"same.jpg", 5}, {"new.jpg", 0}, {"sub/old.jpg", 0}});
    const auto there = items({{"a.jpg", 50}, {"same.jpg", 4}, {"sub/OLD.jpg", 9}, {"gone.jpg", 0}});
    const auto names = [](const auto& transfers) {
        QStringList result;
        for (const auto& [item, name] : transfers)
            result << name;
        return result;
    };
    const struct {
        Direction direction;
        bool mirrors, all;
        QStringList up, down, deletedOnline, deletedHere, older;
    } cases[] = {
        {Direction::Up, false, false, {u"a.jpg"_s, u"new.jpg"_s}, {}, {}, {}, {u"sub/old.jpg"_s}},
        {Direction::Up, true, false, {u"a.jpg"_s, u"new.jpg"_s}, {}, {u"/gone.jpg"_s}, {}, {u"sub/old.jpg"_s}},
        {Direction::Up, false, true, {u"a.jpg"_s, u"new.jpg"_s, u"same.jpg"_s}, {}, {}, {}, {u"sub/old.jpg"_s}},
        {Direction::Down, true, false, {}, {u"gone.jpg"_s, u"sub/old.jpg"_s}, {}, {u"/new.jpg"_s}, {u"a.jpg"_s}},
        {Direction::Both, true, false, {u"a.jpg"_s, u"new.jpg"_s}, {u"gone.jpg"_s, u"sub/old.jpg"_s}, {}, {},
            {u"sub/old.jpg"_s, u"a.jpg"_s}},
    };
    for (const auto& [direction, mirrors, all, up, down, deletedOnline, deletedHere, older] : cases) {
        const auto plan = CFolderSync::Compare({.direction = direction, .mirrors = mirrors}, here, there, all);
        EXPECT_EQ(names(plan.up), up) << int(direction) << mirrors;
        EXPECT_EQ(names(plan.down), down);
        EXPECT_EQ(plan.deletedOnline, deletedOnline);
        EXPECT_EQ(plan.deletedHere, deletedHere);
        EXPECT_EQ(plan.older, older);
    }
}

TEST(UploadPlan, NamesTheFilmsOfAFolderThatAreNotTaken)
{
    const QTemporaryDir folder;
    for (const QString& name : {u"lake.jpg"_s, u"old.mov"_s, u"new.mp4"_s, u"Thumbs.db"_s})
        ASSERT_TRUE(QFile(folder.filePath(name)).open(QIODevice::WriteOnly));
    CDataManager data({});
    const UploadPlan plan = PlanUploads(CDirRefTable({data.GetEntryForPath(folder.path())}),
        {.type = UploadType::Original, .largestVideoMegabytes = -1}, [] { return true; });
    EXPECT_EQ(plan.files.size(), 2U);
    EXPECT_EQ(plan.refused, QStringList(u"old.mov"_s));
}
