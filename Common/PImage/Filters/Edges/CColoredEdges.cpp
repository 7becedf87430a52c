#include "Common/PImage/Filters/Edges/CColoredEdges.h"

#include "Common/PImage/Filters/Edges/CConvolve.h"
#include "Common/PImage/Private/FilterTools.h"

namespace orv {

CColoredEdges::CColoredEdges()
    : CImageFilter({FormatBGR24})
{
}

CDIBPtr CColoredEdges::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CColoredEdgesParams>(params);
    CConvolve convolve;
    const int spacing = LineWidth(*source);
    CDIBPtr edges
        = Intermediate(source, convolve, WithKernel(StepOf<CConvolveParams>(params, 0, 0.4), wanted.m_filter, spacing));
    if (wanted.m_useBlurFilter)
        edges = convolve.Apply(
            edges, WithKernel(StepOf<CConvolveParams>(params, 0.4, 0.8), wanted.m_blurFilter, spacing));
    if (!edges)
        return {};
    return MapPixels(*source, StepOf<ProgressOnly>(params, 0.8, 1), [&](int y) {
        return [paint = ToRgb(wanted.m_color), gain = float(wanted.m_intensity) / 2304, edge = edges->GetScanLine(y)](
                   int x, Rgb colour) {
            return Mix(colour, paint, std::min(float(edge[3 * x] + edge[3 * x + 1] + edge[3 * x + 2]) * gain, 1.0F));
        };
    });
}

} // namespace orv
