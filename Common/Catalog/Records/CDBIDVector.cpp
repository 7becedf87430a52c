#include "Common/Catalog/Records/CDBIDVector.h"

#include <algorithm>
#include <unordered_map>

bool CDBIDVector::Contains(int64_t id) const
{
    return std::find(m_ids.begin(), m_ids.end(), id) != m_ids.end();
}

void CDBIDVector::IntersectWith(const CDBIDVector& other)
{
    IntersectWith(CDBIDSet(other.begin(), other.end()));
}

void CDBIDVector::IntersectWith(const CDBIDSet& ids)
{
    std::erase_if(m_ids, [&](int64_t id) { return !ids.contains(id); });
}

void CDBIDVector::RemoveIDs(const CDBIDVector& other)
{
    std::unordered_map<int64_t, size_t> count;
    for (const int64_t id : other)
        ++count[id];
    std::erase_if(m_ids, [&](int64_t id) {
        const auto found = count.find(id);
        return found != count.end() && found->second > 0 && found->second-- > 0;
    });
}

void CDBIDVector::Merge(const CDBIDVector& other)
{
    CDBIDSet present(m_ids.begin(), m_ids.end());
    for (const int64_t id : other) {
        if (present.insert(id).second)
            m_ids.push_back(id);
    }
}
