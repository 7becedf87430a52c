#include "Common/Messaging/ReceivedFiles.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/RegKey.h"
#include "tray/MobileSync/Transfer/CMobileSyncFileSetFinalizer.h"
#include "tray/MobileSync/Transfer/CReceivePermissions.h"

#include <QDirIterator>

#include <gmock/gmock.h>

#include <thread>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class Receiving : public testing::Test {
protected:
    void SetUp() override { ASSERT_TRUE(orv::CreateFolders(m_root)); }

    const QTemporaryDir m_home;
    const QString m_root = m_home.path() + u"/sync"_s;
    const std::shared_ptr<CIncomingFolder> m_incoming = std::make_shared<CIncomingFolder>(m_root);

    void Write(const QString& way, const QByteArray& text) const
    {
        ASSERT_TRUE(orv::CreateFolders(orv::GetParentPath(m_root + u'/' + way)));
        ASSERT_TRUE(orv::ReplaceFile(m_root + u'/' + way, text));
    }
    [[nodiscard]] QStringList Files(const QString& folder) const // "way: text"
    {
        QStringList found;
        for (QDirIterator it(folder, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories); it.hasNext();) {
            const QString path = it.next();
            if (!path.endsWith(u".trashinfo"_s))
                found << path.mid(folder.size() + 1) + u": "_s
                        + QString::fromUtf8(orv::ReadWholeFile(path).value_or(QByteArray()));
        }
        found.sort();
        return found;
    }
    [[nodiscard]] QStringList Received() const { return Files(m_root); }
    [[nodiscard]] static QString Trash() { return orv::LocalDataPath(u"Trash/files"_s); }

    struct File {
        QString name;
        QByteArray bytes;
        Representation representation = Representation::Current;
        uint32_t burst = 0;
        bool represents = false;
    };

    // A whole set in one chunk for each file; answers the last code.
    SyncCode Send(CollisionResolution resolution, const std::vector<File>& files,
        std::map<uint32_t, CollisionOutcome>* collisions = nullptr) const
    {
        CMobileSyncFileSet set(m_incoming, resolution);
        FileSetChunkResult result;
        for (uint32_t number = 1; number <= files.size(); ++number) {
            const File& file = files[number - 1];
            const FileTransferChunkMetadata metadata{.fileName = file.name,
                .fileNum = number,
                .chunkNum = 1,
                .fileSize = static_cast<uint64_t>(file.bytes.size()),
                .fileCount = static_cast<uint32_t>(files.size()),
                .chunkCount = 1,
                .representation = file.representation,
                .burstFrameIndex = file.burst,
                .representativeFrame = file.represents};
            if (const SyncCode code = set.AddFileMetadata(metadata); code != SyncCode::Success)
                return code;
            ChunkInProgress chunk;
            if (const SyncCode code = set.WriteChunk(metadata, chunk, file.bytes, true, result);
                code != SyncCode::Success)
                return code;
        }
        EXPECT_TRUE(result.isSetComplete);
        const SyncCode code
            = result.isFileSkipped ? SyncCode::Success : CMobileSyncFileSetFinalizer(set).Finalize(result.collisions);
        if (collisions)
            *collisions = result.collisions;
        return code;
    }
};

