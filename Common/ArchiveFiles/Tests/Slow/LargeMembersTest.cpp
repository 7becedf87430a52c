#include "Common/ArchiveFiles/CArchives.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/PlugIns/CodecLease.h"
#include "Common/PlugIns/Worker/CPacket.h"

#include <QProcess>
#include <QTemporaryDir>

#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <cerrno>
#include <thread>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using namespace orv;

namespace {

// Nothing of it is kept: it goes through a pipe.
TEST(LargeMembers, AreReadInOrder)
{
    constexpr qint64 size = (256 << 20) + 5;
    CArchives::Start();
    const QTemporaryDir folder;
    const QString film = folder.filePath(u"film.mp4"_s), zip = folder.filePath(u"films.zip"_s);
    ASSERT_TRUE(OpenFile(film, QIODevice::WriteOnly).value()->resize(size));
    const ContainedChange add{ContainedChange::Kind::Add, u"film.mp4"_s, film};
    ASSERT_TRUE(CArchives::Get().Create(zip, {&add, 1}, u"secret"_s));
    ASSERT_TRUE(CArchives::Get().SetPassword(zip, u"secret"_s));
    EXPECT_FALSE(CArchives::Get().SetPassword(zip, u"another"_s));

    qint64 got = 0;
    const auto count = [&](QByteArrayView bytes) {
        got += bytes.size();
        return Result<>();
    };
    EXPECT_TRUE(ReadThrough(zip + u"/film.mp4"_s, count));
    EXPECT_EQ(got, size);
    const auto refuse = [](QByteArrayView) { return Result<>(Failure("the disk is full", ENOSPC)); };
    EXPECT_EQ(ReadThrough(zip + u"/film.mp4"_s, refuse).error().code, ENOSPC);
}

// The target may be a stick that thinks for a minute.
TEST(LargeMembers, WaitForWhoeverReadsThem)
{
    CArchives::Start();
    const QTemporaryDir folder;
    const QString film = folder.filePath(u"film.mp4"_s), zip = folder.filePath(u"film.zip"_s);
    ASSERT_TRUE(OpenFile(film, QIODevice::WriteOnly).value()->resize(1 << 20));
    const ContainedChange add{ContainedChange::Kind::Add, u"film.mp4"_s, film};
    ASSERT_TRUE(CArchives::Get().Create(zip, {&add, 1}, {}));

    CodecLease helper;
    helper.SetPatience(1s);
    CPacket answer;
    const std::string module = ToFileBytes(GetProgramFolder()) + "/PlugIns/AM_Zip.apl";
    const auto file = OpenFile(zip).value();
    const int archive = file->handle();
    ASSERT_EQ(helper.Call(CPacket().Put(WorkerCall::OpenArchive).PutText(module), answer, {&archive, 1}), ORV_OK);
    int ends[2];
    ASSERT_EQ(pipe2(ends, O_CLOEXEC), 0);
    fcntl(ends[1], F_SETFL, O_NONBLOCK);
    const CPassedFile out(ends[0]);
    CPassedFile in(ends[1]);
    std::jthread extraction([&] {
        EXPECT_EQ(
            helper.Call(CPacket().Put(WorkerCall::ExtractMember).Put(0U).PutText({}), answer, {&ends[1], 1}), ORV_OK);
        in = {};
    });
    std::this_thread::sleep_for(3s);
    std::vector<char> block(1 << 16);
    size_t got = 0;
    for (ssize_t count; (count = read(out.Get(), block.data(), block.size())) > 0;)
        got += size_t(count);
    EXPECT_EQ(got, size_t(1 << 20));
}

// One wrong password in 256 opens a member of the old encryption.
TEST(LargeMembers, AreOpenedByTheirPasswordOnly)
{
    CArchives::Start();
    const QTemporaryDir folder;
    const QString film = folder.filePath(u"film.mp4"_s), zip = folder.filePath(u"films.zip"_s);
    {
        const auto file = OpenFile(film, QIODevice::WriteOnly).value();
        ASSERT_TRUE(file->write("\0\0\0\x20"
                                "ftypisom",
                        12)
                == 12
            && file->resize((256 << 20) + 5));
    }
    if (QProcess::execute(
            u"7zz"_s, {u"a"_s, u"-bso0"_s, u"-bsp0"_s, u"-mx0"_s, u"-mem=ZipCrypto"_s, u"-psecret"_s, zip, film})
        != 0)
        GTEST_SKIP() << "no 7zz";
    for (int i = 0; i < 300; ++i)
        ASSERT_FALSE(CArchives::Get().SetPassword(zip, QString::number(i))) << i;
    EXPECT_TRUE(CArchives::Get().SetPassword(zip, u"secret"_s));
    EXPECT_FALSE(CArchives::Get().NeedsPassword(zip));
}

} // namespace
