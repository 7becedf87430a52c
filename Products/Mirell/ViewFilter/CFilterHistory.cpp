#include "Products/Mirell/ViewFilter/CFilterHistory.h"

void CFilterHistory::Remember(CHistoryItem shown)
{
    m_back.push_back(std::move(shown));
    m_forward.clear();
}

CHistoryItem CFilterHistory::Go(Items& from, Items& to, const CHistoryItem& shown)
{
    CHistoryItem item = std::move(from.back());
    from.pop_back();
    to.push_back(shown);
    return item;
}

const CHistoryItem* CFilterHistory::FindLast(const std::function<bool(const CHistoryItem&)>& fits) const
{
    const auto found = std::find_if(m_back.rbegin(), m_back.rend(), fits);
    return found != m_back.rend() ? &*found : nullptr;
}

void CFilterHistory::Keep(const std::function<bool(CHistoryItem&)>& stays)
{
    for (Items* const items : {&m_back, &m_forward}) {
        Items kept;
        for (CHistoryItem& item : *items)
            if (stays(item))
                kept.push_back(std::move(item));
        *items = std::move(kept);
    }
}
