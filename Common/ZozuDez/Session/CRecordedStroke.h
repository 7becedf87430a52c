// CRecordedStroke: a stroke on the selected layer's image or mask that ends as one step of the history.
//
//     CRecordedStroke stroke(session.History());
//     if (CLiveStroke* live = stroke.Live())
//         live->Put(dab, at);
//     stroke.Commit(record); // or it is taken back
#pragma once

#include "Common/LayerEngine/CLiveStroke.h"
#include "Common/ZozuDez/Undo/UndoRecords.h"

namespace orv {

class CEditHistory;

class CRecordedStroke {
public:
    explicit CRecordedStroke(CEditHistory& history);

    // Null when there is nothing to draw on, while the session is busy, and after Commit.
    [[nodiscard]] CLiveStroke* Live() { return m_stroke ? &*m_stroke : nullptr; }
    [[nodiscard]] EditTarget GetTarget() const { return m_target; }

    // Fills in layer, target, area and size. False when nothing was drawn.
    bool Commit(CUndoRedoParamChangeDIB record);

private:
    CEditHistory& m_history;
    std::shared_ptr<const bool> m_token;
    uint64_t m_layerId = 0;
    EditTarget m_target = EditTarget::Image;
    std::shared_ptr<const CEMLayerArchive> m_pArchive;
    std::optional<CLiveStroke> m_stroke;
};

} // namespace orv
