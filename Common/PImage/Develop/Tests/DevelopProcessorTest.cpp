#include "Common/PImage/Develop/CDevelopProcessor.h"
#include "Common/PImage/Develop/Geometry/CDevelopGeometryMapper.h"
#include "Common/PImage/Develop/Raw/CCameraColour.h"
#include "Common/PImage/Develop/Settings/DevelopText.h"
#include "Common/PImage/Develop/Tests/DevelopSamples.h"
#include "Common/PImage/Pixels/CDice.h"
#include "Common/PImage/Strokes/DrawingInstruction.h"
#include "Common/PImage/Targeting/CPixelTargetingMask.h"
#include "Common/PImage/Tests/TestPicture.h"

#include <set>

using namespace orv;

namespace {

QImage WithNoise(QImage picture, int reach)
{
    CDice dice(1);
    for (int y = 0; y < picture.height(); ++y)
        for (int i = 0; i < 4 * picture.width(); ++i)
            if (uchar& value = picture.scanLine(y)[i]; i % 4 != 3)
                value = uchar(std::clamp(value + dice.Throw(2 * reach + 1) - reach, 0, 255));
    return picture;
}

QImage Scene()
{
    QImage scene = MakeTestPicture(520, 400);
    QPainter(&scene).fillRect(150, 150, 3, 60, QColor(120, 20, 150)); // a fringe
    QPainter(&scene).fillRect(420, 260, 60, 60, QColor(60, 110, 220));
    return WithNoise(scene, 3);
}

QImage Plain(QColor colour, QSize size = {64, 48})
{
    QImage picture(size, QImage::Format_RGB32);
    picture.fill(colour);
    return picture;
}

QImage Developed(const CDIBPtr& source, const CDevelopParams& params, DevelopRenderSettings render = {})
{
    render.format = FormatBGR24;
    if (source->GetFlags() & DevelopFlagDemosaiced && !render.raw)
        render.raw = MakeCamera();
    return ToQImage(ApplyDevelopProcessing(source, params, render));
}

CDevelopParams Exposed(double stops)
{
    CDevelopParams params;
    params.Exposure.Active = true;
    params.Exposure.Exposure = stops;
    return params;
}

} // namespace

TEST(DevelopProcessor, WithoutSettingsAPictureStaysAsItIs)
{
    for (const QImage::Format format :
        {QImage::Format_RGB32, QImage::Format_Grayscale8, QImage::Format_Grayscale16, QImage::Format_RGBA64}) {
        const CDIBPtr source = FromQImage(Scene().convertToFormat(format));
        EXPECT_EQ(ToQImage(ApplyDevelopProcessing(source, QStringView())), ToQImage(source)) << format;
    }
    EXPECT_LT(MeanDifference(Developed(Photograph(Scene()), CDevelopParams()), Scene()), 0.6);
}

TEST(DevelopProcessor, AGreyPictureStaysGreyUnlessItGetsColours)
{
    const std::set<std::string> tints{"white balance", "colour shift", "curves", "tone wheels", "split tone",
        "cross process", "photo effect", "added colour", "gradient map", "local colours", "local curve and tint"};
    for (const QImage::Format format : {QImage::Format_Grayscale8, QImage::Format_Grayscale16}) {
        const CDIBPtr source = FromQImage(Scene().convertToFormat(format));
        for (const DevelopSample& sample : GetDevelopSamples()) {
            CDevelopParams params;
            sample.set(params);
            const CDIBPtr saved = ApplyDevelopProcessing(source, params);
            EXPECT_EQ(saved->IsGrayscale(), !tints.contains(sample.name)) << sample.name;
            EXPECT_LT(
                MeanDifference(ToQImage(saved).convertToFormat(QImage::Format_RGB32), Developed(source, params)), 1)
                << sample.name;
        }
    }
}

TEST(DevelopProcessor, APictureStaysAsLargeOnPaper)
{
    const CDIBPtr source = FromQImage(Scene());
    source->SetResolution(11811, 5906);
    CDevelopParams turned = Exposed(1);
    turned.Rotation.Active = true;
    turned.Rotation.Rotate90 = 1;
    for (const auto& [params, expected] : {std::pair(Exposed(1), QSize(11811, 5906)), {turned, QSize(5906, 11811)}}) {
        const BitmapHeader header = ApplyDevelopProcessing(source, params)->GetHeader();
        EXPECT_EQ(QSize(header.xPelsPerMeter, header.yPelsPerMeter), expected);
    }
}

