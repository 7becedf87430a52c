#include "Common/PImage/Filters/Nature/CGranite.h"

#include "Common/PImage/Filters/Edges/CEmboss.h"
#include "Common/PImage/Filters/Nature/CClouds.h"
#include "Common/PImage/Private/FilterTools.h"

namespace orv {

CGranite::CGranite()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CGranite::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CGraniteParams>(params);
    auto clouds = StepOf<CCloudParams>(params, 0, 0.6);
    clouds.m_octaves = 7;
    clouds.m_persistence = 0.56;
    clouds.m_cover = 103;
    clouds.m_sharpness = 0.91;
    clouds.m_pixelScale = wanted.m_pixelScale;
    auto light = StepOf<CEmbossParams>(params, 0.6, 0.8);
    light.m_azimuth = wanted.m_angle;
    light.m_elevation = 30; // gives flat stone the middle grey
    light.m_weight = 4;
    const CDIBPtr relief = CEmboss().Apply(Intermediate(source, "stone", {wanted.m_pixelScale},
                                               [&] { return CClouds().Apply(NewGray(source->GetSize()), clouds); }),
        light);
    if (!relief)
        return {};
    return MapPixels(*source, StepOf<ProgressOnly>(params, 0.8, 1), [&, most = MostOf(*source)](int y) {
        return [most, shades = relief->GetScanLine(y)](int x, Rgb colour) {
            return Lighter(
                Mix(colour, ToRgb({100, 100, 100}, most), 100.0F / 255), (shades[x] - 128) * (most / 255), most);
        };
    });
}

} // namespace orv
