// CLayerMove: one move of layers, texts or selected pixels, from the first drag to the step that it becomes.
//
// While it is open the move tool changes the document itself: it restores archives, sets transforms and lifts pixels
// into an attached layer. None of that touches a pixel for good; ending without a Commit takes it all back.
#pragma once

#include "Common/ZozuDez/Session/CUndoStep.h"

namespace orv {

class CLayerMove {
public:
    explicit CLayerMove(CEditHistory& history);

    [[nodiscard]] bool IsOpen() const { return m_step.IsOpen(); }

    // The selected part of the selected layer, to be moved by itself; it leaves a hole, and that grey in the mask.
    [[nodiscard]] bool LiftSelection(uint8_t grey);

    enum class Outcome { Recorded, Unmoved, Failed }; // the last two leave the document as it was
    Outcome ApplyMoveToolTransforms();

private:
    [[nodiscard]] bool DropLiftedPixels(int index);

    IUndoRedoStateCB& m_picture;
    CUndoStep m_step;
    uint8_t m_grey = 0;
};

} // namespace orv
