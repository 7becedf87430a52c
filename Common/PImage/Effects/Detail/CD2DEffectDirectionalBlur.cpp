#include "Common/PImage/Effects/Detail/CD2DEffectDirectionalBlur.h"

#include "Common/PImage/Effects/Luma.h"
#include "Common/PImage/Effects/PlaneFilters.h"

#include <cmath>
#include <numbers>

namespace orv {

namespace {

ORV_WIDE_VECTORS void AddRow(const float* from, float weight, float* __restrict to, int count)
{
    for (int x = 0; x < count; ++x)
        to[x] += from[x] * weight;
}

// A whole neighbour that counts for a pixel.
struct Tap {
    QPoint offset;
    float weight;
};

// Weights along a line whose steps end between two pixels.
std::vector<Tap> MakeTaps(const std::vector<float>& weights, QPointF step)
{
    std::vector<Tap> taps;
    for (int i = -ReachOf(weights); i <= ReachOf(weights); ++i) {
        const QPointF at = step * i;
        const QPoint low(int(std::floor(at.x())), int(std::floor(at.y()))),
            high(int(std::ceil(at.x())), int(std::ceil(at.y())));
        const float part = float((at - low).manhattanLength()), weight = weights[size_t(std::abs(i))];
        taps.push_back({low, weight * (1 - part)});
        if (part > 0)
            taps.push_back({high, weight * part});
    }
    return taps;
}

void Smear(const CPlane& from, const std::vector<Tap>& taps, const CPlane& to)
{
    const int left = to.Area().left(), width = to.Width();
    const int reach = std::max(std::abs(taps.front().offset.x()), std::abs(taps.back().offset.x())) + 1;
    const int rise = std::max(std::abs(taps.front().offset.y()), std::abs(taps.back().offset.y())) + 1;
    ForEachBand(to.Area(), [&](const QRect& band) {
        const QRect needed = band.adjusted(-reach, -rise, reach, rise);
        const CPlane wide = from.Area().contains(needed) ? from : Copied(from, needed);
        for (int y = band.top(); y <= band.bottom(); ++y) {
            std::fill_n(to.Row(y), width, 0.0F);
            for (const auto& [offset, weight] : taps)
                AddRow(wide.NearestRow(y + offset.y()) + (left + offset.x() - wide.Area().left()), weight, to.Row(y),
                    width);
        }
    });
}

// Hands each tile of its input, with a margin, to a function.
class CTileReader : public CPixelEffect {
public:
    using Reader = std::function<void(const QRect& own, const EffectTile& withMargin)>;

