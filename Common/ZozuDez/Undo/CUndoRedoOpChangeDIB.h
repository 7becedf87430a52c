// CUndoRedoOpChangeDIB: a stroke on one layer's image or mask. Holds only the squares that it touched.
#pragma once

#include "Common/LayerEngine/CEMLayer.h"
#include "Common/LayerEngine/CPixelSquares.h"
#include "Common/ZozuDez/Undo/IUndoRedoOperation.h"
#include "Common/ZozuDez/Undo/IUndoRedoStateCB.h"

namespace orv {

class CUndoRedoOpChangeDIB : public IUndoRedoOperation {
public:
    // `archive` is what the layer had before the stroke ended it.
    CUndoRedoOpChangeDIB(IUndoRedoStateCB& session, uint64_t layerId, EditTarget target, CPixelSquares before,
        std::shared_ptr<const CEMLayerArchive> archive);

    Result<> Execute(UndoDirection direction) override;
    [[nodiscard]] CacheDIBs GetCacheDIBs() const override { return m_buffers; }

private:
    void Hold(CPixelSquares squares);

    IUndoRedoStateCB& m_session;
    uint64_t m_layerId;
    EditTarget m_target;
    CPixelSquares m_squares; // without their buffers
    CacheDIBs m_buffers;
    std::shared_ptr<const CEMLayerArchive> m_pArchive; // of the other side, as the squares
};

} // namespace orv
