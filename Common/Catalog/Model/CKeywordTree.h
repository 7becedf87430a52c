// CKeywordTree: the keywords of a catalog in memory, to be found by id, name and path. A value.
//
// A path names the keyword first, then what it belongs to: "Dog<Animals". The case of letters never counts.
#pragma once

#include "Common/Catalog/Records/TreeRecords.h"

#include <chrono>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <unordered_map>

class CKeywordTree {
public:
    void Insert(const CDBKeywordRec& keyword);

    // 0: there is none. Parent 0 is the top.
    [[nodiscard]] int64_t FindChild(int64_t parentID, const QString& name) const;
    // The path needn't reach the top. Of several that fit, the one nearest to the top.
    [[nodiscard]] int64_t FindByPath(const QStringList& names) const;

    // The name, and as much of the path as tells it from other keywords of that name. Empty for an unknown one.
    [[nodiscard]] QString GetDisplayPath(int64_t id) const;

private:
    [[nodiscard]] QStringList GetFullPath(int64_t id) const;
    [[nodiscard]] std::vector<int64_t> FindNamed(const QString& name) const;

    std::unordered_map<int64_t, CDBKeywordRec> m_idIndex;
    std::multimap<QString, int64_t> m_nameIndex; // by the folded name
};

// Keeps the tree between questions: a scan asks for every keyword of every picture. Any thread but the window's.
class CKeywordTreeDBCache {
public:
    explicit CKeywordTreeDBCache(std::function<std::vector<CDBKeywordTree>()> read)
        : m_read(std::move(read))
    {
    }

    // The question runs under the cache's lock, and changes no keywords.
    template<class Question>
    auto Ask(const Question& question)
    {
        const std::lock_guard lock(m_lock);
        return question(Tree());
    }

    void OnAdded(const CDBKeywordRec& keyword);
    void Forget(); // after any other change

private:
    const CKeywordTree& Tree();

    const std::function<std::vector<CDBKeywordTree>()> m_read;
    std::mutex m_lock; // guards the two below
    std::optional<CKeywordTree> m_tree;
    std::chrono::steady_clock::time_point m_readAt;
};
