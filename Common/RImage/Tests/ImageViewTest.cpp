#include "Common/RImage/View/ImageView.h"

#include "Common/PImage/Pixels/PictureDraw.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Platform/Tests/SilentDisk.h"

#include <QPainter>
#include <QTemporaryDir>
#include <QTest>

#include <gmock/gmock.h>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

// Left half red, right half blue, a green line of one pixel on top.
QImage Halves(int width, int height)
{
    QImage picture(width, height, QImage::Format_RGB32);
    picture.fill(Qt::red);
    QPainter painter(&picture);
    painter.fillRect(width / 2, 0, width / 2, height, Qt::blue);
    painter.fillRect(0, 0, width, 1, Qt::green);
    return picture;
}

class View : public testing::Test {
protected:
    void Show(const QImage& picture)
    {
        const QString path = m_folder.filePath(u"picture.png"_s);
        ASSERT_TRUE(picture.save(path));
        m_view.resize(400, 300);
        m_view.SetBackground(Qt::black);
        m_view.SetSharpening(false);
        m_view.show();
        m_view.SetImage(OpenImageShared(path));
        ASSERT_TRUE(QTest::qWaitFor([this] { return m_view.GetPage().isComplete; }));
    }

    QColor At(int x, int y) { return m_view.grab().toImage().pixelColor(x, y); }

    QTemporaryDir m_folder;
    ImageView m_view;
};

TEST_F(View, MagnifiesWithAllPixelsWhatIsShownSmall)
{
    Show(Halves(4000, 3000));
    ASSERT_LT(m_view.GetPage().dib->GetWidth(), 4000);
    m_view.SetNeedsAllPixels(true);
    ASSERT_TRUE(
        QTest::qWaitFor([this] { return m_view.GetPage().isComplete && m_view.GetPage().dib->GetWidth() == 4000; }));
    const QImage middle = m_view.DrawPart({2000, 1500}, 1, {100, 100}, Enlarging::Smooth);
    EXPECT_EQ(middle.pixelColor(49, 50), QColor(Qt::red));
    EXPECT_EQ(middle.pixelColor(50, 50), QColor(Qt::blue));
    const QImage corner = m_view.DrawPart({0, 0}, 1, {100, 100}, Enlarging::Smooth); // nothing from beyond the edge
    EXPECT_EQ(corner.pixelColor(0, 0), QColor(Qt::green));
    EXPECT_EQ(corner.pixelColor(0, 1), QColor(Qt::red));
}

TEST_F(View, DrawsShapesAnewAtEachZoom)
{
    m_view.resize(400, 300);
    m_view.SetSharpening(false);
    m_view.SetFitRules(true, true);
    m_view.show();
    m_view.SetImage(std::make_shared<Image>(std::make_shared<MemoryImageSource>(u"drawing.svg"_s,
        "<svg xmlns='http://www.w3.org/2000/svg' width='20' height='15'>"
        "<rect width='20' height='15' fill='red'/><rect width='10' height='15' fill='blue'/></svg>")));
    ASSERT_TRUE(
        QTest::qWaitFor([this] { return m_view.GetPage().isComplete && m_view.GetPage().dib->GetWidth() == 400; }));
    EXPECT_DOUBLE_EQ(m_view.GetZoom(), 20);
    EXPECT_EQ(At(198, 100), QColor(Qt::blue));
    EXPECT_EQ(At(201, 100), QColor(Qt::red)); // 20 pixels of mixed colours lie here when small pixels are stretched
}

TEST_F(View, FitsLargePicturesAndLeavesSmallOnes)
{
    Show(Halves(1600, 800));
    EXPECT_DOUBLE_EQ(m_view.GetZoom(), 0.25);
    EXPECT_EQ(m_view.GetPictureRect(), QRect(0, 50, 400, 200));
    EXPECT_EQ(m_view.GetPage().dib->GetWidth(), 400); // no pixel more than needed
    EXPECT_EQ(At(100, 150), QColor(Qt::red));
    EXPECT_EQ(At(300, 150), QColor(Qt::blue));
    EXPECT_EQ(At(200, 20), QColor(Qt::black));

    Show(Halves(40, 20));
    EXPECT_DOUBLE_EQ(m_view.GetZoom(), 1);
    m_view.SetFitRules(true, true);
    EXPECT_DOUBLE_EQ(m_view.GetZoom(), 10);
}

