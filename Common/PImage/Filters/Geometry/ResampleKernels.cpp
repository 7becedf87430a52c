#include "Common/PImage/Filters/Geometry/ResampleKernels.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Filters/Geometry/CResample.h"
#include "Common/PImage/Private/Premultiplied.h"
#include "Common/PImage/Private/SampleRows.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace orv {

namespace {

double Sinc(double x)
{
    return x == 0 ? 1 : std::sin(std::numbers::pi * x) / (std::numbers::pi * x);
}

double Bell(double t)
{
    return t < 0.5 ? 0.75 - t * t : 0.5 * (t - 1.5) * (t - 1.5);
}

double BSpline(double t)
{
    return t < 1 ? 0.5 * t * t * t - t * t + 2.0 / 3 : (2 - t) * (2 - t) * (2 - t) / 6;
}

const ResampleKernel s_box{0.5, [](double) { return 1.0; }};
const ResampleKernel s_triangle{1, [](double t) { return 1 - t; }};
const ResampleKernel s_bicubic{1, [](double t) { return (2 * t - 3) * t * t + 1; }};
const ResampleKernel s_bell{1.5, Bell};
const ResampleKernel s_bSpline{2, BSpline};
const ResampleKernel s_lanczos{3, [](double t) { return Sinc(t) * Sinc(t / 3); }};
const ResampleKernel s_mitchell = CubicKernel(1);
const ResampleKernel s_catmullRom = CubicKernel(1.5);

int Mirrored(int index, int count)
{
    const int period = 2 * count;
    index = ((index % period) + period) % period;
    return index < count ? index : period - 1 - index;
}

// Downwards first, over whole rows, which is the cheaper direction; then along the row that came out.
template<typename Sample>
void ResampleBand(const CDIB& from, CDIB& to, const LineWeights& down, const LineWeights& across, int first, int end)
{
    const auto channels = size_t(from.GetChannelCount());
    const size_t fromCount = size_t(from.GetWidth()) * channels, toCount = size_t(to.GetWidth()) * channels;
    std::vector<float> row(fromCount + 4), result(toCount + 4); // SumOfPixels reads and writes whole vectors
    std::vector<const Sample*> rows(size_t(down.taps));
    for (int y = first; y < end; ++y) {
        for (int k = 0; k < down.taps; ++k)
            rows[size_t(k)] = RowOf<Sample>(from, down.first[size_t(y)] + k);
        SumOfRows(rows.data(), &down.weights[size_t(y) * size_t(down.taps)], down.taps, row.data(), fromCount);
        SumOfPixels(row.data(), across, int(channels), result.data());
        ToSamples(result.data(), RowOf<Sample>(to, y), toCount);
    }
}

} // namespace

const ResampleKernel& KernelOf(int method)
{
    switch (method) {
    case IPR_BOX:
        return s_box;
    case IPR_TRIANGLE:
        return s_triangle;
    case IPR_BICUBIC:
        return s_bicubic;
    case IPR_BELL:
        return s_bell;
    case IPR_BSPLINE:
        return s_bSpline;
    case IPR_MITCHELL:
        return s_mitchell;
    case IPR_HIQH_QUALITY_CUBIC_ON_GPU:
        return s_catmullRom;
    default:
        return s_lanczos;
    }
}

ResampleKernel CubicKernel(double sharpness)
{
    const double t = sharpness / 3, slope = sharpness + 1, top = 2 * (t + 1) / 3;
    return {2, [=](double x) {
                return x < 1 ? (x * (2 * t + 0.5) - slope) * x * x + top
                             : ((x * (-4 * t - 1) / 6 + slope) * x - 4 * t - 2) * x + 2 * top;
            }};
}

LineWeights MakeLineWeights(const ResampleKernel& kernel, int from, int to)
{
    const double scale = double(from) / to, stretch = std::max(scale, 1.0), reach = kernel.reach * stretch;
    const auto centreOf = [&](int i) { return (i + 0.5) * scale - 0.5; };
    LineWeights line;
    for (int i = 0; i < to; ++i)
        line.taps = std::max(line.taps, int(std::floor(centreOf(i) + reach) - std::ceil(centreOf(i) - reach)) + 1);
    line.taps = std::min(line.taps, from);
    line.first.resize(size_t(to));
    line.weights.resize(size_t(to) * size_t(line.taps));
    for (int i = 0; i < to; ++i) {
        const double centre = centreOf(i);
        const int left = int(std::ceil(centre - reach)), right = int(std::floor(centre + reach));
        const int first = std::clamp(left, 0, from - line.taps);
        line.first[size_t(i)] = first;
        float* weights = &line.weights[size_t(i) * size_t(line.taps)];
        double sum = 0;
        for (int k = left; k <= right; ++k) {
            const double weight = kernel.weight(std::min(std::abs(k - centre) / stretch, kernel.reach));
            const int tap = std::clamp(Mirrored(k, from) - first, 0, line.taps - 1);
            weights[tap] += float(weight);
            sum += weight;
        }
        for (int k = 0; k < line.taps; ++k)
            weights[k] = float(weights[k] / sum);
    }
    return line;
}

LineWeights MakeAverageWeights(int from, int to)
{
    const double scale = double(from) / to;
    LineWeights line;
    line.taps = std::min(from, int(std::ceil(scale)) + 1);
    line.weights.resize(size_t(to) * size_t(line.taps));
    for (int i = 0; i < to; ++i) {
        const double left = i * scale, right = left + scale;
        const int first = std::min(int(left), from - line.taps);
        line.first.push_back(first);
        for (int k = 0; k < line.taps; ++k) {
            const double covered = std::min(right, first + k + 1.0) - std::max(left, double(first + k));
            line.weights[size_t(i) * size_t(line.taps) + size_t(k)] = float(std::max(covered, 0.0) / scale);
        }
    }
    return line;
}

CDIBPtr ResampleBy(const CDIBPtr& source, const LineWeights& down, const LineWeights& across, const Progress& progress)
{
    return RunPremultiplied(source, [&](const CDIBPtr& picture) -> CDIBPtr {
        const int width = int(across.first.size()), height = int(down.first.size());
        const CDIBPtr result = CDIBFactory::GetInstance()->GetSimilarDIB(*picture, width, height);
        if (result.IsEmpty())
            return {};
        const auto rows = [&](int first, int end) {
            WithSamples(*picture,
                [&]<typename Sample>(Sample) { ResampleBand<Sample>(*picture, *result, down, across, first, end); });
        };
        return ParallelRows(height, 8, rows, progress) ? result : CDIBPtr();
    });
}

} // namespace orv
