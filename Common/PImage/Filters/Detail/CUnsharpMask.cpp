#include "Common/PImage/Filters/Detail/CUnsharpMask.h"

#include "Common/PImage/Convert.h"
#include "Common/PImage/Filters/Geometry/CCrop.h"
#include "Common/PImage/Private/FilterTools.h"
#include "Common/PImage/Scaling.h"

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

// Turns an edge's strength into how much is sharpened there.
std::vector<float> EdgeWeights(int amount, int most)
{
    std::vector<float> weights(size_t(most) + 1, 1);
    for (size_t i = 0; amount > 0 && i < weights.size(); ++i)
        weights[i] = std::clamp(1.3F - 1.5F * std::exp(-float(i) / (float(most * amount) / 100)), 0.0F, 1.0F);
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
    const std::vector<float> weights = EdgeWeights(planes.edges ? wanted.m_maskAmount : 0, most);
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

CDIBPtr CUnsharpMask::EdgesFor(const CDIBPtr& source, const CUnsharpMaskParams& wanted)
{
    const CDIBPtr picture = wanted.m_pMask && !wanted.m_showMask ? wanted.m_pMask : source;
    CDIBPtr edges = Intermediate(
        picture, "edges", {}, [&] { return GradientMagnitude(GrayOf(picture), PartOf(wanted, 0.5, 0.8)); });
    if (edges && picture != source) {
        const QSize size = wanted.m_targetSize.isEmpty() ? (wanted.m_maskRect.isEmpty() ? source : edges)->GetSize()
                                                         : wanted.m_targetSize;
        edges = Intermediate(edges, "fitted edges", {double(size.width()), double(size.height())},
            [&] { return size == edges->GetSize() ? edges : IP_Resample(edges, size); });
        CCropParams crop;
        crop.m_cropRect = wanted.m_maskRect;
        edges = crop.m_cropRect.isEmpty() ? edges : CCrop().Apply(edges, crop);
    }
    return source->IsSameSize(edges)
        ? IP_ConvertPixelFormat(edges, source->Is16BitPerChannel() ? FormatGray16 : FormatGray8)
        : CDIBPtr();
}

CDIBPtr CUnsharpMask::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CUnsharpMaskParams>(params);
    const CDIBPtr& amounts = wanted.m_pLocalAmount;
    if (!CSampler::Takes(*source)
        || (amounts && (amounts->GetPixelFormat() != FormatGray16 || !source->IsSameSize(amounts))))
        return {};
    const double radius = wanted.m_radius * wanted.m_pixelScale;
    const bool needsEdges = wanted.m_maskAmount > 0;
    Planes planes;
    planes.luma = Intermediate(source, "luma", {}, [&] { return GrayOf(source); });
    planes.soft = Intermediate(
        source, "soft", {radius}, [&] { return Blurred(planes.luma, radius, PartOf(params, 0.1, 0.5)); });
    if (!planes.luma || !planes.soft || (needsEdges && !(planes.edges = EdgesFor(source, wanted))))
        return {};
    return WithSamples(*source, [&]<typename Sample>(Sample) { return Sharpen<Sample>(*source, planes, wanted); });
}

} // namespace orv
