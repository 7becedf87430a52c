#include "Common/PImage/Filters/Edges/CEmboss.h"

#include "Common/PImage/Convert.h"
#include "Common/PImage/Private/FilterTools.h"

namespace orv {

CEmboss::CEmboss()
    : CImageFilter({FormatGray8, FormatBGR24})
{
}

CDIBPtr CEmboss::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CEmbossParams>(params);
    const int next = LineWidth(*source);
    const CDIBPtr gray = SoftenedFor(next, Gray8Of(source), PartOf(params, 0, 0.5));
    if (!gray)
        return {};
    const double azimuth = wanted.m_azimuth * Degree, elevation = wanted.m_elevation * Degree;
    const auto part = [](double of) { return float(std::trunc(of * 255.9)); };
    const float lightX = part(std::cos(azimuth) * std::cos(elevation)),
                lightY = part(std::sin(azimuth) * std::cos(elevation)), lightZ = part(std::sin(elevation));
    const auto flatness = float(1530 / std::max(wanted.m_weight, 1));
    const CDIBPtr relief = MakeRows(*gray, StepOf<ProgressOnly>(params, 0.5, 1), [&](int y, uint8_t* __restrict to) {
        const int width = gray->GetWidth();
        std::fill_n(to, width, uint8_t(lightZ));
        const uint8_t *a = gray->GetScanLine(y - next), *b = gray->GetScanLine(y), *c = gray->GetScanLine(y + next);
        const auto lit = [=](float across, float up) {
            return (across * lightX + up * lightY + flatness * lightZ)
                / std::sqrt(across * across + up * up + flatness * flatness);
        };
        for (int x = next, end = a && c ? width - next : 0; x < end; ++x)
            to[x] = uint8_t(
                Saturate(lit(float(a[x - next] + b[x - next] + c[x - next] - a[x + next] - b[x + next] - c[x + next]),
                             float(c[x - next] + c[x] + c[x + next] - a[x - next] - a[x] - a[x + next])),
                    255));
    });
    return relief && wanted.m_keepOriginalFormat ? IP_ConvertPixelFormat(relief, source->GetPixelFormat()) : relief;
}

} // namespace orv
