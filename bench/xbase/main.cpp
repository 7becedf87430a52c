// bench-xbase: the table engine beside SQLite, on a table like that of a catalog's pictures.
//
//     build/release/bin/bench-xbase [rows] [folder]
#include "Common/XBase/XBase.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <sqlite3.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <random>
#include <string>
#include <vector>

namespace {

struct ColumnOfBoth {
    const char* name;
    char type; // as tables have it
    int length;
    bool isIndexed;
};

// As many columns, tags and bytes as the assets have.
std::vector<ColumnOfBoth> Columns()
{
    std::vector<ColumnOfBoth> columns
        = {{"NAME", 'C', 781, true}, {"FOLDER_ID", 'B', 8, true}, {"TYPE_ID", 'B', 8, true}, {"RATING", 'I', 4, true},
            {"TAGGED", 'I', 4, true}, {"TAKEN", '7', 8, true}, {"MODIFIED", '7', 8, true}, {"CREATED", '7', 8, true},
            {"SIZE", 'B', 8, true}, {"WIDTH", 'I', 4, true}, {"LABEL", 'C', 20, true}, {"AUTHOR", 'C', 30, false}};
    static constexpr const char* numbers[] = {"N1", "N2", "N3", "N4", "N5", "N6", "N7", "N8", "N9", "N10", "N11", "N12",
        "N13", "N14", "N15", "N16", "N17", "N18", "N19", "N20", "N21", "N22", "N23", "N24", "N25", "N26", "N27", "N28",
        "N29", "N30", "N31", "N32", "N33", "N34", "N35", "N36", "N37", "N38", "N39", "N40"};
    for (const char* name : numbers)
        columns.push_back({name, 'I', 4, columns.size() < 17});
    return columns;
}

struct Asset {
    std::string name, label, author;
    int64_t folder;
    int rating;
    int day;           // since 2000
    std::string taken; // the same as tables take it
    int number;
};

Asset MakeAsset(int number)
{
    static std::minstd_rand s_random(1);
    const int day = number / 30;
    return {fmt::format("IMG_{:04}{}.jpg", number % 10000, s_random() % 50 ? "" : " Holiday"),
        s_random() % 3 ? "" : "Red", fmt::format("Author {}", s_random() % 50), number / 500 + 1,
        static_cast<int>(s_random() % 6), day,
        fmt::format("{}{:02}{:02}10:00:00.000", 2000 + day / 336, day / 28 % 12 + 1, day % 28 + 1), number};
}

double Seconds(const std::function<void()>& work)
{
    const auto begin = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count();
}

// For work that can be repeated: the best of some runs, as others use the machine, too.
double Best(const std::function<void()>& work)
{
    double best = Seconds(work);
    for (int run = 1; run < 7; ++run)
        best = std::min(best, Seconds(work));
    return best;
}

void Expect(bool isTrue, const char* what)
{
    if (isTrue)
        return;
    fmt::print(stderr, "{} went wrong\n", what);
    std::exit(1);
}

// `goal`: how many times as fast we want to be.
void Print(const char* what, double ours, double peer, double times, double goal)
{
    fmt::print("{:44} {:11.2f} us   SQLite {:11.2f} us   {:6.2f} times as fast, goal {:4.1f}{}\n", what,
        ours * 1e6 / times, peer * 1e6 / times, peer / ours, goal, peer / ours < goal ? "  <<<" : "");
}

class Ours {
public:
    explicit Ours(const std::string& folder)
        : m_path(folder + "/ours")
    {
        xbase::Field4info fields;
        xbase::Tag4info tags;
        for (const ColumnOfBoth& column : Columns()) {
            fields.add(column.name, column.type, column.length);
            if (column.isIndexed)
                tags.add(
                    column.name, column.length > 240 ? fmt::format("LEFT(UPPER({}),240)", column.name) : column.name);
        }
        fields.add("ID", 'B', 8, 0, xbase::AutoIncrement);
        fields.add("TS", '7', 8, 0, xbase::AutoTimestamp);
        tags.add("ID_TAG", "ID", "", xbase::DuplicateKey);
        tags.add("ID_ND_TAG", "ID", ".NOT. DELETED()", xbase::DuplicateKey);
        engine.bufferBytes = 15 << 20;
        engine.accessMode = 1;
        table = engine.create(m_path.c_str(), fields, tags);
        Expect(table != nullptr, "creating the table");
        Bind();
    }

