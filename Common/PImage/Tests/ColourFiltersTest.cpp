#include "Common/PImage/Convert.h"
#include "Common/PImage/Filters/Colour/CGradientMap.h"
#include "Common/PImage/Filters/Colour/CVibrance.h"
#include "Common/PImage/Filters/Colour/CWhiteBalanceTintTemp.h"
#include "Common/PImage/Filters/Noise/CGrain.h"
#include "Common/PImage/Tests/TestPicture.h"
#include "Common/PImage/ToQImage.h"

#include <gmock/gmock.h>

using namespace orv;

namespace {

QImage Plain(QColor colour)
{
    QImage picture(40, 30, QImage::Format_RGB32);
    picture.fill(colour);
    return picture;
}

QImage Filtered(CImageFilter&& filter, const CFilterParams& params, QColor colour, PixelFormat format = FormatBGR24)
{
    return ToQImage(filter.Apply(IP_ConvertPixelFormat(FromQImage(Plain(colour)), format), params));
}

TEST(ColourFilters, VibranceSparesSkinAndGrey)
{
    CVibranceParams params;
    params.m_strength = 60;
    const auto change
        = [&](QColor colour) { return MeanDifference(Filtered(CVibrance(), params, colour), Plain(colour)); };
    EXPECT_EQ(change({120, 120, 120}), 0);
    EXPECT_GT(change({110, 130, 170}), 4 * change({170, 130, 110}));
}

TEST(ColourFilters, TheGradientMapReachesItsBrightColourAtEveryDepth)
{
    for (const PixelFormat format : {FormatBGR24, FormatRGBA64})
        EXPECT_EQ(
            MeanDifference(Filtered(CGradientMap(), CGradientMapParams(), Qt::white, format), Plain({255, 124, 0})), 0);
}

TEST(ColourFilters, WhiteBalanceLeavesWhatIsBurntOut)
{
    CWhiteBalanceTintTempParams params;
    params.m_temp = -0.5F;
    params.m_strength = 1;
    EXPECT_EQ(MeanDifference(Filtered(CWhiteBalanceTintTemp(), params, Qt::white), Plain(Qt::white)), 0);
    const QColor cooled = Filtered(CWhiteBalanceTintTemp(), params, {128, 128, 128}).pixelColor(0, 0);
    EXPECT_GT(cooled.blue(), cooled.red() + 20);
}

TEST(ColourFilters, GrainIsTheSameEachTime)
{
    const QImage grainy = Filtered(CGrain(), CGrainParams(), Qt::gray);
    EXPECT_GT(MeanDifference(grainy, Plain(Qt::gray)), 2);
    EXPECT_LT(MeanDifference(grainy, Plain(Qt::gray)), 30);
    EXPECT_EQ(grainy, Filtered(CGrain(), CGrainParams(), Qt::gray));
}

} // namespace
