#include "Common/PImage/Filters/Artistic/CBlinds.h"

#include "Common/PImage/Private/AngledLineSet.h"

namespace orv {

CBlinds::CBlinds()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CBlinds::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CBlindsParams>(params);
    const int period = std::max(int(wanted.m_width * 0.001 * source->GetDiagonal()), 1);
    const Rgb colour = ToRgb(wanted.m_color, MostOf(*source));
    // The slats keep their places in a preview: there, the line that ends each is less than a pixel.
    const double whole
        = std::max(std::floor(wanted.m_width * 0.001 * source->GetDiagonal() / wanted.m_pixelScale), 1.0);
    const double spacing = wanted.m_pixelScale == 1 ? period + 1 : (whole + 1) * wanted.m_pixelScale;
    return MapLines(source, wanted.m_angle, params.ProgressFunction(), [&](PixelLine& line) {
        const auto cover
            = float(std::clamp(std::fmod(line.index, spacing) / period + (wanted.m_opacity - 50) * 0.01, 0.0, 1.0));
        for (Rgb& pixel : line.to)
            pixel = Mix(pixel, colour, cover);
    });
}

} // namespace orv
