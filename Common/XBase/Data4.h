// Data4: one open table, that is its rows, memos and index, with a current record.
//
// Code4 opens and creates tables. One thread at a time uses an engine object and its tables; several engine
// objects and several programs may have the same table open. Every call that changes the table is whole or not
// there at all, whatever ends the program.
//
// Answers are those of Status.h. Moves follow the selected tag, or the order of the records when none is
// selected, and visit deleted rows. A changed record is stored before the table moves, and by flush, unlock
// and close.
#pragma once

#include "Common/XBase/Field4.h"
#include "Common/XBase/IdSet.h"
#include "Common/XBase/Status.h"
#include "Common/XBase/TableInfo.h"
#include "Common/XBase/Tag4.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace xbase {

class Code4;
namespace Private {
class Table;
}

class Data4 {
public:
    explicit Data4(std::unique_ptr<Private::Table> table); // see Code4::open and create
    ~Data4();
    Data4(const Data4&) = delete;
    Data4& operator=(const Data4&) = delete;

    int close();
    [[nodiscard]] bool isOpen() const;
    [[nodiscard]] const std::string& alias() const;    // the file's name without folder and extension
    [[nodiscard]] const std::string& fileName() const; // with folder and extension; empty for temporary tables

    // Moves
    int top();
    int bottom();
    int skip(long rows = 1);
    int go(uint32_t recNo);
    [[nodiscard]] bool eof() const;
    [[nodiscard]] bool bof() const;
    [[nodiscard]] uint32_t recNo() const; // 0: no current record
    uint32_t recCount();                  // with deleted rows

    // Seeks in the selected tag, else in the first one. A short text finds the first key that begins with it.
    // seekNext: the next row with this key when the current one has it, otherwise like seek.
    int seek(std::string_view key);
    int seekNext(std::string_view key);
    int seekDouble(double key);
    int seekNextDouble(double key);

    // Rows. A new one: appendStart, blank or the fields, append. It gets its id and time stamp in append.
    int appendStart(bool keepMemos = false);
    void blank();
    int append();
    // Appends `count` rows: fill(i) writes the fields of the i-th, and nothing else, into a blank buffer. As many as
    // fit are stored in one change. After a failure or a kill the first ones may be there, each of them whole.
    int appendRows(size_t count, const std::function<void(size_t)>& fill);
    int write(uint32_t recNo = 0); // stores the buffer as that row; 0: as the current one
    int deleteRec();
    int recall();
    int flush();
    [[nodiscard]] bool deleted() const;
    [[nodiscard]] bool changed() const;

    // Locks, with the attempts and the delay of Code4. A new row lock lets go of the earlier one.
    int lock(uint32_t recNo);
    int lockAll();
    int lockAppend(); // nobody else appends until unlock
    int unlock();

    // Tags and fields: null when there is none
    Tag4* tag(std::string_view name); // any case
    Tag4* tagDefault();
    Tag4* tagNext(Tag4* tag);             // null gives the first
    void tagSelect(Tag4* tag);            // null: the order of the records
    Field4* field(std::string_view name); // any case
    Field4* field(int index);             // from 0
    [[nodiscard]] int fieldCount() const;

    // Upkeep. All but zap, reindex and a pack that leaves no row need the table to themselves: else NotLocked.
    int pack();                          // removes deleted rows
    int zap(uint32_t from, uint32_t to); // all rows are removed, a part of them is marked as deleted
    int memoCompress();
    int reindex();
    int verify(); // every tag against the rows: IndexDamaged when they differ; the hook gets the place
    int indexCreate(const Tag4info& tags);
    int indexTagAdd(const Tag4info& tags);
    int fieldsAdd(const Field4info& fields);
    int fieldsRemove(const std::vector<std::string>& names);
    int copyTo(const std::string& utf8Base); // the whole table; no extension. NotOpened: the old one there is in use
    int optimize(int on);                    // 1 on, 0 off, -1 when the table is held alone
    int optimizeWrite(int on);

    int32_t changeCount(); // rises whenever anybody changes the table; 0 after opening

    // The record numbers that the tags leave of a filter: every row that passes is among them.
    int candidates(std::string_view filter, IdSet& recNos);

    // Rows that are copied keep their ids and stamps: detach, and set the next id at the end.
    [[nodiscard]] bool hasAutoIncrement() const;
    void detachAutoIncrement();
    void detachAutoTimestamp();
    void attachAutoValues(); // both again
    int autoIncrementNext(double next);

    [[nodiscard]] Private::Table& table() const { return *m_table; } // for the engine itself

private:
    std::unique_ptr<Private::Table> m_table;
    std::vector<std::unique_ptr<Field4>> m_fields;
    std::vector<std::unique_ptr<Tag4>> m_tags;
    std::unordered_map<std::string_view, Field4*> m_fieldsByName; // the texts are those of the fields

    void BindNames();
    int Rebound(int status); // binds the names to the table's new form
};

} // namespace xbase
