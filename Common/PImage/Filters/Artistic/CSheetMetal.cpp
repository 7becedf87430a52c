#include "Common/PImage/Filters/Artistic/CSheetMetal.h"

#include "Common/PImage/Filters/Colour/CPosterize.h"
#include "Common/PImage/Pixels/SmoothDIBBits.h"
#include "Common/PImage/Private/AngledLineSet.h"

namespace orv {

CSheetMetal::CSheetMetal()
    : CImageFilter({FormatBGR24})
{
}

CDIBPtr CSheetMetal::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CSheetMetalParams>(params);
    const int radius = std::clamp(int(float(wanted.m_rounding) * wanted.m_pixelScale + 0.5F), 1, 248);
    const CDIBPtr soft = Intermediate(
        source, "soft", {double(radius)}, [&] { return SmoothDIBBits(*source, radius, PartOf(params, 0, 0.5)); });
    auto tones = StepOf<CPosterizeParams>(params, 0.5, 0.6);
    tones.m_numLevels = wanted.m_detail;
    return MapLines(CPosterize().Apply(soft, tones), wanted.m_angle, PartOf(params, 0.6, 1), [&](PixelLine& line) {
        // A run of one tone, with the pixel that ends it, is bent like a tube or a groove.
        for (int first = 0, last = 1; last < line.Length(); first = last + 1, last = first + 1) {
            for (const int tone = LumaOf(line.from[size_t(first)]);
                 last + 1 < line.Length() && LumaOf(line.from[size_t(last)]) == tone;)
                ++last;
            for (int step = first; step <= last; ++step) {
                const float outward = std::abs(float(2 * step - first - last)) / float(last - first);
                Rgb& pixel = line.to[size_t(step)];
                pixel = Mix(pixel, ToRgb(wanted.m_metalColor), wanted.m_indented ? outward : 1 - outward);
            }
        }
    });
}

} // namespace orv
