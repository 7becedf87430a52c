#include "Common/Catalog/Interfaces/CDBActivityInterface.h"
#include "Common/Catalog/Interfaces/CDBFieldSetInterface.h"
#include "Common/Catalog/Interfaces/CDBImportInterface.h"
#include "Common/Catalog/Interfaces/CDBQueryInterface.h"
#include "Common/Catalog/Interfaces/CDBSyncDeviceInterface.h"
#include "Common/Catalog/Interfaces/CDBThumbnailInterface.h"
#include "Common/Catalog/Interfaces/Tests/TestCatalog.h"

using enum CatalogResult;

namespace {

TEST(Fields, OfOnesOwnCanBeAddedAndRemoved)
{
    TestCatalog catalog;
    const int64_t assetID = catalog.AddAsset(catalog.AddFolder("A"), "a.jpg");
    std::vector<CDBFieldSetFieldRec> fields{
        {.DISP_NAME = "Model", .DATA_TYPE = FieldKind::String, .SIZE = 40, .IS_INDEXED = TriState::Yes},
        {.DISP_NAME = "Price", .DATA_TYPE = FieldKind::Rational}};
    std::vector<CDBFieldPair> none;
    EXPECT_EQ(catalog.Get<CDBFieldSetInterface>().AddFieldSetFields(fields, none), NeedsExclusive);
    catalog.Connect(CatalogAccess::Exclusive);
    std::vector<CDBFieldSetFieldRec> tooLong{
        {.DISP_NAME = "Long", .DATA_TYPE = FieldKind::String, .SIZE = 121, .IS_INDEXED = TriState::Yes}};
    EXPECT_EQ(catalog.Get<CDBFieldSetInterface>().AddFieldSetFields(tooLong, none), FieldTooLong);
    ASSERT_EQ(catalog.Get<CDBFieldSetInterface>().AddFieldSetFields(fields, none), Success);
    EXPECT_EQ(fields[0].COL_NAME, "COL00413");

    catalog.Connect(CatalogAccess::Shared);
    const int64_t model = fields[0].FLD_SET_ID, price = fields[1].FLD_SET_ID;
    std::vector<CDBAssetRec> changes(1);
    changes[0].ASSET_ID = assetID;
    changes[0].FieldValues.Set<CDBFieldValueString>(model, "Anna");
    changes[0].FieldValues.Set<CDBFieldValueRational>(price, {7, 2});
    int32_t missing = 0;
    EXPECT_EQ(catalog.Get<CDBAssetInterface>().UpdateAssets(changes, false, false, missing), Success);
    CollectionClass<CDBAssetRec> found;
    CDBSearchCriteria criteria;
    criteria.phrases = {{.FieldName = std::to_string(model), .Operator = 1, .ValueText = "ANNA"},
        {.FieldName = std::to_string(price), .Operator = 5, .ValueText = "3.4"}};
    criteria.resultFieldIDs = {price};
    EXPECT_EQ(catalog.Get<CDBQueryInterface>().GetAssetList(criteria, found), Success);
    ASSERT_EQ(found.GetCount(), 1U);
    EXPECT_EQ(found.GetAt(0).FieldValues.FindAs<CDBFieldValueRational>(price)->GetValue(), (Rational{7, 2}));

    CDBAssetRec copy; // takes them along
    bool faces = false;
    EXPECT_EQ(catalog.Get<CDBAssetInterface>().CopyAsset(assetID, catalog.AddFolder("B"), "b.jpg", false, copy, faces),
        Success);
    found.RemoveAll();
    EXPECT_EQ(catalog.Get<CDBQueryInterface>().GetAssetList(criteria, found), Success);
    EXPECT_EQ(found.GetCount(), 2U);

    catalog.Connect(CatalogAccess::Exclusive);
    constexpr int64_t rating = 16;
    EXPECT_EQ(catalog.Get<CDBFieldSetInterface>().DeleteFieldSetFields({model, rating}), BadArgument);
    EXPECT_EQ(catalog.Get<CDBFieldSetInterface>().DeleteFieldSetFields({model, price}), Success);
    CDBAssetRec asset;
    EXPECT_EQ(catalog.Get<CDBAssetInterface>().GetAssetInfo(assetID, AssetField::NAME, {}, asset), Success);
    EXPECT_EQ(asset.NAME, "a.jpg");
    EXPECT_EQ(catalog.Get<CDBAssetInterface>().GetAssetInfo(assetID, AssetField::NAME, {model}, asset), NotFound);
}

TEST(ImportHistory, KnowsWhatHasntChangedSince)
{
    TestCatalog catalog;
    auto& history = catalog.Get<CDBImportInterface>();
    CDBImportRootRec root{.IMR_NAME = "/media/card", .IMR_UID = "0A1B", .IMR_TYPE = "DRIVE"};
    ASSERT_EQ(history.AddImportRoot(root), Success);
    const FileTime taken = ToFileTime({2021, 5, 4, 13, 30}), later = ToFileTime({2021, 5, 5});
    CDBImportRec file{.IMR_ID = root.IMR_ID, .IM_UID = "DCIM/a.jpg", .IM_F_NAME = "a.jpg", .IM_LM_TIME = taken};
    ASSERT_EQ(history.AddImportRec(file), Success);

    std::vector<CDBImportCandidate> files{{taken, "DCIM/a.jpg"}, {later, "DCIM/a.jpg"}, {taken, "DCIM/b.jpg"}};
    EXPECT_EQ(history.InitImportOnlyNewState(-1, files), BadArgument);
    EXPECT_EQ(history.InitImportOnlyNewState(root.IMR_ID, files), Success);
    EXPECT_TRUE(files[0].alreadyImported && !files[1].alreadyImported && !files[2].alreadyImported);

    CollectionClass<CDBImportRootRec> roots;
    CollectionClass<CDBImportRec> known;
    EXPECT_EQ(history.GetImportRootList(roots), Success);
    EXPECT_EQ(history.GetImportRecordListFromRootID(root.IMR_ID, known), Success);
    EXPECT_EQ(roots.GetCount() + known.GetCount(), 2U);
    for ([[maybe_unused]] const int time : {1, 2})
        EXPECT_EQ(history.DeleteImportRecs(root.IMR_ID), Success);
    known.RemoveAll();
    EXPECT_EQ(history.GetImportRecordListFromRootID(root.IMR_ID, known), Success);
    EXPECT_EQ(known.GetCount(), 0U);
    catalog.Connect(CatalogAccess::ReadOnly);
    EXPECT_EQ(catalog.Get<CDBImportInterface>().AddImportRec(file), ReadOnly);
}

TEST(SyncDevices, AreRememberedWithTheCopiesOnThem)
{
    TestCatalog catalog;
    auto& devices = catalog.Get<CDBSyncDeviceInterface>();
    CDBSyncDeviceRec device{.NAME = "Backup", .DEV_IDENT = "305419896", .IS_PUSH = TriState::Yes};
    device.SYNC_RULES = QByteArray(1584, '\0').replace(4, 2, "/\0");
    ASSERT_EQ(devices.AddSyncDevice(device), Success);
    CDBJoinSyncDeviceAssetRec copy{.SYNCDEV_ID = device.SYNCDEV_ID, .DEVFILEPTH = "DCIM/a.jpg"};
    ASSERT_EQ(devices.AddJoinSyncDeviceAsset(copy), Success);

    device.NAME = "Second disk";
    EXPECT_EQ(devices.EditSyncDevice(device), Success);
    CDBSyncDeviceInterface::Devices known;
    EXPECT_EQ(devices.GetSyncDeviceList(known), Success);
    ASSERT_EQ(known.GetCount(), 1U);
    EXPECT_EQ(known.GetAt(0).NAME, "Second disk");
    EXPECT_EQ(known.GetAt(0).SYNC_RULES, device.SYNC_RULES);
    EXPECT_EQ(std::pair(known.GetAt(0).IS_PUSH, known.GetAt(0).IS_PULL), std::pair(TriState::Yes, TriState::No));

    catalog.Connect(CatalogAccess::ReadOnly);
    EXPECT_EQ(catalog.Get<CDBSyncDeviceInterface>().DeleteSyncDevice(device.SYNCDEV_ID), ReadOnly);
    catalog.Connect(CatalogAccess::Shared);
    auto& again = catalog.Get<CDBSyncDeviceInterface>();
    EXPECT_EQ(again.DeleteSyncDevice(device.SYNCDEV_ID), Success);
    EXPECT_EQ(again.DeleteSyncDevice(device.SYNCDEV_ID), NotFound);
    EXPECT_EQ(again.GetJoinSyncDeviceAssetInfo(copy.ID, copy), NotFound);
}

TEST(Activities, AreRememberedWithWhatTheyTouched)
{
    TestCatalog catalog;
    const int64_t assetID = catalog.AddAsset(catalog.AddFolder("A"), "a.jpg");
    auto& activities = catalog.Get<CDBActivityInterface>();
    CDBActivityRec sent{.ACT_TYPE = 2, .DESCR = "Sent", .ACT_PLUGIN = "CX_Mail.apl"};
    ASSERT_EQ(activities.AddActivity(sent), Success);
    CDBJoinActivityAssetRec link{
        .ACT_ID = sent.ACT_ID, .ASSET_ID = assetID, .ACT_DATE = ToFileTime({2021, 5, 4}), .ACT_INFO = "to Anna"};
    ASSERT_EQ(activities.AddJoinActivityAsset(link), Success);

    for (const auto& [activity, asset, count] : {std::tuple(sent.ACT_ID, assetID, 1U), std::tuple(sent.ACT_ID, 0L, 1U),
             std::tuple(0L, assetID, 1U), std::tuple(0L, 0L, 1U), std::tuple(0L, assetID + 1, 0U)}) {
        CDBActivityInterface::Links links;
        EXPECT_EQ(activities.GetJoinActivityAssetList(activity, asset, links), Success);
        EXPECT_EQ(links.GetCount(), count);
    }
    EXPECT_EQ(activities.DeleteActivity(sent.ACT_ID), Success);
    EXPECT_EQ(activities.GetJoinActivityAssetInfo(link.ID, link), NotFound);
    EXPECT_EQ(activities.DeleteActivity(sent.ACT_ID), NotFound);
}

TEST(Calendar, ShowsADayByAThumbnail)
{
    TestCatalog catalog;
    auto& thumbnails = catalog.Get<CDBThumbnailInterface>();
    const FileTime day = ToFileTime({2021, 5, 4});
    CDBAssetRec taken;
    taken.EXIFDATE = ToFileTime({2021, 5, 4, 13, 30});
    const int64_t folderID = catalog.AddFolder("A");
    catalog.AddAsset(folderID, "without.jpg", taken);
    const int64_t assetID = catalog.AddAsset(folderID, "with.jpg", taken);
    CDBThumbnailRec thumbnail;
    thumbnail.THM_DEF_ID = 2;
    thumbnail.ASSET_ID = assetID;
    thumbnail.WIDTH = 120;
    thumbnail.THUMBNAIL = "picture";
    EXPECT_EQ(thumbnails.AddThumbnail(thumbnail), Success);

    CDBDateInfoRec info{.DATEINFDTE = day, .DESC = "Birthday"};
    EXPECT_EQ(thumbnails.UpdateDateInfoByDate(info, false), NotFound);
    EXPECT_EQ(thumbnails.UpdateDateInfoByDate(info, true), Success);
    info.DESC = "Anna's birthday";
    EXPECT_EQ(thumbnails.UpdateDateInfoByDate(info, true), Success); // the same row
    CDBDateInfoRecMapByDate days;
    EXPECT_EQ(
        thumbnails.GetDateInfoListByDate({.loadImage = true, .searchDay = true, .filter = {.dateFieldID = 23}}, days),
        Success);
    ASSERT_EQ(days.GetCount(), 1U);
    EXPECT_EQ(days.GetAt(0).DATEINFDTE, day);
    EXPECT_EQ(days.GetAt(0).DESC, "Anna's birthday");
    EXPECT_EQ(days.GetAt(0).thumbnailAssetID, assetID);
    EXPECT_EQ(days.GetAt(0).thumbnail, "picture");
}

} // namespace
