#include "Common/PImage/Filters/Colour/CRGB.h"

#include "Common/PImage/Private/FilterRows.h"

namespace orv {

CRGB::CRGB()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CRGB::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto& wanted = static_cast<const CRGBParams&>(params);
    const int most = MostOf(*source);
    const auto scaledBy = [most](int percent) {
        std::vector<int> table;
        for (int value = 0; value <= most; ++value)
            table.push_back(int(std::clamp(float(value) * (float(percent) * 0.01F + 1), 0.0F, float(most)) + 0.5F));
        return table;
    };
    const auto red = scaledBy(wanted.m_percentRed), green = scaledBy(wanted.m_percentGreen),
               blue = scaledBy(wanted.m_percentBlue);
    return MapColours(*source, params, [&](Rgb colour) {
        return Rgb{red[size_t(colour.red)], green[size_t(colour.green)], blue[size_t(colour.blue)]};
    });
}

} // namespace orv
