#include "Common/Utils/CEITCCXMLParser.h"

using namespace Qt::StringLiterals;
using testing::ElementsAre;

TEST(CommandParameters, KeepTheirLayoutAndComeBack)
{
    CEITCCXMLParser written(u"Develop"_s);
    written.SetIntParameter(u"a", 1);
    written.SetFloatParameter(u"a", 0.5);
    written.SetDWORDParameter(u"d", 4000000000u);
    written.SetStringParameter(u"s", u"<&>"_s);
    written.SetFloatArrayParameter(u"f", std::array{0.5, 1.0});
    written.SetIntParameter(u"a", -2);
    const QString text = written.ToString();
    EXPECT_EQ(text.toStdString(),
        R"(<?xml version="1.0"?><command><name>Develop</name><parameters><int id="a">-2</int>)"
        R"(<float id="a">0.500000</float><dword id="d">4000000000</dword><string id="s">&lt;&amp;&gt;</string>)"
        R"(<float-array id="f">2 0.5 1 </float-array></parameters></command>)");

    CEITCCXMLParser read;
    ASSERT_TRUE(read.Parse(text));
    int32_t number = 0;
    uint32_t large = 0;
    QString words;
    std::vector<double> list;
    EXPECT_FALSE(read.GetIntParameter(u"A", number));
    EXPECT_TRUE(read.GetIntParameter(u"a", number) && read.GetDWORDParameter(u"d", large)
        && read.GetStringParameter(u"s", words) && read.GetFloatArrayParameter(u"f", list));
    EXPECT_EQ(number, -2);
    EXPECT_EQ(large, 4000000000u);
    EXPECT_EQ(words, u"<&>");
    EXPECT_THAT(list, ElementsAre(0.5, 1));
}

TEST(CommandParameters, LeaveOutArraysWhoseCountDoesNotFit)
{
    for (const QString& array : {u"3 1 2"_s, u"2000000000 1"_s, u"-1"_s, u"4 1 2 3 4"_s}) {
        CEITCCXMLParser read;
        ASSERT_TRUE(read.Parse(
            uR"(<command><parameters><int-array id="k">%1</int-array></parameters></command>)"_s.arg(array)));
        std::array values{7, 7, 7};
        EXPECT_FALSE(read.GetIntArrayParameter(u"k", values));
        EXPECT_THAT(values, ElementsAre(7, 7, 7));
    }
}
