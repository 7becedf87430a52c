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
    const CDIBPtr gray = Gray8Of(source);
    if (!gray)
        return {};
    const double azimuth = wanted.m_azimuth * Degree, elevation = wanted.m_elevation * Degree;
    const auto part = [](double of) { return float(std::trunc(of * 255.9)); };
    const float lightX = part(std::cos(azimuth) * std::cos(elevation)),
                lightY = part(std::sin(azimuth) * std::cos(elevation)), lightZ = part(std::sin(elevation));
    const auto flatness = float(1530 / std::max(wanted.m_weight, 1));
    const CDIBPtr relief = MakeRows(*gray, params, [&](int y, uint8_t* __restrict to) {
        const int width = gray->GetWidth();
        std::fill_n(to, width, uint8_t(lightZ));
        const uint8_t *a = gray->GetScanLine(y - 1), *b = gray->GetScanLine(y), *c = gray->GetScanLine(y + 1);
        const auto lit = [=](float across, float up) {
            return (across * lightX + up * lightY + flatness * lightZ)
                / std::sqrt(across * across + up * up + flatness * flatness);
        };
        for (int x = 1, end = a && c ? width - 1 : 0; x < end; ++x)
            to[x] = uint8_t(Saturate(lit(float(a[x - 1] + b[x - 1] + c[x - 1] - a[x + 1] - b[x + 1] - c[x + 1]),
                                         float(c[x - 1] + c[x] + c[x + 1] - a[x - 1] - a[x] - a[x + 1])),
                255));
    });
    return relief && wanted.m_keepOriginalFormat ? IP_ConvertPixelFormat(relief, source->GetPixelFormat()) : relief;
}

} // namespace orv
