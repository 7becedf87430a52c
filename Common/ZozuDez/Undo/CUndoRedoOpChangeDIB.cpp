#include "Common/ZozuDez/Undo/CUndoRedoOpChangeDIB.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"

namespace orv {

CUndoRedoOpChangeDIB::CUndoRedoOpChangeDIB(IUndoRedoStateCB& session, uint64_t layerId, EditTarget target,
    CPixelSquares before, std::shared_ptr<const CEMLayerArchive> archive)
    : m_session(session)
    , m_layerId(layerId)
    , m_target(target)
    , m_pArchive(std::move(archive))
{
    Hold(std::move(before));
}

void CUndoRedoOpChangeDIB::Hold(CPixelSquares squares)
{
    m_buffers.clear();
    for (CDIBPtr& buffer : squares.TakeBuffers())
        m_buffers.push_back(KeepPixels(std::move(buffer)));
    m_squares = std::move(squares);
}

Result<> CUndoRedoOpChangeDIB::Execute(UndoDirection)
{
    std::vector<CDIBPtr> buffers;
    for (const CacheDIBPtr& kept : m_buffers) {
        Result<CDIBPtr> buffer = kept->Get();
        if (!buffer)
            return tl::unexpected(buffer.error());
        buffers.push_back(std::move(*buffer));
    }
    CPixelSquares other = m_squares;
    other.SetBuffers(std::move(buffers));

    CEMMultiLayerManager& document = *m_session.GetLayerManager();
    bool isWritten = false;
    document.ChangeLayer(document.IndexOfLayer(m_layerId), [&](CEMLayer& layer) {
        layer.DiscardRestoredArchive();
        const auto archive = layer.GetArchive();
        CPixelSquares present = other.KeepSame(layer.GetPixels(m_target).GetVersion());
        isWritten
            = !present.IsEmpty() && layer.ChangePixels(m_target, other.GetBounds(), [&other](const CDIBPtr& pixels) {
                  other.CopyTo(pixels, pixels->GetRect());
                  return true;
              });
        if (!isWritten)
            return;
        Hold(std::move(present));
        layer.SetArchive(std::exchange(m_pArchive, archive));
    });
    return isWritten ? Result<>() : Failure("no memory to copy a layer");
}

} // namespace orv
