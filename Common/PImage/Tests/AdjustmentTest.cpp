#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Colour/CColorTemperatureConverter.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Effects/CEffectCache.h"
#include "Common/PImage/Effects/Colour/CPhotoEffectResourceSource.h"
#include "Common/PImage/GradientMask.h"
#include "Common/PImage/Pixels/CBilateralWeights.h"
#include "Common/PImage/Pixels/SmoothDIBBits.h"
#include "Common/PImage/Private/SampleRows.h"
#include "Common/PImage/Tests/AdjustmentSamples.h"
#include "Common/PImage/Tests/TestPicture.h"
#include "Common/PImage/ToneCurveFile.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Utils/CEITCCXMLParser.h"

#include <QFile>
#include <QTemporaryDir>

#include <gmock/gmock.h>

#include <numbers>
#include <random>

using namespace orv;
using namespace Qt::StringLiterals;
using enum AdjustmentType;

namespace {

using Settings = std::shared_ptr<CAdjustmentLayerSettings>;

Settings With(AdjustmentType type, std::initializer_list<std::pair<QStringView, double>> values)
{
    const Settings settings = CAdjustmentLayerFactory::CreateByType(type);
    for (const auto& [key, value] : values)
        EXPECT_TRUE(settings->SetValue(key, value));
    return settings;
}

// Each kind, and the other ways in which some of them work.
std::vector<Settings> AllSamples()
{
    std::vector<Settings> samples{With(Blur, {{u"Radius", 3}}), With(Blur, {{u"Radius", 50}, {u"blurType", 1}}),
        With(DirectionalBlur, {{u"Strength", 5}, {u"Angle", 30}}),
        With(Denoise, {{u"LumaAmount", 0.7}, {u"Method", 0}}), With(Denoise, {{u"LumaAmount", 0.6}, {u"Method", 1}}),
        With(Sharpen, {{u"Radius", 20}}),
        With(Clarity, {{u"Clarity", -60}, {u"Orton", 50}, {u"SoftLight", 50}, {u"EnhancedEdgeProcessing", 0}})};
    for (const AdjustmentKindInfo& kind : CAdjustmentLayerFactory::Kinds())
        samples.push_back(MakeSampleAdjustment(kind.type, 0.75F));
    return samples;
}

QImage WithNoise(QImage picture, float levels)
{
    std::mt19937 generator(1);
    std::normal_distribution<float> noise(0, levels);
    for (int y = 0; y < picture.height(); ++y)
        for (int i = 0; i < picture.width() * 4; ++i)
            if (uchar& value = picture.scanLine(y)[i]; i % 4 != 3)
                value = uchar(std::clamp(float(value) + noise(generator) + 0.5F, 0.0F, 255.0F));
    return picture;
}

QString ToText(const CAdjustmentLayerSettings& settings)
{
    CXMLNode parent(u"Layer"_s);
    return CXMLParser().ToString(settings.WriteXML(&parent));
}

Settings FromText(const QString& text)
{
    CXMLParser parser;
    return parser.Parse(text) ? CAdjustmentLayerFactory::CreateFromXML(*parser.GetRoot()) : nullptr;
}

QColor AdjustedColour(QColor colour, const Settings& settings)
{
    QImage picture(4, 4, QImage::Format_ARGB32);
    picture.fill(colour);
    return ToQImage(Adjusted(FromQImage(picture), *settings)).pixelColor(1, 1);
}

TEST(Adjustments, ARegionIsThatPartOfTheWhole)
{
    const CDIBPtr source = IP_ConvertPixelFormat(FromQImage(WithNoise(MakeTestPicture(531, 301), 6)), FormatRGBA64);
    const QRect region(247, 113, 284, 150);
    for (const Settings& settings : AllSamples()) {
        SCOPED_TRACE(ToText(*settings).left(200).toStdString());
        const CDIBPtr whole = Adjusted(source, *settings);
        ASSERT_TRUE(whole);
        EXPECT_GT(MeanDifference(ToQImage(whole), ToQImage(source)), 0.3);

        // With a cache that other settings have filled.
        const CAdjustmentRenderParams params{1, 531, 301, std::make_shared<CEffectCache>()};
        const auto render = [&](const CAdjustmentLayerSettings& which, const TileSink& sink) {
            return RenderEffect(*which.GetAdjustmentEffect(params).ApplyTo(std::make_shared<CDIBSource>(source)),
                source->GetRect(), region, sink);
        };
        ASSERT_TRUE(render(*MakeSampleAdjustment(settings->GetAdjustmentLayerType(), 0.4F), [](const EffectTile&) {}));
        std::atomic<int> wrong = 0;
        EXPECT_TRUE(render(*settings, [&](const EffectTile& tile) {
            for (int y = tile.area.top(); y <= tile.area.bottom(); ++y)
                for (int x = tile.area.left(); x <= tile.area.right(); ++x)
                    wrong += !(std::abs(*CPlane(tile, 1).At(x, y) * 65535 - RowOf<uint16_t>(*whole, y)[4 * x + 1]) < 2);
        }));
        EXPECT_EQ(wrong, 0);
    }
}

TEST(Adjustments, APreviewLooksLikeTheReducedResult)
{
    const QImage picture = MakeTestPicture(640, 480);
    const auto quarter
        = [](const QImage& whole) { return whole.scaled(160, 120, Qt::IgnoreAspectRatio, Qt::SmoothTransformation); };
    for (const Settings& settings : AllSamples()) {
        const QImage preview = ToQImage(Adjusted(FromQImage(quarter(picture)), *settings, 0.25F));
        EXPECT_LT(MeanDifference(preview, quarter(ToQImage(Adjusted(FromQImage(picture), *settings)))), 1.5)
            << ToText(*settings).left(200).toStdString();
    }
}

TEST(Adjustments, ADeepRampStaysSmooth)
{
    const CDIBPtr ramp = CDIBFactory::GetInstance()->GetDIB(4096, 4, 64);
    for (int y = 0; y < 4; ++y)
        for (int x = 0; x < 4096; ++x)
            std::ranges::copy(
                std::array{12000 + 12 * x, 12000 + 9 * x, 12000 + 6 * x, 65535}, RowOf<uint16_t>(*ramp, y) + 4 * x);
    for (const Settings& settings : AllSamples()) {
        if (settings->GetAdjustmentLayerType() == Posterize || settings->GetAdjustmentLayerType() == Threshold)
            continue;
        const CDIBPtr result = Adjusted(ramp, *settings);
        const uint16_t* row = RowOf<uint16_t>(*result, 1);
        int largestStep = 0;
        for (int i = 4; i < 4 * 4096; ++i)
            largestStep = std::max(largestStep, std::abs(row[i] - row[i - 4]));
        EXPECT_LT(largestStep, 128) << ToText(*settings).left(200).toStdString(); // half a step of 8 bits
    }
}

TEST(Adjustments, NeutralSettingsChangeNothing)
{
    const CDIBPtr source = IP_ConvertPixelFormat(FromQImage(WithNoise(MakeTestPicture(83, 41), 9)), FormatRGBA64);
    std::vector<Settings> neutral{With(Saturation, {{u"Saturation", 100}}), With(Vignette, {{u"Strength", 0}}),
        With(Sharpen, {{u"Strength", 0}}), With(Dehaze, {{u"Amount", 0}}), With(LCE, {{u"Brightening", 0}}),
        With(SkinTune, {{u"Smoothing", 0}}), With(Denoise, {{u"LumaAmount", 0}, {u"ColorAmount", 0}}),
        With(Blur, {{u"Radius", 0}}), With(Blur, {{u"blurType", 2}}), With(DirectionalBlur, {{u"Strength", 0}})};
    for (const AdjustmentType type : {Exposure, Levels, Curves, HSL, RGB, Clarity, ColorBalance, Vibrance,
             AdvancedColor, WhiteBalance, SplitTone, ColorLUT})
        neutral.push_back(With(type, {}));
    for (const Settings& settings : neutral)
        EXPECT_EQ(std::memcmp(Adjusted(source, *settings)->GetBits(), source->GetBits(), source->GetImageBytes()), 0)
            << ToText(*settings).left(200).toStdString();
}

// Half-transparent pixels change like opaque ones, and a picture of one pixel is a picture.
TEST(Adjustments, AlphaStaysAndDoesNotColour)
{
    for (const Settings& settings : AllSamples()) {
        SCOPED_TRACE(ToText(*settings).left(200).toStdString());
        const auto onePixel = [&](int alpha) {
            QImage picture(1, 1, QImage::Format_ARGB32);
            picture.fill(QColor(200, 140, 110, alpha));
            return Adjusted(FromQImage(picture), *settings)->GetPixelBGRA(0, 0);
        };
        const ColorQuad opaque = onePixel(255), faint = onePixel(100);
        EXPECT_EQ(faint.reserved, 100);
        EXPECT_NEAR(faint.red, opaque.red, 1);
        EXPECT_NEAR(faint.blue, opaque.blue, 1);
        EXPECT_EQ(onePixel(0).reserved, 0);
    }
}

TEST(Adjustments, ColoursComeOutAsTheirFormulasSay)
{
    const std::tuple<Settings, QColor, QColor> cases[] = {
        {With(Exposure, {{u"Brightness", -50}}), {255, 255, 255}, {188, 188, 188}},
        {With(Exposure, {{u"Brightness", 100}}), {255, 240, 0}, {255, 249, 0}}, // nothing burns out
        {With(Exposure, {{u"Contrast", 100}}), {64, 128, 191}, {37, 129, 218}},
        {With(Levels, {{u"BlackPointRGB", 50}, {u"WhitePointRGB", 150}, {u"GammaRed", 2}}), {50, 100, 150},
            {160, 128, 255}},
        {With(Levels, {{u"BlackPointRGB", 100}, {u"WhitePointRGB", 100}}), {99, 100, 101}, {0, 255, 255}},
        {With(Levels, {{u"GammaRGB", 0}}), {0, 128, 255}, {0, 0, 255}},
        {With(Posterize, {{u"Levels", 2}}), {127, 128, 200}, {0, 255, 255}},
        {With(Posterize, {{u"Levels", 4}}), {85, 90, 250}, {0, 85, 170}},
        {With(Invert, {}), {0, 55, 255}, {255, 200, 0}},
        {With(Threshold, {{u"Threshold", 100}}), {255, 255, 255}, {255, 255, 255}},
        {With(HSL, {{u"Hue", 100}}), {200, 0, 0}, {0, 200, 200}},
        {With(HSL, {{u"Saturation", 100}}), {90, 90, 90}, {90, 90, 90}},
        {With(ColorBalance, {{u"Hue", 70}, {u"Saturation", 100}}), {90, 90, 90}, {90, 90, 90}},
        {With(RGB, {{u"Red", 50}, {u"Blue", -100}}), {100, 100, 100}, {150, 100, 0}},
        {With(GradientMap, {}), {255, 255, 255}, {254, 124, 0}},
    };
    for (const auto& [settings, from, to] : cases) {
        const QColor got = AdjustedColour(from, settings);
        EXPECT_LE(std::max({std::abs(got.red() - to.red()), std::abs(got.green() - to.green()),
                      std::abs(got.blue() - to.blue())}),
            1)
            << ToText(*settings).toStdString() << " gives " << got.name().toStdString();
    }
    const QColor warmed = AdjustedColour({128, 128, 128}, With(WhiteBalance, {{u"TemperatureOffset", 0.3}}));
    EXPECT_GT(warmed.red(), warmed.blue() + 20);
}

TEST(Adjustments, EveryDenoiserComesNearerToThePicture)
{
    const QImage clean = MakeTestPicture(300, 200), noisy = WithNoise(clean, 15);
    for (const int method : {0, 1, 2}) {
        const Settings settings = With(Denoise, {{u"LumaAmount", 0.65}, {u"ColorAmount", 0.7}, {u"Method", method}});
        EXPECT_LT(
            MeanDifference(ToQImage(Adjusted(FromQImage(noisy), *settings)), clean), MeanDifference(noisy, clean) / 2)
            << method;
    }
}

TEST(Adjustments, AnEdgeGetsNoHaloFromClarity)
{
    QImage step(1200, 600, QImage::Format_RGB32);
    step.fill(QColor(51, 51, 51));
    QPainter(&step).fillRect(600, 0, 600, 600, QColor(204, 204, 204));
    const auto halo = [&](int keepsEdges) {
        const Settings settings
            = With(Clarity, {{u"Clarity", 80}, {u"Radius", 100}, {u"EnhancedEdgeProcessing", keepsEdges}});
        return 51 - ToQImage(Adjusted(FromQImage(step), *settings)).pixelColor(598, 300).red();
    };
    EXPECT_LT(halo(1), halo(0) / 3);
}

TEST(Adjustments, ThePhotoEffectsDifferFromEachOther)
{
    const CDIBPtr source = FromQImage(MakeTestPicture(40, 30));
    std::vector<QImage> looks{ToQImage(source)};
    for (int index = 0; index < CPhotoEffectResourceSource::Count; ++index) {
        const QImage look = ToQImage(Adjusted(source, *With(PhotoEffect, {{u"PhotoEffectName", index}})));
        for (const QImage& other : looks)
            EXPECT_GT(MeanDifference(look, other), 4) << index;
        looks.push_back(look);
    }
}

TEST(Adjustments, NoPhotoEffectMakesSkinGreenOrBlue)
{
    for (int index = 0; index < CPhotoEffectResourceSource::Count; ++index)
        for (const QColor skin : {QColor(232, 200, 175), QColor(198, 140, 105), QColor(110, 72, 52)}) {
            const QColor look = AdjustedColour(skin, With(PhotoEffect, {{u"PhotoEffectName", index}}));
            EXPECT_TRUE(look.hslHue() < 40 || look.hslHue() > 340 || look.hsvSaturation() < 10)
                << index << " gives " << look.name().toStdString();
        }
}

TEST(AdjustmentFiles, EveryKindComesBackAsItWasWritten)
{
    for (const Settings& settings : AllSamples()) {
        const Settings read = FromText(ToText(*settings));
        ASSERT_TRUE(read) << ToText(*settings).toStdString();
        EXPECT_TRUE(read->IsEqual(*settings->Clone())) << ToText(*settings).toStdString();
        EXPECT_EQ(
            read->IsEqual(*With(settings->GetAdjustmentLayerType(), {})), settings->GetAdjustmentLayerType() == Invert);
    }
    EXPECT_EQ(ToText(*With(Blur, {})),
        u"<AdjustmentLayerBlur "
        u"version=\"1\"><Radius>20</Radius><Angle>0</Angle><blurType>0</blurType></AdjustmentLayerBlur>");
    EXPECT_TRUE(ToText(*With(PhotoEffect, {{u"PhotoEffectName", 17}})).contains(u">100<"));

    const Settings old = FromText(
        u"<AdjustmentLayerDenoise version=\"1\"><LumaAmount>0.5</LumaAmount><ColorAmount>nan</ColorAmount></AdjustmentLayerDenoise>"_s);
    ASSERT_TRUE(old);
    EXPECT_EQ(old->GetValue(u"Method"), 1);
    EXPECT_EQ(old->GetValue(u"ColorAmount"), 0);
}

TEST(AdjustmentFiles, WhatIsDamagedIsRefused)
{
    const std::tuple<AdjustmentType, const char*, const char*> damages[]
        = {{Exposure, "version=\"1\"", "version=\"2\""}, {Exposure, "Contrast>", "Other>"},
            {Exposure, "LayerExposure", "LayerNew"}, {Curves, "Size=\"256\"", "Size=\"2000000000\""},
            {AdvancedColor, "Size=\"8\"", "Size=\"9\""}, {LowLight, "Index=\"0\"", "Index=\"3\""},
            {Denoise, "<Method>2", "<Method>3"}, {ColorLUT, "<Extents00>5", "<Extents00>6"},
            {ColorLUT, "<Extents00>5", "<Extents00>-2000000"}, {ColorLUT, "FilePath", "Path"}};
    for (const auto& [type, whole, damaged] : damages)
        EXPECT_FALSE(
            FromText(ToText(*MakeSampleAdjustment(type, 0.5F)).replace(QLatin1String(whole), QLatin1String(damaged))))
            << damaged;
}

TEST(AdjustmentFiles, ACommandChangesWhatItNames)
{
    CEITCCXMLParser command(u"Layer"_s);
    command.SetIntParameter(u"BlurType", 1);
    command.SetIntParameter(u"NumRGBNodes", 3);
    command.SetIntParameter(u"NumRedNodes", -1);
    command.SetFloatParameter(u"RGBNodesY2", 0.25);
    CAdjustmentLayerBlurSettings blur;
    CAdjustmentLayerCurvesSettings curves;
    ASSERT_TRUE(blur.LoadFromParameterString(command.ToString()) && curves.LoadFromParameterString(command.ToString()));
    EXPECT_TRUE(blur.IsEqual(*With(Blur, {{u"blurType", 1}})));
    EXPECT_THAT(curves.m_nodes[ChannelRGB], testing::ElementsAre(QPointF(0, 1), QPointF(1, 0), QPointF(0, 0.25)));
    EXPECT_EQ(curves.m_nodes[ChannelRed].size(), 2);
}

TEST(ColorTemperature, KnowsLightsAndFindsThemAgain)
{
    const CColorTemperatureConverter converter;
    EXPECT_EQ(converter.TemperatureToColor(1920), (Rgb{255, 162, 74}));
    EXPECT_EQ(converter.TemperatureToColor(50000), (Rgb{123, 172, 255}));
    const auto light = converter.FindTemperatureAndTint(converter.TemperatureToColor(3200));
    ASSERT_TRUE(light);
    EXPECT_NEAR(light->kelvin, 3200, 40);
    EXPECT_EQ(light->tint, 0);
}

TEST(GradientMask, FadesBetweenItsLinesAlikeEachTime)
{
    const auto make = [] { return MakeLinearGradientMask({120, 200}, {10, 0}, {110, 0}); };
    const CDIBPtr mask = make();
    const uint8_t* row = mask->GetScanLine(150);
    EXPECT_THAT((std::array<int, 4>{row[0], row[10], row[60], row[111]}),
        testing::ElementsAre(255, 255, testing::AnyOf(73, 74), 0));
    EXPECT_EQ(ToQImage(mask), ToQImage(make()));
}

TEST(ToneCurveFile, CountsWhiteAndTellsOfFailure)
{
    const QTemporaryDir folder;
    const auto greys = [](std::array<uint8_t, 2> levels, int bits = 24) {
        const CDIBPtr picture = CDIBFactory::GetInstance()->GetDIB(2, 1, bits);
        std::fill_n(std::fill_n(picture->GetBits(), 3, levels[0]), 3, levels[1]);
        return picture;
    };
    const CDIBPtr from = greys({100, 255}), to = greys({130, 250});
    QFile file(folder.filePath(u"Curve.txt"_s));
    ASSERT_TRUE(WriteToneCurveFile(*from, *to, file.fileName()) && file.open(QIODevice::ReadOnly));
    EXPECT_EQ(file.readAll(), QByteArray("0\n").repeated(100) + QByteArray("130\n").repeated(155));
    EXPECT_FALSE(WriteToneCurveFile(*from, *greys({}, 32), file.fileName()));
    EXPECT_FALSE(WriteToneCurveFile(*from, *to, folder.filePath(u"missing/Curve.txt"_s)));
}

TEST(BilateralWeights, GrainIsEvenedAndAnEdgeStays)
{
    const uint16_t row[] = {10000, 10200, 60000};
    const uint16_t* rows[] = {row};
    const std::vector mask(9, 1);
    CBilateralWeights weights(65535);
    weights.BuildRangeTable(12, 0.05);
    EXPECT_NEAR(weights.Average(rows, {1, 0}, {3, 1}, 1, mask), 10125, 10);
    weights.BuildSpatialRangeTables(12, std::numbers::e, 0.05, 1, 1);
    EXPECT_NEAR(weights.Average(rows, {1, 0}, {3, 1}, 1, mask), 10125, 2);
    EXPECT_EQ(weights.Average(rows, {2, 0}, {3, 1}, 1, mask), 60000);
}

TEST(SmoothDIBBits, CountsOnlyWhatLiesInside)
{
    const CDIBPtr row = CDIBFactory::GetInstance()->GetGrayDIB(4, 1);
    std::ranges::copy(std::array{140, 0, 0, 0}, row->GetBits());
    const CDIBPtr smooth = SmoothDIBBits(*row, 2);
    EXPECT_THAT(std::vector(smooth->GetBits(), smooth->GetBits() + 4), testing::ElementsAre(90, 31, 7, 0));
    EXPECT_FALSE(SmoothDIBBits(*row, 249));
}

} // namespace
