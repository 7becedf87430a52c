#include "Common/PImage/Adjustments/CAdjustmentLayerFactory.h"
#include "Common/PImage/Develop/LocalAdjustmentMasks.h"
#include "Common/PImage/Develop/Settings/CDevelopParams.h"
#include "Common/PImage/Drawing/DrawInstruction.h"
#include "Common/PImage/Drawing/ShapeInstructions.h"
#include "Common/ZozuDez/Session/Commands/CEditLayers.h"
#include "Common/ZozuDez/Session/Selective/CSelectiveAdjustment.h"
#include "Common/ZozuDez/Tools/Tests/TestTools.h"

using namespace Qt::StringLiterals;

namespace orv {

namespace {

int LargestDifference(const CDIBPtr& a, const CDIBPtr& b)
{
    const QImage first = ToQImage(a).convertToFormat(QImage::Format_ARGB32),
                 second = ToQImage(b).convertToFormat(QImage::Format_ARGB32);
    int largest = 0;
    for (qsizetype i = 0; i < first.sizeInBytes(); ++i)
        largest = std::max(largest, std::abs(first.constBits()[i] - second.constBits()[i]));
    return largest;
}

} // namespace

TEST(Shapes, PreviewCommitAndReplayAgreeInsideTheSelection)
{
    using enum EditToolId;
    const std::pair<EditToolId, int> tools[] = {{Rectangle, 0}, {Ellipse, 0}, {Line, 0}, {Arrow, 0}, {Curve, 0},
        {Polygon, 0}, {Gradient, 0}, {Gradient, 1}, {Fill, 0}};
    for (const PixelFormat format : {FormatBGRA32, FormatRGBA64})
        for (const auto& tool : tools) {
            const EditToolId id = tool.first;
            SCOPED_TRACE(testing::Message() << int(id) << " in " << format);
            TestTools test(TestTools::MakePicture({400, 300}, format));
            test.session.Selection().SetSelection(TestTools::MakeBox({0, 0, 300, 300}, {400, 300}));
            CDrawingTool& chosen = test.Choose(id, 9);
            chosen.ChangeOptions([&](DrawingOptions& options) {
                options
                    = {.Opacity = 80, .BlendMode = 1, .NibWidth = 9, .CornerRoundness = 20, .ToolMode = tool.second};
            });
            const std::unique_ptr<QWidget> bar(chosen.CreateOptionBar());
            QPointF end(350, 220);
            test.Press({60, 50});
            if (id == Curve || id == Polygon) {
                test.Release(std::exchange(end, {100, 280}));
                test.Press(end);
            }
            test.Move(end);
            test.Wait();
            QApplication::processEvents();
            const CDIBPtr seen = test.Previewed();
            test.Release(end);
            test.Key(Qt::Key_Return);

            ASSERT_EQ(test.Steps(), 2);
            EXPECT_GT(LargestDifference(test.Layer(), test.original), 20);
            EXPECT_LE(LargestDifference(test.Flattened(), seen), 1);
            const QRect outside(300, 0, 100, 300);
            EXPECT_TRUE(IP_PixelsEqual(CutPart(test.Layer(), outside), CutPart(test.original, outside)));

            const auto read = ReadDrawingInstruction(test.recorded->GetName(), test.recorded->GetText());
            ASSERT_TRUE(read);
            EXPECT_EQ((*read)->GetText(), test.recorded->GetText());
            CPictureSurface replay(test.original);
            ASSERT_TRUE(
                DrawInstruction(replay, **read, {.selection = test.session.Selection().GetToolSelectionMask()}));
            EXPECT_LE(LargestDifference(replay.GetResult(), test.Layer()), id == Gradient ? 1 : 0);
        }
}

TEST(Shapes, ShiftMakesASquareWithSharpEdgesAndEscapeLeavesNothing)
{
    TestTools test;
    test.Choose(EditToolId::Rectangle, 5);
    test.Drag({100, 100}, {160, 250}, Qt::ShiftModifier);
    EXPECT_TRUE(test.IsUntouched({96, 130}) && test.IsUntouched({130, 163}));
    EXPECT_EQ(test.At({97, 130}), Qt::red);
    EXPECT_EQ(test.At({130, 162}), Qt::red);
    EXPECT_EQ(test.At({103, 130}), Qt::blue);

    test.Press({10, 10});
    test.Move({1e9, 90});
    QApplication::processEvents();
    test.Key(Qt::Key_Escape);
    test.Release({90, 90});
    EXPECT_TRUE(IP_PixelsEqual(test.Previewed(), test.Flattened()));
    EXPECT_EQ(test.Steps(), 1);
}

TEST(Shapes, GoIntoTheMaskOfAnAdjustmentAlsoAfterTheLayerAboveIsDeleted)
{
    TestTools test;
    CEditLayers& layers = test.session.Layers();
    layers.AddAdjustmentLayer(CAdjustmentLayerFactory::CreateByType(AdjustmentType::Invert));
    layers.AddEmptyLayer();
    layers.DeleteSelectedLayers();
    test.Choose(EditToolId::Rectangle);
    test.Press({100, 100});
    test.Move({160, 150});
    test.Wait();
    QApplication::processEvents();
    const CDIBPtr seen = test.Previewed();
    test.Release({160, 150});
    EXPECT_LE(LargestDifference(test.Flattened(), seen), 1);

    test.Choose(EditToolId::Fill);
    test.Click({10, 10});
    test.Wait();
    EXPECT_EQ(test.Document().GetLayerImage(1, EditTarget::Mask)->GetPixelBGRA(10, 10).red, 76) << "red as a grey";
}

TEST(Shapes, OldTextsAreReadAndDamagedOnesRefused)
{
    const struct {
        QString name, text;
        bool isValid;
    } cases[] = {
        {u"Ellipse"_s, u"0.1,0.1,0.5,0.5, 0.0001, 255, 0, 1, 100, 28"_s, true},
        {u"Ellipse"_s, u"0.1,0.1,0.5,0.5, 0.0001, 255, 0, 1, 100, 29"_s, false},
        {u"Ellipse"_s, u"0.1,0.1,0.5,0.5, 0.0001, 255, 0, 1, 100, 0, 4"_s, false},
        {u"Line"_s, u"0.1,0.1,0.5,nan, 0, 255, 100, 0, 0, 2, 4, 2"_s, false},
        {u"Line"_s, u"0.1,0.1,0.5,0.5, 0, 255, 100, 0, 0, 2, 1e30, 2"_s, false},
        {u"Polygon"_s, u"3, 1,1, 50,1, 9,40, 2.0, 255, 0, 100, 0, 1"_s, true},
        {u"Polygon"_s, u"2000000000, 1,1, 2.0, 255, 0, 100, 0, 1"_s, false},
        {u"Curve"_s, u"4, 1,1, 50,1, 9,40, 60,40, 2.0, 255, 100, 0, 1"_s, true},
        {u"Gradient"_s, u"0, 0.5, 0.25, 0.5, 0.75, 0, 0, 0, 0, 0, 30, 100, -1"_s, true},
        {u"Gradient"_s, u"0, 0.5, 0.25"_s, false},
        {u"Star"_s, u"1"_s, false},
    };
    for (const auto& [name, text, isValid] : cases) {
        const auto read = ReadDrawingInstruction(name, text);
        ASSERT_EQ(read.has_value(), isValid) << text.toStdString();
        for (const QSize size : {QSize(1, 1), QSize(40'000, 20)}) {
            CPictureSurface picture(TestTools::MakePicture(size));
            EXPECT_TRUE(!read || DrawInstruction(picture, **read));
        }
    }
}

// The first layout has a line's width as a part of the picture's area, and a polygon's corners in pixels.
TEST(Shapes, OldTextsFitPicturesOfOtherSizes)
{
    const QPolygon corners{{2, 3}, {10, 3}, {10, 10}};
    for (const auto& [name, text] : {std::pair(u"Line"_s, u"0.25,0.5,0.75,0.5,0.01,0,100,0,0,0"_s),
             {u"Polygon"_s, u"3,4,6,20,6,20,20,12,0,0,100,0,0"_s}}) {
        const auto read = ReadDrawingInstruction(name, text);
        ASSERT_TRUE(read);
        auto& shape = dynamic_cast<CShapeInstructions&>(**read);
        EXPECT_FLOAT_EQ(float(shape.GetPenWidth({40, 30})), 12);
        const auto again = ReadDrawingInstruction(name, shape.GetText()); // an action that was opened and saved
        ASSERT_TRUE(again);
        EXPECT_FLOAT_EQ(float(dynamic_cast<CShapeInstructions&>(**again).GetPenWidth({40, 30})), 12);
        shape.FitTo({20, 15}, {40, 30});
        EXPECT_FLOAT_EQ(float(shape.GetPenWidth({20, 15})), 6);
        EXPECT_TRUE(name == u"Line" || shape.GetPixelPoints({20, 15}) == corners);
    }
}

TEST(Gradient, LimitsAnAdjustmentAndComesBackFromItsText)
{
    TestTools test;
    CSelectiveAdjustment& masks = test.session.Brushes();
    masks.ActivateAdjustmentTarget({SAKind::RadialGradient, SATab::Tuning});
    test.Choose(RadialMaskTool);
    test.Drag({100, 100}, {160, 140});
    test.Drag({100, 100}, {200, 150}); // by its middle
    EXPECT_EQ(test.Steps(), 2);
    const CDIBPtr mask = masks.GetMask().GetVersion();
    EXPECT_EQ(mask->GetPixel(200, 150).red, 0);
    EXPECT_EQ(mask->GetPixel(100, 100).red, 255);

    const GradientCursorInfo drawn = *masks.GetInstructions()->gradient;
    CGradientInstructions gradient(true);
    gradient.Points = {drawn.start, drawn.end, drawn.radialStart, drawn.radialEnd};
    gradient.Feathering = drawn.radialFeathering;
    CDevelopParams params;
    const auto groups = params.GetSelectiveGroups();
    auto& entry = (*std::ranges::find(groups, MaskKind::RadialGradient, &CSelectiveAdjustmentGroup::Kind))->Entries[0];
    entry.Strokes << gradient.GetText();
    BuildLocalAdjustmentMasks(params, {400, 300}, {});
    EXPECT_LE(LargestDifference(entry.Mask, mask), 1);
}

TEST(Gradient, IsTheMaskOfAFilterLikeWhatTheBrushPaints)
{
    TestTools test;
    CSelectiveAdjustment& masks = test.session.Brushes();
    const auto levels = [&] {
        const CDIBPtr mask = masks.GetMask().GetVersion();
        return std::pair<int, int>(mask->GetPixel(50, 100).red, mask->GetPixel(350, 100).red);
    };
    masks.ActivateAdjustmentTarget({SAKind::LinearGradient, SATab::Edit});
    test.Choose(LinearMaskTool);
    test.Press({100, 100});
    test.Move({200, 100});
    QCoreApplication::processEvents(); // a draft is shown
    test.Move({300, 100});
    test.Release({300, 100});
    EXPECT_EQ(levels(), std::pair(255, 0));
    masks.InvertMask();
    EXPECT_EQ(levels(), std::pair(0, 255));

    test.session.Tools().CreateTool(ToolFamily::Drawing, NoTool);
    masks.ActivateAdjustmentTarget({SAKind::Brush, SATab::Edit});
    test.Choose(PageBrushTool).SetNibWidth(30);
    test.Drag({50, 100}, {60, 100});
    EXPECT_EQ(levels(), std::pair(255, 255));
    for (const auto& [left, right] : {std::pair(0, 255), {255, 0}, {0, 0}}) {
        EXPECT_TRUE(test.session.History().Undo());
        EXPECT_EQ(levels(), std::pair(left, right));
    }
}

TEST(OtherTools, TheEyedropperPicksAndTheSelectionBrushSelects)
{
    TestTools test;
    test.Choose<CEditViewTool>(int(EditToolId::Eyedropper));
    test.Click({120.5, 80.5}, {}, Qt::RightButton);
    EXPECT_EQ(CDrawingColours::Instance().Get(DrawingColour::Background), test.At({120, 80}));

    const std::unique_ptr<QWidget> bar(test.Choose(EditToolId::SelectionBrush).CreateOptionBar());
    test.Drag({50, 50}, {200, 50});
    test.Drag({180, 20}, {180, 90}, {}, Qt::RightButton);
    EXPECT_TRUE(test.session.Selection().GetSelection()->IsSelected({100, 50}));
    EXPECT_FALSE(test.session.Selection().GetSelection()->IsSelected({180, 50}));
    EXPECT_EQ(test.Steps(), 2);
}

} // namespace orv
