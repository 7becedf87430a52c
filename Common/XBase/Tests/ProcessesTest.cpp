// Several programs on one table, and programs that are killed while they write.
#include "Common/XBase/Tests/ModelTable.h"

#include <QElapsedTimer>

#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <map>

using namespace xbase;

namespace {

class Processes : public testing::Test {
protected:
    void SetUp() override
    {
        Code4 engine;
        ASSERT_TRUE(CreateModelTable(engine, m_path.c_str()));
    }

    // Another process, which ends with what `work` answers: 0 when all is well.
    template<typename Work>
    static pid_t Start(Work work)
    {
        const pid_t process = fork();
        if (process == 0)
            _exit(work());
        return process;
    }

    static int ExitOf(pid_t process)
    {
        int status = -1;
        waitpid(process, &status, 0);
        return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    }

    QTemporaryDir m_folder{FastFolder()};
    std::string m_path = m_folder.filePath("table").toStdString();
};

// --- Killed writers

struct Report { // of a finished call
    uint32_t recNo;
    int number;
};

ModelRow NumberedRow(int number)
{
    return {false, "row " + std::to_string(number), number,
        std::string(static_cast<size_t>(number % 900), static_cast<char>('a' + number % 26))};
}

// Adds and changes rows until it is killed.
int WriteForEver(const std::string& path, int accessMode, int number, int reports)
{
    Code4 engine;
    engine.accessMode = accessMode;
    engine.lockEnforce = true;
    auto table = engine.open(path);
    if (!table)
        return 1;
    std::minstd_rand random(static_cast<unsigned>(number));
    for (;; ++number) {
        const uint32_t count = table->recCount();
        int status = 0;
        if (count < 20 || random() % 2) {
            status = AppendRow(*table, NumberedRow(number));
        } else {
            const auto recNo = static_cast<uint32_t>(random() % count) + 1;
            table->go(recNo);
            table->lock(recNo);
            SetFields(*table, NumberedRow(number));
            status = table->write();
        }
        if (status != Done)
            return 2;
        const Report report{table->recNo(), number};
        if (write(reports, &report, sizeof report) != sizeof report)
            return 3;
    }
}

TEST_F(Processes, NothingThatWasReportedDoneIsMissingAfterAKill)
{
    const int rounds = qEnvironmentVariableIsSet("ORV_LONG_TESTS") ? 400 : 40;
    std::map<uint32_t, int> rows;
    std::minstd_rand random(std::random_device{}());
    int number = 0;
    for (int round = 0; round < rounds; ++round) {
        SCOPED_TRACE("round " + std::to_string(round));
        int pipeEnds[2];
        ASSERT_EQ(pipe(pipeEnds), 0);
        const pid_t writer = Start([&] { return WriteForEver(m_path, round % 2, number + 1, pipeEnds[1]); });
        close(pipeEnds[1]);
        usleep(1000 + random() % 40'000);
        kill(writer, SIGKILL);
        ASSERT_EQ(ExitOf(writer), -1) << "it ended by itself";
        Report report{};
        while (read(pipeEnds[0], &report, sizeof report) == sizeof report) {
            rows[report.recNo] = report.number;
            number = report.number;
        }
        close(pipeEnds[0]);

        Code4 engine;
        auto table = engine.open(m_path);
        ASSERT_TRUE(table) << engine.errorCode;
        ASSERT_EQ(Faults(*table), "");
        table->tagSelect(nullptr);
        int unreported = 0;
        for (int status = table->top(); status == Done; status = table->skip()) {
            const int found = table->field("NUMBER")->asInt();
            ASSERT_EQ(CurrentRow(*table), NumberedRow(found));
            int& expected = rows[table->recNo()];
            if (found == expected)
                continue;
            ASSERT_EQ(found, number + 1); // done, but not reported any more
            expected = found;
            ++unreported;
        }
        ASSERT_EQ(table->recCount(), rows.size());
        ASSERT_LE(unreported, 1);
        number += unreported;
        if (rows.size() > 1500) {
            ASSERT_EQ(table->zap(1, UINT32_MAX), Done);
            rows.clear();
        }
    }
}

// --- Living ones

constexpr int s_rowsOfWriter = 800;

// Half-way it waits for a byte from `goOn`.
int AddRowsAndCount(const std::string& path, int goOn)
{
    Code4 engine;
    engine.lockEnforce = true;
    engine.lockAttempts = 0;
    auto table = engine.open(path);
    if (!table)
        return 1;
    for (int i = 0; i < s_rowsOfWriter; ++i) {
        if (char byte = 0; i == s_rowsOfWriter / 2 && read(goOn, &byte, 1) != 1)
            return 5;
        if (AppendRow(*table, NumberedRow(i + 1)) != Done)
            return 2;
        table->unlock();
        // The first row counts what both have added.
        if (table->go(1) != Done || table->lock(1) != Done)
            return 3;
        table->field("NUMBER")->assignLong(table->field("NUMBER")->asInt() + 1);
        if (table->write() != Done || table->unlock() != Done)
            return 4;
    }
    return 0;
}

TEST_F(Processes, TwoWritersAndAReaderDontDisturbEachOther)
{
    Code4 engine;
    auto table = engine.open(m_path);
    ASSERT_TRUE(table);
    ASSERT_EQ(AppendRow(*table, {}), Done);
    table->unlock();
    const int32_t changesBefore = table->changeCount();

    int goOn[2];
    ASSERT_EQ(pipe(goOn), 0);
    const auto writer = [&] {
        close(goOn[1]);
        return AddRowsAndCount(m_path, goOn[0]);
    };
    const pid_t writers[] = {Start(writer), Start(writer)};
    // Without a lock, the reader never sees half a row.
    QElapsedTimer clock;
    clock.start();
    for (int walks = 0; clock.elapsed() < 60'000 && table->recCount() <= 2U * s_rowsOfWriter; ++walks) {
        if (walks == 1) { // so a slow reader meets them at work, too
            ASSERT_EQ(write(goOn[1], "12", 2), 2);
        }
        table->tagSelect(nullptr);
        Relate4 withMemos(*table);
        withMemos.querySet("'cc' $ MEMO");
        for (int status = withMemos.top(); status == Done; status = withMemos.skip(1))
            ASSERT_NE(table->field("MEMO")->memo().find("cc"), std::string_view::npos);
        table->tagSelect(table->tag("ID_TAG"));
        int64_t last = 0;
        for (int status = table->top(); status == Done; status = table->skip()) {
            const int64_t id = table->field("ID")->asLong();
            ASSERT_GT(id, last);
            last = id;
            if (table->recNo() > 1) {
                ASSERT_EQ(CurrentRow(*table), NumberedRow(table->field("NUMBER")->asInt())) << table->recNo();
            }
        }
    }
    close(goOn[0]);
    close(goOn[1]);
    EXPECT_EQ(ExitOf(writers[0]), 0);
    EXPECT_EQ(ExitOf(writers[1]), 0);

    EXPECT_EQ(table->recCount(), 2U * s_rowsOfWriter + 1);
    EXPECT_GT(table->changeCount(), changesBefore);
    table->go(1);
    EXPECT_EQ(table->field("NUMBER")->asInt(), 2 * s_rowsOfWriter);
    EXPECT_EQ(Faults(*table), "");
}

TEST_F(Processes, WhoLooksAgainUnderTheAppendLockAddsNothingTwice)
{
    const auto addWords = [&] {
        Code4 engine;
        engine.lockAttempts = 0;
        auto table = engine.open(m_path);
        for (int i = 0; i < 300; ++i) {
            const std::string word = "WORD " + std::to_string(i) + ' ';
            uint32_t recNo = 0;
            if (table->lockAppend() != Done)
                return 1;
            if (table->tag("NAME_TAG")->find(word, true, &recNo) != Done
                && AppendRow(*table, {false, word, i, {}}) != Done)
                return 2;
            table->unlock();
        }
        return 0;
    };
    const pid_t one = Start(addWords);
    const pid_t other = Start(addWords);
    EXPECT_EQ(ExitOf(one), 0);
    EXPECT_EQ(ExitOf(other), 0);
    Code4 engine;
    EXPECT_EQ(engine.open(m_path)->recCount(), 300U);
}

// Rows that are read again and again come from memory that all connections of a program share.
TEST_F(Processes, MuchReadRowsAreNeverOldAndKeepNoLockAlive)
{
    Code4 mine;
    Code4 others;
    others.lockAttempts = 1;
    auto table = mine.open(m_path);
    auto same = others.open(m_path);
    std::vector<ModelRow> rows;
    for (int i = 1; i <= 600; ++i)
        ASSERT_EQ(AppendRow(*table, rows.emplace_back(NumberedRow(i))), Done);
    const auto countChanged = [&] {
        Relate4 relation(*same);
        relation.querySet("'changed' $ NAME .AND. .NOT. DELETED()");
        return relation.count();
    };
    for (uint32_t round = 1; round <= 12; ++round) {
        const uint32_t recNo = 50 * round;
        table->go(recNo);
        SetFields(*table, rows[recNo - 1] = {round % 2 == 0, "changed", 0, "new memo"});
        ASSERT_EQ(round % 2 == 0 ? table->deleteRec() : table->write(), Done);
        ASSERT_EQ(Difference(*same, rows), "");
        ASSERT_EQ(countChanged(), (round + 1) / 2);
    }

    ASSERT_EQ(table->lockAll(), Done);
    table.reset();
    EXPECT_EQ(same->lockAll(), Done);
    EXPECT_EQ(same->pack(), Done); // needs the table to itself
    std::erase_if(rows, [](const ModelRow& row) { return row.deleted; });
    EXPECT_EQ(Difference(*same, rows), "");
}

TEST_F(Processes, LocksKeepOthersOut)
{
    Code4 mine;
    Code4 others;
    others.lockAttempts = 1;
    others.lockEnforce = true;
    auto table = mine.open(m_path);
    auto same = others.open(m_path);
    ASSERT_TRUE(table && same);
    ASSERT_EQ(AppendRow(*table, NumberedRow(1)), Done); // keeps the row's lock

    EXPECT_EQ(same->go(1), Done);
    EXPECT_EQ(same->lock(1), NotLocked);
    same->field("NUMBER")->assignLong(5);
    EXPECT_EQ(same->write(), LockRequired);
    EXPECT_EQ(table->unlock(), Done);
    EXPECT_EQ(same->lock(1), Done);

    EXPECT_EQ(same->unlock(), Done);
    EXPECT_EQ(table->lockAll(), Done);
    EXPECT_EQ(same->lockAll(), NotLocked);
    EXPECT_EQ(AppendRow(*same, NumberedRow(2)), NotLocked);
    EXPECT_EQ(same->pack(), Done); // nothing to do
    EXPECT_EQ(same->memoCompress(), NotLocked);

    others.accessMode = 1;
    others.errorCode = 0;
    EXPECT_FALSE(others.open(m_path));
    EXPECT_EQ(others.errorCode, NotOpened);
}

TEST_F(Processes, AClosedTableIsFreeThoughAProcessThatIsBeingStartedHasOurDescriptors)
{
    Code4 engine;
    engine.accessMode = 1;
    auto table = engine.open(m_path);
    ASSERT_TRUE(table);
    const pid_t started = Start([] { return pause(); });
    table.reset();
    EXPECT_TRUE(engine.open(m_path)) << engine.errorCode;
    kill(started, SIGKILL);
    ExitOf(started);
}

} // namespace
