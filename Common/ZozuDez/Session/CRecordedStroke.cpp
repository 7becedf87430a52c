#include "Common/ZozuDez/Session/CRecordedStroke.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Undo/CUndoRedoOpChangeDIB.h"

namespace orv {

CRecordedStroke::CRecordedStroke(CEditHistory& history)
    : m_history(history)
    , m_token(history.OpenStep())
{
    const EditState state = EditState::Of(history.GetPicture());
    if (!m_token || state.GetTargetPixels().IsEmpty()) {
        m_token.reset();
        return;
    }
    const int index = state.document.GetSelectedLayerIndex();
    m_layerId = state.document.Find(index)->GetId();
    m_pArchive = state.document.Find(index)->GetArchive();
    m_target = state.GetTarget();
    m_stroke.emplace(history.GetPicture().GetLayerManager(), index, m_target);
}

bool CRecordedStroke::Commit(CUndoRedoParamChangeDIB record)
{
    if (!m_stroke || !*m_token)
        return false;
    record.imageSize = m_stroke->GetRect().size();
    record.area = m_stroke->GetTouchedArea();
    CPixelSquares before = m_stroke->Finish();
    m_stroke.reset();
    m_token.reset();
    if (before.IsEmpty())
        return false;
    IUndoRedoStateCB& picture = m_history.GetPicture();
    record.layer = picture.GetLayerManager()->IndexOfLayer(m_layerId);
    record.target = m_target;
    m_history.AddOperation(
        record, std::make_unique<CUndoRedoOpChangeDIB>(picture, m_layerId, m_target, std::move(before), m_pArchive));
    return true;
}

} // namespace orv
