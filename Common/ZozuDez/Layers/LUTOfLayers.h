// A colour table (LUT) of what the visible adjustment layers do to colours. Those that look at neighbours, such as a
// blur, and the vignette can't be part of one.
#pragma once

#include "Common/PImage/Colour/ColorLUT.h"

class QWidget;

namespace orv {

class CEditMgr;
struct DocumentState;

// Not valid when no layer takes part, or for want of memory.
[[nodiscard]] ColorLUT MakeLUTOfLayers(const DocumentState& document, int size);
void SaveLayersAsLUT(QWidget* owner, const CEditMgr& session);

} // namespace orv
