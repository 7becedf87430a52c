#include "Common/PImage/Colour/ColorLUT.h"
#include "Common/PImage/Colour/RecentLUTs.h"
#include "Common/UIControls/CurveControl.h"
#include "Common/ZozuDez/Layers/LUTOfLayers.h"
#include "Common/ZozuDez/Layers/Settings/CLayerSettingsHost.h"
#include "Common/ZozuDez/Layers/Tests/TestPalette.h"

#include <QComboBox>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

void ChooseEntry(QComboBox& choice, int entry)
{
    choice.setCurrentIndex(entry);
    Q_EMIT choice.activated(entry);
}

TEST(SettingsWindows, EverySliderOfEveryKindReachesItsLayerAndFollowsUndo)
{
    TestPalette test;
    for (const AdjustmentKindInfo& kind : CAdjustmentLayerFactory::Kinds()) {
        test.Add(kind.type);
        EXPECT_EQ(test.Steps(), 1) << "showing the settings is no step";
        const QWidget* window = test.pane.findChild<CLayerSettingsHost*>()->widget();
        ASSERT_TRUE(window);
        for (CValueControl* slider : window->findChildren<CValueControl*>()) {
            SCOPED_TRACE((test.Settings().GetDisplayName() + u", "_s + slider->accessibleName()).toStdString());
            const double before = slider->GetValue();
            EXPECT_EQ(before, slider->Standard());
            slider->SetValueByUser(
                slider->Least() == before ? slider->Greatest() : slider->Least(), CValueControl::Settled::Yes);
            EXPECT_NE(slider->GetValue(), before);
            ASSERT_EQ(test.Steps(), 2);
            test.session.History().Undo();
            test.pane.Refresh();
            EXPECT_EQ(slider->GetValue(), before);
        }
        test.session.History().Revert();
    }
}

TEST(SettingsWindows, ATableOfTheLayersHasWhatTheVisibleOnesDoToColours)
{
    TestPalette test;
    test.Add(AdjustmentType::Blur);
    EXPECT_FALSE(MakeLUTOfLayers(test.Document().GetState(), 10).IsValid());
    test.Add(AdjustmentType::Invert);
    test.Add(AdjustmentType::Threshold);
    test.Document().SetLayerVisibility(test.Document().GetLayerCount() - 1, false);
    const ColorLUT table = MakeLUTOfLayers(test.Document().GetState(), 17); // more than fits into one row
    ASSERT_TRUE(table.IsValid());
    for (const std::array<int, 3> at : {std::array{0, 0, 0}, {16, 4, 8}, {3, 16, 16}})
        for (size_t channel = 0; channel < 3; ++channel)
            EXPECT_NEAR(table.values[table.IndexOf(at[0], at[1], at[2]) + channel], 1 - at[channel] / 16.0, 0.001);
}

TEST(SettingsWindows, ArrowKeysMoveTheExposureBothWays)
{
    TestPalette test;
    test.Add(AdjustmentType::Exposure);
    for (const auto& [key, value] :
        {std::pair(Qt::Key_Right, 1), {Qt::Key_Right, 2}, {Qt::Key_Left, 1}, {Qt::Key_Left, 0}, {Qt::Key_Left, -1}}) {
        QTest::keyClick(&test.Find<CValueControl>("Exposure (EV)"), key);
        EXPECT_EQ(test.Settings().GetValue(u"Brightness"), value);
    }
}

TEST(SettingsWindows, DraggingOnThePictureBendsTheCurveAndChannelsAddUp)
{
    TestPalette test(TestPalette::Plain({100, 100, 100}));
    test.Add(AdjustmentType::Curves);
    test.Find("Pick the tones to change in the picture").click();
    const QPointF from(80, 90), to = test.View().ViewToImagePoint(test.View().ImageToViewPoint(from) - QPointF(0, 30));
    test.Drag(from, to);
    EXPECT_NEAR(test.Result().green(), 130, 1);
    EXPECT_EQ(test.Steps(), 2);

    ChooseEntry(test.Find<QComboBox>("Channel"), 1);
    EXPECT_EQ(test.Find<CurveControl>("Curve").GetPoints().size(), 2U);
    test.Drag(from, to);
    EXPECT_NEAR(test.Result().red(), 160, 1);
    EXPECT_NEAR(test.Result().blue(), 130, 1);

    test.session.Layers().SelectLayers({0});
    test.pane.Refresh();
    EXPECT_EQ(test.session.Tools().GetToolKind(ToolFamily::View), NoTool) << "the tool goes with its window";
}

