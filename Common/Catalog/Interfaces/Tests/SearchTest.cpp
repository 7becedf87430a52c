#include "Common/Catalog/Interfaces/CDBCategoryInterface.h"
#include "Common/Catalog/Interfaces/CDBFieldSetInterface.h"
#include "Common/Catalog/Interfaces/CDBKeywordInterface.h"
#include "Common/Catalog/Interfaces/CDBLookupListInterface.h"
#include "Common/Catalog/Interfaces/CDBQueryInterface.h"
#include "Common/Catalog/Interfaces/CDBThumbnailInterface.h"
#include "Common/Catalog/Interfaces/Tests/TestCatalog.h"
#include "Common/Catalog/Records/CQueryResultQueue.h"
#include "Common/Catalog/Tables/Assets/WordTables.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Faces/FaceTables.h"
#include "Common/Catalog/Tables/Faces/PersonTables.h"

#include <thread>

using enum CatalogResult;

namespace {

constexpr int64_t s_exifDateField = 23;

FileTime Day(int year, int month, int day)
{
    return ToFileTime({year, month, day, 12});
}

// Eight pictures that differ in everything a search may ask for.
class Search : public testing::Test {
protected:
    Search()
    {
        const int64_t sea = catalog.AddFolder("Sea"), city = catalog.AddFolder("Sea\\City");
        Add(sea, "beach 1.jpg", {.rating = 5, .caption = "Sunset over the \"old\" pier", .date = Day(2020, 7, 1)});
        Add(sea, "beach 2.JPG", {.rating = 3, .tagged = true, .date = Day(2020, 7, 2)});
        Add(sea, "boat.png", {.caption = "the sun", .date = Day(2021, 1, 1)});
        Add(city, "Tower.jpg", {.rating = 4, .date = Day(2020, 12, 31)});
        Add(city, "tower.raw", {.rating = 1, .tagged = true});
        Add(city, "remote.jpg", {.rating = 5, .online = true});
        folders = {{"sea", sea}, {"city", city}};

        auto& table = catalog.Get<CDBKeywordInterface>();
        CDBKeywordRec water{.NAME = "Water"}, wave{.NAME = "Big wave"};
        EXPECT_EQ(table.AddKeyword(0, water), Success);
        EXPECT_EQ(table.AddKeyword(water.KW_ID, wave), Success);
        EXPECT_EQ(table.AddAssetsToKeywords({water.KW_ID}, {ids["boat.png"]}), Success);
        EXPECT_EQ(table.AddAssetsToKeywords({wave.KW_ID}, {ids["beach 1.jpg"]}), Success);
        keywords = {{"water", water.KW_ID}, {"wave", wave.KW_ID}};
    }

    struct Picture {
        int rating = 0;
        bool tagged = false;
        QString caption{};
        FileTime date{};
        bool online = false;
    };
    void Add(int64_t folderID, const QString& name, const Picture& picture)
    {
        CDBAssetRec asset;
        asset.RATING = picture.rating;
        asset.TAGGED = ToTriState(picture.tagged);
        asset.CAPTION = picture.caption;
        asset.EXIFDATE = picture.date;
        ids[name] = catalog.AddAsset(folderID, name, asset);
        if (picture.online) {
            std::vector<CDBAssetRec> changes(1);
            changes[0].ASSET_ID = ids[name];
            changes[0].ORVONLINE = TriState::Yes;
            changes[0].ChangedFields = AssetField::ORVONLINE;
            int32_t missing = 0;
            EXPECT_EQ(catalog.Get<CDBAssetInterface>().UpdateAssets(changes, false, false, missing), Success);
        }
    }

    std::string Find(const CDBSearchCriteria& criteria)
    {
        CollectionClass<CDBAssetRec> found;
        const CatalogResult result = catalog.Get<CDBQueryInterface>().GetAssetList(criteria, found);
        if (!Succeeded(result))
            return std::to_string(static_cast<int>(result));
        QStringList names;
        for (const CDBAssetRec& asset : found)
            names.append(asset.NAME);
        return names.join(", ").toStdString();
    }

    static CDBQueryPhraseRec Phrase(const char* field, int op, const QString& value)
    {
        return {.FieldName = field, .Operator = op, .ValueText = value};
    }

