#include "Common/PImage/Filters/Distortion/CBulge.h"

#include "Common/PImage/Private/FilterRows.h"

#include <cmath>

namespace orv {

CBulge::CBulge()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CBulge::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto& wanted = static_cast<const CBulgeParams&>(params);
    const QPointF centre(
        wanted.m_horizontalPos * 0.001 * source->GetWidth(), wanted.m_verticalPos * 0.001 * source->GetHeight());
    const double radius = source->GetDiagonal() * wanted.m_radius * 0.001,
                 bend = std::abs(wanted.m_strength * 0.0003) / wanted.m_pixelScale;
    const double fit = radius / std::log1p(bend * radius); // so that the rim stays where it is
    const CSampler sampler(
        *source, {.quality = wanted.m_quality, .fill = wanted.m_color, .keepsOriginal = wanted.m_useOriginalColor});
    return WarpPicture(sampler, source->GetSize(), params, [&](QPointF at) {
        const QPointF away = at - centre;
        const double distance = LengthOf(away);
        if (distance >= radius || distance == 0 || bend == 0)
            return at;
        const double taken
            = wanted.m_strength < 0 ? fit * std::log1p(distance * bend) : std::expm1(distance / fit) / bend;
        const QPointF from = centre + away * (taken / distance);
        return QPointF(wanted.m_bulgeHorizontally ? from.x() : at.x(), wanted.m_bulgeVertically ? from.y() : at.y());
    });
}

} // namespace orv
