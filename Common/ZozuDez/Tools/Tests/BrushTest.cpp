#include "Common/PImage/Drawing/CBrushStroke.h"
#include "Common/ZozuDez/Session/Commands/CEditLayers.h"
#include "Common/ZozuDez/Session/Selective/CSelectiveAdjustment.h"
#include "Common/ZozuDez/Tools/Brush/CAirBrushTool.h"
#include "Common/ZozuDez/Tools/Tests/TestTools.h"

namespace orv {

TEST(Brush, PaintsUnderTheMouseAtOnceAndIsOneStep)
{
    TestTools test;
    test.Choose(EditToolId::Brush);
    test.Press({50, 200});
    EXPECT_EQ(test.ShownAt({53, 203}), Qt::red);
    test.Move({250, 100});
    test.Release({250, 100});
    EXPECT_EQ(test.At({150, 150}), Qt::red);
    EXPECT_EQ(test.At({250, 100}), Qt::red);
    test.Drag({50, 50}, {90, 50}, {}, Qt::RightButton);
    EXPECT_EQ(test.At({70, 50}), Qt::blue);
    EXPECT_EQ(test.Steps(), 2);
    test.session.History().Revert();
    EXPECT_TRUE(IP_PixelsEqual(test.Layer(), test.original));
}

TEST(Brush, EveryKindReplaysToTheSamePixelsAndKeepsInsideTheSelection)
{
    using enum BrushKind;
    for (const PixelFormat format : {FormatBGRA32, FormatRGBA64})
        for (const BrushKind kind :
            {Paint, Eraser, Dodge, Burn, Saturate, Desaturate, Blur, Sharpen, Clone, Heal, BlendedClone}) {
            SCOPED_TRACE(testing::Message() << int(kind) << " in " << format);
            TestTools test(TestTools::MakePicture({400, 300}, format));
            test.session.Selection().SetSelection(TestTools::MakeBox({0, 0, 300, 300}, {400, 300}));
            test.Choose(PageBrushTool).ChangeOptions([&](DrawingOptions& options) {
                options
                    = {.Opacity = 60, .BlendMode = 2, .NibWidth = 30, .BrushKind = kind, .Pressure = 80, .Amount = 80};
            });
            if (IsRepairBrush(kind))
                test.Click({30, 40}, {}, Qt::RightButton);
            test.Drag({80, 280}, {380, 120});
            test.Wait();
            ASSERT_EQ(test.Steps(), 2);
            EXPECT_FALSE(IP_PixelsEqual(test.Layer(), test.original));
            const QRect outside(300, 0, 100, 300);
            EXPECT_TRUE(IP_PixelsEqual(CutPart(test.Layer(), outside), CutPart(test.original, outside)));

            const auto read = IsRepairBrush(kind) ? std::make_shared<CRepairToolInstructions>()
                                                  : std::make_shared<CAirbrushInstructions>();
            ASSERT_TRUE(read->SetText(test.recorded->GetText()));
            CPictureSurface replay(test.original);
            ASSERT_TRUE(DrawStroke(replay, *read, {.selection = test.session.Selection().GetToolSelectionMask()}));
            EXPECT_TRUE(IP_PixelsEqual(replay.GetResult(), test.Layer()));
        }
}

TEST(Brush, EndsCleanlyWhateverInterruptsIt)
{
    TestTools test;
    test.Choose(EditToolId::Eraser);
    test.Press({50, 50});
    test.Key(Qt::Key_Escape);
    test.Release({90, 50});
    EXPECT_TRUE(IP_PixelsEqual(test.Layer(), test.original));

    test.Press({50, 50});
    test.Move({1e7, -1e7});
    test.Choose(EditToolId::Brush);
    test.Release({50, 50});
    EXPECT_EQ(test.Steps(), 1);
    EXPECT_EQ(test.At({50, 50}).alpha(), 0);

    test.Press({50, 50});
    test.session.Open(TestTools::MakePicture({1, 1}));
    test.Release({50, 50});
    test.Choose(EditToolId::Brush);
    test.Click({0.5, 0.5});
    EXPECT_EQ(test.Steps(), 1);
    EXPECT_TRUE(test.host.errors.isEmpty());
}

TEST(Brush, PaintsAndTakesFromTheMaskOfAFilter)
{
    TestTools test;
    CSelectiveAdjustment& masks = test.session.Brushes();
    masks.ActivateAdjustmentTarget({SAKind::Brush, SATab::Edit});
    test.Choose(PageBrushTool).SetNibWidth(30);
    test.Drag({50, 50}, {200, 50});
    test.Drag({180, 20}, {180, 90}, {}, Qt::RightButton);
    EXPECT_GT(masks.GetMask().GetVersion()->GetPixel(100, 50).red, 250);
    EXPECT_LT(masks.GetMask().GetVersion()->GetPixel(180, 50).red, 5);
    EXPECT_EQ(masks.GetInstructions()->strokes.size(), 2U);
    EXPECT_TRUE(IP_PixelsEqual(test.Layer(), test.original));
}

TEST(Brush, RemembersItsSizeAsAPartOfThePicture)
{
    {
        TestTools test;
        CDrawingTool& brush = test.Choose(int(EditToolId::Brush));
        const std::unique_ptr<QWidget> bar(brush.CreateOptionBar());
        brush.SetNibWidth(31); // of 62
        brush.ChangeOptions([](DrawingOptions& options) {
            options.Feathering = 50;
            options.BlendMode = 5;
        });
    }
    TestTools test(TestTools::MakePicture({640, 480}));
    const DrawingOptions& options = test.Choose(int(EditToolId::Brush)).GetDrawingOptions();
    EXPECT_EQ(options.NibWidth, 50);
    EXPECT_EQ(options.GetFeatheringRadius(), 75);
    EXPECT_EQ(options.BlendMode, 5);
}

} // namespace orv
