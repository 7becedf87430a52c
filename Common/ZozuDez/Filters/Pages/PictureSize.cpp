#include "Common/ZozuDez/Filters/Pages/PictureSize.h"

#include "Common/ZozuDez/Filters/FilterDescription.h"

namespace orv {

CDIBPtr WithResolution(const CDIBPtr& result, const FilterCall& call, double pixelsPerInch)
{
    const int perMetre = qRound(pixelsPerInch / 0.0254);
    if (result && result != call.source && perMetre > 0)
        result->SetResolution(perMetre, perMetre);
    return result;
}

} // namespace orv
