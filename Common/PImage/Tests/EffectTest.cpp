#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Effects/Colour/ToneEffects.h"
#include "Common/PImage/Effects/Detail/CD2DEffectGaussianBlur.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Filters/Blur/CGaussianBlur.h"
#include "Common/PImage/Tests/TestPicture.h"
#include "Common/PImage/ToQImage.h"

#include <gmock/gmock.h>

#include <cstring>

using namespace orv;

namespace {

// Mixes each pixel with those three to the left and right: needs more of its input than it gives.
class CShift : public CPixelEffect {
public:
    QRect MapOutputRectToInputRect(size_t, const QRect& output) const override { return output.adjusted(-3, 0, 3, 0); }
    void RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const override
    {
        for (int y = output.area.top(); y <= output.area.bottom(); ++y)
            for (int plane = 0; plane < 4; ++plane)
                for (int x = 0; x < output.area.width(); ++x)
                    output.Row(plane, y)[x] = (inputs[0].Row(plane, y)[x] + inputs[0].Row(plane, y)[x + 6]) / 2;
    }
};

std::shared_ptr<CPixelEffect> MakeGraph(const CDIBPtr& dib, float exposure)
{
    auto first = std::make_shared<CD2DEffectExposure>(), last = std::make_shared<CD2DEffectExposure>();
    first->SetExposure(exposure);
    last->SetContrast(exposure / 5);
    auto shift = std::make_shared<CShift>();
    first->SetInput(0, std::make_shared<CDIBSource>(dib));
    shift->SetInput(0, first);
    last->SetInput(0, shift);
    return last;
}

TEST(PixelEffect, TilesFitTogether)
{
    for (const PixelFormat format : {FormatBGR24, FormatBGRA32, FormatRGBA64}) {
        SCOPED_TRACE(format);
        const CDIBPtr source = IP_ConvertPixelFormat(FromQImage(MakeTestPicture(700, 300)), format);
        const CDIBPtr whole = RenderEffectToDIB(*MakeGraph(source, 0.5F), *source);
        ASSERT_TRUE(whole);
        EXPECT_GT(whole->GetPixel(600, 290).green, source->GetPixel(600, 290).green);

        // A region is that part of the whole, whatever the tiles.
        const QRect region(201, 77, 300, 150);
        std::atomic<int> pixels = 0, wrong = 0;
        EXPECT_TRUE(RenderEffect(*MakeGraph(source, 0.5F), source->GetRect(), region, [&](const EffectTile& tile) {
            pixels += tile.area.width() * tile.area.height();
            for (int y = tile.area.top(); y <= tile.area.bottom(); ++y)
                for (int x = tile.area.left(); x <= tile.area.right(); ++x) {
                    const int red = whole->GetPixel(x, whole->GetHeight() - 1 - y).red;
                    wrong += std::abs(tile.Row(0, y)[x - tile.area.left()] * 255 - float(red)) > 1.1F;
                }
        }));
        EXPECT_EQ(pixels, 300 * 150);
        EXPECT_EQ(wrong, 0);
        EXPECT_FALSE(RenderEffectToDIB(*MakeGraph(source, 0.5F), *source, [](int, int) { return false; }));
    }
}

// Small ones directly, wide ones by way of a reduced copy: both look like the blur that takes its time.
TEST(PixelEffect, BlursOfAllSizesAreSoftAlike)
{
    const CDIBPtr source = FromQImage(MakeTestPicture(600, 400));
    for (const float deviation : {0.5F, 3.0F, 4.1F, 20.0F, 60.0F}) {
        SCOPED_TRACE(deviation);
        CD2DEffectGaussianBlur effect;
        effect.SetInput(0, std::make_shared<CDIBSource>(source));
        effect.SetStandardDeviation(deviation);
        const CDIBPtr result = RenderEffectToDIB(effect, *source);
        ASSERT_TRUE(result);

        CGaussianBlurParams params;
        params.m_radius = deviation * 3.266F; // of the tent that comes closest to the bell
        params.m_stopBlurringAtBorders = false;
        EXPECT_LT(MeanDifference(ToQImage(result), ToQImage(CGaussianBlur().Apply(source, params))), 2);
    }
}

TEST(PixelEffect, NeutralSettingsChangeNothing)
{
    for (const PixelFormat format : {FormatBGR24, FormatBGRA32, FormatRGBA64}) {
        const CDIBPtr source = IP_ConvertPixelFormat(FromQImage(MakeTestPicture(83, 41)), format);
        CD2DEffectExposure effect;
        effect.SetInput(0, std::make_shared<CDIBSource>(source));
        effect.SetExposure(std::nanf("")); // becomes the lower end, never the picture's end
        effect.SetExposure(0);
        const CDIBPtr result = RenderEffectToDIB(effect, *source);
        ASSERT_TRUE(result);
        EXPECT_EQ(ToQImage(result), ToQImage(source)) << format;
    }
}

} // namespace