// One processor for each view goes through all settings, so that a stage which keeps too much shows as well.
TEST(DevelopProcessor, EverySettingActsAndAPartOrPreviewIsLikeTheWhole)
{
    const QRect part(229, 203, 90, 70);
    for (const bool isRaw : {false, true}) {
        const CDIBPtr source = isRaw ? Photograph(Scene()) : FromQImage(Scene());
        const DevelopRenderSettings view{
            .raw = isRaw ? MakeCamera() : nullptr, .format = FormatBGR24, .keepsStages = true};
        CDevelopProcessor zoomed, preview;
        DevelopRenderSettings render = view;
        render.rect = part;
        zoomed.SetRenderSettings(render);
        render = view;
        render.scale = 0.5;
        preview.SetRenderSettings(render);

        const QImage plain = Developed(source, CDevelopParams());
        for (const DevelopSample& sample : GetDevelopSamples()) {
            SCOPED_TRACE(std::string(sample.name) + (isRaw ? ", RAW" : ""));
            CDevelopParams params;
            sample.set(params);
            const QImage whole = Developed(source, params), small = ToQImage(preview.Render(source, params));
            ASSERT_FALSE(whole.isNull() || small.isNull());
            EXPECT_NE(whole, plain);
            EXPECT_LT(MeanDifference(ToQImage(zoomed.Render(source, params)), whole.copy(part)), 0.15);
            EXPECT_EQ(small.size(), preview.GetOutputSize(source, params));
            EXPECT_LT(
                MeanDifference(small, whole.scaled(small.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation)),
                params.Style.GrainAmount     ? 25
                    : params.Lighting.Active ? 4
                                             : 2);
        }
    }
}

TEST(DevelopProcessor, AStopOfExposureIsTwiceTheLight)
{
    EXPECT_LT(MeanDifference(Developed(Photograph(Scene(), 0.25), Exposed(1)),
                  Developed(Photograph(Scene(), 0.5), CDevelopParams())),
        0.3);
    const QString text = SerializeDevelopParams(Exposed(1));
    EXPECT_GT(ToQImage(ApplyDevelopProcessing(FromQImage(Plain({100, 100, 100})), text)).pixelColor(0, 0).green(), 125);
}

TEST(DevelopProcessor, BurntOutLightStaysWithoutColour)
{
    CDevelopParams recovered = Exposed(0);
    recovered.Exposure.HighlightRecovery = 1.5;
    for (const CDevelopParams& params : {Exposed(-2), recovered}) {
        const QColor light = Developed(Photograph(Plain(Qt::white), 8), params).pixelColor(0, 0);
        EXPECT_NEAR(light.red(), light.green(), 2);
        EXPECT_NEAR(light.blue(), light.green(), 2);
    }
}

TEST(DevelopProcessor, RecoveredLightsKeepTheirColour)
{
    CDevelopParams recovered, pale;
    recovered.Exposure.Active = true;
    recovered.Exposure.HighlightRecovery = 1;
    pale.Exposure = recovered.Exposure;
    pale.Exposure.Saturation = -20; // takes away what is added
    const auto strengthWith = [](const CDevelopParams& params) {
        const QColor colour = Developed(FromQImage(Plain({230, 190, 170})), params).pixelColor(0, 0);
        return colour.red() - colour.blue();
    };
    EXPECT_GT(strengthWith(recovered), strengthWith(pale) + 3);
    EXPECT_NEAR(strengthWith(pale), 60, 3);
}

TEST(DevelopProcessor, TheTemperatureOfALampTakesItsCastAway)
{
    const ColourTemperature lamp = ColourTemperature::OfWhite({0.4476, 0.4074}),
                            day = ColourTemperature::OfWhite(WhiteD65);
    EXPECT_NEAR(lamp.kelvin, 2856, 5);
    EXPECT_NEAR(lamp.tint, 0, 0.5);
    EXPECT_NEAR(day.kelvin, 6504, 10);
    EXPECT_NEAR(day.tint, 10, 0.5);

    const CDIBPtr card = Photograph(Plain({170, 140, 100}));
    const auto* seen = reinterpret_cast<const uint16_t*>(card->GetBits());
    const auto light = ColourTemperature::OfWhite(
        CCameraColour(*MakeCamera()).WhiteOfNeutral({double(seen[0]), double(seen[1]), double(seen[2])}));
    CDevelopParams params;
    params.WhiteBalance = {{{true}}, false, int(light.kelvin), int(std::lround(light.tint))};
    const QColor grey = Developed(card, params).pixelColor(0, 0);
    EXPECT_NEAR(grey.red(), grey.green(), 2);
    EXPECT_NEAR(grey.blue(), grey.green(), 2);
    EXPECT_NEAR(
        SampleRawPixelColor({seen[0], seen[1], seen[2]}, *MakeCamera(), params.WhiteBalance).red, grey.red(), 1);
}

