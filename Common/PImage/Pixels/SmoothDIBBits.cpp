#include "Common/PImage/Pixels/SmoothDIBBits.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Private/SampleRows.h"

#include <algorithm>

namespace orv {

namespace {

// Doubles hold these sums exactly, and vectors can divide them.
double WeightAt(int offset, int radius)
{
    const double side = radius + 1 - std::abs(offset);
    return side * side;
}

double WeightInside(int at, int length, int radius)
{
    double sum = 0;
    for (int i = std::max(at - radius, 0); i <= std::min(at + radius, length - 1); ++i)
        sum += WeightAt(i - at, radius);
    return sum;
}

template<typename Sample>
void Accumulate(const Sample* from, double weight, double* __restrict sums, int count)
{
    for (int i = 0; i < count; ++i)
        sums[i] += weight * from[i];
}

template<typename Sample>
bool Smooth(const CDIB& source, CDIB& across, CDIB& result, int radius, const Progress& progress)
{
    const int width = source.GetWidth(), height = source.GetHeight(), channels = source.GetChannelCount(),
              count = width * channels;
    std::vector<double> totals;
    for (int x = 0; x < width; ++x)
        totals.insert(totals.end(), size_t(channels), WeightInside(x, width, radius));

    const auto horizontal = [&](int first, int end) {
        std::vector<double> sums;
        for (int y = first; y < end; ++y) {
            sums.assign(size_t(count), 0);
            for (int k = std::max(-radius, 1 - width); k <= std::min(radius, width - 1); ++k)
                Accumulate(RowOf<Sample>(source, y) + std::max(k, 0) * channels, WeightAt(k, radius),
                    sums.data() + std::max(-k, 0) * channels, count - std::abs(k) * channels);
            std::ranges::transform(
                sums, totals, RowOf<Sample>(across, y), [](double sum, double total) { return Sample(sum / total); });
        }
    };
    const auto vertical = [&](int first, int end) {
        std::vector<double> sums;
        for (int y = first; y < end; ++y) {
            sums.assign(size_t(count), 0);
            for (int row = std::max(y - radius, 0); row <= std::min(y + radius, height - 1); ++row)
                Accumulate(RowOf<Sample>(across, row), WeightAt(row - y, radius), sums.data(), count);
            Sample* to = RowOf<Sample>(result, y);
            std::ranges::transform(
                sums, to, [total = WeightInside(y, height, radius)](double sum) { return Sample(sum / total); });
            for (int i = 3; channels == 4 && i < count; i += 4)
                to[i] = RowOf<Sample>(source, y)[i];
        }
    };
    const auto half = [&](int which) {
        return [&, which](int done, int total) { return !progress || progress(which * total + done, 2 * total); };
    };
    return ParallelRows(height, 8, horizontal, half(0)) && ParallelRows(height, 8, vertical, half(1));
}

} // namespace

CDIBPtr SmoothDIBBits(const CDIB& source, int radius, const Progress& progress)
{
    const bool isKnown = source.GetBitCount() == 8 || source.GetBitCount() == 24 || source.Is16BitPerChannel();
    if (!isKnown || radius < 1 || radius > 248)
        return {};
    const auto similar
        = [&] { return CDIBFactory::GetInstance()->GetSimilarDIB(source, source.GetWidth(), source.GetHeight()); };
    const CDIBPtr across = similar(), result = similar();
    const auto smooth
        = [&]<typename Sample>(Sample) { return Smooth<Sample>(source, *across, *result, radius, progress); };
    return across && result && WithSamples(source, smooth) ? result : CDIBPtr();
}

} // namespace orv
