// Tables between catalogs: merges, copies, and the upkeep that replaces a table.
#include "Common/Catalog/Interfaces/CDBCollectionInterface.h"
#include "Common/Catalog/Interfaces/CDBMaintenanceInterface.h"
#include "Common/Catalog/Interfaces/CDBQueryInterface.h"
#include "Common/Catalog/Interfaces/CDBTestInterface.h"
#include "Common/Catalog/Interfaces/Tests/TestCatalog.h"
#include "Common/Catalog/Records/CDBProgress.h"
#include "Common/Catalog/Records/CQueryResultQueue.h"
#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Faces/FaceTables.h"
#include "Common/Catalog/Tables/Faces/PersonTables.h"
#include "Common/Catalog/Tables/Fields/FileTypeTables.h"
#include "Common/Catalog/Tables/Fields/LookupTables.h"
#include "Common/Catalog/Tables/Folders/CDBFolderTable.h"
#include "Common/Catalog/Tables/Thumbnails/CDBDateInfoTable.h"
#include "Common/Catalog/Tables/Thumbnails/ThumbnailTables.h"
#include "Common/Catalog/Tables/Trees/CategoryTables.h"
#include "Common/Catalog/Tables/Trees/CollectionTables.h"
#include "Common/Catalog/Tables/Trees/KeywordTables.h"
#include "Common/Catalog/Tables/Upkeep/AcceleratorTables.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/Volumes.h"
#include "Common/XBase/XBase.h"

