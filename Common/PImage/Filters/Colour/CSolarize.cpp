#include "Common/PImage/Filters/Colour/CSolarize.h"

#include "Common/PImage/Private/FilterRows.h"

namespace orv {

CSolarize::CSolarize()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CSolarize::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto& wanted = static_cast<const CSolarizeParams&>(params);
    const int most = MostOf(*source), threshold = std::clamp(wanted.m_threshold, 0, 255) * (most / 255);
    return MapColours(*source, params, [most, threshold, turnsBright = wanted.m_solarize](Rgb colour) {
        const int mean = (colour.red + colour.green + colour.blue) / 3;
        const bool isTurned = turnsBright ? mean > threshold : mean < threshold;
        return isTurned ? Rgb{most - colour.red, most - colour.green, most - colour.blue} : colour;
    });
}

} // namespace orv