TEST_F(View, ZoomsInOnThePointUnderThePointer)
{
    Show(Halves(1600, 800));
    const QPointF pointer(250, 120), point = m_view.ToPicture(pointer);
    m_view.SetZoom(1, pointer);
    EXPECT_NEAR(m_view.ToPicture(pointer).x(), point.x(), 1);
    EXPECT_NEAR(m_view.ToPicture(pointer).y(), point.y(), 1);
    ASSERT_TRUE(QTest::qWaitFor([this] { return m_view.GetPage().isComplete; }));

    // The border between the halves is as sharp as in the file.
    const int border = m_view.GetPictureRect().left() + 800;
    EXPECT_EQ(At(border - 1, 150), QColor(Qt::red));
    EXPECT_EQ(At(border, 150), QColor(Qt::blue));
}

TEST_F(View, MovesOnlyAsFarAsThePictureGoes)
{
    Show(Halves(1600, 800));
    m_view.SetZoom(1);
    ASSERT_TRUE(QTest::qWaitFor([this] { return m_view.GetPage().isComplete; }));
    m_view.grab(); // from here on only strips are drawn
    m_view.ScrollBy({-5000, -5000});
    EXPECT_EQ(m_view.GetPictureRect().topLeft(), QPoint(0, 0));
    EXPECT_EQ(At(200, 0), QColor(Qt::green));
    m_view.ScrollBy({700, 10}); // drawn from what stood there and a new strip
    EXPECT_EQ(At(99, 290), QColor(Qt::red));
    EXPECT_EQ(At(100, 290), QColor(Qt::blue));
    EXPECT_EQ(At(399, 5), QColor(Qt::blue));
    m_view.ScrollBy({5000, 5000});
    EXPECT_EQ(m_view.GetPictureRect().bottomRight(), QPoint(399, 299));
}

TEST_F(View, TakesWhatWasDecodedBeforeThereWasAWindow)
{
    const QString path = m_folder.filePath(u"early.png"_s);
    ASSERT_TRUE(Halves(1600, 800).save(path));
    PageOrder order;
    order.box = {400, 300};
    EarlyPage early = DecodeEarly(path, order);
    ASSERT_TRUE(QTest::qWaitFor([&] { return !early.loader->IsBusy(); }));
    ASSERT_TRUE(QFile::remove(path)); // it isn't read twice

    m_view.resize(400, 300);
    m_view.show();
    const auto image = early.image;
    m_view.Expect(std::move(early));
    m_view.SetImage(image);
    ASSERT_TRUE(QTest::qWaitFor([this] { return m_view.GetPage().isComplete; }));
    EXPECT_EQ(At(100, 150), QColor(Qt::red));
    EXPECT_EQ(m_view.GetPage().dib->GetWidth(), 400);
}

TEST_F(View, MarksLostDetailBeforeGammaBrightens)
{
    const struct {
        QColor picture, warned, brightened;
    } cases[] = {
        {{255, 255, 255}, {255, 0, 0}, {255, 255, 255}},
        {{0, 0, 0}, {0, 255, 0}, {0, 0, 0}},
        {{90, 90, 255}, {145, 60, 170}, {151, 151, 255}},
        {{64, 64, 64}, {64, 64, 64}, {128, 128, 128}},
    };
    for (const auto& [colour, warned, brightened] : cases) {
        QImage picture(40, 30, QImage::Format_RGB32);
        picture.fill(colour);
        Show(picture);
        m_view.SetGamma(1);
        m_view.SetExposureWarning(true);
        EXPECT_EQ(At(200, 150), warned);
        EXPECT_EQ(At(5, 5), QColor(Qt::black)); // the background is no shadow
        m_view.SetExposureWarning(false);
        m_view.SetGamma(2);
        EXPECT_EQ(At(200, 150), brightened);
    }
}

TEST_F(View, TakesOverWhatWasAnsweredToAnotherWindowMeanwhile)
{
    const QString path = m_folder.filePath(u"next.png"_s);
    ASSERT_TRUE(Halves(1600, 800).save(path));
    QObject other;
    EarlyPage next{OpenImageShared(path), {400, 300},
        std::make_unique<CPageLoader>(UiPort(&other), [](const ViewPage&) { ADD_FAILURE(); })};
    next.loader->Load({.image = next.image, .box = next.box, .colours = {}});
    while (next.loader->IsBusy()) // without taking its answers
        std::this_thread::yield();

    m_view.resize(400, 300);
    const auto image = next.image;
    m_view.Expect(std::move(next));
    m_view.SetImage(image);
    ASSERT_TRUE(QTest::qWaitFor([this] { return m_view.GetPage().isComplete; }));
    EXPECT_EQ(m_view.GetPage().dib->GetWidth(), 400);
}

TEST(PageLoader, EndsAlsoWhileItsDiskIsSilent)
{
    const SilentDisk disk;
    if (!disk.IsMounted())
        GTEST_SKIP() << "this user may not mount";
    CPageLoader loader;
    loader.Load({.image = OpenImageShared(disk.Path() + u"/a.jpg"_s), .colours = {}});
    QThread::msleep(100); // it asks the disk
}