    TestCatalog catalog;
    std::map<QString, int64_t> ids, folders, keywords;
};

TEST_F(Search, FindsWhatEveryConditionAllows)
{
    using namespace SearchFlag;
    const QString every = "";
    const struct {
        const char* found;
        CDBSearchCriteria criteria;
    } cases[] = {
        {"1030", {}},
        {"Sea, City, beach 1.jpg, beach 2.JPG, boat.png, Tower.jpg, tower.raw", {.masks = every}},
        {"beach 1.jpg, beach 2.JPG, Tower.jpg", {.masks = "*.jpg"}},
        {"beach 2.JPG, boat.png", {.masks = "\"h 2\"; OAT"}},
        {"beach 1.jpg, beach 2.JPG, boat.png", {.folderIDs = {folders["sea"]}, .flags = SkipFolders}},
        {"beach 1.jpg, beach 2.JPG, boat.png, Tower.jpg, tower.raw",
            {.folderIDs = {folders["sea"]}, .flags = SkipFolders | WithSubfolders}},
        {"1017", {.folderIDs = {999}, .flags = WithSubfolders}},
        {"beach 1.jpg, boat.png", {.keywordIDs = {keywords["water"]}}},
        {"beach 1.jpg", {.keywordIDs = {keywords["water"], keywords["wave"]}, .flags = EveryKeyword}},
        {"beach 2.JPG, Tower.jpg, tower.raw", {.flags = WithoutKeywords | SkipFolders}},
        {"beach 2.JPG, tower.raw", {.masks = every, .flags = Tagged}},
        {"beach 1.jpg, boat.png, Tower.jpg", {.masks = every, .flags = Untagged | SkipFolders}},
        {"beach 1.jpg, beach 2.JPG",
            {.dateRanges = {{Day(2020, 6, 1), Day(2020, 7, 30)}}, .dateFieldID = s_exifDateField}},
        {"beach 1.jpg, boat.png",
            {.dateRanges = {{{}, Day(2020, 7, 1)}, {Day(2021, 1, 1), {}}}, .dateFieldID = s_exifDateField}},
        {"beach 1.jpg, Tower.jpg", {.phrases = {Phrase("16", 6, "4")}}},
        {"beach 2.JPG, Tower.jpg",
            {.phrases = {Phrase("16", 7,
                 "3\x04"
                 "4")}}},
        {"1040", {.phrases = {Phrase("16", 1, "4 .OR. 1=1")}}},
        {"Tower.jpg, tower.raw", {.phrases = {Phrase("NAME", 10, "TOWER")}}},
        {"beach 1.jpg", {.phrases = {Phrase("name", 1, "BEACH 1.jpg")}}},
        {"beach 1.jpg", {.phrases = {Phrase("15", 10, "the \"OLD\" p")}}},
        {"boat.png", {.phrases = {Phrase("15", 1, "The Sun")}}},
        {"boat.png", {.phrases = {Phrase("15", 11, "the s")}}},
        {"", {.phrases = {Phrase("15", 11, "the sunset")}}},
        {"beach 1.jpg, boat.png, Tower.jpg", {.phrases = {Phrase("33", 2, "")}, .flags = SkipFolders}},
        {"beach 1.jpg", {.phrases = {Phrase("28", 10, "wave")}}},
        {"Sea, City", {.phrases = {Phrase("AssetTypeID", 1, "1")}}},
        {"beach 1.jpg",
            {.masks = "BEACH",
                .keywordIDs = {keywords["water"]},
                .dateRanges = {{Day(2020, 1, 1), Day(2020, 12, 31)}},
                .dateFieldID = s_exifDateField,
                .phrases = {Phrase("16", 5, "3")}}},
        {"beach 1.jpg, boat.png", {.masks = every, .flags = Words, .words = {"SUN"}, .wordFieldIDs = {15}}},
        {"boat.png", {.masks = every, .flags = Words | WholeWords, .words = {"SUN"}, .wordFieldIDs = {15}}},
        {"City, beach 1.jpg, beach 2.JPG, boat.png",
            {.masks = every, .flags = Words | WordsInFolders, .words = {"sea"}}},
        {"beach 1.jpg", {.masks = every, .flags = Words, .words = {"wave"}, .wordsInKeywords = true}},
        {"beach 1.jpg",
            {.masks = every,
                .flags = Words | EveryWord,
                .words = {"pier", "wave"},
                .wordFieldIDs = {15},
                .wordsInKeywords = true}},
    };
    for (size_t i = 0; i < std::size(cases); ++i)
        EXPECT_EQ(Find(cases[i].criteria), cases[i].found) << "case " << i;
}

TEST_F(Search, OnlyAPictureThatSaysSoIsAtZero)
{
    constexpr int64_t latitudeField = 143;
    CDBAssetRec asset;
    asset.FieldValues.Set<CDBFieldValueRational>(latitudeField, {0, 1});
    catalog.AddAsset(folders["sea"], "equator.jpg", asset);
    for (const auto& [op, value] : {std::pair(1, "0"), {4, "10"}, {6, "0"}})
        EXPECT_EQ(Find({.phrases = {Phrase("143", op, value)}}), "equator.jpg") << op;
}

TEST_F(Search, FindsWordsAmongSeveralTexts)
{
    constexpr int64_t subjectField = 347;
    CDBFieldSetFieldRec field;
    ASSERT_EQ(catalog.Get<CDBFieldSetInterface>().GetFieldSetFieldInfo(subjectField, field), Success);
    CDBLookupListItemRec subject{.LUL_ID = field.LUL_ID, .KEY = "market", .VALUE = "Fish market"};
    ASSERT_EQ(catalog.Get<CDBLookupListInterface>().AddLookupListItem(subject), Success);
    CDBAssetRec asset;
    asset.FieldValues.Set<CDBFieldValueMultiStringList>(subjectField, {subject.LLITEM_ID});
    catalog.AddAsset(folders["sea"], "stall.jpg", asset);

    const CDBSearchCriteria criteria{
        .masks = "", .flags = SearchFlag::Words, .words = {"fish"}, .wordFieldIDs = {15, subjectField}};
    EXPECT_EQ(Find(criteria), "stall.jpg");
}

TEST_F(Search, UnderstandsTheSearchField)
{
    const struct {
        const char* text;
        const char* found;
    } cases[] = {
        {"beach", "beach 1.jpg, beach 2.JPG"},
        {"beach -sunset", "beach 2.JPG"},
        {"sunset | boat", "beach 1.jpg, boat.png"},
        {" (sunset) +pier", "beach 1.jpg"},
        {"+sunset +pier", "beach 1.jpg"},
        {"sunset |- boat", "beach 1.jpg"},
        {"each -2.jp", "beach 1.jpg"},
        {"'\"", ""},
        {"nothing", ""},
    };
    for (const auto& [text, expected] : cases) {
        CollectionClass<CDBAssetRec> found;
        EXPECT_EQ(catalog.Get<CDBQueryInterface>().FullTextSearch({.text = text, .fileNames = true}, found), Success);
        QStringList names;
        for (const CDBAssetRec& asset : found)
            names.append(asset.NAME);
        EXPECT_EQ(names.join(", ").toStdString(), expected) << text;
    }
}

TEST_F(Search, TypographicSignsBelongToNoWord)
{
    Add(folders["city"], "new.jpg", {.caption = "Der „Turm“ von “Babel.”"});
    auto& tables = catalog.connection.Core().Tables(); // earlier, they did
    EXPECT_EQ(tables.Get<CDBJoinAssetFTSSearchWordTable>().AddJoinRecsByAssetID(
                  ids["Tower.jpg"], {"„turm“", "babel.”", "turms", "«babel"}, 15),
        Success);
    for (const char* const word : {"Turm", "babel", "„Turm“"}) {
        CollectionClass<CDBAssetRec> found;
        EXPECT_EQ(catalog.Get<CDBQueryInterface>().FullTextSearch({.text = word}, found), Success);
        EXPECT_EQ(std::distance(found.begin(), found.end()), 2) << word;
    }
}

TEST_F(Search, TakesLettersForCapitalsAsTurkishDoes)
{
    const int64_t folder = catalog.AddFolder("Gezi");
    Add(folder, "İzmir 1.jpg", {});
    Add(folder, "b.jpg", {.caption = "İZMİR'de IŞIK"});
    Add(folder, "c.jpg", {.caption = "ışık"});
    const QLocale before;
    QLocale::setDefault(QLocale(QLocale::Turkish));
    for (const auto& [text, expected] :
        {std::pair("izmir", 1), {"İZMİR", 1}, {"izmir'de", 1}, {"ışık", 2}, {"IŞIK", 2}}) {
        CollectionClass<CDBAssetRec> found;
        EXPECT_EQ(catalog.Get<CDBQueryInterface>().FullTextSearch({.text = text, .fileNames = true}, found), Success);
        EXPECT_EQ(std::distance(found.begin(), found.end()), expected) << text;
    }
    EXPECT_TRUE(CDBQueryInterface::FitsWords("İzmir 1.jpg", "izmir"));
    QLocale::setDefault(before);

    // The capital of ı is shorter.
    EXPECT_EQ(Find({.phrases = {Phrase("15", 10, "ışı")}}), "b.jpg, c.jpg");
    EXPECT_EQ(Find({.phrases = {Phrase("15", 1, "Işık")}}), "c.jpg");
    EXPECT_EQ(Find({.phrases = {Phrase("15", 11, "ışı")}}), "c.jpg");
    Add(folder, "GROẞ.jpg", {});
    EXPECT_EQ(Find({.masks = "İzmir*; groß*"}), "İzmir 1.jpg, GROẞ.jpg");
}

TEST_F(Search, FindsNamesWhoseAccentsStandApart)
{
    const QString name = QString::fromUtf8("Zoë.jpg").normalized(QString::NormalizationForm_D);
    Add(catalog.AddFolder("Copied"), name, {});
    auto& query = catalog.Get<CDBQueryInterface>();
    CollectionClass<CDBAssetRec> found;
    EXPECT_EQ(query.FullTextSearch({.text = "zoë", .fileNames = true}, found), Success);
    EXPECT_EQ(std::distance(found.begin(), found.end()), 1);
    EXPECT_EQ(query.GetAssetList({.masks = "ZOË*"}, found), Success);
    EXPECT_EQ(std::distance(found.begin(), found.end()), 1);
    EXPECT_TRUE(CDBQueryInterface::FitsWords(name, "zoë"));

    const QString folder = QString::fromUtf8("Málaga").normalized(QString::NormalizationForm_D);
    Add(catalog.AddFolder(folder), "harbour.jpg", {});
    EXPECT_EQ(Find({.masks = "*.jpg", .flags = SearchFlag::Words | SearchFlag::WordsInFolders, .words = {"MÁLAGA"}}),
        "harbour.jpg");
}

TEST_F(Search, AnswersInPiecesAndStopsWhenNobodyReads)
{
    for (int i = 0; i < 250; ++i)
        catalog.AddAsset(folders["city"], QString("x%1.gif").arg(i));
    const CDBSearchCriteria criteria{.masks = "*.gif"};
    auto& query = catalog.Get<CDBQueryInterface>();

    CQueryResultQueue queue;
    std::thread worker([&] { EXPECT_EQ(query.QueueAssetList(criteria, queue), Success); });
    std::vector<std::pair<int, size_t>> pieces;
    CQueryResult result;
    do {
        ASSERT_TRUE(queue.Read(result));
        pieces.emplace_back(result.status, result.Get<CollectionClass<CDBAssetRec>>()->GetCount());
    } while (result.status == 0);
    worker.join();
    EXPECT_THAT(pieces, testing::ElementsAre(testing::Pair(0, 100), testing::Pair(0, 100), testing::Pair(513, 50)));

    CQueryResultQueue closed;
    closed.Close();
    EXPECT_EQ(query.QueueAssetList(criteria, closed), Cancelled);
}

TEST_F(Search, CountsPicturesByDate)
{
    auto& query = catalog.Get<CDBQueryInterface>();
    const CDBDateFilter filter{.dateFieldID = s_exifDateField};
    CDBDateCounts counts;
    EXPECT_EQ(query.GetDateCount(filter, {}, {}, DateUnit::Month, false, counts), Success);
    std::vector<size_t> perMonth;
    for (const CDBDateCountRec& count : counts)
        perMonth.push_back(count.assetIDs.GetCount());
    EXPECT_THAT(perMonth, testing::ElementsAre(2, 1, 1));

    FileTime found{}, last{};
    EXPECT_EQ(query.GetNextDate(filter, Day(2020, 7, 1), found), Success);
    EXPECT_EQ(found, Day(2020, 7, 2));
    EXPECT_EQ(query.GetPreviousDate(filter, Day(2020, 7, 1), found), NotFound);
    EXPECT_EQ(query.GetDateRange(filter, {}, {}, found, last), Success);
    EXPECT_EQ(found, Day(2020, 7, 1));
    EXPECT_EQ(last, Day(2021, 1, 1));
    CDBIDVector onDay;
    EXPECT_EQ(query.GetAssetsOnDate(filter, Day(2020, 12, 31), onDay), Success);
    EXPECT_EQ(onDay, CDBIDVector{ids["Tower.jpg"]});
    EXPECT_EQ(query.GetNextDate({.dateFieldID = 24}, {}, found), DateNotIndexed);
}

// What the file system notes is UTC. In India that file was changed a day later, and both ways to it must say so.
TEST_F(Search, CountsAndFindsFileDatesByTheClock)
{
    constexpr int64_t modifiedField = 19;
    const std::string zone = qgetenv("TZ").toStdString();
    const auto setZone = [](const std::string& name) {
        name.empty() ? qunsetenv("TZ") : qputenv("TZ", QByteArray::fromStdString(name));
        tzset();
    };
    setZone("Asia/Kolkata");
    CDBAssetRec asset;
    asset.FTMODIFIED = ToFileTime({2020, 5, 1, 20});
    catalog.AddAsset(folders["sea"], "late.jpg", asset);

    auto& query = catalog.Get<CDBQueryInterface>();
    const FileTime from = ToFileTime({2020, 5, 2}), to = ToFileTime({2020, 5, 2, 23, 59, 59});
    CDBDateCounts counts;
    EXPECT_EQ(query.GetDateCount({.dateFieldID = modifiedField}, from, to, DateUnit::Hour, false, counts), Success);
    ASSERT_EQ(counts.GetCount(), 1U);
    EXPECT_EQ(FormatFileTime(counts.GetAt(0).date), "20200502 01:30:00.000");
    EXPECT_EQ(Find({.dateRanges = {{from, to}}, .dateFieldID = modifiedField}), "late.jpg");
    setZone(zone);
}

TEST_F(Search, KnowsThePeople)
{
    using namespace SearchFlag;
    auto& tables = catalog.connection.Core().Tables();
    auto& faces = tables.Get<CDBFaceTable>();
    CDBPersonRec anna{.NAME = "Anna"}, ben{.NAME = "Ben Meyer-Miller"};
    EXPECT_EQ(tables.Get<CDBPersonTable>().AddRecord(anna), Success);
    EXPECT_EQ(tables.Get<CDBPersonTable>().AddRecord(ben), Success);
    CDBPersonRec again{.NAME = " anna "};
    EXPECT_EQ(tables.Get<CDBPersonTable>().AddRecord(again), AlreadyExists);

    const auto detect = [&](const QString& name, const CDBPersonRec* person, FaceAssignment assignment) {
        CDBFaceDescriptorRec descriptor{.DESCRIPTOR = "numbers"};
        EXPECT_EQ(tables.Get<CDBFaceDescriptorTable>().AddRecord(descriptor), Success);
        CDBFaceRec face{.ASSET_ID = ids[name], .DESC_ID = descriptor.DESC_ID};
        EXPECT_EQ(faces.AddRecord(face), Success);
        if (person) {
            CDBRecognizedPersonRec link{
                .DESC_ID_R = descriptor.DESC_ID, .PERSON_ID = person->PERSON_ID, .ISAUTO = assignment};
            EXPECT_EQ(tables.Get<CDBRecognizedPersonTable>().AddRecord(link), Success);
        }
    };
    detect("beach 1.jpg", &anna, FaceAssignment::ByUser);
    detect("beach 2.JPG", &anna, FaceAssignment::Suggested);
    detect("boat.png", nullptr, {});
    CDBFaceRec drawn{.ASSET_ID = ids["beach 1.jpg"], .ISMANUAL = true};
    EXPECT_EQ(faces.AddRecord(drawn), Success);
    CDBManualFacePersonRec link{.FACE_ID = drawn.FACE_ID, .PERSON_ID = ben.PERSON_ID};
    EXPECT_EQ(tables.Get<CDBManualFacePersonTable>().AddRecord(link), Success);

    const int64_t annaID = anna.PERSON_ID.value, benID = ben.PERSON_ID.value;
    const struct {
        const char* found;
        CDBSearchCriteria criteria;
    } cases[] = {
        {"beach 1.jpg", {.personIDs = {annaID}, .flags = ConfirmedLinks}},
        {"beach 2.JPG", {.personIDs = {annaID}, .flags = SuggestedLinks}},
        {"beach 1.jpg, beach 2.JPG", {.personIDs = {annaID, benID}, .flags = ConfirmedLinks | SuggestedLinks}},
        {"beach 1.jpg", {.personIDs = {annaID, benID}, .flags = EveryPerson | ConfirmedLinks | SuggestedLinks}},
        {"boat.png", {.flags = UnnamedFaces}},
        {"beach 2.JPG", {.flags = SuggestedFaces}},
        {"beach 1.jpg", {.masks = "", .flags = Words | WholeWords | WordsInPersons, .words = {"miller"}}},
    };
    for (size_t i = 0; i < std::size(cases); ++i)
        EXPECT_EQ(Find(cases[i].criteria), cases[i].found) << "case " << i;
}

} // namespace
