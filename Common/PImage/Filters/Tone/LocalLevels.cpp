#include "Common/PImage/Filters/Tone/LocalLevels.h"

#include "Common/PImage/Private/FilterTools.h"
#include "Common/PImage/Private/Medians.h"

#include <numeric>

namespace orv {

namespace {

template<typename Measure>
CDIBPtr MakePlane(const CDIB& picture, const Measure& measure)
{
    const CDIBPtr plane = NewGray(picture.GetSize());
    if (plane)
        WithSamples(picture, [&]<typename Sample>(Sample) {
            ForEachRow(picture, [&](int y) {
                const Sample* from = RowOf<Sample>(picture, y);
                uint8_t* __restrict to = plane->GetScanLine(y);
                for (int x = 0, width = picture.GetWidth(), step = picture.GetChannelCount(); x < width;
                     ++x, from += step)
                    to[x] = uint8_t((step == 1 ? *from : measure(LoadRgb(from))) >> 8 * (sizeof(Sample) - 1));
            });
        });
    return plane;
}

// One over the number of pixels within the radius of each place.
std::vector<float> Shares(int count, int radius)
{
    std::vector<float> shares;
    for (int i = 0; i < count; ++i)
        shares.push_back(1.0F / float(std::min(i + radius, count - 1) - std::max(i - radius, 0) + 1));
    return shares;
}

CDIBPtr BoxMean(const CDIBPtr& plane, int radius, const Progress& progress)
{
    if (radius == 0)
        return plane;
    const int width = plane->GetWidth(), height = plane->GetHeight(), reach = std::min(radius, width);
    const std::vector<float> across = Shares(width, radius), up = Shares(height, radius);
    const CDIBPtr rows = MakeRows(*plane, ProgressOnly(PartOf(progress, 0, 0.5)), [&](int y, uint8_t* __restrict to) {
        std::vector<int> sums(size_t(width + 2 * reach + 1)); // of all before; level beyond both ends
        const auto end = std::inclusive_scan(
            plane->GetScanLine(y), plane->GetScanLine(y) + width, sums.begin() + reach + 1, std::plus(), 0);
        std::fill(end, sums.end(), end[-1]);
        const int *first = sums.data(), *last = first + 2 * reach + 1;
        const float* share = across.data();
        for (int x = 0, count = width; x < count; ++x)
            to[x] = uint8_t(int(float(last[x] - first[x]) * share[x] + 0.5F));
    });
    const CDIBPtr result = NewLike(rows, plane->GetSize());
    constexpr int block = 256;
    const auto columns = [&](int index) {
        const int first = index * block, count = std::min(block, width - first);
        int sums[block]{};
        const auto add = [&](int y, int sign) {
            if (const uint8_t* row = rows->GetScanLine(y))
                std::transform(
                    sums, sums + count, row + first, sums, [sign](int sum, int value) { return sum + sign * value; });
        };
        for (int y = 0; y < std::min(radius, height); ++y)
            add(y, 1);
        for (int y = 0; y < height; ++y) {
            add(y + radius, 1);
            std::transform(sums, sums + count, result->GetScanLine(y) + first,
                [share = up[size_t(y)]](int sum) { return uint8_t(int(float(sum) * share + 0.5F)); });
            add(y - radius, -1);
        }
    };
    return result && EachRow((width + block - 1) / block, PartOf(progress, 0.5, 1), columns, 1) ? result : CDIBPtr();
}

// How much a neighbour counts, by its difference from -255 on; the pixel itself counts 4096.
std::array<int, 511> RangeWeights(LocalLevelsMethod method)
{
    std::array<int, 511> weights{};
    for (int difference = -255; int& weight : weights) {
        const double size = std::abs(difference++);
        weight = method == LocalLevelsMethod::Sigma
            ? size <= 30
            : int(4096
                * (method == LocalLevelsMethod::Gaussian ? std::exp(-size * size / (35 * 35))
                                                         : std::pow(1 + size / 120, -6)));
    }
    return weights;
}

// Each pixel with the means of the nine boxes around it.
CDIBPtr SmoothOnce(const CDIBPtr& plane, int radius, LocalLevelsMethod method, const Progress& progress)
{
    const CDIBPtr means = BoxMean(plane, radius / 2, PartOf(progress, 0, 0.3));
    if (!means)
        return {};
    const int width = plane->GetWidth(), step = radius - radius / 2, reach = std::min(step, width);
    const auto weights = RangeWeights(method);
    return MakeRows(*plane, ProgressOnly(PartOf(progress, 0.3, 1)), [&](int y, uint8_t* __restrict to) {
        std::vector<uint8_t> padded(3 * size_t(width + 2 * reach));
        const uint8_t* box[9];
        auto out = padded.data();
        for (int i = 0; i < 9; i += 3) {
            const uint8_t* row = means->GetScanLine(std::clamp(y + (i / 3 - 1) * step, 0, plane->GetHeight() - 1));
            for (int k = 0; k < 3; ++k)
                box[i + k] = out + k * reach;
            out = std::fill_n(std::copy_n(row, width, std::fill_n(out, reach, row[0])), reach, row[width - 1]);
        }
        const uint8_t* own = plane->GetScanLine(y);
        const int count = width;
        if (method == LocalLevelsMethod::BoxMedian) {
            for (int x = 0; x < count; ++x) {
                const auto line = [&](int i) { return Median3(box[i][x], box[8 - i][x], own[x]); };
                to[x] = Median3(own[x], Median3(own[x], line(0), line(2)), Median3(own[x], line(1), line(3)));
            }
            return;
        }
        for (int x = 0; x < count; ++x) {
            const int* weightOf = weights.data() + 255 - own[x];
            int sum = 4096 * own[x], total = 4096;
            for (const uint8_t* row : box) {
                sum += row[x] * weightOf[row[x]];
                total += weightOf[row[x]];
            }
            to[x] = uint8_t(int(float(sum) / float(total) + 0.5F));
        }
    });
}

CDIBPtr Smooth(CDIBPtr plane, int radius, LocalLevelsMethod method, const Progress& progress)
{
    const auto [divisor, least] = method == LocalLevelsMethod::BoxMedian ? std::pair(2, 10) : std::pair(5, 1);
    std::vector<int> radii{std::clamp(radius, 0, 1 << 20)};
    while ((radii.back() + 1) / divisor >= least)
        radii.push_back((radii.back() + 1) / divisor);
    for (double done = 0, count = double(radii.size()); plane && !radii.empty(); radii.pop_back(), ++done)
        plane = SmoothOnce(plane, radii.back(), method, PartOf(progress, done / count, (done + 1) / count));
    return plane;
}

} // namespace

LocalLevels IP_LocalMinMax(const CDIBPtr& picture, int blackRadius, int whiteRadius, LocalLevelsMode mode,
    LocalLevelsMethod method, const Progress& progress)
{
    if (!picture || !CSampler::Takes(*picture))
        return {};
    const CDIBPtr bright = mode == LocalLevelsMode::Luma
        ? MakePlane(*picture, [](Rgb colour) { return LumaOf(colour); })
        : MakePlane(*picture, [](Rgb colour) {
              return std::max({colour.red, colour.green, colour.blue});
          });
    const bool isSplit = mode == LocalLevelsMode::MinAndMax && picture->GetBitCount() >= 24,
               isOne = !isSplit && blackRadius == whiteRadius;
    const CDIBPtr white = Smooth(bright, whiteRadius, method, PartOf(progress, 0, isOne ? 1 : 0.5));
    if (!white || isOne)
        return {white, white};
    const CDIBPtr dark = isSplit ? MakePlane(*picture,
                             [](Rgb colour) {
                                 return std::min({colour.red, colour.green, colour.blue});
                             })
                                 : bright;
    const CDIBPtr black = Smooth(dark, blackRadius, method, PartOf(progress, 0.5, 1));
    return {black, black ? white : black};
}

} // namespace orv
