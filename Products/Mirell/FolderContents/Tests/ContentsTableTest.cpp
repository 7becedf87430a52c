#include "Products/Mirell/FolderContents/ContentsTable.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Metadata/Fields.h"
#include "Products/Mirell/Tests/TestPictures.h"
#include "Products/Mirell/Tests/TestWindow.h"

#include <QLocale>

using namespace Qt::StringLiterals;

namespace {

TEST(ContentsTable, HasALineForEachFileBelowItsHeading)
{
    const TestPictures pictures;
    TestWindow window;
    QLocale::setDefault(QLocale::c());
    CDirRefTable entries;
    for (const auto& name : {u"Holidays"_s, u"red.jpg"_s})
        entries.Add(window.m_dataManager.GetEntryForPath(pictures.Path(name)));
    const ContentsTable table{u"Here"_s, QDateTime({2024, 3, 5}, {10, 7}), entries, {MDSF_FILE_NAME, MDSF_DB_CAPTION}};

    QByteArray text;
    const auto write = [&](QByteArrayView part) {
        text += part;
        return orv::Result<>();
    };
    ASSERT_TRUE(WriteContents(table, write, [](int) { return true; }));
    const QList<QByteArray> lines = text.split('\n');
    ASSERT_EQ(lines.size(), 8) << text.toStdString();
    EXPECT_TRUE(lines[0].startsWith("Contents of Here created at "));
    EXPECT_TRUE(lines[1].startsWith("1 files,   1 folders,   "));
    EXPECT_EQ(lines[4].split(' ')[0], QByteArray(10, '-')); // as wide as the longest name
    EXPECT_EQ(lines[5], "[Holidays]");
    EXPECT_EQ(lines[6], "red.jpg");

    text.clear();
    EXPECT_FALSE(WriteContents(table, write, [](int done) { return done < 3; }));
    EXPECT_FALSE(WriteContents(
        table, [](QByteArrayView) { return orv::Result<>(orv::Failure("full")); }, [](int) { return true; }));
}

} // namespace
