#include "Products/Mirell/DescriptionFiles/DescriptionFile.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(DescriptionFile, ReadsWhatFileManagersWrite)
{
    const auto file = DescriptionFile::Parse("photo1.jpg Sunset at sea\r\n\"my photo.jpg\" Family\n\"open.jpg never\n"
                                             "bare.jpg\nempty.jpg \n\"tight.jpg\"\"Hi\"\n");
    const std::pair<QString, QString> cases[]
        = {{u"PHOTO1.JPG"_s, u"Sunset at sea"_s}, {u"my photo.jpg"_s, u"Family"_s}, {u"open.jpg"_s, {}},
            {u"bare.jpg"_s, {}}, {u"empty.jpg"_s, {}}, {u"tight.jpg"_s, u"\"Hi\""_s}};
    for (const auto& [name, description] : cases)
        EXPECT_EQ(file.GetDescription(name), description) << name.toStdString();

    EXPECT_EQ(DescriptionFile::Parse("a.jpg Z\xFCrich").GetDescription(u"a.jpg"_s), u"Zürich"_s); // an old one
    EXPECT_EQ(DescriptionFile::Parse("\xEF\xBB\xBF"
                                     "a.jpg Zürich")
                  .GetDescription(u"a.jpg"_s),
        u"Zürich"_s);
}

TEST(DescriptionFile, WritesNamesInQuotesAndOneLineForEach)
{
    DescriptionFile file;
    file.SetDescription(u"a.jpg"_s, u"old"_s);
    file.SetDescription(u"a.jpg"_s, u"Zürich\nat night"_s);
    file.SetDescription(u"c d.jpg"_s, u"x"_s);
    EXPECT_EQ(file.ToBytes(), "\"c d.jpg\" x\r\na.jpg Zürich at night\r\n");
}

TEST(DescriptionFile, KeepsNamesApartThatDifferInLetterCaseAlone)
{
    DescriptionFile file;
    file.SetDescription(u"a.jpg"_s, u"small"_s);
    file.SetDescription(u"A.jpg"_s, u"large"_s);
    const auto read = DescriptionFile::Parse(file.ToBytes());
    EXPECT_EQ(read.GetDescription(u"a.jpg"_s), u"small"_s);
    EXPECT_EQ(read.GetDescription(u"A.jpg"_s), u"large"_s);
    EXPECT_FALSE(read.GetDescription(u"a.JPG"_s).isEmpty());

    const auto one = DescriptionFile::Parse("a.jpg small");
    EXPECT_EQ(one.GetDescription(u"A.jpg"_s, {u"A.jpg"_s}), u"small"_s);
    EXPECT_EQ(one.GetDescription(u"A.jpg"_s, {u"A.jpg"_s, u"a.jpg"_s}), QString()) << "that is the other one's";
}

TEST(DescriptionFile, RefusesNamesThatWouldBeReadAsAnotherFiles)
{
    for (const auto& name : {u"a\nb.jpg c"_s, u"a.jpg\" b.jpg"_s, u"\"a.jpg"_s})
        EXPECT_FALSE(DescriptionFile::CanName(name)) << name.toStdString();
    EXPECT_TRUE(DescriptionFile::CanName(u"5\"x7\".jpg"_s));
    EXPECT_TRUE(DescriptionFile::CanName(u"a b.jpg"_s));
}
