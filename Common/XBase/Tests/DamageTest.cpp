// Files with random bytes changed, cut or extended: any answer will do, but no crash, no endless loop.
#include "Common/XBase/Private/Checksum.h"
#include "Common/XBase/Tests/ModelTable.h"

using namespace xbase;

namespace {

// Uses the table as a program would.
void UseEverything(const std::string& path, int accessMode, bool readOnly)
{
    Code4 engine;
    engine.accessMode = accessMode;
    engine.readOnly = readOnly;
    auto table = engine.open(path);
    if (!table)
        return;
    for (Tag4* tag = nullptr;;) {
        tag = table->tagNext(tag);
        table->tagSelect(tag);
        uint32_t rows = 0;
        for (int status = table->top(); status == Done && rows <= table->recCount() + 1; status = table->skip(), ++rows)
            for (int i = 0; i < table->fieldCount(); ++i)
                table->field(i)->memo();
        ASSERT_LE(rows, table->recCount() + 1);
        table->seek("a");
        if (!tag)
            break;
    }
    Relate4 relation(*table);
    relation.querySet("NUMBER > 3 .AND. 'A' $ UPPER(NAME)");
    relation.count();
    if (!readOnly && table->field("NAME") && table->field("NUMBER") && table->field("MEMO")) {
        AppendRow(*table, {false, "new", 5, "memo"});
        table->go(1);
        table->deleteRec();
        table->pack();
    }
}

TEST(Damage, NeitherCrashesNorHangs)
{
    QTemporaryDir folder{FastFolder()};
    {
        Code4 engine;
        auto table = CreateModelTable(engine, folder.filePath("good").toStdString().c_str());
        for (int i = 0; i < 150; ++i)
            AppendRow(*table, {false, std::string(static_cast<size_t>(i), 'n'), i, std::string(i % 3 ? 0 : 50, 'm')});
    }
    const unsigned seed = std::random_device()();
    std::minstd_rand random(seed);
    const int rounds = qEnvironmentVariableIsSet("ORV_LONG_TESTS") ? 5000 : 300;
    for (int round = 0; round < rounds; ++round) {
        SCOPED_TRACE("seed " + std::to_string(seed) + ", round " + std::to_string(round));
        const char* const extensions[] = {".dbf", ".cdx", ".fpt"};
        for (const char* extension : extensions) {
            QFile good(folder.filePath("good") + extension);
            ASSERT_TRUE(good.open(QIODevice::ReadOnly));
            QByteArray bytes = good.readAll();
            if (extension == extensions[round % 3]) {
                // Headers matter most; the redo area is long and mostly empty.
                const qsizetype reach = random() % 2 ? std::min<qsizetype>(bytes.size(), 600) : bytes.size();
                for (int changes = static_cast<int>(random() % 20); changes >= 0; --changes)
                    bytes[static_cast<qsizetype>(random()) % reach] = static_cast<char>(random());
                if (random() % 4 == 0)
                    bytes.truncate(static_cast<qsizetype>(random()) % bytes.size());
                if (random() % 8 == 0)
                    bytes.append(static_cast<qsizetype>(random() % 10'000), static_cast<char>(random()));
            }
            QFile bad(folder.filePath("bad") + extension);
            ASSERT_TRUE(bad.open(QIODevice::WriteOnly | QIODevice::Truncate));
            bad.write(bytes);
        }
        UseEverything(folder.filePath("bad").toStdString(), round % 2, round % 5 == 0);
    }
}

// Busy tables look at their files through mapped pages, which the system takes away with the file.
TEST(Damage, FilesThatAreCutWhileTheyAreUsedDontEndTheProgram)
{
    for (const int accessMode : {0, 1})
        for (const char* file : {"cut.dbf", "cut.cdx"}) {
            QTemporaryDir folder{FastFolder()};
            Code4 engine;
            engine.accessMode = accessMode;
            const auto table = CreateModelTable(engine, folder.filePath("cut").toStdString().c_str());
            for (int i = 0; i < 100; ++i)
                ASSERT_EQ(AppendRow(*table, {false, "name", i, ""}), Done);
            for (uint32_t recNo = 0; recNo < 100; ++recNo)
                table->go(recNo * 37 % 100 + 1);
            ASSERT_TRUE(QFile::resize(folder.filePath(file), 0));
            table->go(50);
            AppendRow(*table, {false, "name", 100, ""});
        }
}

TEST(Damage, ATableThatIsOverwrittenByALongerOneWhileItIsOpenIsRefused)
{
    for (const bool readOnly : {false, true}) {
        QTemporaryDir folder{FastFolder()};
        const std::string path = folder.filePath("table").toStdString();
        Code4 engine;
        ASSERT_EQ(AppendRow(*CreateModelTable(engine, path.c_str()), {false, "name", 1, ""}), Done);
        engine.readOnly = readOnly;
        const auto table = engine.open(path);
        ASSERT_EQ(table->go(1), Done);

        QFile file(folder.filePath("table.dbf"));
        ASSERT_TRUE(file.open(QIODevice::ReadWrite));
        Private::DataHeader header;
        ASSERT_EQ(file.read(reinterpret_cast<char*>(&header), sizeof header), sizeof header);
        header.rowLength = 60'000;
        header.counter += 2;
        file.seek(0);
        file.write(reinterpret_cast<const char*>(&header), sizeof header);
        file.resize(1'000'000);
        file.close();
        EXPECT_EQ(table->go(1), NotADataFile);
        EXPECT_EQ(table->top(), NotADataFile);
        if (!readOnly)
            EXPECT_EQ(AppendRow(*table, {false, "name", 2, ""}), NotADataFile);
    }
}

TEST(Damage, AnEmptiedMemoFileIsRefused)
{
    QTemporaryDir folder{FastFolder()};
    const std::string path = folder.filePath("table").toStdString();
    Code4 engine;
    ASSERT_EQ(AppendRow(*CreateModelTable(engine, path.c_str()), {false, "name", 1, "memo"}), Done);
    ASSERT_TRUE(QFile::resize(folder.filePath("table.fpt"), 0));
    EXPECT_FALSE(engine.open(path));
    EXPECT_EQ(engine.errorCode, MemoDamaged);
    engine.readOnly = true; // the rows can still be saved
    EXPECT_TRUE(engine.open(path));
}

TEST(Damage, ChecksumsAreTheSameOnEveryProcessor)
{
    EXPECT_EQ(Private::Checksum("123456789", 9), 0xCBF43926);
    std::string bytes(1000, 0);
    std::ranges::generate(bytes, std::minstd_rand());
    uint32_t oneByOne = 0;
    for (size_t length = 1; length <= bytes.size(); ++length) {
        oneByOne = Private::Checksum(&bytes[length - 1], 1, oneByOne);
        ASSERT_EQ(Private::Checksum(&bytes[1], length - 1, Private::Checksum(bytes.data(), 1)), oneByOne);
    }
}

TEST(Damage, AnyTextCanBeAnExpression)
{
    Code4 engine;
    const auto table = CreateModelTable(engine, nullptr);
    AppendRow(*table, {false, "a", 1, "b"});
    constexpr std::string_view pieces[] = {"NAME", "NUMBER", "MEMO", "\"a\"", "'", "12", ".5", "(", ")", "+", "-", "=",
        "<>", "$", ">=", ".AND.", ".OR.", ".NOT.", "UPPER(", "LEFT(", ",3)", "STRZERO(", "PADR(", "DELETED()",
        "DATETIME(1,2,3,4,5,6,7)", " ", "->", "\xFF"};
    std::minstd_rand random(std::random_device{}());
    for (int i = 0; i < 50'000; ++i) {
        std::string text;
        for (unsigned length = random() % 12; length > 0; --length)
            text += pieces[random() % std::size(pieces)];
        SCOPED_TRACE(text);
        Relate4 relation(*table);
        relation.querySet(text);
        const int status = relation.top();
        ASSERT_TRUE(status == Done || status == EndOfFile || status == BadExpression) << status;
    }
}

} // namespace
