#include "Common/PImage/Filters/Looks/COrton.h"

#include "Common/PImage/Filters/Tone/Levels.h"
#include "Common/PImage/Private/FilterTools.h"

namespace orv {

COrton::COrton()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr COrton::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<COrtonParams>(params);
    const CDIBPtr base = wanted.m_contrast > 0
        ? IP_ApplyLevels(source, {.m_contrast = wanted.m_contrast}, PartOf(params, 0, 0.2))
        : source;
    const double radius = std::max(source->GetDiagonal() * 0.1 * wanted.m_blurring, 1.0);
    const CDIBPtr soft = Intermediate(source, "soft", {radius, double(wanted.m_contrast)},
        [&] { return BlurredWhole(base, radius, PartOf(params, 0.2, 0.8)); });
    if (!base || !soft)
        return {};
    // Between the blend modes Overlay and Screen.
    const auto glowing
        = [most = float(MostOf(*source)), screened = float(wanted.m_brightness) / 255](int sharp, int blurred) {
              const float below = float(sharp) / most, above = float(blurred) / most, dark = (1 - below) * (1 - above);
              const float overlay = below < 0.5F ? 2 * below * above : 1 - 2 * dark;
              return int((overlay + (1 - dark - overlay) * screened) * most + 0.5F);
          };
    return MapPixels(*base, StepOf<ProgressOnly>(params, 0.8, 1), [&](int y) {
        return [&, y](int x, Rgb colour) {
            const Rgb glow = ColourAt(*soft, x, y);
            return Rgb{
                glowing(colour.red, glow.red), glowing(colour.green, glow.green), glowing(colour.blue, glow.blue)};
        };
    });
}

} // namespace orv
