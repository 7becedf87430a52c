#include "Common/PImage/Filters/Looks/CChildhood.h"

#include "Common/PImage/Filters/Colour/CRGB.h"
#include "Common/PImage/Filters/Frames/CVignette.h"
#include "Common/PImage/Filters/Looks/COrton.h"
#include "Common/PImage/Filters/Looks/LookSteps.h"
#include "Common/PImage/Filters/Tone/CCurves.h"
#include "Common/PImage/Filters/Tone/CurveTables.h"
#include "Common/PImage/Filters/Tone/Levels.h"
#include "Common/PImage/Private/FilterTools.h"

namespace orv {

namespace {

using Step = std::function<CDIBPtr(const CDIBPtr& picture, const Progress& progress)>;

template<typename Filter, typename Params>
Step Filtered(Params params)
{
    return [params](const CDIBPtr& picture, const Progress& progress) mutable {
        params.m_progress = progress;
        return Filter().Apply(picture, params);
    };
}

Step Curve(std::vector<int> CCurvesParams::*curve, std::vector<int> table)
{
    CCurvesParams params;
    params.*curve = std::move(table);
    return Filtered<CCurves>(params);
}

Step Tone(int contrast, double exposure, double gamma = 1)
{
    return [=](const CDIBPtr& picture, const Progress& progress) {
        return IP_ApplyLevels(picture, {.m_contrast = contrast, .m_exposure = exposure, .m_gamma = gamma}, progress);
    };
}

// In percent.
Step Weighed(int red, int green, int blue)
{
    CRGBParams params;
    std::tie(params.m_percentRed, params.m_percentGreen, params.m_percentBlue) = std::tuple(red, green, blue);
    return Filtered<CRGB>(params);
}

Step Multiplied(Rgb tint, float opacity)
{
    return [=](const CDIBPtr& picture, const Progress& progress) {
        const auto table = [&](int of) {
            return MakeChannelTable(
                MostOf(*picture), [&](int value) { return float(value) * (1 - opacity * float(255 - of) / 255); });
        };
        return MapChannels(*picture, ProgressOnly(progress), {table(tint.red), table(tint.green), table(tint.blue)});
    };
}

Step DarkCorners(QSize size)
{
    CVignetteParams params;
    params.m_clearRadius = 548;
    params.m_transitionRadius = 364;
    params.m_round = false;
    params.m_keepsAlpha = true;
    const double longer = double(std::max(size.width(), size.height())) / std::min(size.width(), size.height()) - 1;
    params.m_stretch = int(longer * (size.width() > size.height() ? -1000 : 1000));
    return Filtered<CVignette>(params);
}

std::vector<Step> StepsOf(int look, QSize size)
{
    const auto lift
        = [](std::vector<int> CCurvesParams::*curve, int black) { return Curve(curve, BuildLinearCurveTable(black)); };
    constexpr auto all = &CCurvesParams::m_masterCurve, red = &CCurvesParams::m_redCurve,
                   blue = &CCurvesParams::m_blueCurve;
    const Step yellowed = Multiplied({237, 221, 158}, 0.59F), corners = DarkCorners(size);
    const Step pale
        = [](const CDIBPtr& picture, const Progress& progress) { return WithMoreColour(picture, -50, progress); };
    switch (look) {
    case 0:
        return {lift(blue, 185), Multiplied({246, 221, 173}, 1), Curve(all, BuildFadedContrastCurveTable()), corners};
    case 1:
        return {lift(blue, 57), Tone(10, 0.93), Weighed(0, 15, 6), corners};
    case 2:
        return {Tone(100, 0), Tone(100, 0, 0.5), yellowed, lift(all, 45), corners, pale, Tone(14, 0.42)};
    case 3:
        return {lift(red, 71), lift(blue, 44), Tone(17, 0.39), Weighed(17, 40, 19), Tone(17, 0, 0.85)};
    default:
        return {Tone(100, 0), Tone(100, 0, 0.8), yellowed, lift(all, 45), Filtered<COrton>(COrtonParams()), corners,
            Tone(4, 0.42)};
    }
}

} // namespace

int CChildhood::GetNameID(int filterType)
{
    return filterType >= 0 && filterType < 5 ? std::array{8217, 8219, 8216, 8218, 8220}[size_t(filterType)] : 8134;
}

CChildhood::CChildhood()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CChildhood::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CChildhoodParams>(params);
    const std::vector<Step> steps = StepsOf(wanted.m_filterType, source->GetSize());
    CDIBPtr picture = source;
    for (size_t i = 0; picture && i < steps.size(); ++i)
        picture
            = steps[i](picture, PartOf(params, double(i) / double(steps.size()), double(i + 1) / double(steps.size())));
    return picture;
}

} // namespace orv
