#include "Common/PImage/Develop/Private/DevelopPass.h"

namespace orv {

namespace {

void AddRenderedStage(CRowSteps& steps, const PassContext& context, PassStage stage)
{
    const CDevelopParams& params = context.params;
    if (stage == PassStage::Colours) {
        AddExposure(steps, params);
        AddToneEqualizer(steps, context);
        if (const CDevelopExposureParams& levels = params.Exposure; levels.Active
            && levels.BlackLevel != levels.WhiteLevel && (levels.BlackLevel != 0 || levels.WhiteLevel != 255))
            steps.AddCurve([levels](double value) {
                return (value * 255 - levels.BlackLevel) / (levels.WhiteLevel - levels.BlackLevel);
            });
        AddContrast(steps, params);
        AddFillLight(steps, params);
        AddWhiteBalance(steps, params, false);
        AddAdvancedColour(steps, context);
        AddOverlayColour(steps, params);
        AddCrossProcess(steps, params);
        AddSplitTone(steps, params);
    } else if (stage == PassStage::Curves) {
        AddToneCurves(steps, params);
    } else if (stage == PassStage::Output) {
        AddClarityAndSoftFocus(steps, context);
        AddPostCropVignette(steps, context);
    }
}

void AddRawStage(CRowSteps& steps, const PassContext& context, PassStage stage)
{
    const CDevelopParams& params = context.params;
    const CDevelopToneCurveParams& own = params.BrightnessContrastCurves;
    switch (stage) {
    case PassStage::Source:
        break;
    case PassStage::WorkingSpace:
        AddCameraSteps(steps, context);
        AddWhiteBalance(steps, params, true);
        AddOverlayColour(steps, params);
        AddResponseGains(steps, context);
        AddWorkingEncoding(steps, context);
        break;
    case PassStage::CameraCurve:
        if (own.Active
            && std::ranges::none_of(own.Curves, [](const DevelopCurve& curve) { return curve.Nodes.empty(); }))
            AddCurveSet(steps, own.Curves, false);
        else if (context.raw->cameraCurves)
            AddCurveSet(steps, *context.raw->cameraCurves, false);
        break;
    case PassStage::Colours:
        AddDefringe(steps, context);
        AddToneEqualizer(steps, context);
        AddAdvancedColour(steps, context);
        AddCrossProcess(steps, params);
        AddSplitTone(steps, params);
        break;
    case PassStage::Curves:
        AddToneCurves(steps, params);
        AddContrast(steps, params);
        break;
    case PassStage::Output:
        AddClarityAndSoftFocus(steps, context);
        AddPostCropVignette(steps, context);
        AddOutputConversion(steps, context);
        break;
    }
}

} // namespace

CRowSteps MakePass(const PassContext& context, PassStage from, PassStage to)
{
    CRowSteps steps;
    for (int stage = int(from) + 1; stage <= int(to); ++stage)
        (context.raw ? AddRawStage : AddRenderedStage)(steps, context, PassStage(stage));
    return steps;
}

CLocalAmount TuningAmount(const CDevelopParams& params, LocalAdjustment kind)
{
    const CDevelopExposureParams global = params.Exposure.Active ? params.Exposure : CDevelopExposureParams();
    const auto entries = CollectLocal(params, AdjustmentFamily::Tuning, kind);
    using Local = CSelectiveAdjustmentSettings;
    switch (kind) {
    case LocalAdjustment::Exposure:
        return {global.Exposure, entries, &Local::Exposure};
    case LocalAdjustment::FillLight:
        return {global.FillLight, entries, &Local::FillLight};
    case LocalAdjustment::Contrast:
        return {double(global.Contrast), entries, &Local::Contrast};
    case LocalAdjustment::Clarity:
        return {global.ClarityStrength * 100, entries, &Local::Clarity};
    default:
        return CLocalAmount();
    }
}

bool NeedsBlurredCopy(const CDevelopParams& params)
{
    return !TuningAmount(params, LocalAdjustment::Clarity).IsZero()
        || (params.SoftFocus.Active && params.SoftFocus.Strength != 0);
}

} // namespace orv
