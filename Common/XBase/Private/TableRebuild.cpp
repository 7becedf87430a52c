// All tags anew from the rows, and the comparison of the tags with the rows.
#include "Common/XBase/Code4.h"
#include "Common/XBase/Private/KeySorter.h"
#include "Common/XBase/Private/Progress.h"
#include "Common/XBase/Private/Table.h"

#include <algorithm>
#include <atomic>
#include <thread>

namespace xbase::Private {

namespace {

// As many tags at a time as their entries fit into this much memory.
constexpr size_t s_memoryForEntries = 128 << 20;
constexpr size_t s_memoryOfEntry = 40;

std::atomic<int> s_rebuilds = 0;

void SortAll(std::vector<KeySorter>& sorters, size_t rowCount)
{
    std::atomic<size_t> next = 0;
    const auto work = [&] {
        for (size_t i = next++; i < sorters.size(); i = next++)
            sorters[i].Sort();
    };
    constexpr size_t worthThreads = 5000;
    const size_t processors = rowCount < worthThreads ? 1 : std::thread::hardware_concurrency();
    std::vector<std::jthread> helpers;
    for (size_t i = 1; i < std::min<size_t>({sorters.size(), processors, 4}); ++i)
        helpers.emplace_back(work);
    work();
}

} // namespace

int Table::CountRebuilds()
{
    return s_rebuilds;
}

int Table::Rebuild()
{
    ++s_rebuilds;
    m_indexIsTorn = m_storage->IsAlone();
    m_storage->BeginRebuild();
    try {
        m_index->Restart(m_storage->indexHead);
        for (const Tag& tag : m_tags)
            Store(m_index->Change(tag.tree->HeaderOffset()) + offsetof(TagHeader, firstFree), uint32_t{0});

        const size_t rowCount = m_storage->header.rowCount;
        const size_t tagsAtATime = std::clamp<size_t>(s_memoryForEntries / (s_memoryOfEntry * (rowCount + 1)), 2, 64);
        Progress progress(
            m_engine->settings.progress, m_alias, (m_tags.size() + tagsAtATime - 1) / tagsAtATime * rowCount);
        bool isUnique = true;
        for (size_t first = 0; first < m_tags.size(); first += tagsAtATime)
            isUnique &= BuildTags(first, std::min(first + tagsAtATime, m_tags.size()), progress);
        if (m_memos)
            FindEndOfMemos();

        m_index->Write();
        m_storage->EndRebuild();
        m_indexIsTorn = false;
        m_rebuildStatus = isUnique ? Done : DuplicateKey;
    } catch (...) {
        m_index->Discard();
        m_storage->CancelRebuild();
        throw;
    }
    return m_rebuildStatus;
}

// Answers false when a unique tag has a key twice; both entries are there then.
bool Table::BuildTags(size_t first, size_t end, Progress& progress)
{
    std::vector<KeySorter> sorters;
    for (size_t i = first; i < end; ++i)
        sorters.emplace_back(m_tags[i].tree->Format());
    ForEachRow([&](const char* bytes, uint32_t recNo) {
        const Row row{bytes, this};
        std::array<uint8_t, LongestKey> key; // NOLINT: written by MakeKey
        for (size_t i = first; i < end; ++i) {
            if (!m_tags[i].Holds(row))
                continue;
            m_tags[i].keyExpression->MakeKey(&row, key.data());
            sorters[i - first].Add(key.data(), recNo);
        }
        constexpr uint32_t step = 1024;
        if (recNo % step == 0)
            progress.Add(step);
    });
    SortAll(sorters, m_storage->header.rowCount);

    bool isUnique = true;
    for (size_t i = first; i < end; ++i) {
        const Tag& tag = m_tags[i];
        const auto length = static_cast<size_t>(tag.tree->Format().length);
        TreeBuilder builder(*tag.tree, m_storage->header.rowCount);
        std::array<uint8_t, LongestKey> before; // NOLINT: written before it is read
        bool hasBefore = false;
        sorters[i - first].ForEach([&](Key key, uint32_t recNo) {
            if (tag.unique != 0) {
                isUnique &= !hasBefore || std::memcmp(before.data(), key.data(), length) != 0;
                std::memcpy(before.data(), key.data(), length);
                hasBefore = true;
            }
            builder.Add(key, recNo);
        });
        builder.Finish();
    }
    return isUnique;
}

void Table::FindEndOfMemos()
{
    uint32_t last = 0;
    ForEachRow([&](const char* row, uint32_t) {
        for (const Column& column : m_columns)
            if (column.IsMemo())
                last = std::max(last, MemoNumber(column, row));
    });
    const uint32_t blocks = m_memos->BlocksOf(last);
    m_memos->SetNextFree(blocks > 0 ? last + blocks : 0);
    if (m_storage->IsWritable())
        m_memos->WriteHeader();
}

int Table::Reindex()
{
    if (const int status = StoreChanges(); status != Done)
        return status;
    return Answer([&] { return Rebuild(); });
}

void Table::Verify()
{
    m_storage->Consistently([&] {
        for (const Tag& tag : m_tags) {
            const auto wrong = [&](uint32_t recNo, const char* what) {
                throw Failure(IndexDamaged, "The tag " + tag.name + what + std::to_string(recNo));
            };
            std::vector<bool> isThere(m_storage->header.rowCount + size_t{1});
            std::array<uint8_t, LongestKey> expected; // NOLINT: written by MakeKey
            tag.tree->Verify([&](Key key, uint32_t recNo) {
                if (recNo == 0 || recNo >= isThere.size() || isThere[recNo])
                    wrong(recNo, " has a wrong entry for row ");
                isThere[recNo] = true;
                const Row row{RowAt(recNo), this};
                tag.keyExpression->MakeKey(&row, expected.data());
                if (!tag.Holds(row) || !std::ranges::equal(key, Key(expected.data(), key.size())))
                    wrong(recNo, " has a wrong key for row ");
            });
            ForEachRow([&](const char* bytes, uint32_t recNo) {
                if (!isThere[recNo] && tag.Holds({bytes, this}))
                    wrong(recNo, " has no entry for row ");
            });
        }
        return Done;
    });
}

} // namespace xbase::Private