TEST_F(View, ShowsOtherColoursThanThePictureHasUntilItIsTold)
{
    const auto isGrey = [](QColor colour) { return colour.red() == colour.green() && colour.green() == colour.blue(); };
    Show(Halves(4000, 2000));
    m_view.SetLens(LensKind::BlackAndWhite);
    ASSERT_TRUE(QTest::qWaitFor([&] { return isGrey(At(100, 150)); }));
    EXPECT_EQ(m_view.GetPage().dib->GetRect(), m_view.GetPage().decoded);
    m_view.SetZoom(1); // before the new pixels are there
    EXPECT_TRUE(isGrey(At(100, 150)));
    m_view.SetTurn(90);
    EXPECT_TRUE(isGrey(At(100, 150)));
    ASSERT_TRUE(QTest::qWaitFor([this] { return m_view.GetPage().isComplete; }));
    EXPECT_TRUE(isGrey(At(100, 150)));
    const ViewPage known = m_view.GetPage();
    m_view.SetImage(m_view.GetImage(), known); // another one that was decoded ahead
    EXPECT_TRUE(isGrey(At(100, 150)));
    m_view.SetLens(LensKind::None);
    EXPECT_FALSE(isGrey(At(100, 150)));
}

TEST(ViewLensEffect, TheFirstRowsOfAPictureHaveItAtOnce)
{
    QObject window;
    ViewLensEffect effect(UiPort(&window), [] {});
    effect.SetKind(LensKind::BlackAndWhite);
    ViewPage page;
    page.nativeSize = {2000, 1500};
    page.dib = FromQImage(Halves(2000, 1500).convertToFormat(QImage::Format_RGB888));
    int shown = 0;
    for (const int rows : {1, 500, 1000, 1500}) {
        page.decoded = {0, 0, 2000, rows};
        page.isComplete = rows == 1500;
        if (page.isComplete)
            effect.Start(page);
        else
            EXPECT_TRUE(effect.Grow(page)) << "nothing else shows it";
        const ViewPage& result = effect.GetResult();
        if (rows == 1)
            continue; // less than one of its own
        ASSERT_TRUE(result.HasPixels());
        EXPECT_GT(result.decoded.height(), std::exchange(shown, result.decoded.height()));
        const QColor last = ToQImage(result.dib).pixelColor(result.decoded.bottomLeft());
        EXPECT_EQ(last.red(), last.blue());
        EXPECT_GT(last.red(), 0);
    }
    EXPECT_EQ(effect.GetResult().decoded, effect.GetResult().dib->GetRect());
    EXPECT_FALSE(effect.Grow(page)) << "all of it is there";
}

TEST_F(View, TellsWhyThereIsNoPicture)
{
    Show(Halves(800, 400));
    QFile(m_folder.filePath(u"broken.jpg"_s)).open(QIODevice::WriteOnly);
    m_view.SetImage(OpenImageShared(m_folder.filePath(u"broken.jpg"_s)));
    ASSERT_TRUE(QTest::qWaitFor([this] { return m_view.GetPage().isComplete; }));
    EXPECT_NE(m_view.GetPage().error, 0);
    EXPECT_FALSE(m_view.GetPage().errorText.isEmpty());
    EXPECT_EQ(At(200, 150), QColor(Qt::black));
}

TEST_F(View, SaysThatAPartIsShownOnlyWhenOneIs)
{
    for (const int percent : {0, 50}) {
        const QString path = m_folder.filePath(u"cut%1.jpg"_s.arg(percent));
        ASSERT_TRUE(Halves(800, 400).save(path));
        QFile file(path);
        ASSERT_TRUE(file.resize(file.size() * percent / 100));
        m_view.SetImage(OpenImageShared(path));
        ASSERT_TRUE(QTest::qWaitFor([this] { return m_view.GetPage().isComplete; }));
        EXPECT_EQ(m_view.GetPage().errorText.contains(u"What could be read is shown."), percent > 0);
    }
}

TEST_F(View, ZoomsADamagedPictureThatHasAThumbnail)
{
    Show(Halves(800, 400));
    ViewPage thumbnail = m_view.GetPage();
    thumbnail.isSubstitute = true;
    QFile(m_folder.filePath(u"broken.jpg"_s)).open(QIODevice::WriteOnly);
    m_view.SetImage(OpenImageShared(m_folder.filePath(u"broken.jpg"_s)), thumbnail);
    ASSERT_TRUE(QTest::qWaitFor([this] { return m_view.GetPage().isComplete; }));
    m_view.SetZoom(1); // of a size that nobody knows
    EXPECT_EQ(At(200, 150), QColor(Qt::black));
}

} // namespace