TEST_F(Receiving, RefusesNamesThatLeadOutOrCouldDoHarm)
{
    const struct {
        QString path, name, suffix, target; // no target: refused
        SyncCode code = SyncCode::Success;
    } cases[] = {
        {u"2024/05"_s, u"IMG_1.JPG"_s, u"-a"_s, u"2024/05/IMG_1-a.JPG"_s},
        {u"/2024\\05/"_s, u"a?b.jpg"_s, {}, u"2024/05/ab.jpg"_s},
        {u"a..b"_s, u"archive.exe.jpg"_s, {}, u"a..b/archive.exe.jpg"_s},
        {{}, u"Обложка № 1.jpg"_s, {}, u"Обложка № 1.jpg"_s},
        {u".."_s, u"a.jpg"_s, {}, {}, SyncCode::FilePath},
        {u"a/.?./b"_s, u"a.jpg"_s, {}, {}, SyncCode::FilePath},
        {u"a//b"_s, u"a.jpg"_s, {}, {}, SyncCode::FilePath},
        {u".config"_s, u"a.jpg"_s, {}, {}, SyncCode::FilePath},
        {u"a\nb"_s, u"a.jpg"_s, {}, {}, SyncCode::FilePath},
        {{}, u"..."_s, {}, {}, SyncCode::FileName},
        {{}, u".bashrc"_s, {}, {}, SyncCode::FileName},
        {{}, u"a.e?xe"_s, {}, {}, SyncCode::FileName},
        {{}, u"a.EXE ."_s, {}, {}, SyncCode::FileName},
        {{}, u"a"_s, u".desktop"_s, {}, SyncCode::FileName},
        {{}, u"run.sh"_s, {}, {}, SyncCode::FileName},
        {{}, u"???"_s, {}, {}, SyncCode::FileName},
        {{}, u"ORV50484f4ecfea0cbf.tmp"_s, {}, {}, SyncCode::FileName}, // nobody would ever see it
        {{}, QString(300, u'x'), {}, {}, SyncCode::PathTooLong},
        {QString(u"long/"_s).repeated(900), u"a.jpg"_s, {}, {}, SyncCode::PathTooLong},
    };
    for (const auto& [path, name, suffix, target, code] : cases) {
        CReceivedFileName received;
        EXPECT_EQ(received.Set({.filePath = path, .fileName = name, .fileNameSuffix = suffix}, m_root), code)
            << path.toStdString() << " " << name.toStdString();
        if (!target.isEmpty())
            EXPECT_THAT(received.GetTargets(), ElementsAre(target));
    }
    // A letter that stands for "/" in the program's names is only a letter in a phone's.
    const QString slash(QChar(0xF72F)), dot(QChar(0xF72E));
    CReceivedFileName received;
    EXPECT_EQ(received.Set({.fileName = dot + dot + slash + u"a.jpg"_s}, m_root), SyncCode::Success);
    EXPECT_EQ(orv::ToFileBytes(received.GetTargets().first()).find('/'), std::string::npos);
}

TEST_F(Receiving, ANumberRenamesAPictureWithItsOriginalAndABurstWithItsFolder)
{
    const auto targets = [&](FileTransferChunkMetadata metadata, int number) {
        metadata.filePath = u"Rome"_s;
        metadata.fileName = u"IMG_1.JPG"_s;
        CReceivedFileName name;
        EXPECT_EQ(name.Set(metadata, m_root), SyncCode::Success);
        return name.GetTargets(number);
    };
    EXPECT_THAT(
        targets({.representation = Representation::Original}, 2), ElementsAre(u"Rome/[Originals]/IMG_1[002].JPG"_s));
    EXPECT_THAT(targets({.burstFrameIndex = 3, .representativeFrame = true}, 0),
        ElementsAre(u"Rome/IMG_1.JPG"_s, u"Rome/IMG_1/IMG_1_03.JPG"_s));
    EXPECT_THAT(targets({.burstFrameIndex = 3}, 1), ElementsAre(u"Rome/IMG_1[001]/IMG_1[001]_03.JPG"_s));
}

TEST_F(Receiving, AFileIsCompleteWhenEveryByteHasCome)
{
    CMobileSyncFileSet set(m_incoming, CollisionResolution::Rename);
    const auto send = [&](uint32_t number, uint64_t begin, const QByteArray& bytes) {
        const FileTransferChunkMetadata metadata{.fileName = u"a.jpg"_s,
            .fileNum = 1,
            .chunkNum = number,
            .firstByteIndex = begin,
            .fileSize = 9,
            .fileCount = 1,
            .chunkCount = 3};
        if (const SyncCode code = set.AddFileMetadata(metadata); code != SyncCode::Success)
            return code;
        ChunkInProgress chunk;
        FileSetChunkResult result;
        const SyncCode code = set.WriteChunk(metadata, chunk, bytes.first(1), false, result);
        return code == SyncCode::Success ? set.WriteChunk(metadata, chunk, bytes.sliced(1), true, result) : code;
    };
    EXPECT_EQ(send(4, 0, "xxx"), SyncCode::ChunkIndex);
    EXPECT_EQ(send(3, 6, "ghij"), SyncCode::TooMuchFileData);
    EXPECT_EQ(send(3, UINT64_MAX - 1, "ghi"), SyncCode::TooMuchFileData);
    EXPECT_EQ(send(3, 6, "ghi"), SyncCode::Success);
    EXPECT_EQ(send(1, 0, "abc"), SyncCode::Success);
    EXPECT_EQ(send(2, 4, "ef"), SyncCode::FileSize); // all have come, and a byte is missing
    EXPECT_FALSE(set.IsComplete());
    EXPECT_EQ(send(2, 3, "def"), SyncCode::Success);
    EXPECT_TRUE(set.IsComplete());
    EXPECT_EQ(send(2, 3, "XXX"), SyncCode::Success); // it comes again: nothing happens to it
    std::map<uint32_t, CollisionOutcome> collisions;
    EXPECT_EQ(CMobileSyncFileSetFinalizer(set).Finalize(collisions), SyncCode::Success);
    EXPECT_THAT(Received(), ElementsAre(u"a.jpg: abcdefghi"_s));
}

