#include "Common/Catalog/Records/CDBFieldValue.h"
#include "Common/Catalog/Records/CDBFolderRec.h"
#include "Common/Catalog/Records/CDBQueryPhraseRec.h"
#include "Common/Catalog/Records/CQueryResultQueue.h"

#include <gmock/gmock.h>

#include <thread>

namespace {

TEST(CatalogTime, KeepsTheMillisecondThroughText)
{
    const FileTime time = ToFileTime(CalendarTime{2024, 1, 31, 13, 5, 9, 123});
    EXPECT_EQ(FormatFileTime(time), "20240131 13:05:09.123");
    EXPECT_EQ(ParseFileTime("20240131 13:05:09.123"), time);
    EXPECT_EQ(TruncateFileTimeToDay(time), ParseFileDate("20240131"));

    EXPECT_EQ(FormatFileTime(FileTime::None), "00000000 00:00:00.000");
    EXPECT_EQ(ParseFileTime("00000000 00:00:00.000"), FileTime::None);
    EXPECT_EQ(ParseFileDate("20230230"), FileTime::None) << "no such day";
    EXPECT_TRUE(SameTimeInMilliseconds(FileTime{10000}, FileTime{19999}));
    EXPECT_FALSE(SameTimeInMilliseconds(FileTime{19999}, FileTime{20000}));
}

TEST(IDVector, CombinesAndKeepsItsOrder)
{
    CDBIDVector ids{1, 2, 2, 3};
    ids.IntersectWith(CDBIDVector{2, 4});
    EXPECT_EQ(ids, (CDBIDVector{2, 2}));

    ids = {1, 2, 2, 3};
    ids.RemoveIDs({2});
    EXPECT_EQ(ids, (CDBIDVector{1, 2, 3}));
    ids.Merge({3, 5, 5});
    EXPECT_EQ(ids, (CDBIDVector{1, 2, 3, 5}));
}

TEST(Collection, RefusesASecondRecordWithTheSameKey)
{
    CDBFolderTree folders;
    EXPECT_TRUE(folders.Add(7, CDBFolderRec{.FOLDER_ID = 7, .NAME = "first"}));
    auto second = std::make_unique<CDBFolderRec>();
    EXPECT_FALSE(folders.Add(7, std::move(second)));
    EXPECT_TRUE(second) << "a refused record stays the caller's";

    const CDBFolderTree copy = folders;
    folders.Find(7)->NAME = "changed";
    EXPECT_EQ(copy.Find(7)->NAME, "first");
}

TEST(FolderRoot, IsNamedWhereverItIsMounted)
{
    struct {
        const char *type, *name, *disc, *path;
    } const cases[] = {
        {"Local", "/media/photos", "0A1B2C3D", R"(Local\0A1B2C3D)"},
        {"Remote", R"(\\nas\photos)", "ignored", R"(Remote\nas\photos)"},
    };
    for (const auto& c : cases) {
        CDBFolderRootRec root;
        root.ROOT_TYPE = c.type;
        root.NAME = c.name;
        root.DISC_ID = c.disc;
        EXPECT_EQ(root.GetDBRootPath(), c.path);
    }
}

TEST(FieldValues, AreCopiedWithTheirMap)
{
    CDBFieldValueRecMap values;
    values.Set<CDBFieldValueString>(342, QString("Oslo  "));
    const CDBFieldValueRecMap copy = values;
    values.Set<CDBFieldValueString>(342, QString("Rome"));

    EXPECT_EQ(copy.FindAs<CDBFieldValueString>(342)->GetValue(), "Oslo") << "blanks at the end don't count";
    EXPECT_TRUE(copy.Find(342)->modified);
    EXPECT_FALSE(copy.FindAs<CDBFieldValueMemo>(342));
}

TEST(ResultQueue, StopsTheWriterWhenItIsClosed)
{
    CQueryResultQueue queue;
    std::thread writer([&] {
        int posted = 0;
        while (queue.Post(std::make_shared<int>(posted), 0, 0))
            ++posted;
        EXPECT_EQ(posted, 3) << "one was read, two were waiting";
    });
    CQueryResult result;
    ASSERT_TRUE(queue.Read(result));
    EXPECT_EQ(*result.Get<int>(), 0);
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    EXPECT_TRUE(queue.Close());
    writer.join();
    EXPECT_FALSE(queue.Read(result));
}

} // namespace
