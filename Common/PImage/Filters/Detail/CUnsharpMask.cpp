#include "Common/PImage/Filters/Detail/CUnsharpMask.h"

#include "Common/PImage/Private/FilterTools.h"

namespace orv {

namespace {

// Differences count more up to the threshold and less again beyond it.
struct Gain {
    Gain(const CUnsharpMaskParams& wanted, int most)
        : threshold(float(wanted.m_threshold * (most / 255)))
    {
        const float width = 0.25F + std::round(float(wanted.m_detail) * 0.4F) / 100;
        band = std::floor(float(most) * width * width);
    }

    float operator()(float difference) const
    {
        const float size = std::abs(difference);
        return difference
            * std::max(std::min(size / std::max(threshold, 1.0F), (threshold + band - size) / band), 0.0F);
    }

    float threshold, band;
};

// Turns an edge's strength into how much is sharpened there. In a reduced picture edges are steeper: in photographs
// about so much that a preview then keeps to those that the whole picture has.
std::vector<float> EdgeWeights(const CUnsharpMaskParams& wanted, int most)
{
    std::vector<float> weights(size_t(most) + 1, 1);
    const float unit = float(most * wanted.m_maskAmount) / 100 / std::pow(wanted.m_pixelScale, 0.75F);
    for (size_t i = 0; unit > 0 && i < weights.size(); ++i)
        weights[i] = std::clamp(1.3F - 1.5F * std::exp(-float(i) / unit), 0.0F, 1.0F);
    return weights;
}

// The same step in all colours changes the brightness alone. The alpha is put right afterwards.
template<typename Sample, int Channels>
void AddSteps(const Sample* from, const int* steps, Sample* __restrict to, int width)
{
    for (int x = 0; x < width; ++x)
        for (int i = x * Channels; i < (x + 1) * Channels; ++i)
            to[i] = Sample(std::clamp(from[i] + steps[x], 0, int(Sample(~0))));
}

struct Planes {
    CDIBPtr luma, soft, edges;
};

template<typename Sample>
CDIBPtr Sharpen(const CDIB& source, const Planes& planes, const CUnsharpMaskParams& wanted)
{
    constexpr int most = Sample(~0);
    const Gain gain(wanted, most);
    const std::vector<float> weights = EdgeWeights(wanted, most);
    const int channels = source.GetChannelCount();
    const auto add = channels == 1 ? AddSteps<Sample, 1> : channels == 3 ? AddSteps<Sample, 3> : AddSteps<Sample, 4>;
    return MakeRows(source, StepOf<ProgressOnly>(wanted, 0.8, 1), [&](int y, uint8_t* row) {
        const auto width = size_t(source.GetWidth());
        auto* to = reinterpret_cast<Sample*>(row);
        std::vector<float> amounts(width, wanted.m_showMask ? most : float(wanted.m_amount) / 100);
        if (wanted.m_pLocalAmount && !wanted.m_showMask)
            std::ranges::transform(std::span(RowOf<uint16_t>(*wanted.m_pLocalAmount, y), width), amounts.begin(),
                [](float percent) { return percent / 100; });
        if (planes.edges)
            std::ranges::transform(amounts, std::span(RowOf<Sample>(*planes.edges, y), width), amounts.begin(),
                [&](float amount, Sample edge) { return amount * weights[edge]; });
        if (wanted.m_showMask) {
            for (const float amount : amounts)
                to = std::fill_n(to, channels, Sample(amount + 0.5F));
            return;
        }
        const Sample *own = RowOf<Sample>(*planes.luma, y), *around = RowOf<Sample>(*planes.soft, y);
        std::vector<int> steps(width);
        std::transform(own, own + width, around, steps.begin(), std::minus<int>());
        std::transform(steps.begin(), steps.end(), amounts.begin(), steps.begin(),
            [gain](int difference, float amount) { return int(std::nearbyint(gain(float(difference)) * amount)); });
        add(RowOf<Sample>(source, y), steps.data(), to, int(width));
    });
}

} // namespace

CUnsharpMask::CUnsharpMask()
    : CImageFilter({FormatGray8, FormatGray16, FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CUnsharpMask::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CUnsharpMaskParams>(params);
    const CDIBPtr& amounts = wanted.m_pLocalAmount;
    if (!CSampler::Takes(*source)
        || (amounts && (amounts->GetPixelFormat() != FormatGray16 || !source->IsSameSize(amounts))))
        return {};
    const double radius = wanted.m_radius * wanted.m_pixelScale;
    Planes planes;
    planes.luma = Intermediate(source, "luma", {}, [&] { return GrayOf(source); });
    planes.soft = Intermediate(
        source, "soft", {radius}, [&] { return Blurred(planes.luma, radius, PartOf(params, 0.1, 0.5)); });
    if (wanted.m_maskAmount > 0)
        planes.edges = Intermediate(
            source, "edges", {}, [&] { return GradientMagnitude(planes.luma, PartOf(wanted, 0.5, 0.8)); });
    if (!planes.luma || !planes.soft || (wanted.m_maskAmount > 0 && !planes.edges))
        return {};
    return WithSamples(*source, [&]<typename Sample>(Sample) { return Sharpen<Sample>(*source, planes, wanted); });
}

} // namespace orv
