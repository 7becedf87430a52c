#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Filters/Blur/CLensBlur.h"
#include "Common/PImage/Filters/Colour/CDifference.h"
#include "Common/PImage/Filters/Detail/CLaplacianPyramid.h"
#include "Common/PImage/Filters/Geometry/PolygonSpanMap.h"
#include "Common/PImage/Filters/Looks/LensEffects.h"
#include "Common/PImage/Filters/Overlays/CBatchTextOverlayEffect.h"
#include "Common/PImage/Filters/Selection/CMagicWandSelector.h"
#include "Common/PImage/Filters/Selection/ShapeMask.h"
#include "Common/PImage/Filters/Tone/AutoLevels.h"
#include "Common/PImage/Geometry.h"
#include "Common/PImage/Masks.h"
#include "Common/PImage/Scaling.h"
#include "Common/PImage/Tests/AllFilters.h"
#include "Common/PImage/Tests/TestPicture.h"
#include "Common/PImage/ToQImage.h"

#include <gmock/gmock.h>

using namespace orv;

namespace {

CDIBPtr Flat(QColor colour, int side = 40)
{
    QImage picture(side, side, QImage::Format_RGB32);
    picture.fill(colour);
    return FromQImage(picture);
}

QImage ResultOf(const FilterCase& test, const CDIBPtr& source)
{
    return ToQImage(test.filter->Apply(source, *test.params));
}

TEST(FilterResults, OfFlatColours)
{
    const auto four = Case<CPosterize>(
        "", "four levels", +[](CPosterizeParams& p) { p.m_numLevels = 4; });
    const auto solarize = Case<CSolarize>(
        "", "solarize", +[](CSolarizeParams&) {});
    const auto saturate = Case<CHSL>(
        "", "saturation", +[](CHSLParams& p) { p.m_saturation = 100; });
    const struct {
        FilterCase filter;
        QColor from, to;
    } cases[] = {
        {four, {64, 65, 130}, {0, 86, 86}},
        {four, {131, 196, 197}, {174, 174, 255}},
        {solarize, {180, 180, 180}, {180, 180, 180}},
        {solarize, {255, 200, 100}, {0, 55, 155}},
        {saturate, {90, 90, 90}, {90, 90, 90}},
        {saturate, {150, 100, 100}, {250, 0, 0}},
        {Case<CHSL>(
             "", "hue", +[](CHSLParams& p) { p.m_hue = -250; }),
            {255, 0, 0}, {0, 255, 255}},
        {Case<CRGB>(
             "", "no red", +[](CRGBParams& p) { p.m_percentRed = -100; }),
            {200, 100, 50}, {0, 100, 50}},
        {Case<CSplitTone>(
             "", "red highlights", +[](CSplitToningParams& p) { p.m_highlightsSaturation = 100; }),
            {128, 128, 128}, {223, 33, 33}},
        {Case<CChannelMap>(
             "", "neither green nor red", +[](CChannelMapParams& p) { p.m_channel = ChannelMode::LabA; }),
            {70, 70, 70}, {128, 128, 128}},
        {Case<CChannelMap>(
             "", "lightness of red", +[](CChannelMapParams& p) { p.m_channel = ChannelMode::LabLightness; }),
            {255, 0, 0}, {135, 135, 135}},
        {Case<CColorCast, CColorCastParams>("", "cast", {{"Strength", 100}, {"CastColor", 0x6480A0}}), {160, 128, 100},
            {134, 134, 134}},
        {Case<CSaturation, CSaturationParams>("", "grey", {{"Saturation", -100}}), {255, 0, 0}, {79, 79, 79}},
        {Case<CThreshold, CThresholdParams>("", "threshold"), {128, 128, 130}, {0, 0, 0}},
        {Case<CEmboss, CEmbossParams>("", "emboss"), {9, 9, 200}, {66, 66, 66}},
        {Case<CAutoColor, CAutoColorParams>("", "nothing to stretch"), {90, 120, 30}, {90, 120, 30}},
        {Case<CLocalContrastEnhancement>(
             "", "darkening",
             +[](CLCEParams& p) {
                 p.m_darkeningCurve.assign(256, 2);
                 p.m_perceptualGain = p.m_logToneCurve = p.m_sineToneCurve = false;
             }),
            {200, 200, 200}, {145, 145, 145}},
        {Case<CLocalContrastEnhancement, CLCEParams>("", "fill light", {{"FillLight", 100}}), {64, 128, 0},
            {150, 201, 0}},
        {Case<CCrosshatch>(
             "", "crosshatch", +[](CCrosshatchParams&) {}),
            {255, 255, 255}, {255, 255, 255}},
        {Case<COilPaint>(
             "", "a wide brush, and no blue beyond full",
             +[](COilPaintParams& p) {
                 p.m_brushWidth = 8;
                 p.m_vibrance = 20;
             }),
            {10, 20, 130}, {10, 20, 255}},
    };
    for (const auto& [filter, from, to] : cases)
        EXPECT_EQ(ResultOf(filter, Flat(from)).pixelColor(20, 20), to) << filter.name;
}

TEST(FilterResults, NeutralSettingsChangeNothing)
{
    const QImage picture = MakeTestPicture(61, 43);
    const FilterCase cases[] = {
        Case<CHSL>(
            "", "a full turn", +[](CHSLParams& p) { p.m_hue = 100; }),
        Case<CRGB>(
            "", "channels", +[](CRGBParams&) {}),
        Case<CSplitTone>(
            "", "split tone", +[](CSplitToningParams&) {}),
        Case<CCurves, CCurvesParams>("", "curves"),
        Case<CClarity, CClarityFilterParams>("", "clarity"),
        Case<CLocalContrastEnhancement, CLCEParams>("", "equalizer"),
        Case<CUnsharpMask, CUnsharpMaskParams>("", "sharpen", {{"Amount", 0}}),
        Case<CPyramidNLMDenoise, CPyramidNLMDenoiseParams>("", "denoise"),
        Case<CWavelet, CWaveletParams>("", "wavelet"),
        Case<CFreeAngleRotate, CFreeAngleRotateParams>("", "rotate"),
        Case<CFreeAngleCrop>(
            "", "crop",
            +[](CFreeAngleCropParams& p) {
                p.m_corners = {{{0, 0}, {1, 0}, {1, 1}, {0, 1}}};
            }),
        Case<CLinearBlur, CLinearBlurParams>("", "linear blur", {{"Strength", 1}, {"Angle", -63}}),
        Case<CRadialBlur, CRadialBlurParams>("", "radial blur", {{"Angle", 0}}),
        Case<CZoomBlur, CZoomBlurParams>("", "zoom blur", {{"Intensity", 0}}),
        Case<CSwirl, CSwirlParams>("", "swirl", {{"Strength", 0}}),
        Case<CJiggle, CJiggleParams>("", "jiggle", {{"Strength", 0}}),
        Case<CBorder, CBorderParams>(
            "", "border", {{"TopMargin", 0}, {"BottomMargin", 0}, {"LeftMargin", 0}, {"RightMargin", 0}}),
        Case<CBulge>(
            "", "bulge", +[](CBulgeParams& p) { p.m_strength = 0; }),
        Case<CShear>(
            "", "shear", +[](CShearParams& p) { p.m_amount = 0; }),
        Case<CRadialWaves>(
            "", "waves", +[](CRadialWavesParams& p) { p.m_wavelength = 500; }),
        Case<CDistortionCorrection>(
            "", "no profile", +[](CDistortionCorrectionParams& p) { p.m_autoLensCorrection = true; }),
        Case<CPerspectiveCorrection>(
            "", "own corners",
            +[](CPerspectiveCorrectionParams& p) {
                p.m_rect = QRect(0, 0, 70, 30);
                p.m_quadrilateral << QPoint(0, 0) << QPoint(70, 0) << QPoint(70, 30) << QPoint(0, 30);
                p.m_quality = Interpolation::Nearest;
            }),
        Case<CPerspectiveCorrection>(
            "", "sides that cross",
            +[](CPerspectiveCorrectionParams& p) {
                p.m_rect = QRect(0, 0, 70, 30);
                p.m_quadrilateral << QPoint(0, 0) << QPoint(70, 30) << QPoint(70, 0) << QPoint(0, 30);
            }),
    };
    for (const FilterCase& test : cases)
        EXPECT_EQ(MeanDifference(ResultOf(test, FromQImage(picture)), picture), 0) << test.name;
}

TEST(FilterResults, NoiseThatWasAddedIsTakenOut)
{
    const CDIBPtr flat = Flat({120, 120, 120}, 100);
    CAddNoiseParams noise;
    noise.m_colorProximity = 30;
    const CDIBPtr noisy = CAddNoise().Apply(flat, noise);
    const double added = MeanDifference(ToQImage(noisy), ToQImage(flat));
    EXPECT_NEAR(added, 1.5, 0.2) << "a tenth of the pixels, by 15 on average";
    for (const PixelFormat format : {FormatBGR24, FormatRGBA64}) {
        const CDIBPtr calmed
            = CHybridNoiseRemoval().Apply(IP_ConvertPixelFormat(noisy, format), CHybridNoiseRemovalParams());
        EXPECT_LT(MeanDifference(ToQImage(calmed), ToQImage(flat)), added / 3);
    }
}

// Crop frames and brush strokes are carried along by formulas; they must arrive where the pixels do.
TEST(FilterResults, PointsFollowTheirPixels)
{
    QImage picture(200, 150, QImage::Format_RGB32);
    picture.fill(Qt::black);
    const QPoint spot(50, 40);
    QPainter(&picture).fillRect(QRect(spot - QPoint(2, 2), QSize(5, 5)), Qt::white);

    CPerspectiveCorrectionParams perspective;
    perspective.m_rect = picture.rect();
    perspective.m_quadrilateral << QPoint(40, 20) << QPoint(170, 0) << QPoint(200, 150) << QPoint(10, 120);
    std::array moved{QPointF(spot)};
    MapPointsToQuad(picture.size(), perspective.m_quadrilateral, moved);
    EXPECT_GT(
        qGray(ToQImage(CPerspectiveCorrection().Apply(FromQImage(picture), perspective)).pixel(moved[0].toPoint())),
        200);
    EXPECT_EQ(CPerspectiveCorrection::GetMove(perspective, picture.size()).map(QPointF(spot)), moved[0]);
    MapPointsFromQuad(picture.size(), perspective.m_quadrilateral, moved);
    EXPECT_EQ(moved[0].toPoint(), spot);

    using enum DistortionType;
    for (const auto& [type, strength] :
        {std::pair(Barrel, 60), {Pincushion, 60}, {Fisheye, 60}, {Barrel, 0}, {Fisheye, 0}}) {
        SCOPED_TRACE(int(type));
        CDistortionCorrectionParams lens;
        lens.m_distortionType = type;
        lens.m_strength = strength;
        lens.m_scale = 90;
        const LensCorrection correction{picture.size(), lens.m_strength, type, lens.m_scale};
        std::array points{spot};
        MapSourceToCorrected(correction, points);
        EXPECT_NE(points[0], spot);
        EXPECT_GT(qGray(ToQImage(CDistortionCorrection().Apply(FromQImage(picture), lens)).pixel(points[0])), 200);
        MapCorrectedToSource(correction, points);
        EXPECT_LE((points[0] - spot).manhattanLength(), 2);
    }
}

TEST(FilterResults, APieceIsCorrectedAsInTheWholePicture)
{
    const QImage picture = MakeTestPicture(200, 150);
    CDistortionCorrectionParams lens;
    lens.m_strength = 20;
    const QImage whole = ToQImage(CDistortionCorrection().Apply(FromQImage(picture), lens));
    lens.m_usePieceOfSource = true;
    lens.m_virtualSourceSize = picture.size();
    lens.m_sourceRect = {10, 50, 120, 90};
    const QImage piece = ToQImage(CDistortionCorrection().Apply(FromQImage(picture.copy(lens.m_sourceRect)), lens));
    const QRect inner(10, 10, 100, 70);
    EXPECT_LT(MeanDifference(piece.copy(inner), whole.copy(inner.translated(10, 50))), 0.05);
}

TEST(FilterResults, PurpleAtAnEdgeGetsPale)
{
    QImage picture(40, 40, QImage::Format_RGB32);
    picture.fill(Qt::white);
    QPainter(&picture).fillRect(10, 0, 30, 40, QColor(130, 40, 150));
    CDistortionCorrectionParams lens;
    lens.m_defringeStrength = 20;
    const QImage result = ToQImage(CDistortionCorrection().Apply(FromQImage(picture), lens));
    EXPECT_LT(result.pixelColor(10, 20).hslSaturation(), 40);
    EXPECT_EQ(result.pixel(30, 20), picture.pixel(30, 20));
}

// A preview is made from a reduced picture.
TEST(FilterResults, DrawnLinesGrowWithThePicture)
{
    const CDIBPtr whole = FromQImage(MakeTestPicture(2600, 1600));
    const CDIBPtr half = IP_Resize(whole, whole->GetSize() / 2, ResizeKind::Average);
    for (const FilterCase& test : AllFilters())
        if (test.family == std::string_view("edges")
            || std::ranges::count(std::array{"sobel", "edges", "rain", "wind"}, std::string_view(test.name))) {
            const CDIBPtr large = test.filter->Apply(whole, *test.params);
            test.params->m_pixelScale = 0.5;
            EXPECT_LT(
                MeanDifference(ToQImage(IP_Resize(large, half->GetSize(), ResizeKind::Average)), ResultOf(test, half)),
                3)
                << test.name;
        }
}

// Soft waves are no edges, though they are steeper in a reduced picture.
TEST(FilterResults, APreviewKeepsToTheEdgesOfTheWholePicture)
{
    QImage waves(800, 800, QImage::Format_Grayscale8);
    for (int y = 0; y < 800; ++y)
        for (int x = 0; x < 800; ++x)
            waves.scanLine(y)[x] = uchar(128 + 20 * std::sin(x / 10.0) * std::sin(y / 10.0));
    const CDIBPtr whole = FromQImage(waves), small = IP_Resize(whole, {200, 200}, ResizeKind::Average);
    CUnsharpMaskParams params;
    params.m_radius = 12;
    params.m_maskAmount = 60;
    params.m_pixelScale = 0.25F;
    EXPECT_LT(MeanDifference(ToQImage(small), ToQImage(CUnsharpMask().Apply(small, params))), 0.1);
}

TEST(FilterResults, ABulgeIsAsStrongInThePreview)
{
    QImage picture(1600, 1200, QImage::Format_RGB32);
    picture.fill(Qt::white);
    QPainter(&picture).fillRect(0, 0, 700, 1200, Qt::black);
    const CDIBPtr whole = FromQImage(picture), small = IP_Resize(whole, whole->GetSize() / 8, ResizeKind::Average);
    CBulgeParams bulge;
    const CDIBPtr large = CBulge().Apply(whole, bulge);
    bulge.m_pixelScale = 1 / 8.0F;
    EXPECT_LT(MeanDifference(ToQImage(IP_Resize(large, small->GetSize(), ResizeKind::Average)),
                  ToQImage(CBulge().Apply(small, bulge))),
        1);
}

TEST(FilterResults, FlatPicturesStayFlatToTheirCorners)
{
    for (const FilterCase& test : AllFilters())
        for (const QColor colour : {QColor(100, 100, 100), QColor(Qt::white)})
            if (test.family == std::string_view("blurs") || test.family == std::string_view("detail"))
                EXPECT_LT(MeanDifference(ResultOf(test, Flat(colour)), ToQImage(Flat(colour))), 0.01) << test.name;
}

TEST(FilterResults, DenoisingKeepsEdgesAndStars)
{
    QImage clean = MakeTestPicture(300, 200);
    QPainter(&clean).fillRect(10, 10, 40, 40, Qt::black);
    QPainter(&clean).fillRect(28, 28, 3, 3, Qt::white);
    CAddNoiseParams noise;
    noise.m_intensity = 1000;
    noise.m_colorProximity = 14;
    noise.m_monochrome = false;
    const CDIBPtr noisy = CAddNoise().Apply(FromQImage(clean), noise);
    for (const FilterCase& test : AllFilters())
        if (std::strstr(test.name, "denoise") || std::strstr(test.name, "coring")
            || std::strstr(test.name, "despeckle")) {
            const QImage result = ResultOf(test, noisy);
            EXPECT_LT(MeanDifference(result, clean), MeanDifference(ToQImage(noisy), clean) * 0.6) << test.name;
            EXPECT_GT(qGray(result.pixel(29, 29)), 230) << test.name;
        }
}

TEST(FilterResults, AKeptPictureNeverAnswersForAnother)
{
    const CDIBPtr one = FromQImage(MakeTestPicture(60, 40)), other = IP_Flip(one, true, true);
    for (const FilterCase& test : AllFilters()) {
        const QImage first = ResultOf(test, one), second = ResultOf(test, other);
        test.filter->EnableCaching(true);
        EXPECT_EQ(ResultOf(test, one), first) << test.name;
        EXPECT_EQ(ResultOf(test, one), first) << test.name;
        EXPECT_EQ(ResultOf(test, other), second) << test.name;
    }
}

TEST(FilterResults, QuarterTurnsAndPiecesAreExact)
{
    const CDIBPtr picture = FromQImage(MakeTestPicture(31, 20));
    CFreeAngleRotateParams turn;
    for (const int degrees : {90, 180, -90, 450}) {
        turn.m_angle = degrees;
        EXPECT_EQ(ToQImage(CFreeAngleRotate().Apply(picture, turn)), ToQImage(IP_Rotate90(picture, degrees)))
            << degrees;
    }
    for (const int degrees : {90, 33}) {
        turn.m_angle = degrees;
        CFreeAngleRotateParams piece = turn;
        piece.m_useOutputRect = piece.m_usePieceOfSource = true;
        piece.m_outputRect = {8, 9, 9, 10};
        piece.m_virtualSourceSize = picture->GetSize();
        piece.m_sourceRect = {1, 1, 28, 19};
        EXPECT_LT(MeanDifference(
                      ToQImage(CFreeAngleRotate().Apply(FromQImage(ToQImage(picture).copy(piece.m_sourceRect)), piece)),
                      ToQImage(CFreeAngleRotate().Apply(picture, turn)).copy(piece.m_outputRect)),
            0.01);
    }
    EXPECT_EQ(GetRotatedSize({100, 100}, 45), QSize(141, 141));
}

// Rings, rays and lines leave no pixel out.
TEST(FilterResults, WhatIsUncoveredIsAsOpaqueAsItsColour)
{
    QImage clear(80, 60, QImage::Format_ARGB32);
    clear.fill(Qt::transparent);
    QImage white = clear;
    white.fill(Qt::white);
    for (const auto& [picture, middle] : {std::pair(white, QColor(Qt::white)), {clear, QColor(Qt::transparent)}}) {
        const QImage slanted = ToQImage(CShear().Apply(FromQImage(picture), CShearParams()));
        EXPECT_EQ(slanted.pixelColor(0, 59), QColor(Qt::black));
        EXPECT_EQ(slanted.pixelColor(40, 30).alpha(), middle.alpha());
    }
}

TEST(FilterResults, SmearingReachesEveryPixel)
{
    QImage board(90, 61, QImage::Format_RGB32);
    for (int i = 0; i < 90 * 61; ++i)
        board.setPixel(i % 90, i / 90, qRgb(int(uint32_t(i * i) * 2654435761U >> 24), 0, 0));
    for (const FilterCase& test : {Case<CRadialBlur, CRadialBlurParams>("", "rings", {{"Angle", 180}}),
             Case<CZoomBlur, CZoomBlurParams>("", "rays", {{"ZoomIn", 0}}),
             Case<CLinearBlur, CLinearBlurParams>("", "lines", {{"Angle", 117}})}) {
        const QImage result = ResultOf(test, FromQImage(board));
        int same = 0;
        for (int i = 0; i < 90 * 61; ++i)
            same += result.pixel(i % 90, i / 90) == board.pixel(i % 90, i / 90);
        EXPECT_LT(same, 90 * 61 / 25) << test.name;
    }
}

// Each aperture would treat these stripes otherwise.
TEST(LensBlur, GrowsWithTheDepthWithoutSteps)
{
    QImage stripes(256, 256, QImage::Format_RGB32), depth(256, 256, QImage::Format_Grayscale8);
    for (int y = 0; y < 256; ++y)
        for (int x = 0; x < 256; ++x) {
            stripes.setPixel(x, y, x % 3 ? 0xFF000000 : 0xFFFFFFFF);
            depth.scanLine(y)[x] = uint8_t(y);
        }
    CLensBlurParams params;
    params.m_size = 0.5;
    params.m_pMask = FromQImage(depth);
    const QImage blurred = ToQImage(CLensBlur().Apply(FromQImage(stripes), params));
    for (int y = 60; y < 255; ++y)
        EXPECT_NEAR(qGreen(blurred.pixel(129, y)), qGreen(blurred.pixel(129, y + 1)), 6) << y;
}

TEST(Levels, FollowTheirFormulas)
{
    const struct {
        LevelsExposureSettings settings;
        int from, to;
    } cases[] = {{{}, 77, 77}, {{10, 245}, 10, 0}, {{10, 245}, 128, 128}, {{.m_exposure = 1}, 128, 185},
        {{.m_contrast = 50}, 64, 38}, {{.m_brightness = -10, .m_gamma = 2}, 5, 0}};
    for (const auto& [settings, from, to] : cases)
        for (const PixelFormat format : {FormatGray8, FormatBGR24, FormatRGBA64})
            EXPECT_NEAR(
                IP_ApplyLevels(IP_ConvertPixelFormat(Flat({from, from, from}), format), settings)->GetPixel(1, 1).green,
                to, format == FormatRGBA64)
                << from << " " << format;
    EXPECT_FALSE(IP_ApplyLevels(Flat(Qt::gray), {100, 100}));
    EXPECT_EQ(IP_ApplyLevels(Flat({10, 240, 10}), {0, 200}, {}, true)->GetPixel(1, 1), (ColorQuad{0, 0, 255}));

    QImage halves = ToQImage(Flat({20, 20, 20}));
    QPainter(&halves).fillRect(0, 0, 20, 40, QColor(128, 128, 128));
    EXPECT_EQ(FindClipLevels(ImageHistogram(FromQImage(halves)), 0, 0), (ChannelLevels{21, 127}));
    EXPECT_NEAR(EstimateAutoExposure(ImageHistogram(FromQImage(halves))), 2.25, 0.01);
    EXPECT_EQ(FindShadowHighlightColors(FromQImage(halves), 0, 0)->bright, (Rgb{128, 128, 128}));
    EXPECT_EQ(IP_AutoLevels(FromQImage(halves), {})->GetPixel(1, 1).red, 255);
}

// All its tones are in four of 256 levels.
TEST(Levels, AreFoundExactlyInADarkPictureOf16Bits)
{
    const CDIBPtr scan = IP_ConvertPixelFormat(Flat({0, 0, 0}), FormatRGBA64);
    for (int y = 0; y < scan->GetHeight(); ++y)
        for (int x = 0; x < scan->GetWidth(); ++x)
            std::fill_n(
                reinterpret_cast<uint16_t*>(scan->GetScanLine(y)) + ptrdiff_t(x) * 4, 3, uint16_t(100 + 20 * x));
    const int brightest = 100 + 20 * (scan->GetWidth() - 1);
    const ChannelLevels levels = FindClipLevels(ImageHistogram(scan), 0, 0, ImageHistogram::Red);
    EXPECT_NEAR(levels.m_black, 101 / 257.0, 1e-9);
    EXPECT_NEAR(levels.m_white, (brightest - 1) / 257.0, 1e-9);
    EXPECT_NEAR(IP_AutoLevels(scan, {0, 0})->GetPixel(scan->GetWidth() / 2, 1).red, 128, 5);
}

TEST(LightCurve, GoesAsFarAsThePictureAllows)
{
    const CDIBPtr dark = IP_ApplyLevels(FromQImage(MakeTestPicture(120, 80)), {.m_exposure = -1.5});
    CLocalContrastEnhancement equalizer;
    CLCEParams params;
    params.m_radius = params.m_radius2 = 40;
    ASSERT_TRUE(equalizer.ProcessImage(dark, params));
    CLCELightCurve curve;
    EXPECT_FALSE(curve.BuildCurve(LightSide::Brightening, 1, 0.01, 1, 5));
    curve.SetImageStatistics(equalizer.GetStatistics());
    ASSERT_TRUE(curve.BuildCurve(LightSide::Brightening, 1, 0.01, 1, 5));
    EXPECT_GT(curve.GetCurve(LightSide::Brightening)[30], 1.5);
    EXPECT_NEAR(curve.GetHeadroom(LightSide::Brightening, 0.01), 1, 0.1);

    const CDIBPtr maps = equalizer.GetMaps().white;
    params.m_brighteningCurve = curve.GetCurveTable(LightSide::Brightening);
    EXPECT_GT(MeasureZoneBrightness(equalizer.Apply(dark, params)).mean, 1.3 * MeasureZoneBrightness(dark).mean);
    EXPECT_EQ(equalizer.GetMaps().white, maps) << "a new curve needs no new maps";

    curve.SetCurvesFromLevels({1, 0, 0});
    EXPECT_EQ(curve.GetCurve(LightSide::Brightening)[0], 6);
    curve.SaveCurves();
    curve.DragCurves(0, 999, 0, 0, 40);
    curve.DragCurves(0, -1e6, 0, 0, 40);
    EXPECT_EQ(curve.GetCurve(LightSide::Brightening)[0], 1);
    EXPECT_NEAR(CLCELightCurve::GetAutomaticAmount(Flat({128, 128, 128})), 0.124, 0.001);
}

TEST(LensEffects, EachChangesThePictureAndCanBeStopped)
{
    const CDIBPtr picture = IP_ConvertPixelFormat(FromQImage(MakeTestPicture(60, 40)), FormatBGRA32);
    for (int kind = 0; kind < int(LensKind::None); ++kind) {
        SCOPED_TRACE(kind);
        const CDIBPtr result = ApplyLensEffect(picture, LensKind(kind));
        ASSERT_TRUE(result);
        EXPECT_EQ(result->GetBitCount(), 24);
        EXPECT_GT(MeanDifference(ToQImage(result), ToQImage(picture)), 0);
        EXPECT_FALSE(ApplyLensEffect(picture, LensKind(kind), [](int, int) { return false; }));
    }
    EXPECT_FALSE(ApplyLensEffect(picture, LensKind::None));
}

TEST(Pyramid, GivesBackWhatWentIn)
{
    const QImage picture = MakeTestPicture(45, 31);
    for (const PixelFormat format : {FormatBGR24, FormatRGBA64}) {
        CLaplacianPyramid pyramid;
        ASSERT_TRUE(pyramid.Build(IP_ConvertPixelFormat(FromQImage(picture), format), 4));
        EXPECT_EQ(pyramid.GetLevel(3)->GetSize(), QSize(6, 4));
        EXPECT_LT(MeanDifference(ToQImage(pyramid.Collapse()), picture), 0.05);
        EXPECT_FALSE(pyramid.Build(Flat(Qt::red, 3), 4));
    }
}

TEST(Selecting, TheWandStopsAtEdgesAndShapesLieWhereTheyAreDragged)
{
    QImage picture = ToQImage(Flat(Qt::white));
    QPainter(&picture).fillRect(0, 10, 40, 5, Qt::red);
    CMagicWandSelectorParams wand;
    wand.m_seedColor = {255, 255, 255, 255};
    for (const WandMode mode : {WandMode::Hue, WandMode::Luminance, WandMode::Rgb, WandMode::HueAndLightness})
        for (const bool contiguous : {true, false}) {
            wand.m_compareMode = mode;
            wand.m_contiguous = contiguous;
            EXPECT_EQ(IP_CountNonZero(
                          CMagicWandSelector().Apply(IP_ConvertPixelFormat(FromQImage(picture), FormatRGBA64), wand)),
                contiguous ? 400 : 1400);
        }
    const CDIBPtr mask = IP_MakeShapeMask({100, 100}, {{10, 10}, {90, 90}, 20, true});
    EXPECT_EQ(mask->GetScanLine(25)[25], 255);
    EXPECT_EQ(mask->GetScanLine(25)[75], 0);
}

TEST(PolygonSpanMap, KeepsAFrameInside)
{
    EXPECT_EQ(PolygonSpanMap::Build(QList<QPoint>{{0, 0}, {100, 0}, {100, 50}, {0, 50}, {0, 0}})->FindLargestRect(),
        (Rect{0, 0, 100, 50}));
    EXPECT_FALSE(PolygonSpanMap::Build(QList<QPoint>{{0, 0}, {9, 0}}));
    const auto diamond = PolygonSpanMap::Build(QList<QPoint>{{50, 0}, {100, 50}, {50, 100}, {0, 50}, {50, 0}});
    EXPECT_NEAR(diamond->FindLargestRect({}, 1)->Width(), 50, 2);
    EXPECT_EQ(diamond->MoveRectInside({80, 45, 120, 55}), (Rect{55, 45, 95, 55}));
    using enum FrameHandle;
    const std::pair<FrameHandle, Rect> drags[] = {{Whole, {-20, 0, 150, 90}}, {BottomRight, {40, 40, 130, 90}},
        {TopLeft, {-9, 3, 60, 60}}, {Left, {0, 40, 60, 60}}, {Bottom, {40, 40, 60, 200}}};
    for (const auto& [handle, asked] : drags)
        for (const PolygonSpanMap::Aspect aspect : {PolygonSpanMap::Aspect(), {1.5}}) {
            Rect frame = asked;
            EXPECT_TRUE(diamond->ConstrainRect(frame, handle, aspect)) << int(handle);
            EXPECT_GE(frame.Width(), 20);
            EXPECT_NEAR(frame.Width(), aspect ? frame.Height() * 1.5 : frame.Width(), 2) << int(handle);
        }
}

TEST(Difference, TakesPicturesOfDifferentDepths)
{
    CDifferenceFilterParams params;
    params.m_gain = 3;
    params.m_blue = false;
    const CDIBPtr deep = IP_ConvertPixelFormat(Flat({110, 0, 0}), FormatRGBA64);
    EXPECT_EQ(CDifference::Compute(IP_ConvertPixelFormat(Flat({100, 100, 100}), FormatBGRA32), deep, params)
                  ->GetPixelBGRA(1, 1),
        (ColorQuad{0, 255, 30, 255}));
    EXPECT_FALSE(CDifference::Compute(deep, Flat(Qt::red, 3), params));
}

TEST(Overlays, EveryEffectChangesTheText)
{
    CTextParams text;
    text.m_text = QStringLiteral("Summer");
    text.m_imageRect = {0, 0, 300, 100};
    text.m_fitToRect = text.m_applyEffect = true;
    text.m_effect = 0;
    const QImage plain = ToQImage(TextRenderer::Render(text, {300, 100}).mask);
    CBatchTextOverlayEffect group;
    for (const OverlayEffect& effect : group.effects.each) {
        std::tie(text.m_effect, text.m_effectSetting1, text.m_effectSetting2)
            = std::tuple(int(effect.kind), effect.first, effect.second);
        const OverlayPicture overlay = TextRenderer::Render(text, {300, 100});
        ASSERT_TRUE(overlay);
        EXPECT_GT(MeanDifference(ToQImage(overlay.mask), plain), 1) << text.m_effect;
    }

    group.effects.enabled = true;
    group.effects.chosen = OverlayEffectKind::Shift;
    EXPECT_EQ(group.ToStyle().effect.second, 40);
    EXPECT_EQ(group.ToStyle().shadow.offset, QPoint(4, 4));
}

} // namespace
