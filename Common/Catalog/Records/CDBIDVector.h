// CDBIDVector: ids of catalog records in the order in which they were added; the same id may occur twice.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <span>
#include <unordered_set>
#include <vector>

using CDBIDSet = std::unordered_set<int64_t>;

class CDBIDVector {
public:
    CDBIDVector() = default;
    CDBIDVector(std::initializer_list<int64_t> ids)
        : m_ids(ids)
    {
    }
    CDBIDVector(std::vector<int64_t> ids)
        : m_ids(std::move(ids))
    {
    }

    void Add(int64_t id) { m_ids.push_back(id); }
    void AddArray(std::span<const int64_t> ids) { m_ids.insert(m_ids.end(), ids.begin(), ids.end()); }
    void Append(const CDBIDVector& other) { AddArray(other.m_ids); }
    void Clear() { m_ids.clear(); }

    [[nodiscard]] size_t GetCount() const { return m_ids.size(); }
    [[nodiscard]] bool IsEmpty() const { return m_ids.empty(); }
    [[nodiscard]] int64_t GetAt(size_t index) const { return index < m_ids.size() ? m_ids[index] : 0; }
    [[nodiscard]] bool Contains(int64_t id) const;

    void IntersectWith(const CDBIDVector& other);
    void IntersectWith(const CDBIDSet& ids);
    void RemoveIDs(const CDBIDVector& other); // each id of `other` takes away one equal id
    void Merge(const CDBIDVector& other);     // appends what isn't there yet

    [[nodiscard]] auto begin() const { return m_ids.begin(); }
    [[nodiscard]] auto end() const { return m_ids.end(); }
    [[nodiscard]] const std::vector<int64_t>& Ids() const { return m_ids; }

    bool operator==(const CDBIDVector&) const = default;

private:
    std::vector<int64_t> m_ids;
};