TEST(SettingsWindows, PickersMakeTheirColourBlackGreyOrWhite)
{
    const struct {
        AdjustmentType type;
        const char* picker;
        QColor picked, result;
    } cases[] = {
        {AdjustmentType::Levels, "Pick a black point in the picture", {60, 60, 60}, {0, 0, 0}},
        {AdjustmentType::Levels, "Pick a white point in the picture", {200, 200, 200}, {255, 255, 255}},
        {AdjustmentType::Levels, "Pick a grey point in the picture", {100, 100, 100}, {144, 144, 144}},
        {AdjustmentType::WhiteBalance, "Pick a grey point in the picture", {130, 110, 85}, {113, 113, 113}},
        {AdjustmentType::WhiteBalance, "Pick a grey point in the picture", {95, 112, 125}, {108, 108, 108}},
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(one.picked.name().toStdString());
        TestPalette test(TestPalette::Plain(one.picked));
        test.Add(one.type);
        test.Find(one.picker).click();
        test.Click({80, 60});
        EXPECT_NEAR(test.Result().red(), one.result.red(), 3);
        EXPECT_NEAR(test.Result().green(), one.result.green(), 3);
        EXPECT_NEAR(test.Result().blue(), one.result.blue(), 3);
    }
}

TEST(SettingsWindows, OnlyOnePickerIsOn)
{
    TestPalette test(TestPalette::Plain({10, 20, 30}));
    test.Add(AdjustmentType::GradientMap);
    QAbstractButton &dark = test.Find("Shadows: pick it in the picture"),
                    &light = test.Find("Highlights: pick it in the picture");
    dark.click();
    light.click();
    EXPECT_FALSE(dark.isChecked());
    test.Click({80, 60});
    EXPECT_EQ(test.Settings().GetValue(u"BlueEnd"), 30);
    EXPECT_EQ(test.Settings().GetValue(u"Blue"), 255);
    test.session.Tools().RemoveTools();
    EXPECT_FALSE(light.isChecked());
}

TEST(SettingsWindows, DraggingOnAColourMovesItsBand)
{
    TestPalette test(TestPalette::Plain({40, 70, 220}));
    test.Add(AdjustmentType::AdvancedColor);
    test.Find("Drag up or down on a colour in the picture").click();
    test.Drag({80, 10}, {80, 400});
    EXPECT_EQ(test.Settings<CAdjustmentLayerAdvancedColorSettings>().m_saturation[5], -100);
    EXPECT_EQ(test.Settings<CAdjustmentLayerAdvancedColorSettings>().m_saturation[0], 0);
    EXPECT_LT(test.Result().hslSaturation(), 90);
}

TEST(SettingsWindows, AColourTableIsChosenFromTheRecentOnesAndOutlivesItsFile)
{
    const QTemporaryDir folder;
    ColorLUT negative = ColorLUT::Identity(2);
    for (float& value : negative.values)
        value = 1 - value;
    const QString path = folder.filePath(u"negative.cube"_s);
    ASSERT_TRUE(WriteCubeLUT(path, negative, {}));
    WriteRecentLUTs({{{{}, folder.filePath(u"gone.cube"_s)}, {{}, path}}});

    TestPalette test(TestPalette::Plain({10, 20, 30}));
    test.Add(AdjustmentType::ColorLUT);
    auto& choice = test.Find<QComboBox>("Choose a LUT");
    ASSERT_TRUE(QTest::qWaitFor([&] { return choice.count() == 1; }));
    ChooseEntry(choice, 0);
    EXPECT_EQ(test.Result(), QColor(245, 235, 225));

    WriteRecentLUTs({});
    test.session.Layers().DuplicateLayer(1);
    test.pane.Refresh();
    EXPECT_EQ(choice.currentText(), u"negative"_s);
}

} // namespace
