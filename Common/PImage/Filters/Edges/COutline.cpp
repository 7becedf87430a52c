#include "Common/PImage/Filters/Edges/COutline.h"

#include "Common/PImage/Private/FilterTools.h"

namespace orv {

COutline::COutline()
    : CImageFilter({FormatBGR24})
{
}

CDIBPtr COutline::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<COutlineParams>(params);
    const double radius = double(wanted.m_lineWidth) * wanted.m_pixelScale;
    const CDIBPtr soft = Intermediate(
        source, "soft", {radius}, [&] { return Blurred(Gray8Of(source), radius, PartOf(params, 0, 0.7)); });
    if (!soft)
        return {};
    return MapPixels(*source, StepOf<ProgressOnly>(params, 0.7, 1), [&](int y) {
        return [&, around = soft->GetScanLine(y)](int x, Rgb colour) {
            if (std::abs(around[x] - MeanOf(colour)) > wanted.m_threshold)
                return wanted.m_useOriginalLineColor ? colour : ToRgb(wanted.m_lineColor);
            return wanted.m_useOriginalBGColor ? colour : ToRgb(wanted.m_bgColor);
        };
    });
}

} // namespace orv
