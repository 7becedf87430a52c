#include "Common/PImage/Filters/Nature/CSunspot.h"

#include "Common/PImage/Private/FilterTools.h"

namespace orv {

CSunspot::CSunspot()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CSunspot::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CSunspotParams>(params);
    const QPointF centre = PlaceIn(*source, wanted.m_horizontalPos, wanted.m_verticalPos);
    const auto radius = float(source->GetDiagonal() * wanted.m_brightness * 0.1);
    const int most = MostOf(*source);
    return MapPixels(*source, params, [&](int y) {
        return [=, left = float(centre.x()), up = float(y - centre.y()),
                   light = radius * float(90 * Degree * most / 255)](int x, Rgb colour) {
            const float distance = std::sqrt((float(x) - left) * (float(x) - left) + up * up) + 1e-3F;
            return Lighter(colour, distance < radius ? Saturate(light / distance, most) : 0, most);
        };
    });
}

} // namespace orv
