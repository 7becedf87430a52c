#include "Common/PImage/Filters/Distortion/CSwirl.h"

#include "Common/PImage/Private/FilterTools.h"

namespace orv {

CSwirl::CSwirl()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CSwirl::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CSwirlParams>(params);
    const QPointF centre = PlaceIn(*source, wanted.m_horizontalPos, wanted.m_verticalPos).toPoint();
    const double radius = wanted.m_radius * 0.001 * source->GetDiagonal();
    constexpr int Fine = 8; // turns for each pixel of distance
    std::vector<QPointF> turns(size_t(radius * Fine));
    for (size_t i = 0; i < turns.size(); ++i) {
        const double angle = std::pow(std::cos(double(i) / (radius * Fine) * 90 * Degree), wanted.m_focus)
            * wanted.m_strength * 0.9 * Degree;
        turns[i] = {std::cos(angle), std::sin(angle)};
    }
    const CSampler sampler(*source,
        {.quality = Interpolation::Nearest, .fill = wanted.m_color, .keepsOriginal = wanted.m_useOriginalColor});
    return WarpPicture(sampler, source->GetSize(), params, [&](QPointF at) {
        const QPointF way = at - centre;
        const auto index = size_t(LengthOf(way) * Fine);
        if (index >= turns.size())
            return at;
        const QPointF turn = turns[index];
        const QPointF from = centre
            + QPointF(way.x() * turn.x() - way.y() * turn.y() + 0.5, way.x() * turn.y() + way.y() * turn.x() + 0.5);
        return QPointF(wanted.m_swirlHorizontally ? from.x() : at.x(), wanted.m_swirlVertically ? from.y() : at.y());
    });
}

} // namespace orv
