#include "reel/CFramePictures.h"
#include "reel/FramePainting.h"
#include "reel/FramePlacement.h"
#include "reel/SlideTimes.h"

#include <QPainter>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

#include <gmock/gmock.h>

#include <filesystem>

using namespace Qt::StringLiterals;
using ::testing::ElementsAre;

namespace {

class FolderTest : public ::testing::Test {
protected:
    void Write(const QString& name, const QImage& picture = {}) const
    {
        const QString path = m_folder.filePath(name);
        std::filesystem::create_directories(QFileInfo(path).path().toStdString());
        if (!picture.isNull())
            ASSERT_TRUE(picture.save(path));
        else
            ASSERT_TRUE(QFile(path).open(QIODevice::WriteOnly));
    }
    static QImage Coloured(const QColor& colour, QSize size = {80, 60})
    {
        QImage picture(size, QImage::Format_RGB32);
        picture.fill(colour);
        return picture;
    }
    [[nodiscard]] QStringList List(bool withSubfolders, bool skipsHidden) const
    {
        const ScanResult found = ScanFolder({m_folder.path(), withSubfolders, skipsHidden}, {});
        QStringList names;
        for (int i = 0; i < found.pictures.Count(); ++i)
            names << found.pictures.At(i).mid(m_folder.path().size() + 1);
        return names;
    }

    const QTemporaryDir m_folder;
};

} // namespace

TEST_F(FolderTest, FindsPicturesAsPeopleSortThem)
{
    for (const char* name : {"a10.jpg", "A3.jpg", "a2.jpg", "film.mp4", "notes.txt", "x.thm", ".hidden.jpg", "b/1.CR2",
             "b/.c/2.jpg", "b/[Originals]/1.jpg", "odd\n#%41.jpg", "trip.zip"})
        Write(QString::fromUtf8(name));
    std::filesystem::create_directory_symlink(
        m_folder.path().toStdString(), m_folder.filePath(u"b/again"_s).toStdString());

    EXPECT_THAT(
        List(false, true), ElementsAre(u".hidden.jpg"_s, u"a2.jpg"_s, u"A3.jpg"_s, u"a10.jpg"_s, u"odd\n#%41.jpg"_s));
    EXPECT_THAT(List(true, true), ::testing::AllOf(::testing::SizeIs(6), ::testing::Contains(u"b/1.CR2"_s)));
    EXPECT_THAT(List(true, false), ::testing::AllOf(::testing::SizeIs(8), ::testing::Contains(u"b/.c/2.jpg"_s)));
    EXPECT_FALSE(ScanFolder({m_folder.filePath(u"gone"_s)}, {}).isFolderThere);
}

TEST_F(FolderTest, GoesRoundByItselfButStopsAtTheEndsByHand)
{
    Write(u"1.png"_s, Coloured(Qt::red));
    Write(u"2.png"_s); // nobody can read it
    Write(u"3.png"_s, Coloured(Qt::blue));
    CFramePictures pictures;
    pictures.SetArea({80, 60});
    QSignalSpy changed(&pictures, &CFramePictures::PictureChanged);
    const auto colour = [&] { return pictures.GetPicture().pixelColor(40, 30); };

    pictures.ShowFolder({m_folder.path()});
    ASSERT_TRUE(changed.wait(20000));
    EXPECT_EQ(colour(), QColor(Qt::red));
    EXPECT_FALSE(pictures.ShowPrevious());

    ASSERT_TRUE(pictures.ShowNext());
    ASSERT_TRUE(changed.wait(20000));
    EXPECT_EQ(colour(), QColor(Qt::blue));
    EXPECT_FALSE(pictures.ShowNext());
    pictures.GoOn();
    ASSERT_TRUE(changed.wait(20000));
    EXPECT_EQ(colour(), QColor(Qt::red));

    // Everything vanishes, and comes back.
    std::filesystem::rename(m_folder.filePath(u"1.png"_s).toStdString(), m_folder.filePath(u"away"_s).toStdString());
    for (const QString& name : {u"2.png"_s, u"3.png"_s})
        QFile::remove(m_folder.filePath(name));
    pictures.GoOn();
    EXPECT_TRUE(QTest::qWaitFor([&] { return pictures.GetState() == CFramePictures::State::Empty; }, 20000));
    EXPECT_TRUE(pictures.GetPicture().isNull());
    std::filesystem::rename(m_folder.filePath(u"away"_s).toStdString(), m_folder.filePath(u"1.png"_s).toStdString());
    EXPECT_TRUE(QTest::qWaitFor(
        [&] {
            pictures.GoOn();
            return !pictures.GetPicture().isNull();
        },
        20000));
}

