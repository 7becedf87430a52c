#include "Common/PImage/Filters/Artistic/CCartoon.h"

#include "Common/PImage/Filters/Blur/CSmartBlur.h"
#include "Common/PImage/Filters/Detail/CUnsharpMask.h"
#include "Common/PImage/Filters/Edges/CGlowingEdges.h"
#include "Common/PImage/Filters/Noise/CMedian.h"

namespace orv {

CCartoon::CCartoon()
    : CImageFilter({FormatBGR24})
{
}

CDIBPtr CCartoon::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CCartoonParams>(params);
    auto median = StepOf<CMedianParams>(params, 0, 0.1);
    median.m_filterShape = MedianShape::Cross;
    auto sharpen = StepOf<CUnsharpMaskParams>(params, 0.1, 0.2);
    sharpen.m_amount = wanted.m_usmStrength;
    sharpen.m_radius = float(wanted.m_usmRadius) * wanted.m_pixelScale;
    sharpen.m_threshold = wanted.m_usmThreshold;
    auto flatten = StepOf<CSmartBlurParams>(params, 0.2, 0.9);
    flatten.m_radius = wanted.m_sbStrength;
    flatten.m_threshold = 100 - wanted.m_sbThreshold;
    auto lines = StepOf<CGlowingEdgesParams>(params, 0.9, 1);
    lines.m_intensity = wanted.m_geIntensity;

    CDIBPtr picture = wanted.m_removeSmallDetails ? CMedian().Apply(source, median) : source;
    picture = sharpen.m_amount > 0 ? CUnsharpMask().Apply(picture, sharpen) : picture;
    return CGlowingEdges().Apply(CSmartBlur().Apply(picture, flatten), lines);
}

} // namespace orv
