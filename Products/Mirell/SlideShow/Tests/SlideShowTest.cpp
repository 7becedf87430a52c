#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/SlideShow/CSlideShowDlg.h"
#include "Products/Mirell/SlideShow/FileSlides.h"
#include "Products/Mirell/SlideShow/SaverPictures.h"
#include "Products/Mirell/SlideShow/StoredSlideShow.h"
#include "Products/Mirell/Tests/TestPictures.h"
#include "Products/Mirell/Tests/TestWindow.h"

#include <QCheckBox>
#include <QPainter>
#include <QProcess>
#include <QSignalSpy>

using namespace Qt::StringLiterals;

namespace {

TEST(SlideTransitions, BeginWithTheOldPictureAndEndWithTheNewOne)
{
    QImage red(320, 180, QImage::Format_RGB32), blue(red.size(), red.format()), screen(red.size(), red.format());
    red.fill(Qt::red);
    blue.fill(Qt::blue);
    for (int i = int(SlideTransition::Fade); i <= int(SlideTransition::Squeeze); ++i)
        for (const auto& [progress, expected] : {std::pair(0.0, red), std::pair(1.0, blue)}) {
            screen.fill(Qt::green);
            QPainter painter(&screen);
            DrawSlideTransition(painter, SlideTransition(i), red, blue, progress, Qt::black);
            painter.end();
            for (const QPoint point : {QPoint(2, 2), QPoint(160, 90), QPoint(317, 177)})
                EXPECT_EQ(screen.pixelColor(point), expected.pixelColor(point))
                    << i << " at " << progress << ", " << point.x();
        }
}

TEST(SlideTransitions, ShowSomethingElseOnTheWayAndTurnBeforeTheBackground)
{
    QImage red(320, 180, QImage::Format_RGB32), blue(red.size(), red.format()), screen(red.size(), red.format());
    red.fill(Qt::red);
    blue.fill(Qt::blue);
    std::vector<QImage> seen{red, blue};
    for (const auto& [text, transition] : SlideTransitionNames) {
        QPainter painter(&screen);
        DrawSlideTransition(painter, transition, red, blue, 0.4, Qt::white);
        painter.end();
        if (transition != SlideTransition::Pixelate) { // of plain colours it is a fade
            EXPECT_EQ(std::ranges::count(seen, screen), 0) << qPrintable(orv::Str(text));
        }
        seen.push_back(screen.copy());
        EXPECT_EQ(screen.pixelColor(318, 1) == Qt::white, transition >= SlideTransition::FlipUpDown)
            << qPrintable(orv::Str(text));
    }
}

TEST(SlidePage, PutsEachPictureInItsPlaceAndAFilmOnTheWholeScreen)
{
    const auto slide = [](Qt::GlobalColor colour, const QString& mediaName = {}) {
        QImage picture(400, 200, QImage::Format_RGB32);
        picture.fill(colour);
        return Slide{.picture = picture, .mediaName = mediaName};
    };
    const auto quarters = [](const CSlidePage& page) {
        QImage screen(page.GetSize(), QImage::Format_RGB32);
        QPainter painter(&screen);
        page.Draw(painter, 0.5, 1);
        QString seen;
        for (const QPoint at : {QPoint(100, 70), QPoint(300, 70), QPoint(100, 130), QPoint(300, 130)})
            seen += screen.pixelColor(at) == Qt::red ? u'r' : screen.pixelColor(at) == Qt::blue ? u'b' : u'.';
        return seen;
    };
    const struct {
        SlideStyle style;
        int reds; // then a blue one
        const char* seen;
    } cases[] = {{SlideStyle::Single, 1, "bbbb"}, {SlideStyle::PanAndZoom, 1, "bbbb"}, {SlideStyle::TwoUp, 0, "b.b."},
        {SlideStyle::TwoUp, 3, "rbrb"}, {SlideStyle::FourUp, 2, "rrb."}, {SlideStyle::FourUp, 4, "brrr"},
        {SlideStyle::Collage, 4, "b..."}};
    for (const auto& [style, reds, seen] : cases) {
        CSlidePage page({.style = style}, {400, 200});
        for (int i = 0; i < reds; ++i)
            page.Add(slide(Qt::red), 5);
        page.Add(slide(Qt::blue), 5);
        const QString got = quarters(page);
        if (style == SlideStyle::Collage) // its pictures reach into the other quarters as chance has it
            EXPECT_TRUE(got[0] == u'b' && !got.contains(u'r')) << qPrintable(got);
        else
            EXPECT_EQ(got, QLatin1String(seen)) << int(style);
        page.Add(slide(Qt::red, u"film.mp4"_s), 5);
        EXPECT_EQ(quarters(page), u"rrrr"_s) << int(style);
    }
}

class SlideShow : public testing::Test {
protected:
    QString Shown() const { return QFileInfo(m_show.GetCurrentPath()).baseName(); }
    bool WaitFor(const QString& name)
    {
        return QTest::qWaitFor([&] { return Shown() == name; });
    }

