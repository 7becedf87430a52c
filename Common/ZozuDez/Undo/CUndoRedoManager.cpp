#include "Common/ZozuDez/Undo/CUndoRedoManager.h"

#include "Common/ZozuDez/Undo/CUndoRedoCacheManager.h"

namespace orv {

CUndoRedoManager::CUndoRedoManager(CUndoRedoCacheManager& cache)
    : m_cache(cache)
{
}

CUndoRedoManager::~CUndoRedoManager()
{
    m_cache.Forget(this);
}

void CUndoRedoManager::AddOperation(UndoOperationPtr operation)
{
    static std::atomic<uint64_t> s_lastStateId;
    m_steps.resize(size_t(m_position));
    if (m_steps.empty() || !m_steps.back().operation->MergeWith(*operation))
        m_steps.push_back({std::move(operation)});
    m_steps.back().stateId = ++s_lastStateId;
    m_position = GetCount();
    Announce();
}

void CUndoRedoManager::StopMerging()
{
    if (m_position > 0)
        m_steps[size_t(m_position) - 1].operation->StopMerging();
}

Result<> CUndoRedoManager::Step(int count)
{
    const int start = m_position, goal = int(std::clamp<int64_t>(int64_t(start) + count, 0, GetCount()));
    size_t broughtBack = 0;
    Result<> result;
    while (result && m_position != goal) {
        const bool isUndo = goal < m_position;
        IUndoRedoOperation& operation = *m_steps[size_t(m_position - isUndo)].operation;
        result = operation.Execute(isUndo ? UndoDirection::Undo : UndoDirection::Redo);
        if (result)
            m_position += isUndo ? -1 : 1;
        if (!result || m_position == goal)
            continue;
        // A long way would bring the whole history into memory, faster than the cache can put it away.
        for (const CacheDIBPtr& buffer : operation.GetCacheDIBs())
            broughtBack += buffer->GetByteSize();
        if (broughtBack > m_cache.GetBudget()) {
            m_cache.WaitUntilSettled();
            broughtBack = 0;
        }
        OfferPixels();
    }
    if (m_position != start)
        Announce();
    return result;
}

Result<> CUndoRedoManager::GoToPosition(int position)
{
    if (position < 0)
        position += GetCount() + 1;
    return position < 0 || position > GetCount() ? Result<>() : Step(position - m_position);
}

void CUndoRedoManager::ClearRedo()
{
    m_steps.resize(size_t(m_position));
    Announce();
}

void CUndoRedoManager::Reset()
{
    m_position = 0;
    ClearRedo();
}

std::vector<UndoOperationPtr> CUndoRedoManager::TakeUndoOperations()
{
    std::vector<UndoOperationPtr> done;
    for (int i = 0; i < m_position; ++i)
        done.push_back(std::move(m_steps[size_t(i)].operation));
    Reset();
    return done;
}

const IUndoRedoOperation& CUndoRedoManager::GetOperation(int index) const
{
    return *m_steps.at(size_t(index)).operation;
}

QString CUndoRedoManager::GetUndoName() const
{
    return m_position > 0 ? GetOperation(m_position - 1).GetName() : QString();
}

QString CUndoRedoManager::GetRedoName() const
{
    return m_position < GetCount() ? GetOperation(m_position).GetName() : QString();
}

QStringList CUndoRedoManager::GetUndoNames() const
{
    QStringList names;
    for (int i = m_position - 1; i >= 0; --i)
        names << GetOperation(i).GetName();
    return names;
}

QStringList CUndoRedoManager::GetRedoNames() const
{
    QStringList names;
    for (int i = m_position; i < GetCount(); ++i)
        names << GetOperation(i).GetName();
    return names;
}

EditActions CUndoRedoManager::GetAllActions() const
{
    EditActions all;
    for (int i = 0; i < m_position; ++i)
        std::ranges::move(GetOperation(i).GetActions(), std::back_inserter(all));
    return all;
}

uint64_t CUndoRedoManager::GetStateId() const
{
    return m_position > 0 ? m_steps[size_t(m_position) - 1].stateId : 0;
}

std::vector<uint64_t> CUndoRedoManager::GetStateIds() const
{
    std::vector<uint64_t> ids;
    for (int i = 0; i < m_position; ++i)
        ids.push_back(m_steps[size_t(i)].stateId);
    return ids;
}

uint64_t CUndoRedoManager::GetPictureId() const
{
    int last = m_position;
    while (last > 0 && GetOperation(last - 1).KeepsPicture())
        --last;
    return last > 0 ? m_steps[size_t(last) - 1].stateId : 0;
}

void CUndoRedoManager::OfferPixels()
{
    CacheDIBs nearestFirst;
    for (int away = 0; away < GetCount(); ++away)
        for (const int index : {m_position - 1 - away, m_position + away})
            if (index >= 0 && index < GetCount())
                std::ranges::move(GetOperation(index).GetCacheDIBs(), std::back_inserter(nearestFirst));
    m_cache.Start(this, nearestFirst);
}

void CUndoRedoManager::Announce()
{
    OfferPixels();
    Q_EMIT Changed();
}

} // namespace orv
