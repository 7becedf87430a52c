#include "Common/PImage/Filters/Colour/CGradientMap.h"

#include "Common/PImage/Effects/Colour/ColourEffects.h"

namespace orv {

CGradientMap::CGradientMap()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CGradientMap::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CGradientMapParams>(params);
    const auto colourOf = [](ColorQuad c) {
        return TileColour{float(c.red) / 255, float(c.green) / 255, float(c.blue) / 255};
    };
    CD2DEffectGradientMap effect;
    effect.SetInput(0, std::make_shared<CDIBSource>(source));
    effect.SetStartColor(colourOf(wanted.m_dark));
    effect.SetEndColor(colourOf(wanted.m_bright));
    return source->GetBitCount() < 24 ? CDIBPtr() : RenderEffectToDIB(effect, *source, params.ProgressFunction());
}

} // namespace orv
