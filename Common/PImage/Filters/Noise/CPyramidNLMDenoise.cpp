#include "Common/PImage/Filters/Noise/CPyramidNLMDenoise.h"

#include "Common/PImage/Convert.h"
#include "Common/PImage/Filters/Noise/GammaLumaChromaConverter.h"
#include "Common/PImage/Filters/Noise/PlaneDenoise.h"
#include "Common/PImage/Private/FilterTools.h"

namespace orv {

namespace {

const GammaLumaChromaConverter& Converter()
{
    static const GammaLumaChromaConverter converter(1.5F);
    return converter;
}

PlaneDenoising LumaDenoising(float amount, float strength, float zoom)
{
    const float scaled = amount * amount * std::min(std::sqrt(zoom), 1.0F);
    return {scaled, strength * 0.65F + 0.1F, std::min(2 * scaled, 1.0F)};
}

PlaneDenoising ChromaDenoising(float amount, float strength, float zoom)
{
    const float scaled = amount * amount * std::min(std::sqrt(zoom), 1.0F);
    return {scaled, strength * 0.65F + 0.35F, scaled};
}

// Bright where there are edges above the threshold.
CDIBPtr MakeDetailMask(
    const CDIBPtr& source, const CPyramidNLMDenoiseParams& wanted, float zoom, const Progress& progress)
{
    const CDIBPtr edges = GradientMagnitude(Gray8Of(source), PartOf(progress, 0, 0.6));
    if (!edges)
        return {};
    const int threshold = int((1 - wanted.m_preserveDetailThreshold) * 255);
    const std::vector<int> table = MakeChannelTable(
        255, [&](int edge) { return edge > threshold ? float(edge) * wanted.m_preserveDetail * 5 : 0; });
    ForEachRow(*edges, [&](int y) {
        for (uint8_t& edge : std::span(edges->GetScanLine(y), size_t(edges->GetWidth())))
            edge = uint8_t(table[edge]);
    });
    return Blurred(edges, zoom * 5, PartOf(progress, 0.6, 1));
}

CDIBPtr MixPlanes(const CDIBPtr& plane, const CDIBPtr& other, const CDIBPtr& mask, float opacity)
{
    if (!plane || !other || !mask)
        return {};
    return MakeRows(*plane, ProgressOnly(), [&](int y, uint8_t* row) {
        const uint16_t *from = RowOf<uint16_t>(*plane, y), *towards = RowOf<uint16_t>(*other, y);
        const uint8_t* weights = mask->GetScanLine(y);
        auto* to = reinterpret_cast<uint16_t*>(row);
        for (int x = 0, width = plane->GetWidth(); x < width; ++x)
            to[x] = uint16_t(float(from[x]) + float(towards[x] - from[x]) * float(weights[x]) * (opacity / 255) + 0.5F);
    });
}

} // namespace

CPyramidNLMDenoise::CPyramidNLMDenoise()
    : CImageFilter({FormatGray8, FormatGray16, FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CPyramidNLMDenoise::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CPyramidNLMDenoiseParams>(params);
    if (!CSampler::Takes(*source))
        return {};
    const float zoom = wanted.m_zoom * wanted.m_pixelScale;
    const bool isGray = source->GetBitCount() < 24,
               showsNoise = wanted.m_visualizeLumaNoise || (wanted.m_visualizeColorNoise && !isGray);
    const bool keepsDetail = wanted.m_preserveDetail > 0 && !showsNoise;
    const auto detailMask = [&] {
        return Intermediate(source, "mask", {wanted.m_preserveDetail, wanted.m_preserveDetailThreshold, zoom},
            [&] { return MakeDetailMask(source, wanted, zoom, PartOf(params, 0.85, 0.9)); });
    };
    if (keepsDetail && wanted.m_showDetailMask) {
        const CDIBPtr mask = detailMask();
        return mask ? CDIBFactory::GetInstance()->Clone(IP_ConvertPixelFormat(mask, source->GetPixelFormat())) : mask;
    }

    LumaChromaPlanes noisy; // made when the first of them is asked for
    const auto denoised = [&](std::string_view name, size_t index, const PlaneDenoising& how, double from, double to) {
        return Intermediate(source, name, {how.strength, how.blend}, [&] {
            if (!noisy[0])
                noisy = isGray ? LumaChromaPlanes{IP_ConvertPixelFormat(source, FormatGray16)}
                               : Converter().ToPlanes(source, PartOf(params, from, from));
            return PyramidDenoisePlane(
                noisy[index], index == 0 ? PlaneKind::Luma : PlaneKind::Chroma, how, PartOf(params, from, to));
        });
    };
    LumaChromaPlanes planes{
        denoised("luma", 0, LumaDenoising(wanted.m_lumaAmount, wanted.m_lumaStrength, zoom), 0, 0.3)};
    const PlaneDenoising chroma = ChromaDenoising(wanted.m_colorAmount, wanted.m_colorStrength, zoom);
    if (!planes[0]
        || (!isGray
            && !((planes[1] = denoised("blue", 1, chroma, 0.3, 0.5))
                && (planes[2] = denoised("red", 2, chroma, 0.5, 0.7)))))
        return {};
    if (keepsDetail && wanted.m_lumaAmount > 0.5F) {
        const CDIBPtr mild = denoised("mild luma", 0, LumaDenoising(0.5F, wanted.m_lumaStrength, zoom), 0.7, 0.85);
        planes[0] = MixPlanes(planes[0], mild, mild ? detailMask() : mild, std::min(2 * wanted.m_preserveDetail, 1.0F));
    }
    for (size_t i = 0; showsNoise && i < planes.size(); ++i)
        planes[i] = NoiseViewPlane(planes[i],
            (i == 0 ? wanted.m_visualizeLumaNoise : wanted.m_visualizeColorNoise) ? 5 : 0, PartOf(params, 0.9, 0.9));
    if (!isGray)
        return Converter().FromPlanes(planes, source, PartOf(params, 0.9, 1));
    if (!planes[0])
        return {};
    return WithSamples(*source, [&]<typename Sample>(Sample) {
        return MakeRows(*source, StepOf<ProgressOnly>(params, 0.9, 1), [&](int y, uint8_t* to) {
            const uint16_t* row = RowOf<uint16_t>(*planes[0], y);
            std::transform(row, row + source->GetWidth(), reinterpret_cast<Sample*>(to),
                [](int value) { return Sample(sizeof(Sample) == 1 ? (value + 128) / 257 : value); });
        });
    });
}

} // namespace orv