    CTileReader(int margin, Reader read)
        : m_margin(margin)
        , m_read(std::move(read))
    {
    }
    QRect MapOutputRectToInputRect(size_t /*input*/, const QRect& output) const override
    {
        return Grown(output, m_margin);
    }
    void RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const override
    {
        m_read(output.area, inputs[0]);
    }

private:
    int m_margin;
    Reader m_read;
};

} // namespace

QPoint CD2DEffectDirectionalBlur::Place(int along, int across) const
{
    return m_isSteep ? QPoint(across, along) : QPoint(along, across);
}

// One step along, in a copy where that is so many pixels.
QPointF CD2DEffectDirectionalBlur::Step(int pixelsAlong) const
{
    const double across = double(m_slope) * pixelsAlong;
    return m_isSteep ? QPointF(across, 1) : QPointF(1, across);
}

QRect CD2DEffectDirectionalBlur::MapOutputRectToInputRect(size_t /*input*/, const QRect& output) const
{
    if (m_reduction > 1)
        return {};
    const int along = ReachOf(m_weights);
    const QPoint reach = Place(along + 1, int(std::ceil(float(along) * std::abs(m_slope))) + 1);
    return output.adjusted(-reach.x(), -reach.y(), reach.x(), reach.y());
}

bool CD2DEffectDirectionalBlur::Prepare(const Progress& progress)
{
    const double angle = double(m_angleDegrees) * std::numbers::pi / 180, x = std::cos(angle), y = std::sin(angle);
    m_isSteep = std::abs(y) > std::abs(x);
    m_slope = float(std::round((m_isSteep ? x / y : y / x) * 4096) / 4096); // level and upright are exactly that
    const float deviation = m_deviation * float(std::max(std::abs(x), std::abs(y)));

    constexpr float widestDirect = 8;
    m_reduction = deviation <= widestDirect ? 1 : deviation <= 4 * widestDirect ? 4 : 16;
    m_weights = GaussianWeights(deviation / float(m_reduction));
    if (m_reduction == 1)
        return true;

    m_blurredCopy
        = Cached("reduced along", {m_angleDegrees, float(m_reduction)}, [&] { return ReduceAlong(progress); });
    const std::vector<Tap> taps = MakeTaps(m_weights, Step(m_reduction));
    for (CPlane& plane : m_blurredCopy) {
        if (progress && !progress(0, 1))
            return false;
        const CPlane blurred(plane.Area());
        Smear(plane, taps, blurred);
        plane = blurred;
    }
    return !m_blurredCopy.empty();
}

// Each pixel of the copy is the mean of a short piece of the line through it.
Planes CD2DEffectDirectionalBlur::ReduceAlong(const Progress& progress) const
{
    const int factor = m_reduction;
    const auto reducedArea = [&](const QRect& area) {
        const QPoint first = Place(area.left(), area.top()), last = Place(area.right(), area.bottom());
        return QRect(Place(first.x() / factor, first.y()), Place(last.x() / factor, last.y()));
    };
    Planes reduced;
    for (int plane = 0; plane < 4; ++plane)
        reduced.emplace_back(reducedArea(InPicture(Image())), 0.0F);

    const QPoint stride = Place(factor, 1);
    const auto read = [&](const QRect& own, const EffectTile& tile) {
        const QRect area = reducedArea(InPicture(own));
        const int width = area.width();
        for (int plane = 0; plane < 4; ++plane) {
            const CPlane from = PlaneOf(tile, plane);
            for (int i = 0; i < factor; ++i) {
                const float across = m_slope * (float(i) - float(factor - 1) / 2), low = std::floor(across);
                const QPoint offset = Place(i, int(low)), next = Place(0, 1);
                for (int y = area.top(); y <= area.bottom(); ++y) {
                    const float* first = from.At(area.left() * stride.x() + offset.x(), y * stride.y() + offset.y());
                    const float* second = first + next.x() + next.y() * from.Stride();
                    float* __restrict to = reduced[size_t(plane)].At(area.left(), y);
                    for (int x = 0; x < width; ++x)
                        to[x] += Mix(first[x * stride.x()], second[x * stride.x()], across - low) / float(factor);
                }
            }
        }
    };
    CTileReader reader(factor, read);
    reader.SetInput(0, Inputs()[0]);
    return RenderPrepared(
               reader, Image(), [](const EffectTile&) {}, progress)
        ? reduced
        : Planes();
}

// A pixel lies on its line between two pixels of the copy.
void CD2DEffectDirectionalBlur::EnlargeAlong(const CPlane& reduced, const CPlane& to) const
{
    const QPoint first = Place(to.Area().left(), to.Area().top()), last = Place(to.Area().right(), to.Area().bottom());
    const float rise = m_slope * float(m_reduction);
    const int margin = m_reduction + 1, count = last.y() - first.y() + 1;
    const auto columnOf = [this](int along) { return (float(along) + 0.5F) / float(m_reduction) - 0.5F; };
    const CPlane near = Copied(reduced,
        QRect(Place(int(std::floor(columnOf(first.x()))), first.y() - margin),
            Place(int(std::floor(columnOf(last.x()))) + 1, last.y() + margin)));
    const ptrdiff_t fromStep = m_isSteep ? 1 : near.Stride(), toStep = m_isSteep ? 1 : to.Stride();
    const auto at = [this](const CPlane& plane, int along, int across) {
        const QPoint place = Place(along, across);
        return plane.At(place.x(), place.y());
    };
    for (int along = first.x(); along <= last.x(); ++along) {
        const int before = int(std::floor(columnOf(along)));
        const float part = columnOf(along) - float(before), offBefore = -rise * part, offAfter = offBefore + rise;
        const float* a = at(near, before, first.y() + int(std::floor(offBefore)));
        const float* b = at(near, before + 1, first.y() + int(std::floor(offAfter)));
        const float partA = offBefore - std::floor(offBefore), partB = offAfter - std::floor(offAfter);
        float* __restrict pixels = at(to, along, first.y());
        for (ptrdiff_t i = 0; i < count; ++i)
            pixels[i * toStep] = Mix(Mix(a[i * fromStep], a[(i + 1) * fromStep], partA),
                Mix(b[i * fromStep], b[(i + 1) * fromStep], partB), part);
    }
}

void CD2DEffectDirectionalBlur::RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const
{
    const std::vector<Tap> taps = MakeTaps(m_weights, Step(1));
    for (int plane = 0; plane < 4; ++plane)
        if (m_reduction > 1)
            EnlargeAlong(m_blurredCopy[size_t(plane)], PlaneOf(output, plane));
        else
            Smear(CPlane(inputs[0], plane), taps, CPlane(output, plane));
}

} // namespace orv