    void Start(std::initializer_list<const char*> names)
    {
        m_show.resize(320, 180);
        m_show.show();
        CD3DSlideShow::Items items;
        for (const char* name : names)
            items.push_back(MakeFileSlide(m_pictures.Path(QString::fromUtf8(name))));
        m_show.Start(items);
    }
    void Write(const QString& name, const QByteArray& bytes)
    {
        QFile file(m_pictures.Path(name));
        ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(bytes) > 0);
    }

    TestPictures m_pictures;
    CD3DSlideShow m_show{{}};
};

TEST_F(SlideShow, GoesRoundAndLeavesOutWhatCannotBeRead)
{
    Write(u"damaged.jpg"_s, "not a picture");
    Start({"red.jpg", "damaged.jpg", "green.jpg", "blue.jpg"});

    ASSERT_TRUE(WaitFor(QStringLiteral("red")));
    m_show.Next();
    EXPECT_TRUE(WaitFor(QStringLiteral("green")));
    EXPECT_EQ(m_show.GetItemCount(), 3);
    m_show.Next();
    EXPECT_TRUE(WaitFor(QStringLiteral("blue")));
    m_show.Next();
    EXPECT_TRUE(WaitFor(QStringLiteral("red")));
    m_show.Previous();
    EXPECT_TRUE(WaitFor(QStringLiteral("blue")));
}

TEST_F(SlideShow, ShowsWhatCanBeReadOfADamagedPicture)
{
    QImage picture(300, 200, QImage::Format_RGB32);
    for (int y = 0; y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x)
            picture.setPixel(x, y, qRgb(x * y, 7 * x, 5 * y));
    ASSERT_TRUE(picture.save(m_pictures.Path(u"cut.jpg"_s)));
    QFile file(m_pictures.Path(u"cut.jpg"_s));
    ASSERT_TRUE(file.resize(file.size() * 3 / 4));
    const Slide slide = MakeFileSlide(file.fileName()).source->Load(-1, {.box = {100, 100}}, {});
    EXPECT_FALSE(slide.picture.isNull());
}

TEST_F(SlideShow, EndsAfterTheLastPictureUnlessItRepeats)
{
    m_show.resize(320, 180);
    m_show.show();
    bool ended = false;
    QObject::connect(&m_show, &CD3DSlideShow::Ended, [&] { ended = true; });
    m_show.SetRepeat(false);
    m_show.Start({MakeFileSlide(m_pictures.Path(u"red.jpg"_s)), MakeFileSlide(m_pictures.Path(u"blue.jpg"_s))});
    ASSERT_TRUE(WaitFor(QStringLiteral("red")));
    m_show.Next();
    ASSERT_TRUE(WaitFor(QStringLiteral("blue")));
    m_show.Next();
    EXPECT_TRUE(QTest::qWaitFor([&] { return ended; }));
}

