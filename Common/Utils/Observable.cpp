#include "Common/Utils/Observable.h"

#include <algorithm>

namespace orv {

void Observable::Attach(Observer* observer)
{
    std::lock_guard lock(m_lock);
    m_observers.push_back(observer);
}

bool Observable::Detach(Observer* observer)
{
    std::lock_guard lock(m_lock);
    const auto found = std::find(m_observers.begin(), m_observers.end(), observer);
    if (!observer || found == m_observers.end())
        return false;
    if (m_notifying > 0)
        *found = nullptr;
    else
        m_observers.erase(found);
    return true;
}

void Observable::DetachAll()
{
    std::lock_guard lock(m_lock);
    if (m_notifying > 0)
        std::fill(m_observers.begin(), m_observers.end(), nullptr);
    else
        m_observers.clear();
}

void Observable::Notify(const UpdateType* notification)
{
    std::lock_guard lock(m_lock);
    ++m_notifying;
    const size_t count = m_observers.size(); // the list may grow meanwhile
    for (size_t i = 0; i < count; ++i)
        if (Observer* observer = m_observers[i])
            observer->Update(this, notification);
    if (--m_notifying == 0)
        std::erase(m_observers, nullptr);
}

void Observable::Notify(Notification code)
{
    const UpdateType notification(code);
    Notify(&notification);
}

} // namespace orv
