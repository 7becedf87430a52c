#include "Common/PImage/Filters/Colour/CDifference.h"

#include "Common/PImage/Alpha.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Private/FilterTools.h"

namespace orv {

CDIBPtr CDifference::Compute(const CDIBPtr& first, const CDIBPtr& second, const CDifferenceFilterParams& params)
{
    if (!first || !first->IsSameSize(second))
        return {};
    const auto wanted = Clamped<CDifferenceFilterParams>(params);
    const bool isDeep = first->Is16BitPerChannel() || second->Is16BitPerChannel(),
               isGray = first->IsGrayscale() && second->IsGrayscale();
    const PixelFormat format = isDeep ? FormatRGBA64 : FormatBGR24;
    const CDIBPtr one = IP_ConvertPixelFormat(first, format), other = IP_ConvertPixelFormat(second, format);
    if (!one || !other)
        return {};
    const auto apart = [&, most = MostOf(*one)](int a, int b, bool counts) {
        return counts || isGray ? std::min(std::abs(a - b) * wanted.m_gain, most) : 0;
    };
    const CDIBPtr result = MapPixels(*one, params, [&](int y) {
        return [&, y](int x, Rgb a) {
            const Rgb b = ColourAt(*other, x, y);
            return Rgb{apart(a.red, b.red, wanted.m_red), apart(a.green, b.green, wanted.m_green),
                apart(a.blue, b.blue, wanted.m_blue)};
        };
    });
    if (result && isDeep)
        IP_SetConstantAlpha(result, 1);
    return isGray ? GrayOf(result) : result;
}

} // namespace orv
