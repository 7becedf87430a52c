#include "Common/PImage/Filters/Edges/CGlowingEdges.h"

#include "Common/PImage/Filters/Edges/CSobel.h"
#include "Common/PImage/Private/FilterTools.h"

namespace orv {

CGlowingEdges::CGlowingEdges()
    : CImageFilter({FormatBGR24})
{
}

CDIBPtr CGlowingEdges::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CGlowingEdgesParams>(params);
    CSobel sobel;
    const CDIBPtr edges = Intermediate(source, sobel, StepOf<CSobelParams>(params, 0, 0.5));
    if (!edges)
        return {};
    const double full = 255 * (0.7 - wanted.m_intensity * 0.00045 - std::log10(2.4) / 2); // from this edge on
    return MapPixels(*source, StepOf<ProgressOnly>(params, 0.5, 1), [&](int y) {
        return [full, glow = ToRgb(wanted.m_color), row = edges->GetScanLine(y)](int x, Rgb colour) {
            const int edge = MeanOf(LoadRgb(row + 3 * x));
            return Mix(colour, glow, edge >= full ? 1 : float(edge) / 255);
        };
    });
}

} // namespace orv
