#include "Common/PImage/Filters/Looks/CGrunge.h"

#include "Common/PImage/Colour/Hsl.h"
#include "Common/PImage/Effects/Colour/ColourEffects.h"
#include "Common/PImage/Filters/FilterPictures.h"
#include "Common/PImage/Filters/Looks/LookSteps.h"
#include "Common/PImage/Private/FilterTools.h"
#include "Common/PImage/Scaling.h"

namespace orv {

using namespace Qt::StringLiterals;

CGrunge::CGrunge()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CGrunge::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CGrungeParams>(params);
    if (source->GetBitCount() < 24)
        return {};
    HarshLook look{50 * wanted.m_pixelScale, 1, wanted.m_color};
    if (wanted.m_color != 0) {
        const Rgb hue = HSLToRGB({WrapHue(float(wanted.m_color) / 100), 0.5F, 0.5F}, 65535);
        const auto tint = std::make_shared<CD2DEffectRGB>();
        tint->SetChanges({float(hue.red) / 65535, float(hue.green) / 65535, float(hue.blue) / 65535});
        look.pLastEffect = tint;
    }
    const CDIBPtr texture = Intermediate(source, "texture", {}, [&] {
        const CDIBPtr stored = Gray8Of(LoadFilterPicture(u"grunge.jpg"_s));
        return stored ? IP_Resize(stored, source->GetSize(), ResizeKind::Filtered, PartOf(params, 0, 0.2), IPR_BICUBIC)
                      : stored;
    });
    return texture
        ? LayLookOn(source, MakeHarsh(source, look, PartOf(params, 0.2, 0.85)), texture, 150, PartOf(params, 0.85, 1))
        : texture;
}

} // namespace orv
