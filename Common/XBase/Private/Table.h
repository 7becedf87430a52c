// Table: rows, memos and tags of an open table, with a current row. Data4, Field4 and Tag4 show it to the outside.
//
// The operations answer a status of Status.h; those that say so throw Failure instead and are called from here only.
//
//   Table.cpp          buffer, moves, seeks, locks
//   TableFiles.cpp     the files of an empty table
//   TableOpen.cpp      opening, creating, closing
//   TableChange.cpp    append, write, delete
//   TableRebuild.cpp   all tags anew from the rows
//   TableRewrite.cpp   the whole table anew: pack, columns, compact memos, copies
#pragma once

#include "Common/XBase/IdSet.h"
#include "Common/XBase/Private/Engine.h"
#include "Common/XBase/Private/Expression.h"
#include "Common/XBase/Private/IndexFile.h"
#include "Common/XBase/Private/MemoFile.h"
#include "Common/XBase/Private/RowSet.h"
#include "Common/XBase/Private/Storage.h"
#include "Common/XBase/Private/TableFiles.h"
#include "Common/XBase/Private/Tree.h"
#include "Common/XBase/Status.h"
#include "Common/XBase/TableInfo.h"

#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace xbase::Private {

struct Tag {
    std::string name;
    std::string key;
    std::string filter;
    int unique = 0;
    bool descending = false;
    std::unique_ptr<Expression> keyExpression;
    std::unique_ptr<Expression> filterExpression; // null: every row
    FilterPart keyText, filterText;
    std::unique_ptr<Tree> tree;
    double keyAboveRow = 0;   // of the last id that was sought
    bool guessesRows = false; // it was the same for the one before

    [[nodiscard]] bool Holds(const Row& row) const { return !filterExpression || filterExpression->IsTrue(&row); }
};

class KeySorter;
class Progress;

struct KeyRange { // both included
    std::array<uint8_t, LongestKey> low, high;
};

class Table final : public MemoReader {
public:
    // Throw Failure.
    static std::unique_ptr<Table> Open(Engine& engine, const std::string& path);
    static std::unique_ptr<Table> Create(
        Engine& engine, const char* pathOrNull, const Field4info& fields, const Tag4info& tags);
    ~Table();

    int Close();
    [[nodiscard]] bool IsOpen() const { return m_storage != nullptr; }
    [[nodiscard]] const std::string& Alias() const { return m_alias; }
    [[nodiscard]] const std::string& FileName() const { return m_path; }
    [[nodiscard]] Engine& Owner() const { return *m_engine; }

    // --- Moves and seeks
    int Top();
    int Bottom();
    int Skip(long rows);
    int Go(uint32_t recNo);
    [[nodiscard]] bool IsAtEnd() const { return m_atEnd; }
    [[nodiscard]] bool IsAtBegin() const { return m_atBegin; }
    [[nodiscard]] uint32_t RecNo() const { return m_recNo; }
    uint32_t RowCount();
    int32_t ChangeCount();
    int Seek(std::string_view key);
    int SeekNext(std::string_view key);
    int SeekNumber(double key);
    int SeekNextNumber(double key);
    int Find(int tag, std::string_view key, bool partial, uint32_t* recNo);
    int FindNumber(int tag, double key, uint32_t* recNo);
    int RowsWith(int tag, std::string_view key, std::vector<int64_t>& recNos);
    int NumbersBehind(int tag, std::string_view prefix, std::vector<int64_t>& numbers);

    // --- The buffer of the current row
    [[nodiscard]] const char* Buffer() const { return m_buffer.data(); }
    char* ChangeBuffer();
    std::string_view MemoOf(int column);
    void AssignMemo(int column, std::string_view contents);
    [[nodiscard]] bool IsDeleted() const { return m_buffer[0] == DeletedRow; }
    [[nodiscard]] bool IsChanged() const { return m_changed; }

    // --- Changes
    int AppendStart(bool keepMemos);
    void Blank();
    int Append();
    int AppendRows(size_t count, const std::function<void(size_t)>& fill); // see Data4
    int Write(uint32_t recNo);
    int SetDeleted(bool deleted);
    int Flush();
    int StoreChanges(); // a changed buffer, before something else happens

    // --- Locks
    int LockRow(uint32_t recNo);
    int LockAll();
    int LockAppend();
    int Unlock();
    bool TryLockAll();

    // --- Definitions
    [[nodiscard]] const std::vector<Column>& Columns() const { return m_columns; }
    [[nodiscard]] std::vector<Tag>& Tags() { return m_tags; }
    [[nodiscard]] Field4info FieldList() const;
    [[nodiscard]] Tag4info TagList() const;
    int selectedTag = -1;  // -1: the order of the records
    bool keepsIds = false; // the program gives ids itself
    bool keepsStamps = false;
    int SetNextId(double next);

