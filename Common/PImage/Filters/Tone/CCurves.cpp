#include "Common/PImage/Filters/Tone/CCurves.h"

#include "Common/PImage/Private/FilterTools.h"

namespace orv {

namespace {

// By how much a curve of any length raises a value.
double LiftOf(const std::vector<int>& curve, int value, int most)
{
    if (curve.size() < 2)
        return 0;
    const double unit = most / double(curve.size() - 1), place = value / unit;
    const size_t below = std::min(size_t(place), curve.size() - 2);
    return std::lerp(double(curve[below]), double(curve[below + 1]), place - double(below)) * unit - value;
}

} // namespace

CCurves::CCurves()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CCurves::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto& wanted = static_cast<const CCurvesParams&>(params);
    const auto table = [&, most = MostOf(*source)](const std::vector<int>& own) {
        return MakeChannelTable(most,
            [&](int value) { return value + LiftOf(wanted.m_masterCurve, value, most) + LiftOf(own, value, most); });
    };
    return MapChannels(*source, params,
        {table(wanted.m_redCurve), table(wanted.m_greenCurve), table(wanted.m_blueCurve)}, wanted.m_showClipping);
}

} // namespace orv
