#include "Common/XBase/Private/Table.h"

#include "Common/XBase/Code4.h"

#include <algorithm>
#include <charconv>
#include <utility>

namespace xbase::Private {

namespace {

constexpr size_t s_smallestWindow = 4096;
constexpr size_t s_largestWindow = 65'536;

uint32_t MemoNumber(const char* field, int length)
{
    if (length == 4)
        return Load<uint32_t>(field);
    uint32_t number = 0;
    const char* end = field + length;
    std::from_chars(std::find_if(field, end, [](char c) { return c != ' '; }), end, number);
    return number;
}

} // namespace

// --- Rows

uint64_t Table::RowOffset(uint32_t recNo) const
{
    const DataHeader& header = m_storage->header;
    return header.headerLength + uint64_t{recNo - 1} * header.rowLength;
}

const char* Table::RowAt(uint32_t recNo)
{
    const uint64_t epoch = m_storage->Epoch();
    const size_t length = m_storage->header.rowLength;
    const bool known = m_windowEpoch == epoch;
    if (known && recNo - m_windowFirst < m_windowRows)
        return m_window.data() + (recNo - m_windowFirst) * length;

    const uint32_t rowCount = m_storage->header.rowCount;
    if (recNo == 0 || recNo > rowCount)
        throw Failure(IndexDamaged, "An index leads to a row that the table doesn't have");
    const bool goesOn = known && recNo > m_windowFirst && recNo < m_windowFirst + 2 * m_windowRows + 2;
    m_windowRows = 0; // in case the reading fails
    uint32_t rows = 1;
    if (!m_storage->ReadRowAtHand(RowOffset(recNo), m_window.data(), goesOn)) {
        m_windowBytes = goesOn ? std::clamp(2 * m_windowBytes, s_smallestWindow, s_largestWindow) : 0;
        rows = static_cast<uint32_t>(std::clamp<size_t>(m_windowBytes / length, 1, rowCount - recNo + 1));
        if (m_window.size() < rows * length)
            m_window.resize(rows * length);
        m_storage->ReadRows(RowOffset(recNo), m_window.data(), rows);
    }
    m_windowEpoch = epoch;
    m_windowFirst = recNo;
    m_windowRows = rows;
    return m_window.data();
}

void Table::Load(uint32_t recNo)
{
    const char* row = RowAt(recNo);
    const size_t length = m_storage->header.rowLength;
    std::memcpy(m_buffer.data(), row, length);
    m_isTouched = false;
    m_loadedEpoch = m_storage->Epoch();
    if (!m_memoTexts.empty())
        m_memoTexts.clear();
    m_recNo = recNo;
    m_positionTag = -1;
    m_changed = m_appending = m_atEnd = m_atBegin = false;
}

void Table::LoadNothing(bool atEnd)
{
    std::ranges::copy(m_blank, m_buffer.begin());
    m_isTouched = false;
    m_memoTexts.clear();
    m_recNo = 0;
    m_changed = m_appending = m_atBegin = false;
    m_atEnd = atEnd;
}

int Table::StoreChanges()
{
    if (!m_changed)
        return Done;
    m_changed = false; // told once: what was refused doesn't stand in the way of the next call
    return m_appending || m_recNo == 0 ? Done : Write(0);
}

uint32_t Table::RowCount()
{
    uint32_t count = 0;
    Answer([&] {
        return m_storage->Consistently([&] {
            count = m_storage->header.rowCount;
            return Done;
        });
    });
    return count;
}

int32_t Table::ChangeCount()
{
    int32_t count = 0;
    Answer([&] {
        return m_storage->Consistently([&] {
            count
                = m_storage->IsAlone() ? m_changes : static_cast<int32_t>(m_storage->header.counter - m_counterAtOpen);
            return Done;
        });
    });
    return count;
}

// --- Moves

int Table::LoadAt(Tag& tag, Position position)
{
    Load(tag.tree->Row(position));
    m_position = position;
    m_positionTag = static_cast<int>(&tag - m_tags.data());
    m_positionVersion = m_index->Version();
    return Done;
}

int Table::LoadOrEnd(uint32_t recNo)
{
    if (recNo == 0 || recNo > m_storage->header.rowCount) {
        LoadNothing(true);
        return EndOfFile;
    }
    Load(recNo);
    return Done;
}

int Table::Top()
{
    if (const int status = StoreChanges(); status != Done)
        return status;
    return Answer([&] {
        return m_storage->Consistently([&]() -> int {
            if (selectedTag < 0) {
                const int status = LoadOrEnd(1);
                m_atBegin = status == EndOfFile;
                return status;
            }
            Tag& tag = m_tags[static_cast<size_t>(selectedTag)];
            if (const Position first = tag.descending ? tag.tree->Last() : tag.tree->First())
                return LoadAt(tag, first);
            LoadNothing(true);
            m_atBegin = true;
            return EndOfFile;
        });
    });
}

int Table::Bottom()
{
    if (const int status = StoreChanges(); status != Done)
        return status;
    return Answer([&] {
        return m_storage->Consistently([&]() -> int {
            if (selectedTag < 0)
                return LoadOrEnd(m_storage->header.rowCount);
            Tag& tag = m_tags[static_cast<size_t>(selectedTag)];
            if (const Position last = tag.descending ? tag.tree->First() : tag.tree->Last())
                return LoadAt(tag, last);
            LoadNothing(true);
            return EndOfFile;
        });
    });
}

int Table::Go(uint32_t recNo)
{
    if (const int status = StoreChanges(); status != Done)
        return status;
    return Answer([&] { return m_storage->Consistently([&] { return LoadOrEnd(recNo); }); });
}

int Table::Skip(long rows)
{
    if (const int status = StoreChanges(); status != Done)
        return status;
    return Answer([&]() -> int {
        if (m_recNo == 0 && !m_atEnd)
            throw Failure(NoRecord, "Skipping without a current row");
        return m_storage->Lightly([&] {
            return selectedTag < 0 ? SkipRecords(rows) : SkipEntries(m_tags[static_cast<size_t>(selectedTag)], rows);
        });
    });
}

int Table::SkipRecords(long rows)
{
    const auto count = static_cast<int64_t>(m_storage->header.rowCount);
    const int64_t target = (m_atEnd ? count + 1 : int64_t{m_recNo}) + rows;
    if (target > count) {
        // Others may have appended rows since the last look.
        if (const uint32_t now = m_storage->Consistently([&] { return m_storage->header.rowCount; });
            now > count && !m_atEnd)
            return SkipRecords(rows);
        LoadNothing(true);
        return EndOfFile;
    }
    if (target < 1) {
        const int status = LoadOrEnd(1);
        m_atBegin = true;
        return status == Done ? BeginOfFile : status;
    }
    Load(static_cast<uint32_t>(target));
    return Done;
}

// Where the current row stands in a tag, or would stand: then the place is that of the next one.
Position Table::FindCurrent(Tag& tag, bool* isThere)
{
    if (m_positionTag == &tag - m_tags.data() && m_positionVersion == m_index->Version()) {
        *isThere = true;
        return m_position;
    }
    std::array<uint8_t, LongestKey> key;
    const Row row{Loaded(), this};
    tag.keyExpression->MakeKey(&row, key.data());
    const int length = tag.tree->Format().length;
    int shared = 0;
    const Position position = tag.tree->Find({key.data(), static_cast<size_t>(length)}, m_recNo, &shared);
    *isThere = position && shared == length && tag.tree->Row(position) == m_recNo;
    return position;
}

int Table::SkipEntries(Tag& tag, long rows)
{
    const bool forward = rows >= 0;
    if (tag.descending)
        rows = -rows;

    bool isThere = true;
    Position position;
    if (!m_atEnd)
        position = FindCurrent(tag, &isThere);
    else if (forward)
        return EndOfFile;
    if (!position) { // behind the last entry
        position = tag.descending && m_atEnd ? tag.tree->First() : tag.tree->Last();
        if (position && !forward)
            rows += tag.descending ? -1 : 1;
        else
            position = {};
    } else if (!isThere && rows > 0) {
        --rows;
    }
    if (position && rows != 0)
        position = tag.tree->Next(position, rows);
    if (position)
        return LoadAt(tag, position);

    if (forward) {
        LoadNothing(true);
        return EndOfFile;
    }
    const Position first = tag.descending ? tag.tree->Last() : tag.tree->First();
    if (first)
        LoadAt(tag, first);
    else
        LoadNothing(true);
    m_atBegin = true;
    return first ? BeginOfFile : EndOfFile;
}

// --- Seeks

Tag* Table::SeekTag()
{
    if (m_tags.empty())
        return nullptr;
    return &m_tags[static_cast<size_t>(std::max(selectedTag, 0))];
}

// Answers how many bytes of the key count. What is behind them is the lowest possible, or padded like a stored key.
size_t Table::MakeSeekKey(const Tag& tag, std::string_view text, bool pad, uint8_t* key) const
{
    const KeyFormat format = tag.tree->Format();
    const auto length = static_cast<size_t>(format.length);
    switch (tag.keyExpression->ResultKind()) {
    case Kind::Text: {
        const size_t given = std::min(text.size(), length);
        std::copy_n(text.data(), given, key);
        std::fill(key + given, key + length, pad ? format.fill : 0);
        return pad ? length : given;
    }
    case Kind::Logical:
        *key = !text.empty() && (text[0] == 'T' || text[0] == 't') ? 'T' : 'F';
        return 1;
    default: {
        while (!text.empty() && text.front() == ' ')
            text.remove_prefix(1);
        double number = 0;
        std::from_chars(text.data(), text.data() + text.size(), number);
        MakeNumberKey(number, key);
        return length;
    }
    }
}

size_t Table::MakeSeekKey(const Tag& tag, double number, uint8_t* key)
{
    const auto length = static_cast<size_t>(tag.tree->Format().length);
    if (tag.keyExpression->ResultKind() != Kind::Text) {
        MakeNumberKey(number, key);
        return length;
    }
    std::array<char, 400> text{};
    const auto* end = std::to_chars(text.data(), text.data() + text.size(), number, std::chars_format::fixed).ptr;
    std::fill_n(key, length, 0);
    const size_t given = std::min<size_t>(static_cast<size_t>(end - text.data()), length);
    std::copy_n(text.data(), given, key);
    return given;
}

// Rows get their ids in their order: until a table is packed, the id tells the row without the index.
bool Table::GuessRow(Tag& tag, Key key)
{
    const double guess = NumberOfKey(key.data()) - tag.keyAboveRow;
    if (!tag.guessesRows || !(guess >= 1 && guess <= m_storage->header.rowCount))
        return false;
    const auto recNo = static_cast<uint32_t>(guess);
    const Row row{RowAt(recNo), this};
    std::array<uint8_t, LongestKey> there; // NOLINT: written by MakeKey
    tag.keyExpression->MakeKey(&row, there.data());
    if (Private::Load<uint64_t>(there.data()) != Private::Load<uint64_t>(key.data()) || !tag.Holds(row))
        return false;
    Load(recNo);
    return true;
}

int Table::SeekPrefix(Tag& tag, Key key, size_t prefix)
{
    const bool isID = tag.unique != 0 && tag.keyExpression->ResultKind() == Kind::Number;
    if (isID && GuessRow(tag, key))
        return Done;
    int shared = 0;
    const Position position = tag.tree->Find(key, 0, &shared);
    if (!position) {
        LoadNothing(true);
        return EndOfFile;
    }
    LoadAt(tag, position);
    if (static_cast<size_t>(shared) < prefix)
        return AfterKey;
    if (isID) {
        const double above = NumberOfKey(key.data()) - m_recNo;
        tag.guessesRows = std::exchange(tag.keyAboveRow, above) == above;
    }
    return Done;
}

int Table::SeekNextPrefix(Tag& tag, Key key, size_t prefix)
{
    std::array<uint8_t, LongestKey> there;
    if (m_recNo != 0) {
        const Row row{Loaded(), this};
        tag.keyExpression->MakeKey(&row, there.data());
    }
    if (m_recNo == 0 || !std::equal(key.begin(), key.begin() + static_cast<ptrdiff_t>(prefix), there.begin()))
        return SeekPrefix(tag, key, prefix);

    bool isThere = false;
    Position position = FindCurrent(tag, &isThere);
    if (position && isThere)
        position = tag.tree->Next(position);
    if (!position) {
        LoadNothing(true);
        return EndOfFile;
    }
    tag.tree->KeyAt(position, there.data());
    const bool same = std::equal(key.begin(), key.begin() + static_cast<ptrdiff_t>(prefix), there.begin());
    LoadAt(tag, position);
    return same ? Done : AfterKey;
}

template<typename Text>
int Table::SeekWith(Text key, int (Table::*seek)(Tag&, Key, size_t))
{
    if (const int status = StoreChanges(); status != Done)
        return status;
    return Answer([&]() -> int {
        Tag* tag = SeekTag();
        if (!tag)
            return NoTag;
        std::array<uint8_t, LongestKey> bytes;
        size_t prefix = 0;
        if constexpr (std::is_same_v<Text, double>)
            prefix = MakeSeekKey(*tag, key, bytes.data());
        else
            prefix = MakeSeekKey(*tag, key, false, bytes.data());
        const Key whole(bytes.data(), static_cast<size_t>(tag->tree->Format().length));
        return m_storage->Consistently([&] { return (this->*seek)(*tag, whole, prefix); });
    });
}

int Table::Seek(std::string_view key)
{
    return SeekWith(key, &Table::SeekPrefix);
}
int Table::SeekNext(std::string_view key)
{
    return SeekWith(key, &Table::SeekNextPrefix);
}
int Table::SeekNumber(double key)
{
    return SeekWith(key, &Table::SeekPrefix);
}
int Table::SeekNextNumber(double key)
{
    return SeekWith(key, &Table::SeekNextPrefix);
}

int Table::FindInTag(int tag, Key key, size_t prefix, uint32_t* recNo)
{
    return m_storage->Consistently([&]() -> int {
        const Tree& tree = *m_tags[static_cast<size_t>(tag)].tree;
        int shared = 0;
        const Position position = tree.Find(key, 0, &shared);
        if (recNo)
            *recNo = position ? tree.Row(position) : 0;
        if (!position)
            return EndOfFile;
        return static_cast<size_t>(shared) >= prefix ? Done : AfterKey;
    });
}

int Table::Find(int tag, std::string_view key, bool partial, uint32_t* recNo)
{
    return Answer([&] {
        const Tag& where = m_tags[static_cast<size_t>(tag)];
        std::array<uint8_t, LongestKey> bytes;
        const size_t prefix = MakeSeekKey(where, key, !partial, bytes.data());
        return FindInTag(tag, {bytes.data(), static_cast<size_t>(where.tree->Format().length)}, prefix, recNo);
    });
}

int Table::FindNumber(int tag, double key, uint32_t* recNo)
{
    return Answer([&] {
        const Tag& where = m_tags[static_cast<size_t>(tag)];
        std::array<uint8_t, LongestKey> bytes;
        const size_t prefix = MakeSeekKey(where, key, bytes.data());
        return FindInTag(tag, {bytes.data(), static_cast<size_t>(where.tree->Format().length)}, prefix, recNo);
    });
}

int Table::RowsWith(int tag, std::string_view key, std::vector<int64_t>& recNos)
{
    return Answer([&] {
        const Tree& tree = *m_tags[static_cast<size_t>(tag)].tree;
        std::array<uint8_t, LongestKey> bytes; // NOLINT: written by MakeSeekKey
        MakeSeekKey(m_tags[static_cast<size_t>(tag)], key, true, bytes.data());
        const Key whole(bytes.data(), static_cast<size_t>(tree.Format().length));
        const size_t before = recNos.size();
        return m_storage->Consistently([&] {
            recNos.resize(before);
            tree.ForEachRow(tree.Find(whole, 0), tree.Find(whole, UINT32_MAX), [&](uint32_t recNo) {
                recNos.push_back(recNo);
                return true;
            });
            return Done;
        });
    });
}

int Table::NumbersBehind(int tag, std::string_view prefix, std::vector<int64_t>& numbers)
{
    return Answer([&] {
        const Tree& tree = *m_tags[static_cast<size_t>(tag)].tree;
        const auto length = static_cast<size_t>(tree.Format().length);
        if (prefix.size() >= length)
            throw Failure(ArgumentMissing, "The keys of the tag hold nothing behind these letters");
        std::array<uint8_t, LongestKey> first{};
        std::ranges::copy(prefix, first.begin());
        const size_t before = numbers.size();
        m_storage->Consistently([&] {
            numbers.resize(before);
            tree.ForEachEntry(tree.Find({first.data(), length}, 0), [&](Key key, uint32_t) {
                const std::string_view text(reinterpret_cast<const char*>(key.data()), key.size());
                const int order = text.compare(0, prefix.size(), prefix);
                if (order == 0)
                    std::from_chars(text.data() + prefix.size(), text.data() + text.size(), numbers.emplace_back());
                return order <= 0;
            });
            return Done;
        });
        return Done;
    });
}

// --- Memos

uint32_t Table::MemoNumber(const Column& column, const char* row)
{
    return Private::MemoNumber(row + column.offset, column.length);
}

void Table::SetMemoNumber(const Column& column, uint32_t number, char* row)
{
    char* field = row + column.offset;
    if (column.length == 4) {
        Store(field, number);
        return;
    }
    std::array<char, 10> digits{};
    const auto* end = std::to_chars(digits.data(), digits.data() + digits.size(), number).ptr;
    const auto count = end - digits.data();
    std::fill_n(field, column.length, ' ');
    if (number != 0)
        std::copy_n(digits.data(), count, field + column.length - count);
}

std::string_view Table::ReadMemo(const char* number)
{
    std::string& text = m_memosRead[m_nextMemoRead++ % m_memosRead.size()];
    if (m_memos)
        m_storage->Lightly([&] { return m_memos->Read(Private::MemoNumber(number, m_memoNumberLength), text); });
    else
        text.clear();
    return text;
}

std::string_view Table::MemoOf(int column)
{
    const Column& which = m_columns[static_cast<size_t>(column)];
    if (!which.IsMemo())
        return {m_buffer.data() + which.offset, static_cast<size_t>(which.length)};
    const auto known = std::ranges::find(m_memoTexts, column, &Memo::column);
    if (known != m_memoTexts.end())
        return known->contents;
    if (!m_memos || m_recNo == 0)
        return {};

    std::string contents;
    int readStatus = Done;
    Answer([&] {
        return m_storage->Consistently([&] {
            // When others changed the table, the old blocks may hold another memo by now.
            const char* row = m_loadedEpoch == m_storage->Epoch() ? Loaded() : RowAt(m_recNo);
            readStatus = m_memos->Read(MemoNumber(which, row), contents);
            return Done;
        });
    });
    if (readStatus != Done && m_engine)
        m_engine->Report(
            Failure(readStatus, "The memo of " + which.name + " in row " + std::to_string(m_recNo)), m_alias);
    m_memoTexts.push_back({column, false, std::move(contents)});
    return m_memoTexts.back().contents;
}

void Table::AssignMemo(int column, std::string_view contents)
{
    auto known = std::ranges::find(m_memoTexts, column, &Memo::column);
    if (known == m_memoTexts.end())
        known = m_memoTexts.insert(m_memoTexts.end(), {column, false, {}});
    known->contents = contents;
    known->assigned = true;
    m_changed = true;
}

void Table::TouchBuffer()
{
    if (!std::exchange(m_isTouched, true))
        m_loaded = m_buffer;
}

char* Table::ChangeBuffer()
{
    TouchBuffer();
    m_changed = true;
    return m_buffer.data();
}

// --- Locks

bool Table::HasRowLock(uint32_t recNo) const
{
    return m_storage->IsAlone() || m_allLocked || m_lockedRow == recNo;
}

void Table::ReloadIfMoved()
{
    m_storage->Consistently([&] {
        if (m_recNo != 0 && !m_changed && !m_appending && m_loadedEpoch != m_storage->Epoch()
            && m_recNo <= m_storage->header.rowCount)
            Load(m_recNo);
        return Done;
    });
}

bool Table::HoldRow(uint32_t recNo)
{
    return m_storage->At(Storage::Data).TryLock(File::Lock::Exclusive, LockByte::Append + recNo);
}

int Table::LockRow(uint32_t recNo)
{
    return Answer([&]() -> int {
        if (m_storage->IsWritable() && !HasRowLock(recNo)) {
            File& file = m_storage->At(Storage::Data);
            if (m_lockedRow != 0)
                file.Unlock(LockByte::Append + m_lockedRow);
            m_lockedRow = 0;
            if (!m_engine->Patiently([&] { return HoldRow(recNo); }))
                return NotLocked;
            m_lockedRow = recNo;
        }
        ReloadIfMoved();
        return Done;
    });
}

bool Table::TryLockAll()
{
    if (m_storage->IsAlone() || m_allLocked || !m_storage->IsWritable())
        return true;
    m_allLocked
        = m_storage->At(Storage::Data).TryLock(File::Lock::Exclusive, LockByte::Append, LockByte::AppendAndRows);
    return m_allLocked;
}

int Table::LockAll()
{
    return Answer([&]() -> int {
        if (!m_engine->Patiently([&] { return TryLockAll(); }))
            return NotLocked;
        ReloadIfMoved();
        return Done;
    });
}

int Table::LockAppend()
{
    return Answer([&]() -> int {
        if (m_storage->IsAlone() || m_allLocked || m_appendLocked || !m_storage->IsWritable())
            return Done;
        m_appendLocked = m_engine->Patiently(
            [&] { return m_storage->At(Storage::Data).TryLock(File::Lock::Exclusive, LockByte::Append); });
        return m_appendLocked ? Done : NotLocked;
    });
}

int Table::Unlock()
{
    const int status = StoreChanges();
    if (m_storage && (m_allLocked || m_appendLocked || m_lockedRow != 0)) {
        m_storage->At(Storage::Data).Unlock(LockByte::Append, LockByte::AppendAndRows);
        m_allLocked = m_appendLocked = false;
        m_lockedRow = 0;
    }
    return status;
}

} // namespace xbase::Private
