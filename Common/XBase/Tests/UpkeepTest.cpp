// Columns and tags that change, copies, exchanged and repaired tables, and those that other programs have made.
#include "Common/XBase/Private/File.h"
#include "Common/XBase/Tests/ModelTable.h"

#include <unistd.h>

using namespace xbase;
using xbase::Private::WriteStop;

namespace {

class Upkeep : public testing::Test {
protected:
    void SetUp() override
    {
        Code4 engine;
        auto table = CreateModelTable(engine, Path("table").c_str());
        for (int i = 0; i < 50; ++i) {
            m_rows.push_back({false, "row " + std::to_string(i), i % 7, std::string(static_cast<size_t>(i * 20), 'm')});
            ASSERT_EQ(AppendRow(*table, m_rows.back()), Done);
        }
    }

    [[nodiscard]] std::string Path(const char* name) const { return m_folder.filePath(name).toStdString(); }

    QByteArray Contents(const char* name) const
    {
        QFile file(m_folder.filePath(name));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }

    void Overwrite(const char* name, qint64 offset, const QByteArray& bytes) const
    {
        QFile file(m_folder.filePath(name));
        ASSERT_TRUE(file.open(QIODevice::ReadWrite));
        file.seek(offset);
        file.write(bytes);
    }

    // Empty when the table has these rows and every tag fits.
    static std::string Wrong(Data4& table, const std::vector<ModelRow>& rows)
    {
        const std::string difference = Difference(table, rows);
        return difference.empty() ? Faults(table) : difference;
    }

