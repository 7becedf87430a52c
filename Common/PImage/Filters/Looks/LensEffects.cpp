#include "Common/PImage/Filters/Looks/LensEffects.h"

#include "Common/PImage/Convert.h"
#include "Common/PImage/Filters/Colour/CChannelMixer.h"
#include "Common/PImage/Filters/Colour/CColorize.h"
#include "Common/PImage/Filters/Colour/CNegative.h"
#include "Common/PImage/Filters/Colour/CVibrance.h"
#include "Common/PImage/Filters/Detail/CUnsharpMask.h"
#include "Common/PImage/Filters/Edges/CConvolve.h"
#include "Common/PImage/Filters/Looks/CLomo.h"
#include "Common/PImage/Filters/Looks/COrton.h"
#include "Common/PImage/Filters/Tone/AutoLevels.h"
#include "Common/PImage/Filters/Tone/CLCELightCurve.h"
#include "Common/PImage/Filters/Tone/CLocalContrastEnhancement.h"
#include "Common/PImage/Private/FilterTools.h"

namespace orv {

namespace {

CDIBPtr Equalized(const CDIBPtr& source, const CFilterParams& run)
{
    auto params = StepOf<CLCEParams>(run);
    params.m_radius = params.m_radius2 = std::min(source->GetWidth(), source->GetHeight()) / 2;
    params.m_channelScalingPercent = 100;
    params.m_progressEnd = 0.6;
    CLocalContrastEnhancement equalizer;
    if (!equalizer.ProcessImage(source, params))
        return {};

    CLCELightCurve curve;
    curve.SetPerceptual(params.m_perceptualGain);
    curve.SetImageStatistics(equalizer.GetStatistics());
    if (const auto amounts = curve.GetAutomaticLevelAmounts())
        curve.SetCurvesFromLevels(*amounts);
    params.m_brighteningCurve = curve.GetCurveTable(LightSide::Brightening);
    params.m_darkeningCurve = curve.GetCurveTable(LightSide::Darkening);
    params.m_progressStart = std::exchange(params.m_progressEnd, 1);
    return equalizer.Apply(source, params);
}

} // namespace

CDIBPtr ApplyLensEffect(const CDIBPtr& picture, LensKind kind, const Progress& progress)
{
    const CDIBPtr source = IP_ConvertPixelFormat(picture, FormatBGR24);
    if (!source)
        return {};
    const ProgressOnly run(progress);
    switch (kind) {
    case LensKind::Sharpen: {
        auto params = StepOf<CConvolveParams>(run);
        params.m_matrix = {0, -1, 0, -1, 8, -1, 0, -1, 0};
        params.m_restoreEdges = true;
        return CConvolve().Apply(source, params);
    }
    case LensKind::Negative:
        return CNegative().Apply(source, StepOf<CNegativeParams>(run));
    case LensKind::UnsharpMask: {
        auto params = StepOf<CUnsharpMaskParams>(run);
        params.m_amount = 40;
        params.m_radius = 1;
        params.m_threshold = 10;
        return CUnsharpMask().Apply(source, params);
    }
    case LensKind::Vibrance: {
        auto params = StepOf<CVibranceParams>(run);
        params.m_strength = 50;
        return CVibrance().Apply(source, params);
    }
    case LensKind::LocalContrast:
        return Equalized(source, run);
    case LensKind::SoftGlow:
        return COrton().Apply(source, StepOf<COrtonParams>(run));
    case LensKind::ToyCamera:
        return CLomo().Apply(source, StepOf<CLomoParams>(run));
    case LensKind::BlackAndWhite:
        return CChannelMixer().Apply(source, StepOf<CChannelMixerParams>(run));
    case LensKind::Sepia:
        return CColorize().Apply(source, StepOf<CColorizeParams>(run));
    case LensKind::AutoLevels:
        return IP_AutoLevels(source, {}, progress);
    case LensKind::None:
        break;
    }
    return {};
}

} // namespace orv
