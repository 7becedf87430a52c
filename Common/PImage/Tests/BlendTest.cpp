#include "Common/PImage/Blend/BlendImage.h"
#include "Common/PImage/Blend/BlendPixel.h"
#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Filters/Colour/CNegative.h"
#include "Common/PImage/Filters/Geometry/CTransform.h"
#include "Common/PImage/Geometry.h"
#include "Common/PImage/Measure.h"
#include "Common/PImage/SizeConversions.h"

#include <gtest/gtest.h>

using namespace orv;

namespace {

CDIBPtr Plain(QSize size, PixelFormat format, uint8_t grey, uint16_t alpha = 0xFFFF)
{
    const CDIBPtr dib = CDIBFactory::GetInstance()->GetDIB(size.width(), size.height(), 32);
    IP_Fill(dib, {grey, grey, grey}, alpha);
    return IP_ConvertPixelFormat(dib, format);
}

TEST(Blend, ModesKeepTheirArithmetic)
{
    using enum BlendMode;
    const struct {
        BlendMode mode;
        int below, above, result;
    } cases[] = {{Screen, 100, 100, 161}, {Multiply, 255, 255, 254}, {Dodge, 100, 64, 150}, {Burn, 100, 191, 62},
        {Overlay, 128, 0, 1}, {Overlay, 255, 3, 255}, {HardLight, 0, 128, 1}, {SoftLight, 128, 255, 191},
        {Exclusion, 1, 255, 255}, {VividLight, 0, 200, 0}, {VividLight, 192, 50, 100}, {PinLight, 200, 50, 100},
        {LinearLight, 100, 129, 102}, {HardMix, 100, 155, 255}, {Subtract, 10, 20, 0}, {Divide, 50, 99, 128},
        {Hue, 70, 200, 70}, {Luminosity, 70, 200, 200}, {Add, 200, 200, 255}, {DiffNoMask, 70, 200, 70}};
    for (const auto& [mode, below, above, result] : cases) {
        EXPECT_EQ(BlendChannel8(mode, uint8_t(below), uint8_t(above)), result) << int(mode);
        EXPECT_NEAR(BlendChannel16(mode, uint16_t(below * 257), uint16_t(above * 257)) / 257.0, result, 2) << int(mode);
    }
    EXPECT_EQ(BlendModeFromName(BlendModeToName(PinLight)), PinLight);
    EXPECT_EQ(BlendModeFromName(BlendModeToName(Add)), Normal);
}

TEST(Blend, PlacesClipsAndWeighsInEveryFormat)
{
    for (PixelFormat format : {FormatGray8, FormatGray16, FormatBGR24, FormatBGRA32, FormatRGBA64}) {
        const CDIBPtr result = CompositeImages(Plain({8, 8}, format, 0), {}, Plain({4, 4}, format, 200),
            Plain({4, 4}, FormatGray8, 255), {.addPoint = {-1, 1}, .opacity = 50, .clip = QRect(0, 0, 8, 3)});
        ASSERT_TRUE(result) << format;
        EXPECT_EQ(IP_GetContentBounds(IP_ConvertPixelFormat(result, FormatGray8)), QRect(0, 1, 3, 2)) << format;
        EXPECT_NEAR(result->GetPixel(2, 2).red, 100, 1) << format;
    }
    const CDIBPtr deep = Plain({4, 4}, FormatRGBA64, 0);
    EXPECT_FALSE(BlendImageOnto(deep, {}, deep, Plain({4, 4}, FormatGray8, 255), {}));
}

TEST(Blend, AlphaTakesPartAsAsked)
{
    using enum AlphaChannelBlend;
    const struct {
        AlphaChannelBlend rule;
        int grey, alpha;
    } cases[] = {{KeepAlpha, 240, 51}, {Over, 190, 132}, {AllChannels, 240, 102}, {AlphaOnly, 20, 102}};
    for (const auto& [rule, grey, alpha] : cases) {
        const CDIBPtr below = Plain({1, 1}, FormatBGRA32, 20, 51 * 257);
        ASSERT_TRUE(BlendImageOnto(below, {}, Plain({1, 1}, FormatBGRA32, 240, 102 * 257), {}, {rule}));
        EXPECT_NEAR(below->GetPixelBGRA(0, 0).red, grey, 1);
        EXPECT_EQ(below->GetPixelBGRA(0, 0).reserved, alpha);
    }
}

TEST(Blend, BrushesPaintThroughTheirMasks)
{
    const CDIBPtr canvas = Plain({8, 8}, FormatBGR24, 0), mask = Plain({8, 8}, FormatGray8, 255);
    ASSERT_TRUE(BlendImageThroughMask(
        canvas, Plain({8, 8}, FormatBGR24, 90), Plain({3, 3}, FormatGray8, 255), {.addPoint = {6, 0}}));
    EXPECT_EQ(IP_GetThresholdBounds(IP_ConvertPixelFormat(canvas, FormatGray8), 80), QRect(6, 0, 2, 3));

    ASSERT_TRUE(BlendColorOverBase(canvas, Plain({8, 8}, FormatRGBA64, 100), MakeColorRef(200, 100, 0), mask,
        {.opacity = 50, .clip = QRect(0, 7, 1, 5)}));
    EXPECT_EQ(canvas->GetPixel(0, 7), (ColorQuad{50, 100, 150}));
    EXPECT_EQ(canvas->GetPixel(0, 6), ColorQuad{});
}

TEST(Measure, TellsPicturesApart)
{
    const CDIBPtr grey = Plain({5, 3}, FormatBGR24, 90), marked = Plain({5, 3}, FormatBGR24, 90);
    EXPECT_TRUE(IP_PixelsEqual(grey, marked));
    EXPECT_FALSE(IP_PixelsEqual(Plain({5, 3}, FormatBGRA32, 90), grey));
    marked->SetPixel24(4, 0, {0, 0, 255});
    EXPECT_FALSE(IP_PixelsEqual(grey, marked));
    EXPECT_TRUE(IP_IsGray24(grey));
    EXPECT_FALSE(IP_IsGray24(marked));
    EXPECT_EQ(IP_AverageColor24(marked), MakeColorRef(101, 84, 84));
    EXPECT_EQ(IP_AverageBrightness24(grey), 90);
    EXPECT_EQ(IP_AverageBrightness24(grey, Plain({5, 3}, FormatGray8, 0)), 0);
}

TEST(Negative, TurnsColoursOfPalettesToo)
{
    const CDIBPtr picture = Plain({4, 4}, FormatBGR24, 10);
    picture->SetPixel24(1, 1, {0, 0, 255});
    const CDIBPtr result = CNegative().Apply(IP_ConvertPixelFormat(picture, FormatPalette8), CNegativeParams());
    EXPECT_EQ(result->GetPixel(1, 1), (ColorQuad{255, 255, 0}));
}

TEST(Transform, TurnsWithoutLosingAnEdgeAndFillsAtFullDepth)
{
    const CDIBPtr picture = Plain({5, 3}, FormatBGR24, 90);
    picture->SetPixel24(0, 0, {0, 0, 255});
    CTransformParams params;
    params.m_matrix = QTransform(0, 1, -1, 0, 3, 0);
    params.m_outputSize = {3, 5};
    params.m_interpolation = Interpolation::Bicubic;
    EXPECT_TRUE(IP_PixelsEqual(CTransform().Apply(picture, params), IP_Rotate90(picture, 90)));

    params.m_matrix = QTransform::fromTranslate(0, 2);
    params.m_fillColor = MakeColorRef(255, 255, 255);
    params.m_transparentFill = false;
    uint64_t pixel = 0;
    (void)CTransform().Apply(Plain({5, 3}, FormatRGBA64, 0), params)->GetPixel(0, 1, &pixel);
    EXPECT_EQ(pixel, ~uint64_t(0));

    params.m_matrix = QTransform::fromScale(0, 1);
    EXPECT_FALSE(CTransform().Apply(picture, params));
}

TEST(SizeConversions, FitsAndConverts)
{
    EXPECT_EQ(ComputeScaledRect({16, 9}, {1000, 1000}, ScaledRectType::Box, true), QSize(1000, 563));
    EXPECT_EQ(ComputeScaledRect({2, 3}, {800, 600}, ScaledRectType::TurnedBox, false), QSize(600, 800));
    EXPECT_EQ(ComputeScaledRect({3000, 2000}, {1, 600}, ScaledRectType::LongSide, false), QSize(600, 400));
    EXPECT_EQ(ComputeScaledRect({3000, 2000}, {1, 600}, ScaledRectType::ShortSide, false), QSize(900, 600));
    EXPECT_EQ(
        ConvertSizeToPixels({2, 1}, LengthUnit::Inches, {300, PrintResolution::PerCentimetre}), QSizeF(1524, 762));
}

} // namespace
