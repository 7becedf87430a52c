#include "Common/PImage/Filters/Repair/CLiquifyRenderer.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Private/SampleRows.h"

#include <cmath>

namespace orv {

namespace {

constexpr QSize LargestGrid(2048, 2048);
constexpr float SwellPerDab = 0.03F, RestorePerDab = 0.2F;

// The four neighbours of a place in a raster, and their shares. Outside, the edge goes on.
template<typename Body>
void ForEachNeighbour(QVector2D place, QSize raster, const Body& body)
{
    const float x = std::clamp(place.x(), 0.0F, float(raster.width() - 1));
    const float y = std::clamp(place.y(), 0.0F, float(raster.height() - 1));
    const int left = int(x), top = int(y);
    const int right = std::min(left + 1, raster.width() - 1), bottom = std::min(top + 1, raster.height() - 1);
    const float across = x - float(left), down = y - float(top);
    body(left, top, (1 - across) * (1 - down));
    body(right, top, across * (1 - down));
    body(left, bottom, (1 - across) * down);
    body(right, bottom, across * down);
}

} // namespace

CLiquifyRenderer::CLiquifyRenderer(QSize picture)
    : m_grid(picture.scaled(LargestGrid, Qt::KeepAspectRatio).boundedTo(picture).expandedTo({1, 1}))
    , m_map(size_t(m_grid.width()) * size_t(m_grid.height()))
{
}

QVector2D CLiquifyRenderer::ToGrid(QPointF share) const
{
    return {float(share.x() * m_grid.width() - 0.5), float(share.y() * m_grid.height() - 0.5)};
}

QVector2D CLiquifyRenderer::At(QVector2D place) const
{
    QVector2D sum;
    ForEachNeighbour(
        place, m_grid, [&](int x, int y, float share) { sum += m_map[size_t(y * m_grid.width() + x)] * share; });
    return sum;
}

template<typename Change>
void CLiquifyRenderer::Dab(const Brush& brush, QPointF centre, const Change& change)
{
    const QVector2D middle = ToGrid(centre);
    const float radius = std::max(float(brush.radius * m_grid.width()), 1.0F);
    const float fade = std::max(float(brush.feathering) * radius, 1.0F);
    const QRect area
        = QRectF(middle.x() - radius, middle.y() - radius, 2 * radius, 2 * radius).toAlignedRect() & QRect({}, m_grid);
    std::vector<QVector2D> changed(size_t(area.width()) * size_t(area.height()));
    (void)ParallelRows(area.height(), 64, [&](int first, int end) {
        for (int y = first; y < end; ++y)
            for (int x = 0; x < area.width(); ++x) {
                const QVector2D place(float(area.left() + x), float(area.top() + y));
                const float inside
                    = std::clamp((radius - std::sqrt((place - middle).lengthSquared())) / fade, 0.0F, 1.0F);
                changed[size_t(y * area.width() + x)]
                    = change(place, inside * inside * (3 - 2 * inside) * float(brush.pressure));
            }
    });
    for (int y = 0; y < area.height(); ++y)
        std::copy_n(changed.begin() + y * area.width(), area.width(),
            m_map.begin() + (area.top() + y) * m_grid.width() + area.left());
    m_touched |= area;
}

void CLiquifyRenderer::AddDispMapSegment(const Brush& brush, QPointF start, QPointF end)
{
    // A long push at once would fold the picture over itself.
    const QVector2D way = ToGrid(end) - ToGrid(start);
    const double longest = std::max(brush.radius * m_grid.width() * brush.feathering / 4, 1.0);
    const int pushes = int(way.length() / longest) + 1;
    for (int push = 1; push <= pushes; ++push)
        Dab(brush, start + (end - start) * push / pushes, [&](QVector2D place, float weight) {
            const QVector2D move = way * (weight / float(pushes));
            return At(place - move) - move;
        });
}

void CLiquifyRenderer::Swell(const Brush& brush, QPointF centre, float direction)
{
    Dab(brush, centre, [&, middle = ToGrid(centre)](QVector2D place, float weight) {
        const QVector2D move = (place - middle) * (weight * direction * SwellPerDab);
        return At(place - move) - move;
    });
}

void CLiquifyRenderer::RestoreAtPoint(const Brush& brush, QPointF centre)
{
    Dab(brush, centre, [&](QVector2D place, float weight) { return At(place) * (1 - weight * RestorePerDab); });
}

template<typename Sample>
void CLiquifyRenderer::RenderRow(const CDIB& source, CDIB& result, int y, const Sample* fill) const
{
    const QSize size = source.GetSize();
    const QVector2D cell(float(size.width()) / float(m_grid.width()), float(size.height()) / float(m_grid.height()));
    const QVector2D half(0.5F, 0.5F);
    const int channels = source.GetChannelCount(), colours = std::min(channels, 3);
    const int first = std::max(int(float(m_touched.left() - 1) * cell.x()), 0);
    const int end = std::min(int(float(m_touched.right() + 2) * cell.x()), size.width());
    Sample* pixel = RowOf<Sample>(result, size.height() - 1 - y) + first * channels;
    for (int x = first; x < end; ++x, pixel += channels) {
        const QVector2D place{float(x), float(y)};
        const QVector2D origin = place + At((place + half) / cell - half) * cell;
        if (origin == place)
            continue;
        const float outside = std::clamp(std::max({-origin.x(), -origin.y(), origin.x() - float(size.width() - 1),
                                             origin.y() - float(size.height() - 1)}),
            0.0F, 1.0F);
        // Colours count as far as they are opaque, so that nothing hidden bleeds in.
        std::array<float, 3> sum{};
        float cover = 0;
        const auto add = [&](const Sample* from, float share) {
            share *= channels == 4 ? float(from[3]) : 1;
            cover += share;
            for (int channel = 0; channel < colours; ++channel)
                sum[size_t(channel)] += float(from[channel]) * share;
        };
        add(fill, outside);
        ForEachNeighbour(origin, size, [&](int column, int row, float share) {
            add(RowOf<Sample>(source, size.height() - 1 - row) + column * channels, share * (1 - outside));
        });
        for (int channel = 0; channel < colours; ++channel)
            pixel[channel] = Sample(cover > 0 ? sum[size_t(channel)] / cover + 0.45F : 0);
        if (channels == 4)
            pixel[3] = Sample(cover + 0.45F);
    }
}

CDIBPtr CLiquifyRenderer::Render(const CDIBPtr& picture, ColorQuad fill, const Progress& progress) const
{
    const bool hasSamples = picture->GetBitCount() >= 24 || picture->GetPixelFormat() == FormatGray8
        || picture->GetPixelFormat() == FormatGray16;
    const CDIBPtr source = hasSamples ? picture : IP_ConvertPixelFormat(picture, FormatBGR24);
    const CDIBPtr result = source ? CDIBFactory::GetInstance()->Clone(source) : source;
    const CDIBPtr paint = result ? CDIBFactory::GetInstance()->GetSimilarDIB(*source, 1, 1) : result;
    if (!paint || !IP_Fill(paint, fill))
        return {};
    const double cell = double(source->GetHeight()) / m_grid.height();
    const int top = std::max(int((m_touched.top() - 1) * cell), 0);
    const int bottom = std::min(int((m_touched.bottom() + 2) * cell), source->GetHeight());
    const auto renderRows = [&](int first, int end) {
        for (int y = first; y < end; ++y)
            WithSamples(*source, [&]<typename Sample>(Sample) {
                RenderRow<Sample>(*source, *result, top + y, RowOf<Sample>(*paint, 0));
            });
    };
    return ParallelRows(bottom - top, 16, renderRows, progress) ? result : CDIBPtr();
}

} // namespace orv
