#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Fill.h"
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
        {Case<CCrosshatch>(
             "", "crosshatch", +[](CCrosshatchParams&) {}),
            {10, 77, 250}, {10, 77, 250}},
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
    MapPointsFromQuad(picture.size(), perspective.m_quadrilateral, moved);
    EXPECT_EQ(moved[0].toPoint(), spot);

    for (const DistortionType type : {DistortionType::Barrel, DistortionType::Pincushion, DistortionType::Fisheye}) {
        SCOPED_TRACE(int(type));
        CDistortionCorrectionParams lens;
        lens.m_distortionType = type;
        lens.m_strength = 60;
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

} // namespace
