// All tags anew from the rows, and the comparison of the tags with the rows.
#include "Common/XBase/Code4.h"
#include "Common/XBase/Private/KeySorter.h"
#include "Common/XBase/Private/Progress.h"
#include "Common/XBase/Private/Table.h"

#include <algorithm>
#include <atomic>
#include <future>
#include <thread>

namespace xbase::Private {

namespace {

// As many tags at a time as their entries fit into this much memory.
constexpr size_t s_memoryForEntries = 128 << 20;
constexpr size_t s_memoryOfEntry = 40;

constexpr size_t s_rowsWorthThreads = 5000;

std::atomic<int> s_rebuilds = 0;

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

// The sorted entries of every `stride`-th tag from `first` on. Several threads may do that for different tags.
void Table::SortKeys(size_t first, std::span<KeySorter> sorters, size_t stride, Progress* progress)
{
    ForEachRow([&](const char* bytes, uint32_t recNo) {
        const Row row{bytes, this};
        std::array<uint8_t, LongestKey> key; // NOLINT: written by MakeKey
        for (size_t i = 0; i < sorters.size(); i += stride) {
            const Tag& tag = m_tags[first + i];
            if (!tag.Holds(row))
                continue;
            tag.keyExpression->MakeKey(&row, key.data());
            sorters[i].Add(key.data(), recNo);
        }
        constexpr uint32_t step = 1024;
        if (progress && recNo % step == 0)
            progress->Add(step);
    });
    for (size_t i = 0; i < sorters.size(); i += stride)
        sorters[i].Sort();
}

// Answers false when a unique tag has a key twice; both entries are there then.
bool Table::BuildTags(size_t first, size_t end, Progress& progress)
{
    std::vector<KeySorter> sorters;
    bool readsMemos = false; // that only one thread can do
    for (size_t i = first; i < end; ++i) {
        const Tag& tag = m_tags[i];
        sorters.emplace_back(tag.tree->Format()).Reserve(m_storage->header.rowCount);
        readsMemos |= tag.keyExpression->ReadsMemos() || (tag.filterExpression && tag.filterExpression->ReadsMemos());
    }
    const size_t threads = readsMemos || m_storage->header.rowCount < s_rowsWorthThreads
        ? 1
        : std::clamp<size_t>(std::thread::hardware_concurrency(), 1, std::min<size_t>(sorters.size(), 4));
    std::vector<std::future<void>> helpers;
    for (size_t i = 1; i < threads; ++i)
        helpers.push_back(std::async(
            std::launch::async, [&, i] { SortKeys(first + i, std::span(sorters).subspan(i), threads, nullptr); }));
    SortKeys(first, sorters, threads, &progress);
    for (auto& helper : helpers)
        helper.get();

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
