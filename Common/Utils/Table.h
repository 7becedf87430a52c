// Table and STable: lists of pointers to objects, which they own when told so.
//
// For objects that live on the heap and are shared with lists that don't own them (columns, tile rows, entries).
// Texts stand in a QStringList, plain values in a std::vector.
#pragma once

#include <algorithm>
#include <functional>
#include <utility>
#include <vector>

namespace orv {

// P is T* or a counted handle. Empty elements are never stored.
template<typename T, typename P = T*>
class Table {
public:
    Table() = default;
    virtual ~Table() { ReleaseAll(); }

    // The copy shares the elements and owns none.
    Table(const Table& other)
        : m_items(other.m_items)
    {
    }
    Table& operator=(const Table& other)
    {
        if (this != &other) {
            ReleaseAll();
            m_items = other.m_items;
            m_owns = false;
        }
        return *this;
    }

    // Owned elements are released with delete unless there is a callback.
    void SetOwns(bool owns) { m_owns = owns; }
    [[nodiscard]] bool Owns() const { return m_owns; }
    void SetRelease(std::function<void(P)> release) { m_release = std::move(release); }

    [[nodiscard]] int GetCount() const { return static_cast<int>(m_items.size()); }
    [[nodiscard]] bool IsEmpty() const { return m_items.empty(); }
    [[nodiscard]] P GetAt(int index) const { return IsIndex(index) ? m_items[static_cast<size_t>(index)] : P(); }

    void Add(P item) { InsertAt(GetCount(), std::move(item)); }
    void InsertAt(int index, P item) // 0 to count; elsewhere nothing happens
    {
        if (item && index >= 0 && index <= GetCount())
            m_items.insert(m_items.begin() + index, std::move(item));
    }
    void RemoveAt(int index)
    {
        if (!IsIndex(index))
            return;
        P item = std::move(m_items[static_cast<size_t>(index)]);
        m_items.erase(m_items.begin() + index);
        Release(item);
    }
    void RemoveAll()
    {
        ReleaseAll();
        m_items.clear();
    }

    [[nodiscard]] auto begin() const { return m_items.begin(); }
    [[nodiscard]] auto end() const { return m_items.end(); }

protected:
    std::vector<P> m_items;

private:
    [[nodiscard]] bool IsIndex(int index) const { return index >= 0 && index < GetCount(); }
    void Release(P& item)
    {
        if (!m_owns)
            return;
        if (m_release)
            m_release(item);
        else if constexpr (std::is_pointer_v<P>)
            delete item;
    }
    void ReleaseAll()
    {
        for (P& item : m_items)
            Release(item);
    }

    bool m_owns = false;
    std::function<void(P)> m_release;
};

// Kept in ascending order of the elements' own less-than; equal ones in the order in which they came.
template<typename T, typename P = T*>
class STable : public Table<T, P> {
public:
    int Add(P item) // answers where the element ended up, -1 for an empty one
    {
        if (!item)
            return -1;
        auto& items = this->m_items;
        const auto place
            = std::upper_bound(items.begin(), items.end(), item, [](const P& a, const P& b) { return *a < *b; });
        const auto index = static_cast<int>(place - items.begin()); // before the list moves in memory
        items.insert(place, std::move(item));
        return index;
    }
};

} // namespace orv
