#include "Common/PImage/Filters/Edges/CPencil.h"

#include "Common/PImage/Filters/Colour/CNegative.h"
#include "Common/PImage/Filters/Edges/CConvolve.h"

namespace orv {

CPencil::CPencil()
    : CImageFilter({FormatBGR24})
{
}

CDIBPtr CPencil::Run(const CDIBPtr& source, const CFilterParams& params)
{
    return CNegative().Apply(
        CConvolve().Apply(source, StepOf<CConvolveParams>(params, 0, 0.8)), StepOf<CNegativeParams>(params, 0.8, 1));
}

} // namespace orv
