#include "Common/ZozuDez/Session/CUndoStep.h"

#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Undo/CUndoRedoOpDocument.h"

namespace orv {

CUndoStep::CUndoStep(CEditHistory& history)
    : m_history(history)
    , m_token(history.OpenStep())
{
    if (m_token)
        m_before = EditState::Of(history.GetPicture());
}

void CUndoStep::Commit(const IUndoRedoParams& record, const QTransform& geometry)
{
    if (!IsOpen())
        return;
    m_token.reset();
    EditState after = EditState::Of(m_history.GetPicture());
    after.geometry = geometry;
    auto operation = std::make_unique<CUndoRedoOpDocument>(m_history.GetPicture(), std::exchange(m_before, {}), after);
    m_history.AddOperation(record, std::move(operation));
}

void CUndoStep::Cancel()
{
    if (!IsOpen())
        return;
    m_token.reset();
    std::exchange(m_before, {}).PutInto(m_history.GetPicture());
}

} // namespace orv
