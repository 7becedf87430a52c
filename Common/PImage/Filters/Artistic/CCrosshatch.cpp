#include "Common/PImage/Filters/Artistic/CCrosshatch.h"

#include "Common/PImage/Filters/Edges/CConvolve.h"

namespace orv {

CCrosshatch::CCrosshatch()
    : CImageFilter({FormatBGR24})
{
}

CDIBPtr CCrosshatch::Run(const CDIBPtr& source, const CFilterParams& params)
{
    auto step = StepOf<CConvolveParams>(params);
    step.m_matrix = {1, 0, -1, 0, 1, //
        0, 0, 1, 0, 0,               //
        -1, 1, 1, 1, -1,             //
        0, 0, 1, 0, 0,               //
        1, 0, -1, 0, 1};
    return CConvolve().Apply(source, step);
}

} // namespace orv