TEST_F(FolderTest, LeavesOutThemesThatAreNotWholeAndLendsButtons)
{
    const auto addTheme = [this](const QString& name, const QByteArray& more) {
        const QString folder = name + u'/';
        Write(folder + u"corner.png"_s, Coloured(Qt::red, {20, 20}));
        Write(folder + u"edge.png"_s, Coloured(Qt::green, {10, 10}));
        QFile description(m_folder.filePath(folder + name + u".ini"_s));
        ASSERT_TRUE(description.open(QIODevice::WriteOnly));
        description.write("[Info]\r\nstyleName = " + name.toUtf8() + "\r\n" + more
            + "[FrameCorner]\nTopleft=4, "
              "5,corner.png\nTopright=corner.png\nBottomleft=corner.png\nBottomright=1,1,corner.png\n"
              "[FrameBorder]\nleft=edge.png\ntop=edge.png\nright=edge.png\nbottom=edge.png\n");
    };
    QByteArray buttons = "ButtonsInclude=1\n";
    for (const char* button : {"Previous", "Pause", "Play", "Next", "Close"})
        buttons += QByteArray("[") + button + "]\nNormal=corner.png\nHover=corner.png\nDown=corner.png\n";
    addTheme(u"A plain one"_s, {});
    CFrameThemes themes;
    EXPECT_FALSE(themes.LoadThemes(m_folder.path())); // frames need buttons
    addTheme(u"Buttons"_s, buttons);
    addTheme(u"Damaged"_s, buttons + "[Close]\nDown=gone.png\n");
    addTheme(u"No ground"_s, "BkTexture=gone.png\n");

    ASSERT_TRUE(themes.LoadThemes(m_folder.path()));
    ASSERT_EQ(themes.GetAll().size(), 3u);
    EXPECT_EQ(themes.Find(u"A plain one"_s)->Of(FrameButton::Next).down.size(), QSize(20, 20));
    EXPECT_EQ(themes.Find(u"Damaged"_s)->name, u"Buttons"_s);
    EXPECT_EQ(GetContentRect(*themes.GetAll().front(), {100, 80}), QRect(16, 15, 66, 47));
}

TEST(FramePaintingTest, ShowsAllOfAPictureInItsOwnShape)
{
    EXPECT_EQ(FitPictureRect({4000, 3000}, {5, 5, 149, 111}), QRect(5, 5, 149, 111)); // fills it but for a pixel
    EXPECT_EQ(FitPictureRect({4000, 3000}, {0, 0, 260, 180}), QRect(10, 0, 240, 180));
    EXPECT_EQ(FitPictureRect({300, 200}, {0, 0, 240, 180}), QRect(0, 10, 240, 160));
}

TEST(FramePlacementTest, KeepsFramesOnTheScreensAndDrawsThemToTheirEdges)
{
    const Monitors monitors{{0, 0, 1000, 700}, {1000, 0, 800, 600}};
    struct {
        QPoint place, fitted, snapped;
    } const cases[] = {
        {{20, 25}, {20, 25}, {0, 0}}, {{665, 300}, {665, 300}, {680, 300}},         // 320 x 240
        {{400, 450}, {400, 450}, {400, 460}}, {{900, 100}, {900, 100}, {900, 100}}, // across both
        {{300, 600}, {300, 460}, {300, 600}},                                       // hangs out below
        {{1700, 100}, {1480, 100}, {1700, 100}}, {{-100, 100}, {0, 100}, {-100, 100}},
        {{5000, 5000}, {0, 0}, {5000, 5000}}, // its screen has gone
    };
    for (const auto& [place, fitted, snapped] : cases) {
        EXPECT_EQ(FitRectToMonitors({place, GetFrameSize(1)}, monitors), fitted) << place.x();
        EXPECT_EQ(SnapToMonitorEdges({place, GetFrameSize(1)}, monitors), snapped) << place.x();
    }

    QList<QRect> frames;
    for (int i = 0; i < 16; ++i) {
        const QPoint place = PlaceNewFrame(GetFrameSize(2), frames, monitors);
        for (const QRect& frame : frames)
            EXPECT_NE(frame.topLeft(), place); // each can be found
        frames << QRect(place, GetFrameSize(2));
    }
    EXPECT_EQ(frames[0].topLeft(), QPoint(325, 35));

    // Where the first one was left in the middle, the others go round it.
    frames = {{{400, 20}, GetFrameSize(0)}};
    for (int i = 0; i < 5; ++i) {
        const QRect next(PlaceNewFrame(GetFrameSize(0), frames, monitors), GetFrameSize(0));
        EXPECT_TRUE(std::ranges::none_of(frames, [&](const QRect& frame) { return frame.intersects(next); })) << i;
        frames << next;
    }
}

TEST(FrameOptionsTest, OffersTimesUpToAQuarterOfAnHour)
{
    using namespace std::chrono_literals;
    for (int place = SlideTimes::First; place <= SlideTimes::Last; ++place)
        EXPECT_EQ(SlideTimes::FindPlace(SlideTimes::AtPlace(place)), place);
    EXPECT_EQ(SlideTimes::AtPlace(SlideTimes::Last), 15min);
    EXPECT_EQ(SlideTimes::FindPlace(2h), SlideTimes::Last); // so the options know that nobody chose another
}

TEST(FrameSettingsTest, TakesWhatCanBeUsedOfWhatIsStored)
{
    FrameSettings settings;
    EXPECT_FALSE(settings.GetPlace());
    settings.slideDuration = -7;
    settings.sequence = 5;
    settings.transition = 99;
    settings.frameSize = -3;
    EXPECT_EQ(settings.GetTiming().time.count(), 1);
    EXPECT_EQ(settings.GetTiming().order, FrameOrder::Random);
    EXPECT_EQ(settings.GetTiming().transition, FrameTransition::Fade);
    EXPECT_EQ(GetFrameSize(settings.GetAppearance().size), QSize(213, 159));
    settings.StorePlace({-20, 40});
    EXPECT_EQ(FrameSettings().GetPlace(), QPoint(-20, 40));
}
