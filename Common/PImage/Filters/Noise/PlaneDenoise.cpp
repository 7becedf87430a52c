#include "Common/PImage/Filters/Noise/PlaneDenoise.h"

#include "Common/PImage/Filters/Detail/CLaplacianPyramid.h"
#include "Common/PImage/Private/FilterTools.h"
#include "Common/PImage/Private/Medians.h"

#include <bit>

namespace orv {

namespace {

constexpr int Middle = 32767;

template<typename Combine>
CDIBPtr CombinePlanes(const CDIBPtr& one, const CDIBPtr& other, const Progress& progress, const Combine& combine)
{
    if (!one || !other)
        return {};
    return MakeRows(*one, ProgressOnly(progress), [&](int y, uint8_t* to) {
        const uint16_t* row = RowOf<uint16_t>(*one, y);
        std::transform(row, row + one->GetWidth(), RowOf<uint16_t>(*other, y), reinterpret_cast<uint16_t*>(to),
            [=](int a, int b) { return uint16_t(std::clamp(combine(a, b), 0, 65535)); });
    });
}

// The work on one tile, small enough for the processor's cache. All its buffers have one shape, so a neighbour is a
// fixed number of values away and each step is one plain loop.
class CMeansTile {
public:
    static constexpr int Width = 224, Height = 80, Reach = 4;

    CMeansTile(const CDIB& plane, QPoint corner)
        : m_inside(plane.GetRect().translated(QPoint(Margin, Margin) - corner))
        , m_buffers(5 * Size)
    {
        float* to = m_values;
        for (int y = corner.y() - Margin; y < corner.y() + Height + Margin; ++y) {
            const uint16_t* row = RowOf<uint16_t>(plane, std::clamp(y, 0, plane.GetHeight() - 1));
            for (int x = corner.x() - Margin, last = plane.GetWidth() - 1; x < corner.x() + Width + Margin; ++x)
                *to++ = row[std::clamp(x, 0, last)];
        }
    }

    // Pairs each pixel with the one at this offset, which isn't upwards.
    void Compare(QPoint offset, PlaneKind kind, float threshold)
    {
        const int way = offset.y() * Stride + offset.x();
        const float* values = m_values;
        float *one = m_one, *other = m_other;
        Fill(one, -3, Height + Reach + 3,
            [=](int i) { return (values[i + way] - values[i]) * (values[i + way] - values[i]); });
        ClearOutside(one, m_inside);
        if (kind == PlaneKind::Luma) { // patches of 3 by 5, and the 3 by 3 around a match are paired with it
            Fill(other, -1, Height + Reach + 1, [=](int i) {
                return one[i - 2 * Stride] + one[i - Stride] + one[i] + one[i + Stride] + one[i + 2 * Stride];
            });
            Fill(one, -1, Height + Reach + 1,
                [=](int i) { return other[i - 1] + other[i] + other[i + 1] < threshold ? 1.0F : 0.0F; });
            ClearOutside(one, m_inside);
            Fill(other, 0, Height + Reach, [=](int i) { return one[i - Stride] + one[i] + one[i + Stride]; });
            Fill(one, 0, Height + Reach, [=](int i) { return other[i - 1] + other[i] + other[i + 1]; });
        } else {
            Fill(other, 0, Height + Reach,
                [=](int i) { return one[i - Stride] + one[i] + one[i + Stride] < threshold ? 1.0F : 0.0F; });
            std::swap(one, other);
        }
        ClearOutside(one, m_inside & m_inside.translated(-offset));
        float* __restrict sums = m_sums;
        float* __restrict counts = m_counts;
        for (int i = Margin * Stride; i < (Margin + Height) * Stride; ++i) {
            sums[i] += one[i] * values[i + way] + one[i - way] * values[i - way];
            counts[i] += one[i] + one[i - way];
        }
    }

