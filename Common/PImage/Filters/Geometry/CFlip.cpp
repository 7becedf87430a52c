#include "Common/PImage/Filters/Geometry/CFlip.h"

#include "Common/PImage/Geometry.h"

namespace orv {

CFlip::CFlip()
    : CImageFilter({FormatGray1, FormatPalette1, FormatGray4, FormatPalette4, FormatGray8, FormatPalette8, FormatGray16,
        FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CFlip::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CFlipParams>(params);
    return IP_Flip(source, wanted.m_horizontal, wanted.m_vertical, params.ProgressFunction());
}

} // namespace orv
