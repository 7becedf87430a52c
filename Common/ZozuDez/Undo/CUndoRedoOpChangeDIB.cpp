#include "Common/ZozuDez/Undo/CUndoRedoOpChangeDIB.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"

namespace orv {

CUndoRedoOpChangeDIB::CUndoRedoOpChangeDIB(IUndoRedoStateCB& session, uint64_t layerId, EditTarget target,
    const StrokePatches& patches, std::shared_ptr<const CEMLayerArchive> archive)
    : m_session(session)
    , m_layerId(layerId)
    , m_target(target)
    , m_at(patches.area.topLeft())
    , m_before(KeepPixels(patches.before))
    , m_after(KeepPixels(patches.after))
    , m_pArchive(std::move(archive))
{
}

Result<> CUndoRedoOpChangeDIB::Execute(UndoDirection direction)
{
    const bool isUndo = direction == UndoDirection::Undo;
    const Result<CDIBPtr> patch = GetKeptPixels(isUndo ? m_before : m_after);
    if (!patch)
        return tl::unexpected(patch.error());
    CEMMultiLayerManager& document = *m_session.GetLayerManager();
    bool isWritten = false;
    document.ChangeLayer(document.IndexOfLayer(m_layerId), [&](CEMLayer& layer) {
        layer.DiscardRestoredArchive();
        isWritten = layer.WritePatch(m_target, *patch, m_at);
        if (isWritten && isUndo)
            layer.SetArchive(m_pArchive);
    });
    return isWritten ? Result<>() : Failure("no memory to copy a layer");
}

} // namespace orv
