#include "Common/PImage/Targeting/CPixelTargetingMask.h"
#include "Common/PImage/ToQImage.h"
#include "Common/UIControls/Targeting/CPixelTargetingPopupDlg.h"

#include <QTest>

#include <gtest/gtest.h>

using namespace orv;

namespace {

TEST(PixelTargeting, TheControlsGiveBackWhatTheyWereGiven)
{
    PixelTargetingMaskParams levels, ranges;
    levels.Tones = {0, 10, 200, 255, 30};
    levels.Colors[5] = 7;
    levels.Skin = -200;
    ranges.UseLumaRange = ranges.Invert = ranges.UseColorWheel = true;
    ranges.Luma1 = 20;
    ranges.LumaSensitivity = 40;
    ranges.ColorWheels = {{.HueRangeX = .25F, .HueRangeY = .5F, .Smoothness = 70}, {}};
    BuildToneRangeTables(ranges);

    CPixelTargetingControls controls({});
    EXPECT_FALSE(controls.GetSettings().IsActive());
    for (const PixelTargetingMaskParams& settings : {levels, ranges, levels}) {
        controls.ApplySettings(settings);
        EXPECT_EQ(controls.GetSettings(), settings);
    }
}

TEST(PixelTargeting, TheLastPreviewAndTheResultAreOfTheNewestSettings)
{
    QImage picture(2400, 20, QImage::Format_RGB32);
    picture.fill(Qt::white);
    for (int y = 0; y < picture.height(); ++y)
        std::fill_n(reinterpret_cast<QRgb*>(picture.scanLine(y)), 1200, qRgb(0, 0, 0));
    CPixelTargetingPopupDlg dialog(nullptr, {}, {}, FromQImage(picture));
    QImage shown;
    QObject::connect(&dialog.Controls(), &CPixelTargetingControls::MaskPreviewed,
        [&](const CDIBPtr& mask) { shown = ToQImage(mask); });
    PixelTargetingMaskParams settings;
    for (const int black : {200, 100, 0}) {
        settings.Tones[0] = black;
        dialog.Controls().ApplySettings(settings);
    }
    EXPECT_TRUE(QTest::qWaitFor([&] { return !shown.isNull() && qGray(shown.pixel(5, 5)) < 3; }, 30000));

    const QImage mask = ToQImage(dialog.GetResult());
    ASSERT_EQ(mask.size(), picture.size());
    EXPECT_LT(qGray(mask.pixel(5, 5)), 3);
    EXPECT_EQ(qGray(mask.pixel(2000, 5)), 255);
}

} // namespace
