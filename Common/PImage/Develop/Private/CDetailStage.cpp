#include "Common/PImage/Develop/Private/CDetailStage.h"

#include "Common/PImage/Develop/Private/MovePixels.h"
#include "Common/PImage/Filters/Blur/CVariableBlur.h"
#include "Common/PImage/Filters/Noise/CDenoiseDN.h"
#include "Common/PImage/Filters/Noise/CPyramidNLMDenoise.h"

namespace orv {

namespace {

using Local = CSelectiveAdjustmentSettings;

constexpr float s_widestBlur = 40; // pixels, for a sharpness of -200

CLocalAmount DetailAmount(const DevelopJob& job, double global, LocalAdjustment kind, int Local::*value)
{
    return {global, CollectLocal(job.params, AdjustmentFamily::Detail, kind), value};
}

// A grey picture of the amount at each pixel, so many times.
template<typename Sample>
CDIBPtr MapOf(const DevelopSurface& surface, const CLocalAmount& amount, float times, float most = Sample(~0))
{
    const CDIBPtr map = NewPicture(surface.area.size(), 8 * sizeof(Sample));
    ForEachRun(surface, [&](PixelRun& run) {
        const PixelRun::Values own = amount.Along(run);
        std::transform(own.begin(), own.begin() + run.count,
            reinterpret_cast<Sample*>(const_cast<uint8_t*>(run.RowOf(*map))),
            [=](float value) { return Sample(std::clamp(value * times, 0.0F, most) + 0.5F); });
    });
    return map;
}

// Without the weights that the amounts don't read, so that painting those renders nothing again.
DevelopSurface SeenBy(const DevelopSurface& surface, std::initializer_list<CLocalAmount> amounts)
{
    DevelopSurface seen{surface.pixels, surface.whole, surface.area};
    for (const CLocalAmount& amount : amounts)
        for (const auto& [slot, value] : amount.Terms())
            seen.weights[slot] = surface.weights[slot];
    return seen;
}

} // namespace

bool CDetailStage::Denoises(const DevelopJob& job)
{
    const View view = job.settings.detail;
    return view >= View::LumaNoise || (view != View::Skipped && job.params.NeedsNoiseReduction());
}

CDIBPtr CDetailStage::Apply(const DevelopJob& job, DevelopSurface surface)
{
    const View view = job.settings.detail;
    if (Denoises(job))
        surface.pixels = Denoise(job, surface);
    if (view != View::Picture && view != View::SharpenMask)
        return surface.pixels;
    const CDevelopSharpeningParams sharpening
        = job.params.Sharpening.Active ? job.params.Sharpening : CDevelopSharpeningParams();
    if (!job.params.Collect(AdjustmentFamily::Detail, LocalAdjustment::Blur).empty())
        surface.pixels = Blur(job, surface, sharpening.Amount);
    return job.params.NeedsSharpening() || view == View::SharpenMask ? Sharpen(job, surface, sharpening)
                                                                     : surface.pixels;
}

CDIBPtr CDetailStage::Denoise(const DevelopJob& job, const DevelopSurface& surface)
{
    const CDevelopNoiseReductionParams wanted
        = job.params.NoiseReduction.Active ? job.params.NoiseReduction : CDevelopNoiseReductionParams();
    const CLocalAmount luma = DetailAmount(job, wanted.Luma * 100, LocalAdjustment::LumaNoise, &Local::LumaNoise);
    const CLocalAmount colour = DetailAmount(job, wanted.Color * 100, LocalAdjustment::ColorNoise, &Local::ColorNoise);
    const View view = job.settings.detail >= View::LumaNoise ? job.settings.detail : View::Picture;
    return m_denoised.Get(job, SeenBy(surface, {luma, colour}), wanted, luma, colour, view, job.scale, [&] {
        // The older filter knows no masks.
        if (view == View::DetailMask || (wanted.Quality < 1 && !luma.IsLocal() && !colour.IsLocal())) {
            auto noise = job.Step<CPyramidNLMDenoiseParams>(0.55, 0.85);
            noise.m_lumaAmount = float(wanted.Luma);
            noise.m_lumaStrength = float(wanted.LumaStrength);
            noise.m_colorAmount = float(wanted.Color);
            noise.m_preserveDetail = float(wanted.PreserveDetail);
            noise.m_preserveDetailThreshold = float(wanted.PreserveDetailThreshold);
            noise.m_visualizeLumaNoise = view == View::LumaNoise;
            noise.m_visualizeColorNoise = view == View::ColorNoise;
            noise.m_showDetailMask = view == View::DetailMask;
            return Needed(CPyramidNLMDenoise().Apply(surface.pixels, noise));
        }
        auto noise = job.Step<CDenoiseDNParams>(0.55, 0.85);
        const auto set = [&](const CLocalAmount& wantedAmount, float& amount, CDIBPtr& mask) {
            amount = wantedAmount.IsLocal() ? 1 : wantedAmount.Global() / 100;
            if (wantedAmount.IsLocal())
                mask = MapOf<uint8_t>(surface, wantedAmount, 2.55F);
        };
        set(luma, noise.m_lumaAmount, noise.m_pLumaMask);
        set(colour, noise.m_colorAmount, noise.m_pColorMask);
        noise.m_lumaStrength = float(wanted.LumaStrength);
        noise.m_inPlace = !job.keeps; // the pass has made these pixels
        noise.m_lumaRange = float(wanted.TonalRange);
        noise.m_noiseScale = float(wanted.FrequencyRange);
        noise.m_previewLuma = view == View::LumaNoise;
        noise.m_previewColor = view == View::ColorNoise;
        return Needed(CDenoiseDN().Apply(surface.pixels, noise));
    });
}

// A negative sharpness first takes the global sharpening back; what is left of it blurs.
CDIBPtr CDetailStage::Blur(const DevelopJob& job, const DevelopSurface& surface, int sharpening)
{
    const CLocalAmount sharpness = DetailAmount(job, sharpening / 3.0, LocalAdjustment::Sharpness, &Local::Sharpness);
    return m_blurred.Get(job, SeenBy(surface, {sharpness}), sharpness, job.scale, [&] {
        auto blur = job.Step<CVariableBlurParams>(0.85, 0.88);
        blur.m_radius = s_widestBlur;
        blur.m_pBlurMap = MapOf<uint8_t>(surface, sharpness, -255.0F / 200);
        return Needed(CVariableBlur().Apply(surface.pixels, blur));
    });
}

CDIBPtr CDetailStage::Sharpen(
    const DevelopJob& job, const DevelopSurface& surface, const CDevelopSharpeningParams& wanted)
{
    const CLocalAmount sharpness
        = DetailAmount(job, wanted.Amount / 3.0, LocalAdjustment::Sharpness, &Local::Sharpness);
    return m_sharpened.Get(job, SeenBy(surface, {sharpness}), wanted, sharpness, job.settings.detail, job.scale, [&] {
        // No radius is less than a pixel: a preview gets less of the amount instead.
        auto sharpen = StepOf<CUnsharpMaskParams>(job.params, 0.88, 0.93);
        sharpen.m_pixelScale = job.scale;
        sharpen.m_radius = std::max(float(wanted.Radius), 1 / job.scale);
        const float part = float(wanted.Radius) / sharpen.m_radius;
        sharpen.m_amount = int(std::lround(float(wanted.Amount) * part));
        sharpen.m_threshold = wanted.Threshold;
        sharpen.m_maskAmount = wanted.MaskAmount;
        sharpen.m_detail = wanted.Detail;
        sharpen.m_showMask = job.settings.detail == View::SharpenMask;
        if (sharpness.IsLocal())
            sharpen.m_pLocalAmount = MapOf<uint16_t>(surface, sharpness, 3 * part, 900);
        m_unsharpMask.EnableCaching(job.keeps);
        return Needed(m_unsharpMask.Apply(surface.pixels, sharpen));
    });
}

} // namespace orv
