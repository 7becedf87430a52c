#include "Common/PImage/Develop/Private/CSceneStage.h"

#include "Common/PImage/Develop/DevelopProcessing.h"
#include "Common/PImage/Filters/Blur/CGaussianBlur.h"
#include "Common/PImage/Filters/Tone/CLCELightCurve.h"

#include <bit>

namespace orv {

namespace {

constexpr int s_sampleSide = 448, s_levelsSide = 1536;

using LightingKind = CDevelopLightingParams::Kind;

PixelMove SampleOf(QSize whole)
{
    const QSize size = ReducedSize(whole, s_sampleSide);
    return {size, {{}, size}, Interpolation::Nearest};
}

DevelopGroups TuningOf(DevelopGroups groups)
{
    const DevelopGroups none;
    const auto drop = [&](auto... members) { ((groups.*members = none.*members), ...); };
    using G = DevelopGroups;
    drop(&G::Sharpening, &G::NoiseReduction, &G::SkinTune, &G::LUT, &G::RedEye, &G::DetailBrushes, &G::DetailGradients,
        &G::DetailRadialGradients);
    const double crossProcess = groups.Style.Active ? groups.Style.CrossProcessStrength : 0;
    groups.Style.Reset();
    groups.Style.CrossProcessStrength = crossProcess;
    groups.Exposure.Dehaze = 0;
    return groups;
}

} // namespace

std::array<LightCurve, 2> MakeLightCurves(
    const CDevelopLightingParams& wanted, std::shared_ptr<const LevelStatistics> lighting)
{
    if (wanted.UseCurves)
        return {wanted.BrighteningCurve, wanted.DarkeningCurve};
    using enum LightSide;
    CLCELightCurve curves;
    curves.SetPerceptual(true);
    if (wanted.Mode == LightingKind::Simple) {
        curves.SetCurvesFromLevels({wanted.Simple.Shadows, wanted.Simple.Midtones, wanted.Simple.Highlights});
    } else if (wanted.Mode == LightingKind::Advanced) {
        curves.SetImageStatistics(std::move(lighting));
        curves.SetMixture(Brightening, wanted.Advanced.BrighteningComp, 0.001, wanted.Advanced.BrighteningAmp);
        curves.SetMixture(Darkening, wanted.Advanced.DarkeningComp, 0.01, wanted.Advanced.DarkeningAmp);
    } else if (const int count = std::min(wanted.Tarvix.NumEQPoints, 16); count > 0) {
        curves.AddBands(
            Brightening, std::span(wanted.Tarvix.BrighteningEQPoints).first(size_t(count)), 3.5, 150.0 / count);
        curves.AddBands(Darkening, std::span(wanted.Tarvix.DarkeningEQPoints).first(size_t(count)), 1.5, 150.0 / count);
    }
    return {curves.GetCurve(Brightening), curves.GetCurve(Darkening)};
}

CSceneStage::Overview CSceneStage::GetOverview(
    const DevelopJob& job, const CDevelopGeometryMapper& mapper, const CDIBPtr& prepared)
{
    return m_overview.Get(job, prepared, job.geometry, job.settings.raw, job.params.Lighting.LocalRadius, [&] {
        // The source is reduced in few sizes, so that not each new crop needs another.
        const QSize size = ReducedSize(mapper.GetOutputSize(), s_levelsSide);
        const int times = int(std::bit_floor(unsigned(std::max(mapper.GetOutputSize().width() / size.width(), 1))));
        const QSize reducedSize = (job.size / times).expandedTo({1, 1});
        const CDIBPtr reduced
            = m_reduced.Get(job, prepared, reducedSize, [&] { return Reduced(prepared, reducedSize); });
        const DevelopSurface whole{
            Needed(MovePixels(reduced, mapper, {size, {{}, size}, Interpolation::Bilinear})), size, {{}, size}};
        const CDevelopParams neutral;
        const CDIBPtr picture
            = Needed(MakePass({neutral, job.settings.raw.get()}, PassStage::Source, PassStage::CameraCurve).Run(whole));

        const int side = std::min(size.width(), size.height());
        const LocalLevels levels = IP_LocalMinMax(picture, job.params.Lighting.LocalRadius ? side / 2 : side / 10,
            side / 2, LocalLevelsMode::MinAndMax, LocalLevelsMethod::InverseGradient, job.Part(0.3, 0.35));
        const PixelMove few = SampleOf(size);
        return Overview{{Needed(levels.black), Needed(levels.white)},
            {Needed(MovePixels(whole.pixels, {DevelopGeometry(neutral), size}, few)), few.whole, few.area}};
    });
}

CSceneStage::Lighting CSceneStage::GetLighting(const DevelopJob& job, const Overview& overview)
{
    const LocalLevels& levels = overview.levels;
    CDevelopParams exposed;
    exposed.Exposure.Active = job.params.Exposure.Active;
    exposed.Exposure.Exposure = job.params.Exposure.Exposure;
    exposed.WhiteBalance = job.params.WhiteBalance;
    exposed.BrightnessContrastCurves = job.params.BrightnessContrastCurves;
    return m_lighting.Get(job, levels.white, exposed, [&] {
        const RAWRenderSettings* raw = job.settings.raw.get();
        const CDIBPtr picture
            = Needed(MakePass({exposed, raw}, PassStage::Source, PassStage::Colours).Run(overview.pixels));
        const QSize size = picture->GetSize(), around = levels.white->GetSize();
        const auto counts = std::make_shared<LevelStatistics>();
        for (int y = 0; y < size.height(); ++y) {
            const int row = (2 * y + 1) * around.height() / (2 * size.height());
            const auto* pixel = reinterpret_cast<const uint16_t*>(picture->GetScanLine(y));
            for (int x = 0; x < size.width(); ++x, pixel += 4) {
                const int column = (2 * x + 1) * around.width() / (2 * size.width());
                counts->black[levels.black->GetScanLine(row)[column]][*std::max_element(pixel, pixel + 3) >> 8]
                    += raw ? 1 : 3;
                for (int c = 0; c < 3; ++c)
                    ++counts->white[levels.white->GetScanLine(row)[column]][pixel[c] >> 8];
                ++counts->luminance[size_t(77 * pixel[0] + 150 * pixel[1] + 29 * pixel[2]) >> 16];
            }
        }
        return Lighting(counts);
    });
}

DevelopScene CSceneStage::Learn(const DevelopJob& job, const CDevelopGeometryMapper& mapper, const CDIBPtr& prepared,
    const TargetingMasks& targeting)
{
    const CDevelopParams& params = job.params;
    DevelopScene scene{{params, job.settings.raw.get(), job.scale}, TuningOf(params), {}};
    PassContext& context = scene.context;
    if (const auto colours = GetColourParams(params, context.raw))
        context.colours
            = m_colours.Get(job, *colours, [&] { return std::make_shared<const CAdvancedColorProcessor>(*colours); });
    for (const auto [slot, entry] : CollectLocal(params, AdjustmentFamily::Tuning, LocalAdjustment::Any)) {
        if (const CLocalColours::Values values(*entry); ChangesColours(*entry))
            context.localColours.emplace_back(slot, m_localColours[slot].Get(job, context.colours, values, [&] {
                return std::make_shared<const CLocalColours>(*context.colours, values);
            }));
    }
    if (job.settings.uncropped && params.HasCrop())
        context.frame.setCoords(params.Crop.Left, params.Crop.Top, params.Crop.Right, params.Crop.Bottom);

    scene.sample = m_sample.Get(job, mapper, prepared, targeting, SampleOf(mapper.GetOutputSize()));

    const bool isLit = params.HasLightingAdjustment();
    if (isLit || job.settings.analyseLighting) {
        const Overview overview = GetOverview(job, mapper, prepared);
        scene.levels = overview.levels;
        if (job.settings.analyseLighting
            || (params.Lighting.Mode == LightingKind::Advanced && !params.Lighting.UseCurves))
            scene.lighting = GetLighting(job, overview);
    }
    if (isLit) {
        const auto curves = m_curves.Get(
            job, params.Lighting, scene.lighting, [&] { return MakeLightCurves(params.Lighting, scene.lighting); });
        std::tie(context.levels, context.brightening, context.darkening) = std::tie(scene.levels, curves[0], curves[1]);
    }
    if (NeedsBlurredCopy(params)) {
        context.blurred = m_blurred.Get(job, scene.sample, scene.tuning, job.settings.raw, [&] {
            CGaussianBlurParams blur;
            blur.m_radius = float(std::max(0.02 * scene.sample.pixels->GetDiagonal(), 1.0));
            return Needed(
                CGaussianBlur().Apply(MakePass(context, PassStage::Source, PassStage::Curves).Run(scene.sample), blur));
        });
    }
    return scene;
}

CDIBPtr CSceneStage::GetDevelopedSample(const DevelopJob& job, const DevelopScene& scene)
{
    return m_developed.Get(job, scene.sample, scene.tuning, job.settings.raw,
        [&] { return Needed(MakePass(scene.context).Run(scene.sample)); });
}

} // namespace orv
