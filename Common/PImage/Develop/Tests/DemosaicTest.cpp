#include "Common/PImage/Develop/Raw/Demosaic.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Develop/DevelopProcessing.h"
#include "Common/PImage/Develop/Raw/CameraCurve.h"
#include "Common/PImage/Develop/Raw/UndoLensWarp.h"

#include <gmock/gmock.h>

using namespace orv;

namespace {

constexpr QSize Size(301, 155); // odd, and more than one tile

// Rings that get finer, on a colour that changes slowly.
double Scene(int x, int y, int colour)
{
    const double light = 0.55 + 0.4 * std::sin((x * x + y * y) / 700.0);
    return 60000 * light * std::array{0.3 + x / 1500.0, 0.9, 0.6 - y / 800.0}[size_t(colour)];
}

Mosaic MosaicOf(std::string_view colours)
{
    const size_t side = colours.size() == 4 ? 2 : 6;
    Mosaic mosaic{CDIBFactory::GetInstance()->GetDIB(Size.width(), Size.height(), 16, 0, nullptr, nullptr, true)};
    for (size_t y = 0; y < 6; ++y)
        for (size_t x = 0; x < 6; ++x)
            mosaic.pattern[y][x] = uint8_t(std::string_view("RGB").find(colours[y % side * side + x % side]));
    for (int y = 0; y < Size.height(); ++y)
        for (int x = 0; x < Size.width(); ++x)
            const_cast<uint16_t*>(mosaic.Row(y))[x] = uint16_t(Scene(x, y, mosaic.pattern[y % 6U][x % 6U]));
    return mosaic;
}

int At(const CDIBPtr& picture, int x, int y, int colour)
{
    return reinterpret_cast<const uint16_t*>(picture->GetScanLine(picture->GetHeight() - 1 - y))[4 * x + colour];
}

double Decibels(const CDIBPtr& picture)
{
    double squares = 0;
    for (int y = 0; y < Size.height(); ++y)
        for (int x = 0; x < Size.width(); ++x)
            for (int c = 0; c < 3; ++c)
                squares += std::pow((At(picture, x, y, c) - Scene(x, y, c)) / 65535, 2);
    return -10 * std::log10(squares / (3 * Size.width() * Size.height()));
}

TEST(Demosaic, FindsTheSceneBehindEveryPattern)
{
    for (const char* colours : {"RGGB", "GRBG", "GBRG", "BGGR", "GGRGGBGGBGGRBRGRBGGGBGGRGGRGGBRBGBRG"}) {
        SCOPED_TRACE(colours);
        const Mosaic mosaic = MosaicOf(colours);
        for (const auto quality : {DemosaicQuality::Fast, DemosaicQuality::Refined, DemosaicQuality::Smoothed})
            EXPECT_GT(Decibels(Demosaic(mosaic, {2.2, 1, 1.8, 1}, quality)),
                quality == DemosaicQuality::Fast ? 38
                    : mosaic.IsBayer()           ? 42
                                                 : 40);
        const CDIBPtr small = AverageMosaic(mosaic, 1);
        EXPECT_EQ(small->GetWidth(), Size.width() / mosaic.GetCellSize());
        for (int c = 0; c < 3; ++c)
            EXPECT_NEAR(At(small, 1, 0, c), Scene(3, 1, c), 700);
        EXPECT_FALSE(Demosaic(mosaic, {1, 1, 1, 1}, DemosaicQuality::Fast, [](int, int) { return false; }));
    }
}

TEST(LensWarp, MovesEachColourAroundItsCentre)
{
    const CDIBPtr picture = Demosaic(MosaicOf("RGGB"), {2.2, 1, 1.8, 1});
    const LensWarp warp{{{{0.5, 0, 0, 0}}, {}, {}}, {0.5 / Size.width(), 0.5 / Size.height()}};
    const CDIBPtr straight = UndoLensWarp(picture, warp);
    EXPECT_EQ(At(straight, 80, 40, 0), At(picture, 40, 20, 0));
    EXPECT_EQ(At(straight, 80, 40, 2), At(picture, 80, 40, 2));
}

TEST(CameraCurve, IsFoundAgainFromThePictureThatItMade)
{
    const CDIBPtr sensor = AverageMosaic(MosaicOf("RGGB"), 2);
    for (const double gain : {0.85, 1.3, 2.5}) {
        const auto raw = std::make_shared<RAWRenderSettings>();
        raw->whiteLevel = 65535;
        raw->params.m_exposure = -3;
        raw->cameraCurves = MakeCameraCurves(gain);
        const CDIBPtr own = ApplyDevelopProcessing(sensor, CDevelopParams(), {.raw = raw, .format = FormatBGR24});
        EXPECT_EQ(FitCameraCurves(sensor, *raw, own), raw->cameraCurves) << gain;
    }
}

TEST(CameraCurve, RisesAllTheWayToWhite)
{
    const CDIBPtr ramp = CDIBFactory::GetInstance()->GetDIB(256, 1, 64);
    ramp->AddFlags(DevelopFlagDemosaiced);
    for (size_t i = 0; i < 4 * 256; ++i)
        reinterpret_cast<uint16_t*>(ramp->GetBits())[i] = uint16_t(i / 4 * 257);
    for (int steps = 17; steps <= 50; ++steps) {
        const auto raw = std::make_shared<RAWRenderSettings>();
        raw->whiteLevel = 65535;
        raw->cameraCurves = MakeCameraCurves(steps / 20.0);
        const CDIBPtr shown = ApplyDevelopProcessing(ramp, CDevelopParams(), {.raw = raw});
        for (int x = 1; x < 256; ++x)
            ASSERT_GT(At(shown, x, 0, 1), At(shown, x - 1, 0, 1)) << steps << " at " << x;
    }
}

} // namespace
