// A table together with what it should hold, kept in plain memory.
#pragma once

#include "Common/XBase/Private/Failure.h"
#include "Common/XBase/Private/Table.h"
#include "Common/XBase/XBase.h"

#include <QDir>
#include <QFileInfo>
#include <QTemporaryDir>

#include <gmock/gmock.h>

#include <algorithm>
#include <random>
#include <string>
#include <vector>

// Where syncing costs nothing: for tests that do it thousands of times.
inline QString FastFolder()
{
    return QFileInfo(QStringLiteral("/dev/shm")).isWritable() ? QStringLiteral("/dev/shm/xbaseXXXXXX")
                                                              : QDir::tempPath() + QStringLiteral("/xbaseXXXXXX");
}

struct ModelRow {
    bool deleted = false;
    std::string name;
    int number = 0;
    std::string memo;

    bool operator==(const ModelRow&) const = default;
};

inline std::unique_ptr<xbase::Data4> CreateModelTable(xbase::Code4& engine, const char* path)
{
    xbase::Field4info fields;
    fields.add("NAME", 'C', 300);
    fields.add("NUMBER", 'I');
    fields.add("MEMO", 'X');
    fields.add("ID", 'B', 8, 0, xbase::AutoIncrement);
    fields.add("TS", '7', 8, 0, xbase::AutoTimestamp);
    xbase::Tag4info tags;
    tags.add("NAME_TAG", "LEFT(UPPER(NAME),240)");
    tags.add("LIVE_TAG", "NUMBER", ".NOT. DELETED()");
    tags.add("PAIR_TAG", "STRZERO(NUMBER,10)+STRZERO(ID,10)");
    tags.add("ID_TAG", "ID", "", xbase::DuplicateKey);
    tags.add("TS_TAG", "TS");
    return engine.create(path, fields, tags);
}

inline std::string TrimmedName(xbase::Data4& table)
{
    const std::string name(table.field("NAME")->memo());
    return name.substr(0, name.find_last_not_of(' ') + 1);
}

inline ModelRow CurrentRow(xbase::Data4& table)
{
    return {
        table.deleted(), TrimmedName(table), table.field("NUMBER")->asInt(), std::string(table.field("MEMO")->memo())};
}

inline void SetFields(xbase::Data4& table, const ModelRow& row)
{
    table.field("NAME")->assign(row.name);
    table.field("NUMBER")->assignLong(row.number);
    table.field("MEMO")->memoAssign(row.memo);
}

inline int AppendRow(xbase::Data4& table, const ModelRow& row)
{
    table.appendStart();
    table.blank();
    SetFields(table, row);
    return table.append();
}

// Every tag against the rows; answers what is wrong.
inline std::string Faults(xbase::Data4& table)
{
    try {
        table.table().Verify();
        return {};
    } catch (const xbase::Private::Failure& failure) {
        return failure.what;
    }
}

// Every row of the table; answers where it first differs from these.
inline std::string Difference(xbase::Data4& table, const std::vector<ModelRow>& rows)
{
    table.tagSelect(nullptr);
    size_t count = 0;
    for (int status = table.top(); status == xbase::Done; status = table.skip(), ++count) {
        if (count >= rows.size())
            return "more than " + std::to_string(count) + " rows";
        const ModelRow row = CurrentRow(table);
        const ModelRow& expected = rows[count];
        const std::string where = " of row " + std::to_string(count + 1);
        if (row.name != expected.name)
            return "name" + where + ": " + row.name + " instead of " + expected.name;
        if (row.memo != expected.memo)
            return "memo" + where + ": " + std::to_string(row.memo.size()) + " bytes, expected "
                + std::to_string(expected.memo.size());
        if (row != expected)
            return "number or mark" + where;
    }
    return count == rows.size() ? "" : "only " + std::to_string(count) + " rows of " + std::to_string(rows.size());
}
