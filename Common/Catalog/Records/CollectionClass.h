// CollectionClassBase: records in the order in which they were added, found by a key that each has once.
//
//     CollectionClass<CDBKeywordRec> keywords;
//     for (const CDBKeywordRec& keyword : keywords)
//         ...
#pragma once

#include <concepts>
#include <cstdint>
#include <memory>
#include <unordered_map>
#include <vector>

template<class Key, class Rec>
class CollectionClassBase {
    using Records = std::vector<std::unique_ptr<Rec>>;

    template<class Base, class Value>
    struct Iterator : Base {
        using value_type = Rec;
        using reference = Value&;
        using pointer = Value*;
        reference operator*() const { return **static_cast<const Base&>(*this); }
        pointer operator->() const { return &**this; }
    };

public:
    CollectionClassBase() = default;
    CollectionClassBase(CollectionClassBase&&) noexcept = default;
    CollectionClassBase& operator=(CollectionClassBase&&) noexcept = default;
    CollectionClassBase(const CollectionClassBase& other) requires std::copy_constructible<Rec> : m_index(other.m_index)
    {
        m_records.reserve(other.m_records.size());
        for (const auto& record : other.m_records)
            m_records.push_back(std::make_unique<Rec>(*record));
    }
    CollectionClassBase& operator=(const CollectionClassBase& other) requires std::copy_constructible<Rec>
    {
        return *this = CollectionClassBase(other);
    }

    // False when the key is taken; the record then stays the caller's.
    bool Add(const Key& key, std::unique_ptr<Rec>&& record)
    {
        if (!m_index.try_emplace(key, m_records.size()).second)
            return false;
        m_records.push_back(std::move(record));
        return true;
    }
    bool Add(const Key& key, Rec record) { return Add(key, std::make_unique<Rec>(std::move(record))); }

    [[nodiscard]] Rec* Find(const Key& key)
    {
        const auto found = m_index.find(key);
        return found == m_index.end() ? nullptr : m_records[found->second].get();
    }
    [[nodiscard]] const Rec* Find(const Key& key) const { return const_cast<CollectionClassBase*>(this)->Find(key); }
    [[nodiscard]] bool Contains(const Key& key) const { return m_index.contains(key); }

    [[nodiscard]] size_t GetCount() const { return m_records.size(); }
    [[nodiscard]] bool IsEmpty() const { return m_records.empty(); }
    [[nodiscard]] Rec& GetAt(size_t position) { return *m_records[position]; }
    [[nodiscard]] const Rec& GetAt(size_t position) const { return *m_records[position]; }

    void RemoveAll()
    {
        m_index.clear();
        m_records.clear();
    }

    // Hands out all records and is empty afterwards.
    [[nodiscard]] Records Take()
    {
        m_index.clear();
        return std::exchange(m_records, {});
    }

    auto begin() { return Iterator<typename Records::iterator, Rec>{m_records.begin()}; }
    auto end() { return Iterator<typename Records::iterator, Rec>{m_records.end()}; }
    auto begin() const { return Iterator<typename Records::const_iterator, const Rec>{m_records.begin()}; }
    auto end() const { return Iterator<typename Records::const_iterator, const Rec>{m_records.end()}; }

private:
    std::unordered_map<Key, size_t> m_index; // positions in m_records
    Records m_records;
};

template<class Rec>
using CollectionClass = CollectionClassBase<int64_t, Rec>;
