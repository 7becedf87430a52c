// The mask that a person drew for a filter, with a gradient and strokes: stored, and drawn again at any size.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/ZozuDez/Session/Selective/CSelectiveAdjustmentInstructions.h"

namespace orv {

class CXMLNode;

// Smart strokes keep to the edges of `picture`. Empty without memory.
[[nodiscard]] CDIBPtr DrawMask(const CSelectiveAdjustmentInstructions& mask, QSize size, const CDIBPtr& picture);

void SaveDrawnMask(const CSelectiveAdjustmentInstructions& mask, CXMLNode& parent);
// Null, and true, when there is none. A damaged stroke is left out.
[[nodiscard]] bool LoadDrawnMask(const CXMLNode& parent, SAInstructionsPtr& mask);

} // namespace orv
