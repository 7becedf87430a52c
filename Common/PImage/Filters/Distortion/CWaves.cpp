#include "Common/PImage/Filters/Distortion/CWaves.h"

#include "Common/PImage/Private/AngledLineSet.h"

namespace orv {

CWaves::CWaves()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CWaves::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CWavesParams>(params);
    const double length = double(wanted.m_waveLength) * wanted.m_pixelScale,
                 height = double(wanted.m_amplitude) * wanted.m_pixelScale;
    return SlideLines(source, wanted.m_angle, wanted.m_useOriginalColor ? std::nullopt : std::optional(wanted.m_color),
        params.ProgressFunction(), [&](int line) { return int(std::lround(std::sin(line / length) * height)); });
}

} // namespace orv
