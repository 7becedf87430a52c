#include "Common/LayerEngine/Tests/TestLayers.h"
#include "Common/ZozuDez/Tools/Selection/CSelectionBasket.h"
#include "Common/ZozuDez/Tools/Selection/CSelectionTool.h"
#include "Common/ZozuDez/Tools/Selection/SavedSelections.h"
#include "Common/ZozuDez/Tools/Selection/SelectTools.h"
#include "Common/ZozuDez/Tools/ToolTable.h"
#include "Common/ZozuDez/View/EditTools.h"
#include "Common/ZozuDez/View/Tests/TestEditView.h"

#include <QFile>
#include <QTest>

#include <gtest/gtest.h>

namespace orv {
namespace {

constexpr QSize Canvas(400, 300);

struct SelectionTools : testing::Test {
    IEditTool* Use(EditToolId id) { return test.session.Tools().CreateTool(ToolFamily::Drawing, int(id)); }
    QRect Bounds()
    {
        test.Wait();
        const SelectionPtr& selection = test.session.Selection().GetSelection();
        return selection ? selection->GetBounds() : QRect();
    }

    TestEditView test{{.tools = GetToolTable()}, Patch(Canvas, Qt::blue, {100, 0, 50, 300})};
};

TEST_F(SelectionTools, PolygonIsOneStepAndLeavesNothingWhenItIsAbandoned)
{
    Use(EditToolId::SelectPolygon);
    for (const QPointF corner : {QPointF(10, 10), {200, 10}, {390, 290}})
        test.Click(corner);
    test.session.History().Undo(); // only its last corner
    test.Click({100, 100});
    test.Click({12, 11});
    EXPECT_TRUE(QRect(9, 9, 193, 93).contains(Bounds()) && Bounds().width() > 185);
    EXPECT_EQ(test.Steps(), 1);

    for (const QPointF corner : {QPointF(300, 200), {350, 200}, {350, 250}})
        test.Click(corner, Qt::ShiftModifier);
    QTest::keyClick(&test.View(), Qt::Key_Return);
    EXPECT_TRUE(Bounds().contains(QRect(20, 20, 320, 220)));

    test.Click({10, 280});
    Use(EditToolId::SelectRectangle);
    EXPECT_EQ(test.Steps(), 2);
    EXPECT_EQ(test.Document().GetLayerCount(), 1);
    EXPECT_TRUE(test.View().IsSelectionShown());
}

TEST_F(SelectionTools, WandTakesWhatIsAlikeOrOnlyWhatTouches)
{
    auto& wand = dynamic_cast<CMagicWandTool&>(*Use(EditToolId::MagicWand));
    wand.SetOptions({.comparison = WandMode::Rgb, .isConnected = true});
    test.Click({10, 10});
    EXPECT_EQ(Bounds(), QRect(0, 0, 100, 300));
    test.Click({120, 10}, Qt::ShiftModifier);
    EXPECT_EQ(Bounds(), QRect(0, 0, 150, 300));
    test.Click({-5, 10});
    EXPECT_EQ(test.Steps(), 2);

    auto& again = dynamic_cast<CMagicWandTool&>(*Use(EditToolId::MagicWand));
    EXPECT_TRUE(again.GetOptions().isConnected);
    again.SetOptions({.comparison = WandMode::Rgb});
    test.Click({10, 10});
    EXPECT_EQ(Bounds(), QRect({}, Canvas));
    EXPECT_FALSE(test.session.Selection().GetSelection()->IsSelected({120, 10}));
}

TEST_F(SelectionTools, AnOutlineForAPageClosesOnlyNearItsStart)
{
    auto& tool = dynamic_cast<CSelectionTool&>(*test.session.Tools().CreateTool(ToolFamily::View, SelectionTool));
    int closed = 0;
    QObject::connect(&tool, &CSelectionTool::OutlineClosed, [&] { ++closed; });
    test.Drag({300, 200}, {20, 20});
    EXPECT_EQ(closed, 0);
    test.Drag({20, 250}, {350, 240});
    EXPECT_EQ(closed, 1);
}

TEST_F(SelectionTools, BasketPutsMasksBackAloneOrCombined)
{
    CSelectionBasket basket(test.session);
    test.session.Selection().SetSelection(TestSession::MakeBox({0, 0, 100, 100}, Canvas));
    basket.StoreSelection();
    basket.DuplicateSelected();
    EXPECT_TRUE(basket.GetSelectedName().endsWith(QStringLiteral(" 2")));
    basket.RemoveSelected();

    const std::pair<std::optional<MaskCombine>, QRect> cases[]
        = {{{}, {0, 0, 100, 100}}, {MaskCombine::Add, {0, 0, 150, 100}}, {MaskCombine::Subtract, {100, 0, 50, 100}},
            {MaskCombine::Intersect, {50, 0, 50, 100}}};
    for (const auto& [how, expected] : cases) {
        test.session.Selection().SetSelection(TestSession::MakeBox({50, 0, 100, 100}, Canvas));
        basket.ApplyToSelection(how);
        EXPECT_EQ(Bounds(), expected);
    }
    basket.ApplyToLayerMask(MaskCombine::Add);
    EXPECT_FALSE(test.Document().HasLayerMask(0));
    basket.ApplyToLayerMask();
    basket.ApplyToLayerMask(MaskCombine::Intersect);
    EXPECT_TRUE(IP_PixelsEqual(test.Document().GetLayerImage(0, EditTarget::Mask), MaskOf(Canvas, {0, 0, 100, 100})));
}

TEST(SavedSelections, ComeBackExactlyAndStayInTheirFolder)
{
    const QSize size(33, 21);
    const CDIBPtr mask = Photo(size, FormatGray8);
    const QString name = QStringLiteral("Sky 1.5 <ø>");
    ASSERT_TRUE(SaveSelection(name, MaskOf(size, {})));
    ASSERT_TRUE(SaveSelection(name, mask));
    EXPECT_EQ(ListSavedSelections(size), QStringList{name});
    EXPECT_TRUE(ListSavedSelections({21, 33}).isEmpty());
    EXPECT_TRUE(IP_PixelsEqual(*LoadSavedSelection(size, name), mask));
    for (const char* bad : {"", "../up", "a/b", ".."})
        EXPECT_FALSE(SaveSelection(QString::fromLatin1(bad), mask)) << bad;

    ASSERT_TRUE(QFile::resize(GetSavedSelectionPath(size, name), 1300));
    EXPECT_FALSE(LoadSavedSelection(size, name));
    EXPECT_TRUE(DeleteSavedSelection(size, name));
    EXPECT_FALSE(DeleteSavedSelection(size, name));
}

} // namespace
} // namespace orv
