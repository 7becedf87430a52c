#include "Common/ZozuDez/Session/CDocumentWork.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Session/CUndoStep.h"
#include "Common/ZozuDez/Undo/CUndoRedoCacheManager.h"

namespace orv {

std::optional<EditState> CDocumentWork::Prepare()
{
    if (!m_history.PrepareStep())
        return {};
    return EditState::Of(m_history.GetPicture());
}

bool CDocumentWork::Start(std::shared_ptr<const IUndoRedoParams> record, Change change, Ended ended)
{
    std::optional<EditState> state = Prepare();
    if (!state)
        return false;
    const auto work = [this, record, change, state = std::make_shared<EditState>(std::move(*state))](
                          CPreviewWorker::Job& job) -> std::function<void()> {
        if (!change(*state, job))
            return {};
        m_cache.WaitUntilSettled(); // with a slow disk, a series of steps would pile up in memory
        return [this, record, state] { Commit(*record, std::move(*state)); };
    };
    return m_worker.Run(record->name, work, std::move(ended));
}

void CDocumentWork::Commit(const IUndoRedoParams& record, EditState result)
{
    CUndoStep step(m_history);
    if (!step.IsOpen())
        return;
    // Guides are no steps, and may have been moved meanwhile.
    const QTransform geometry = result.geometry;
    result.document.guidelines = MapGuidelines(step.GetStateBefore().document.guidelines, geometry);
    std::move(result).PutInto(m_history.GetPicture());
    step.Commit(record, geometry);
}

} // namespace orv
