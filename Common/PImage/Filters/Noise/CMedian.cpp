#include "Common/PImage/Filters/Noise/CMedian.h"

#include "Common/PImage/Private/FilterTools.h"
#include "Common/PImage/Private/Medians.h"

namespace orv {

namespace {

template<typename Sample>
void InnerMedians(
    const Sample* a, const Sample* b, const Sample* c, Sample* __restrict to, int count, int step, MedianShape shape)
{
    const auto each = [&](const auto& median) {
        for (int i = step; i < count - step; ++i)
            to[i] = median(i - step, i, i + step);
    };
    const auto low = [=](int i) { return std::min(std::min(a[i], b[i]), c[i]); };
    const auto middle = [=](int i) { return Median3(a[i], b[i], c[i]); };
    const auto high = [=](int i) { return std::max(std::max(a[i], b[i]), c[i]); };
    if (shape == MedianShape::Cross)
        each([=](int left, int i, int right) { return Median5(a[i], b[left], b[i], b[right], c[i]); });
    else if (shape == MedianShape::Diagonals)
        each([=](int left, int i, int right) { return Median5(a[left], a[right], b[i], c[left], c[right]); });
    else
        each([=](int left, int i, int right) {
            return Median3(std::max(std::max(low(left), low(i)), low(right)),
                Median3(middle(left), middle(i), middle(right)), std::min(std::min(high(left), high(i)), high(right)));
        });
}

// Of the neighbours that there are; the lower of two middle ones.
template<typename Sample>
Sample BorderMedian(const CDIB& source, QPoint at, int channel, MedianShape shape)
{
    std::array<Sample, 9> values{};
    auto end = values.begin();
    for (int i = 0; i < 9; ++i) {
        const QPoint place = at + QPoint(i % 3 - 1, i / 3 - 1);
        const bool counts = i == 4 || shape == MedianShape::Square || (shape == MedianShape::Cross) == (i % 2 == 1);
        if (counts && source.GetRect().contains(place))
            *end++ = RowOf<Sample>(source, place.y())[place.x() * source.GetChannelCount() + channel];
    }
    const auto middle = values.begin() + (end - values.begin() - 1) / 2;
    std::nth_element(values.begin(), middle, end);
    return *middle;
}

} // namespace

CMedian::CMedian()
    : CImageFilter({FormatGray8, FormatGray16, FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CMedian::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CMedianParams>(params);
    if (!CSampler::Takes(*source))
        return {};
    const int width = source->GetWidth(), channels = source->GetChannelCount();
    return WithSamples(*source, [&]<typename Sample>(Sample) {
        return MakeRows(*source, params, [&](int y, uint8_t* row) {
            auto* to = reinterpret_cast<Sample*>(row);
            const Sample* own = RowOf<Sample>(*source, y);
            const bool isInner = y > 0 && y < source->GetHeight() - 1;
            if (isInner)
                InnerMedians<Sample>(RowOf<Sample>(*source, y - 1), own, RowOf<Sample>(*source, y + 1), to,
                    width * channels, channels, wanted.m_filterShape);
            for (int x = 0; x < width; x += isInner ? std::max(width - 1, 1) : 1)
                for (int channel = 0; channel < channels; ++channel)
                    to[x * channels + channel] = BorderMedian<Sample>(*source, {x, y}, channel, wanted.m_filterShape);
            for (int i = 3; channels == 4 && i < 4 * width; i += 4)
                to[i] = own[i];
        });
    });
}

} // namespace orv