TEST_F(Receiving, EachCollisionRuleKeepsASetTogether)
{
    const std::vector<File> edited{{u"a.jpg"_s, "new"}, {u"a.jpg"_s, "new original", Representation::Original}};
    Write(u"a.jpg"_s, "old");
    std::map<uint32_t, CollisionOutcome> collisions;

    EXPECT_EQ(Send(CollisionResolution::Skip, edited, &collisions), SyncCode::Success);
    EXPECT_THAT(Received(), ElementsAre(u"a.jpg: old"_s));

    EXPECT_EQ(Send(CollisionResolution::Rename, edited, &collisions), SyncCode::Success);
    EXPECT_EQ(collisions.at(1).newFileName, u"a[001].jpg"_s);
    const QStringList renamed{u"[Originals]/a[001].jpg: new original"_s, u"a.jpg: old"_s, u"a[001].jpg: new"_s};
    EXPECT_EQ(Received(), renamed);

    EXPECT_EQ(Send(CollisionResolution::Auto, edited, &collisions), SyncCode::Success); // it is there already
    EXPECT_EQ(collisions.at(2).kind, CollisionOutcome::Skipped);
    EXPECT_EQ(Received(), renamed);

    Write(u"a.jpg.xmp"_s, "of the old one");
    EXPECT_EQ(Send(CollisionResolution::Overwrite, edited, &collisions), SyncCode::Success);
    EXPECT_EQ(collisions.at(1).kind, CollisionOutcome::Overwritten);
    EXPECT_FALSE(collisions.contains(2));
    EXPECT_THAT(Received(),
        ElementsAre(u"[Originals]/a.jpg: new original"_s, u"[Originals]/a[001].jpg: new original"_s, u"a.jpg: new"_s,
            u"a[001].jpg: new"_s));
    EXPECT_THAT(Files(Trash()), ElementsAre(u"a.jpg.xmp: of the old one"_s, u"a.jpg: old"_s));
    const auto note = orv::ReadWholeFile(orv::LocalDataPath(u"Trash/info/a.jpg.trashinfo"_s));
    EXPECT_THAT(note.value_or(QByteArray()).toStdString(), testing::HasSubstr(m_root.toStdString() + "/a.jpg\n"));
}

TEST_F(Receiving, ASidecarOfTwoPicturesGoesWithTheLastOfThem)
{
    for (const QString& name : {u"a.dng"_s, u"a.nef"_s, u"a.xmp"_s})
        Write(name, "old");
    EXPECT_EQ(Send(CollisionResolution::Overwrite, {{u"a.dng"_s, "new"}}), SyncCode::Success);
    EXPECT_THAT(Received(), ElementsAre(u"a.dng: new"_s, u"a.nef: old"_s, u"a.xmp: old"_s));
    EXPECT_EQ(Send(CollisionResolution::Overwrite, {{u"a.dng"_s, "new"}, {u"a.nef"_s, "new"}}), SyncCode::Success);
    EXPECT_THAT(Received(), ElementsAre(u"a.dng: new"_s, u"a.nef: new"_s));
}

TEST_F(Receiving, ACameraFileDoesntTakeOverTheSidecarOfAnotherPicture)
{
    for (const QString& name : {u"a.jpg"_s, u"a.xmp"_s})
        Write(name, "old");
    for (const CollisionResolution resolution : {CollisionResolution::Skip, CollisionResolution::Overwrite})
        EXPECT_EQ(Send(resolution, {{u"a.dng"_s, "new"}}), SyncCode::Success);
    EXPECT_THAT(Received(), ElementsAre(u"a.jpg: old"_s, u"a.xmp: old"_s, u"a[001].dng: new"_s));
}

