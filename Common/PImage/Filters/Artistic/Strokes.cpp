#include "Common/PImage/Filters/Artistic/Strokes.h"

#include "Common/PImage/Pixels/CDice.h"
#include "Common/PImage/Private/FilterTools.h"

#include <cstring>

namespace orv {

CStamp::CStamp(std::vector<QPoint> points)
{
    std::ranges::sort(points, {}, [](QPoint point) { return std::pair(point.y(), point.x()); });
    points.erase(std::unique(points.begin(), points.end()), points.end());
    if (points.empty())
        return;
    lowest = points.front().y();
    rows.resize(size_t(points.back().y() - lowest + 1));
    for (const QPoint point : points) {
        std::vector<Run>& runs = rows[size_t(point.y() - lowest)];
        if (runs.empty() || runs.back().end != point.x())
            runs.push_back({point.x(), 0});
        runs.back().end = point.x() + 1;
    }
    const size_t count = std::min<size_t>(points.size(), points.size() > 4000 ? 256 : 32);
    for (size_t i = 0; i < count; ++i)
        probes.push_back(points[(2 * i + 1) * points.size() / (2 * count)]);
}

namespace {

constexpr int BandHeight = 64;

struct Stroke {
    int x;
    const CStamp* pStamp;
};

struct StrokeRow {
    int y, depth;
    std::vector<Stroke> strokes = {}; // the topmost first
};

StrokeRow MakeStrokeRow(int wholeRow, int width, const StrokePattern& pattern)
{
    StrokeRow row{
        int(wholeRow * pattern.pixelScale), pattern.isShuffled ? CDice(12345, wholeRow).Throw(1 << 30) : -wholeRow};
    CDice dice(pattern.seed, wholeRow);
    const auto gap = [&] {
        return pattern.pixelScale
            * (0.5 - std::log(float(dice.Next() + 1) / 32768) * std::max(1 / pattern.chance - 0.5, 0.5));
    };
    for (double x = gap(); x < width; x += gap())
        row.strokes.push_back({int(x), &pattern.stamps[size_t(dice.Throw(int(pattern.stamps.size())))]});
    std::ranges::reverse(row.strokes);
    return row;
}

Rgb MeanBeneath(const CDIB& source, QPoint place, const CStamp& stamp)
{
    Rgb sum;
    for (const QPoint probe : stamp.probes) {
        const Rgb colour = ColourAt(source, std::clamp(place.x() + probe.x(), 0, source.GetWidth() - 1),
            std::clamp(place.y() + probe.y(), 0, source.GetHeight() - 1));
        sum = {sum.red + colour.red, sum.green + colour.green, sum.blue + colour.blue};
    }
    return EachChannel(sum, [&](int all) { return all / int(stamp.probes.size()); });
}

class CBand {
public:
    CBand(CDIB& canvas, int first)
        : m_canvas(canvas)
        , m_width(canvas.GetWidth())
        , m_first(first)
        , m_end(std::min(first + BandHeight, canvas.GetHeight()))
        , m_isBare(size_t(m_width) * BandHeight, 1)
    {
        m_bareInRow.fill(m_width);
    }

    [[nodiscard]] bool IsBareWithin(int first, int end) const
    {
        for (int y = std::max(first, m_first); y < std::min(end, m_end); ++y)
            if (m_bareInRow[size_t(y - m_first)] > 0)
                return true;
        return false;
    }

    template<typename Colour>
    void Draw(QPoint place, const CStamp& stamp, const Colour& findColour)
    {
        std::optional<Rgb> colour;
        const int lowest = place.y() + stamp.lowest;
        for (int y = std::max(lowest, m_first); y < std::min(lowest + int(stamp.rows.size()), m_end); ++y) {
            int& bare = m_bareInRow[size_t(y - m_first)];
            if (bare == 0)
                continue;
            uint8_t* isBare = m_isBare.data() + (y - m_first) * m_width;
            for (const CStamp::Run run : stamp.rows[size_t(y - lowest)]) {
                const int first = std::max(place.x() + run.first, 0), end = std::min(place.x() + run.end, m_width);
                if (end - first > 8 && !std::memchr(isBare + first, 1, size_t(end - first)))
                    continue;
                for (int x = first; x < end; ++x)
                    if (isBare[x]) {
                        SetColourAt(m_canvas, x, y, colour ? *colour : colour.emplace(findColour()));
                        isBare[x] = 0;
                        --bare;
                    }
            }
        }
    }

private:
    CDIB& m_canvas;
    int m_width, m_first, m_end;
    std::vector<uint8_t> m_isBare;
    std::array<int, BandHeight> m_bareInRow{};
};

} // namespace

bool PaintStrokes(CDIB& canvas, const CDIB& source, const StrokePattern& pattern, const std::function<Rgb(Rgb)>& paint,
    const Progress& progress)
{
    int lowest = 0, end = 0;
    for (const CStamp& stamp : pattern.stamps) {
        lowest = std::min(lowest, stamp.lowest);
        end = std::max(end, stamp.lowest + int(stamp.rows.size()));
    }
    std::vector<StrokeRow> rows(size_t(std::clamp(canvas.GetHeight() / pattern.pixelScale, 1.0, 1e5)));
    if (!EachRow(int(rows.size()), PartOf(progress, 0, 0.1),
            [&](int row) { rows[size_t(row)] = MakeStrokeRow(row, canvas.GetWidth(), pattern); }))
        return false;
    std::ranges::stable_sort(rows, {}, &StrokeRow::depth);
    return EachRow((canvas.GetHeight() - 1) / BandHeight + 1, PartOf(progress, 0.1, 1),
        [&](int index) {
            CBand band(canvas, index * BandHeight);
            for (const StrokeRow& row : rows)
                if (band.IsBareWithin(row.y + lowest, row.y + end))
                    for (const auto [x, pStamp] : row.strokes)
                        band.Draw({x, row.y}, *pStamp, [&] { return paint(MeanBeneath(source, {x, row.y}, *pStamp)); });
        },
        1);
}

} // namespace orv