TEST_F(SlideShow, GoesBackOverWhatCannotBeReadAndStopsAtTheFirstPicture)
{
    Write(u"other.jpg"_s, "not a picture");
    m_show.SetRepeat(false);
    Start({"red.jpg", "other.jpg", "blue.jpg"});
    ASSERT_TRUE(WaitFor(u"red"_s));
    m_show.Next();
    m_show.Next(); // before the damaged one is known as such
    ASSERT_TRUE(WaitFor(u"blue"_s));
    m_show.Previous();
    ASSERT_TRUE(WaitFor(u"red"_s));
    m_show.Previous();
    m_show.Next();
    EXPECT_TRUE(WaitFor(u"blue"_s));
}

TEST_F(SlideShow, MakesASlideOfEachPageAndKeepsThemTogetherWhenTheOrderIsRestored)
{
    ASSERT_EQ(QProcess::execute(u"convert"_s,
                  {u"-size"_s, u"60x40"_s, u"xc:red"_s, u"xc:lime"_s, u"xc:blue"_s, m_pictures.Path(u"pages.tif"_s)}),
        0);
    Start({"pages.tif"});
    ASSERT_TRUE(WaitFor(u"pages"_s));
    EXPECT_EQ(m_show.GetItemCount(), 3);
    m_show.SetRandomOrder(true);
    m_show.SetRandomOrder(false);
    for (const QColor colour : {Qt::red, Qt::green, Qt::blue}) {
        EXPECT_TRUE(QTest::qWaitFor([&] { return m_show.grab().toImage().pixelColor(160, 90) == colour; }));
        m_show.Next();
    }
}

TEST_F(SlideShow, WantsMoreThanOneSlide)
{
    QSignalSpy tooFew(&m_show, &CD3DSlideShow::TooFew);
    Start({"red.jpg"});
    EXPECT_TRUE(tooFew.wait(20000));
}

TEST_F(SlideShow, TellsWhenItsPicturesHaveGone)
{
    Start({"red.jpg", "blue.jpg"});
    ASSERT_TRUE(WaitFor(u"red"_s));
    QString told;
    QObject::connect(&m_show, &CD3DSlideShow::TooFew, [&](const QString& why) { told = why; });
    for (const QString& name : {u"red.jpg"_s, u"blue.jpg"_s})
        ASSERT_TRUE(QFile::remove(m_pictures.Path(name)));
    EXPECT_TRUE(QTest::qWaitFor([&] { return m_show.Next(), !told.isEmpty(); }, 20000));
}

TEST_F(SlideShow, TellsWhenItEndsBeforeItsLastPictures)
{
    for (const QString& name : {u"gone1.jpg"_s, u"gone2.jpg"_s})
        Write(name, "not a picture");
    m_show.SetRepeat(false);
    QString told;
    QObject::connect(&m_show, &CD3DSlideShow::TooFew, [&](const QString& why) { told = why; });
    Start({"red.jpg", "blue.jpg", "gone1.jpg", "gone2.jpg"});
    ASSERT_TRUE(WaitFor(u"red"_s));
    m_show.Next();
    ASSERT_TRUE(WaitFor(u"blue"_s));
    m_show.Next();
    EXPECT_TRUE(QTest::qWaitFor([&] { return !told.isEmpty(); }, 20000));
}

