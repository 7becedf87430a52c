#include "Products/Mirell/Player/Playback/CPlayback.h"
#include "Products/Mirell/Player/Playback/CPlayerProcess.h"

#include <QFile>
#include <QProcess>
#include <QScopeGuard>
#include <QSignalSpy>

using namespace Qt::StringLiterals;
using orv::PlayFailure;

namespace {

const QString s_film = u"/usr/share/forensics-samples/original-files/movie2/movie-hello.mp4"_s;

constexpr int Patience = 30'000;

QImage FirstFrame(const QString& path)
{
    CPlayback film(path);
    QImage first;
    QObject::connect(&film, &CPlayback::Opened, &film, [&] { film.SetFrameSize(film.GetPictureSize() / 4); });
    QObject::connect(&film, &CPlayback::FrameCame, &film, [&](const QImage& frame) { first = frame; });
    static_cast<void>(QTest::qWaitFor([&] { return !first.isNull(); }, Patience));
    return first;
}

} // namespace

// As phones make them.
TEST(Playback, ShowsTurnedFilmsUpright)
{
    const QImage lying = FirstFrame(s_film);
    ASSERT_EQ(lying.size(), QSize(320, 180));
    const QTemporaryDir folder;
    for (const int degrees : {90, 180, 270}) {
        const QString path = folder.filePath(u"%1.mp4"_s.arg(degrees));
        ASSERT_TRUE(QFile::copy(s_film, path));
        ASSERT_EQ(QProcess::execute(u"exiftool"_s, {u"-q"_s, u"-Rotation=%1"_s.arg(degrees), path}), 0);
        const QImage shown = FirstFrame(path), wanted = lying.transformed(QTransform().rotate(degrees));
        ASSERT_EQ(shown.size(), wanted.size()) << degrees;
        for (const QPoint at : {QPoint(20, 20), QPoint(shown.width() - 20, 20), QPoint(20, shown.height() - 20)})
            EXPECT_NEAR(qGray(shown.pixel(at)), qGray(wanted.pixel(at)), 12) << degrees;
    }
}

TEST(Playback, GoesElsewhereEndsAndBeginsAgain)
{
    CPlayback film(s_film);
    QSignalSpy ended(&film, &CPlayback::Ended);
    film.SetPlaying(true);
    ASSERT_TRUE(QTest::qWaitFor([&] { return film.GetPosition() > 0; }, Patience));
    film.Seek(film.GetLength() - 0.3);
    ASSERT_TRUE(ended.wait(Patience));
    EXPECT_FALSE(film.IsPlaying());
    film.SetPlaying(true);
    EXPECT_TRUE(QTest::qWaitFor([&] { return film.GetPosition() > 0.2; }, Patience));
    EXPECT_LT(film.GetPosition(), 5);
}

// Right after the computer's start, a slow disk takes seconds to bring the player's libraries.
TEST(Playback, WaitsForAPlayerThatStartsSlowly)
{
    const QTemporaryDir folder;
    QFile slow(folder.filePath(u"player"_s));
    ASSERT_TRUE(slow.open(QFile::WriteOnly));
    slow.write("#!/bin/sh\nsleep 6\nexec '" + QCoreApplication::applicationDirPath().toUtf8() + "/orv-player'\n");
    slow.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
    slow.close();
    CPlayerProcess::SetProgram(slow.fileName().toStdString(), {});
    const auto usual = qScopeGuard([] { CPlayerProcess::SetProgram("orv-player", {}); });
    CPlayback film(s_film);
    film.SetPlaying(true);
    EXPECT_TRUE(QTest::qWaitFor([&] { return film.GetPosition() > 0; }, Patience));
}

TEST(Playback, TellsWhyNothingPlays)
{
    const QTemporaryDir folder;
    const auto write = [&](const QString& name, const QByteArray& bytes) {
        QFile file(folder.filePath(name));
        EXPECT_TRUE(file.open(QFile::WriteOnly) && file.write(bytes) == bytes.size());
        return file.fileName();
    };
    QFile whole(s_film);
    ASSERT_TRUE(whole.open(QFile::ReadOnly));
    for (const QString& path : {folder.filePath(u"gone.mp4"_s), folder.path(), write(u"empty.mp4"_s, {}),
             write(u"cut.mp4"_s, whole.read(30'000)), write(u"list.mp4"_s, "#EXTM3U\nhttp://127.0.0.1:9/film.mp4\n")}) {
        CPlayback film(path);
        QSignalSpy failed(&film, &CPlayback::Failed);
        film.SetPlaying(true);
        ASSERT_TRUE(failed.wait(Patience)) << path.toStdString();
        EXPECT_NE(failed[0][0].value<PlayFailure>(), PlayFailure::NoPlayer);
    }
}