    void Reopen(int accessMode)
    {
        table.reset();
        engine.accessMode = accessMode;
        table = engine.open(m_path);
        Expect(table != nullptr, "opening the table");
        Bind();
    }

    void Add(const Asset& asset)
    {
        table->appendStart();
        table->blank();
        name->assign(asset.name);
        label->assign(asset.label);
        author->assign(asset.author);
        folder->assignLong(asset.folder);
        rating->assignLong(asset.rating);
        taken->assignDateTime(asset.taken);
        for (xbase::Field4* field : numbers)
            field->assignLong(asset.number % 100);
        Expect(table->append() == xbase::Done, "adding a row");
    }

    // Reads the names of what a filter finds.
    int Query(const std::string& filter)
    {
        xbase::Relate4 relation(*table);
        relation.querySet(filter);
        int found = 0;
        for (int status = relation.top(); status == xbase::Done; status = relation.skip(1))
            found += name->ptr()[0] != ' ';
        return found;
    }

    xbase::Code4 engine;
    std::unique_ptr<xbase::Data4> table;
    xbase::Field4 *name = nullptr, *label = nullptr, *author = nullptr, *folder = nullptr, *rating = nullptr,
                  *taken = nullptr;
    std::vector<xbase::Field4*> numbers;

private:
    std::string m_path;

    void Bind()
    {
        name = table->field("NAME");
        label = table->field("LABEL");
        author = table->field("AUTHOR");
        folder = table->field("FOLDER_ID");
        rating = table->field("RATING");
        taken = table->field("TAKEN");
        numbers.clear();
        for (int i = 1; i <= 40; ++i)
            numbers.push_back(table->field("N" + std::to_string(i)));
    }
};

class Peer {
public:
    explicit Peer(const std::string& folder)
    {
        Expect(sqlite3_open((folder + "/peer.db").c_str(), &m_base) == SQLITE_OK, "opening SQLite");
        Do("PRAGMA journal_mode=WAL; PRAGMA synchronous=normal; PRAGMA cache_size=-15000");
        std::string create = "CREATE TABLE assets (ID INTEGER PRIMARY KEY";
        std::string insert = "INSERT INTO assets (";
        std::string values;
        std::string indexes;
        for (const ColumnOfBoth& column : Columns()) {
            create += fmt::format(", {} {}", column.name, column.type == 'C' ? "TEXT" : "INTEGER");
            insert += fmt::format("{}{}", values.empty() ? "" : ", ", column.name);
            values += values.empty() ? "?" : ", ?";
            if (column.isIndexed)
                indexes += fmt::format("; CREATE INDEX I_{0} ON assets ({0}{1})", column.name,
                    column.length > 240 ? " COLLATE NOCASE" : "");
        }
        Do(create + ", TS INTEGER)" + indexes + "; CREATE INDEX I_TS ON assets (TS)");
        m_insert = Prepare(insert + ") VALUES (" + values + ")");
    }

    // A further connection, as far as its first statement: that reads the list of columns and indexes.
    void OpenAndClose() const
    {
        sqlite3* base = nullptr;
        sqlite3_stmt* statement = nullptr;
        Expect(sqlite3_open(sqlite3_db_filename(m_base, "main"), &base) == SQLITE_OK
                && sqlite3_prepare_v2(base, "SELECT NAME FROM assets", -1, &statement, nullptr) == SQLITE_OK,
            "opening SQLite again");
        sqlite3_finalize(statement);
        sqlite3_close(base);
    }

    ~Peer()
    {
        for (sqlite3_stmt* statement : m_statements)
            sqlite3_finalize(statement);
        sqlite3_close(m_base);
    }

    void Do(const std::string& text)
    {
        Expect(sqlite3_exec(m_base, text.c_str(), nullptr, nullptr, nullptr) == SQLITE_OK, text.c_str());
    }

    sqlite3_stmt* Prepare(const std::string& text)
    {
        sqlite3_stmt* statement = nullptr;
        Expect(sqlite3_prepare_v2(m_base, text.c_str(), -1, &statement, nullptr) == SQLITE_OK, text.c_str());
        m_statements.push_back(statement);
        return statement;
    }

