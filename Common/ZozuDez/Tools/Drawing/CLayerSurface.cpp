#include "Common/ZozuDez/Tools/Drawing/CLayerSurface.h"

#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/Commands/CEditSelection.h"

namespace orv {

CLayerSurface::CLayerSurface(CEditMgr& session)
    : m_session(session)
    , m_stroke(session.History())
    , m_pLive(m_stroke.Live())
{
}

bool CLayerSurface::Commit(
    const QString& name, std::shared_ptr<const DrawingInstruction> instruction, const BrushEffectSettings& effect)
{
    if (!m_pLive || std::exchange(m_pLive, nullptr)->GetTouchedArea().isEmpty())
        return true;
    CUndoRedoParamChangeDIB record(name, -1);
    record.rendering = m_session.Selection().GetRenderingParams();
    record.instruction = std::move(instruction);
    record.effect = effect;
    return m_stroke.Commit(std::move(record));
}

} // namespace orv
