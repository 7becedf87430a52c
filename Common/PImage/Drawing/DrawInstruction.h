// The one renderer of drawing instructions: what follows the hand, what stays, and what an action draws again.
#pragma once

#include "Common/PImage/Drawing/CBrushStroke.h"

#include <QTransform>

namespace orv {

class CFillInstructions;
class DrawingInstruction;

// A shape or a gradient on a part of a picture of that size, at any scale. The selection, if any, has the patch's size.
void PaintInstruction(CDIB& patch, const QTransform& toPatch, QSize picture, const DrawingInstruction& instruction,
    const CDIBPtr& selection);

struct PaintedPart {
    QRect area;     // empty: nothing is to be painted
    CDIBPtr pixels; // empty with an area: it was stopped, or there is no memory
};
[[nodiscard]] PaintedPart PaintFill(
    const CDIBPtr& picture, const CFillInstructions& fill, const CDIBPtr& selection, const Progress& progress = {});

// Of any kind. False without memory and when stopped.
bool DrawInstruction(IPaintSurface& surface, const DrawingInstruction& instruction,
    const BrushSurroundings& surroundings = {}, const Progress& progress = {});

} // namespace orv
