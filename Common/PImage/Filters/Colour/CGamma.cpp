#include "Common/PImage/Filters/Colour/CGamma.h"

#include "Common/PImage/Filters/Colour/ApplyCurve.h"

#include <cmath>

namespace orv {

CGamma::CGamma()
    : CImageFilter({FormatGray8, FormatPalette8, FormatGray16, FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CGamma::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const double gamma = static_cast<const CGammaParams&>(params).m_gamma;
    if (!(gamma > 0))
        return {};
    return ApplyCurve(
        source, [&](double value) { return std::pow(value, 1 / gamma); }, params.ProgressFunction());
}

} // namespace orv
