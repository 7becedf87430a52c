#include "Common/PImage/Filters/Edges/CCrayonDrawing.h"

#include "Common/PImage/Filters/Colour/CNegative.h"
#include "Common/PImage/Filters/Edges/CSobel.h"

namespace orv {

CCrayonDrawing::CCrayonDrawing()
    : CImageFilter({FormatBGR24})
{
}

CDIBPtr CCrayonDrawing::Run(const CDIBPtr& source, const CFilterParams& params)
{
    return CNegative().Apply(
        CSobel().Apply(source, StepOf<CSobelParams>(params, 0, 0.8)), StepOf<CNegativeParams>(params, 0.8, 1));
}

} // namespace orv
