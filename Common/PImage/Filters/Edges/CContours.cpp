#include "Common/PImage/Filters/Edges/CContours.h"

#include "Common/PImage/Filters/Colour/CPosterize.h"
#include "Common/PImage/Filters/Edges/CColoredEdges.h"
#include "Common/PImage/Filters/Edges/CEdgeDetect.h"
#include "Common/PImage/Private/FilterTools.h"

namespace orv {

CContours::CContours()
    : CImageFilter({FormatBGR24})
{
}

CDIBPtr CContours::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CContoursParams>(params);
    const double radius = double(wanted.m_rounding) * wanted.m_pixelScale;
    auto tones = StepOf<CPosterizeParams>(params, 0.5, 0.6);
    tones.m_numLevels = wanted.m_lines;
    const CDIBPtr flat = CPosterize().Apply(
        Intermediate(source, "soft", {radius}, [&] { return Blurred(source, radius, PartOf(params, 0, 0.5)); }), tones);
    if (wanted.m_justOutline)
        return CEdgeDetect().Apply(flat, StepOf<CEdgeDetectParams>(params, 0.6, 1));
    auto lines = StepOf<CColoredEdgesParams>(params, 0.6, 1);
    lines.m_intensity = wanted.m_strength;
    lines.m_color = wanted.m_lineColor;
    lines.m_filter = ConvolutionKernel(ConvolutionKernel::EdgeDetect3);
    lines.m_useBlurFilter = false;
    return CColoredEdges().Apply(flat, lines);
}

} // namespace orv
