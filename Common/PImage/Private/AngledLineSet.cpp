#include "Common/PImage/Private/AngledLineSet.h"

namespace orv {

AngledLineSet::AngledLineSet(QSize size, int degrees)
{
    degrees = (degrees % 360 + 360) % 360;
    const int eighth = std::max(degrees - 1, 0) / 45;
    m_isAlongRows = eighth % 4 == 0 || eighth % 4 == 3;
    m_direction = eighth >= 3 && eighth <= 6 ? 1 : -1;
    const int length = m_isAlongRows ? size.width() : size.height(), spare = int(std::numbers::sqrt2 * length);
    m_breadth = m_isAlongRows ? size.height() : size.width();
    m_firstLine = eighth % 4 < 2 ? -spare : 0;
    m_endLine = m_breadth + (eighth % 4 < 2 ? 0 : spare);
    const double slope = std::tan((m_isAlongRows ? degrees : 90 - degrees) * Degree);
    for (int step = 0; step < length; ++step)
        m_offsets.push_back(int(std::floor(step * slope + 0.5)));
}

void AngledLineSet::GetLine(int index, std::vector<QPoint>& points) const
{
    const int line = m_firstLine + index;
    const bool rises = m_offsets.back() >= 0;
    const auto stepsBefore = [&](int across) {
        return int(std::ranges::partition_point(m_offsets, [&](int offset) {
            return (line + offset < across) == rises;
        }) - m_offsets.begin());
    };
    const int first = stepsBefore(rises ? 0 : m_breadth);
    points.resize(size_t(stepsBefore(rises ? m_breadth : 0) - first));
    for (int step = first; QPoint & point : points) {
        const int across = line + m_offsets[size_t(step)];
        point = m_isAlongRows ? QPoint(step, across) : QPoint(across, step);
        ++step;
    }
}

namespace {

template<typename Sample>
void MapLine(const CDIB& source, CDIB& result, PixelLine& line, const std::function<void(PixelLine&)>& change)
{
    const bool hasAlpha = source.HasAlpha();
    const auto offsetOf = [stride = ptrdiff_t(source.GetStride() / sizeof(Sample)), step = source.GetChannelCount()](
                              QPoint at) { return at.y() * stride + at.x() * step; };
    line.from.resize(line.places.size());
    std::ranges::transform(line.places, line.from.begin(), [&, pixels = RowOf<Sample>(source, 0)](QPoint at) {
        const Sample* pixel = pixels + offsetOf(at);
        return Rgba{LoadRgb(pixel), hasAlpha ? pixel[3] : Sample(~0)};
    });
    line.to = line.from;
    change(line);
    Sample* pixels = RowOf<Sample>(result, 0);
    for (const Rgba* colour = line.to.data(); const QPoint at : line.places) {
        StoreRgb(*colour, pixels + offsetOf(at));
        if (hasAlpha)
            pixels[offsetOf(at) + 3] = Sample(colour->alpha);
        ++colour;
    }
}

} // namespace

CDIBPtr MapLines(
    const CDIBPtr& source, int degrees, const Progress& progress, const std::function<void(PixelLine&)>& change)
{
    const CDIBPtr result = source && source->GetBitCount() >= 24 ? NewLike(source, source->GetSize()) : CDIBPtr();
    if (!result)
        return {};
    const AngledLineSet lines(source->GetSize(), degrees);
    const auto map = source->Is16BitPerChannel() ? MapLine<uint16_t> : MapLine<uint8_t>;
    const auto some = [&](int first, int end) {
        for (PixelLine line{first, lines.GetDirection()}; line.index < end; ++line.index) {
            lines.GetLine(line.index, line.places);
            if (line.Length() > 0)
                map(*source, *result, line, change);
        }
    };
    return ParallelRows(lines.GetCount(), 32, some, progress) ? result : CDIBPtr();
}

CDIBPtr SlideLines(const CDIBPtr& source, int degrees, std::optional<ColorQuad> fill, const Progress& progress,
    const std::function<int(int index)>& shiftOf)
{
    const Rgba uncovered{ToRgb(fill.value_or(ColorQuad()), MostOf(*source)), MostOf(*source)};
    return MapLines(source, degrees, progress, [&](PixelLine& line) {
        for (int from = shiftOf(line.index); Rgba & pixel : line.to) {
            pixel = line.Has(from) ? line.from[size_t(from)] : fill ? uncovered : pixel;
            ++from;
        }
    });
}

} // namespace orv
