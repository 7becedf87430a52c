#include "Common/PImage/Filters/Edges/CTopography.h"

#include "Common/PImage/Filters/Edges/CContours.h"

namespace orv {

CTopography::CTopography()
    : CImageFilter({FormatBGR24})
{
}

CDIBPtr CTopography::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CTopographyParams>(params);
    auto contours = StepOf<CContoursParams>(params);
    contours.m_pixelScale = wanted.m_pixelScale;
    contours.m_rounding = wanted.m_rounding;
    contours.m_lines = wanted.m_numLines;
    contours.m_justOutline = true;
    return CContours().Apply(source, contours);
}

} // namespace orv
