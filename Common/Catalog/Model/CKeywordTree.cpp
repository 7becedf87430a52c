#include "Common/Catalog/Model/CKeywordTree.h"

#include <QStringList>

#include <algorithm>

using namespace std::chrono_literals;

namespace {

constexpr auto LongestTrust = 3s; // other programs change the catalog without telling

qsizetype CountEqualNames(const QStringList& a, const QStringList& b)
{
    qsizetype count = 0;
    while (count < std::min(a.size(), b.size()) && a[count].compare(b[count], Qt::CaseInsensitive) == 0)
        ++count;
    return count;
}

} // namespace

void CKeywordTree::Insert(const CDBKeywordRec& keyword)
{
    if (m_idIndex.emplace(keyword.KW_ID, keyword).second)
        m_nameIndex.emplace(keyword.NAME.toCaseFolded(), keyword.KW_ID);
}

std::vector<int64_t> CKeywordTree::FindNamed(const QString& name) const
{
    std::vector<int64_t> ids;
    for (auto [each, end] = m_nameIndex.equal_range(name.toCaseFolded()); each != end; ++each)
        ids.push_back(each->second);
    return ids;
}

QStringList CKeywordTree::GetFullPath(int64_t id) const
{
    QStringList names; // never more than there are keywords: a damaged catalog may lead in a circle
    for (auto keyword = m_idIndex.find(id); keyword != m_idIndex.end() && names.size() < std::ssize(m_idIndex);
         keyword = m_idIndex.find(keyword->second.PRNT_ID))
        names.append(keyword->second.NAME);
    return names;
}

int64_t CKeywordTree::FindChild(int64_t parentID, const QString& name) const
{
    for (const int64_t id : FindNamed(name))
        if (m_idIndex.at(id).PRNT_ID == parentID)
            return id;
    return 0;
}

int64_t CKeywordTree::FindByPath(const QStringList& names) const
{
    int64_t best = 0;
    qsizetype bestDepth = 0;
    for (const int64_t id : FindNamed(names.value(0)))
        if (const QStringList path = GetFullPath(id);
            CountEqualNames(path, names) == names.size() && (best == 0 || path.size() < bestDepth)) {
            best = id;
            bestDepth = path.size();
        }
    return best;
}

QString CKeywordTree::GetDisplayPath(int64_t id) const
{
    const QStringList path = GetFullPath(id);
    qsizetype shared = 0;
    for (const int64_t other : FindNamed(path.value(0)))
        if (other != id)
            shared = std::max(shared, CountEqualNames(path, GetFullPath(other)));
    return path.mid(0, shared + 1).join(u'<');
}

const CKeywordTree& CKeywordTreeDBCache::Tree()
{
    if (!m_tree || std::chrono::steady_clock::now() - m_readAt > LongestTrust) {
        m_tree.emplace();
        for (const CDBKeywordTree& branch : m_read())
            for (const CDBKeywordRec& keyword : branch)
                m_tree->Insert(keyword);
        m_readAt = std::chrono::steady_clock::now();
    }
    return *m_tree;
}

void CKeywordTreeDBCache::OnAdded(const CDBKeywordRec& keyword)
{
    const std::lock_guard lock(m_lock);
    if (m_tree)
        m_tree->Insert(keyword);
}

void CKeywordTreeDBCache::Forget()
{
    const std::lock_guard lock(m_lock);
    m_tree.reset();
}
