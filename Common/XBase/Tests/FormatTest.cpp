// Readers by others have to find the same values, and the same order in every tag.
#include "Common/XBase/Tests/ModelTable.h"

#include <QCryptographicHash>
#include <QProcess>

using namespace xbase;

namespace {

QList<QByteArray> LinesOf(const QString& program, const QStringList& arguments)
{
    QProcess process;
    process.start(program, arguments);
    process.waitForFinished(-1);
    EXPECT_EQ(process.exitCode(), 0) << process.readAllStandardError().toStdString();
    QList<QByteArray> lines = process.readAllStandardOutput().split('\n');
    lines.removeLast(); // behind the last line end
    return lines;
}

TEST(Format, IsReadByOthers)
{
    QTemporaryDir folder{FastFolder()};
    const QString base = folder.filePath("every");
    Code4 engine;
    engine.memSizeMemo = 64;
    Field4info fields;
    fields.add("WIDE", 'C', 781);
    fields.add("SHORT", 'C', 10);
    fields.add("REAL", 'B');
    fields.add("WHOLE", 'I');
    fields.add("TIME", '7');
    fields.add("DAY", 'D');
    fields.add("DECIMAL", 'N', 12, 3);
    fields.add("YES", 'L');
    fields.add("TEXT", 'M');
    fields.add("BYTES", 'X');
    fields.add("UTF16", 'W', 20);
    fields.add("ID", 'B', 8, 0, AutoIncrement);
    Tag4info tags;
    tags.add("WIDE_TAG", "LEFT(UPPER(WIDE),240)");
    tags.add("ID_TAG", "ID", "", DuplicateKey);
    tags.add("TIME_TAG", "TIME");
    tags.add("LIVE_TAG", "REAL", ".NOT. DELETED()");
    tags.add("PAIR_TAG", "STRZERO(WHOLE,10)+STRZERO(ID,10)");
    tags.add("SHORT_TAG", "SHORT");
    auto table = engine.create(base.toStdString().c_str(), fields, tags);
    ASSERT_TRUE(table) << engine.errorCode;

    QList<QByteArray> live;
    QList<QByteArray> deleted;
    std::minstd_rand random(1);
    for (int i = 1; i <= 5000; ++i) {
        const QByteArray wide
            = "Wide é " + QByteArray(static_cast<qsizetype>(random() % 700), 'w') + QByteArray::number(i);
        const QByteArray brief = QByteArray::number(static_cast<int>(random() % 50));
        const int whole = static_cast<int>(random() % 1000) - 500;
        const QByteArray text(i % 5 ? 0 : static_cast<qsizetype>(random() % 2000), 't');
        const QByteArray bytes(i % 100 ? static_cast<qsizetype>(random() % 50) : 200'000, static_cast<char>(i));
        const QByteArray day = "201902" + QByteArray::number(10 + i % 19);
        table->appendStart();
        table->blank();
        table->field("WIDE")->assign({wide.data(), static_cast<size_t>(wide.size())});
        table->field("SHORT")->assign({brief.data(), static_cast<size_t>(brief.size())});
        table->field("REAL")->assignDouble(whole / 4.0);
        table->field("WHOLE")->assignLong(whole);
        table->field("TIME")->assignDateTime((day + "08:05:03.042").toStdString());
        table->field("DAY")->assign(day.toStdString());
        table->field("DECIMAL")->assignDouble(whole / 8.0);
        table->field("YES")->assignLong(i % 2);
        table->field("TEXT")->memoAssign(text.toStdString());
        table->field("BYTES")->memoAssign(bytes.toStdString());
        table->field("UTF16")->assignWide(u"\u00FC" + QString::number(i).toStdU16String());
        ASSERT_EQ(table->append(), Done);
        const bool isDeleted = i % 9 == 0;
        if (isDeleted) {
            ASSERT_EQ(table->deleteRec(), Done);
        }
        const QByteArray hash = bytes.isEmpty()
            ? QByteArray()
            : QCryptographicHash::hash(bytes, QCryptographicHash::Md5).toHex() + ' ' + QByteArray::number(bytes.size());
        (isDeleted ? deleted : live) << (isDeleted ? '*' : ' ') + wide + '|' + brief + '|'
                + QByteArray::number(whole / 4.0, 'f', 6) + '|' + QByteArray::number(whole) + '|' + day + "080503042|"
                + day + '|' + QByteArray::number(whole / 8.0, 'f', 6) + (i % 2 ? "|True|" : "|False|") + text + '|'
                + hash + "|\u00FC" + QByteArray::number(i) + '|' + QByteArray::number(i) + ".000000";
    }
    const QList<QByteArray> rows = LinesOf("/usr/bin/python3", {"read_rows.py", base + ".dbf"});
    live += deleted;
    ASSERT_EQ(rows.size(), live.size());
    for (qsizetype i = 0; i < rows.size(); ++i)
        ASSERT_EQ(rows[i], live[i]);

    for (Tag4* tag = table->tagNext(nullptr); tag; tag = table->tagNext(tag)) {
        SCOPED_TRACE(tag->name());
        QList<QByteArray> order;
        table->tagSelect(tag);
        for (int status = table->top(); status == Done; status = table->skip())
            order << QByteArray::number(table->recNo());
        const bool isText = tag->name() != "ID_TAG" && tag->name() != "TIME_TAG" && tag->name() != "LIVE_TAG";
        ASSERT_GT(order.size(), 4000);
        ASSERT_EQ(LinesOf("/usr/bin/perl",
                      {"read_tag.pl", base + ".cdx", QString::fromStdString(tag->name()), isText ? "C" : "N"}),
            order);
    }
}

TEST(Format, ATableWithoutMemosIsReadByOthersToo)
{
    const QTemporaryDir folder{FastFolder()};
    Code4 engine;
    Field4info fields;
    fields.add("ID", 'B', 8, 0, AutoIncrement);
    Tag4info tags;
    tags.add("ID_TAG", "ID");
    auto table = engine.create(folder.filePath("plain").toStdString().c_str(), fields, tags);
    ASSERT_TRUE(table) << engine.errorCode;
    table->appendStart();
    table->blank();
    ASSERT_EQ(table->append(), Done);
    ASSERT_EQ(table->copyTo(folder.filePath("copy").toStdString()), Done);

    for (const char* name : {"plain.dbf", "copy.dbf"})
        EXPECT_EQ(LinesOf("/usr/bin/python3", {"read_rows.py", folder.filePath(name)}), QList<QByteArray>{" 1.000000"});
}

} // namespace