TEST_F(Receiving, ASetThatFailsLeavesTheOldFiles)
{
    Write(u"a.jpg"_s, "old");
    Write(u"b.jpg/c.jpg"_s, "in a folder");
    EXPECT_EQ(
        Send(CollisionResolution::Overwrite, {{u"a.jpg"_s, "new"}, {u"b.jpg"_s, "new"}}), SyncCode::MovingTempFile);
    EXPECT_THAT(Received(), ElementsAre(u"a.jpg: old"_s, u"b.jpg/c.jpg: in a folder"_s));
}

TEST_F(Receiving, AFileStaysAsItIsWhenAChunkComesTwiceAtOnce)
{
    const QByteArray bytes(1 << 20, 'x');
    const FileTransferChunkMetadata metadata{.fileName = u"a.jpg"_s,
        .fileNum = 1,
        .chunkNum = 1,
        .fileSize = static_cast<uint64_t>(bytes.size()),
        .fileCount = 1,
        .chunkCount = 1,
        .modified = orv::FileTime(130'000'000'000'000'000)};
    for (int round = 0; round < 40; ++round) {
        CMobileSyncFileSet set(m_incoming, CollisionResolution::Overwrite);
        ASSERT_EQ(set.AddFileMetadata(metadata), SyncCode::Success);
        std::mutex finalising;
        const auto send = [&] {
            ChunkInProgress chunk;
            FileSetChunkResult result;
            EXPECT_EQ(set.WriteChunk(metadata, chunk, bytes, true, result), SyncCode::Success);
            const std::lock_guard guard(finalising);
            if (!set.IsSettled())
                EXPECT_EQ(CMobileSyncFileSetFinalizer(set).Finalize(result.collisions), SyncCode::Success);
        };
        std::thread again(send);
        send();
        again.join();
        EXPECT_EQ(orv::GetFileInfo(m_root + u"/a.jpg"_s)->modified, metadata.modified);
    }
}

TEST_F(Receiving, PutsNothingWhereAMissingDiskWillBe)
{
    ASSERT_TRUE(orv::DeleteEmptyFolder(m_root));
    EXPECT_EQ(Send(CollisionResolution::Auto, {{u"a.jpg"_s, "x"}}), SyncCode::CreatingPath);
    EXPECT_FALSE(orv::FileExists(m_root));

    // The folder in which it is mounted stays.
    ASSERT_TRUE(orv::CreateFolders(m_root));
    const QString table = m_home.path() + u"/fstab"_s;
    ASSERT_TRUE(orv::ReplaceFile(table, "/dev/sdz9 " + m_home.path().toUtf8() + "/sync ext4 defaults 0 2\n"));
    EXPECT_FALSE(CIncomingFolder(m_root, {}, table.toUtf8().constData()).CreateFile());
    EXPECT_THAT(Received(), IsEmpty());
}

TEST_F(Receiving, FollowsNoLinkOutOfTheFolder)
{
    ASSERT_TRUE(orv::CreateFolders(m_home.path() + u"/outside"_s));
    ASSERT_TRUE(orv::CreateLink(u"../outside"_s, m_root + u"/IMG"_s));
    EXPECT_EQ(Send(CollisionResolution::Overwrite, {{u"IMG.jpg"_s, "x", Representation::Current, 1, true}}),
        SyncCode::CreatingPath);
    EXPECT_THAT(Files(m_home.path() + u"/outside"_s), IsEmpty());
}

TEST_F(Receiving, TheNextStartFinishesWhatAKilledOneHadBegun)
{
    const QString incoming = *orv::GetRealPath(m_incoming->Open()->GetPath());
    const QString aside = orv::GetFileNamePart(incoming) + u"/set/"_s;
    const struct {
        std::vector<std::pair<QString, QByteArray>> files;
        QStringList received, trashed;
    } cases[] = {
        // The old files were being put aside,
        {{{u"a.dng"_s, "old"}, {aside + u"a.xmp"_s, "old"}}, {u"a.dng: old"_s, u"a.xmp: old"_s}, {}},
        // the new ones took their places,
        {{{u"a.dng"_s, "new"}, {aside + u"a.dng"_s, "old"}, {aside + u"a.xmp"_s, "old"},
             {aside + u".taking"_s, "a.dng\nb.jpg"}},
            {u"a.dng: old"_s, u"a.xmp: old"_s}, {u"a.dng: new"_s}},
        // and the old ones went to the trash.
        {{{u"a.dng"_s, "new"}, {u"b.jpg"_s, "new"}, {aside + u"a.xmp"_s, "old"}, {aside + u".taken"_s, "a.dng\nb.jpg"}},
            {u"a.dng: new"_s, u"b.jpg: new"_s}, {u"a.xmp: old"_s}},
    };
    for (const auto& [files, received, trashed] : cases) {
        for (const QString& folder : {m_root, orv::LocalDataPath(u"Trash"_s)})
            static_cast<void>(orv::DeleteFolderTree(folder));
        for (const auto& [way, text] : files)
            Write(way, text);
        EXPECT_TRUE(m_incoming->CreateFile()); // of another set
        CIncomingFolder::CleanUpAfterKill();
        EXPECT_EQ(Received(), received);
        EXPECT_EQ(Files(Trash()), trashed);
        EXPECT_FALSE(orv::FileExists(incoming));
    }
}

TEST(ReceivePermissions, AsksOncePerAddressAndTakesSilenceForNo)
{
    int questions = 0;
    bool answers = true, putsOff = false;
    const auto permissions = std::make_shared<CReceivePermissions>(
        [&](const QString&, const QHostAddress&, const CReceivePermissions::Answer& answer) {
            ++questions;
            if (answers)
                answer(questions == 1);
            else if (putsOff)
                answer({});
        },
        [] {}, 50ms);
    const QHostAddress good(u"10.0.0.1"_s), bad(u"10.0.0.2"_s), silent(u"10.0.0.3"_s);
    EXPECT_TRUE(permissions->Ask(u"a"_s, good) && permissions->Ask(u"b"_s, good) && permissions->IsAllowed(good));
    EXPECT_FALSE(permissions->Ask({}, bad) || permissions->Ask({}, bad) || permissions->IsAllowed(bad));
    EXPECT_EQ(questions, 2);
    answers = false;
    EXPECT_FALSE(permissions->Ask({}, silent) || permissions->Ask({}, silent));
    EXPECT_EQ(questions, 4); // nobody has said no yet
    putsOff = true;
    EXPECT_FALSE(permissions->Ask({}, silent) || permissions->Ask({}, silent));
    EXPECT_EQ(questions, 6);
    putsOff = false;

    std::thread waiting([&] { EXPECT_FALSE(permissions->Ask({}, silent)); });
    permissions->Close();
    waiting.join();
}

TEST(ReceivePermissions, ConnectionsThatWaitTogetherShareAQuestion)
{
    std::atomic<int> questions = 0;
    const auto permissions
        = std::make_shared<CReceivePermissions>([&](const auto&...) { ++questions; }, [] {}, 200ms); // nobody answers
    std::vector<std::jthread> connections;
    for (int i = 0; i < 3; ++i)
        connections.emplace_back([&] { EXPECT_FALSE(permissions->Ask({}, QHostAddress(u"10.0.0.1"_s))); });
    connections.clear();
    EXPECT_EQ(questions, 1);
}

TEST(ReceivedFiles, ListsKeepTheirOrderAndOddNames)
{
    using namespace orv;
    static_cast<void>(ReceivedFilesKey().DeleteTree());
    EXPECT_FALSE(HasPendingFileScanLists());
    const RegKey key(RegRoot::User, ReceivedFilesKey().Path());
    for (const QString& name : {u"1"_s, u"4998"_s, u"4999"_s, u"abc"_s})
        key.SetString(name, u"/a"_s);
    const QStringList odd{u"/a|b/100%7C.jpg"_s, u"/c d.jpg"_s};
    EXPECT_TRUE(CFileScanNotifier::Notify(odd));
    std::vector<int> numbers;
    for (const ReceivedFileList& list : GetReceivedFileLists())
        numbers.push_back(list.number);
    EXPECT_THAT(numbers, ElementsAre(4998, 4999, 1, 2));
    const ReceivedFileList newest = GetReceivedFileLists().back();
    EXPECT_EQ(newest.paths, odd);

    // When there are as many as can be, the newest one takes more, and isn't deleted by those who don't know of that.
    for (int number = 3; number < 4998; ++number)
        key.SetString(QString::number(number), u"/a"_s);
    const ReceivedFileList last = GetReceivedFileLists().back();
    EXPECT_TRUE(CFileScanNotifier::Notify(odd));
    DeleteReceivedFileList(last);
    EXPECT_EQ(GetReceivedFileLists().back().paths, last.paths + odd);
}

} // namespace
