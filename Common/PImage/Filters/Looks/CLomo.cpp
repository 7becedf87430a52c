#include "Common/PImage/Filters/Looks/CLomo.h"

#include "Common/PImage/Filters/Frames/CVignette.h"
#include "Common/PImage/Filters/Tone/CCurves.h"
#include "Common/PImage/Filters/Tone/CurveTables.h"

namespace orv {

CLomo::CLomo()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CLomo::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CLomoParams>(params);
    auto curves = StepOf<CCurvesParams>(params, 0, 0.4);
    curves.m_redCurve = curves.m_greenCurve = BuildContrastCurveTable(wanted.m_colorDistortion / 2);
    curves.m_blueCurve = BuildContrastCurveTable(-wanted.m_colorDistortion / 2);
    auto corners = StepOf<CVignetteParams>(params, 0.4, 1);
    corners.m_clearRadius = 1000 - 3 * wanted.m_vignetteStrength;
    corners.m_transitionRadius = 800;
    corners.m_keepsAlpha = true;
    return CVignette().Apply(CCurves().Apply(source, curves), corners);
}

} // namespace orv
