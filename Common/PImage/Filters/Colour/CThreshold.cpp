#include "Common/PImage/Filters/Colour/CThreshold.h"

#include "Common/PImage/Private/FilterTools.h"

namespace orv {

CThreshold::CThreshold()
    : CImageFilter({FormatGray8, FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CThreshold::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CThresholdParams>(params);
    const bool keeps = wanted.m_keepColors;
    const int most = MostOf(*source), level = wanted.m_threshold;
    if (source->GetBitCount() == 8)
        return MakeRows(*source, params, [&](int y, uint8_t* to) {
            const uint8_t* from = source->GetScanLine(y);
            std::transform(from, from + source->GetWidth(), to, [=](uint8_t value) {
                return value <= level ? 0 : keeps ? value : 255;
            });
        });
    return MapColours(*source, params, [=, end = (level + 1) * (most / 255)](Rgb colour) {
        return MeanOf(colour) < end ? Rgb() : keeps ? colour : Rgb{most, most, most};
    });
}

} // namespace orv
