// How CEMMultiLayerManager's functions take its lock.
#pragma once

#include "Common/LayerEngine/CEMMultiLayerManager.h"

namespace orv {

// Holds the lock. Changes nest; when the outermost ends, it lets go and tells of it.
class CEMMultiLayerManager::CChange {
public:
    explicit CChange(CEMMultiLayerManager* document)
        : m_document(*document)
    {
        m_document.m_lock.lock();
        ++m_document.m_openChanges;
    }
    ~CChange()
    {
        const bool isOutermost = --m_document.m_openChanges == 0;
        m_document.m_lock.unlock();
        if (isOutermost)
            Q_EMIT m_document.Changed();
    }
    CChange(const CChange&) = delete;
    CChange& operator=(const CChange&) = delete;

private:
    CEMMultiLayerManager& m_document;
};

template<typename Answer, typename Question>
Answer CEMMultiLayerManager::Ask(int index, Answer otherwise, const Question& question) const
{
    const std::lock_guard guard(m_lock);
    const CEMLayer* layer = m_state.Find(index);
    return layer ? Answer(std::invoke(question, *layer)) : otherwise;
}

} // namespace orv
