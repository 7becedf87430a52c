// A selection or a layer's mask from the tones and colours that a person chooses in a dialog. One step.
#pragma once

class QWidget;

namespace orv {

class CEditMgr;

enum class TargetingResult {
    Selection, // of the picture as it is seen
    LayerMask, // of the selected layer's pixels; for a text or an adjustment, of what lies below it
};

void RunPixelTargeting(QWidget* owner, CEditMgr& session, TargetingResult result);

} // namespace orv
