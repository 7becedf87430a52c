#include "Common/PImage/Filters/Blur/CLinearBlur.h"

#include "Common/PImage/Private/AngledLineSet.h"

namespace orv {

CLinearBlur::CLinearBlur()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CLinearBlur::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CLinearBlurParams>(params);
    const int window
        = std::max({int(float(wanted.m_strength) * wanted.m_pixelScale), std::min(wanted.m_strength, 2), 1});
    return MapLines(source, wanted.m_angle, params.ProgressFunction(), [&](PixelLine& line) {
        // From the end at which the window is shortest.
        const int way = -line.direction, first = way > 0 ? 0 : line.Length() - 1;
        int64_t red = 0, green = 0, blue = 0, cover = 0;
        // Colours count as far as they are opaque, so that nothing hidden bleeds in.
        const auto add = [&](int done, int times) {
            const Rgba& colour = line.from.data()[first + way * done];
            const int64_t weight = colour.alpha * times;
            red += colour.red * weight;
            green += colour.green * weight;
            blue += colour.blue * weight;
            cover += weight;
        };
        for (int done = 0; done < line.Length(); ++done) {
            add(done, 1);
            if (done >= window)
                add(done - window, -1);
            const auto mean = [cover](int64_t sum) { return int(double(sum) / double(cover) + 0.5); };
            if (cover > 0)
                static_cast<Rgb&>(line.to.data()[first + way * done]) = {mean(red), mean(green), mean(blue)};
        }
    });
}

} // namespace orv
