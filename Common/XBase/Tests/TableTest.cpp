#include "Common/XBase/XBase.h"

#include <QTemporaryDir>

#include <gmock/gmock.h>

using namespace xbase;

namespace {

class Table : public testing::Test {
protected:
    [[nodiscard]] std::string Path(const char* name) const { return (m_folder.path() + '/').toStdString() + name; }

    std::unique_ptr<Data4> CreatePeople(Code4& engine, const char* path)
    {
        Field4info fields;
        fields.add("NAME", 'C', 300);
        fields.add("AGE", 'I', 4);
        fields.add("NOTE", 'M');
        fields.add("ID", 'B', 8, 0, AutoIncrement);
        fields.add("TS", '7', 8, 0, AutoTimestamp);
        Tag4info tags;
        tags.add("NAME_TAG", "LEFT(UPPER(NAME),240)", ".NOT. DELETED()");
        tags.add("AGE_TAG", "AGE");
        tags.add("ID_TAG", "ID", "", DuplicateKey);
        return engine.create(path, fields, tags);
    }

    static int Add(Data4& people, std::string_view name, int age, std::string_view note = {})
    {
        people.appendStart();
        people.blank();
        people.field("NAME")->assign(name);
        people.field("AGE")->assignLong(age);
        people.field("NOTE")->memoAssign(note);
        return people.append();
    }

    QTemporaryDir m_folder;
};

std::string NameOf(Data4& people)
{
    std::string name(people.field("NAME")->memo());
    return name.substr(0, name.find_last_not_of(' ') + 1);
}

std::vector<std::string> Names(Data4& people)
{
    std::vector<std::string> names;
    for (int status = people.top(); status == Done; status = people.skip())
        names.push_back(NameOf(people));
    return names;
}

TEST_F(Table, KeepsRowsMemosAndOrderAfterReopening)
{
    for (const int accessMode : {0, 1}) {
        SCOPED_TRACE(accessMode);
        const std::string path = Path(accessMode ? "Alone" : "Shared");
        {
            Code4 engine;
            engine.accessMode = accessMode;
            auto people = CreatePeople(engine, path.c_str());
            ASSERT_TRUE(people) << engine.errorCode;
            EXPECT_EQ(Add(*people, "Zoe", 31, "plays the violin"), Done);
            EXPECT_EQ(Add(*people, "adam", 70, std::string(5000, 'x')), Done);
            EXPECT_EQ(Add(*people, "Émile", 12), Done);
            people->go(1);
            people->field("AGE")->assignLong(32);
            EXPECT_EQ(people->skip(), Done); // stores the change
        }
        Code4 engine;
        auto people = engine.open(path + ".dbf");
        ASSERT_TRUE(people) << engine.errorCode;
        EXPECT_EQ(people->recCount(), 3U);
        people->tagSelect(people->tag("name_tag"));
        EXPECT_THAT(Names(*people), testing::ElementsAre("adam", "Zoe", "Émile"));
        people->tagSelect(people->tag("AGE_TAG"));
        EXPECT_THAT(Names(*people), testing::ElementsAre("Émile", "Zoe", "adam"));
        EXPECT_EQ(people->seek("32"), Done);
        EXPECT_EQ(people->field("NOTE")->memo(), "plays the violin");
        EXPECT_EQ(people->field("ID")->asLong(), 1);
        EXPECT_EQ(people->seekDouble(33), AfterKey);
        EXPECT_EQ(people->field("NOTE")->memo(), std::string(5000, 'x'));
        people->tagSelect(people->tag("NAME_TAG"));
        EXPECT_EQ(people->seek("ÉMI"), Done);
        EXPECT_EQ(people->deleteRec(), Done);
        EXPECT_THAT(Names(*people), testing::ElementsAre("adam", "Zoe"));
    }
}

TEST_F(Table, AnswersQueriesAndJoins)
{
    Code4 engine;
    auto people = CreatePeople(engine, nullptr);
    ASSERT_TRUE(people) << engine.errorCode;
    for (int i = 0; i < 200; ++i)
        ASSERT_EQ(Add(*people, "Person " + std::to_string(i), i % 10), Done);
    Relate4 query(*people);
    query.querySet("AGE = 3 .AND. .NOT. DELETED() .AND. '1' $ UPPER(NAME)");
    std::vector<std::string> found;
    for (int status = query.top(); status == Done; status = query.skip(1))
        found.push_back(NameOf(*people));
    EXPECT_THAT(found,
        testing::ElementsAre("Person 13", "Person 103", "Person 113", "Person 123", "Person 133", "Person 143",
            "Person 153", "Person 163", "Person 173", "Person 183", "Person 193"));
}

} // namespace
