#include "Common/PImage/Filters/Colour/CWhiteBalanceTintTemp.h"

#include "Common/PImage/Effects/Colour/ColourEffects.h"

namespace orv {

CWhiteBalanceTintTemp::CWhiteBalanceTintTemp()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CWhiteBalanceTintTemp::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CWhiteBalanceTintTempParams>(params);
    CD2DEffectWhiteBalance effect;
    effect.SetInput(0, std::make_shared<CDIBSource>(source));
    effect.SetTemperatureOffset(wanted.m_temp);
    effect.SetTintOffset(wanted.m_tint);
    effect.SetStrength(wanted.m_strength);
    return source->GetBitCount() < 24 ? CDIBPtr() : RenderEffectToDIB(effect, *source, params.ProgressFunction());
}

} // namespace orv
