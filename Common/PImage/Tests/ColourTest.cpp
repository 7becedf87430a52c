#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Colour/CColorManager.h"
#include "Common/PImage/Colour/ProfileFiles.h"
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
    for (const PixelFormat format : {FormatBGR24, FormatBGRA32, FormatRGBA64, FormatPalette8}) {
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

} // namespace
