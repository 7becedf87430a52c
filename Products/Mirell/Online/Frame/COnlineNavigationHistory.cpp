#include "Products/Mirell/Online/Frame/COnlineNavigationHistory.h"

void COnlineNavigationHistory::RecordVisit(const QString& folder)
{
    if (!m_back.isEmpty() && m_back.last() == folder)
        return;
    m_back << folder;
    m_forward.clear();
}

std::optional<QString> COnlineNavigationHistory::GoBack(const Exists& exists)
{
    while (CanGoBack()) {
        m_forward << m_back.takeLast();
        if (exists(m_back.last()))
            return m_back.last();
    }
    return {};
}

std::optional<QString> COnlineNavigationHistory::GoForward(const Exists& exists)
{
    while (CanGoForward()) {
        m_back << m_forward.takeLast();
        if (exists(m_back.last()))
            return m_back.last();
    }
    return {};
}
