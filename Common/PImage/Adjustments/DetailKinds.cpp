#include "Common/PImage/Adjustments/AdjustmentKinds.h"
#include "Common/PImage/Adjustments/Private/KindHelpers.h"
#include "Common/PImage/Effects/Detail/CD2DEffectClarity.h"
#include "Common/PImage/Effects/Detail/CD2DEffectDehaze.h"
#include "Common/PImage/Effects/Detail/CD2DEffectDenoise.h"
#include "Common/PImage/Effects/Detail/CD2DEffectDirectionalBlur.h"
#include "Common/PImage/Effects/Detail/CD2DEffectSkinTune.h"
#include "Common/PImage/Effects/Detail/CD2DEffectUnsharpMask.h"

namespace orv {

namespace {

using DenoiseMethod = CD2DEffectDenoise::Method;

EffectPtr MakeDirectionalBlur(float deviation, int angleDegrees)
{
    auto effect = std::make_shared<CD2DEffectDirectionalBlur>();
    effect->SetStandardDeviation(deviation);
    effect->SetAngle(float(angleDegrees % 360));
    return effect;
}

} // namespace

auto CAdjustmentLayerSharpenSettings::ListFields() -> Fields
{
    return {{u"Strength", &m_strength}, {u"Radius", &m_radius}, {u"Threshold", &m_threshold}, {u"Detail", &m_detail}};
}

EffectPtr CAdjustmentLayerSharpenSettings::MakeEffect(const CAdjustmentRenderParams& params) const
{
    auto effect = std::make_shared<CD2DEffectUnsharpMask>();
    effect->SetStrength(Percent(m_strength));
    effect->SetRadius(float(m_radius) * params.scale);
    effect->SetThreshold(Percent(m_threshold));
    effect->SetDetail(float(m_detail));
    return effect;
}

auto CAdjustmentLayerClaritySettings::ListFields() -> Fields
{
    return {{u"Clarity", &m_clarity}, {u"Orton", &m_orton}, {u"SoftLight", &m_softLight},
        {u"TonalWidth", &m_tonalWidth}, {u"EnhancedEdgeProcessing", &m_enhancedEdgeProcessing}, {u"Radius", &m_radius}};
}

EffectPtr CAdjustmentLayerClaritySettings::MakeEffect(const CAdjustmentRenderParams&) const
{
    auto effect = std::make_shared<CD2DEffectClarity>();
    effect->SetClarity(Percent(m_clarity));
    effect->SetOrton(Percent(m_orton));
    effect->SetSoftLight(Percent(m_softLight));
    effect->SetTonalWidth(Percent(m_tonalWidth));
    effect->SetEnhancedEdgeProcessing(m_enhancedEdgeProcessing != 0);
    effect->SetRadius(float(m_radius) * 0.0001F + 0.0005F);
    return effect;
}

auto CAdjustmentLayerDehazeSettings::ListFields() -> Fields
{
    return {{u"Amount", &m_amount}};
}

EffectPtr CAdjustmentLayerDehazeSettings::MakeEffect(const CAdjustmentRenderParams&) const
{
    auto effect = std::make_shared<CD2DEffectDehaze>();
    effect->SetAmount(m_amount);
    return effect;
}

auto CAdjustmentLayerSkinTuneSettings::ListFields() -> Fields
{
    return {{u"Smoothing", &m_smoothing}, {u"Glow", &m_glow}, {u"Radius", &m_radius}};
}

EffectPtr CAdjustmentLayerSkinTuneSettings::MakeEffect(const CAdjustmentRenderParams&) const
{
    auto effect = std::make_shared<CD2DEffectSkinTune>();
    effect->SetSmoothing(m_smoothing);
    effect->SetGlow(m_glow);
    effect->SetRadius(CD2DEffectSkinTune::RadiusOfSlider(m_radius));
    return effect;
}

auto CAdjustmentLayerDenoiseSettings::ListFields() -> Fields
{
    return {{u"LumaAmount", &m_lumaAmount}, {u"LumaStrength", &m_lumaStrength, NotInCommands, 2},
        {u"ColorAmount", &m_colorAmount}, {u"TonalRange", &m_tonalRange, NotInCommands, 2},
        {u"TonalFrequency", &m_tonalFrequency, NotInCommands, 2}, {u"Method", &m_method, NotInCommands, 2}};
}

// Commands, and elements of version 1, were made when this was the only method.
void CAdjustmentLayerDenoiseSettings::ReadParameters(const CEITCCXMLParser& command)
{
    m_method = int(DenoiseMethod::NonLocalMeans);
    CAdjustmentLayerSettings::ReadParameters(command);
}

bool CAdjustmentLayerDenoiseSettings::ReadValues(const CXMLNode& element)
{
    m_method = int(DenoiseMethod::NonLocalMeans);
    return CAdjustmentLayerSettings::ReadValues(element) && m_method >= 0
        && m_method <= int(DenoiseMethod::Frequencies);
}

EffectPtr CAdjustmentLayerDenoiseSettings::MakeEffect(const CAdjustmentRenderParams& params) const
{
    auto effect = std::make_shared<CD2DEffectDenoise>();
    effect->SetLumaSigma(m_lumaAmount);
    effect->SetLumaStrength(m_lumaStrength);
    effect->SetColorSigma(m_colorAmount);
    effect->SetNoiseRange(m_tonalRange);
    effect->SetNoiseScale(m_tonalFrequency);
    effect->SetMethod(DenoiseMethod(m_method));
    effect->SetScale(params.scale);
    return effect;
}

auto CAdjustmentLayerBlurSettings::ListFields() -> Fields
{
    return {{u"Radius", &m_radius}, {u"Angle", &m_angle}, {u"blurType", &m_blurType, u"BlurType"}};
}

EffectPtr CAdjustmentLayerBlurSettings::MakeEffect(const CAdjustmentRenderParams& params) const
{
    const float deviation = float(m_radius) * params.scale;
    if (m_blurType != Gaussian)
        return m_blurType == Directional ? MakeDirectionalBlur(deviation, m_angle) : nullptr;
    auto effect = std::make_shared<CD2DEffectGaussianBlur>();
    effect->SetStandardDeviation(deviation);
    return effect;
}

auto CAdjustmentLayerDirectionalBlurSettings::ListFields() -> Fields
{
    return {{u"Strength", &m_strength}, {u"Angle", &m_angle}};
}

EffectPtr CAdjustmentLayerDirectionalBlurSettings::MakeEffect(const CAdjustmentRenderParams& params) const
{
    return MakeDirectionalBlur(float(m_strength) * params.scale, m_angle);
}

} // namespace orv