    // --- Upkeep
    int Reindex();
    int Pack();
    int Zap(uint32_t from, uint32_t to);
    int CompressMemos();
    int CreateIndex(const Tag4info& tags);
    int AddTags(const Tag4info& tags);
    int AddColumns(const Field4info& fields);
    int RemoveColumns(const std::vector<std::string>& names);
    int CopyTo(const std::string& base);

    int CheckExpression(std::string_view text);
    int Candidates(std::string_view filter, IdSet& recNos);

    // --- For relations, searches and checks; they throw Failure
    std::string_view ReadMemo(const char* number) override;
    Storage& Files() { return *m_storage; }
    IndexFile& Index() { return *m_index; }
    const char* RowAt(uint32_t recNo); // valid until the next call
    // Leaves in `rows` what the tags don't exclude; nothing stands for every row.
    void FindCandidates(const FilterPart& filter, std::optional<RowSet>& rows);
    void FindCandidates(std::string_view keyText, IdSet& keys, std::optional<RowSet>& rows);
    // Of `count` rows from `first` on, with a thread for each of the filters, which are the same and read no memos.
    std::vector<uint32_t> RowsThatPass(
        uint32_t first, uint32_t count, std::span<const std::unique_ptr<Expression>> filters);
    void Load(uint32_t recNo);
    void LoadNothing(bool atEnd);
    void Verify();              // every tag against the rows
    static int CountRebuilds(); // by this process so far: kills must not cause any

    // Calls `body` and turns what it throws into a status.
    template<typename Body>
    int Answer(Body&& body);

private:
    struct Memo {
        int column;
        bool assigned;
        std::string contents;
    };
    struct KeyChange {
        Tag* tag;
        bool removes, inserts;
        std::array<uint8_t, LongestKey> before, after;
    };

    Engine* m_engine;
    std::string m_path; // of the .dbf
    std::string m_alias;
    std::vector<Column> m_columns;
    std::vector<Tag> m_tags;
    std::unique_ptr<Storage> m_storage; // null: closed
    std::unique_ptr<IndexFile> m_index;
    std::unique_ptr<MemoFile> m_memos;
    uint32_t m_counterAtOpen = 0;

    // The current row
    std::vector<char> m_buffer; // as the program sees and changes it
    std::vector<char> m_loaded; // as the file had it, once the buffer is touched: most rows are only read
    bool m_isTouched = false;
    uint64_t m_loadedEpoch = 0;
    std::deque<Memo> m_memoTexts; // their contents stay where they are
    uint32_t m_recNo = 0;         // 0: none
    bool m_atEnd = false, m_atBegin = false;
    bool m_changed = false;
    bool m_appending = false;
    Position m_position; // in the selected tag, true while tag and version are these
    int m_positionTag = -1;
    uint64_t m_positionVersion = 0;

    // Rows that were read together
    std::vector<char> m_window;
    uint32_t m_windowFirst = 0, m_windowRows = 0;
    uint64_t m_windowEpoch = 0;
    size_t m_windowBytes = 0; // to read next time: more while the way goes forward

    // Locks
    bool m_allLocked = false, m_appendLocked = false;
    uint32_t m_lockedRow = 0;

    std::vector<KeyChange> m_keyChanges; // kept for its memory
    size_t m_keyChangeCount = 0;
    uint64_t m_nextIdEpoch = 0;
    int m_memoNumberLength = 4;             // 10 digits in old files
    std::array<std::string, 8> m_memosRead; // for expressions, which may join several
    size_t m_nextMemoRead = 0;
    std::vector<char> m_blank;  // an empty row
    std::vector<char> m_before; // the row that is being changed, as the file has it
    int32_t m_changes = 0;      // by this object, while it has the table to itself

    Table(Engine& engine, const std::string& path);

    // Opening
    [[nodiscard]] std::string Beside(std::string_view extension) const; // the path of another file of this table
    void OpenData(Sharing sharing);
    void OpenRest();
    void SettleNewFiles();
    void OpenMemos();
    void OpenIndex();
    void ReadColumns(const DataHeader& header);
    bool ReadTags(); // false: there is no list of ours
    void ReadTag(std::string name, uint32_t headerOffset);
    void AdoptForeign();
    void UseTagsInMemory(const Tag4info& tags);
    void WriteNewIndex(const Tag4info& tags);
    void PrepareBuffer();

