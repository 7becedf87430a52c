#include "Common/PImage/Filters/Overlays/CBatchTextOverlayEffect.h"

#include <QtMath>

namespace orv {

OverlayStyle CBatchTextOverlayEffect::ToStyle() const
{
    const double angle = qDegreesToRadians(double(shadow.angle));
    const size_t index = size_t(effects.chosen) - 1;
    return {blendMode,
        {shadow.enabled, (QPointF(std::cos(angle), -std::sin(angle)) * shadow.distance).toPoint(), shadow.opacity,
            shadow.blur},
        bevel, effects.enabled && index < effects.each.size() ? effects.each[index] : OverlayEffect()};
}

} // namespace orv