using enum CatalogResult;
using namespace std::string_literals;
using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {

struct Catalog : TestCatalog {
    CDBTableManager& Tables() { return connection.Core().Tables(); }
    template<class T>
    T& Table()
    {
        return Tables().Get<T>();
    }

    template<class Tree>
    int64_t Node(const QString& path)
    {
        bool created = false;
        int64_t id = 0;
        if constexpr (std::is_same_v<Tree, CDBKeywordTable>) {
            EXPECT_EQ(Table<Tree>().FindOrCreateByPath(path, true, created, id), Success);
        } else {
            EXPECT_EQ(Table<Tree>().FindOrCreateByPath(path, true, 7, created, id), Success);
        }
        return id;
    }

    template<class Tree>
    std::vector<std::string> Paths()
    {
        CDBIDVector ids;
        EXPECT_EQ(Table<Tree>().GetIDs(ids), Success);
        std::vector<std::string> paths;
        for (const int64_t id : ids) {
            QString path;
            EXPECT_EQ(Table<Tree>().GetPath(id, path), Success);
            paths.push_back(path.replace(u'\\', u'/').toStdString());
        }
        return paths;
    }

    void AddSmartCollection(const QString& path, const QString& rating)
    {
        AddSmartCollection(path, {.FieldName = "16", .Operator = 1, .ValueText = rating});
    }
    void AddSmartCollection(const QString& path, const CDBQueryPhraseRec& phrase)
    {
        CDBCollectionRec collection;
        EXPECT_EQ(Table<CDBCollectionTable>().GetRecord(Node<CDBCollectionTable>(path), collection), Success);
        collection.ATTRIBS = CollectionAttribute::Smart;
        EXPECT_EQ(Table<CDBCollectionTable>().EditRecord(collection), Success);
        CDBCollectionQueryRec rule{phrase, 0, collection.COL_ID};
        EXPECT_EQ(Table<CDBCollectionQueryTable>().AddRecord(rule), Success);
    }

    void SetThumbnail(int64_t assetID, const QByteArray& bytes)
    {
        CDBThumbnailRec thumbnail{{.THUMBNAIL = bytes}, 0, 1, assetID};
        EXPECT_EQ(Tables().GetThumbTable(1)->AddRecord(thumbnail), Success);
    }
    QByteArray Thumbnail(int64_t assetID)
    {
        CDBThumbnailRec thumbnail;
        return Succeeded(Tables().GetThumbTable(1)->GetImage(assetID, thumbnail)) ? thumbnail.THUMBNAIL : "none";
    }

    int64_t AddFace(int64_t assetID, const QByteArray& looks, const QString& name = {}, const CDBFaceBox& place = {},
        FaceAssignment saidBy = FaceAssignment::ByUser)
    {
        CDBFaceDescriptorRec descriptor{.HASH_VALUE = 5, .DESCRIPTOR = looks};
        EXPECT_EQ(Table<CDBFaceDescriptorTable>().AddRecord(descriptor), Success);
        CDBFaceRec face{.ASSET_ID = assetID, .DESC_ID = descriptor.DESC_ID, .display = place};
        EXPECT_EQ(Table<CDBFaceTable>().AddRecord(face), Success);
        if (CDBPersonRec person{.NAME = name}; !name.isEmpty()) {
            EXPECT_EQ(Table<CDBPersonTable>().AddRecord(person), Success);
            CDBRecognizedPersonRec link{descriptor.DESC_ID, person.PERSON_ID, saidBy};
            EXPECT_EQ(Table<CDBRecognizedPersonTable>().AddRecord(link), Success);
        }
        return face.FACE_ID.value;
    }
    void DrawFace(int64_t assetID, const QString& name, const CDBFaceBox& place)
    {
        CDBFaceRec face{.ASSET_ID = assetID, .display = place, .ISMANUAL = true};
        EXPECT_EQ(Table<CDBFaceTable>().AddRecord(face), Success);
        CDBPersonRec person{.NAME = name};
        EXPECT_EQ(Table<CDBPersonTable>().AddRecord(person), Success);
        CDBManualFacePersonRec link{face.FACE_ID, person.PERSON_ID};
        EXPECT_EQ(Table<CDBManualFacePersonTable>().AddRecord(link), Success);
    }
    std::vector<std::string> PeopleOn(int64_t assetID)
    {
        std::vector<CDBFaceRec> faces;
        EXPECT_EQ(Table<CDBFaceTable>().GetFacesOfAsset(assetID, faces), Success);
        std::vector<std::string> names;
        for (const CDBFaceRec& face : faces) {
            CDBPersonRec person;
            EXPECT_EQ(Table<CDBFaceTable>().FindPersonOfFace(face.FACE_ID, person.PERSON_ID), Success);
            EXPECT_EQ(IgnoreNotFound(Table<CDBPersonTable>().GetRecord(person.PERSON_ID, person)), Success);
            names.push_back(person.NAME.toStdString());
        }
        return names;
    }
};

// Two catalogs. The other one has a picture that we have under another id, and one that is left out.
class Exchange : public testing::Test {
protected:
    Exchange()
    {
        ours.Table<CDBAssetTable>().SetMergedID(theirBoat, boat);
        ours.Table<CDBAssetTable>().SetMergedID(leftOut, CDBTableBase::LeftOut);
    }

    template<class... Tables>
    void Merge(uint32_t flags = 0)
    {
        for (const CatalogResult merged : {ours.Table<Tables>().MergeFromTable(theirs.Table<Tables>(), flags)...})
            EXPECT_EQ(merged, Success);
    }

    // A column of a table that was copied to `target`, as its own engine reads it.
    std::vector<std::string> Copied(const char* table, const char* column)
    {
        xbase::Code4 engine;
        const auto copy = engine.open(target.filePath(table).toStdString());
        if (!copy || copy->verify() != xbase::Done)
            return {"damaged"};
        std::vector<std::string> values;
        xbase::Field4& field = *copy->field(column);
        for (int status = copy->top(); status == xbase::Done; status = copy->skip())
            values.push_back(
                field.type() == 'B' ? std::to_string(field.asLong()) : std::string(TrimBlanks(field.memo())));
        return values;
    }

    Catalog ours, theirs;
    const int64_t theirBoat = theirs.AddAsset(theirs.topFolderID, "boat.jpg");
    const int64_t leftOut = theirs.AddAsset(theirs.topFolderID, "left out.jpg");
    const int64_t tower = ours.AddAsset(ours.AddFolder("City\\Old"), "tower.jpg");
    const int64_t boat = ours.AddAsset(ours.topFolderID, "boat.jpg");
    QTemporaryDir target{TestCatalog::InMemory()};
};

TEST_F(Exchange, KeywordsInUseComeWithTheirLinksAndKeys)
{
    auto& links = ours.Table<CDBJoinKeywordAssetTable>();
    const int64_t sea = ours.Node<CDBKeywordTable>("Places\\Sea");
    ASSERT_EQ(links.AddLinks(sea, {boat}), Success);
    ASSERT_EQ(links.RemoveLinks(sea, {boat}), Success);
    const int64_t unused = theirs.Node<CDBKeywordTable>("Unused");
    for (const char* path : {"places\\SEA", "places\\Harbour"})
        ASSERT_EQ(
            theirs.Table<CDBJoinKeywordAssetTable>().AddLinks(theirs.Node<CDBKeywordTable>(path), {theirBoat, leftOut}),
            Success);
    for (CDBAccelRec key : {CDBAccelRec{.ACCELKEY = 1, .KW_ID = unused},
             CDBAccelRec{.ACCELKEY = 2, .KW_ID = theirs.Node<CDBKeywordTable>("places\\SEA")}})
        ASSERT_EQ(theirs.Tables().GetAccelTable(1)->UpdateAddRecord(key), Success);

    for (int twice = 0; twice < 2; ++twice)
        Merge<CDBKeywordTable, CDBJoinKeywordAssetTable>();
    ASSERT_EQ(ours.Tables().GetAccelTable(1)->MergeFromTable(*theirs.Tables().GetAccelTable(1), 0), Success);

    EXPECT_THAT(ours.Paths<CDBKeywordTable>(), ElementsAre("Places", "Places/Sea", "Places/Harbour"));
    CollectionClass<CDBAssetLinkRec> ofBoat;
    ASSERT_EQ(links.GetAssetLinks(boat, ofBoat), Success);
    EXPECT_EQ(ofBoat.GetCount(), 2U);
    EXPECT_EQ(links.Data().recCount(), 2U) << "the deleted link has come back";
    std::unordered_map<int32_t, CDBAccelRec> keys;
    ASSERT_EQ(ours.Tables().GetAccelTable(1)->GetRecordMap(keys), Success);
    ASSERT_EQ(keys.size(), 1U);
    EXPECT_EQ(keys[2].KW_ID, sea);

    Merge<CDBKeywordTable>(MergeFlag::UnusedKeywords);
    EXPECT_EQ(ours.Paths<CDBKeywordTable>().back(), "Unused");
}

TEST_F(Exchange, MergedPicturesAreHandedOutOnceToBeReadAgain)
{
    constexpr int64_t cameraMaker = 45;
    CDBLookupListItemRec type{.LUL_ID = 1, .KEY = "NEW", .VALUE = "A new format"};
    ASSERT_EQ(theirs.Table<CDBLookupListItemTable>().AddRecord(false, type), Success);
    const auto addPicture = [&](int64_t folderID, const QString& name) {
        CDBAssetRec picture{.IMAGE_TYPE = type.LLITEM_ID, .RATING = 4};
        picture.ChangedFields = AssetField::IMAGE_TYPE | AssetField::RATING;
        picture.FieldValues.Set<CDBFieldValueMemo>(cameraMaker, "Maker");
        return theirs.AddAsset(folderID, name, picture);
    };
    const int64_t theirFolder = theirs.AddFolder("Old");
    const int64_t theirBridge = addPicture(theirFolder, "bridge.jpg");
    addPicture(theirFolder, "tower.jpg");
    theirs.AddAsset(theirFolder, "notes.txt");
    ours.Table<CDBFolderTable>().SetMergedID(theirFolder, ours.AddFolder("City\\Old"));

    const auto takeList = [&] {
        CDBIDVector ids;
        EXPECT_EQ(ours.Get<CDBQueryInterface>().GetReScanVector(ids), Success);
        return std::vector(ids.begin(), ids.end());
    };
    Merge<CDBFileTypeTable, CDBLookupListTable, CDBLookupListItemTable, CDBAssetTable>(MergeFlag::ReScan);
    const int64_t bridge = ours.Table<CDBAssetTable>().GetMergedID(theirBridge);
    EXPECT_THAT(takeList(), ElementsAre(bridge, tower));
    EXPECT_THAT(takeList(), ElementsAre());
    for (const int64_t id : {bridge, tower}) {
        CDBAssetRec merged;
        ASSERT_EQ(ours.Table<CDBAssetTable>().GetAssetInfo(id, AssetField::RATING, {cameraMaker}, merged), Success);
        EXPECT_EQ(merged.RATING, 4);
        EXPECT_EQ(merged.FieldValues.FindAs<CDBFieldValueMemo>(cameraMaker)->GetValue(), "Maker");
    }
    Merge<CDBAssetTable>();
    EXPECT_THAT(takeList(), ElementsAre()) << "nobody asked for it";
}

TEST_F(Exchange, AFormatIsTheSameUnderAnotherName)
{
    CDBLookupListItemRec here{.LUL_ID = 1, .KEY = "17", .VALUE = "JPEG"}, there{here};
    there.VALUE = "JPEG picture";
    ASSERT_EQ(ours.Table<CDBLookupListItemTable>().AddRecord(false, here), Success);
    ASSERT_EQ(theirs.Table<CDBLookupListItemTable>().AddRecord(false, there), Success);
    Merge<CDBLookupListTable, CDBLookupListItemTable>();
    EXPECT_EQ(ours.Table<CDBLookupListItemTable>().GetMergedID(there.LLITEM_ID), here.LLITEM_ID);
}

TEST_F(Exchange, CollectionsOfAnotherKindKeepApart)
{
    ours.Node<CDBCollectionTable>("Best");
    ours.AddSmartCollection("Trips\\Same", "5");
    ours.AddSmartCollection("Trips\\Other", "5");
    theirs.AddSmartCollection("best", "4");
    theirs.AddSmartCollection("Trips\\Same", "5");
    theirs.AddSmartCollection("Trips\\Other", "3");
    theirs.Node<CDBCategoryTable>("Family\\Ann");

    Merge<CDBCollectionRootTable, CDBCollectionTable, CDBCollectionQueryTable, CDBCategoryRootTable, CDBCategoryTable>(
        MergeFlag::UnusedCollections);

    EXPECT_THAT(ours.Paths<CDBCollectionTable>(),
        UnorderedElementsAre("Best", "best_1", "Trips", "Trips/Same", "Trips/Other", "Trips/Other_1"));
    EXPECT_EQ(ours.Table<CDBCollectionQueryTable>().Data().recCount(), 4U) << "the same rule isn't there twice";
    EXPECT_THAT(ours.Paths<CDBCategoryTable>(), ElementsAre());
    Merge<CDBCategoryRootTable, CDBCategoryTable>(MergeFlag::UnusedCategories);
    EXPECT_THAT(ours.Paths<CDBCategoryTable>(), ElementsAre("Family", "Family/Ann"));
}

TEST_F(Exchange, SmartCollectionsAskForTheSameAsWhereTheyComeFrom)
{
    const auto addType = [](Catalog& catalog, const QString& name) {
        CDBLookupListItemRec type{.LUL_ID = 1, .KEY = name, .VALUE = name};
        EXPECT_EQ(catalog.Table<CDBLookupListItemTable>().AddRecord(false, type), Success);
        return CDBQueryPhraseRec{.FieldName = "7", .Operator = 8, .ValueText = QString::number(type.LLITEM_ID)};
    };
    const auto inLastDays = [](int today) {
        const auto day = [](int number) { return ToFileTime(CalendarTime{2024, 12, number}); };
        return CDBQueryPhraseRec{
            .FieldName = "19", .Operator = 13, .FirstDate = day(today - 5), .SecondDate = day(today)};
    };
    CDBQueryPhraseRec drawings = addType(theirs, "Drawing");
    drawings.AddValue(drawings.ValueText);
    while (drawings.ValueText.size() < 250)
        drawings.AddValue("0"); // was deleted there, and takes more room here
    theirs.AddSmartCollection("Sets\\Drawings", drawings);
    theirs.AddSmartCollection("Sets\\Videos", addType(theirs, "Video"));
    theirs.AddSmartCollection("Sets\\Latest", inLastDays(10));
    ours.AddSmartCollection("Sets\\Videos", addType(ours, "Video"));
    ours.AddSmartCollection("Sets\\Latest", inLastDays(20));

    Merge<CDBLookupListTable, CDBLookupListItemTable, CDBCollectionRootTable, CDBCollectionTable,
        CDBCollectionQueryTable>(MergeFlag::UnusedCollections);

    EXPECT_THAT(ours.Paths<CDBCollectionTable>(), ElementsAre("Sets", "Sets/Videos", "Sets/Latest", "Sets/Drawings"));
    CDBCollectionQueryTable::Records rules;
    ASSERT_EQ(ours.Table<CDBCollectionQueryTable>().GetRecordsOfCollection(
                  ours.Node<CDBCollectionTable>("Sets\\Drawings"), rules),
        Success);
    ASSERT_EQ(rules.GetCount(), 1U);
    const QStringList items = rules.GetAt(0).GetValues();
    CDBLookupListItemRec asked;
    ASSERT_EQ(ours.Table<CDBLookupListItemTable>().GetRecord(items.first().toLongLong(), asked), Success);
    EXPECT_EQ(asked.VALUE, "Drawing");
    EXPECT_EQ(items.last(), "-1") << "half an id would be another item";
}

TEST_F(Exchange, RenamedCollectionsComeUnderTheirNewNames)
{
    ours.Node<CDBCollectionTable>("My collections");
    theirs.Node<CDBCollectionTable>("My collections");
    auto& collections = theirs.Get<CDBCollectionInterface>();
    CollectionClass<CDBCollectionRootRec> roots;
    ASSERT_EQ(collections.GetCollectionRootList(roots), Success);
    roots.GetAt(0).NAME = "Journeys";
    ASSERT_EQ(collections.EditCollectionRoot(roots.GetAt(0)), Success);

    Merge<CDBCollectionRootTable, CDBCollectionTable>(MergeFlag::UnusedCollections);
    EXPECT_THAT(ours.Paths<CDBCollectionTable>(), ElementsAre("My collections", "Journeys"));
}

TEST_F(Exchange, OneCollectionStaysTheTarget)
{
    const auto importTarget = [&](const QString& name) {
        CDBCollectionRec collection;
        auto& collections = theirs.Table<CDBCollectionTable>();
        EXPECT_EQ(collections.GetRecord(theirs.Node<CDBCollectionTable>(name), collection), Success);
        collection.ATTRIBS = CollectionAttribute::Target;
        EXPECT_EQ(collections.EditRecord(collection), Success);
        Merge<CDBCollectionRootTable, CDBCollectionTable>(MergeFlag::UnusedCollections);
    };
    importTarget("Book");
    importTarget("Album");

    CDBCollectionTable::Records collections;
    ASSERT_EQ(ours.Table<CDBCollectionTable>().GetRecordList(collections), Success);
    QStringList targets;
    for (const CDBCollectionRec& collection : collections)
        if (collection.ATTRIBS & CollectionAttribute::Target)
            targets << collection.NAME;
    EXPECT_EQ(collections.GetCount(), 2U);
    EXPECT_EQ(targets, QStringList("Book"));
}

TEST_F(Exchange, NamesOfFacesReachBothSides)
{
    CDBFaceDescriptorTable::SetComparison(std::equal_to());
    ours.AddFace(tower, "ann", "Ann");
    ours.AddFace(tower, "bob");
    theirs.AddFace(leftOut, "stranger");
    theirs.AddFace(theirBoat, "bob", "Bob");
    theirs.AddFace(theirBoat, "ann");

    Merge<CDBPersonTable, CDBFaceDescriptorTable, CDBRecognizedPersonTable>();
    xbase::IdSet renamed;
    ASSERT_EQ(ours.Table<CDBRecognizedPersonTable>().GetMergeMarkedAssets(renamed), Success);
    Merge<CDBFaceTable>();
    CDBFaceDescriptorTable::SetComparison({});

    EXPECT_THAT(ours.PeopleOn(tower), ElementsAre("Ann", "Bob"));
    EXPECT_THAT(ours.PeopleOn(boat), ElementsAre("Bob", "Ann"));
    EXPECT_THAT(renamed.ids, ElementsAre(tower));
    EXPECT_THAT(ours.Table<CDBFaceTable>().GetMergeMarkedAssets().ids, ElementsAre(boat));
    EXPECT_EQ(ours.Table<CDBFaceDescriptorTable>().Data().recCount(), 2U);

    ASSERT_EQ(ours.Table<CDBFaceTable>().DeleteFacesOfAssetWithDescriptors(tower), Success);
    EXPECT_THAT(ours.PeopleOn(boat), ElementsAre("Bob", "Ann")) << "shared descriptors stay";
}

TEST_F(Exchange, AnOlderCopyTakesNothingBackOfWhatWasSaidSince)
{
    CDBFaceDescriptorTable::SetComparison(std::equal_to());
    ours.AddFace(tower, "ann", "Ann Smith");
    theirs.AddFace(theirBoat, "ann", "Ann");
    const auto describe = [](Catalog& catalog, int day, const QString& text, int64_t cover) {
        CDBDateInfoRec record{.DATEINFDTE = ToFileTime(CalendarTime{2024, 12, day}), .DESC = text, .ASSET_ID = cover};
        EXPECT_EQ(catalog.Table<CDBDateInfoTable>().UpdateRecordByDate(record, true), Success);
    };
    const auto read = [&](int day) {
        CDBDateInfoRec record;
        EXPECT_EQ(
            ours.Table<CDBDateInfoTable>().GetRecordByDate(ToFileTime(CalendarTime{2024, 12, day}), record), Success);
        return std::pair(record.DESC.toStdString(), record.ASSET_ID);
    };
    describe(ours, 24, "At home", tower);
    describe(theirs, 24, "Evening", 0);
    describe(ours, 25, {}, tower);
    describe(theirs, 25, "Snow", theirBoat);
    Merge<CDBPersonTable, CDBFaceDescriptorTable, CDBRecognizedPersonTable, CDBDateInfoTable>(MergeFlag::KeepMatches);
    EXPECT_THAT(ours.PeopleOn(tower), ElementsAre("Ann Smith"));
    EXPECT_EQ(read(24), std::pair("At home"s, tower));
    EXPECT_EQ(read(25), std::pair("Snow"s, tower));

    Merge<CDBPersonTable, CDBFaceDescriptorTable, CDBRecognizedPersonTable, CDBDateInfoTable>();
    CDBFaceDescriptorTable::SetComparison({});
    EXPECT_THAT(ours.PeopleOn(tower), ElementsAre("Ann"));
    EXPECT_EQ(read(24), std::pair("Evening"s, tower)) << "nothing isn't an answer";
    EXPECT_EQ(read(25), std::pair("Snow"s, boat));
}

TEST_F(Exchange, ACopyOfTheSameCatalogAddsNothingAndReplacesOnlyWhenAllowed)
{
    ours.SetThumbnail(boat, "ours");
    theirs.SetThumbnail(theirBoat, "theirs");
    theirs.SetThumbnail(leftOut, "left out");
    for (const uint32_t flags : {uint32_t{MergeFlag::KeepMatches}, 0U}) {
        const auto all = ours.Tables().GetAllTables();
        for (size_t i = 0; i < all.size(); ++i) {
            const uint32_t rows = all[i]->Data().recCount();
            if (all[i]->Name() == "Asset") // would forget which pictures are the same
                continue;
            EXPECT_EQ(all[i]->MergeFromTable(*theirs.Tables().GetAllTables()[i], flags), Success) << all[i]->Name();
            EXPECT_EQ(all[i]->Data().recCount(), rows) << all[i]->Name();
        }
        EXPECT_EQ(ours.Thumbnail(boat), flags ? "ours" : "theirs");
    }
}

TEST_F(Exchange, CopiesHoldWhatWasChosen)
{
    ours.SetThumbnail(tower, "of the tower");
    ours.SetThumbnail(boat, "of the boat");
    ours.Connect(CatalogAccess::ReadOnly);
    CDBThumbTable& thumbnails = *ours.Tables().GetThumbTable(1);
    const CopyTarget to{target.path()};

    ASSERT_EQ(thumbnails.CopyToFolder(to), Success);
    EXPECT_THAT(Copied("Thumb1", "THUMBNAIL"), ElementsAre("of the tower", "of the boat"));
    xbase::IdSet chosen;
    ASSERT_EQ(thumbnails.CopySubsetTo(to, "ASSET_ID", chosen), Success);
    EXPECT_THAT(Copied("Thumb1", "THUMBNAIL"), ElementsAre()) << "none means none";
    chosen.add(boat);
    ASSERT_EQ(thumbnails.CopySubsetTo(to, "ASSET_ID", chosen), Success);
    EXPECT_THAT(Copied("Thumb1", "THUMBNAIL"), ElementsAre("of the boat"));
    EXPECT_THAT(Copied("Thumb1", "THUMB_ID"), ElementsAre("2"));

    EXPECT_EQ(thumbnails.CopyToFolder({ours.Folder()}), TableBusy) << "never onto itself";
    EXPECT_EQ(ours.Thumbnail(boat), "of the boat");
}

TEST_F(Exchange, AWholeCatalogGoesOverWithItsFolders)
{
    CDBAssetRec rated{.RATING = 4};
    rated.ChangedFields = AssetField::RATING;
    const int64_t theirTower = theirs.AddAsset(theirs.AddFolder("City\\Old"), "tower.jpg", rated);
    const int64_t theirHarbour = theirs.AddAsset(theirs.AddFolder("City\\New"), "harbour.jpg", rated);
    theirs.SetThumbnail(theirHarbour, "of the harbour");
    ASSERT_EQ(theirs.Table<CDBJoinKeywordAssetTable>().AddLinks(theirs.Node<CDBKeywordTable>("Sea"), {theirHarbour}),
        Success);

    // Through a copy in another folder.
    ASSERT_EQ(theirs.Tables().ExportTables(target.path()), Success);
    CDBConnectionCore exported;
    ASSERT_EQ(exported.Connect(target.path(), CatalogAccess::ReadOnly), Success);
    for (int twice = 0; twice < 2; ++twice)
        ASSERT_EQ(ours.Tables().ImportTables(exported.Tables(), 0), Success);

    const auto ratingOf = [&](int64_t id) {
        CDBAssetRec asset;
        EXPECT_EQ(ours.Table<CDBAssetTable>().GetAssetInfo(id, AssetField::RATING, {}, asset), Success);
        return asset.RATING;
    };
    EXPECT_EQ(ours.Table<CDBAssetTable>().GetMergedID(theirTower), tower);
    EXPECT_EQ(ratingOf(tower), 4);
    const int64_t harbour = ours.Table<CDBAssetTable>().GetMergedID(theirHarbour);
    EXPECT_EQ(ratingOf(harbour), 4);
    EXPECT_EQ(ours.Thumbnail(harbour), "of the harbour");
    EXPECT_THAT(ours.Paths<CDBKeywordTable>(), ElementsAre("Sea"));
    int64_t folderID = 0;
    EXPECT_EQ(ours.Table<CDBAssetTable>().GetAssetFolderID(harbour, folderID), Success);
    EXPECT_EQ(folderID, ours.AddFolder("City\\New"));
}

TEST_F(Exchange, WhatWasSaidHereStaysBesideWhatComes)
{
    const auto link = [](Catalog& catalog, int64_t id, const QString& keyword, const QString& collection) {
        auto& keywords = catalog.Table<CDBJoinKeywordAssetTable>();
        auto& collections = catalog.Table<CDBCollectionAssetTable>();
        EXPECT_EQ(keywords.AddLinks(catalog.Node<CDBKeywordTable>(keyword), {id}), Success);
        EXPECT_EQ(collections.AddLinks(catalog.Node<CDBCollectionTable>(collection), {id}), Success);
    };
    const int64_t theirTower = theirs.AddAsset(theirs.AddFolder("City\\Old"), "tower.jpg",
        {.ISORPHAN = TriState::Yes, .ChangedFields = AssetField::ISORPHAN}); // its file lies only here
    for (const int64_t id : {boat, tower})
        link(ours, id, "Sea", "Best");
    link(theirs, theirBoat, "Harbour", "Trips");
    link(theirs, theirTower, "Sea", "Best");
    CDBAssetRec said{.ASSET_ID = tower,
        .SORT_ORDER = 3,
        .RATING = 4,
        .DEVELOPED = TriState::Yes,
        .CAPTION = "Dusk",
        .RPP = "warmer"};
    said.ChangedFields
        = AssetField::SORT_ORDER | AssetField::RATING | AssetField::DEVELOPED | AssetField::CAPTION | AssetField::RPP;
    ASSERT_EQ(ours.Table<CDBAssetTable>().UpdateRecord(said, false), Success);
    ASSERT_EQ(ours.Tables().ImportTables(theirs.Tables(), 0), Success);

    for (const int64_t id : {boat, tower}) {
        const size_t links = id == boat ? 2 : 1;
        CollectionClass<CDBAssetLinkRec> keywords, collections;
        EXPECT_EQ(ours.Table<CDBJoinKeywordAssetTable>().GetAssetLinks(id, keywords), Success);
        EXPECT_EQ(ours.Table<CDBCollectionAssetTable>().GetAssetLinks(id, collections), Success);
        EXPECT_EQ(std::pair(keywords.GetCount(), collections.GetCount()), std::pair(links, links));
        CDBAssetRec asset;
        EXPECT_EQ(ours.Table<CDBAssetTable>().GetAssetInfo(id, AssetField::ORVDBUPOFF, {}, asset), Success);
        EXPECT_EQ(asset.ORVDBUPOFF == TriState::Yes, id == boat) << "its file doesn't know the news";
    }
    CDBAssetRec kept;
    ASSERT_EQ(ours.Table<CDBAssetTable>().GetAssetInfo(tower, AssetField::ForReading, {}, kept), Success);
    EXPECT_EQ(std::tuple(kept.SORT_ORDER, kept.RATING, kept.CAPTION, kept.RPP, kept.DEVELOPED),
        std::tuple(3, 4, said.CAPTION, said.RPP, TriState::Yes));
    EXPECT_NE(kept.ISORPHAN, TriState::Yes);
}

TEST_F(Exchange, FacesKeepTheNamesThatPeopleGaveThem)
{
    constexpr CDBFaceBox left{0.1, 0.4, 0.1, 0.1}, middle{0.4, 0.4, 0.1, 0.1}, right{0.8, 0.4, 0.1, 0.1};
    constexpr CDBFaceBox nearlyLeft{0.12, 0.41, 0.1, 0.1}, mother{0.4, 0.7, 0.3, 0.3}, child{0.42, 0.72, 0.1, 0.1};
    CDBFaceDescriptorTable::SetComparison(std::equal_to());
    ours.DrawFace(boat, "Ann", left);
    ours.AddFace(boat, "unknown here", {}, middle);
    ours.AddFace(boat, "known to both", "Cleo", right);
    ours.DrawFace(boat, "Eve", mother);
    theirs.AddFace(theirBoat, "seen otherwise", {}, nearlyLeft);
    theirs.DrawFace(theirBoat, "Bob", middle);
    theirs.DrawFace(theirBoat, "Eve", mother);
    theirs.DrawFace(theirBoat, "Finn", child);
    theirs.AddFace(theirBoat, "known to both", "Dora", right, FaceAssignment::Automatic);
    ASSERT_EQ(ours.Tables().ImportTables(theirs.Tables(), 0), Success);
    CDBFaceDescriptorTable::SetComparison({});
    EXPECT_THAT(ours.PeopleOn(boat), UnorderedElementsAre("Ann", "Bob", "Cleo", "Eve", "Finn"));
    CatalogFindings found;
    ASSERT_EQ(CheckCatalog(ours.Tables(), found), Success);
    EXPECT_EQ((found.faults + found.leftovers).join(u'\n').toStdString(), "");
}

TEST_F(Exchange, ASelectionIsACatalogThatGoesOn)
{
    const auto describe = [&](int64_t id, const QString& caption) {
        CDBAssetRec asset{.ASSET_ID = id, .CAPTION = caption, .ChangedFields = AssetField::CAPTION};
        ASSERT_EQ(ours.Table<CDBAssetTable>().UpdateRecord(asset, false), Success);
    };
    describe(tower, "Sunset");
    describe(boat, "Secret");
    ours.SetThumbnail(tower, "of the tower");
    ours.SetThumbnail(boat, "of the boat");
    ours.AddFace(tower, "ann", "Ann");
    ours.AddFace(boat, "bob", "Bob");
    int64_t city = 0;
    ASSERT_EQ(ours.Table<CDBAssetTable>().FindAssetByFolderAndName(ours.topFolderID, "City", city), Success);

    ours.Connect(CatalogAccess::Exclusive);
    const CatalogExport what{.target = target.path(), .isWhole = false, .assetIDs = {city}, .userFolders = {}};
    ASSERT_EQ(ours.Get<CDBMaintenanceInterface>().ExportCatalog(what, nullptr), Success);

    EXPECT_THAT(Copied("Asset", "NAME"), ElementsAre("City", "Old", "tower.jpg"));
    EXPECT_THAT(Copied("FTSWordTable", "FTSWORD"), ElementsAre("sunset")) << "nothing of other pictures";
    EXPECT_THAT(Copied("Person", "NAME"), ElementsAre("Ann"));
    EXPECT_THAT(Copied("Thumb1", "THUMBNAIL"), ElementsAre("of the tower"));
    CDBConnection exported;
    ASSERT_EQ(exported.Connect(target.path(), CatalogAccess::Shared), Success);
    CatalogFindings found;
    ASSERT_EQ(CheckCatalog(exported.Core().Tables(), found), Success);
    EXPECT_EQ((found.faults + found.leftovers).join(u'\n').toStdString(), "");
    CDBAssetRec added{.FILE_TP_ID = 2, .FOLDER_ID = ours.topFolderID, .NAME = "new.jpg"};
    ASSERT_EQ(exported.Get<CDBAssetInterface>()->AddAsset(added), Success);
    EXPECT_GT(added.ASSET_ID, tower);
    CBackupInfo backup{
        .name = "First", .backupPath = "/media/disk/Backups/One"}; // of a table that is copied without its rows
    ASSERT_EQ(exported.Get<CDBMaintenanceInterface>()->AddBackupUnit(0, backup), Success);
    EXPECT_GT(backup.unitID, 0);
}

TEST_F(Exchange, ATextTellsAnotherCatalogWhatPeopleSaid)
{
    CDBAssetRec said{.ASSET_ID = tower, .RATING = 4, .ORVDATE = ParseFileTime("20240131 13:05:09.123")};
    said.CAPTION = "Über <allem> & \"hier\"";
    said.ChangedFields = AssetField::RATING | AssetField::ORVDATE | AssetField::CAPTION;
    ASSERT_EQ(ours.Table<CDBAssetTable>().UpdateRecord(said, false), Success);
    ASSERT_EQ(
        ours.Table<CDBJoinKeywordAssetTable>().AddLinks(ours.Node<CDBKeywordTable>("Places\\City"), {tower}), Success);
    ASSERT_EQ(ours.Table<CDBCollectionAssetTable>().AddLinks(ours.Node<CDBCollectionTable>("Best"), {tower}), Success);
    ASSERT_EQ(
        theirs.Table<CDBJoinKeywordAssetTable>().AddLinks(theirs.Node<CDBKeywordTable>("Old"), {theirBoat}), Success);
    CDBAssetRec waiting{.ASSET_ID = ours.AddAsset(ours.topFolderID, "waiting.jpg"), .ORVONLINE = TriState::Yes};
    waiting.ChangedFields = AssetField::ORVONLINE;
    ASSERT_EQ(ours.Table<CDBAssetTable>().UpdateRecord(waiting, false), Success);

    ours.Connect(CatalogAccess::Exclusive);
    const QString file = target.filePath("List.txt");
    constexpr uint32_t all = ExchangePart::Assets | ExchangePart::Keywords | ExchangePart::Categories;
    auto& ourUpkeep = ours.Get<CDBMaintenanceInterface>();
    ASSERT_EQ(ourUpkeep.ExportCatalog({.target = file, .parts = all}, nullptr), Success);
    std::vector<CDBFolderRootRec> disks;
    ASSERT_EQ(CDBMaintenanceInterface::GetImportLocalFolderRootList(file, disks), Success);
    ASSERT_EQ(disks.size(), 1);
    EXPECT_EQ(disks[0].GetDBRootPath(), ours.root.GetDBRootPath());
    auto& upkeep = theirs.Get<CDBMaintenanceInterface>();
    for (int twice = 0; twice < 2; ++twice)
        ASSERT_EQ(upkeep.ImportCatalog({.source = file}, nullptr), Success);

    const int64_t folderID = theirs.AddFolder("City\\Old");
    int64_t id = 0;
    ASSERT_EQ(theirs.Table<CDBAssetTable>().FindAssetByFolderAndName(folderID, "tower.jpg", id), Success);
    CDBAssetRec read;
    ASSERT_EQ(theirs.Table<CDBAssetTable>().GetAssetInfo(id, AssetField::ForReading, {}, read), Success);
    EXPECT_EQ(std::tuple(read.RATING, read.CAPTION, read.ORVDATE), std::tuple(4, said.CAPTION, said.ORVDATE));
    EXPECT_THAT(theirs.Paths<CDBKeywordTable>(), ElementsAre("Old", "Places", "Places/City"));
    EXPECT_THAT(theirs.Paths<CDBCollectionTable>(), ElementsAre("Best"));
    auto& keywords = theirs.Table<CDBJoinKeywordAssetTable>();
    ASSERT_EQ(keywords.AddLinks(theirs.Node<CDBKeywordTable>("Old"), {id}), Success);
    ASSERT_EQ(upkeep.ImportCatalog({.source = file}, nullptr), Success);
    CollectionClass<CDBAssetLinkRec> ofBoat, ofTower;
    ASSERT_EQ(keywords.GetAssetLinks(theirBoat, ofBoat), Success);
    ASSERT_EQ(keywords.GetAssetLinks(id, ofTower), Success);
    EXPECT_EQ(std::pair(ofBoat.GetCount(), ofTower.GetCount()), std::pair(size_t{1}, size_t{2}))
        << "what the text doesn't tell stays";

    // Its disk is a folder here.
    const QString place = theirs.folder.path();
    const CatalogImport moved{.source = file, .disks = {{ours.root.GetDBRootPath(), place}}};
    ASSERT_EQ(upkeep.ImportCatalog(moved, nullptr), Success);
    CDBIDVector found;
    ASSERT_EQ(
        theirs.Table<CDBAssetTable>().FindIDsByName([](const QString& name) { return name == "tower.jpg"; }, found),
        Success);
    EXPECT_EQ(found.GetCount(), 2U);

    // What lay on a desktop comes to the home folder of a person who has none.
    QByteArray text = orv::ReadWholeFile(file).value_or(QByteArray());
    const auto wide
        = [](const QString& part) { return QByteArray(reinterpret_cast<const char*>(part.utf16()), part.size() * 2); };
    text.replace(wide("&lt;" + ours.root.GetDBRootPath() + "&gt;\\City"), wide("%Desktop%"));
    ASSERT_TRUE(text.contains(wide("%Desktop%\\Old")));
    EXPECT_FALSE(text.contains(wide("waiting.jpg"))) << "it has no file here";
    ASSERT_TRUE(orv::ReplaceFile(file, text));
    EXPECT_EQ(upkeep.ImportCatalog({.source = file, .userFolders = {{"Home", place}}}, nullptr), Success);
    for (const char* bad : {"", "/missing.txt"})
        EXPECT_EQ(upkeep.ImportCatalog({.source = target.path() + bad + "x"}, nullptr), BadExchangeFile);
}

TEST_F(Exchange, FoldersOfAPersonBecomeThoseOfAnother)
{
    CDBFolderRootRec disk{.NAME = "/", .DISC_ID = "4711", .ROOT_TYPE = "Local", .SYS_PATH = "/"};
    int64_t top = 0, folderID = 0;
    ASSERT_EQ(theirs.Get<CDBFolderInterface>().AddFolderRoot(disk, top), Success);
    bool added = false;
    ASSERT_EQ(theirs.Get<CDBFolderInterface>().GetFolderIDForPath(
                  disk.FOLD_RT_ID, "home\\anna\\Pictures", MissingFolders::AreAdded, added, folderID),
        Success);
    theirs.AddAsset(folderID, "anna.jpg");
    ASSERT_EQ(theirs.Tables().ExportTables(target.path()), Success);
    QFile info(target.filePath("ExportInfo.ini"));
    ASSERT_TRUE(info.open(QFile::WriteOnly));
    info.write("[ExportInfo]\r\nHome=<Local\\4711>\\home\\anna\r\n");
    info.close();

    const QString home = ours.folder.path();
    const CatalogImport what{.source = target.path(),
        .disks = {{disk.GetDBRootPath(), orv::FindMountPoint(home)}},
        .userFolders = {{"Home", home}}};
    ASSERT_EQ(ours.Get<CDBMaintenanceInterface>().ImportCatalog(what, nullptr), Success);
    CDBIDVector ids;
    auto& assets = ours.Table<CDBAssetTable>();
    ASSERT_EQ(assets.FindIDsByName([](const QString& name) { return name.startsWith("anna"); }, ids), Success);
    ASSERT_EQ(ids.GetCount(), 1U) << "no folder that isn't there";
    QString path;
    ASSERT_EQ(assets.GetAssetFolderID(ids.GetAt(0), folderID), Success);
    ASSERT_EQ(ours.Table<CDBFolderTable>().GetFolderPath(folderID, path), Success);
    EXPECT_TRUE(path.endsWith(orv::ToStoredPath(home.section('/', -1)) + "\\Pictures\\")) << path.toStdString();
}

TEST_F(Exchange, ATableIsReplacedByItsFiles)
{
    ours.Node<CDBKeywordTable>("Old");
    theirs.Node<CDBKeywordTable>("Places\\Sea");
    ASSERT_EQ(ours.Tables().CloseAllTables(), Success);
    EXPECT_EQ(ours.connection.Core().CopyTableFiles(theirs.Folder(), "Keyword", false), Success);
    EXPECT_EQ(ours.connection.Core().CopyTableFiles(theirs.Folder(), "Nothing", false), NotFound);
    ASSERT_EQ(ours.Tables().OpenAllTables(false), Success);
    EXPECT_THAT(ours.Paths<CDBKeywordTable>(), ElementsAre("Places", "Places/Sea"));
}

TEST_F(Exchange, TreesGoThroughTheirElements)
{
    theirs.Node<CDBCategoryTable>("Family\\Ann\\School");
    std::vector<CXMLCategory> elements;
    ASSERT_EQ(theirs.Table<CDBCategoryTable>().ExportToXML(elements), Success);
    ASSERT_EQ(ours.Table<CDBCategoryTable>().ImportFromXML(elements, 0), Success);
    std::vector<CXMLCategory> again;
    ASSERT_EQ(ours.Table<CDBCategoryTable>().ExportToXML(again), Success);
    EXPECT_EQ(again, elements);
    EXPECT_EQ(again.at(0).IconID, 7);

    elements[0].NewName = "Kin";
    ASSERT_EQ(ours.Table<CDBCategoryTable>().ImportFromXML(elements, 0), Success);
    ours.Node<CDBCategoryTable>("Kin\\Bob"); // found through its root
    EXPECT_THAT(ours.Paths<CDBCategoryTable>(), ElementsAre("Kin", "Kin/Ann", "Kin/Ann/School", "Kin/Bob"));
    ASSERT_EQ(ours.Table<CDBKeywordTable>().ImportFromXML(elements, 0), Success);
    EXPECT_THAT(ours.Paths<CDBKeywordTable>(), ElementsAre("Family", "Family/Ann", "Family/Ann/School"));
}

TEST_F(Exchange, ThumbnailsAreCompactedOrStayAsTheyWere)
{
    ours.SetThumbnail(tower, "of the tower");
    ours.SetThumbnail(999, QByteArray(100'000, 'x'));
    ours.SetThumbnail(boat, "of the boat");
    EXPECT_EQ(ours.Tables().GetThumbTable(1)->CompactThumbTable(), NeedsExclusive);
    ours.Connect(CatalogAccess::Exclusive);
    CDBThumbTable& table = *ours.Tables().GetThumbTable(1);

    CQueryResultQueue nobodyReads;
    nobodyReads.Close();
    CDBProgress cancelled(&nobodyReads);
    EXPECT_EQ(table.CompactThumbTable(&cancelled), Cancelled);
    EXPECT_EQ(table.Data().recCount(), 3U);
    EXPECT_THAT(QDir(ours.Folder()).entryList({"Temp*"}), ElementsAre());

    ASSERT_EQ(table.CompactThumbTable(), Success);
    CollectionClass<CDBThumbnailRec> left;
    ASSERT_EQ(table.GetRecordList(left), Success);
    ASSERT_EQ(left.GetCount(), 2U);
    EXPECT_EQ(left.GetAt(0).THUMBNAIL, "of the boat") << "in the order of the folders";
    EXPECT_EQ(ours.Thumbnail(tower), "of the tower");
    EXPECT_LT(QFileInfo(ours.Folder() + "/Thumb1.fpt").size(), 10'000);
}

TEST_F(Exchange, UpkeepTellsItsProgressAndItsEnd)
{
    CQueryResultQueue queue;
    {
        CDBProgress progress(&queue);
        progress.Start(0, 4, 1, {});
        ASSERT_EQ(ours.Table<CDBKeywordTable>().ReindexTable(3, &progress), Success);
        progress.SetResultCode(Locked);
    }
    CQueryResult step, end;
    ASSERT_TRUE(queue.Read(step) && queue.Read(end));
    EXPECT_THAT(step.Get<QString>()->toStdString(), testing::StartsWith("3,"));
    EXPECT_EQ(step.percent, 25);
    EXPECT_EQ(end.status, static_cast<int>(Locked));
}

TEST_F(Exchange, PathsLeadToFoldersAndAssets)
{
    bool added = false;
    int64_t folderID = 0;
    auto& folders = ours.Table<CDBFolderTable>();
    EXPECT_EQ(folders.GetFolderIDFromPath("<local\\0A1B2C3D>\\City\\Old", MissingFolders::StayAway, added, folderID),
        Success);
    EXPECT_EQ(folderID, ours.AddFolder("City\\Old"));
    EXPECT_EQ(folders.GetFolderIDFromPath("C:\\City", MissingFolders::AreAdded, added, folderID), NotFound);

    int64_t city = 0;
    auto& assets = ours.Table<CDBAssetTable>();
    ASSERT_EQ(assets.FindAssetByFolderAndName(ours.topFolderID, "City", city), Success);
    CDBIDVector expanded;
    ASSERT_EQ(assets.ExpandAssetSelection({city, tower}, expanded), Success);
    EXPECT_THAT(expanded.Ids(), ElementsAre(city, tower, testing::_)); // the item of "Old"
}

TEST_F(Exchange, ResetsReachOnlyWhatIsSet)
{
    CDBAssetRec developed{.ASSET_ID = boat,
        .RPPUSED = TriState::Yes,
        .FACEEBDPD = TriState::Yes,
        .LMTFACESCN = GetCurrentFileTime(),
        .ChangedFields = AssetField::RPPUSED | AssetField::FACEEBDPD | AssetField::LMTFACESCN};
    auto& assets = ours.Table<CDBAssetTable>();
    ASSERT_EQ(assets.UpdateRecord(developed, false), Success);
    uint32_t changed = 0;
    ASSERT_EQ(assets.ResetRipInfo(changed), Success);
    ASSERT_EQ(assets.ResetFaceScanState(), Success);
    ASSERT_EQ(assets.ClearFaceEmbedPending(), Success);
    EXPECT_EQ(changed, 1U);
    ASSERT_EQ(assets.GetAssetInfo(boat, AssetField::ForReading, {}, developed), Success);
    EXPECT_EQ(std::tuple(developed.RPPUSED, developed.FACEEBDPD, developed.LMTFACESCN),
        std::tuple(TriState::No, TriState::Unset, FileTime::None));
}

TEST_F(Exchange, MadeUpFacesGoToTheirPersonsInTurn)
{
    ours.isWhole = false; // their descriptors are only numbers
    auto& generator = ours.Get<CDBTestInterface>();
    const CDBTestInterface::Counts counts{
        .folders = 2, .assets = 1, .facesPerAsset = 2, .manualFacesPerAsset = 1, .persons = 2};
    CDBTestInterface::IDRange persons;
    EXPECT_EQ(generator.Test_AddDBPersonAndThumbRecord(1, persons), NotFound);
    ours.AddFace(tower, "ann", "Ann");
    CDBPersonThumbnailRec picture{{.THUMBNAIL = "portrait"}, 0, 1};
    ASSERT_EQ(ours.Table<CDBPersonThumbTable>().AddRecord(picture), Success);

    ASSERT_EQ(generator.Test_AddDBRecords(ours.AddFolder("City"), counts), Success);
    using testing::EndsWith;
    EXPECT_THAT(ours.PeopleOn(boat + 3), ElementsAre(EndsWith(" 0"), EndsWith(" 1"), EndsWith(" 0")));
}

} // namespace
