#include "Common/PImage/Filters/Detail/CLaplacianPyramid.h"

#include "Common/PImage/Private/FilterTools.h"

namespace orv {

namespace {

// The kernel is Far Near Middle Near Far, both ways.
template<int FarWeight, int NearWeight, int MiddleWeight>
struct Kernel {
    static constexpr int Far = FarWeight, Near = NearWeight, Middle = MiddleWeight, Sum = 2 * Far + 2 * Near + Middle;
};

template<typename Body>
auto WithKernelAndFormat(bool isBinomial, const CDIB& picture, const Body& body)
{
    return WithSamples(picture, [&](auto sample) {
        const auto with = [&](auto kernel) {
            return picture.GetChannelCount() == 1 ? body(kernel, sample, std::integral_constant<int, 1>())
                                                  : body(kernel, sample, picture.GetChannelCount());
        };
        return isBinomial ? with(Kernel<0, 1, 2>()) : with(Kernel<1, 5, 8>());
    });
}

// Sums of rows, with two pixels more at each end that repeat the last.
class CPaddedRow {
public:
    CPaddedRow(int width, int channels)
        : m_count(width * channels)
        , m_channels(channels)
        , m_values(size_t(m_count + 4 * channels))
    {
    }

    template<typename Sum>
    const int* Fill(const Sum& sum)
    {
        int* __restrict values = m_values.data() + 2 * m_channels;
        for (int i = 0, count = m_count; i < count; ++i)
            values[i] = sum(i);
        for (int i = 0; i < 2 * m_channels; ++i) {
            values[-1 - i] = values[m_channels - 1 - i];
            values[m_count + i] = values[m_count - m_channels + i];
        }
        return values;
    }

private:
    int m_count, m_channels;
    std::vector<int> m_values;
};

template<typename Sample>
const Sample* NearestRow(const CDIB& picture, int y)
{
    return RowOf<Sample>(picture, std::clamp(y, 0, picture.GetHeight() - 1));
}

QSize HalfOf(QSize size)
{
    return {(size.width() + 1) / 2, (size.height() + 1) / 2};
}

} // namespace

CDIBPtr CLaplacianPyramid::Reduce(const CDIBPtr& source, const Progress& progress) const
{
    if (!source || !CSampler::Takes(*source) || source->GetWidth() < 2 || source->GetHeight() < 2)
        return {};
    const QSize size = HalfOf(source->GetSize());
    return WithKernelAndFormat(m_isBinomial, *source, [&]<typename K, typename Sample>(K, Sample, auto channels) {
        return MakeRows(*source, size, ProgressOnly(progress), [&](int y, uint8_t* row) {
            const auto at = [&](int way) { return NearestRow<Sample>(*source, 2 * y + way); };
            CPaddedRow padded(source->GetWidth(), channels);
            const int* sums = padded.Fill([a = at(-2), b = at(-1), c = at(0), d = at(1), e = at(2)](int i) {
                return K::Far * (a[i] + e[i]) + K::Near * (b[i] + d[i]) + K::Middle * c[i];
            });
            auto* __restrict to = reinterpret_cast<Sample*>(row);
            const int step = channels;
            for (int x = 0, width = size.width(); x < width; ++x)
                for (int channel = 0; channel < step; ++channel) {
                    const int* sum = sums + 2 * x * step + channel;
                    const int all = K::Far * (sum[-2 * step] + sum[2 * step]) + K::Near * (sum[-step] + sum[step])
                        + K::Middle * *sum;
                    to[x * step + channel] = Sample((all + K::Sum * K::Sum / 2) / (K::Sum * K::Sum));
                }
        });
    });
}

bool CLaplacianPyramid::ExpandCombine(
    const CDIBPtr& coarse, const CDIBPtr& fine, Combine how, const Progress& progress) const
{
    if (!coarse || !fine || !CSampler::Takes(*fine) || coarse->GetBitCount() != fine->GetBitCount()
        || coarse->GetSize() != HalfOf(fine->GetSize()))
        return false;
    return WithKernelAndFormat(m_isBinomial, *fine, [&]<typename K, typename Sample>(K, Sample, auto channels) {
        return EachRow(fine->GetHeight(), progress, [&](int y) {
            static constexpr int most = Sample(~0), weight = K::Sum * K::Sum / 4;
            const auto at = [&](int way) { return NearestRow<Sample>(*coarse, y / 2 + way); };
            const auto [before, own, after]
                = y % 2 ? std::array{0, K::Near, K::Near} : std::array{K::Far, K::Middle, K::Far};
            CPaddedRow padded(coarse->GetWidth(), channels);
            const int* sums = padded.Fill(
                [=, a = at(-1), b = at(0), c = at(1)](int i) { return before * a[i] + own * b[i] + after * c[i]; });
            Sample* __restrict to = RowOf<Sample>(*fine, y);
            const auto combine = [sign = int(how)](Sample& value, int sum) {
                value = Sample(std::clamp(value + sign * ((sum + weight / 2) / weight - most / 2), 0, most));
            };
            const auto even
                = [&](const int* sum) { return K::Far * (sum[-channels] + sum[channels]) + K::Middle * *sum; };
            const int step = channels, pairs = fine->GetWidth() / 2;
            for (int x = 0; x < pairs; ++x)
                for (int i = x * step; i < (x + 1) * step; ++i) {
                    combine(to[i + x * step], even(sums + i));
                    combine(to[i + (x + 1) * step], K::Near * (sums[i] + sums[i + step]));
                }
            for (int i = pairs * step; fine->GetWidth() % 2 && i < (pairs + 1) * step; ++i)
                combine(to[i + pairs * step], even(sums + i));
        });
    });
}

bool CLaplacianPyramid::BuildGaussian(const CDIBPtr& picture, int levels, const Progress& progress)
{
    if (levels < 1 || !picture || !CSampler::Takes(*picture))
        return false;
    m_levels = {picture};
    for (int i = 1; i < levels && m_levels.back(); ++i)
        m_levels.push_back(
            Reduce(m_levels.back(), PartOf(progress, (i - 1.0) / (levels - 1), double(i) / (levels - 1))));
    if (!m_levels.back())
        Clear();
    return !m_levels.empty();
}

bool CLaplacianPyramid::Build(const CDIBPtr& picture, int levels, const Progress& progress)
{
    if (!BuildGaussian(picture, 1) || levels < 1)
        return false;
    for (int i = 1; i < levels && !m_levels.empty(); ++i)
        if (!AddLevel(PartOf(progress, (i - 1.0) / (levels - 1), double(i) / (levels - 1))))
            Clear();
    return !m_levels.empty();
}

CDIBPtr CLaplacianPyramid::AddLevel(const Progress& progress)
{
    const CDIBPtr top = GetLevel(GetLevelCount() - 1), next = Reduce(top, PartOf(progress, 0, 0.5));
    return ExpandCombine(next, top, Combine::Subtract, PartOf(progress, 0.5, 1)) ? m_levels.emplace_back(next)
                                                                                 : CDIBPtr();
}

CDIBPtr CLaplacianPyramid::CollapseTop(const Progress& progress)
{
    if (!ExpandCombine(GetLevel(GetLevelCount() - 1), GetLevel(GetLevelCount() - 2), Combine::Add, progress))
        return {};
    m_levels.pop_back();
    return m_levels.back();
}

CDIBPtr CLaplacianPyramid::Collapse(const Progress& progress)
{
    for (int done = 0, steps = GetLevelCount() - 1; GetLevelCount() > 1; ++done)
        if (!CollapseTop(PartOf(progress, double(done) / steps, (done + 1.0) / steps)))
            Clear();
    return GetLevel(0);
}

CDIBPtr CLaplacianPyramid::GetLevel(int index) const
{
    return index >= 0 && index < GetLevelCount() ? m_levels[size_t(index)] : CDIBPtr();
}

bool CLaplacianPyramid::SetLevel(int index, const CDIBPtr& picture)
{
    const bool isThere = index >= 0 && index < GetLevelCount();
    if (isThere)
        m_levels[size_t(index)] = picture;
    return isThere;
}

} // namespace orv
