#include "Common/LayerEngine/BlankPixels.h"
#include "Common/PImage/Adjustments/CAdjustmentLayerFactory.h"
#include "Common/ZozuDez/Session/Commands/CEditLayers.h"
#include "Common/ZozuDez/Session/Commands/CEditMasks.h"
#include "Common/ZozuDez/Session/Commands/LayerCommandRules.h"
#include "Common/ZozuDez/Tools/Place/CCurveManipulator.h"
#include "Common/ZozuDez/Tools/Place/CMoveToolVT.h"
#include "Common/ZozuDez/Tools/Place/CResizeCanvasToolVT.h"
#include "Common/ZozuDez/Tools/Tests/TestTools.h"
#include "Common/ZozuDez/Tools/Text/CTextTool.h"

#include <QClipboard>

using namespace Qt::StringLiterals;

namespace orv {

TEST(Move, DragsAndNudgesAreOneStepAndWhatLeftTheCanvasComesBack)
{
    TestTools test;
    auto& tool = test.Choose<CMoveToolVT>(MoveTool, ToolFamily::View);
    const auto mayDuplicate
        = [&] { return IsLayerCommandEnabled(LayerCommand::Duplicate, test.session.GetCommandFacts()); };
    test.Drag({100, 100}, {160, 120});
    test.Key(Qt::Key_Right);
    const QImage seen = ToQImage(test.Flattened());
    EXPECT_FALSE(mayDuplicate());
    test.Key(Qt::Key_Return);
    EXPECT_TRUE(mayDuplicate());
    EXPECT_EQ(test.Steps(), 1);
    EXPECT_EQ(ToQImage(test.Flattened()), seen);
    EXPECT_EQ(test.At({71, 30}), ToQImage(test.original).pixelColor(10, 10));

    tool.Align(Qt::AlignCenter);
    tool.Commit();
    EXPECT_TRUE(IP_PixelsEqual(test.Layer(), test.original));

    test.Drag({400, 300}, {200, 200}); // a corner: half the size, in proportion
    EXPECT_EQ(test.At({300, 100}).alpha(), 0);
    EXPECT_EQ(test.At({100, 100}).alpha(), 255);
    test.Key(Qt::Key_Escape);
    EXPECT_TRUE(IP_PixelsEqual(test.Flattened(), test.original));
    EXPECT_EQ(test.Steps(), 2);
}

TEST(Move, SelectedPixelsLeaveAHoleAndTakeTheSelectionAlong)
{
    TestTools test;
    test.session.Selection().SetSelection(TestTools::MakeBox({20, 20, 80, 80}, {400, 300}));
    test.Choose<CMoveToolVT>(MoveTool, ToolFamily::View);
    test.Drag({50, 50}, {250, 150});
    test.Choose(EditToolId::Brush);
    EXPECT_EQ(test.At({30, 30}).alpha(), 0);
    EXPECT_EQ(test.At({230, 130}), ToQImage(test.original).pixelColor(30, 30));
    EXPECT_EQ(test.session.Selection().GetSelection()->GetBounds(), QRect(220, 120, 80, 80));
    test.session.History().Undo();
    EXPECT_TRUE(IP_PixelsEqual(test.Layer(), test.original));
}

TEST(Move, OnlyWhereSelectedPixelsLandIsComputedAnew)
{
    TestTools test;
    test.session.Selection().SetSelection(TestTools::MakeBox({20, 20, 60, 60}, {400, 300}));
    test.Choose<CMoveToolVT>(MoveTool, ToolFamily::View);
    test.Drag({50, 50}, {150, 150});
    test.Drag({180, 180}, {240, 240}); // twice as large
    const QImage seen = ToQImage(test.Flattened());
    const uint64_t before = test.Document().GetLayerPixels(0, EditTarget::Image).GetStamp();
    test.Key(Qt::Key_Return);
    EXPECT_TRUE(IP_PixelsEqual(test.Flattened(), FromQImage(seen)));
    const auto changed = test.Document().GetLayerPixels(0, EditTarget::Image).GetChangeSince(before);
    ASSERT_TRUE(changed);
    EXPECT_TRUE(QRect(100, 100, 160, 160).contains(*changed));
}

TEST(Move, SelectedPixelsThatHangOverTheEdgeComeBackWithTheirLayer)
{
    constexpr QRect Object(300, 100, 80, 80), Rest(50, 50, 200, 250);
    struct {
        QPoint moveBefore, way;
        bool isAdjustment;
    } const cases[]{{{}, {60, 0}, false}, {{-20, 10}, {-340, -160}, false}, {{-20, 10}, {60, -160}, true}};
    for (const auto& [moveBefore, way, isAdjustment] : cases) {
        TestTools test;
        test.Choose<CMoveToolVT>(MoveTool, ToolFamily::View);
        const auto move = [&](QPoint by) {
            test.Drag({340, 140}, QPoint(340, 140) + by);
            const QImage seen = ToQImage(test.Flattened());
            test.Key(Qt::Key_Return);
            EXPECT_EQ(ToQImage(test.Flattened()), seen);
            return seen;
        };
        if (isAdjustment)
            test.session.Layers().AddAdjustmentLayer(CAdjustmentLayerFactory::CreateByType(AdjustmentType::Invert));
        else
            test.session.Masks().AddMask(0);
        test.Document().WriteLayerPatch(
            isAdjustment, EditTarget::Mask, GetBlankPixels({10, 10}, FormatGray8, Blank::Clear), {340, 120});
        const QImage whole = ToQImage(test.Flattened());
        const QImage before = move(moveBefore);
        test.session.Selection().SetSelection(TestTools::MakeBox(Object, {400, 300}));
        const int steps = test.Steps();
        move(way);
        test.session.Selection().Deselect();
        EXPECT_EQ(move(-way).copy(Object), before.copy(Object));
        EXPECT_EQ(move(way - moveBefore).copy(Rest), whole.copy(Rest));
        while (test.Steps() > steps)
            test.session.History().Undo();
        EXPECT_EQ(ToQImage(test.Flattened()), before);
    }
}

TEST(Move, ALayerThatWasPaintedOnIsPutTogetherBesideTheWindow)
{
    TestTools test;
    test.Choose<CMoveToolVT>(MoveTool, ToolFamily::View);
    test.Drag({200, 150}, {150, 120});
    test.Key(Qt::Key_Return);
    test.Choose(EditToolId::Brush);
    test.Document().WriteLayerPatch(0, EditTarget::Image, GetBlankPixels({9, 9}, FormatBGRA32, Blank::White), {5, 5});
    const auto isWaiting = [&] {
        return test.Document().GetLayer(0)->GetArchive()->GetChange(EditTarget::Image) != ChangedSince::Nothing;
    };
    test.Choose<CMoveToolVT>(MoveTool, ToolFamily::View);
    EXPECT_TRUE(isWaiting());
    test.Wait();
    EXPECT_FALSE(isWaiting());
    test.Drag({100, 75}, {150, 105});
    test.Key(Qt::Key_Return);
    EXPECT_EQ(test.At({57, 37}), Qt::white);
    EXPECT_TRUE(test.IsUntouched({10, 10}) && test.IsUntouched({70, 50}));
}

TEST(Move, AResizedMaskKeepsTheSoftEdgeThatIsSeen)
{
    TestTools test;
    test.session.Selection().SetSelection(TestTools::MakeBox({100, 75, 200, 150}, {400, 300}));
    test.session.Masks().AddMask(0);
    test.session.Selection().Deselect();
    test.session.Masks().SetMaskFeathering(0, 30);
    test.Choose<CMoveToolVT>(MoveTool, ToolFamily::View);
    test.Drag({400, 300}, {200, 150});
    const QImage seen = ToQImage(test.Flattened());
    test.Key(Qt::Key_Return);
    for (const int x : {20, 50, 100, 150})
        EXPECT_NEAR(test.At({x, 75}).alpha(), seen.pixelColor(x, 75).alpha(), 12) << x;
}

TEST(Move, AnEnlargedLayerStaysAsLargeWhenItHasGotAMask)
{
    TestTools test;
    test.Choose<CMoveToolVT>(MoveTool, ToolFamily::View);
    test.Drag({400, 300}, {480, 360});
    test.Key(Qt::Key_Return);
    const QImage seen = ToQImage(test.Flattened());
    QApplication::processEvents(); // the frame is there before the mask
    test.session.Masks().AddMask(0);
    test.Drag({200, 200}, {160, 170});
    test.Key(Qt::Key_Return);
    EXPECT_EQ(test.At({100, 100}), seen.pixelColor(140, 130));
}

TEST(Canvas, GrowsWhereItIsDraggedInItsColour)
{
    TestTools test;
    auto& tool = test.Choose<CResizeCanvasToolVT>(ResizeCanvasTool, ToolFamily::View);
    const std::unique_ptr<QWidget> bar(tool.CreateOptionBar());
    test.session.Layers().AddTextLayerAt({200, 200}, u"On top"_s);
    tool.SetFill(Qt::green, 100);
    test.Drag({0, 0}, {-30, -10});
    tool.SetCanvasSize({430, 321});
    EXPECT_EQ(tool.GetNewCanvas(), QRect(-30, -15, 430, 321));
    test.Key(Qt::Key_Return);
    test.Wait();
    EXPECT_EQ(test.Document().GetCanvasSize(), QSize(430, 321));
    EXPECT_EQ(test.At({5, 5}), Qt::green);
    EXPECT_EQ(test.Document().GetSelectedLayerIndex(), 1) << "as before";
    EXPECT_EQ(test.At({40, 25}), ToQImage(test.original).pixelColor(10, 10));
    EXPECT_FALSE(tool.HasPendingChange());

    const double zoom = test.View().GetZoom();
    tool.SetCanvasSize({4000, 3000});
    EXPECT_LT(test.View().GetZoom(), zoom);
    test.Key(Qt::Key_Escape);
    EXPECT_EQ(test.View().GetZoom(), zoom);
}

struct Text
    : testing::Test
    , TestTools {
    void Type(const QString& letters)
    {
        for (const QChar letter : letters)
            Key(letter.toUpper().unicode(), {}, letter);
    }
    [[nodiscard]] const CTextLayerSettings& Written() const { return *Document().GetTextLayerSettings(1); }

    CTextTool& tool = Choose<CTextTool>(TextTool, ToolFamily::View);
    const std::unique_ptr<QWidget> bar{tool.CreateOptionBar()};
};

TEST_F(Text, IsTypedFormattedAndUndoneOnThePicture)
{
    tool.SetLayerType(TextRenderType::Scaling);
    Click({40, 100});
    Type(u"First light"_s);
    EXPECT_EQ(Written().GetText(), u"First light");
    EXPECT_NEAR(Written().GetBounds().left(), 40, 6);

    Key(Qt::Key_Left, Qt::ControlModifier | Qt::ShiftModifier);
    tool.ChangeFormat([](TextFormatProps& format) { format.underline = true; });
    EXPECT_FALSE(Written().GetFormatAt(5).underline);
    EXPECT_TRUE(Written().GetFormatAt(6).underline);
    Key(Qt::Key_X, Qt::ControlModifier);
    EXPECT_EQ(Written().GetText(), u"First ");
    session.History().Undo();
    tool.InsertText(u"e\u0301"_s);
    Key(Qt::Key_Backspace);
    EXPECT_EQ(Written().GetText(), u"First light");

    QInputMethodEvent composing(u"사"_s, {}), composed;
    QApplication::sendEvent(&View(), &composing);
    EXPECT_EQ(Written().GetText(), u"First light");
    composed.setCommitString(u"사진"_s);
    QApplication::sendEvent(&View(), &composed);
    EXPECT_EQ(Written().GetText(), u"First light사진");

    Key(Qt::Key_A, Qt::ControlModifier);
    Key(Qt::Key_Delete);
    Key(Qt::Key_Escape);
    Press({10, 10});
    Move({90, 60});
    Key(Qt::Key_Escape); // instead of leaving Edit
    Release({90, 60});
    EXPECT_EQ(Document().GetLayerCount(), 1);
}

TEST_F(Text, TakesMetadataWithTheSpacesBetweenThem)
{
    host.pickedFields = u"<File:Name> <File:Size>"_s;
    tool.InsertMetadataFields();
    EXPECT_EQ(Written().GetSingleLineText(), host.pickedFields); // which stands for their values
}

TEST_F(Text, HandlesAndTheMoveToolScaleItsFont)
{
    tool.SetLayerType(TextRenderType::Scaling);
    Click({100, 100});
    const QSizeF size = Written().GetStoredLayoutSize();
    const float before = Written().GetFormatAt(0).fontSize;
    const QPointF way(size.width(), size.height());
    Drag(QPointF(100, 100) + way, QPointF(100, 100) + 2 * way);
    EXPECT_NEAR(Written().GetFormatAt(0).fontSize, 2 * before, 0.1);
    EXPECT_EQ(Steps(), 2);

    Choose<CMoveToolVT>(MoveTool, ToolFamily::View);
    Drag(QPointF(100, 100) + 2 * way, QPointF(100, 100) + way);
    Key(Qt::Key_Return);
    EXPECT_NEAR(Written().GetFormatAt(0).fontSize, before, 0.1);
    EXPECT_EQ(Steps(), 3);
}

TEST_F(Text, FollowsAPathWhoseKnotsAreAddedAndRemoved)
{
    tool.SetLayerType(TextRenderType::Path);
    Drag({50, 200}, {350, 200});
    Drag({250, 200}, {250, 120});
    ASSERT_EQ(Written().GetPathPoints().size(), 7);
    EXPECT_EQ(Written().GetTransform().map(Written().GetPathPoints()[3]).toPoint(), QPoint(250, 120));
    Click({250, 120}, {}, Qt::RightButton);
    EXPECT_EQ(Written().GetPathPoints().size(), 4);

    QGuiApplication::clipboard()->setText(QString(1 << 20, u'x'));
    Key(Qt::Key_V, Qt::ControlModifier);
    EXPECT_EQ(Written().GetText().size(), CTextTool::MaxLength);
}

} // namespace orv