TEST_F(SlideShow, FindsTheSoundBesideAPictureAndTheMusicOfAFolder)
{
    for (const char* name : {"red.WAV", "song10.ogg", "Song2.MP3", "words.txt", ".hidden.mp3"})
        Write(QString::fromUtf8(name), "sound");
    const SlideRequest request{.box = {100, 100}, .wantsSound = true};
    const Slide slide = MakeFileSlide(m_pictures.Path(u"red.jpg"_s)).source->Load(-1, request, {});
    ASSERT_TRUE(slide.audioFile);
    EXPECT_EQ(*slide.audioFile, m_pictures.Path(u"red.WAV"_s));
    EXPECT_FALSE(MakeFileSlide(m_pictures.Path(u"blue.jpg"_s)).source->Load(-1, request, {}).audioFile);
    EXPECT_FALSE(IsSlideShowMediaFile(*slide.audioFile));
    EXPECT_EQ(ListMusic(m_pictures.Path()),
        QStringList({*slide.audioFile, m_pictures.Path(u"Song2.MP3"_s), m_pictures.Path(u"song10.ogg"_s)}));
}

TEST_F(SlideShow, SaysOnTheScreenWhyItIsSilent)
{
    m_show.ShowFullScreen(m_show.screen());
    Start({"red.jpg", "green.jpg"});
    ASSERT_TRUE(WaitFor(QStringLiteral("red")));
    m_show.Pause();

    const QImage before = m_show.grab().toImage();
    QSignalSpy silent(&m_show.Sound(), &CSlideSound::StaysSilent);
    m_show.Sound().SetMusicFolder(u"/media/away"_s);
    ASSERT_TRUE(silent.wait());
    EXPECT_NE(m_show.grab().toImage(), before);

    Write(u"song.mp3"_s, "no sound");
    m_show.Sound().SetMusicFolder(m_pictures.Path());
    EXPECT_TRUE(QTest::qWaitFor([&] { return silent.back().front() == orv::Str(266506); }, 20000));
}

TEST(SlideShowSettings, AreKeptByTheDialogUnlessPeopleSayNo)
{
    const QString key = u"Software\\SlideShowTest"_s;
    SlideShowSettings settings{.look = {SlideStyle::Collage, Qt::blue, true, true, 1, SlideColours::Vivid},
        .transitions = {},
        .autoHide = false,
        .repeat = false,
        .order = SlideOrder::Random,
        .displayMs = 4000,
        .musicFolder = u"/music"_s,
        .playsItemSounds = true};
    settings.look.footer = {true, u"Summer"_s, SlideTextAlign::Right, QFont(u"Inter"_s, 30), Qt::red, false, Qt::green};
    settings.look.header.font = settings.look.footer.font;
    {
        orv::COptions options(key);
        EXPECT_EQ(LoadSlideShowSettings(options).transitions, std::vector{SlideTransition::Fade});
        SaveSlideShowSettings(options, settings);
    }
    for (const bool remembers : {false, true}) {
        orv::COptions options(key);
        CSlideShowDlg dialog(nullptr, options, {});
        const SlideShowSettings shown = dialog.GetSettings();
        EXPECT_EQ(shown.look.footer.font.pointSize(), 30);
        settings.look.header.font = settings.look.footer.font = shown.look.footer.font;
        EXPECT_EQ(shown, settings);
        dialog.findChild<CMirellIntegerEdit*>()->setValue(45);
        for (QCheckBox* box : dialog.findChildren<QCheckBox*>())
            if (box->text() == orv::Str(122757))
                box->setChecked(remembers);
        dialog.accept();
        EXPECT_EQ(dialog.GetSettings().displayMs, 30000);
        EXPECT_EQ(LoadSlideShowSettings(options).displayMs, remembers ? 30000 : 4000);
    }
}

