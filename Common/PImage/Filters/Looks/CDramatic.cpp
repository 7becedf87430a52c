#include "Common/PImage/Filters/Looks/CDramatic.h"

#include "Common/PImage/Filters/Detail/CUnsharpMask.h"
#include "Common/PImage/Private/FilterTools.h"

namespace orv {

CDramatic::CDramatic()
    : CImageFilter({FormatGray8, FormatGray16, FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CDramatic::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CDramaticParams>(params);
    auto sharpen = StepOf<CUnsharpMaskParams>(params);
    sharpen.m_amount = 8 * wanted.m_strength;
    sharpen.m_radius = float(wanted.m_radius * 0.001 * WholeDiagonal(*source, wanted.m_referenceSize, wanted));
    sharpen.m_detail = 100;
    return CUnsharpMask().Apply(source, sharpen);
}

} // namespace orv
