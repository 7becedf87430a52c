#include "Common/PImage/Filters/Edges/CPencil.h"

#include "Common/PImage/Private/FilterTools.h"

namespace orv {

CPencil::CPencil()
    : CImageFilter({FormatBGR24})
{
}

CDIBPtr CPencil::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const CDIBPtr gray = SoftenedFor(LineWidth(*source), Gray8Of(source));
    const CDIBPtr surroundings = Blurred(gray, source->GetDiagonal() * 0.008, PartOf(params, 0, 0.7));
    if (!surroundings)
        return {};
    return MapPixels(*source, StepOf<ProgressOnly>(params, 0.7, 1), [&](int y) {
        return [here = gray->GetScanLine(y), around = surroundings->GetScanLine(y)](int x, Rgb) {
            // In the dark, noise would become lines.
            const float left = std::min(float(here[x] + 24) / float(around[x] + 24), 1.0F),
                        shade = 0.8F + 0.2F * float(around[x]) / 255;
            const int paper = Saturate(255 * shade * left * left * left * left, 255);
            return Rgb{paper, paper, paper};
        };
    });
}

} // namespace orv