    QTemporaryDir m_folder{FastFolder()};
    std::vector<ModelRow> m_rows;
};

TEST_F(Upkeep, ColumnsAndTagsComeAndGo)
{
    Code4 engine;
    auto table = engine.open(Path("table"));
    Field4* const name = table->field("NAME");
    Tag4* const live = table->tag("LIVE_TAG");
    Field4info more;
    more.add("COLOUR", 'C', 12);
    more.add("REMARK", 'M');
    ASSERT_EQ(table->fieldsAdd(more), Done);
    EXPECT_EQ(table->field("NAME"), name); // callers keep them
    EXPECT_EQ(table->tag("LIVE_TAG"), live);
    EXPECT_EQ(Wrong(*table, m_rows), "");
    Tag4info tags;
    tags.add("COLOUR_TAG", "COLOUR");
    ASSERT_EQ(table->indexTagAdd(tags), Done);
    table->go(7);
    table->lock(7);
    table->field("COLOUR")->assign("red");
    table->field("REMARK")->memoAssign("a remark");
    ASSERT_EQ(table->write(), Done);
    table->tagSelect(table->tag("COLOUR_TAG"));
    ASSERT_EQ(table->seek("red"), Done);
    EXPECT_EQ(table->field("REMARK")->memo(), "a remark");

    ASSERT_EQ(table->fieldsRemove({"COLOUR"}), Done);
    EXPECT_FALSE(table->tag("COLOUR_TAG")); // it had no key any more
    EXPECT_EQ(Wrong(*table, m_rows), "");
}

TEST_F(Upkeep, ACopyIsATableWithItsIndex)
{
    struct {
        const char* what;
        int accessMode;
        bool isTemporary;
    } const cases[] = {{"shared", 0, false}, {"alone", 1, false}, {"temporary", 0, true}};
    for (const auto& [what, accessMode, isTemporary] : cases) {
        SCOPED_TRACE(what);
        Code4 engine;
        engine.accessMode = accessMode;
        auto table = isTemporary ? CreateModelTable(engine, nullptr) : engine.open(Path("table"));
        if (isTemporary)
            for (const ModelRow& row : m_rows)
                AppendRow(*table, row);
        ASSERT_EQ(table->copyTo(Path("copy")), Done);
        Code4 other;
        const int rebuilds = xbase::Private::Table::CountRebuilds();
        auto copy = other.open(Path("copy"));
        ASSERT_TRUE(copy) << other.errorCode;
        EXPECT_EQ(Wrong(*copy, m_rows), "");
        EXPECT_EQ(xbase::Private::Table::CountRebuilds(), rebuilds);
        EXPECT_EQ(AppendRow(*copy, {}), Done);
        EXPECT_EQ(copy->field("ID")->asLong(), 51);
    }
}

TEST_F(Upkeep, AnExchangedTableIsTheOldOrTheNewOne)
{
    bool wasStopped = true;
    for (int writes = 0; wasStopped; ++writes) {
        SCOPED_TRACE("killed before write " + std::to_string(writes));
        const std::vector<ModelRow> newRows = {{false, "the only one", 1, "its memo"}};
        Code4 engine;
        engine.safety = false;
        ASSERT_EQ(engine.open(Path("table"))->copyTo(Path("old")), Done);
        AppendRow(*CreateModelTable(engine, Path("new").c_str()), newRows[0]);
        WriteStop::After(writes, WriteStop::Kill);
        const int status = Code4::replaceTable(Path("new"), Path("old"));
        wasStopped = WriteStop::Off();
        auto table = engine.open(Path("old"));
        ASSERT_TRUE(table) << engine.errorCode;
        if (status == Done || table->recCount() == 1)
            EXPECT_EQ(Wrong(*table, newRows), "");
        else
            EXPECT_EQ(Wrong(*table, m_rows), "");
    }
    Code4 engine;
    const auto user = engine.open(Path("table"));
    EXPECT_EQ(Code4::replaceTable(Path("old"), Path("table")), NotOpened);
}

TEST_F(Upkeep, RepairsTheCountInAHeader)
{
    for (const char count : {'\x08', '\x7F'}) {
        Overwrite("table.dbf", 4, QByteArray(1, count));
        ASSERT_EQ(Code4::repairHeader(Path("table.dbf")), Done);
        Code4 engine;
        EXPECT_EQ(Wrong(*engine.open(Path("table")), m_rows), "");
    }
    Overwrite("table.dbf", 10, QByteArray(2, '\0')); // rows without a length
    const QByteArray before = Contents("table.dbf");
    EXPECT_EQ(Code4::repairHeader(Path("table.dbf")), NotADataFile);
    EXPECT_EQ(Contents("table.dbf"), before);
}

TEST_F(Upkeep, AMissingIndexIsMadeByWhoKnowsTheTags)
{
    QFile::remove(m_folder.filePath("table.cdx"));
    Code4 engine;
    EXPECT_FALSE(engine.open(Path("table")));
    EXPECT_EQ(engine.errorCode, IndexDamaged);

    engine.autoOpen = false;
    engine.accessMode = 1;
    auto table = engine.open(Path("table"));
    ASSERT_TRUE(table);
    EXPECT_FALSE(table->tagDefault());
    Tag4info tags;
    tags.add("ID_TAG", "ID", "", DuplicateKey);
    tags.add("NAME_TAG", "NAME");
    ASSERT_EQ(table->indexCreate(tags), Done);
    table.reset();
    engine.autoOpen = true;
    engine.accessMode = 0;
    table = engine.open(Path("table"));
    ASSERT_TRUE(table) << engine.errorCode;
    EXPECT_EQ(Wrong(*table, m_rows), "");
    EXPECT_TRUE(table->tag("NAME_TAG"));
}

TEST_F(Upkeep, ATableOfAnotherProgramIsNotTrustedWithItsIndex)
{
    Overwrite("table.dbf", 12, QByteArray(20, '\0'));       // nothing there is ours
    Overwrite("table.cdx", 0x10600, QByteArray(2000, 'x')); // behind the list of tags
    const QByteArray before = Contents("table.dbf") + Contents("table.cdx");
    {
        Code4 reader;
        reader.readOnly = true;
        const auto table = reader.open(Path("table"));
        ASSERT_TRUE(table) << reader.errorCode;
        EXPECT_EQ(Wrong(*table, m_rows), "");
        EXPECT_EQ(AppendRow(*table, {}), ReadOnlyTable);
    }
    EXPECT_EQ(Contents("table.dbf") + Contents("table.cdx"), before);
}

TEST_F(Upkeep, AReaderSeesAnUnfinishedChangeWithoutWriting)
{
    std::vector<ModelRow> after = m_rows;
    after.push_back({false, "new", 3, "memo"});
    bool wasStopped = true;
    for (int writes = 0; wasStopped; ++writes) {
        SCOPED_TRACE("killed before write " + std::to_string(writes));
        Code4 engine;
        engine.open(Path("table"))->copyTo(Path("copy"));
        {
            Code4 writer;
            auto table = writer.open(Path("copy"));
            WriteStop::After(writes, WriteStop::Kill);
            AppendRow(*table, after.back());
        }
        wasStopped = WriteStop::Off();
        const QByteArray files = Contents("copy.dbf") + Contents("copy.cdx") + Contents("copy.fpt");
        Code4 reader;
        reader.readOnly = true;
        const auto table = reader.open(Path("copy"));
        ASSERT_TRUE(table) << reader.errorCode;
        EXPECT_EQ(Wrong(*table, table->recCount() == m_rows.size() ? m_rows : after), "");
        EXPECT_EQ(Contents("copy.dbf") + Contents("copy.cdx") + Contents("copy.fpt"), files);
    }
}

TEST_F(Upkeep, AChangeTooBigForTheRedoAreaIsWholeAllTheSame)
{
    Code4 engine;
    Field4info fields;
    fields.add("WIDE", 'C', 60'000);
    Tag4info tags;
    for (int i = 0; i < 30; ++i)
        tags.add("TAG" + std::to_string(i), "LEFT(WIDE,240)");
    bool wasStopped = true;
    for (int writes = 0; wasStopped; ++writes) {
        SCOPED_TRACE("killed before write " + std::to_string(writes));
        engine.safety = false;
        {
            auto table = engine.create(Path("wide").c_str(), fields, tags);
            ASSERT_TRUE(table) << engine.errorCode;
            for (const char letter : {'a', 'b'}) {
                table->appendStart();
                table->field(0)->assign(std::string(60'000, letter));
                ASSERT_EQ(table->append(), Done);
            }
            WriteStop::After(writes, WriteStop::Kill);
            table->field(0)->assign(std::string(60'000, 'c'));
            table->write();
        }
        wasStopped = WriteStop::Off();
        auto table = engine.open(Path("wide"));
        ASSERT_TRUE(table) << engine.errorCode;
        ASSERT_EQ(table->go(2), Done);
        const std::string_view wide = table->field(0)->memo();
        EXPECT_TRUE(wide == std::string(60'000, 'b') || wide == std::string(60'000, 'c'));
        EXPECT_EQ(Faults(*table), "");
    }
}

TEST_F(Upkeep, APackedTableForgetsDeletedRows)
{
    for (const int accessMode : {0, 1}) { // shared and alone
        {
            Code4 engine;
            auto table = engine.open(Path("table"));
            ASSERT_EQ(AppendRow(*table, {false, "secret", 0, "m"}), Done);
            ASSERT_EQ(table->deleteRec(), Done);
            table.reset();
            engine.accessMode = accessMode;
            table = engine.open(Path("table"));
            for (uint32_t row = 1; accessMode != 0 && row <= table->recCount(); ++row) // also when none is left
                ASSERT_TRUE(table->go(row) == Done && table->deleteRec() == Done);
            ASSERT_EQ(table->pack(), Done);
        }
        for (const QString& file : QDir(m_folder.path()).entryList(QDir::Files))
            EXPECT_FALSE(Contents(file.toUtf8()).toLower().contains("secret")) << accessMode << file.toStdString();
    }
}

TEST_F(Upkeep, OneProgramClaimsTheCatalog)
{
    EXPECT_FALSE(Code4::claimed(Path("table.dbf")));
    const int claim = Code4::claim(Path("table.dbf"));
    ASSERT_GE(claim, 0);
    EXPECT_TRUE(Code4::claimed(Path("table.dbf")));
    EXPECT_EQ(Code4::claim(Path("table.dbf")), -1);
    close(claim);
    EXPECT_FALSE(Code4::claimed(Path("table.dbf")));
}

} // namespace
