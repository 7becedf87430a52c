#include "Common/Utils/CXMLParser.h"

#include <gtest/gtest.h>

#include <random>

using namespace Qt::StringLiterals;
using namespace orv;

namespace {

// Documents put together from the pieces that mean something to the parser. Worth most under the sanitizers.
TEST(XmlFuzz, NoTextBreaksTheReader)
{
    const QStringList pieces{u"<"_s, u">"_s, u"/"_s, u"?"_s, u"="_s, u"\""_s, u" "_s, u"&"_s, u"&amp;"_s, u"&lt;"_s,
        u"<a>"_s, u"</a>"_s, u"<t Size=\"3\">"_s, u"<Value Index=\"1\">"_s, u"1e3"_s, u"-7"_s, u"é"_s, u"\U0001F4F7"_s,
        QString(QChar(0xD800)), QString(QChar(0)), u"<x y=\"z\"/>"_s, u"<?xml version=\"1.0\"?>"_s, u"{0"_s, u"AAA="_s};
    std::mt19937 random(2026);
    int readable = 0;
    for (int round = 0; round < 300'000; ++round) {
        QString text = random() % 2 ? u"<t>"_s : QString();
        for (size_t i = random() % 40; i > 0; --i)
            text += pieces[static_cast<qsizetype>(random() % static_cast<size_t>(pieces.size()))];

        CXMLParser document;
        if (!document.Parse(text))
            continue;
        ++readable;
        const CXMLNode& root = *document.GetRoot();
        std::vector<float> table;
        std::vector<QPoint> points;
        QString base64;
        Guid guid;
        uint32_t major = 0, minor = 0;
        root.GetFloatTable(u"t", table);
        root.GetIndexedPoints(u"a", points);
        root.GetChildBase64(u"a", base64);
        root.GetChildGuid(u"a", guid);
        root.GetVersion(major, minor);

        CXMLParser copy;
        copy.SetRoot(root.Clone());
        ASSERT_EQ(copy.ToString(), document.ToString());
    }
    EXPECT_GT(readable, 10'000);
}

} // namespace
