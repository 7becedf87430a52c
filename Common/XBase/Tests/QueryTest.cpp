// Expressions, searches with and without tags, and tables that belong together.
#include "Common/XBase/Tests/ModelTable.h"

using namespace xbase;

namespace {

using Rows = std::vector<uint32_t>;

std::unique_ptr<Data4> CreateAssets(Code4& engine, bool hasTags)
{
    Field4info fields;
    fields.add("NAME", 'C', 400);
    fields.add("RATING", 'I');
    fields.add("FOLDER_ID", 'B');
    fields.add("TAKEN", '7');
    fields.add("EXPOSURE-N", 'I');
    fields.add("EXPOSURE-D", 'I');
    fields.add("WORDS", 'M');
    fields.add("ASSET_ID", 'B', 8, 0, AutoIncrement);
    Tag4info tags;
    if (hasTags) {
        tags.add("NAME_TAG", "LEFT(UPPER(NAME),240)", ".NOT. DELETED()");
        tags.add("RATING_TAG", "RATING");
        tags.add("FOLDER_TAG", "FOLDER_ID", ".NOT. DELETED()");
        tags.add("TAKEN_TAG", "TAKEN");
        tags.add("ID_TAG", "ASSET_ID", "", DuplicateKey);
    }
    return engine.create(nullptr, fields, tags);
}

void AddAsset(
    Data4& assets, std::string_view name, int rating, int folder, std::string_view taken, std::string_view words = {})
{
    assets.appendStart();
    assets.blank();
    assets.field("NAME")->assign(name);
    assets.field("RATING")->assignLong(rating);
    assets.field("FOLDER_ID")->assignLong(folder);
    assets.field("TAKEN")->assignDateTime(taken);
    assets.field("EXPOSURE-N")->assignLong(1);
    assets.field("EXPOSURE-D")->assignLong(250);
    assets.field("WORDS")->memoAssign(words);
    ASSERT_EQ(assets.append(), Done);
}

Rows Found(Data4& master, std::string_view filter)
{
    Relate4 relation(master);
    relation.querySet(filter);
    Rows rows;
    for (int status = relation.top(); status == Done; status = relation.skip(1))
        rows.push_back(master.recNo());
    return rows;
}

TEST(Expression, IsTrueOrFalseAsTheLanguageSays)
{
    Code4 engine;
    const auto assets = CreateAssets(engine, false);
    AddAsset(*assets, "Été 5.jpg", 7, 12, "2023080512:30:00.250", "sun|sea|");
    engine.calcCreate(*assets, "TAKEN >= DATETIME( 2023, 8, 1, 0, 0, 0, 0)", "August");

    struct {
        const char* filter;
        bool passes;
    } const cases[] = {
        {"RATING = 7 .AND. .NOT. DELETED()", true}, {"rating=7.AND.folder_id<>12", false},
        {"RATING > 7 .OR. RATING > 6 .AND. FOLDER_ID = 12", true}, {".NOT. RATING = 7 .OR. RATING # 8", true},
        {"RATING - 2 + -1 = 4 .AND. 2.5 <= RATING", true},
        {"NAME = \"Été\"", true}, // as far as the shorter text reaches
        {"NAME = \"Été 5.jpg  \"", true}, {"NAME = \"Été 5.jpeg\"", false},
        {"NAME = \"\"", false}, // only blank values equal an empty text
        {"(UPPER(NAME) = PADR(\"ÉTÉ 5.JPG\",400))", true}, {"(UPPER(NAME)+'\x04' <> UPPER(\"été 5.jpg\"))", false},
        {"(UPPER(WORDS)+'\x04' = UPPER(\"SUN\x04\"))", false}, {"(UPPER(\"SEA|\") $ UPPER(WORDS))", true},
        {"\"5.J\" $ UPPER(NAME) .AND. \"\" $ NAME", false},
        {"((UPPER(NAME) >= PADR(\"É\",400)) .AND. (UPPER(NAME) <= PADR(\"É\",400)))", false},
        {"LEFT(LTRIM(\"  ab\"),1) + TRIM(\"b  \") = 'ab'", true},
        {"STRZERO(RATING,10)+STRZERO(FOLDER_ID,10) = \"00000000070000000012\"", true},
        {"STRZERO(FOLDER_ID,1) = '*'", true}, {"\"a\" + '\"' + \"b\" = 'a\"b'", true},
        {"TAKEN = DATETIME( 2023, 8, 5, 12, 30, 0, 250) .AND. AUGUST()", true},
        {"(TAKEN > DATETIME( 1000, 1, 1, 0, 0, 0, 0) .AND. TAKEN <= DATETIME( 2023, 8, 5, 12, 30, 0, 249))", false},
        {"EXPOSURE-N = 1 .AND. EXPOSURE-D = 250 .AND. RATING-N = 1", false}, // there is no N to subtract
    };
    for (const auto& [filter, passes] : cases) {
        SCOPED_TRACE(filter);
        engine.errorCode = 0;
        EXPECT_EQ(Found(*assets, filter).size(), passes ? 1U : 0U);
    }
}

TEST(Expression, RefusesWhatItDoesntUnderstand)
{
    Code4 engine;
    const auto assets = CreateAssets(engine, false);
    AddAsset(*assets, "a", 1, 1, "2023080512:30:00.250");
    const std::string deep(500, '(');
    const std::string huge(70'000, ' ');
    for (const std::string& filter : {std::string("RATING ="), std::string("RATING = 'a'"), std::string("NAME"),
             std::string("COLOUR = 1"), std::string("NAME = \"a"), std::string("SQRT(4) = 2"),
             std::string("RATING = 1)"), deep + "1=1" + std::string(500, ')'), huge + "1=1",
             std::string("LEFT(NAME,RATING) = 'a'"), std::string("1 = 1 .AND. RATING")}) {
        SCOPED_TRACE(filter.substr(0, 60));
        Relate4 relation(*assets);
        relation.querySet(filter);
        EXPECT_EQ(relation.top(), BadExpression);
    }
}

TEST(Query, FindsTheSameWithAndWithoutTags)
{
    Code4 engine;
    const auto tagged = CreateAssets(engine, true);
    const auto plain = CreateAssets(engine, false);
    std::minstd_rand random(5);
    for (int i = 0; i < 3000; ++i) {
        const std::string name = (i % 50 ? "IMG_" : std::string(i % 100 ? 239 : 300, 'x') + " Holiday")
            + std::to_string(random() % 1000) + ".jpg";
        const std::string taken = "20" + std::to_string(10 + random() % 10) + "010100:00:00.000";
        for (Data4* table : {tagged.get(), plain.get()})
            AddAsset(*table, name, i % 6, i % 40, i % 7 ? taken : "");
    }
    for (Data4* table : {tagged.get(), plain.get()})
        for (uint32_t recNo = 3; recNo < 3000; recNo += 10) {
            table->go(recNo);
            ASSERT_EQ(table->deleteRec(), Done);
        }

    struct {
        const char* filter;
        bool usesTags;
    } const cases[] = {
        {"FOLDER_ID = 7 .AND. .NOT. DELETED()", true},
        {"FOLDER_ID = 7", false}, // the tag lacks the deleted ones
        {"(FOLDER_ID = 7 .OR. FOLDER_ID = 9) .AND. .NOT. DELETED() .AND. RATING > 2", true},
        {"RATING >= 5 .AND. RATING < 6 .AND. TAKEN >= DATETIME(2015,1,1,0,0,0,0) .AND. TAKEN <= "
         "DATETIME(2016,1,1,0,0,0,0)",
            true},
        {"TAKEN < DATETIME(2010,6,1,0,0,0,0)", true},
        {"LEFT(UPPER(NAME),240) = \"IMG_12\" .AND. .NOT. DELETED()", true},
        {"\"HOLIDAY\" $ UPPER(NAME) .AND. .NOT. DELETED()", true}, // behind what the tag has
        {"\"_77\" $ UPPER(NAME) .AND. .NOT. DELETED() .AND. FOLDER_ID > 3", true},
        {"ASSET_ID = 2999", true},
        {"5 > RATING .AND. 3 < RATING", true},
    };
    for (const auto& [filter, usesTags] : cases) {
        SCOPED_TRACE(filter);
        const Rows expected = Found(*plain, filter);
        EXPECT_FALSE(expected.empty());
        EXPECT_EQ(Found(*tagged, filter), expected);
        IdSet candidates;
        EXPECT_EQ(tagged->candidates(filter, candidates), Done);
        EXPECT_EQ(!candidates.all, usesTags);

        // In the order of a tag, the same rows come.
        tagged->tagSelect(tagged->tag("TAKEN_TAG"));
        Rows sorted = Found(*tagged, filter);
        std::ranges::sort(sorted);
        EXPECT_EQ(sorted, expected);
        tagged->tagSelect(nullptr);
    }
}

class Relation : public testing::Test {
protected:
    void SetUp() override
    {
        Field4info fields;
        fields.add("NAME", 'C', 20);
        fields.add("ID", 'B', 8, 0, AutoIncrement);
        Tag4info tags;
        tags.add("ID_TAG", "ID", ".NOT. DELETED()", DuplicateKey);
        folders = engine.create(nullptr, fields, tags);
        for (const char* name : {"Rome", "Oslo"}) {
            folders->appendStart();
            folders->blank();
            folders->field("NAME")->assign(name);
            ASSERT_EQ(folders->append(), Done);
        }
        assets = CreateAssets(engine, true);
        int number = 0;
        for (const int folder : {1, 2, 1, 3, 2}) {
            ++number;
            AddAsset(*assets, "picture " + std::to_string(number), 5 - number, folder, "2023080512:30:00.250");
        }
    }

    // "picture number: folder" for each row
    std::string Walk(Relate4& relation)
    {
        std::string text;
        for (int status = relation.top(); status == Done; status = relation.skip(1))
            text += Text() + ' ';
        return text;
    }
    std::string Text() { return TrimmedName(*assets).substr(8) + ':' + TrimmedName(*folders); }

    Code4 engine;
    std::unique_ptr<Data4> folders, assets;
};

TEST_F(Relation, LoadsTheRowsThatBelongTogether)
{
    Relate4 relation(*assets);
    Relate4* folder = relation.createSlave(*folders, "FOLDER_ID", folders->tag("ID_TAG"));
    ASSERT_TRUE(folder);
    EXPECT_EQ(Walk(relation), "1:Rome 2:Oslo 3:Rome 4: 5:Oslo ");
    EXPECT_EQ(folder->errorAction(SkipMaster), BlankSlave);
    EXPECT_EQ(Walk(relation), "1:Rome 2:Oslo 3:Rome 5:Oslo ");
    relation.sortSet("RATING");
    EXPECT_EQ(Walk(relation), "5:Oslo 3:Rome 2:Oslo 1:Rome ");
    EXPECT_EQ(relation.bottom(), Done);
    EXPECT_EQ(Text(), "1:Rome");
    EXPECT_EQ(relation.skip(-2), Done);
    EXPECT_EQ(Text(), "3:Rome");
    EXPECT_EQ(relation.skip(-2), BeginOfFile);
    EXPECT_EQ(relation.count(), 4U);
    relation.sortSet("");
    relation.querySet(folders->alias() + "->NAME = 'Oslo'");
    EXPECT_EQ(Walk(relation), "2:Oslo 5:Oslo ");
    relation.querySet("");
    folder->errorAction(EndRelation);
    EXPECT_EQ(Walk(relation), "1:Rome 2:Oslo 3:Rome ");
    EXPECT_EQ(engine.errorCode, NoRecord);
}

TEST_F(Relation, ScansAllRowsOfASlave)
{
    Relate4 relation(*folders);
    Relate4* asset = relation.createSlave(*assets, "ID", assets->tag("FOLDER_TAG"));
    asset->type(ScanRelation);
    EXPECT_EQ(Walk(relation), "1:Rome 3:Rome 2:Oslo 5:Oslo ");
    EXPECT_EQ(relation.top(), Done);
    EXPECT_EQ(relation.skipMaster(1), Done);
    EXPECT_EQ(Text(), "2:Oslo");
}

TEST_F(Relation, KeepsItsPlaceWhileItsTablesAreUsed)
{
    Relate4 relation(*assets);
    IdSet wanted;
    for (const int64_t id : {5, 2, 3, 99})
        wanted.add(id);
    relation.createSlave(wanted, "ASSET_ID")->errorAction(SkipMaster);
    std::string seen;
    for (int status = relation.top(); status == Done; status = relation.skip(1)) {
        seen += TrimmedName(*assets).back();
        EXPECT_EQ(assets->deleteRec(), Done);
        assets->tagSelect(assets->tag("RATING_TAG"));
        assets->top();
    }
    EXPECT_EQ(seen, "235");
}

} // namespace
