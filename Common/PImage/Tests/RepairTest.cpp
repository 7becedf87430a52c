#include "Common/PImage/Convert.h"
#include "Common/PImage/Filters/Repair/CInpaintD.h"
#include "Common/PImage/Filters/Repair/CLiquifyRenderer.h"
#include "Common/PImage/Tests/TestPicture.h"
#include "Common/PImage/ToQImage.h"

#include <QRegion>

#include <gtest/gtest.h>

namespace orv {

namespace {

QImage MakeStripes(QSize size)
{
    QImage picture(size, QImage::Format_RGB32);
    for (int y = 0; y < size.height(); ++y)
        for (int x = 0; x < size.width(); ++x)
            picture.setPixel(x, y, y < size.height() / 3 ? qRgb(90, 140, 230) : qRgb(40, x / 6 % 2 ? 200 : 60, 30));
    return picture;
}

QImage Painted(QImage picture, const QRegion& area, Qt::GlobalColor colour)
{
    QPainter painter(&picture);
    for (const QRect& part : area)
        painter.fillRect(part, colour);
    painter.end();
    return picture;
}

CDIBPtr Inpaint(
    const QImage& picture, const QRegion& hole, PixelFormat format = FormatBGRA32, const Progress& progress = {})
{
    CInpaintDParams params;
    params.SetMask(IP_ConvertPixelFormat(
        FromQImage(Painted(Painted(picture, picture.rect(), Qt::black), hole, Qt::white)), FormatGray8));
    params.m_progress = progress;
    return CInpaintD().Apply(IP_ConvertPixelFormat(FromQImage(Painted(picture, hole, Qt::red)), format), params);
}

} // namespace

TEST(Inpainting, TextureAndHorizonGoOnThroughTheHoleAndTheRestStays)
{
    const struct {
        QSize size;
        QRect hole;
        PixelFormat format;
    } cases[]{{{400, 300}, {150, 70, 60, 70}, FormatBGR24}, {{400, 300}, {0, 260, 50, 40}, FormatBGRA32},
        {{901, 601}, {801, 150, 100, 131}, FormatRGBA64}};
    for (const auto& [size, hole, format] : cases) {
        const QImage picture = MakeStripes(size);
        const QImage filled = ToQImage(Inpaint(picture, hole, format)).convertToFormat(QImage::Format_RGB32);
        EXPECT_LT(MeanDifference(filled.copy(hole), picture.copy(hole)), 3) << hole.x();
        EXPECT_EQ(MeanDifference(Painted(filled, hole, Qt::red), Painted(picture, hole, Qt::red)), 0);
    }
}

TEST(Inpainting, SpotsFarApartAreFilledEachFromWhatIsAroundIt)
{
    const QImage picture = MakeStripes({400, 300});
    const QRegion spots = QRegion(20, 20, 30, 30) + QRegion(350, 240, 40, 40) + QRegion(60, 200, 20, 50);
    const QImage filled = ToQImage(Inpaint(picture, spots)).convertToFormat(QImage::Format_RGB32);
    for (const QRect& spot : spots)
        EXPECT_LT(MeanDifference(filled.copy(spot), picture.copy(spot)), 3) << spot.x();
    EXPECT_EQ(MeanDifference(Painted(filled, spots, Qt::red), Painted(picture, spots, Qt::red)), 0);
}

TEST(Inpainting, WithoutRoomForAPatchTheRimIsDrawnOverIt)
{
    const QImage flat = Painted(MakeStripes({8, 8}), {0, 0, 8, 8}, Qt::blue);
    EXPECT_EQ(MeanDifference(ToQImage(Inpaint(flat, {2, 2, 4, 4})), flat), 0);
}

TEST(Inpainting, NothingComesOfTooMuchOrWhenStopped)
{
    const QImage picture = MakeStripes({100, 100});
    EXPECT_FALSE(Inpaint(picture, {0, 0, 100, 51}));
    EXPECT_FALSE(Inpaint(picture, {40, 40, 20, 20}, FormatBGRA32, [](int, int) { return false; }));
}

TEST(Liquify, APushTakesThePaintAlongAtAnyScaleAndCanBeRestored)
{
    const CLiquifyRenderer::Brush brush{.radius = 0.2, .feathering = 0.5};
    CLiquifyRenderer renderer({3000, 2000});
    renderer.AddDispMapSegment(brush, {0.25, 0.6}, {0.45, 0.4});
    const QImage picture = MakeTestPicture(300, 200);
    for (const int scale : {1, 3}) {
        const QImage pushed = ToQImage(renderer.Render(FromQImage(picture.scaled(picture.size() * scale)), {}));
        EXPECT_EQ(pushed.pixel(QPoint(135, 80) * scale), picture.pixel(75, 120));
        EXPECT_EQ(pushed.pixel(QPoint(280, 180) * scale), picture.pixel(280, 180));
    }
    for (int dab = 0; dab < 30; ++dab)
        renderer.RestoreAtPoint({.radius = 0.6, .feathering = 0}, {0.35, 0.5});
    EXPECT_LT(MeanDifference(ToQImage(renderer.Render(FromQImage(picture), {})), picture), 0.1);
}

TEST(Liquify, BulgingGrowsPinchingShrinksAndTheFillShowsAtTheEdge)
{
    const QImage dot
        = Painted(Painted(MakeStripes({100, 100}), {0, 0, 100, 100}, Qt::white), {40, 40, 20, 20}, Qt::red);
    CLiquifyRenderer bulged({100, 100}), pinched({100, 100});
    for (int dab = 0; dab < 20; ++dab) {
        bulged.AddBulgePoint({.radius = 0.4}, {0.5, 0.5});
        pinched.AddPinchPoint({.radius = 0.4}, {0.5, 0.5});
    }
    pinched.AddDispMapSegment({.radius = 0.1}, {0, 0.95}, {0.05, 0.95});
    EXPECT_EQ(ToQImage(bulged.Render(FromQImage(dot), {})).pixelColor(64, 50), Qt::red);
    const QImage small = ToQImage(pinched.Render(FromQImage(dot), {.blue = 255}));
    EXPECT_EQ(small.pixelColor(58, 50), Qt::white);
    EXPECT_EQ(small.pixelColor(1, 95), Qt::blue);
}

} // namespace orv
