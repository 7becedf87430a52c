#include "Common/ZozuDez/Session/Selective/CSelectiveAdjustmentInstructions.h"

#include "Common/PImage/Drawing/CGradientField.h"
#include "Common/PImage/Drawing/ShapeInstructions.h"

namespace orv {

CDIBPtr DrawGradient(const GradientCursorInfo& from, QSize size)
{
    CGradientInstructions gradient(from.isRadial);
    gradient.Points = {from.start, from.end, from.radialStart, from.radialEnd};
    gradient.Reverse = from.invertRadial;
    gradient.Feathering = from.radialFeathering;
    gradient.Squareness = from.radialSquareness;
    return CreateGradientMask(gradient, size);
}

} // namespace orv