    // Less is done far from black, or from neutral: noise shows less there.
    void Finish(CDIB& result, QPoint corner, PlaneKind kind, float blend) const
    {
        const float zero = kind == PlaneKind::Luma ? 0 : Middle, unit = 1 / (65535 - zero);
        const int width = std::min(Width, result.GetWidth() - corner.x());
        for (int y = 0; y < std::min(Height, result.GetHeight() - corner.y()); ++y) {
            uint16_t* to = RowOf<uint16_t>(result, corner.y() + y) + corner.x();
            for (int x = 0, i = (y + Margin) * Stride + Margin; x < width; ++x, ++i) {
                const float mean = (m_sums[i] + m_values[i]) / (m_counts[i] + 1), far = std::abs(mean - zero) * unit;
                to[x] = uint16_t(Saturate(
                    m_values[i] + (mean - m_values[i]) * std::min((1.5F - 0.9F * far * far * far) * blend, 1.0F),
                    65535));
            }
        }
    }

private:
    static constexpr int Margin = 2 * Reach + 4, Stride = Width + 2 * Margin, Rows = Height + 2 * Margin,
                         Size = Stride * Rows;

    template<typename Value>
    static void Fill(float* __restrict to, int firstRow, int endRow, const Value& value)
    {
        for (int i = (firstRow + Margin) * Stride; i < (endRow + Margin) * Stride; ++i)
            to[i] = value(i);
    }

    static void ClearOutside(float* buffer, const QRect& kept)
    {
        const QRect all(0, 0, Stride, Rows), part = kept & all;
        for (int y = 0; part != all && y < Rows; ++y, buffer += Stride) {
            const bool isKept = y >= part.top() && y <= part.bottom();
            std::fill(buffer, buffer + (isKept ? part.left() : Stride), 0);
            std::fill(buffer + (isKept ? part.right() + 1 : Stride), buffer + Stride, 0);
        }
    }

