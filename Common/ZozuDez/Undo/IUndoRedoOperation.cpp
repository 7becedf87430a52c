#include "Common/ZozuDez/Undo/IUndoRedoOperation.h"

namespace orv {

EditActions IUndoRedoOperation::GetActions() const
{
    return m_action ? EditActions{m_action} : EditActions();
}

void IUndoRedoOperation::Describe(const IUndoRedoParams& record, std::shared_ptr<CEditAction> action)
{
    m_name = record.name;
    m_layer = record.layer;
    m_keepsPicture = record.KeepsPicture();
    m_action = std::move(action);
    if (const std::optional<int> key = record.GetMergeKey())
        m_mergeKey.emplace(typeid(record), *key);
}

bool IUndoRedoOperation::MergeWith(IUndoRedoOperation& next)
{
    if (!m_mergeKey || m_mergeKey != next.m_mergeKey || m_layer != next.m_layer || !Absorb(next))
        return false;
    m_name = next.m_name;
    m_action = next.m_action;
    return true;
}

} // namespace orv
