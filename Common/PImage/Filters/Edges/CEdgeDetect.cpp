#include "Common/PImage/Filters/Edges/CEdgeDetect.h"

#include "Common/PImage/Filters/Edges/CConvolve.h"

namespace orv {

CEdgeDetect::CEdgeDetect()
    : CImageFilter({FormatBGR24})
{
}

CDIBPtr CEdgeDetect::Run(const CDIBPtr& source, const CFilterParams& params)
{
    auto step = StepOf<CConvolveParams>(params);
    step.m_matrix = {1, 1, 1, 1, -8, 1, 1, 1, 1};
    return CConvolve().Apply(source, step);
}

} // namespace orv
