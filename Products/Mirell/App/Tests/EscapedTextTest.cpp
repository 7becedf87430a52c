#include "Products/Mirell/App/EscapedText.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

TEST(EscapedText, SurvivesAnyText)
{
    EXPECT_EQ(EncodeEscapedText(u"a=b é €"_s), u"a=3Db =C3=A9 =E2=82=AC"_s);
    for (const QString& text : {u"a=b é €"_s, u"\U0001F3D4 top"_s, QString(QChar(u'\xD800')), u"=3D"_s})
        EXPECT_EQ(DecodeEscapedText(EncodeEscapedText(text)), text);
    EXPECT_EQ(DecodeEscapedText(u"ab=C3"_s), u"ab"_s);
    EXPECT_EQ(DecodeEscapedText(u"ab="_s), u"ab"_s);
}

TEST(EscapedText, RichTextLosesItsFormatting)
{
    EXPECT_EQ(StripRtfMarkup(u"{\\rtf1\\ansi \\b Bold\\b0  and \\{braces\\} c:\\\\d}"_s), u"Bold and {braces} c:\\d"_s);
}

} // namespace
