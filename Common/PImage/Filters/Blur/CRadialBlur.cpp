#include "Common/PImage/Filters/Blur/CRadialBlur.h"

#include "Common/PImage/Private/ColourSums.h"

namespace orv {

namespace {

// A pixel belongs to the ring that is nearest to it, and only that one writes it.
void BlurRing(
    const CDIB& source, CDIB& result, QPoint centre, int radius, const CRadialBlurParams& wanted, CColourSums& sums)
{
    const int count = int(2 * std::numbers::pi * radius) + 1,
              window = std::min(int(0.4 * radius * wanted.m_angle * Degree), count - 1);
    const double step = 2 * std::numbers::pi / count, sine = std::sin(step), cosine = std::cos(step);
    const int way = wanted.m_clockwise ? 1 : -1;
    const QRect picture = source.GetRect();
    sums.Clear();
    for (QPointF at(-radius, 0); sums.Count() <= count + window;
         at = {at.x() * cosine - at.y() * sine, at.x() * sine + at.y() * cosine}) {
        const QPoint pixel = centre + QPointF(at.x(), way * at.y()).toPoint();
        picture.contains(pixel) ? sums.Add(source, pixel) : sums.AddGap();
    }
    const auto firstBeyond = [](double circle, int y) {
        return int(std::ceil(std::sqrt(std::max(circle * circle - double(y) * y, 0.0))));
    };
    for (int y = std::max(-radius, -centre.y()); y <= std::min(radius, picture.bottom() - centre.y()); ++y)
        for (int across = firstBeyond(radius - 0.5, y), end = firstBeyond(radius + 0.5, y); across < end; ++across) {
            const int turn = int(std::atan2(float(way * y), float(across)) / step + count / 2.0 + 0.5);
            for (const auto& [x, place] :
                {std::pair(centre.x() + across, turn), {centre.x() - across, (count + count / 2 - turn) % count}})
                if (x >= 0 && x <= picture.right())
                    SetColourAt(result, x, centre.y() + y,
                        sums.Mean(source, {x, centre.y() + y}, place + 1, place + 1 + window));
        }
}

} // namespace

CRadialBlur::CRadialBlur()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CRadialBlur::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CRadialBlurParams>(params);
    const CDIBPtr result = source->GetBitCount() >= 24 ? CDIBFactory::GetInstance()->Clone(source) : CDIBPtr();
    const QPointF place = PlaceIn(*source, wanted.m_horizontalPos, wanted.m_verticalPos);
    const QPoint centre(int(place.x()), int(place.y()));
    const int rings = int(std::hypot(std::max(centre.x(), source->GetWidth() - centre.x()),
                          std::max(centre.y(), source->GetHeight() - centre.y())))
        + 1;
    const auto some = [&](int first, int end) {
        CColourSums sums;
        for (int ring = first; ring < end; ++ring)
            BlurRing(*source, *result, centre, ring + 1, wanted, sums);
    };
    return result && ParallelRows(rings, 16, some, params.ProgressFunction()) ? result : CDIBPtr();
}

} // namespace orv
