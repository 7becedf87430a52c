#include "Common/LayerEngine/Tests/TestLayers.h"
#include "Common/LayerEngine/Text/CTextLayout.h"
#include "Common/Utils/CXMLParser.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

QRect InkOf(const CTextLayerSettings& text)
{
    return IP_GetContentBounds(text.RenderLayerText(1, {0, 0, 600, 400}));
}

TEST(Text, EveryCharacterKeepsItsFormat)
{
    const auto text = TextOf(u"abcd"_s, 20, {});
    text->SetFontSize(50, {1, 1});
    text->SetColor(Qt::red, {2, 2});
    text->InsertText(2, u"XY"_s);
    text->InsertField(0, {u"<Camera>"_s, u"Zed\n1"_s});
    text->DeleteText(4, 2);
    EXPECT_EQ(text->GetSingleLineText(), u"Zed 1abXd"_s);
    EXPECT_EQ(text->GetFormatAt(3).fontSize, 50);
    EXPECT_EQ(text->GetFormatAt(3).color, QColor(Qt::black));
    EXPECT_EQ(text->GetFormatAt(4).color, QColor(Qt::red));
    EXPECT_EQ(text->GetFormatAt(4).fontSize, text->GetFormatAt(0).fontSize);
}

TEST(Text, TypingIsTakenBackAndDoneAgain)
{
    const auto text = TextOf(u"ab"_s, 20, {});
    text->PushUndoState(2);
    text->InsertText(2, u"c"_s);
    int caret = 3;
    ASSERT_TRUE(text->Undo(caret));
    EXPECT_EQ(std::pair(text->GetText(), caret), std::pair(u"ab"_s, 2));
    EXPECT_FALSE(text->Undo(caret));
    ASSERT_TRUE(text->Redo(caret));
    EXPECT_EQ(std::pair(text->GetText(), caret), std::pair(u"abc"_s, 3));
}

TEST(Text, ComesBackFromItsStoredForm)
{
    const auto rich = TextOf(u"<a & b>\n日本"_s, 50, {100.5, 20});
    rich->SetLayoutSize({300, 80});
    rich->SetFont(u"A font <that> nobody has"_s, {0, 3}, 700, 3, FontStyle::Italic);
    rich->SetColor(QColor(1, 2, 250), {2, 4});
    rich->SetFakeBold(true, {5, 1});
    rich->InsertField(1, {u"<Date>"_s, {}});
    rich->SetRenderType(TextRenderType::Path);
    rich->SetPathPoints({{{0, 0}, {1, 2}, {3, 4}, {50.25, 6}}});
    rich->SetAlignment(TextAlignment::Center);
    rich->SetRenamed(true);
    const auto empty = rich->Clone();
    empty->DeleteText(0, 100);

    for (const auto& text : {rich, empty}) {
        CXMLParser written, read;
        written.CreateDocument();
        text->Save(written.GetRoot());
        ASSERT_TRUE(read.ParseUtf8(written.ToUtf8()));
        CTextLayerSettings back;
        ASSERT_TRUE(back.Load(read.GetRoot()->FindChild(u"TextLayerSetting")));
        EXPECT_TRUE(back.IsEqual(*text));

        ASSERT_TRUE(read.Parse(written.ToString().replace(u"100.5"_s, u"99999999999.5"_s)));
        EXPECT_FALSE(back.Load(read.GetRoot()->FindChild(u"TextLayerSetting")));
    }
}

TEST(Text, StandsWhereItsCaretsAre)
{
    const auto text = TextOf(u"HHHH\r\nHH"_s, 50.5, {300, 200});
    text->SetAlignment(TextAlignment::Trailing);
    const CTextLayout& layout = text->GetLayout();
    EXPECT_NEAR(text->GetLayoutSize().width(), 4 * 0.722 * 50.5 * 0.86, 0.2) << "sizes aren't rounded to pixels";
    EXPECT_NEAR(InkOf(*text).center().x(), 300, 1);
    EXPECT_NEAR(layout.GetCaret(6).x1(), 0, 0.01);
    EXPECT_EQ(layout.GetNextPosition(4), 6);
    EXPECT_EQ(layout.GetLineAt(1), (TextRange{0, 4}));
    EXPECT_EQ(layout.GetPositionInOtherLine(3, 1), 7);
    EXPECT_EQ(text->HitTestPoint({325, 220}), 7);
    EXPECT_FALSE(text->HitTestPoint({260, 220}));

    const QRect before = InkOf(*text);
    text->InsertText(0, u"HH"_s);
    text->FitBoxToText();
    EXPECT_EQ(InkOf(*text).topRight(), before.topRight());
    text->Resize({600, 400}, {300, 200});
    EXPECT_LE((InkOf(*text).topRight() - before.topRight() / 2).manhattanLength(), 2);
}

TEST(Text, WrapsInABoxAndFollowsAPath)
{
    const auto text = TextOf(u"HHH HHH HHH HHH HHH"_s, 40, {300, 200});
    text->SetRenderType(TextRenderType::Box);
    text->SetLayoutSize({200, 60});
    EXPECT_EQ(text->GetLayout().GetLineAt(9).start, 8);
    EXPECT_EQ(InkOf(*text).bottom(), 229);

    text->SetRenderType(TextRenderType::Path);
    text->SetTransform({});
    text->SetPathPoints({{{100, 50}, {100, 100}, {100, 150}, {100, 200}}});
    const QRect ink = InkOf(*text);
    EXPECT_NEAR(ink.left(), 100, 1) << "going down, the letters stand on the right";
    EXPECT_NEAR(ink.bottom(), 200, 15) << "what doesn't fit is left out";
    EXPECT_EQ(text->HitTestPoint({110, 78}), 1);
}

} // namespace
