#include "Common/PImage/Filters/Edges/CEdgeDetect.h"

#include "Common/PImage/Filters/Edges/CConvolve.h"
#include "Common/PImage/Private/FilterTools.h"

namespace orv {

CEdgeDetect::CEdgeDetect()
    : CImageFilter({FormatBGR24})
{
}

CDIBPtr CEdgeDetect::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const int asked = static_cast<const CEdgeDetectParams&>(params).m_spacing;
    auto step = StepOf<CConvolveParams>(params);
    step.m_spacing = asked > 0 ? asked : LineWidth(*source);
    const int weight = asked > 0 ? 1 : 3; // a drawing is to be seen
    step.m_matrix.assign(9, weight);
    step.m_matrix[4] = -8 * weight;
    return CConvolve().Apply(source, step);
}

} // namespace orv
