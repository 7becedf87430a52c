// Rows that are added, changed, deleted and recalled.
#include "Common/XBase/Code4.h"
#include "Common/XBase/Private/Table.h"

#include <algorithm>
#include <chrono>
#include <cmath>

namespace xbase::Private {

namespace {

constexpr double s_largestId = 9'007'199'254'740'992; // 2^53: a double still counts in steps of one

struct DateTime { // as a field of type 7 has it
    int32_t day;
    int32_t milliseconds;
};

DateTime Now()
{
    using namespace std::chrono;
    constexpr int64_t unixEpoch = 2'440'588; // its Julian day
    const int64_t now = duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
    constexpr auto day = static_cast<int64_t>(MillisecondsOfDay);
    return {static_cast<int32_t>(unixEpoch + now / day), static_cast<int32_t>(now % day)};
}

} // namespace

// Runs `body` under the change lock. It answers Done when the change is to be stored.
template<typename Body>
int Table::Change(Body&& body)
{
    return Answer([&] {
        if (m_indexIsTorn)
            Rebuild();
        try {
            return TryChange(body);
        } catch (const Failure& failure) {
            if (failure.status != IndexDamaged)
                throw;
        }
        Rebuild(); // heals the index; whatever is wrong now is beyond us
        return TryChange(body);
    });
}

template<typename Body>
int Table::TryChange(Body&& body)
{
    struct Scope {
        Storage& storage;
        ~Scope() { storage.End(); }
    };
    m_storage->Begin();
    const Scope scope{*m_storage};
    const uint64_t indexVersion = m_index->Version();
    try {
        const int status = body();
        if (status != Done) {
            if (m_memos)
                m_memos->Cancelled();
            m_storage->Cancel();
            return status;
        }
        if (!m_storage->IsAlone())
            m_index->Write();
        if (m_memos)
            m_memos->WriteHeader();
        m_storage->Commit();
    } catch (...) {
        if (m_storage->IsAlone()) // its blocks are nowhere else
            m_indexIsTorn |= m_index->Version() != indexVersion;
        else
            m_index->Discard();
        if (m_memos)
            m_memos->Cancelled();
        m_storage->Cancel();
        throw;
    }
    if (m_memos)
        m_memos->Completed();
    ++m_changes;
    return Done;
}

// --- The buffer

void Table::Blank()
{
    TouchBuffer();
    std::ranges::copy(m_blank, m_buffer.begin());
    m_memoTexts.clear();
    for (size_t i = 0; i < m_columns.size(); ++i)
        if (m_columns[i].IsMemo())
            m_memoTexts.push_back({static_cast<int>(i), true, {}});
    m_changed = true;
}

int Table::AppendStart(bool keepMemos)
{
    const int status = StoreChanges();
    if (!m_storage)
        return NotOpened;
    if (keepMemos)
        TakeMemosAlong();
    else
        m_memoTexts.clear();
    TouchBuffer();
    m_buffer[0] = LiveRow;
    for (const Column& column : m_columns)
        if (column.IsMemo())
            SetMemoNumber(column, 0, m_buffer.data());
    m_recNo = 0;
    m_appending = true;
    m_changed = m_atEnd = m_atBegin = false;
    return status;
}

// The new row gets memos of its own with the contents of these.
void Table::TakeMemosAlong()
{
    for (size_t i = 0; i < m_columns.size(); ++i)
        if (m_columns[i].IsMemo())
            MemoOf(static_cast<int>(i));
    for (Memo& memo : m_memoTexts)
        memo.assigned = true;
}

// --- Storing

int Table::Append()
{
    if (!m_storage)
        return NotOpened;
    m_changed = false;
    const bool takesLock = !m_storage->IsAlone() && !m_allLocked && !m_appendLocked;
    if (takesLock) {
        if (const int status = LockAppend(); status != Done)
            return status;
    }

    const int status = Change([&] { return AddRow(); });
    const uint32_t recNo = m_storage->header.rowCount;
    if (status == Done)
        AdoptStored(recNo);
    uint64_t freed = takesLock ? 1 : 0;         // bytes from the append lock on
    if (status == Done && !HasRowLock(recNo)) { // so that a write may follow at once
        if (takesLock && m_lockedRow < recNo)
            freed += m_lockedRow; // one call for both
        else if (m_lockedRow != 0)
            m_storage->At(Storage::Data).Unlock(LockByte::Append + m_lockedRow);
        m_lockedRow = HoldRow(recNo) ? recNo : 0;
    }
    if (takesLock) {
        m_storage->At(Storage::Data).Unlock(LockByte::Append, freed);
        m_appendLocked = false;
    }
    return status;
}

// The buffer as one more row, under the change lock.
int Table::AddRow()
{
    DataHeader& header = m_storage->header;
    if (header.rowCount == UINT32_MAX - 1)
        throw Failure(RecordTooLong, "The table has reached its last row");
    const uint32_t recNo = header.rowCount + 1;
    TouchBuffer();
    m_buffer[0] = LiveRow;
    GiveId();
    StampRow(nullptr);
    StoreMemos(nullptr);
    if (CollectKeys(nullptr, recNo) != Done)
        return DuplicateKey;

    m_buffer.push_back(EndOfRows);
    const auto withoutEnd = [this](void*) { m_buffer.pop_back(); };
    const std::unique_ptr<void, decltype(withoutEnd)> end(this, withoutEnd);
    m_storage->WriteNew(Storage::Data, RowOffset(recNo), m_buffer.data(), m_buffer.size());
    header.rowCount = recNo;
    ApplyKeys(recNo);
    return Done;
}

int Table::AppendRows(size_t count, const std::function<void(size_t)>& fill)
{
    if (const int status = AppendStart(false); status != Done || count == 0)
        return status;
    const bool takesLock = !m_storage->IsAlone() && !m_allLocked && !m_appendLocked;
    if (takesLock) {
        if (const int status = LockAppend(); status != Done)
            return status;
    }

    int status = Done;
    for (size_t done = 0, added = 0; status == Done && done < count; done += added) {
        status = Change([&]() -> int {
            for (added = 0; done + added < count && (added == 0 || HasRoomForRow()); ++added) {
                const double nextId = m_storage->header.nextId;
                Blank();
                fill(done + added);
                m_changed = false;
                if (AddRow() == Done)
                    continue;
                if (added == 0)
                    return DuplicateKey;
                m_storage->header.nextId = nextId; // the rows before it are stored, then it is refused alone
                break;
            }
            return Done;
        });
    }
    if (status == Done)
        AdoptStored(m_storage->header.rowCount);
    if (takesLock) {
        m_storage->At(Storage::Data).Unlock(LockByte::Append);
        m_appendLocked = false;
    }
    return status;
}

// Whether the change under way can take one more row. It surely has to fit into the redo area: a kill must not cost the
// index. Alone there is no way back for the keys of the rows before it, and a change costs little.
bool Table::HasRoomForRow() const
{
    constexpr size_t mostBlocksOfTag = 6; // a leaf that is split, its neighbours, two above it, the tag's header
    return !m_storage->IsAlone() && Storage::FitsRedoArea(m_index->ChangedBlocks() + mostBlocksOfTag * m_tags.size());
}

int Table::Write(uint32_t recNo)
{
    if (!m_storage)
        return NotOpened;
    m_changed = false;
    if (recNo == 0)
        recNo = m_recNo;
    else if (recNo != m_recNo)
        TakeMemosAlong();

    const bool takesLock = !HasRowLock(recNo);
    if (takesLock && recNo != 0 && m_storage->IsWritable()) {
        if (m_engine && m_engine->settings.lockEnforce)
            return Answer([&]() -> int {
                throw Failure(LockRequired, "Row " + std::to_string(recNo) + " is written without its lock");
            });
        if (!m_engine || !m_engine->Patiently([&] { return HoldRow(recNo); }))
            return NotLocked;
    }
    const int status = Change([&]() -> int {
        if (recNo == 0 || recNo > m_storage->header.rowCount)
            throw Failure(NoRecord, "Writing without a current row");
        // Not the row as it was loaded: others may have changed it since.
        std::copy_n(RowAt(recNo), m_before.size(), m_before.data());
        TouchBuffer();
        StampRow(m_before.data());
        StoreMemos(m_before.data());
        if (CollectKeys(m_before.data(), recNo) != Done)
            return DuplicateKey;

        const auto [first, firstBefore] = std::ranges::mismatch(m_buffer, m_before);
        if (first != m_buffer.end()) {
            auto end = m_buffer.end();
            auto endBefore = m_before.end();
            while (*(end - 1) == *(endBefore - 1))
                --end, --endBefore;
            m_storage->Overwrite(Storage::Data, RowOffset(recNo) + static_cast<size_t>(first - m_buffer.begin()),
                &*first, static_cast<size_t>(end - first));
        }
        ApplyKeys(recNo);
        return Done;
    });
    if (status == Done)
        AdoptStored(recNo);
    if (takesLock && recNo != 0 && m_storage->IsWritable())
        m_storage->At(Storage::Data).Unlock(LockByte::Append + recNo);
    return status;
}

int Table::SetDeleted(bool deleted)
{
    if (!m_storage)
        return NotOpened;
    if (m_recNo != 0 && IsDeleted() == deleted)
        return StoreChanges();
    TouchBuffer();
    const char before = m_buffer[0];
    m_buffer[0] = deleted ? DeletedRow : LiveRow;
    const int status = Write(0);
    if (status != Done)
        m_buffer[0] = before;
    return status;
}

// Removes every row, with others present: a change like any other.
int Table::RemoveAllRows()
{
    if (m_storage && !m_storage->IsAlone() && !m_allLocked && m_engine && m_engine->settings.lockEnforce)
        return Answer([&]() -> int { throw Failure(LockRequired, "All rows are removed without the table's lock"); });
    const int status = Change([&] {
        m_storage->header.rowCount = 0;
        ++m_storage->header.memoGeneration;
        if (m_memos)
            m_memos->Restart(m_storage->header.memoGeneration);
        for (const Tag& tag : m_tags)
            tag.tree->Clear();
        return Done;
    });
    if (status == Done) {
        m_windowRows = 0;
        LoadNothing(true);
    }
    return status;
}

// The buffer is what the file has now.
void Table::AdoptStored(uint32_t recNo)
{
    m_isTouched = false;
    if (recNo - m_windowFirst < m_windowRows)
        std::ranges::copy(
            m_buffer, m_window.begin() + static_cast<ptrdiff_t>((recNo - m_windowFirst) * m_buffer.size()));
    m_loadedEpoch = m_storage->Epoch();
    for (Memo& memo : m_memoTexts)
        memo.assigned = false;
    m_recNo = recNo;
    m_changed = m_appending = m_atEnd = m_atBegin = false;
}

// --- What the engine fills in

void Table::GiveId()
{
    const auto column = std::ranges::find(m_columns, AutoIncrement, &Column::code);
    if (keepsIds || column == m_columns.end())
        return;
    double next = m_storage->header.nextId;
    if (!(next >= 1 && next <= s_largestId && next == std::floor(next)))
        next = 1;
    // A copied or damaged header must not give an id twice.
    if (m_nextIdEpoch != m_storage->Epoch() || next == 1) {
        const auto tag = std::ranges::find_if(
            m_tags, [&](const Tag& candidate) { return candidate.key == column->name && candidate.filter.empty(); });
        if (const Position last = tag == m_tags.end() ? Position{} : tag->tree->Last()) {
            std::array<uint8_t, LongestKey> key; // NOLINT: written by KeyAt
            tag->tree->KeyAt(last, key.data());
            next = std::max(next, std::floor(NumberOfKey(key.data())) + 1);
        }
        m_nextIdEpoch = m_storage->Epoch();
    }
    m_storage->header.nextId = next + 1;
    char* field = m_buffer.data() + column->offset;
    if (column->type == 'I')
        Store(field, static_cast<int32_t>(next));
    else
        Store(field, next);
}

int Table::SetNextId(double next)
{
    return Change([&] {
        m_storage->header.nextId = next;
        return Done;
    });
}

// Later than the row's last stamp, too: two versions of a row never look alike.
void Table::StampRow(const char* before)
{
    if (keepsStamps)
        return;
    for (const Column& column : m_columns) {
        if (column.code != AutoTimestamp)
            continue;
        DateTime stamp = Now();
        const auto old = before ? Private::Load<DateTime>(before + column.offset) : DateTime{};
        if (std::tie(stamp.day, stamp.milliseconds) <= std::tie(old.day, old.milliseconds)) {
            stamp = old;
            if (++stamp.milliseconds >= static_cast<int32_t>(MillisecondsOfDay)) {
                ++stamp.day;
                stamp.milliseconds = 0;
            }
        }
        Store(m_buffer.data() + column.offset, stamp);
    }
}

void Table::StoreMemos(const char* before)
{
    for (size_t i = 0; i < m_columns.size(); ++i) {
        const Column& column = m_columns[i];
        if (!column.IsMemo())
            continue;
        const auto memo = std::ranges::find(m_memoTexts, static_cast<int>(i), &Memo::column);
        const uint32_t old = before ? MemoNumber(column, before) : 0;
        if (memo == m_memoTexts.end() || !memo->assigned) {
            SetMemoNumber(column, old, m_buffer.data()); // another program may have moved it since the row was loaded
            continue;
        }
        SetMemoNumber(column, m_memos->Write(memo->contents, column.type == 'M'), m_buffer.data());
        m_memos->Replaced(old);
    }
}

// --- Tags

int Table::CollectKeys(const char* before, uint32_t recNo)
{
    m_keyChangeCount = 0;
    if (m_keyChanges.size() < m_tags.size())
        m_keyChanges.resize(m_tags.size());
    const Row rowBefore{before, this};
    const Row row{m_buffer.data(), this};
    for (Tag& tag : m_tags) {
        const auto differs
            = [&](const auto& expression) { return expression && expression->Differs(before, m_buffer.data()); };
        if (before && !differs(tag.keyExpression) && !differs(tag.filterExpression))
            continue;
        KeyChange& change = m_keyChanges[m_keyChangeCount];
        change.tag = &tag;
        change.removes = before && tag.Holds(rowBefore);
        change.inserts = tag.Holds(row);
        const auto length = static_cast<size_t>(tag.tree->Format().length);
        if (change.removes)
            tag.keyExpression->MakeKey(&rowBefore, change.before.data());
        if (change.inserts)
            tag.keyExpression->MakeKey(&row, change.after.data());
        const bool isSame
            = change.removes && change.inserts && std::memcmp(change.before.data(), change.after.data(), length) == 0;
        if (isSame || (!change.removes && !change.inserts))
            continue;

        if (change.inserts && tag.unique != 0) {
            int shared = 0;
            const Position there = tag.tree->Find({change.after.data(), length}, 0, &shared);
            if (there && static_cast<size_t>(shared) == length && tag.tree->Row(there) != recNo)
                return DuplicateKey;
        }
        ++m_keyChangeCount;
    }
    return Done;
}

void Table::ApplyKeys(uint32_t recNo)
{
    for (size_t i = 0; i < m_keyChangeCount; ++i) {
        const KeyChange& change = m_keyChanges[i];
        const auto length = static_cast<size_t>(change.tag->tree->Format().length);
        if (change.removes && !change.tag->tree->Remove({change.before.data(), length}, recNo))
            throw Failure(IndexDamaged, "The tag " + change.tag->name + " lacks row " + std::to_string(recNo));
        if (change.inserts)
            change.tag->tree->Insert({change.after.data(), length}, recNo);
    }
}

} // namespace xbase::Private
