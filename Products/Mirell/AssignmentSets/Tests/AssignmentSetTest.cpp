#include "Products/Mirell/AssignmentSets/AssignmentSet.h"

#include <QJsonArray>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(AssignmentSet, KeepsItsPlacesWhenItGrowsAndInFiles)
{
    KeywordSet set;
    set.names = {u"a"_s, u"b"_s, u"c"_s, u"d"_s, u"e"_s, u"f"_s, {}, {}, u"i"_s};
    set.Resize(4, 2);
    EXPECT_EQ(set.names, (QStringList{u"a"_s, u"b"_s, u"c"_s, {}, u"d"_s, u"e"_s, u"f"_s, {}}));
    KeywordSet read;
    ASSERT_TRUE(Succeeded(read.FromJson(set.ToJson())));
    EXPECT_EQ(read.columns, 4);
    EXPECT_EQ(read.names, set.names);
    EXPECT_FALSE(Succeeded(CategorySet().FromJson(set.ToJson()))); // that has no categories
}

TEST(AssignmentSet, RefusesSizesThatNoWindowHasRoomFor)
{
    const KeywordSet set;
    const auto withSize = [&](int columns, int rows) {
        QJsonObject own = set.ToJson();
        own[u"Dimensions"_s] = QJsonObject{{u"X"_s, columns}, {u"Y"_s, rows}};
        KeywordSet read;
        return Succeeded(read.FromJson(own)) && read.names.size() == qsizetype{columns} * rows;
    };
    EXPECT_TRUE(withSize(10, 25));
    for (const auto& [columns, rows] : {std::pair(0, 3), {11, 3}, {3, 26}, {-1, -9}, {2000000000, 2000000000}})
        EXPECT_FALSE(withSize(columns, rows)) << columns;
}
