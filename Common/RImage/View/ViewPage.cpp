#include "Common/RImage/View/ViewPage.h"

#include "Common/PImage/Geometry.h"

namespace orv {

ViewPage Turned(ViewPage page, int degrees)
{
    if (degrees == 0)
        return page;
    if (degrees % 180)
        page.nativeSize.transpose();
    page.dib = page.isComplete && page.dib ? IP_Rotate90(page.dib, degrees) : CDIBPtr();
    page.decoded = page.dib ? page.dib->GetRect() : QRect();
    return page;
}

} // namespace orv
