#include "Common/PImage/Filters/Nature/CWater.h"

#include "Common/PImage/Private/FilterTools.h"

namespace orv {

CWater::CWater()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CWater::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CWaterParams>(params);
    const int line = int(wanted.m_mirrorPos * 0.01 * source->GetHeight()), most = MostOf(*source);
    return MapPixels(*source, params, [&](int y) {
        int row = y, darker = 0;
        if (y <= line) {
            // Towards the water line the waves are further away: lower and closer together.
            const double far = y > 0 ? double(y) / line : 0, crowd = wanted.m_vPerspective * far / wanted.m_vWavelength;
            double ripple = y > 0 ? std::sin(y / wanted.m_pixelScale * crowd * crowd) * wanted.m_vAmplitude / far : 0;
            const double from = 2 * line - y - ripple * wanted.m_pixelScale;
            ripple = from < 0 || from > source->GetHeight() ? 0 : ripple;
            row = std::clamp(2 * line - y - int(ripple * wanted.m_pixelScale), 0, source->GetHeight() - 1);
            darker = 20 + std::max(int(wanted.m_lighting * ripple * far / std::max(wanted.m_vAmplitude, 1)), 0);
        }
        return
            [&, row, darker](int x, Rgb) { return Lighter(ColourAt(*source, x, row), -darker * (most / 255), most); };
    });
}

} // namespace orv
