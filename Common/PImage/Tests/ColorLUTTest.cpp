#include "Common/PImage/Colour/ColorLUT.h"

#include "Common/PImage/Colour/RecentLUTs.h"
#include "Common/Platform/CFileReplacement.h"

using namespace orv;
using namespace Qt::StringLiterals;

TEST(ColorLUT, ComesBackFromBothFormats)
{
    const QTemporaryDir folder;
    ColorLUT table = ColorLUT::Identity(5);
    table.title = u"Wärme"_s;
    table.values[table.IndexOf(1, 2, 3)] = 0.9f;
    ASSERT_TRUE(WriteCubeLUT(folder.filePath(u"a.CUBE"_s), table, u"two\nlines"_s));
    ASSERT_TRUE(Write3dlLUT(folder.filePath(u"a.3dl"_s), table, u"note"_s));
    for (const QString& name : {u"a.CUBE"_s, u"a.3dl"_s}) {
        const Result<ColorLUT> read = ReadLUTFile(folder.filePath(name));
        ASSERT_TRUE(read) << read.error().message;
        EXPECT_EQ(read->title, table.title);
        EXPECT_THAT(read->values, testing::Pointwise(testing::FloatNear(1.0f / 4095), table.values));
    }
}

TEST(ColorLUT, ReadsRedFirstAndRefusesWhatIsNoWholeTable)
{
    const QTemporaryDir folder;
    const auto read = [&](const QByteArray& text) {
        EXPECT_TRUE(ReplaceFile(folder.filePath(u"a.cube"_s), text));
        return ReadLUTFile(folder.filePath(u"a.cube"_s));
    };
    const QByteArray seven = "1e-05 0 -0.002\n.5 0 0\n0 1 0\n1 1 0\n0 0 1\n1 0 1\n0 1 1\n";
    const Result<ColorLUT> table = read("LUT_3D_SIZE 2\nDOMAIN_MIN 0 0 0\n" + seven + "1 1 1");
    ASSERT_TRUE(table);
    EXPECT_EQ(table->values[table->IndexOf(1, 0, 0)], 0.5f);
    EXPECT_EQ(table->values[2], 0); // a little below black
    for (const QByteArray& text : QByteArrayList{"LUT_3D_SIZE 2\n" + seven, "LUT_3D_SIZE 2\n" + seven + "1 nan 1",
             "LUT_1D_SIZE 7\n" + seven, "LUT_3D_SIZE 2000\n" + seven, "LUT_3D_SIZE 2\n"})
        EXPECT_EQ(read(text).error().code, LUTBadFormat) << text.data();
}

TEST(ColorLUT, TheRecentListKeepsItsOrder)
{
    RecentLUTList list{.selected = 10};
    for (int i = 0; i < 11; ++i)
        list.entries.push_back({{}, u"/tables/look %1.cube"_s.arg(i), i});
    WriteRecentLUTs(list);
    AddRecentLUT({{}, u"/tables/last.3dl"_s, 99});
    list = ReadRecentLUTs();
    ASSERT_EQ(list.entries.size(), 12);
    EXPECT_EQ(list.entries[list.selected].label, u"look 10");
    EXPECT_EQ(list.entries[11].lastUsedTime, 99);
}
