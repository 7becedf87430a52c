#include "Common/Catalog/Interfaces/CDBCategoryInterface.h"
#include "Common/Catalog/Interfaces/CDBCollectionInterface.h"
#include "Common/Catalog/Interfaces/CDBKeywordInterface.h"
#include "Common/Catalog/Interfaces/CDBLookupListInterface.h"
#include "Common/Catalog/Interfaces/CDBQueryInterface.h"
#include "Common/Catalog/Interfaces/CDBThumbnailInterface.h"
#include "Common/Catalog/Interfaces/Tests/TestCatalog.h"
#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CDBTableManager.h"

#include <barrier>
#include <latch>
#include <thread>

using enum CatalogResult;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;
using testing::UnorderedElementsAre;

namespace {

constexpr int64_t s_whiteBalanceField = 101; // one of a list of values, in a sub-table
constexpr int64_t s_latitudeField = 143;     // a fraction
constexpr int64_t s_subjectField = 347;      // several texts, searched by word

TEST(Assets, KeepWhatTheyAreGiven)
{
    TestCatalog catalog;
    auto& lists = catalog.Get<CDBLookupListInterface>();
    const int64_t folderID = catalog.AddFolder("Pictures\\Grüße");

    CollectionClass<CDBLookupListRec> allLists;
    EXPECT_EQ(lists.GetLookupListList(allLists), Success);
    CDBLookupListItemRec item{.LUL_ID = allLists.GetAt(0).LUL_ID, .KEY = "beach", .VALUE = "Sunny beach"};
    EXPECT_EQ(lists.AddLookupListItem(item), Success);

    CDBAssetRec asset;
    asset.RATING = 4;
    asset.CAPTION = "Ein Sommer am Meer – 海";
    asset.TAGGED = TriState::Yes;
    asset.SIZE = 5'000'000'000;
    asset.EXIFDATE = ToFileTime({2021, 7, 14, 18, 30, 5, 123});
    asset.FieldValues.Set<CDBFieldValueRational>(s_latitudeField, {-33, 7});
    asset.FieldValues.Set<CDBFieldValueMultiStringList>(s_subjectField, {item.LLITEM_ID});
    const int64_t assetID = catalog.AddAsset(folderID, "grün \u00df.jpg", asset);

    catalog.Connect(CatalogAccess::ReadOnly); // everything is on the disk
    CDBAssetRec read;
    ASSERT_EQ(catalog.Get<CDBAssetInterface>().GetAssetInfo(assetID, AssetField::ForReading | AssetField::FolderPath,
                  {s_latitudeField, s_subjectField, s_whiteBalanceField}, read),
        Success);
    EXPECT_EQ(read.NAME, "grün \u00df.jpg");
    EXPECT_EQ(read.FolderPath, "Pictures\\Grüße\\");
    EXPECT_EQ(read.RATING, 4);
    EXPECT_EQ(read.CAPTION, asset.CAPTION);
    EXPECT_EQ(read.TAGGED, TriState::Yes);
    EXPECT_EQ(read.SIZE, asset.SIZE);
    EXPECT_EQ(read.EXIFDATE, asset.EXIFDATE);
    EXPECT_EQ(read.ISHIDDEN, TriState::Unset);
    EXPECT_EQ(read.FieldValues.FindAs<CDBFieldValueRational>(s_latitudeField)->GetValue(), (Rational{-33, 7}));
    EXPECT_EQ(
        read.FieldValues.FindAs<CDBFieldValueMultiStringList>(s_subjectField)->GetValue(), CDBIDVector{item.LLITEM_ID});
    read.RATING = 5;
    EXPECT_EQ(catalog.Get<CDBAssetInterface>().EditAsset(read), ReadOnly);
}

// A scan stores hundreds at a time, and may meet a picture twice.
TEST(Assets, AddedTogetherHaveTheirOwnValuesOnce)
{
    TestCatalog catalog;
    const int64_t folderID = catalog.AddFolder("A");
    CollectionClass<CDBLookupListRec> lists;
    EXPECT_EQ(catalog.Get<CDBLookupListInterface>().GetLookupListList(lists), Success);
    CDBLookupListItemRec item{.LUL_ID = lists.GetAt(0).LUL_ID, .KEY = "beach", .VALUE = "Sunny beach"};
    EXPECT_EQ(catalog.Get<CDBLookupListInterface>().AddLookupListItem(item), Success);

    constexpr int count = 300;
    std::vector<CDBAssetRec> records(count + 1);
    for (int i = 0; i <= count; ++i) {
        CDBAssetRec& record = records[static_cast<size_t>(i)];
        record.FOLDER_ID = folderID;
        record.FILE_TP_ID = 2;
        record.NAME = QString("%1.jpg").arg(i % count);
        record.LMTSCNCMPL = ToFileTime({2021, 7, 14, 18, 30, 5, 123});
        record.ChangedFields = AssetField::LMTSCNCMPL;
        record.FieldValues.Set<CDBFieldValueRational>(s_latitudeField, {i, 7});
        record.FieldValues.Set<CDBFieldValueMultiStringList>(s_subjectField, {item.LLITEM_ID});
    }
    int32_t missing = 0;
    ASSERT_EQ(catalog.Get<CDBAssetInterface>().UpdateAssets(records, true, true, missing), Success);
    EXPECT_EQ(missing, count);
    EXPECT_EQ(records[0].ASSET_ID, records[count].ASSET_ID);
    for (int i = 1; i <= count; ++i) {
        CDBAssetRec read;
        ASSERT_EQ(catalog.Get<CDBAssetInterface>().GetAssetInfo(records[static_cast<size_t>(i)].ASSET_ID,
                      AssetField::LMTSCNCMPL, {s_latitudeField, s_subjectField}, read),
            Success);
        EXPECT_EQ(read.LMTSCNCMPL, records[0].LMTSCNCMPL);
        EXPECT_EQ(read.FieldValues.FindAs<CDBFieldValueRational>(s_latitudeField)->GetValue(), (Rational{i, 7}));
        EXPECT_EQ(read.FieldValues.FindAs<CDBFieldValueMultiStringList>(s_subjectField)->GetValue(),
            CDBIDVector{item.LLITEM_ID});
    }
}

TEST(Assets, HaveOneThumbnailEach)
{
    TestCatalog catalog;
    const int64_t folderID = catalog.AddFolder("A");
    const int64_t first = catalog.AddAsset(folderID, "a.jpg"), second = catalog.AddAsset(folderID, "b.jpg");
    auto& interface = catalog.Get<CDBThumbnailInterface>();
    const auto make = [](int64_t assetID, const char* contents) {
        CDBThumbnailRec thumbnail;
        thumbnail.THM_DEF_ID = 1;
        thumbnail.ASSET_ID = assetID;
        thumbnail.THUMBNAIL = contents;
        return thumbnail;
    };
    CDBThumbnailRec old = make(first, "old");
    ASSERT_EQ(interface.SetThumbnailInfo(old), Success);
    std::vector<CDBThumbnailRec> batch{make(first, "new"), make(second, "early"), make(second, "late")};
    ASSERT_EQ(interface.SetThumbnailBatch(1, batch), Success);
    for (const auto& [assetID, contents] : {std::pair(first, "new"), std::pair(second, "late")}) {
        CDBThumbnailRec read;
        EXPECT_EQ(interface.GetThumbnailInfo(1, assetID, read), Success);
        EXPECT_EQ(read.THUMBNAIL, contents);
    }
}

TEST(Assets, RefuseAnEditOfAnOldState)
{
    TestCatalog catalog;
    auto& assets = catalog.Get<CDBAssetInterface>();
    const int64_t assetID = catalog.AddAsset(catalog.AddFolder("A"), "a.jpg");
    CDBAssetRec first, second;
    EXPECT_EQ(assets.GetAssetInfo(assetID, AssetField::ForReading, {}, first), Success);
    second = first;
    first.RATING = 3;
    first.ChangedFields = AssetField::RATING;
    EXPECT_EQ(assets.EditAsset(first), Success);
    first.RATING = 2; // the record knows the new state
    first.ChangedFields = AssetField::RATING;
    EXPECT_EQ(assets.EditAsset(first), Success);
    second.RATING = 1;
    second.ChangedFields = AssetField::RATING;
    EXPECT_EQ(assets.EditAsset(second), RecordChanged);
    EXPECT_EQ(assets.GetAssetInfo(assetID, AssetField::RATING, {}, second), Success);
    EXPECT_EQ(second.RATING, 2);
}

TEST(Assets, AreToldApartAsTheirFileSystemDoes)
{
    for (const bool ignoresCase : {false, true}) {
        TestCatalog catalog(ignoresCase ? "vfat" : "ext4");
        const int64_t folderID = catalog.AddFolder("A");
        const int64_t lower = catalog.AddAsset(folderID, "a.jpg");
        CDBAssetRec upper;
        upper.FOLDER_ID = folderID;
        upper.FILE_TP_ID = 2;
        upper.NAME = "A.JPG";
        EXPECT_EQ(catalog.Get<CDBAssetInterface>().AddAsset(upper), ignoresCase ? AlreadyExists : Success);
        int64_t found = 0;
        EXPECT_EQ(catalog.Get<CDBQueryInterface>().GetAssetID(folderID, "a.jpg", found), Success);
        EXPECT_EQ(found, lower);
        EXPECT_EQ(
            catalog.Get<CDBQueryInterface>().GetAssetID(folderID, "a.JPG", found), ignoresCase ? Success : NotFound);
    }
}

TEST(Assets, BelongToKeywordsCategoriesAndCollections)
{
    TestCatalog catalog;
    const int64_t folderID = catalog.AddFolder("A");
    const int64_t a = catalog.AddAsset(folderID, "a.jpg"), b = catalog.AddAsset(folderID, "b.jpg");
    auto& keywords = catalog.Get<CDBKeywordInterface>();
    CDBKeywordRec animals{.NAME = "Animals"}, cat{.NAME = "Cat"};
    EXPECT_EQ(keywords.AddKeyword(0, animals), Success);
    EXPECT_EQ(keywords.AddKeyword(animals.KW_ID, cat), Success);
    EXPECT_EQ(keywords.AddAssetsToKeywords({animals.KW_ID}, {a, b}), Success);
    EXPECT_EQ(keywords.AddAssetsToKeywords({cat.KW_ID}, {a, a}), Success);
    std::map<int64_t, LinkStatus> status;
    EXPECT_EQ(keywords.GetKeywordStatusList({a, b}, status), Success);
    EXPECT_THAT(status, ElementsAre(Pair(animals.KW_ID, LinkStatus::All), Pair(cat.KW_ID, LinkStatus::Some)));

    EXPECT_EQ(keywords.DeleteKeyword(animals.KW_ID, false), InUse);
    int64_t copyID = 0;
    EXPECT_EQ(keywords.CopyKeywordTree(animals.KW_ID, cat.KW_ID, copyID), Success); // below itself
    CDBKeywordTree tree;
    EXPECT_EQ(keywords.GetKeywordTree(animals.KW_ID, tree), Success);
    EXPECT_EQ(tree.GetCount(), 4U);
    EXPECT_EQ(keywords.MoveKeywordTree(animals.KW_ID, copyID), BadArgument);
    EXPECT_EQ(keywords.DeleteKeyword(animals.KW_ID, true), Success);
    status.clear();
    EXPECT_EQ(keywords.GetKeywordStatusList({a, b}, status), Success);
    EXPECT_THAT(status, IsEmpty());

    auto& categories = catalog.Get<CDBCategoryInterface>();
    CDBCategoryRootRec places{.NAME = "Places"};
    int64_t topID = 0, newID = 0;
    EXPECT_EQ(categories.AddCategoryRoot(places, true, topID), Success);
    CDBCategoryRec rome{.CAT_ROOTID = places.CAT_ROOTID, .NAME = "Rome"};
    EXPECT_EQ(categories.AddCategory(topID, rome), Success);
    EXPECT_EQ(categories.AddAssetsToCategory(rome.CAT_ID, {a}), Success);
    EXPECT_EQ(categories.MoveCategoryTree(topID, places.CAT_ROOTID, 0), Success); // where it is already
    EXPECT_EQ(categories.MoveCategoryTree(rome.CAT_ID, 0, 0), Success);           // a tree of its own
    CollectionClass<CDBCategoryRootRec> roots;
    EXPECT_EQ(categories.GetCategoryRootList(roots), Success);
    ASSERT_EQ(roots.GetCount(), 2U);
    EXPECT_EQ(categories.GetCategoryIDByRootID(roots.GetAt(1).CAT_ROOTID, newID), Success);
    EXPECT_EQ(newID, rome.CAT_ID);

    auto& collections = catalog.Get<CDBCollectionInterface>();
    CDBCollectionRootRec mine{.NAME = "Mine"};
    EXPECT_EQ(collections.AddCollectionRoot(mine, true, topID), Success);
    CDBCollectionRec smart{.CLR_ROOTID = mine.CLR_ROOTID, .NAME = "Best", .ATTRIBS = CollectionAttribute::Smart};
    EXPECT_EQ(collections.AddCollection(topID, smart), Success);
    CDBCollectionQueryRec rule;
    rule.FieldName = "16";
    rule.Operator = 6;
    rule.ValueText = QString(128, u'ü');
    EXPECT_EQ(collections.AddCollectionQuery(smart.COL_ID, rule), FieldTooLong);
    rule.ValueText = "4";
    EXPECT_EQ(collections.AddCollectionQuery(smart.COL_ID, rule), Success);
    EXPECT_EQ(collections.CopyCollectionTree(smart.COL_ID, mine.CLR_ROOTID, topID, copyID), Success);
    CollectionClass<CDBCollectionQueryRec> rules;
    EXPECT_EQ(collections.GetCollectionQueryList(copyID, false, rules), Success);
    ASSERT_EQ(rules.GetCount(), 1U);
    EXPECT_EQ(rules.GetAt(0).ValueText, "4");

    ASSERT_EQ(collections.AddAssetsToCollection(topID, {a, b}), Success);
    ASSERT_EQ(collections.SetCollectionSortOrder(topID, a, 2), Success);
    ASSERT_EQ(collections.SetCollectionSortOrder(topID, b, 1), Success);
    int64_t sortedID = 0;
    EXPECT_EQ(collections.CopyCollectionTree(topID, mine.CLR_ROOTID, topID, sortedID), Success);
    int32_t placeOfA = 0;
    EXPECT_EQ(collections.GetCollectionSortOrder(sortedID, a, placeOfA), Success);
    EXPECT_EQ(placeOfA, 2) << "as people have sorted it";

    CDBQueryPhraseRec best = rule, tooLong = rule;
    best.ValueText = "5";
    tooLong.ValueText = QString(128, u'ü');
    EXPECT_EQ(collections.ReplaceCollectionQueries(copyID, {best, tooLong}), FieldTooLong);
    EXPECT_EQ(collections.GetCollectionQueryList(copyID, false, rules), Success);
    ASSERT_EQ(rules.GetCount(), 1U);
    EXPECT_EQ(rules.GetAt(0).ValueText, "4");
    EXPECT_EQ(collections.ReplaceCollectionQueries(copyID, {best, best}), Success);
    EXPECT_EQ(collections.GetCollectionQueryList(copyID, false, rules), Success);
    ASSERT_EQ(rules.GetCount(), 2U);
    EXPECT_EQ(rules.GetAt(0).ValueText, "5");
}

TEST(Assets, LeaveNothingBehindWhenTheyGo)
{
    TestCatalog catalog;
    auto& assets = catalog.Get<CDBAssetInterface>();
    auto& thumbnails = catalog.Get<CDBThumbnailInterface>();
    auto& keywords = catalog.Get<CDBKeywordInterface>();
    const int64_t folderID = catalog.AddFolder("A");
    CDBAssetRec with;
    with.CAPTION = "Sea and sun";
    const int64_t assetID = catalog.AddAsset(folderID, "a.jpg", with);
    CDBThumbnailRec thumbnail;
    thumbnail.THM_DEF_ID = 1;
    thumbnail.ASSET_ID = assetID;
    thumbnail.THUMBNAIL = QByteArray("\0picture\0", 9);
    EXPECT_EQ(thumbnails.SetThumbnailInfo(thumbnail), Success);
    CDBKeywordRec keyword{.NAME = "Sea"};
    EXPECT_EQ(keywords.AddKeyword(0, keyword), Success);
    EXPECT_EQ(keywords.AddAssetsToKeywords({keyword.KW_ID}, {assetID}), Success);

    CDBAssetRec copy;
    bool missing = false;
    EXPECT_EQ(assets.CopyAsset(assetID, folderID, "copy.jpg", true, copy, missing), Success);
    EXPECT_EQ(assets.DeleteAsset(assetID), Success);
    EXPECT_EQ(assets.DeleteAsset(assetID), NotFound);

    bool exists = true;
    EXPECT_EQ(thumbnails.DoesThumbnailExist(1, assetID, exists), Success);
    EXPECT_FALSE(exists);
    CDBThumbnailRec read;
    EXPECT_EQ(thumbnails.GetThumbnailInfo(1, copy.ASSET_ID, read), Success);
    EXPECT_EQ(read.THUMBNAIL, thumbnail.THUMBNAIL);
    std::map<int64_t, LinkStatus> status;
    EXPECT_EQ(keywords.GetKeywordStatusList({copy.ASSET_ID}, status), Success);
    EXPECT_THAT(status, ElementsAre(Pair(keyword.KW_ID, LinkStatus::All)));

    CollectionClass<CDBAssetRec> found;
    EXPECT_EQ(catalog.Get<CDBQueryInterface>().FullTextSearch({.text = "sun"}, found), Success);
    ASSERT_EQ(found.GetCount(), 1U);
    EXPECT_EQ(found.GetAt(0).ASSET_ID, copy.ASSET_ID);
}

TEST(Folders, AreMadeAlongAPathAndKeepTheirItems)
{
    TestCatalog catalog;
    auto& folders = catalog.Get<CDBFolderInterface>();
    const int64_t deep = catalog.AddFolder("A\\B\\C");
    EXPECT_EQ(catalog.AddFolder("A\\B\\C"), deep);
    QString path;
    EXPECT_EQ(folders.GetFolderPath(deep, path), Success);
    EXPECT_EQ(path, "A\\B\\C\\");
    bool added = false;
    int64_t folderID = 0;
    EXPECT_EQ(folders.GetFolderIDForPath(catalog.root.FOLD_RT_ID, "A\\X", MissingFolders::StayAway, added, folderID),
        NotFound);

    const int64_t b = catalog.AddFolder("A\\B");
    CollectionClass<CDBAssetRec> items;
    EXPECT_EQ(catalog.Get<CDBQueryInterface>().GetAssetListByFolder(b, true, items), Success);
    ASSERT_EQ(items.GetCount(), 1U);
    EXPECT_EQ(items.GetAt(0).NAME, "C");

    catalog.AddAsset(deep, "deep.jpg");
    EXPECT_EQ(folders.DeleteFolder(catalog.AddFolder("A"), false), InUse);
    EXPECT_EQ(folders.RebindFolder(b, catalog.root.FOLD_RT_ID, "A\\B\\C"), BadArgument); // into itself
    EXPECT_EQ(folders.RebindFolder(b, catalog.root.FOLD_RT_ID, "Moved\\Here"), Success);
    EXPECT_EQ(folders.GetFolderPath(deep, path), Success);
    EXPECT_EQ(path, "Moved\\Here\\C\\");
    EXPECT_EQ(folders.DeleteFolder(catalog.topFolderID, true), Success); // emptied, not removed
    CDBFolderTree tree;
    EXPECT_EQ(folders.GetFolderTree(catalog.root.FOLD_RT_ID, 0, tree), Success);
    EXPECT_EQ(tree.GetCount(), 1U);
}

// Others scan a folder at its new place, and somebody rates its pictures, before the catalog hears of the move.
TEST(Folders, PicturesKeepAllThatWasSaidWhileTheirFolderMoved)
{
    constexpr auto Pending = TriState::Yes;
    for (const bool isOldRecordThere : {false, true}) { // the other program has brought it over
        TestCatalog catalog;
        const int64_t moved = catalog.AddFolder("Moved"), there = catalog.AddFolder("There");
        const CDBAssetRec old{
            .SIZE = 5, .RATING = 1, .TAGGED = TriState::Yes, .ORVDBUPOFF = Pending, .CAPTION = "Beach"};
        const CDBAssetRec said{.RATING = 3, .ORVDBUPOFF = Pending};
        catalog.AddAsset(isOldRecordThere ? there : moved, "1.jpg", old);
        std::this_thread::sleep_for(std::chrono::milliseconds(2)); // the time of what was said tells
        catalog.AddAsset(isOldRecordThere ? moved : there, "1.jpg", said);
        ASSERT_EQ(catalog.Get<CDBFolderInterface>().RebindFolder(moved, catalog.root.FOLD_RT_ID, "There"), Success);

        std::vector<CDBAssetRec> found(1);
        found[0].FOLDER_ID = moved;
        found[0].NAME = "1.jpg";
        ASSERT_EQ(catalog.Get<CDBAssetInterface>().LookUpAssets(
                      found, AssetField::RATING | AssetField::CAPTION | AssetField::TAGGED, {}),
            Success);
        EXPECT_EQ(found[0].RATING, 3) << isOldRecordThere;
        EXPECT_EQ(found[0].CAPTION, "Beach") << isOldRecordThere;
        EXPECT_EQ(found[0].TAGGED, TriState::Yes) << isOldRecordThere;
    }
}

// A scan stores hundreds at a time, and people go on meanwhile.
TEST(Assets, WhatIsSaidWhileAScanStoresIsNewerThanWhatTheScanKnows)
{
    TestCatalog catalog;
    auto& assets = catalog.connection.Core().Tables().Get<CDBAssetTable>();
    CDBAssetRec scanned{.FILE_TP_ID = 2,
        .FOLDER_ID = catalog.AddFolder("A"),
        .LMTSCNCMPL = ToFileTime({2021, 7, 14, 18, 30, 5, 123}),
        .NAME = "1.jpg",
        .CAPTION = "Beach",
        .ChangedFields = AssetField::LMTSCNCMPL | AssetField::CAPTION};
    ASSERT_EQ(assets.AddRecordAlone(scanned), Success);
    CDBAssetRec rated{.ASSET_ID = scanned.ASSET_ID, .RATING = 4, .ChangedFields = AssetField::RATING};
    ASSERT_EQ(assets.UpdateRecord(rated, false), Success);
    ASSERT_EQ(assets.CompleteAdded({&scanned}), Success);
    EXPECT_LT(scanned.TS, rated.TS);
}

// Two programs find both at the same time, and each keeps another one.
TEST(Assets, OneOfTwoRecordsStaysWithAllThatWasSaidWhoeverReplacesWhich)
{
    TestCatalog catalog;
    auto& keywords = catalog.Get<CDBKeywordInterface>();
    CDBKeywordRec beach, sunset;
    beach.NAME = "beach";
    sunset.NAME = "sunset";
    const int64_t here = catalog.AddFolder("Here"), there = catalog.AddFolder("There");
    CDBIDVector ones, others;
    for (int n = 0; n < 20; ++n) {
        ones.Add(catalog.AddAsset(here, QString::number(n)));
        others.Add(catalog.AddAsset(there, QString::number(n)));
    }
    ASSERT_EQ(keywords.AddKeyword(0, beach), Success);
    ASSERT_EQ(keywords.AddKeyword(0, sunset), Success);
    ASSERT_EQ(keywords.AddAssetsToKeywords({beach.KW_ID}, ones), Success);
    ASSERT_EQ(keywords.AddAssetsToKeywords({sunset.KW_ID}, others), Success);

    std::barrier together(2);
    const auto replace = [&](const CDBIDVector& replaced, const CDBIDVector& by) {
        CDBConnection connection;
        EXPECT_EQ(connection.Connect(catalog.Folder(), CatalogAccess::Shared), Success);
        for (size_t i = 0; i < by.GetCount(); ++i) {
            together.arrive_and_wait();
            EXPECT_THAT(connection.Get<CDBAssetInterface>()->ReplaceAsset(by.GetAt(i), replaced.GetAt(i)),
                testing::AnyOf(Success, NotFound));
        }
    };
    std::jthread program(replace, others, ones);
    replace(ones, others);
    program.join();

    for (size_t i = 0; i < ones.GetCount(); ++i) {
        const QString name = QString::number(i);
        auto& assets = catalog.Get<CDBAssetInterface>();
        EXPECT_NE(assets.HasAsset(here, name), assets.HasAsset(there, name)) << i;
        std::map<int64_t, LinkStatus> status; // of both, so one has it
        EXPECT_EQ(keywords.GetKeywordStatusList({ones.GetAt(i), others.GetAt(i)}, status), Success);
        EXPECT_THAT(status, ElementsAre(Pair(beach.KW_ID, LinkStatus::Some), Pair(sunset.KW_ID, LinkStatus::Some)));
    }
}

TEST(Assets, OfWhichSomebodyJustSpeaksAreNotDeletedAsForgotten)
{
    TestCatalog catalog;
    auto& keywords = catalog.Get<CDBKeywordInterface>();
    CDBKeywordRec sunset{.NAME = "Sunset"};
    ASSERT_EQ(keywords.AddKeyword(0, sunset), Success);
    CDBIDVector ids;
    for (int n = 0; n < 100; ++n)
        ids.Add(catalog.AddAsset(catalog.AddFolder("Here"), QString::number(n)));

    std::barrier together(2);
    std::jthread program([&] {
        CDBConnection connection;
        EXPECT_EQ(connection.Connect(catalog.Folder(), CatalogAccess::Shared), Success);
        for (const int64_t id : ids) {
            together.arrive_and_wait();
            EXPECT_THAT(connection.Get<CDBAssetInterface>()->ReplaceAsset(0, id), testing::AnyOf(Success, InUse));
            together.arrive_and_wait();
        }
    });
    for (size_t i = 0; i < ids.GetCount(); ++i) {
        std::vector<CDBAssetRec> said(1, {.ASSET_ID = ids.GetAt(i), .ORVDBUPOFF = TriState::Yes});
        said[0].ChangedFields = AssetField::ORVDBUPOFF;
        int32_t missing = 0;
        together.arrive_and_wait();
        EXPECT_EQ(catalog.Get<CDBAssetInterface>().UpdateAssets(said, false, false, missing), Success);
        const bool isGiven = keywords.AddAssetsToKeywords({sunset.KW_ID}, {ids.GetAt(i)}) == Success;
        together.arrive_and_wait();
        std::map<int64_t, LinkStatus> status;
        EXPECT_EQ(keywords.GetKeywordStatusList({ids.GetAt(i)}, status), Success);
        EXPECT_EQ(status.size(), isGiven) << i;
        EXPECT_EQ(catalog.Get<CDBAssetInterface>().HasAsset(catalog.AddFolder("Here"), QString::number(i)), isGiven);
    }
}

// Two programs join the same folders: what one has moved is what the other one finds there.
TEST(Assets, ThatWouldReplaceThemselvesStay)
{
    TestCatalog catalog;
    const int64_t here = catalog.AddFolder("Here"), picture = catalog.AddAsset(here, "a.jpg");
    EXPECT_EQ(catalog.Get<CDBAssetInterface>().ReplaceAsset(picture, picture), Success);
    EXPECT_TRUE(catalog.Get<CDBAssetInterface>().HasAsset(here, "a.jpg"));
}

// As a scan of another program does, which sees the folder at its new place first.
TEST(Folders, FitTogetherWhateverOthersAddWhileOneIsReplacedAndDeleted)
{
    TestCatalog catalog;
    const int64_t rootID = catalog.root.FOLD_RT_ID, moved = catalog.AddFolder("Moved");
    for (const QString folder : {"Moved", "There"})
        for (int n = 0; n < 100; ++n)
            catalog.AddAsset(catalog.AddFolder(folder), QString::number(n) + ".jpg");
    std::latch begun(1);
    std::jthread others([&](const std::stop_token& quit) {
        CDBConnection connection;
        ASSERT_EQ(connection.Connect(catalog.Folder(), CatalogAccess::Shared), Success);
        for (int n = 0; !quit.stop_requested(); ++n) {
            CDBFolderRec folder;
            bool added = false;
            EXPECT_EQ(connection.Get<CDBFolderInterface>()->GetFolderInfoForPath(
                          rootID, QString("There\\%1").arg(n), MissingFolders::AreAdded, added, folder),
                Success);
            CDBAssetRec picture;
            picture.FOLDER_ID = folder.FOLDER_ID;
            picture.NAME = "new.jpg";
            picture.FILE_TP_ID = 2;
            static_cast<void>(connection.Get<CDBAssetInterface>()->AddAsset(picture));
            if (n == 0)
                begun.count_down();
        }
    });
    begun.wait();
    EXPECT_EQ(catalog.Get<CDBFolderInterface>().RebindFolder(moved, rootID, "There"), Success);
    EXPECT_EQ(catalog.Get<CDBFolderInterface>().DeleteFolder(moved, true), Success);
} // the catalog's check finds pictures and folders without a folder

} // namespace
