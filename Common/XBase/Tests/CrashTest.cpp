// Ends the writing at every single write, as a kill or a full disk would, and looks at what is left.
#include "Common/XBase/Private/File.h"
#include "Common/XBase/Tests/ModelTable.h"

#include <fcntl.h>
#include <unistd.h>

using namespace xbase;
using xbase::Private::WriteStop;

namespace {

ModelRow MakeRow(int number)
{
    // Long names fill the blocks of the index quickly, so that changes split them.
    return {false, std::string(100, static_cast<char>('a' + number % 7)) + std::to_string(number), number,
        number % 2 ? std::string(100 + number, 'm') : std::string()};
}

struct ChangeCase {
    const char* what;
    int (*change)(Code4& engine, Data4& table);
    void (*expect)(std::vector<ModelRow>& rows);
    bool makesIndexAnew = false;
    bool isWholeAlone = true; // else only while others may have the table open, too
};

int Rewrite(Data4& table, uint32_t recNo, const ModelRow& row)
{
    table.go(recNo);
    if (const int status = table.lock(recNo); status != Done)
        return status;
    SetFields(table, row);
    return table.write();
}

constexpr uint32_t s_rows = 60;

const ChangeCase s_changes[] = {
    {"appended", [](Code4&, Data4& table) { return AppendRow(table, MakeRow(100)); },
        [](std::vector<ModelRow>& rows) { rows.push_back(MakeRow(100)); }},
    {"appended with a large memo",
        [](Code4&, Data4& table) {
            ModelRow row = MakeRow(3);
            row.memo.assign(100'000, 'x');
            return AppendRow(table, row);
        },
        [](std::vector<ModelRow>& rows) {
            rows.push_back(MakeRow(3));
            rows.back().memo.assign(100'000, 'x');
        }},
    {"appended together",
        [](Code4&, Data4& table) {
            return table.appendRows(5, [&](size_t i) { SetFields(table, MakeRow(200 + static_cast<int>(i))); });
        },
        [](std::vector<ModelRow>& rows) {
            for (int number = 200; number < 205; ++number)
                rows.push_back(MakeRow(number));
        },
        false, false},
    {"changed", [](Code4&, Data4& table) { return Rewrite(table, 12, MakeRow(41)); },
        [](std::vector<ModelRow>& rows) { rows[11] = MakeRow(41); }},
    {"deleted",
        [](Code4&, Data4& table) {
            table.go(5);
            table.lock(5);
            return table.deleteRec();
        },
        [](std::vector<ModelRow>& rows) { rows[4].deleted = true; }},
    {"emptied",
        [](Code4&, Data4& table) {
            table.lockAll();
            return table.zap(1, UINT32_MAX);
        },
        [](std::vector<ModelRow>& rows) { rows.clear(); }},
    {"packed", [](Code4&, Data4& table) { return table.pack(); },
        [](std::vector<ModelRow>& rows) { std::erase_if(rows, &ModelRow::deleted); }, true},
    {"with compact memos", [](Code4&, Data4& table) { return table.memoCompress(); }, [](std::vector<ModelRow>&) {},
        true},
    {"reindexed", [](Code4&, Data4& table) { return table.reindex(); }, [](std::vector<ModelRow>&) {}, true},
};

class Crash : public testing::Test {
protected:
    void SetUp() override
    {
        Code4 engine;
        auto table = CreateModelTable(engine, Base("original").c_str());
        for (uint32_t i = 0; i < s_rows; ++i) {
            m_rows.push_back(MakeRow(static_cast<int>(i)));
            ASSERT_EQ(AppendRow(*table, m_rows.back()), Done);
        }
        table->go(30);
        ASSERT_EQ(table->deleteRec(), Done);
        m_rows[29].deleted = true;
    }

    [[nodiscard]] std::string Base(const char* name) const { return m_folder.filePath(name).toStdString(); }

    void StartOver()
    {
        for (const char* extension : {".dbf", ".cdx", ".fpt", ".dbf.new", ".cdx.new", ".fpt.new"}) {
            const QString to = m_folder.filePath("table") + extension;
            QFile::remove(to);
            QFile::copy(m_folder.filePath("original") + extension, to);
        }
        // Of a new index most of the redo area was never written, which the copy doesn't keep.
        constexpr off_t from = 8192, length = 49'152;
        const int index = open((Base("table") + ".cdx").c_str(), O_RDWR | O_CLOEXEC);
        fallocate(index, FALLOC_FL_PUNCH_HOLE | FALLOC_FL_KEEP_SIZE, from, length);
        close(index);
    }

    // What the table holds now, and whether it is sound. A stop at the n-th write of the opening may come first.
    std::string Look(const std::vector<ModelRow>& before, const std::vector<ModelRow>& after, bool hasToBeDone)
    {
        Code4 engine;
        auto table = engine.open(Base("table"));
        if (!table)
            return "can't be opened: " + std::to_string(engine.errorCode);
        if (const std::string faults = Faults(*table); !faults.empty())
            return faults;
        const std::string notDone = Difference(*table, after);
        if (notDone.empty())
            return {};
        return hasToBeDone ? "lost: " + notDone : Difference(*table, before);
    }

    QTemporaryDir m_folder{FastFolder()};
    std::vector<ModelRow> m_rows;
};

// A copy-on-write disk that is full has no room even for what overwrites other bytes.
TEST_F(Crash, AfterAnIndexCouldNotBeMadeAnewAllGoOnWithTheTable)
{
    StartOver();
    Code4 engine, other;
    const auto table = engine.open(Base("table")), same = other.open(Base("table"));
    for (int writes = 0; writes < 4; ++writes) {
        WriteStop::After(writes, WriteStop::Kill);
        EXPECT_NE(table->reindex(), Done);
        WriteStop::Off();
        for (Data4* const each : {same.get(), table.get()}) {
            m_rows.push_back(MakeRow(static_cast<int>(m_rows.size())));
            ASSERT_EQ(AppendRow(*each, m_rows.back()), Done) << writes;
        }
    }
    EXPECT_EQ(Faults(*table), "");
    EXPECT_EQ(Difference(*table, m_rows), "");
}

TEST_F(Crash, KilledAtAnyWriteTheChangeIsWholeOrNotThere)
{
    for (const int accessMode : {0, 1})
        for (const ChangeCase& change : s_changes) {
            if (accessMode != 0 && !change.isWholeAlone)
                continue;
            std::vector<ModelRow> after = m_rows;
            change.expect(after);
            bool wasStopped = true;
            const int rebuilds = xbase::Private::Table::CountRebuilds();
            for (int writes = 0; wasStopped; ++writes) {
                // Then recovery is killed, too, at each of its writes.
                bool recoveryStopped = true;
                for (int recoveryWrites = 0; recoveryStopped; ++recoveryWrites) {
                    SCOPED_TRACE(std::string(accessMode ? "alone, " : "shared, ") + change.what
                        + ", killed before write " + std::to_string(writes) + ", recovery before "
                        + std::to_string(recoveryWrites));
                    StartOver();
                    int status = 0;
                    {
                        Code4 engine;
                        engine.accessMode = accessMode;
                        auto table = engine.open(Base("table"));
                        ASSERT_TRUE(table);
                        WriteStop::After(writes, WriteStop::Kill);
                        status = change.change(engine, *table);
                    }
                    wasStopped = WriteStop::Off();
                    {
                        WriteStop::After(recoveryWrites, WriteStop::Kill);
                        Code4 engine;
                        engine.open(Base("table"));
                    }
                    recoveryStopped = WriteStop::Off();
                    ASSERT_EQ(Look(m_rows, after, status == Done), "");
                }
            }
            if (accessMode == 0 && !change.makesIndexAnew) {
                EXPECT_EQ(xbase::Private::Table::CountRebuilds(), rebuilds) << change.what;
            }
        }
}

// Then it writes through mapped pages.
TEST_F(Crash, ATableThatHasBeenBusyIsJustAsSafe)
{
    std::vector<ModelRow> before = m_rows;
    before.resize(s_rows + 40, MakeRow(2));
    std::vector<ModelRow> after = before;
    after.push_back(MakeRow(3));
    for (const int accessMode : {0, 1}) {
        bool wasStopped = true;
        for (int writes = 0; wasStopped; ++writes) {
            StartOver();
            int status = 0;
            {
                Code4 engine;
                engine.accessMode = accessMode;
                const auto table = engine.open(Base("table"));
                while (table->recCount() < before.size())
                    ASSERT_EQ(AppendRow(*table, before.back()), Done);
                WriteStop::After(writes, WriteStop::Kill);
                status = AppendRow(*table, after.back());
            }
            wasStopped = WriteStop::Off();
            ASSERT_EQ(Look(before, after, status == Done), "") << "mode " << accessMode << ", write " << writes;
        }
    }
}

TEST_F(Crash, OnAFullDiskTheTableStaysAsItWas)
{
    for (const int accessMode : {0, 1})
        for (const ChangeCase& change : s_changes) {
            if (accessMode != 0 && !change.isWholeAlone)
                continue;
            std::vector<ModelRow> after = m_rows;
            change.expect(after);
            bool wasStopped = true;
            for (int writes = 0; wasStopped; ++writes) {
                SCOPED_TRACE(std::string(accessMode ? "alone, " : "shared, ") + change.what + ", full before write "
                    + std::to_string(writes));
                StartOver();
                {
                    Code4 engine;
                    engine.accessMode = accessMode;
                    auto table = engine.open(Base("table"));
                    ASSERT_TRUE(table);
                    WriteStop::After(writes, WriteStop::FullDisk);
                    const int status = change.change(engine, *table);
                    wasStopped = WriteStop::Off();
                    ASSERT_TRUE(status == Done || status == FileFailed) << status;
                    // The open table is as good as a new one.
                    ASSERT_EQ(Difference(*table, status == Done ? after : m_rows), "");
                    ASSERT_EQ(Faults(*table), "");
                    ASSERT_EQ(AppendRow(*table, MakeRow(7)), Done);
                    ASSERT_EQ(Faults(*table), "");
                }
                std::vector<ModelRow> plusOne = m_rows;
                plusOne.push_back(MakeRow(7));
                after.push_back(MakeRow(7));
                ASSERT_EQ(Look(plusOne, after, false), "");
                after.pop_back();
            }
        }
}

} // namespace
