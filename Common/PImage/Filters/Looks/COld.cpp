#include "Common/PImage/Filters/Looks/COld.h"

#include "Common/PImage/Colour/Hsl.h"
#include "Common/PImage/Filters/Nature/CClouds.h"
#include "Common/PImage/Pixels/CDice.h"
#include "Common/PImage/Private/FilterTools.h"

namespace orv {

COld::COld()
    : CImageFilter({FormatBGR24})
{
}

CDIBPtr COld::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<COldParams>(params);
    auto stains = StepOf<CCloudParams>(params, 0, 0.7);
    stains.m_octaves = 10;
    stains.m_persistence = 0.54;
    stains.m_noiseScale = 0.014;
    stains.m_cover = 62;
    stains.m_pixelScale = wanted.m_pixelScale;
    const CDIBPtr clouds = Intermediate(
        source, "stains", {wanted.m_pixelScale}, [&] { return CClouds().Apply(NewGray(source->GetSize()), stains); });
    if (!clouds)
        return {};
    std::array<Rgb, 256> browns;
    for (size_t level = 0; level < browns.size(); ++level)
        browns[level] = HSLToRGB({0.08F, 0.24F, float(level) / 256}, 255);
    const float left = float(255 - wanted.m_age) / 255; // of the picture
    return MapPixels(*source, StepOf<ProgressOnly>(params, 0.7, 1), [&](int y) {
        return [&, dice = CDice(1, y), stain = clouds->GetScanLine(y)](int x, Rgb colour) mutable {
            const int grain = 255 - std::max(dice.Throw(228) - 127, 0); // nearly half of the white is darker
            const Rgb paper = browns[size_t((4 * stain[x] + grain) / 5)];
            return Mix(paper, Lighter(paper, LumaOf(colour) - LumaOf(paper), 255), left);
        };
    });
}

} // namespace orv
