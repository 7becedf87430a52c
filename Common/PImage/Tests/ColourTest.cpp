#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Colour/CColorManager.h"
#include "Common/PImage/Colour/Hsl.h"
#include "Common/PImage/Colour/ProfileFiles.h"
#include "Common/PImage/Colour/YCbCr.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Fill.h"
#include "Common/Platform/Files.h"

#include <QTemporaryDir>

#include <gmock/gmock.h>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

const QString s_srgb = QString::fromUtf16(StandardProfileName);

TEST(ProfileFiles, ComeWithTheProgram)
{
    const QString srgb = GetColorProfilePath(s_srgb), wide = GetColorProfilePath(u"AdobeRGB1998.icc"_s);
    ASSERT_FALSE(srgb.isEmpty() || wide.isEmpty());
    EXPECT_THAT(GetColorProfileDescription(srgb).toStdString(), testing::StartsWith("sRGB"));
    EXPECT_TRUE(SameColorProfile(srgb, srgb));
    EXPECT_FALSE(SameColorProfile(srgb, wide));
    EXPECT_FALSE(SameColorProfile(u"/none"_s, u"/none"_s));
    EXPECT_FALSE(IsPrinterProfile(srgb));
    EXPECT_GE(EnumerateColorProfiles().size(), 2U);
    EXPECT_GE(EnumerateColorProfiles(true).size(), 1U);
    EXPECT_TRUE(GetColorProfilePath(u"no such profile.icc"_s).isEmpty());
}

TEST(ColorTransform, ChangesEveryFormatAlike)
{
    const QString srgb = GetColorProfilePath(s_srgb), wide = GetColorProfilePath(u"AdobeRGB1998.icc"_s);
    const CDIBPtr picture = CDIBFactory::GetInstance()->GetDIB(20, 20, 24);
    IP_Fill(picture, {40, 160, 200});
    ColorQuad first;
    for (const PixelFormat format : {FormatBGR24, FormatBGRA32, FormatRGBA64, FormatPalette8, FormatPalette4}) {
        SCOPED_TRACE(format);
        const CDIBPtr source = IP_ConvertPixelFormat(picture, format);
        const CDIBPtr result = ConvertDIBBetweenProfiles(source, wide, srgb);
        ASSERT_TRUE(result);
        const ColorQuad pixel = result->GetPixelBGRA(3, 3);
        EXPECT_GT(pixel.red, 205) << "colours of the wide space are stronger in the narrow one";
        EXPECT_EQ(pixel.reserved, 255);
        if (format == FormatBGR24)
            first = pixel;
        EXPECT_NEAR(pixel.red, first.red, 4);
        EXPECT_NEAR(pixel.blue, first.blue, 4);
        EXPECT_EQ(ConvertDIBBetweenProfiles(source, srgb, srgb), source);
    }
    EXPECT_FALSE(ConvertDIBBetweenProfiles(picture, wide, u"/none"_s));
    const QByteArray cutOff = ReadWholeFile(wide).value_or(QByteArray()).first(400);
    EXPECT_FALSE(ConvertDIBBetweenProfiles(picture, {.from = cutOff, .to = {}}));
}

TEST(ColorManager, DoesWhatTheSettingsSay)
{
    const LockedRefPtr options(std::make_unique<CColorMgtOptions>(u"Software\\Test\\ColorManager"_s));
    const QByteArray wide = ReadWholeFile(GetColorProfilePath(u"AdobeRGB1998.icc"_s)).value_or(QByteArray());
    ASSERT_FALSE(wide.isEmpty());
    CColorManager manager(options, {});
    CPreviewColorManager preview(options, {});
    const CDIBPtr picture = CDIBFactory::GetInstance()->GetDIB(2, 2, 24);
    IP_Fill(picture, {40, 160, 200});

    options->SetEnabled(true);
    options->SetPreviewEnabled(false);
    EXPECT_NE(manager.TransformDIB(picture, wide), picture);
    EXPECT_EQ(manager.GetTransform(wide), manager.GetTransform(wide)) << "made once only";
    EXPECT_EQ(preview.TransformDIB(picture, wide), picture);
    EXPECT_EQ(manager.TransformDIB(picture), picture) << "without a profile it counts as the screen's colours";

    options->SetInputProfile(GetColorProfilePath(u"AdobeRGB1998.icc"_s));
    EXPECT_NE(manager.TransformDIB(picture), picture);
    const CDIBPtr grey = CDIBFactory::GetInstance()->GetGrayDIB(2, 2);
    EXPECT_EQ(manager.TransformDIB(grey), grey);

    options->SetEnabled(false);
    EXPECT_EQ(manager.TransformDIB(picture, wide), picture);
}

struct CPrintChoice : IPrintColorManagementOptions {
    QString GetProfile() const override { return GetColorProfilePath(s_srgb); }
    int GetIntent() const override { return 1; }
    PrintColorMode GetMode() const override { return mode; }
    bool GetUseExif22() const override { return false; }
    bool GetSoftProof() const override { return true; }
    bool GetGamutWarning() const override { return true; }

    PrintColorMode mode = PrintColorMode::ByProgram;
};

TEST(ColorManager, MarksWhatThePrinterCantShow)
{
    const LockedRefPtr options(std::make_unique<CColorMgtOptions>(u"Software\\Test\\PrintColours"_s));
    options->SetEnabled(true);
    const QByteArray wide = ReadWholeFile(GetColorProfilePath(u"AdobeRGB1998.icc"_s)).value_or(QByteArray());
    const CDIBPtr green = CDIBFactory::GetInstance()->GetDIB(2, 2, 24);
    IP_Fill(green, {0, 255, 0});
    CPrintChoice choice;
    CPrintColorManager manager(options, {}, choice);
    EXPECT_NEAR(manager.TransformDIB(green, wide)->GetPixel(0, 0).red, 127, 2) << "grey";
    choice.mode = PrintColorMode::ByPrinter;
    EXPECT_EQ(manager.TransformDIB(green, wide)->GetPixel(0, 0).green, 255);
}

TEST(ColourModels, GoThereAndBack)
{
    EXPECT_NEAR(RGBToHSL({0, 0, 255}, 255).hue, 2.0 / 3, 1e-6);
    EXPECT_EQ(RGBToHSL({9, 9, 9}, 255).hue, Hsl::NoHue);
    for (int number = 0; number < 1 << 24; number += 251) {
        const Rgb colour{number >> 16, number >> 8 & 255, number & 255};
        ASSERT_EQ(HSLToRGB(RGBToHSL(colour, 255), 255), colour) << number;
        uint8_t pixel[3], back[3], luma, cb, cr;
        StoreRgb(colour, pixel);
        RgbRowToYCbCr(pixel, &luma, &cb, &cr, 1, 3);
        YCbCrRowToRgb(&luma, &cb, &cr, back, 1, 3);
        for (int channel = 0; channel < 3; ++channel)
            ASSERT_NEAR(back[channel], pixel[channel], 1) << number;
    }

    const uint8_t cyanThenBlack[]{255, 0, 0, 0, 0, 0, 0, 255};
    uint8_t bgr[6];
    CmykRowToRgb(cyanThenBlack, bgr, 2, {});
    EXPECT_THAT(bgr, testing::ElementsAre(255, 255, 0, 0, 0, 0));
}

} // namespace