TEST(DevelopProcessor, TheMapperKnowsWhereThePixelsGo)
{
    QImage scene = Plain(Qt::black, {300, 200});
    QPainter(&scene).fillRect(78, 58, 5, 5, Qt::white);
    const auto raw = MakeCamera();
    raw->orientation = {90, true};
    CDevelopParams params;
    for (const DevelopSample& sample : GetDevelopSamples())
        if (QStringList{"distortion", "perspective", "turned and cropped"}.contains(sample.name))
            sample.set(params);

    const CDevelopGeometryMapper mapper(DevelopGeometry(params, raw->orientation), scene.size());
    const QPointF spot = mapper.MapToOutput({80.5, 60.5});
    EXPECT_LT(QLineF(mapper.MapToSource(spot), {80.5, 60.5}).length(), 0.01);
    const QImage developed = Developed(Photograph(scene), params, {.raw = raw});
    EXPECT_EQ(developed.size(), mapper.GetOutputSize());
    EXPECT_GT(developed.pixelColor(int(spot.x()), int(spot.y())).green(), 240);
}

TEST(DevelopProcessor, WhatLiesAroundATurnedPictureIsNotDeveloped)
{
    CDevelopParams params = Exposed(2);
    params.Rotation = {{{true}}, 0, 20};
    const QImage turned = Developed(Photograph(Plain(Qt::gray)), params, {.fillColor = {30, 20, 10}});
    EXPECT_EQ(turned.pixelColor(1, 1), QColor(10, 20, 30));
    EXPECT_EQ(turned.pixelColor(turned.rect().center()), QColor(Qt::white));
}

TEST(DevelopProcessor, WhatIsSeeThroughStaysSoAndHidesItsColours)
{
    const QColor green(60, 200, 90);
    QImage cutOut(200, 160, QImage::Format_RGBA64);
    cutOut.fill(Qt::transparent); // and black
    QPainter painter(&cutOut);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(green);
    painter.drawEllipse(30, 20, 100, 100);
    painter.end();
    const auto alphaOf = [](const QImage& picture) {
        QImage alpha = picture.convertToFormat(QImage::Format_Alpha8);
        alpha.reinterpretAsFormat(QImage::Format_Grayscale8);
        return alpha;
    };

    CDevelopParams moved;
    moved.Crop = {{{true}}, false, 0.1, 0.2};
    moved.Rotation = {{{true}}, 0, 7};
    CDevelopParams params = moved;
    params.Sharpening.Active = params.NoiseReduction.Active = true;
    params.Sharpening.Amount = 200;
    params.NoiseReduction.Luma = 0.5;
    for (const double scale : {1.0, 0.4}) {
        const QImage developed = ToQImage(ApplyDevelopProcessing(FromQImage(cutOut), params, {.scale = scale}));
        EXPECT_LT(
            MeanDifference(alphaOf(developed), Developed(FromQImage(alphaOf(cutOut)), moved, {.scale = scale})), 0.5);
        int worst = 0;
        for (int y = 0; y < developed.height(); ++y)
            for (int x = 0; x < developed.width(); ++x)
                if (const QColor seen = developed.pixelColor(x, y); seen.alpha() > 20)
                    worst
                        = std::max({worst, std::abs(seen.red() - green.red()), std::abs(seen.green() - green.green())});
        EXPECT_LT(worst, 3);
    }
    EXPECT_EQ(Developed(FromQImage(cutOut), Exposed(-2)).pixelColor(1, 1), QColor(Qt::white));

    cutOut.fill(QColor(60, 200, 90, 0)); // by a program that leaves the alpha empty
    EXPECT_EQ(Developed(FromQImage(cutOut), CDevelopParams()).pixelColor(1, 1), green);
}

