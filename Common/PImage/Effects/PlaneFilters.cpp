#include "Common/PImage/Effects/PlaneFilters.h"

#include <cmath>

namespace orv {

namespace {

// to[x] = the weighted sum of the rows at x; `middle` has its neighbours on both sides.
ORV_WIDE_VECTORS void WeighRows(
    const float* const* middle, const std::vector<float>& weights, float* __restrict to, int count)
{
    const float* own = middle[0];
    for (int x = 0; x < count; ++x)
        to[x] = own[x] * weights[0];
    const auto last = ptrdiff_t(weights.size()) - 1;
    ptrdiff_t k = 1;
    for (; k < last; k += 2) { // two at a time: half as many trips of `to` through memory
        const float *a = middle[-k], *b = middle[k], *c = middle[-k - 1], *d = middle[k + 1];
        const float near = weights[size_t(k)], far = weights[size_t(k + 1)];
        for (int x = 0; x < count; ++x)
            to[x] += (a[x] + b[x]) * near + (c[x] + d[x]) * far;
    }
    if (k == last) {
        const float *a = middle[-k], *b = middle[k], weight = weights[size_t(k)];
        for (int x = 0; x < count; ++x)
            to[x] += (a[x] + b[x]) * weight;
    }
}

ORV_WIDE_VECTORS void MixRows(const float* upper, const float* lower, float part, float* __restrict to, int count)
{
    for (int x = 0; x < count; ++x)
        to[x] = upper[x] + (lower[x] - upper[x]) * part;
}

// Where a pixel lies between those of a reduced copy.
struct Between {
    int before;
    float part;

    Between(int at, int factor)
    {
        const double place = (at + 0.5) / factor - 0.5;
        before = int(std::floor(place));
        part = float(place - before);
    }
};

} // namespace

std::vector<float> GaussianWeights(float deviation)
{
    std::vector<float> weights{1};
    float sum = 1;
    for (int i = 1; i <= int(std::ceil(3 * deviation)); ++i) {
        weights.push_back(std::exp(-float(i * i) / (2 * deviation * deviation)));
        sum += 2 * weights.back();
    }
    for (float& weight : weights)
        weight /= sum;
    return weights;
}

void Blur(const CPlane& from, const std::vector<float>& weights, const CPlane& to)
{
    const int reach = ReachOf(weights), left = to.Area().left() - reach, width = to.Width() + 2 * reach;
    // The columns that `from` has, at least one.
    const int first = std::clamp(left, from.Area().left(), from.Area().right());
    const int count = std::clamp(left + width - 1, first, from.Area().right()) - first + 1;
    ForEachBand(to.Area(), [&](const QRect& band) {
        const CPlane columns(QRect(first, 0, count, 1));
        std::vector<float> padded(static_cast<size_t>(width));
        std::vector<const float*> rows(size_t(2 * reach + 1)), shifted(rows.size());
        for (size_t i = 0; i < shifted.size(); ++i)
            shifted[i] = &padded[i];
        for (int y = band.top(); y <= band.bottom(); ++y) {
            for (size_t i = 0; i < rows.size(); ++i)
                rows[i] = from.NearestRow(y + int(i) - reach) + (first - from.Area().left());
            WeighRows(&rows[size_t(reach)], weights, columns.Row(0), count);
            columns.ReadRow(left, 0, width, padded.data());
            WeighRows(&shifted[size_t(reach)], weights, to.Row(y), to.Width());
        }
    });
}

CPlane Blurred(const CPlane& from, const std::vector<float>& weights, const QRect& area)
{
    const CPlane result(area);
    Blur(from, weights, result);
    return result;
}

// Summed anew for each pixel: radii are small here, and a running sum would make a tile depend on where it begins.
CPlane BoxMean(const CPlane& from, float radius, const QRect& area)
{
    if (radius == 0 && area == from.Area())
        return from;
    const float each = 1 / (2 * radius + 1), rest = radius - std::floor(radius);
    std::vector<float> weights(size_t(radius) + 1, each);
    if (rest > 0)
        weights.push_back(each * rest);
    return Blurred(from, weights, area);
}

CPlane Copied(const CPlane& from, const QRect& area)
{
    const CPlane result(area);
    for (int y = area.top(); y <= area.bottom(); ++y)
        from.ReadRow(area.left(), y, area.width(), result.Row(y));
    return result;
}

CPlane Halved(const CPlane& from)
{
    const QRect whole = Aligned(from.Area(), 2);
    const CPlane even = whole == from.Area() ? from : Copied(from, whole);
    const CPlane result(QRect(whole.left() / 2, whole.top() / 2, whole.width() / 2, whole.height() / 2));
    const int width = result.Width();
    for (int y = result.Area().top(); y <= result.Area().bottom(); ++y) {
        const float *upper = even.Row(2 * y), *lower = even.Row(2 * y + 1);
        float* __restrict to = result.Row(y);
        for (int x = 0; x < width; ++x)
            to[x] = (upper[2 * x] + upper[2 * x + 1] + lower[2 * x] + lower[2 * x + 1]) * 0.25F;
    }
    return result;
}

// Across first, for the few rows of the copy; what is left for each row of the result is a plain mix of two.
void Enlarge(const CPlane& reduced, int factor, const CPlane& to)
{
    const QRect& area = to.Area();
    const int width = area.width();
    if (factor == 1) {
        for (int y = area.top(); y <= area.bottom(); ++y)
            reduced.ReadRow(area.left(), y, width, to.Row(y));
        return;
    }
    const int first = Between(area.left(), factor).before, count = Between(area.right(), factor).before - first + 2;
    std::vector<Between> columns;
    for (int x = area.left(); x <= area.right(); ++x)
        columns.emplace_back(x, factor);

    ForEachBand(area, [&](const QRect& band) {
        const int top = Between(band.top(), factor).before, bottom = Between(band.bottom(), factor).before + 1;
        const CPlane wide(QRect(0, top, width, bottom - top + 1));
        std::vector<float> narrow(static_cast<size_t>(count));
        for (int y = top; y <= bottom; ++y) {
            reduced.ReadRow(first, y, count, narrow.data());
            float* __restrict row = wide.Row(y);
            for (const Between& column : columns) {
                const float* pair = narrow.data() + (column.before - first);
                *row++ = pair[0] + (pair[1] - pair[0]) * column.part;
            }
        }
        for (int y = band.top(); y <= band.bottom(); ++y) {
            const Between row(y, factor);
            MixRows(wide.Row(row.before), wide.Row(row.before + 1), row.part, to.Row(y), width);
        }
    });
}

CPlane Enlarged(const CPlane& reduced, int factor, const QRect& area)
{
    const CPlane result(area);
    Enlarge(reduced, factor, result);
    return result;
}

} // namespace orv