TEST(SaverPictures, ComeBackAsFarAsTheirFileIsWhole)
{
    const std::vector<SaverPicture> pictures{
        {u"/photos/a.jpg"_s}, {orv::FromFileBytes("/photos/\xFF \\b.jpg"), u"Ярослав"_s, u"2026"_s}};
    ASSERT_TRUE(WriteSaverPictures(pictures));
    EXPECT_EQ(ReadSaverPictures(), pictures);

    QFile file(orv::LocalDataPath(u"Orv Systems/torvel.data"_s));
    ASSERT_TRUE(file.open(QFile::ReadWrite));
    EXPECT_EQ(file.peek(29), QByteArray("d\0\0\0\x0D\0\0\0\0\0\0\0\0\0\0\0/photos/a.jpg", 29));
    for (qint64 size = file.size() - 1; size >= 0; --size) {
        file.resize(size);
        EXPECT_EQ(ReadSaverPictures()->size(), size >= 29 ? 1U : 0U) << size;
    }
    ASSERT_TRUE(file.remove());
    EXPECT_TRUE(ReadSaverPictures()->empty());
    ASSERT_TRUE(QDir().mkdir(file.fileName())); // as little to be read as what lies on a disk that fails
    EXPECT_EQ(ReadSaverPictures(), std::nullopt);
    ASSERT_TRUE(QDir().rmdir(file.fileName()));
}

TEST_F(SlideShow, TellsInItsTextsWhatIsShown)
{
    TestWindow window;
    const auto entry = window.m_dataManager.GetEntryForPath(m_pictures.Path(QStringLiteral("red.jpg")));
    const QString name = GetFieldPlaceholder(MDSF_FILE_NAME), size = GetFieldPlaceholder(MDSF_IMAGE_DIMENSIONS);
    ASSERT_NE(name, size);
    EXPECT_EQ(ExpandFieldPlaceholders(name + QStringLiteral(" <3 <a:b> ") + name, *entry),
        QStringLiteral("red.jpg <3 <a:b> red.jpg"));
    EXPECT_TRUE(ExpandFieldPlaceholders(size, *entry).contains(QStringLiteral("300")));
}

TEST_F(SlideShow, TakesTheFilesOfTheChoice)
{
    ASSERT_TRUE(
        QFile::copy(m_pictures.Path(QStringLiteral("red.jpg")), m_pictures.Path(QStringLiteral("Holidays/beach.jpg"))));
    for (const QString& folder : {u"Holidays/[Originals]"_s, u"Holidays/Later"_s}) {
        ASSERT_TRUE(QDir(m_pictures.Path()).mkdir(folder));
        ASSERT_TRUE(QFile::copy(m_pictures.Path(u"red.jpg"_s), m_pictures.Path(folder + u"/deep.jpg"_s)));
    }
    TestWindow window;
    const auto entry = [&](const char* name) {
        return window.m_dataManager.GetEntryForPath(m_pictures.Path(QString::fromLatin1(name)));
    };
    SlideSelection selection;
    selection.chosen = CDirRefTable({entry("Holidays"), entry("red.jpg")});
    selection.listing = CDirRefTable({entry("Holidays"), entry("blue.jpg"), entry("green.jpg"), entry("red.jpg")});
    EXPECT_EQ(CountChosen(selection).GetKind(), SlideSelectionKind::FilesAndFolders);

    const std::pair<int, QStringList> cases[] = {
        {0, {"blue", "green", "red"}},
        {1, {"beach", "deep", "blue", "green", "red"}},
        {2, {"red"}},
        {3, {"beach"}},
        {4, {"beach", "deep"}},
        {5, {"beach", "red"}},
    };
    for (const auto& [choice, expected] : cases) {
        QStringList names;
        for (const CD3DSlideShowItem& item : CollectSlides(choice, selection).items)
            names.append(QFileInfo(item.path).baseName());
        EXPECT_EQ(names, expected) << choice;
    }

    selection.chosen = CDirRefTable({entry("Holidays/Later"), entry("red.jpg")});
    ASSERT_TRUE(selection.chosen[0]->IsFolder());
    ASSERT_TRUE(QDir(m_pictures.Path(u"Holidays/Later"_s)).removeRecursively()); // its disk isn't connected any more
    const CD3DSlideShow::Collected slides = CollectSlides(5, selection);
    EXPECT_EQ(slides.items.size(), 1);
    EXPECT_TRUE(slides.missing.contains(u"Holidays/Later"_s)) << slides.missing.toStdString();
}

} // namespace
