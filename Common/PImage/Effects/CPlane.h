// CPlane: one channel of a piece of a picture as numbers, at its place in the picture.
//
// A handle: copies share the numbers, as copies of a CDIBPtr share the pixels.
#pragma once

#include "Common/PImage/Effects/CPixelEffect.h"

#include <algorithm>

// A second copy of the function for processors with wide vectors; both give the same numbers.
#define ORV_WIDE_VECTORS __attribute__((target_clones("avx2", "default")))

namespace orv {

class CPlane {
public:
    CPlane() = default;
    explicit CPlane(const QRect& area); // not cleared; std::bad_alloc without memory
    CPlane(const QRect& area, float value);
    CPlane(const EffectTile& tile, int plane); // the tile's own memory

    [[nodiscard]] const QRect& Area() const { return m_area; }
    [[nodiscard]] int Width() const { return m_area.width(); }
    [[nodiscard]] int Stride() const { return EffectTile::Stride(Width()); }

    [[nodiscard]] float* Row(int y) const { return m_values + ptrdiff_t(y - m_area.top()) * Stride(); }
    [[nodiscard]] float* At(int x, int y) const { return Row(y) + (x - m_area.left()); }

    // Outside the area its edges go on.
    [[nodiscard]] const float* NearestRow(int y) const { return Row(std::clamp(y, m_area.top(), m_area.bottom())); }
    [[nodiscard]] float Nearest(int x, int y) const
    {
        return NearestRow(y)[std::clamp(x - m_area.left(), 0, Width() - 1)];
    }
    void ReadRow(int x, int y, int count, float* to) const;

    [[nodiscard]] CPlane Translated(QPoint by) const;

private:
    QRect m_area;
    float* m_values = nullptr;
    std::shared_ptr<float> m_memory;
};

using Planes = std::vector<CPlane>;

// A tile for work in between, with memory of its own.
struct CScratchTile : EffectTile {
    explicit CScratchTile(const QRect& where);

private:
    Planes m_planes;
};

[[nodiscard]] inline QRect Grown(const QRect& area, int by)
{
    return area.adjusted(-by, -by, by, by);
}

// Grown until its edges lie at multiples of `step`, a power of two.
[[nodiscard]] inline QRect Aligned(const QRect& area, int step)
{
    return {
        QPoint(area.left() & -step, area.top() & -step), QPoint(area.right() | (step - 1), area.bottom() | (step - 1))};
}

// Calls `body` with pieces of `area` that begin an even number of rows below its top: a large area on all cores, that
// of a tile at once.
void ForEachBand(const QRect& area, const std::function<void(const QRect& band)>& body);

// A new plane of `formula` of the values that the given planes have at each place.
template<typename Formula, typename... Sources>
[[nodiscard]] CPlane Combined(const QRect& area, const Formula& formula, const Sources&... sources)
{
    const CPlane result(area);
    const auto row = [&formula, width = area.width()](float* __restrict to, const auto*... from) {
        for (int x = 0; x < width; ++x)
            to[x] = formula(from[x]...);
    };
    ForEachBand(area, [&](const QRect& band) {
        for (int y = band.top(); y <= band.bottom(); ++y)
            row(result.Row(y), sources.At(area.left(), y)...);
    });
    return result;
}

} // namespace orv
