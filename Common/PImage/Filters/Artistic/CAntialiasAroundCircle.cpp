#include "Common/PImage/Filters/Artistic/CAntialiasAroundCircle.h"

#include "Common/PImage/Private/FilterRows.h"

#include <array>
#include <cmath>

namespace orv {

CAntialiasAroundCircle::CAntialiasAroundCircle()
    : CImageFilter({FormatBGR24})
{
}

CDIBPtr CAntialiasAroundCircle::Run(const CDIBPtr& source, const CFilterParams& params)
{
    if (source->GetPixelFormat() != FormatBGR24)
        return {};
    const ColorQuad colour = static_cast<const CAntialiasAroundCircleParams&>(params).m_outsideColor;
    const std::array outside{colour.blue, colour.green, colour.red};
    const int width = source->GetWidth(), height = source->GetHeight();
    const double radius = std::min(width, height) * 10.0 / 21;
    return MakeRows(*source, params, [&](int y, uint8_t* to) {
        const uint8_t* from = source->GetScanLine(y);
        for (int x = 0; x < width; ++x) {
            const double covered = std::clamp(std::hypot(x - width * 0.5, y - height * 0.5) - radius, 0.0, 1.0);
            for (const uint8_t value : outside)
                *to++ = uint8_t(*from++ * (1 - covered) + value * covered + 0.5);
        }
    });
}

} // namespace orv