TEST(DevelopProcessor, TwoBrushesOfHalfTheStrengthDoWhatOneDoes)
{
    CDevelopParams one, two;
    const auto add = [](CSelectiveAdjustmentGroup& group, int amount) {
        SelectiveAdjustmentEntry& entry = AddRamp(group);
        entry.Saturation = -amount;
        entry.BandHue[5] = amount;
    };
    add(one.TuningBrushes, 40);
    add(two.TuningBrushes, 20);
    add(two.TuningRadialGradients, 20);
    EXPECT_LT(MeanDifference(Developed(FromQImage(Scene()), one), Developed(FromQImage(Scene()), two)), 0.5);
}

TEST(DevelopProcessor, StrokesMendASpotAndCanBeTakenBack)
{
    const QImage clean = MakeTestPicture(400, 300);
    QImage spotted = clean;
    QPainter(&spotted).fillRect(236, 221, 8, 8, Qt::black);
    const QRect around(220, 205, 40, 40);
    for (const int tool : {11, 17}) {
        for (const CDIBPtr& source : {FromQImage(spotted), Photograph(spotted)}) {
            CDevelopProcessor processor;
            processor.SetRenderSettings(
                {.raw = source->GetFlags() ? MakeCamera() : nullptr, .rect = around, .keepsStages = true});
            CDevelopParams params;
            params.CloneHeal = {{{true}}, {"unreadable", RepairStroke(tool, {{0.6, 0.75}}, {0.3, 0.2}, 0.035F)}};
            EXPECT_LT(MeanDifference(ToQImage(processor.Render(source, params)), clean.copy(around)), 1) << tool;
            params.CloneHeal.Strokes.removeLast();
            EXPECT_LT(MeanDifference(ToQImage(processor.Render(source, params)), spotted.copy(around)), 1) << tool;
        }
    }
}

TEST(DevelopProcessor, NoiseGoesAndEdgesStay)
{
    const QImage clean = MakeTestPicture(300, 200), noisy = WithNoise(clean, 8);
    CDevelopParams params;
    params.NoiseReduction.Active = true;
    params.NoiseReduction.Luma = params.NoiseReduction.Color = 0.6;
    EXPECT_LT(MeanDifference(Developed(FromQImage(noisy), params), clean), MeanDifference(noisy, clean) / 2);
}

TEST(DevelopProcessor, AnAdjustmentKeepsToItsMaskAndItsTarget)
{
    const QImage scene = Scene();
    CDevelopParams params;
    SelectiveAdjustmentEntry& entry = AddRamp(params.TuningBrushes);
    entry.Exposure = -2;
    entry.Targeting.Colors = {0, 0, 0, 0, 255, 255};
    const QImage developed = Developed(FromQImage(scene), params);
    EXPECT_LT(developed.pixelColor(450, 290).blue(), 170);
    EXPECT_EQ(developed.pixel(20, 20), scene.pixel(20, 20));     // blue, outside the mask
    EXPECT_EQ(developed.pixel(510, 390), scene.pixel(510, 390)); // inside, and yellow

    entry.Selected = true;
    const QImage shown = Developed(FromQImage(scene), params, {.maskOverlay = true});
    EXPECT_GT(shown.pixelColor(450, 290).red(), 120);
    EXPECT_EQ(shown.pixel(20, 20), scene.pixel(20, 20));
}