    QRect m_inside; // the plane, in the buffers
    std::vector<float> m_buffers;
    float *m_values = m_buffers.data(), *m_one = m_values + Size, *m_other = m_one + Size, *m_sums = m_other + Size,
          *m_counts = m_sums + Size;
};

} // namespace

CDIBPtr DirectionalMedianBlend(const CDIBPtr& plane, double amount, const Progress& progress)
{
    if (!plane || amount <= 0)
        return plane;
    return MakeRows(*plane, ProgressOnly(progress), [&](int y, uint8_t* row) {
        const int width = plane->GetWidth();
        const auto at
            = [&](int way) { return RowOf<uint16_t>(*plane, std::clamp(y + way, 0, plane->GetHeight() - 1)); };
        const auto blended
            = [a = at(-2), b = at(-1), c = at(0), d = at(1), e = at(2), part = float(std::min(amount, 1.0))](
                  int left2, int left, int x, int right, int right2) {
                  const uint16_t upright = Median3(Median5(a[x], b[x], c[x], d[x], e[x]), c[x],
                      Median5(a[left2], b[left], c[x], d[right], e[right2]));
                  const uint16_t level = Median3(Median5(c[left2], c[left], c[x], c[right], c[right2]), c[x],
                      Median5(a[right2], b[right], c[x], d[left], e[left2]));
                  return uint16_t(int(float(c[x]) + float(Median3(upright, c[x], level) - c[x]) * part + 0.5F));
              };
        auto* __restrict to = reinterpret_cast<uint16_t*>(row);
        for (int x = 2; x < width - 2; ++x)
            to[x] = blended(x - 2, x - 1, x, x + 1, x + 2);
        const auto inside = [&](int x) { return std::clamp(x, 0, width - 1); };
        for (const int x : {0, inside(1), inside(width - 2), width - 1})
            to[x] = blended(inside(x - 2), inside(x - 1), x, inside(x + 1), inside(x + 2));
    });
}

CDIBPtr NLMDenoisePlane(
    const CDIBPtr& plane, PlaneKind kind, float strength, float blend, float searchRadius, const Progress& progress)
{
    if (!plane || strength <= 0 || blend <= 0)
        return plane;
    const CDIBPtr result = NewLike(plane, plane->GetSize());
    const float threshold = strength * 524280 * 256 * (kind == PlaneKind::Luma ? 25 : 9);
    const int across = (plane->GetWidth() - 1) / CMeansTile::Width + 1,
              up = (plane->GetHeight() - 1) / CMeansTile::Height + 1;
    const auto denoise = [&](int index) {
        const QPoint corner(index % across * CMeansTile::Width, index / across * CMeansTile::Height);
        CMeansTile tile(*plane, corner);
        for (int y = -CMeansTile::Reach; y <= 0; ++y)
            for (int x = -CMeansTile::Reach; x <= (y < 0 ? CMeansTile::Reach : -1); ++x)
                if (std::sqrt(float(x * x + y * y)) <= searchRadius)
                    tile.Compare({x, y}, kind, threshold);
        tile.Finish(*result, corner, kind, blend);
    };
    return result && EachRow(across * up, progress, denoise, 1) ? result : CDIBPtr();
}

bool CarryChangeDown(const CDIBPtr& before, const CDIBPtr& after, const CDIBPtr& fine, const Progress& progress)
{
    const CDIBPtr change = CombinePlanes(before, after, {}, [](int was, int is) { return is - was + Middle; });
    return CLaplacianPyramid().ExpandCombine(change, fine, CLaplacianPyramid::Combine::Add, progress);
}

// Only the changes are carried from level to level: stored differences would be cut off, and dim every star.
CDIBPtr PyramidDenoisePlane(const CDIBPtr& plane, PlaneKind kind, const PlaneDenoising& how, const Progress& progress)
{
    const CDIBPtr calmed = DirectionalMedianBlend(plane, how.median, PartOf(progress, 0, 0.15));
    if (!calmed || how.strength <= 0 || how.blend <= 0)
        return calmed;
    const int levels
        = std::clamp(int(std::bit_width(unsigned(std::min(plane->GetWidth(), plane->GetHeight())))) - 1, 1, 4);
    CLaplacianPyramid pyramid;
    if (!pyramid.BuildGaussian(calmed, levels, PartOf(progress, 0.15, 0.2)))
        return {};
    const float radius = std::max(4 * std::sqrt(how.strength), 2.0F),
                strength = kind == PlaneKind::Luma ? how.strength : 2 * how.strength;
    CDIBPtr result;
    for (int level = levels - 1; level >= 0; --level) {
        const Progress part = PartOf(progress, 0.2 + 0.8 / (4 << 2 * level), 0.2 + 0.8 / (1 << 2 * level));
        CDIBPtr work = pyramid.GetLevel(level);
        if (result && (level > 0 || work == plane))
            work = CDIBFactory::GetInstance()->Clone(work);
        if (result && !CarryChangeDown(pyramid.GetLevel(level + 1), result, work, PartOf(part, 0, 0.1)))
            return {};
        result = NLMDenoisePlane(work, kind, std::min(strength * strength * std::pow(0.15F, float(level)), 1.0F),
            level == 0 ? how.blend : std::min(how.blend * 1.2F, 1.0F), radius, PartOf(part, 0.1, 1));
        if (!result)
            return {};
    }
    return result;
}

CDIBPtr NoiseViewPlane(const CDIBPtr& plane, int factor, const Progress& progress)
{
    if (!plane)
        return {};
    const CDIBPtr detail = CDIBFactory::GetInstance()->Clone(plane);
    const bool hasDetail = plane->GetWidth() > 1 && plane->GetHeight() > 1;
    if (hasDetail && !CLaplacianPyramid().Build(detail, 2, PartOf(progress, 0, 0.7)))
        return {};
    return CombinePlanes(detail, detail, PartOf(progress, 0.7, 1),
        [factor = hasDetail ? factor : 0](int value, int) { return factor * (value - Middle) + Middle + 1; });
}

} // namespace orv
