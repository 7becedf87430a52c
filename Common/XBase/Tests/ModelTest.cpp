// Random operations on a table and on plain memory have to give the same.
#include "Common/XBase/Tests/ModelTable.h"

#include <QTemporaryDir>

using namespace xbase;

namespace {

class Model {
public:
    Model(int accessMode, bool isTemporary, unsigned seed)
        : m_random(seed)
        , m_isTemporary(isTemporary)
    {
        m_engine.accessMode = accessMode;
        m_engine.bufferBytes = 200'000; // small enough to be too small
        m_engine.safety = false;
        m_table = CreateModelTable(m_engine, isTemporary ? nullptr : Path().c_str());
    }

    void Run(int operations)
    {
        ASSERT_TRUE(m_table) << m_engine.errorCode;
        for (int i = 1; i <= operations && !testing::Test::HasFailure(); ++i) {
            SCOPED_TRACE("operation " + std::to_string(i));
            Step();
            if (i % 1000 == 0)
                Check();
        }
    }

private:
    QTemporaryDir m_folder{FastFolder()};
    std::mt19937 m_random;
    bool m_isTemporary;
    Code4 m_engine;
    std::unique_ptr<Data4> m_table;
    std::vector<ModelRow> m_rows;

    [[nodiscard]] std::string Path() const { return m_folder.filePath("Model").toStdString(); }
    int Number(int end) { return static_cast<int>(m_random() % static_cast<unsigned>(end)); }

    ModelRow NewRow()
    {
        static constexpr const char* letters[] = {"a", "B", "é", "ž", "Z", " ", "0", "_"};
        ModelRow row;
        for (int i = Number(4) == 0 ? Number(49) : Number(8); i > 0; --i)
            row.name += letters[Number(8)];
        if (Number(3) == 0)
            row.name.insert(0, 200, 'x'); // many equal beginnings
        row.name.erase(row.name.find_last_not_of(' ') + 1);
        row.number = Number(50) - 10;
        row.memo.assign(static_cast<size_t>(Number(3) == 0 ? Number(3000) : 0), static_cast<char>(Number(256)));
        return row;
    }

    uint32_t AnyRow() { return static_cast<uint32_t>(Number(static_cast<int>(m_rows.size()))) + 1; }

    void Step()
    {
        const int what = Number(1000);
        if (m_rows.empty() || what < 450)
            Append();
        else if (what < 700)
            Change();
        else if (what < 800)
            DeleteOrRecall();
        else if (what < 994)
            SeekAndWalk();
        else
            Maintain(what);
    }

    void Append()
    {
        if (Number(50) == 0) {
            const size_t first = m_rows.size();
            for (int i = Number(100); i >= 0; --i)
                m_rows.push_back(NewRow());
            const auto fill = [&](size_t i) { SetFields(*m_table, m_rows[first + i]); };
            ASSERT_EQ(m_table->appendRows(m_rows.size() - first, fill), Done);
        } else {
            m_rows.push_back(NewRow());
            ASSERT_EQ(AppendRow(*m_table, m_rows.back()), Done);
        }
        ASSERT_EQ(m_table->recNo(), m_rows.size());
    }

    void Change()
    {
        const uint32_t recNo = AnyRow();
        ASSERT_EQ(m_table->go(recNo), Done);
        ASSERT_EQ(m_table->lock(recNo), Done);
        ModelRow row = NewRow();
        row.deleted = m_table->deleted();
        SetFields(*m_table, row);
        m_rows[recNo - 1] = row;
        ASSERT_EQ(Number(2) ? m_table->write() : m_table->go(1), Done);
    }

    void DeleteOrRecall()
    {
        const uint32_t recNo = AnyRow();
        ASSERT_EQ(m_table->go(recNo), Done);
        bool& deleted = m_rows[recNo - 1].deleted;
        deleted = !deleted;
        ASSERT_EQ(deleted ? m_table->deleteRec() : m_table->recall(), Done);
    }

    void SeekAndWalk()
    {
        const int wanted = Number(50) - 10;
        std::vector<std::pair<int, uint32_t>> order;
        for (size_t i = 0; i < m_rows.size(); ++i)
            if (!m_rows[i].deleted)
                order.emplace_back(m_rows[i].number, i + 1);
        std::ranges::sort(order);
        auto at = std::ranges::lower_bound(order, std::pair(wanted, 0U));
        m_table->tagSelect(m_table->tag("LIVE_TAG"));
        const int expected = at == order.end() ? EndOfFile : at->first == wanted ? Done : AfterKey;
        ASSERT_EQ(m_table->seekDouble(wanted), expected);
        for (int steps = Number(20); steps > 0 && at != order.end(); --steps) {
            ASSERT_EQ(m_table->recNo(), at->second);
            const long skip = Number(7) - 3;
            const auto target = at - order.begin() + skip;
            const int status = m_table->skip(skip);
            if (target < 0) {
                ASSERT_EQ(status, BeginOfFile);
                at = order.begin();
            } else if (target >= std::ssize(order)) {
                ASSERT_EQ(status, EndOfFile);
                break;
            } else {
                ASSERT_EQ(status, Done);
                at += skip;
            }
        }
    }

    void Maintain(int what)
    {
        if (what == 994) {
            ASSERT_EQ(m_table->zap(1, UINT32_MAX), Done);
            m_rows.clear();
        } else if (what == 995) {
            ASSERT_EQ(m_table->pack(), Done);
            std::erase_if(m_rows, &ModelRow::deleted);
        } else if (what == 996) {
            ASSERT_EQ(m_table->memoCompress(), Done);
        } else if (what == 997) {
            ASSERT_EQ(m_table->reindex(), Done);
        } else if (!m_isTemporary) {
            ASSERT_EQ(m_table->close(), Done);
            m_table = m_engine.open(Path());
            ASSERT_TRUE(m_table) << m_engine.errorCode;
        }
    }

    void Check()
    {
        ASSERT_EQ(Faults(*m_table), "");
        ASSERT_EQ(Difference(*m_table, m_rows), "");
    }
};

TEST(Model, TableAndPlainMemoryAgree)
{
    struct {
        const char* what;
        int accessMode;
        bool isTemporary;
    } const cases[] = {{"shared", 0, false}, {"alone", 1, false}, {"temporary", 0, true}};
    for (const auto& [what, accessMode, isTemporary] : cases) {
        const unsigned seed = std::random_device()();
        SCOPED_TRACE(std::string(what) + ", seed " + std::to_string(seed));
        Model(accessMode, isTemporary, seed).Run(qEnvironmentVariableIsSet("ORV_LONG_TESTS") ? 200'000 : 5'000);
    }
}

} // namespace