    // Moving
    [[nodiscard]] uint64_t RowOffset(uint32_t recNo) const;
    [[nodiscard]] const char* Loaded() const { return m_isTouched ? m_loaded.data() : m_buffer.data(); }
    void TouchBuffer(); // before anything is written into it
    [[nodiscard]] Tag* SeekTag();
    Position FindCurrent(Tag& tag, bool* isThere);
    int LoadAt(Tag& tag, Position position);
    int LoadOrEnd(uint32_t recNo);
    int SkipRecords(long rows);
    int SkipEntries(Tag& tag, long rows);
    template<typename Text>
    int SeekWith(Text key, int (Table::*seek)(Tag&, Key, size_t));
    bool GuessRow(Tag& tag, Key key);
    int SeekPrefix(Tag& tag, Key key, size_t prefix);
    int SeekNextPrefix(Tag& tag, Key key, size_t prefix);
    size_t MakeSeekKey(const Tag& tag, std::string_view text, bool pad, uint8_t* key) const;
    static size_t MakeSeekKey(const Tag& tag, double number, uint8_t* key);
    int FindInTag(int tag, Key key, size_t prefix, uint32_t* recNo);

    // Changing
    template<typename Body>
    int Change(Body&& body);
    template<typename Body>
    int TryChange(Body&& body);
    int AddRow();
    [[nodiscard]] bool HasRoomForRow() const;
    void TakeMemosAlong();
    bool HoldRow(uint32_t recNo);
    void StampRow(const char* before);
    void GiveId();
    int CollectKeys(const char* before, uint32_t recNo);
    void ApplyKeys(uint32_t recNo);
    void StoreMemos(const char* before);
    [[nodiscard]] static uint32_t MemoNumber(const Column& column, const char* row);
    static void SetMemoNumber(const Column& column, uint32_t number, char* row);
    void AdoptStored(uint32_t recNo);
    [[nodiscard]] bool HasRowLock(uint32_t recNo) const;
    void ReloadIfMoved();

    // Searching
    struct TagPiece {
        const Tag* tag;
        KeyRange range;
        bool isOneValue;
    };
    std::vector<TagPiece> PiecesFor(const std::vector<const FilterPart*>& parts, const FilterPart& filter);
    Tag* TagFor(std::string_view keyText, const FilterPart& filter);
    bool RowsOfPart(const FilterPart& part, const FilterPart& filter, size_t most, RowSet& rows);
    bool RowsContaining(const FilterPart& part, const FilterPart& filter, RowSet& rows);

    // Upkeep
    bool m_hasIndex = true; // else it was opened without
    template<typename Body>
    int AloneWithTable(Body&& body);
    void Rewrite(const std::vector<Column>& columns, bool keepsDeleted, bool movesMemos);
    void CopyRows(const std::vector<Column>& columns, bool keepsDeleted, bool movesMemos,
        const std::shared_ptr<File>& data, const std::shared_ptr<File>& memos, DataHeader& header);
    void Adopt(std::shared_ptr<File> data, std::shared_ptr<File> memos);
    int RemoveAllRows();
    int ChangeColumns(const Field4info& fields);

    // Rebuilding
    int m_rebuildStatus = Done;
    bool m_indexIsTorn = false; // alone: a change of the blocks in memory has failed half-way
    int Rebuild();              // DuplicateKey: a unique tag has one; all tags are there all the same
    void SortKeys(size_t first, std::span<KeySorter> sorters, size_t stride, Progress* progress);
    bool BuildTags(size_t first, size_t end, Progress& progress);
    void FindEndOfMemos();
    template<typename Visit>
    void ForEachRow(Visit&& visit); // visit(bytes, record number)
};

template<typename Body>
int Table::Answer(Body&& body)
{
    if (!m_engine || !m_storage)
        return NotOpened;
    try {
        m_engine->cache.Trim();
        return body();
    } catch (const Failure& failure) {
        return m_engine->Report(failure, m_alias);
    }
}

template<typename Visit>
void Table::ForEachRow(Visit&& visit)
{
    const size_t length = m_storage->header.rowLength;
    const uint32_t rowCount = m_storage->header.rowCount;
    constexpr size_t bytesAtATime = 1 << 17;
    const auto rowsAtATime = static_cast<uint32_t>(std::max<size_t>(bytesAtATime / length, 1));
    std::vector<char> rows(std::min(rowsAtATime, rowCount) * length);
    for (uint32_t first = 1; first <= rowCount && first != 0; first += rowsAtATime) {
        const uint32_t count = std::min(rowsAtATime, rowCount - first + 1);
        m_storage->Read(Storage::Data, RowOffset(first), rows.data(), count * length);
        for (uint32_t i = 0; i < count; ++i)
            visit(rows.data() + i * length, first + i);
    }
}

} // namespace xbase::Private