    void Add(const Asset& asset)
    {
        static const std::vector<ColumnOfBoth> s_columns = Columns();
        int at = 0;
        for (const ColumnOfBoth& column : s_columns) {
            const std::string_view name = column.name;
            ++at;
            const auto text = [&](const std::string& value) {
                sqlite3_bind_text(m_insert, at, value.data(), static_cast<int>(value.size()), SQLITE_STATIC);
            };
            if (name == "NAME")
                text(asset.name);
            else if (name == "LABEL")
                text(asset.label);
            else if (name == "AUTHOR")
                text(asset.author);
            else
                sqlite3_bind_int64(m_insert, at,
                    name == "FOLDER_ID"    ? asset.folder
                        : name == "RATING" ? asset.rating
                        : name == "TAKEN"  ? asset.day
                        : name[0] == 'N'   ? asset.number % 100
                                           : 0);
        }
        Run(m_insert);
    }

    int Run(sqlite3_stmt* statement, std::initializer_list<int64_t> values = {})
    {
        int place = 0;
        for (const int64_t value : values)
            sqlite3_bind_int64(statement, ++place, value);
        int rows = 0;
        int status = 0;
        while ((status = sqlite3_step(statement)) == SQLITE_ROW)
            rows += sqlite3_column_text(statement, 0) != nullptr;
        Expect(status == SQLITE_DONE, "a statement");
        sqlite3_reset(statement);
        return rows;
    }

private:
    sqlite3* m_base = nullptr;
    sqlite3_stmt* m_insert = nullptr;
    std::vector<sqlite3_stmt*> m_statements;
};

// What the system alone asks for the work that is done call by call: where that is above a goal, no code reaches it.
void PrintSystemCalls(const std::string& folder)
{
    const std::string path = folder + "/calls";
    const int file = open(path.c_str(), O_RDWR | O_CREAT, 0600);
    constexpr int times = 20'000;
    const std::vector<char> row(1100);
    const auto each = [&](const char* what, const std::function<bool(off_t)>& calls) {
        const double seconds = Seconds([&] {
            for (off_t i = 0; i < times; ++i)
                Expect(calls(i * std::ssize(row)), what);
        });
        fmt::print("{:44} {:11.2f} us\n", what, seconds * 1e6 / times);
    };
    const auto lock = [&](short kind) {
        struct flock byte = {.l_type = kind, .l_whence = SEEK_SET, .l_start = 0, .l_len = 1, .l_pid = 0};
        return fcntl(file, F_OFD_SETLK, &byte) == 0;
    };
    each("system: a row added to a file", [&](off_t at) { return pwrite(file, row.data(), row.size(), at) > 0; });
    each("system: a block overwritten", [&](off_t at) { return pwrite(file, row.data(), 512, at) > 0; });
    each("system: a lock taken and given back", [&](off_t) { return lock(F_WRLCK) && lock(F_UNLCK); });
    each("system: a file opened and closed", [&](off_t) { return close(open(path.c_str(), O_RDWR)) == 0; });
    close(file);
}

void Compare(int rows, const std::string& folder)
{
    Ours ours(folder);
    Peer peer(folder);
    std::vector<Asset> assets;
    for (int i = 0; i < rows; ++i)
        assets.push_back(MakeAsset(i));
    const auto addAll = [&](auto& base) {
        return Seconds([&] {
            for (const Asset& asset : assets)
                base.Add(asset);
        });
    };

    double mine = addAll(ours) + Seconds([&] { ours.table->flush(); });
    peer.Do("BEGIN");
    double others = addAll(peer) + Seconds([&] { peer.Do("COMMIT"); });
    Print("append, table to itself", mine, others, rows, 2);

    constexpr int seeks = 20'000;
    std::minstd_rand random(2);
    std::vector<int> ids(seeks);
    for (int& id : ids)
        id = static_cast<int>(random() % static_cast<unsigned>(rows)) + 1;
    sqlite3_stmt* byId = peer.Prepare("SELECT NAME FROM assets WHERE ID = ?");
    const auto seekOurs = [&] {
        ours.table->tagSelect(ours.table->tag("ID_ND_TAG"));
        return Best([&] {
            for (const int id : ids)
                Expect(ours.table->seekDouble(id) == xbase::Done && ours.name->ptr()[0] != ' ', "a seek");
        });
    };
    const auto seekPeer = [&] {
        return Best([&] {
            for (const int id : ids)
                peer.Run(byId, {id});
        });
    };
    peer.Do("BEGIN");
    Print("seek by id, table to itself", seekOurs(), seekPeer(), seeks, 2.5);
    peer.Do("COMMIT");
    ours.Reopen(0);
    Print("seek by id, shared", seekOurs(), seekPeer(), seeks, 3);

    constexpr int single = 1000;
    mine = Seconds([&] {
        for (int i = 0; i < single; ++i)
            ours.Add(assets[static_cast<size_t>(i)]);
    });
    others = Seconds([&] {
        for (int i = 0; i < single; ++i)
            peer.Add(assets[static_cast<size_t>(i)]);
    });
    Print("append, each call complete by itself", mine, others, single, 10);

    ours.table->tagSelect(ours.table->tag("ID_ND_TAG"));
    mine = Seconds([&] {
        for (int i = 0; i < single; ++i) {
            ours.table->seekDouble(ids[static_cast<size_t>(i)]);
            ours.table->lock(ours.table->recNo());
            ours.rating->assignLong(i % 6);
            ours.folder->assignLong(i % 200 + 1);
            Expect(ours.table->write() == xbase::Done, "a change");
            ours.table->unlock();
        }
    });
    sqlite3_stmt* change = peer.Prepare("UPDATE assets SET RATING = ?, FOLDER_ID = ? WHERE ID = ?");
    others = Seconds([&] {
        for (int i = 0; i < single; ++i)
            peer.Run(change, {i % 6, i % 200 + 1, ids[static_cast<size_t>(i)]});
    });
    Print("change two indexed columns", mine, others, single, 10);

    // Lists and searches, each once to warm up; the times are for one row of the result or of the table
    struct {
        const char* what;
        const char* filter;
        const char* statement;
        double goal;
        bool perResult;
    } const queries[] = {
        {"walk a folder's rows", "FOLDER_ID = 77", "SELECT NAME FROM assets WHERE FOLDER_ID = 77", 1, true},
        {"range of dates", "TAKEN >= DATETIME(2001,1,1,0,0,0,0) .AND. TAKEN < DATETIME(2001,7,1,0,0,0,0)",
            "SELECT NAME FROM assets WHERE TAKEN >= 336 AND TAKEN < 504", 1, true},
        {"part of a name", "\"2 HOLI\" $ UPPER(NAME)", "SELECT NAME FROM assets WHERE NAME LIKE '%2 holi%'", 3, false},
        {"a text without a tag contains", "\"THOR 49\" $ UPPER(AUTHOR)",
            "SELECT NAME FROM assets WHERE AUTHOR LIKE '%thor 49%'", 1.4, false},
        {"two numbers without tags", "N39 = 7 .AND. N40 > 5", "SELECT NAME FROM assets WHERE N39 = 7 AND N40 > 5", 1,
            false},
    };
    for (const auto& query : queries) {
        ours.table->tagSelect(nullptr);
        sqlite3_stmt* statement = peer.Prepare(query.statement);
        const int found = ours.Query(query.filter);
        Expect(found == peer.Run(statement) && found > 0, query.what);
        mine = Best([&] { ours.Query(query.filter); });
        others = Best([&] { peer.Run(statement); });
        Print(query.what, mine, others, query.perResult ? found : 1, query.goal);
    }
    constexpr int few = 2000;
    mine = Best([&] {
        for (int i = 0; i < few; ++i)
            ours.Query(fmt::format("ID = {} .AND. .NOT. DELETED()", ids[static_cast<size_t>(i)]));
    });
    fmt::print("{:44} {:11.2f} us, goal 21 us\n", "query FIELD = id", mine * 1e6 / few);

    ours.Reopen(1);
    mine = Seconds([&] { Expect(ours.table->reindex() == xbase::Done, "reindex"); });
    others = Seconds([&] { peer.Do("REINDEX"); });
    Print("rebuild all indexes", mine, others, 1, 2);
    ours.Reopen(0);
    constexpr int opens = 50;
    mine = Best([&] {
        for (int i = 0; i < opens; ++i)
            ours.Reopen(0);
    });
    others = Best([&] {
        for (int i = 0; i < opens; ++i)
            peer.OpenAndClose();
    });
    Print("open and close a table", mine, others, opens, 8.5);
}

} // namespace

int main(int argc, char** argv)
{
    const int rows = argc > 1 ? std::atoi(argv[1]) : 100'000;
    std::string folder
        = (argc > 2 ? std::string(argv[2]) : std::filesystem::temp_directory_path().string()) + "/bench-xbaseXXXXXX";
    Expect(mkdtemp(folder.data()) != nullptr, "making a folder");
    Compare(rows, folder);
    PrintSystemCalls(folder);
    std::filesystem::remove_all(folder);
    return 0;
}
