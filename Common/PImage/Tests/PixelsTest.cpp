#include "Common/PImage/Alpha.h"
#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Colour/ReduceColours.h"
#include "Common/PImage/ConversionPlan.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Curves.h"
#include "Common/PImage/Drawing.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Masks.h"
#include "Common/PImage/Pixels/CRowReducer.h"
#include "Common/PImage/Tests/TestPicture.h"
#include "Common/PImage/ToQImage.h"

#include <QPainter>

#include <gmock/gmock.h>

using namespace orv;
using testing::ElementsAre;

namespace {

CDIBPtr OnePixel(PixelFormat format, const ColorQuad& colour, uint16_t alpha = 0xFFFF)
{
    const CDIBPtr dib = CDIBFactory::GetInstance()->GetDIB(1, 1,
        format == FormatBGRA32       ? 32
            : format == FormatRGBA64 ? 64
                                     : 24);
    EXPECT_TRUE(IP_Fill(dib, colour, alpha));
    return dib;
}

// Whatever the way from one format to another, the picture can be recognised afterwards.
TEST(Convert, EveryFormatReachesEveryOther)
{
    constexpr std::array formats{FormatRGB555, FormatBGR24, FormatRGBA64, FormatGray1, FormatGray4, FormatGray8,
        FormatGray16, FormatPalette1, FormatPalette4, FormatPalette8, FormatBGRA32};
    const CDIBPtr source = FromQImage(MakeTestPicture(96, 64));
    for (const PixelFormat from : formats) {
        const CDIBPtr start = IP_ConvertPixelFormat(source, from);
        ASSERT_TRUE(start) << from;
        for (const PixelFormat to : formats) {
            SCOPED_TRACE(testing::Message() << from << " to " << to);
            const CDIBPtr result = IP_ConvertPixelFormat(start, to);
            ASSERT_TRUE(result);
            EXPECT_EQ(result->GetBitCount(), IP_ConvertPixelFormat(source, to)->GetBitCount());
            // Light stays light and dark stays dark, in the quarters of the picture.
            const QImage before = ToQImage(source)
                                      .convertToFormat(QImage::Format_RGB32)
                                      .scaled(2, 2, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
            const QImage after = ToQImage(result)
                                     .convertToFormat(QImage::Format_RGB32)
                                     .scaled(2, 2, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
            for (const QPoint at : {QPoint(0, 0), QPoint(1, 0), QPoint(0, 1), QPoint(1, 1)})
                EXPECT_NEAR(qGray(before.pixel(at)), qGray(after.pixel(at)), 16);
        }
    }
}

TEST(Convert, SavesWhiteWhereAPictureIsTransparent)
{
    const CDIBPtr picture = CDIBFactory::GetInstance()->GetDIB(2, 1, 32);
    ASSERT_TRUE(IP_Fill(picture, {}));
    picture->GetScanLine(0)[3] = 0;
    for (const PixelFormat format : {FormatBGR24, FormatPalette8, FormatGray8}) {
        const CDIBPtr saved = IP_ConvertOverWhite(picture, format);
        ASSERT_TRUE(saved);
        EXPECT_EQ(saved->GetPixel(0, 0).green, 255) << format;
        EXPECT_EQ(saved->GetPixel(1, 0).green, 0) << format;
    }
    EXPECT_EQ(IP_ConvertOverWhite(picture, FormatBGRA32), picture);
}

TEST(Convert, ChoosesTheFormatThatKeepsMost)
{
    EXPECT_EQ(
        IP_ChooseBestPixelFormat(FormatBGR24, std::array{FormatPalette8, FormatBGRA32, FormatRGBA64}), FormatBGRA32);
    EXPECT_EQ(IP_ChooseBestPixelFormat(FormatGray8, std::array{FormatBGR24, FormatPalette8}), FormatPalette8);
    EXPECT_EQ(IP_ChooseBestPixelFormat(FormatBGR24, {}), FormatNone);
    EXPECT_EQ(IP_GetConversionCost(FormatBGR24, PixelFormat(99)), -1);

    CDIBPtr grey = CDIBFactory::GetInstance()->GetGrayDIB(2, 2);
    EXPECT_TRUE(IP_ConvertToWorkingFormat(grey));
    EXPECT_EQ(grey->GetPixelFormat(), FormatBGR24);
}

TEST(ReduceColours, KeepsWithinItsPalette)
{
    const CDIBPtr source = FromQImage(MakeTestPicture(64, 48));
    struct {
        ColourReduction method;
        int colours, most;
    } const cases[] = {
        {ColourReduction::Nearest, 240, 240},
        {ColourReduction::Ordered, 256, 252},
        {ColourReduction::Diffused, 27, 27},
        {ColourReduction::Adapted, 16, 16},
        {ColourReduction::Diffused, 2, 2},
    };
    for (const auto& [method, colours, most] : cases) {
        SCOPED_TRACE(colours);
        const CDIBPtr result = IP_ReduceColors(source, method, 8, colours);
        ASSERT_TRUE(result);
        EXPECT_EQ(result->GetColorCount(), most);
        for (int y = 0; y < 48; ++y)
            EXPECT_LT(*std::max_element(result->GetScanLine(y), result->GetScanLine(y) + 64), most);
    }
    const CDIBPtr flat = OnePixel(FormatBGR24, {40, 161, 203});
    EXPECT_EQ(IP_ReduceColors(flat, ColourReduction::Adapted, 8, 256)->GetPixel(0, 0), flat->GetPixel(0, 0));
    EXPECT_FALSE(IP_ReduceColors(source, ColourReduction::Adapted, 8, 257));
    EXPECT_FALSE(IP_ReduceColors(source, ColourReduction::Adapted, 16, 236));
}

TEST(RowReducer, WhiteStaysWhiteHoweverManyPixelsBecomeOne)
{
    constexpr int side = 1123, newSide = 3;
    const std::vector<uint16_t> white(4 * side, 65535);
    std::vector<uint16_t> reduced;
    CRowReducer reducer({side, side}, {newSide, newSide}, FormatRGBA64);
    for (int y = 0; y < side; ++y)
        reducer.AddRow(reinterpret_cast<const uint8_t*>(white.data()), [&](const uint8_t* row) {
            const auto* pixels = reinterpret_cast<const uint16_t*>(row);
            reduced.insert(reduced.end(), pixels, pixels + 4 * newSide);
        });
    EXPECT_EQ(reduced, std::vector<uint16_t>(4 * newSide * newSide, 65535));
}

TEST(Alpha, GoesThereAndBackWithoutDarkening)
{
    const CDIBPtr source = OnePixel(FormatBGRA32, {200, 100, 50}, 128 * 257);
    CDIBPtr colours = IP_PremultiplyAlpha(source);
    EXPECT_THAT(std::span(colours->GetBits(), 4), ElementsAre(100, 50, 25, 128));
    const CDIBPtr once = IP_UnpremultiplyAlpha(colours);
    for (int i = 0; i < 10; ++i)
        colours = IP_PremultiplyAlpha(IP_UnpremultiplyAlpha(colours));
    EXPECT_EQ(IP_UnpremultiplyAlpha(colours)->GetPixel(0, 0), once->GetPixel(0, 0));
    EXPECT_FALSE(IP_PremultiplyAlpha(OnePixel(FormatBGR24, {})));
}

TEST(Alpha, MasksLiftPartsOut)
{
    for (const PixelFormat format : {FormatBGRA32, FormatRGBA64}) {
        const CDIBPtr picture = OnePixel(format, {1, 2, 3});
        const CDIBPtr mask = CDIBFactory::GetInstance()->GetGrayDIB(1, 1);
        mask->GetBits()[0] = 64;
        const CDIBPtr lifted = IP_ExtractMaskedAlpha(picture, mask);
        ASSERT_TRUE(lifted);
        EXPECT_EQ(lifted->GetPixelBGRA(0, 0), (ColorQuad{1, 2, 3, 64}));
        EXPECT_EQ(picture->GetPixelBGRA(0, 0), (ColorQuad{1, 2, 3, 191}));

        const CDIBPtr alpha = IP_ExtractAlpha(picture);
        EXPECT_EQ(alpha->Is16BitPerChannel(), format == FormatRGBA64);
        EXPECT_TRUE(IP_InvertGray(alpha));
        EXPECT_TRUE(IP_SetAlphaFromGray(alpha, picture));
        EXPECT_EQ(picture->GetPixelBGRA(0, 0).reserved, 64);
    }
}

TEST(Masks, FindWhatIsSelected)
{
    const CDIBPtr grey = CDIBFactory::GetInstance()->GetGrayDIB(5, 4);
    EXPECT_TRUE(IP_Fill(grey, {}));
    EXPECT_EQ(IP_GetUniformGrayValue(grey), 0);
    grey->GetScanLine(3)[1] = 200; // the top row
    grey->GetScanLine(2)[3] = 100;
    const ThresholdResult found = IP_ThresholdMask(grey, 100);
    EXPECT_EQ(found.count, 2);
    EXPECT_EQ(found.bounds, QRect(1, 0, 3, 2));
    EXPECT_EQ(IP_CountNonZero(found.mask), 2);
    EXPECT_EQ(IP_GetUniformGrayValue(grey), -1);

    const CDIBPtr both = IP_MultiplyMasks(grey, found.mask);
    EXPECT_EQ(both->GetScanLine(3)[1], 200);
    EXPECT_FALSE(IP_MaxMasks(grey, CDIBFactory::GetInstance()->GetGrayDIB(4, 4)));

    const CDIBPtr cut = IP_CutGrayByMask(grey, found.mask, 7);
    EXPECT_EQ(cut->GetScanLine(3)[1], 200);
    EXPECT_EQ(grey->GetScanLine(3)[1], 7);
    EXPECT_EQ(grey->GetScanLine(0)[0], 0);
}

TEST(Fill, CopiesOnlyWhatLiesInBothPictures)
{
    const CDIBPtr source = FromQImage(MakeTestPicture(10, 5));
    const CDIBPtr padded = IP_PadToSize(source, {8, 6});
    EXPECT_EQ(padded->GetSize(), QSize(8, 6));
    EXPECT_EQ(padded->GetPixel(7, 1), source->GetPixel(7, 0));
    EXPECT_EQ(padded->GetPixel(7, 0), ColorQuad());
    EXPECT_EQ(IP_PadToSize(source, {8, 5}), source);

    EXPECT_TRUE(IP_CopyRect(source, {-2, -2, 100, 100}, padded, {5, -3}));
    EXPECT_EQ(padded->GetPixel(7, 0), source->GetPixel(0, 1));
    EXPECT_FALSE(IP_CopyRows(source, padded, 0, 7, 0));

    const CDIBPtr bits = IP_ConvertPixelFormat(source, FormatGray1), target = CDIBFactory::GetInstance()->Clone(bits);
    EXPECT_TRUE(IP_CopyRect(bits, {3, 1, 6, 4}, target, {0, 0}));
    for (int x = 0; x < 6; ++x)
        EXPECT_EQ(target->GetPixel(x, 2), bits->GetPixel(x + 3, 3));
}

TEST(Drawing, ShowsEveryFormatUpright)
{
    const QImage picture = MakeTestPicture(64, 48);
    for (const PixelFormat format : {FormatBGR24, FormatBGRA32, FormatRGBA64, FormatPalette8}) {
        for (const QSize size : {QSize(64, 48), QSize(16, 12), QSize(128, 96)}) {
            QImage screen(size, QImage::Format_RGB32);
            QPainter painter(&screen);
            EXPECT_TRUE(IP_DrawDIB(IP_ConvertPixelFormat(FromQImage(picture), format), painter, screen.rect()));
            painter.end();
            EXPECT_LT(MeanDifference(screen, picture.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)), 5)
                << format;
        }
    }
}

TEST(Curves, GoThroughTheirPoints)
{
    EXPECT_EQ(IP_MakeTrapezoidTable(64, 128, 192, 255)[96], 127);
    EXPECT_EQ(IP_MakeTrapezoidTable(0, 0, 255, 255)[255], 255);
    EXPECT_EQ(AmountToRadius(0, 400), 0);
    EXPECT_EQ(AmountToRadius(0.25, 400), 100);
    EXPECT_EQ(AmountToRadius(1, 400), 400);
    EXPECT_DOUBLE_EQ(SliderToLogScale(0, 1, 100), 0.1);
    EXPECT_DOUBLE_EQ(SliderToLogScale(0, 99, 100), 10);
    EXPECT_EQ(DiagonalFraction({300, 400}, 0.25), 125);
    int red = 255, green = 255, blue = 10;
    IP_MarkClipping(red, green, blue, 255, 0, 255);
    EXPECT_THAT((std::array{red, green, blue}), ElementsAre(255, 85, 3));
}

} // namespace
