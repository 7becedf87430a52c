#include "Common/PImage/Filters/Looks/EffectFilters.h"

#include "Common/PImage/Effects/Colour/ColourEffects.h"
#include "Common/PImage/Effects/Colour/TableEffects.h"
#include "Common/PImage/Effects/Detail/CD2DEffectDehaze.h"
#include "Common/PImage/Effects/Detail/CD2DEffectSkinTune.h"

namespace orv {

std::shared_ptr<CPixelEffect> MakeEffect(const CAddSolidColorParams& params)
{
    auto effect = std::make_shared<CD2DEffectAddSolidColor>();
    effect->SetColor({params.m_color.red / 256.0F, params.m_color.green / 256.0F, params.m_color.blue / 256.0F});
    effect->SetAlpha(0.3F);
    return effect;
}

std::shared_ptr<CPixelEffect> MakeEffect(const CDehazeParams& params)
{
    auto effect = std::make_shared<CD2DEffectDehaze>();
    effect->SetAmount(params.m_amount);
    return effect;
}

std::shared_ptr<CPixelEffect> MakeEffect(const CSkinTuneParams& params)
{
    auto effect = std::make_shared<CD2DEffectSkinTune>();
    effect->SetSmoothing(params.m_smoothing);
    effect->SetGlow(params.m_glow);
    effect->SetRadius(CD2DEffectSkinTune::RadiusOfSlider(params.m_radius));
    if (!params.m_referenceSize.isEmpty())
        effect->SetImageSize(params.m_referenceSize);
    return effect;
}

std::shared_ptr<CPixelEffect> MakeEffect(const CColorLUTParams& params)
{
    auto effect = std::make_shared<CD2DEffect3DLUT>();
    effect->SetTable(CColourCube::FromData(params.m_extent0, params.m_data));
    return effect;
}

std::shared_ptr<CPixelEffect> MakeEffect(const CPhotoEffectParams& params)
{
    auto effect = std::make_shared<CD2DEffectPhotoEffect>();
    effect->SetEffectIndex(params.m_filter);
    return effect;
}

} // namespace orv
