#include "Common/ArchiveFiles/CArchives.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <cerrno>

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

} // namespace
