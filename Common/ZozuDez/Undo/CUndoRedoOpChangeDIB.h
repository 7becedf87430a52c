// CUndoRedoOpChangeDIB: a stroke: two patches of one layer's image or mask, before and after.
#pragma once

#include "Common/LayerEngine/CLiveStroke.h"
#include "Common/ZozuDez/Undo/IUndoRedoOperation.h"
#include "Common/ZozuDez/Undo/IUndoRedoStateCB.h"

namespace orv {

class CUndoRedoOpChangeDIB : public IUndoRedoOperation {
public:
    // `archive` is what the layer had before the stroke ended it.
    CUndoRedoOpChangeDIB(IUndoRedoStateCB& session, uint64_t layerId, EditTarget target, const StrokePatches& patches,
        std::shared_ptr<const CEMLayerArchive> archive);

    Result<> Execute(UndoDirection direction) override;
    [[nodiscard]] CacheDIBs GetCacheDIBs() const override { return {m_before, m_after}; }

private:
    IUndoRedoStateCB& m_session;
    uint64_t m_layerId;
    EditTarget m_target;
    QPoint m_at;
    CacheDIBPtr m_before, m_after;
    std::shared_ptr<const CEMLayerArchive> m_pArchive;
};

} // namespace orv
