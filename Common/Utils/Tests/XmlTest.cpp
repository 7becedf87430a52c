#include "Common/Utils/CXMLParser.h"

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using namespace orv;
using testing::ElementsAre;

namespace {

TEST(Xml, WritesOnOneLineAndReadsItBack)
{
    CXMLParser document;
    document.CreateDocument();
    CXMLNode* settings = document.GetRoot()->AddChild(u"Settings"_s);
    settings->AddAttribute(u"version"_s, u"1"_s);
    settings->AddChildInt(u"Width"_s, 10);
    settings->AddChildText(u"Name"_s, u"a<b"_s);
    settings->AddChildText(u"Flag"_s, {});
    const QString text = document.ToString();
    EXPECT_EQ(text,
        uR"(<?xml version="1.0" encoding="utf-8"?><Settings version="1"><Width>10</Width><Name>a&lt;b</Name><Flag /></Settings>)"_s);

    CXMLParser again;
    ASSERT_TRUE(again.ParseUtf8("\xEF\xBB\xBF" + document.ToUtf8()));
    EXPECT_EQ(again.ToString(), text);
    EXPECT_EQ(again.GetRoot()->FindChild(u"Settings")->FindChild(u"Name")->Text(), u"a<b"_s);
    EXPECT_EQ(again.ToString(document.GetRoot()->Clone().get()), text);
}

TEST(Xml, ReadsWhatOthersWriteAlmostRight)
{
    struct {
        const char16_t *what, *text, *result;
    } const cases[] = {
        {u"line breaks, blanks and another end name", u"<a>\r\n\t x &amp; y \n</b>", u"<a>x &amp; y</a>"},
        {u"foreign entities stay", u"<a>&quot;&#65;&</a>", u"<a>&amp;quot;&amp;#65;&amp;</a>"},
        {u"elements left open", u"<a><b>1", u"<a><b /></a>"},
        {u"a second top element and what is in it", u"<a/><b><c>1</c></b>", u"<a />"},
        {u"the last of several texts", u"<a>1<b/>2</a>", u"<a>2<b /></a>"},
        {u"attributes with blanks around", u"<a  x = \"1 \"\n y=\"&amp;\" rest />", u"<a x=\"1 \" y=\"&amp;\" />"},
    };
    for (const auto& [what, text, result] : cases) {
        SCOPED_TRACE(QString::fromUtf16(what).toStdString());
        CXMLParser document;
        EXPECT_TRUE(document.Parse(text));
        EXPECT_EQ(document.ToString(), QString::fromUtf16(result));
    }
}

TEST(Xml, RefusesBrokenAndHostileTextsAndKeepsItsDocument)
{
    CXMLParser document;
    ASSERT_TRUE(document.Parse(u"<keep/>"));
    const QString deep = u"<a>"_s.repeated(100'000);
    for (const QString& text : {u"text<a/>"_s, u"<a/>text<b/>"_s, u"<a"_s, u"<>"_s, u"<a></a></a>"_s, u"<a x='1'/>"_s,
             u"<a x=\"1/>"_s, u"<x=\"1\"/>"_s, deep}) {
        SCOPED_TRACE(text.left(20).toStdString());
        EXPECT_FALSE(document.Parse(text));
        ASSERT_TRUE(document.GetRoot());
        EXPECT_EQ(document.GetRoot()->Name(), u"keep"_s);
    }
    EXPECT_FALSE(document.Parse(u"no element"));
    EXPECT_FALSE(document.GetRoot());
}

TEST(Xml, TypedValuesHaveTheirFixedForm)
{
    CXMLNode node(u"n"_s);
    const std::vector<int32_t> curve{0, 5, 0, 7};
    const std::vector<QPoint> points{{3, 4}, {5, 6}};
    node.AddIntTable(u"Curve"_s, curve);
    node.AddChildRect(u"Crop"_s, {1, 2, 30, 40});
    node.AddIndexedPoints(u"Pt"_s, points);
    node.AddChildDouble(u"D"_s, 0.5);
    node.AddChildBase64(u"T"_s, u"<é&\n"_s);
    const Guid guid{0x00112233, 0x4455, 0x6677, {0x88, 0x99, 0xAA, 0xBB, 0xCC, 0xDD, 0xEE, 0xFF}};
    node.AddChildGuid(u"G"_s, guid);
    EXPECT_EQ(CXMLParser().ToString(&node),
        uR"(<n><Curve Size="4"><Value Index="1">5</Value><Value Index="3">7</Value></Curve>)"
        uR"(<Crop><Left>1</Left><Top>2</Top><Right>30</Right><Bottom>40</Bottom></Crop>)"
        uR"(<Pt Index="0"><X>3</X><Y>4</Y></Pt><Pt Index="1"><X>5</X><Y>6</Y></Pt>)"
        uR"(<D>0.500000000000</D><T>PADpACYACgA=</T><G>{00112233-4455-6677-8899-AABBCCDDEEFF}</G></n>)"_s);

    std::vector<int32_t> numbers;
    std::vector<QPoint> places;
    Rect crop;
    QString text;
    Guid id;
    EXPECT_TRUE(node.GetIntTable(u"Curve", numbers) && node.GetIndexedPoints(u"Pt", places));
    EXPECT_TRUE(node.GetChildRect(u"Crop", crop) && node.GetChildBase64(u"T", text) && node.GetChildGuid(u"G", id));
    EXPECT_EQ(numbers, curve);
    EXPECT_EQ(places, points);
    EXPECT_EQ(crop, (Rect{1, 2, 30, 40}));
    EXPECT_EQ(text, u"<é&\n"_s);
    EXPECT_EQ(id, guid);
}

TEST(Xml, NumbersAreReadAsFarAsTheyGo)
{
    CXMLParser document;
    ASSERT_TRUE(document.Parse(u"<n><a>12abc</a><b>010</b><c>0x10</c><d>-1.5e2mm</d><e>,5</e><f>1e999</f></n>"));
    int32_t integer = 0;
    uint32_t number = 0;
    double real = 0;
    EXPECT_TRUE(document.GetRoot()->GetChildInt(u"a", integer) && integer == 12);
    EXPECT_TRUE(document.GetRoot()->GetChildUInt(u"b", number) && number == 8);
    EXPECT_TRUE(document.GetRoot()->GetChildUInt(u"c", number) && number == 16);
    EXPECT_TRUE(document.GetRoot()->GetChildDouble(u"d", real) && real == -150);
    EXPECT_TRUE(document.GetRoot()->GetChildDouble(u"e", real) && real == 0);
    EXPECT_TRUE(document.GetRoot()->GetChildDouble(u"f", real) && real == 0);
    EXPECT_FALSE(document.GetRoot()->GetChildDouble(u"none", real));
}

TEST(Xml, TablesWithMadeUpPlacesAreRefused)
{
    for (const char16_t* table : {u"<T><t Size=\"2000000000\"/></T>", u"<T><t Size=\"-1\"/></T>",
             u"<T><t Size=\"2\"><Value Index=\"2\">1</Value></t></T>", u"<T><t Size=\"2\"><Value>1</Value></t></T>"}) {
        SCOPED_TRACE(QString::fromUtf16(table).toStdString());
        CXMLParser document;
        ASSERT_TRUE(document.Parse(table));
        std::vector<float> values{1, 2, 3};
        EXPECT_FALSE(document.GetRoot()->GetFloatTable(u"t", values));
        EXPECT_TRUE(values.empty());
    }
}

TEST(Xml, ALongTableOfZerosComesBack)
{
    const std::vector<float> zeros(70'000);
    CXMLNode node(u"T"_s);
    node.AddFloatTable(u"t"_s, zeros);
    std::vector<float> values;
    EXPECT_TRUE(node.GetFloatTable(u"t", values));
    EXPECT_EQ(values, zeros);
}

TEST(Xml, KnowsNewerVersions)
{
    struct {
        QString text;
        bool isFine;
        uint32_t major, minor;
    } const cases[] = {{u"1"_s, true, 1, 0}, {u"2.9"_s, true, 2, 9}, {u"3"_s, false, 0, 0}, {u"2.3x"_s, false, 0, 0},
        {u"new"_s, false, 0, 0}};
    for (const auto& [text, isFine, major, minor] : cases) {
        CXMLNode node(u"n"_s);
        node.AddAttribute(u"version"_s, text);
        uint32_t gotMajor = 9, gotMinor = 9;
        EXPECT_EQ(node.CheckVersion(2, gotMajor, gotMinor), isFine) << text.toStdString();
        EXPECT_EQ(gotMajor, major);
        EXPECT_EQ(gotMinor, minor);
    }
}

} // namespace
