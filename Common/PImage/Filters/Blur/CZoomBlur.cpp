#include "Common/PImage/Filters/Blur/CZoomBlur.h"

#include "Common/PImage/Private/ColourSums.h"

namespace orv {

namespace {

// The rays to the left, the right, the top or the bottom: one for each pixel of a line along the border there.
struct Fan {
    QPoint outward, sideways;
    int reach;

    [[nodiscard]] int Count() const { return 2 * reach + 1; }
};

// Near the centre several rays cross a pixel; the one that is aimed at it writes it.
void BlurRay(const CDIB& source, CDIB& result, QPoint centre, const Fan& fan, int ray, const CZoomBlurParams& wanted,
    CColourSums& sums)
{
    const double slope = double(ray) / fan.reach;
    const int window
        = std::max(int(wanted.m_intensity * 0.0002 * source.GetDiagonal() / std::sqrt(1 + slope * slope)) - 1, 0);
    const auto asideAt = [slope](int step) { return int(std::floor(step * slope + 0.5)); };
    const auto placeAt = [&](int step) { return centre + fan.outward * step + fan.sideways * asideAt(step); };
    const QRect picture = source.GetRect();
    sums.Clear();
    for (int step = 0; step <= fan.reach && picture.contains(placeAt(step)); ++step)
        sums.Add(source, placeAt(step));
    for (int step = 1; step < sums.Count(); ++step) {
        const int aside = asideAt(step);
        if (aside == step || int(std::floor(double(aside) * fan.reach / step + 0.5)) != ray) // a diagonal is one fan's
            continue;
        const QPoint at = placeAt(step);
        const int first = wanted.m_zoomIn ? step + 1 : step - window;
        SetColourAt(result, at.x(), at.y(), sums.Mean(source, at, first, first + window));
    }
}

} // namespace

CZoomBlur::CZoomBlur()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CZoomBlur::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CZoomBlurParams>(params);
    const CDIBPtr result = source->GetBitCount() >= 24 ? CDIBFactory::GetInstance()->Clone(source) : CDIBPtr();
    const QPointF place = PlaceIn(*source, wanted.m_horizontalPos, wanted.m_verticalPos);
    const QPoint centre(
        std::min(int(place.x()), source->GetWidth() - 1), std::min(int(place.y()), source->GetHeight() - 1));
    const std::array<Fan, 4> fans{
        {{{1, 0}, {0, 1}, source->GetWidth() - centre.x()}, {{0, 1}, {-1, 0}, source->GetHeight() - centre.y()},
            {{-1, 0}, {0, -1}, centre.x() + 1}, {{0, -1}, {1, 0}, centre.y() + 1}}};
    for (double done = 0; const Fan& fan : fans) {
        const auto some = [&](int first, int end) {
            CColourSums sums;
            for (int ray = first; ray < end; ++ray)
                BlurRay(*source, *result, centre, fan, ray - fan.reach, wanted, sums);
        };
        if (!result || !ParallelRows(fan.Count(), 32, some, PartOf(params, done, done + 0.25)))
            return {};
        done += 0.25;
    }
    return result;
}

} // namespace orv