TEST(DevelopProcessor, ABrushThatKeepsToAColourFindsTheSameInEverySize)
{
    const QImage scene = WithNoise(Plain(Qt::gray, {4000, 400}), 60),
                 reduced = scene.scaled(2000, 200, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    CAirbrushInstructions stroke;
    stroke.Mode = 0;
    stroke.Size = 0.05F;
    stroke.Points = {{0.2, 0.5}, {0.8, 0.5}};
    CDevelopParams params;
    params.TuningBrushes.Active = true;
    SelectiveAdjustmentEntry& entry = params.TuningBrushes.Entries[0];
    entry.Enabled = entry.Active = true;
    entry.Strokes = {stroke.GetText()};
    entry.Exposure = -2;
    const QImage whole = Developed(FromQImage(scene), params), small = Developed(FromQImage(reduced), params);
    EXPECT_LT(MeanDifference(whole.scaled(small.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation), small), 2);
}

TEST(DevelopProcessor, TargetingChoosesByToneAndByTheWheel)
{
    const QPoint red(100, 270), light(500, 390);
    PixelTargetingMaskParams lights, reds;
    static_cast<LumaRange&>(lights)
        = {.UseLumaRange = true, .Luma0 = 150, .Luma1 = 180, .Luma2 = 255, .LumaSensitivity = 20};
    BuildToneRangeTables(lights);
    reds.UseColorWheel = true;
    reds.ColorWheels.resize(1);
    for (const auto& [params, chosen, spared] : {std::tuple(lights, light, red), {reds, red, QPoint(450, 290)}}) {
        const CDIBPtr mask = CPixelTargetingMask(params).Compute(FromQImage(Scene()));
        EXPECT_GT(mask->GetPixel(chosen.x(), chosen.y()).green, 200);
        EXPECT_LT(mask->GetPixel(spared.x(), spared.y()).green, 10);
    }
}

TEST(DevelopProcessor, OtherSensorsAndOutputSpaces)
{
    const CDIBPtr green = Photograph(Plain({20, 200, 20}));
    CDevelopParams wide;
    wide.ColorProfile = {{{true}}, "AdobeRGB1998.icc"};
    EXPECT_NEAR(Developed(green, wide).pixelColor(0, 0).red(), 114, 3);

    const auto monochrome = MakeCamera();
    monochrome->channelCount = 1;
    monochrome->whiteLevel /= 2;
    const QColor grey
        = Developed(Photograph(Plain({120, 0, 0})), CDevelopParams(), {.raw = monochrome}).pixelColor(0, 0);
    EXPECT_EQ(grey, QColor(120, 120, 120));
}

TEST(DevelopProcessor, AViewShowsWhatItIsAskedFor)
{
    const CDIBPtr source = FromQImage(Scene());
    CDevelopParams params(CDevelopParams::Defaults::Raw);
    params.Crop = {{{true}}, false, 0.5, 0.5};
    params.NoiseReduction.PreserveDetail = 0.5;
    using enum DevelopRenderSettings::DetailView;
    EXPECT_EQ(Developed(source, params, {.uncropped = true, .detail = Skipped}), Developed(source, CDevelopParams()));
    for (const auto view : {SharpenMask, LumaNoise, ColorNoise, DetailMask}) {
        const QImage shown = Developed(source, params, {.detail = view});
        EXPECT_EQ(shown.size(), QSize(260, 200));
        EXPECT_GT(MeanDifference(shown, Developed(source, params)), 20) << int(view);
    }
}

TEST(DevelopProcessor, ClippingIsMarkedAndCountedOverTheWholePicture)
{
    QImage scene = Plain(Qt::gray, {100, 100});
    QPainter(&scene).fillRect(0, 0, 100, 25, Qt::white);
    CDevelopProcessor processor;
    processor.SetRenderSettings({.rect = {0, 20, 10, 10}, .showClipping = true, .statistics = true});
    const QImage marked = ToQImage(processor.Render(FromQImage(scene), CDevelopParams()));
    EXPECT_EQ(marked.pixelColor(0, 0), QColor(Qt::red));
    EXPECT_EQ(marked.pixelColor(0, 9), QColor(Qt::gray));
    EXPECT_NEAR(processor.GetStatistics().clippedHighlights, 0.25, 0.01);
}

TEST(DevelopProcessor, WhatIsStoppedGivesNothingAndLeavesNothingBehind)
{
    const CDIBPtr source = FromQImage(Scene());
    CDevelopParams params;
    for (const DevelopSample& sample : GetDevelopSamples())
        sample.set(params);
    const QImage expected = Developed(source, params);
    CDevelopProcessor processor;
    processor.SetRenderSettings({.format = FormatBGR24, .keepsStages = true});
    for (const int until : {0, 25, 45, 70, 95}) {
        params.m_progress = [=](int done, int total) { return done * 100 < until * total; };
        EXPECT_FALSE(processor.Render(source, params)) << until;
    }
    params.m_progress = {};
    EXPECT_EQ(ToQImage(processor.Render(source, params)), expected);
}

TEST(DevelopProcessor, TinyPicturesSurviveEverything)
{
    for (const QSize size : {QSize(1, 1), QSize(3, 40)}) {
        for (const DevelopSample& sample : GetDevelopSamples()) {
            CDevelopParams params;
            sample.set(params);
            EXPECT_FALSE(Developed(FromQImage(Plain(Qt::darkCyan, size)), params, {.statistics = true}).isNull())
                << sample.name;
        }
    }
}
