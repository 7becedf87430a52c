#include "Common/ZozuDez/Undo/CUndoRedoOpContainer.h"

namespace orv {

Result<> CUndoRedoOpContainer::Execute(UndoDirection direction)
{
    const bool isUndo = direction == UndoDirection::Undo;
    const auto child = [&](size_t turn) { return m_children[isUndo ? m_children.size() - 1 - turn : turn].get(); };
    for (size_t turn = 0; turn < m_children.size(); ++turn)
        if (Result<> done = child(turn)->Execute(direction); !done) {
            // What the way back needs has just left the document and is still in memory.
            while (turn > 0)
                (void)child(--turn)->Execute(isUndo ? UndoDirection::Redo : UndoDirection::Undo);
            return done;
        }
    return {};
}

CacheDIBs CUndoRedoOpContainer::GetCacheDIBs() const
{
    CacheDIBs all;
    for (const auto& child : m_children)
        std::ranges::move(child->GetCacheDIBs(), std::back_inserter(all));
    return all;
}

EditActions CUndoRedoOpContainer::GetActions() const
{
    EditActions all = IUndoRedoOperation::GetActions();
    for (const auto& child : m_children)
        std::ranges::move(child->GetActions(), std::back_inserter(all));
    return all;
}

QTransform CUndoRedoOpContainer::GetGeometry() const
{
    QTransform all;
    for (const auto& child : m_children)
        all *= child->GetGeometry();
    return all;
}

bool CUndoRedoOpContainer::KeepsPicture() const
{
    return std::ranges::all_of(m_children, [](const auto& child) { return child->KeepsPicture(); });
}

} // namespace orv
