#include "Common/PImage/Filters/Looks/CGloom.h"

#include "Common/PImage/Filters/Looks/LookSteps.h"
#include "Common/PImage/Filters/Nature/CTurbulence.h"
#include "Common/PImage/Private/FilterTools.h"

namespace orv {

CGloom::CGloom()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CGloom::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CGloomParams>(params);
    auto sky = StepOf<CTurbulenceParams>(params, 0, 0.2);
    sky.m_referenceSize = wanted.m_referenceSize;
    sky.m_pixelScale = wanted.m_pixelScale;
    const CDIBPtr clouds = Gray8Of(CTurbulence().Apply(source, sky));
    if (!clouds || source->GetBitCount() < 24)
        return {};
    const HarshLook look{float(WholeDiagonal(*source, wanted.m_referenceSize, wanted) * 0.04), 0.01F, wanted.m_color};
    return LayLookOn(source, MakeHarsh(source, look, PartOf(params, 0.2, 0.85)), clouds, 100, PartOf(params, 0.85, 1));
}

} // namespace orv
