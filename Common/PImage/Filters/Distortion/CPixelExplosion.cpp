#include "Common/PImage/Filters/Distortion/CPixelExplosion.h"

#include "Common/PImage/Pixels/CDice.h"
#include "Common/PImage/Private/FilterTools.h"

namespace orv {

CPixelExplosion::CPixelExplosion()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CPixelExplosion::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CPixelExplosionParams>(params);
    const QPointF centre = PlaceIn(*source, wanted.m_horizontalPos, wanted.m_verticalPos);
    const double reach = source->GetDiagonal() * wanted.m_intensity * 0.00125 / 2;
    return MapPixels(*source, params, [&](int y) {
        return [&, y, dice = CDice(std::max(wanted.m_randomSeed, 1), y)](int x, Rgb) mutable {
            const QPointF way = QPointF(x, y) - centre,
                          push = way * (dice.Between(-reach, reach) / std::max(LengthOf(way), 1e-9));
            const auto moved = [](int place, double by, int count) {
                return place + int(by) >= 0 && place + int(by) < count ? place + int(by) : place;
            };
            return ColourAt(*source, moved(x, wanted.m_explodeHorizontally * push.x(), source->GetWidth()),
                moved(y, wanted.m_explodeVertically * push.y(), source->GetHeight()));
        };
    });
}

} // namespace orv
