#include "Common/PImage/Filters/Distortion/CBathroomWindow.h"

#include "Common/PImage/Private/Rearrange.h"

namespace orv {

CBathroomWindow::CBathroomWindow()
    : CImageFilter({FormatGray8, FormatGray16, FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CBathroomWindow::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CBathroomWindowParams>(params);
    return RearrangeLines(*source, !wanted.m_horizontal, params, [&](int place, int count) {
        const double half = std::max(count * wanted.m_privacy / 100.0, 1.0);
        return place + int(std::floor(std::fmod(place, 2 * half) - half));
    });
}

} // namespace orv
