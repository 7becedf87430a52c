#include "Common/PImage/Filters/Distortion/CShift.h"

#include "Common/PImage/Pixels/CDice.h"
#include "Common/PImage/Private/AngledLineSet.h"

namespace orv {

CShift::CShift()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CShift::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CShiftParams>(params);
    const double unit = 0.0003 * source->GetDiagonal(), reach = wanted.m_strength * unit / 2,
                 width = std::max(wanted.m_width * unit, 1.0);
    return SlideLines(source, wanted.m_angle, wanted.m_useOriginalColor ? std::nullopt : std::optional(wanted.m_color),
        params.ProgressFunction(),
        [&](int line) { return int(CDice(wanted.m_randomSeed, int(line / width)).Between(-reach, reach)); });
}

} // namespace orv
