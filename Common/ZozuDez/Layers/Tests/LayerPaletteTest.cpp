#include "Common/ZozuDez/Layers/Combine/CombineCommands.h"
#include "Common/ZozuDez/Layers/Combine/CombineDialogs.h"
#include "Common/ZozuDez/Layers/Effects/CLayerEffectsDlg.h"
#include "Common/ZozuDez/Layers/Rows/CLayerPaletteItem.h"
#include "Common/ZozuDez/Layers/Rows/CLayerPaletteItemContainer.h"
#include "Common/ZozuDez/Layers/Tests/TestPalette.h"

#include <QComboBox>
#include <QListWidget>
#include <QMimeData>
#include <QPushButton>

#include <gtest/gtest.h>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

struct LayerPalette
    : testing::Test
    , TestPalette {
    LayerPalette()
    {
        Document().SetLayerName(0, u"a"_s);
        for (const char* name : {"b", "c", "d"})
            session.Layers().InsertImageLayer({.image = MakePicture({160, 120}), .name = QString::fromLatin1(name)});
        pane.Refresh();
    }

    [[nodiscard]] std::string Order() const
    {
        std::string names;
        for (int index = 0; index < Document().GetLayerCount(); ++index)
            names += Document().GetLayerName(index).toStdString();
        return names;
    }
    QWidget* List() { return pane.findChild<CLayerPaletteItemContainer*>(); }
    QWidget& RestingRow(const char* name)
    {
        pane.Refresh();
        int index = Document().GetLayerCount() - 1, top = 0;
        for (; index > 0 && Document().GetLayerName(index) != QString::fromUtf8(name); --index)
            top += CLayerPaletteItem::Height;
        QWidget& row = Find<CLayerPaletteItem>(name);
        EXPECT_TRUE(QTest::qWaitFor([&] { return row.y() == top; }, 30000));
        return row;
    }
    void ClickRow(const char* name, Qt::KeyboardModifiers keys = {}, int x = 250)
    {
        QTest::mouseClick(&RestingRow(name), Qt::LeftButton, keys, {x, 27});
    }
    void DragRow(const char* name, int down)
    {
        QWidget& row = RestingRow(name);
        const QPointF from = row.mapToGlobal(QPointF(250, 27)), to = from + QPointF(0, down);
        const auto send = [&](QEvent::Type type, QPointF at, Qt::MouseButtons buttons) {
            QMouseEvent event(type, row.mapFromGlobal(at), at,
                type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton, buttons, {});
            QApplication::sendEvent(&row, &event);
        };
        send(QEvent::MouseButtonPress, from, Qt::LeftButton);
        send(QEvent::MouseMove, to, Qt::LeftButton);
        send(QEvent::MouseButtonRelease, to, {});
    }
    [[nodiscard]] std::vector<int> Selected() const { return Document().GetSelectedLayerIndices(); }
};

TEST_F(LayerPalette, SelectsOneOrSeveralWithTheMouse)
{
    ClickRow("b");
    EXPECT_EQ(Selected(), (std::vector{1}));
    ClickRow("d", Qt::ShiftModifier);
    EXPECT_EQ(Selected(), (std::vector{1, 2, 3}));
    ClickRow("c", Qt::ControlModifier);
    EXPECT_EQ(Selected(), (std::vector{1, 3}));
    EXPECT_FALSE(Find<QComboBox>("Blend mode").isEnabled());
    ClickRow("a", Qt::ControlModifier);
    ClickRow("c", Qt::ControlModifier);
    EXPECT_FALSE(Find("Delete the selected layers").isEnabled());
}

TEST_F(LayerPalette, TheLayerThatStaysChosenKeepsItsPicture)
{
    Find("Add a mask to the layer").click();
    Add(AdjustmentType::Dehaze);
    const QByteArray adjustment = Document().GetLayerName(4).toUtf8();
    ClickRow("d", {}, 60);
    ClickRow(adjustment, Qt::ControlModifier);
    ClickRow(adjustment, Qt::ControlModifier);
    EXPECT_EQ(Selected(), (std::vector{3}));
    EXPECT_EQ(Document().GetEditTarget(), EditTarget::Image);
}

TEST_F(LayerPalette, ADraggedRowPassesTheRowsWhoseMiddleItHasPassed)
{
    for (const auto& [down, order] :
        {std::pair(54, "abcd"), {56, "acbd"}, {900, "cabd"}, {-56, "abdc"}, {-900, "abdc"}}) {
        const int steps = Steps();
        DragRow("c", down);
        EXPECT_EQ(Order(), order) << down;
        EXPECT_EQ(Steps() - steps, Order() != "abcd");
        session.History().GoToHistoryState(steps);
    }
}

TEST_F(LayerPalette, WorksByKeyboard)
{
    QTest::keyClick(List(), Qt::Key_Down);
    QTest::keyClick(List(), Qt::Key_Down, Qt::ControlModifier);
    EXPECT_EQ(Order(), "acbd");
    QTest::keyClick(List(), Qt::Key_Space);
    EXPECT_FALSE(Document().IsLayerVisible(1));
    QTest::keyClick(List(), Qt::Key_Up, Qt::ShiftModifier);
    QTest::keyClick(List(), Qt::Key_Delete);
    EXPECT_EQ(Order(), "ad");
    QKeyEvent held(QEvent::KeyPress, Qt::Key_Delete, {}, {}, true);
    QApplication::sendEvent(List(), &held);
    EXPECT_EQ(Order(), "ad");
}

TEST_F(LayerPalette, TheMaskOfAnAdjustmentHasItsPropertiesOnlyOnceItIsClicked)
{
    Add(AdjustmentType::Dehaze);
    const QByteArray name = Document().GetLayerName(4).toUtf8();
    EXPECT_NO_THROW(Find<CValueControl>("Amount"));
    ClickRow(name, {}, 110);
    Slide("Feathering", 12);
    EXPECT_EQ(Document().GetLayerMaskFeathering(4), 12);
    ClickRow(name, {}, 60);
    EXPECT_THROW(Find<CValueControl>("Feathering"), std::runtime_error);

    ClickRow("d");
    Find("Add a mask to the layer").click();
    EXPECT_EQ(Find<CValueControl>("Feathering").GetValue(), 0);
    ClickRow("d", {}, 60);
    EXPECT_EQ(Document().GetEditTarget(), EditTarget::Image);
}

TEST_F(LayerPalette, ADragOfTheOpacityIsOneStepAndUndoBringsTheSliderBack)
{
    const int steps = Steps();
    for (const int percent : {90, 70, 40})
        Find<CValueControl>("Opacity").SetValueByUser(percent, CValueControl::Settled::No);
    EXPECT_EQ(Document().GetLayerOpacity(3), 40);
    EXPECT_EQ(Steps(), steps + 1);
    session.History().Undo();
    EXPECT_TRUE(QTest::qWaitFor([&] { return Find<CValueControl>("Opacity").GetValue() == 100; }));
}

TEST_F(LayerPalette, ChangingAnEffectSwitchesItOnInTheSameStep)
{
    CLayerEffectsDlg dialog(nullptr, session, [] {});
    dialog.show();
    auto& list = FindShown<QListWidget>(dialog, "Effects");
    const int steps = Steps(), shadow = int(LayerEffectType::DropShadow);
    list.setCurrentRow(shadow);
    FindShown<CValueControl>(dialog, "Distance").SetValueByUser(80, CValueControl::Settled::Yes);
    EXPECT_EQ(Document().GetLayerEffects(3).dropShadow, (CLayerEffectDropShadow{.active = true, .distance = 80}));
    EXPECT_EQ(Steps(), steps + 1);
    EXPECT_TRUE(QTest::qWaitFor([&] { return list.item(shadow)->checkState() == Qt::Checked; }));

    ClickRow("a");
    EXPECT_TRUE(QTest::qWaitFor([&] { return !list.isEnabled(); }));
    ClickRow("d");
    EXPECT_TRUE(QTest::qWaitFor([&] { return list.isEnabled(); }));
    EXPECT_EQ(Steps(), steps + 1);
    list.item(shadow)->setCheckState(Qt::Unchecked);
    EXPECT_FALSE(Document().GetLayerEffects(3).HasActiveEffect());
}

TEST_F(LayerPalette, AligningIsOneStepAndNamesWhatDidNotFit)
{
    session.Layers().InsertImageLayer({.image = Plain(Qt::gray), .name = u"wall"_s}, 1);
    session.Layers().SelectLayers({1, 2, 4});
    const int steps = Steps();
    AutoAlignLayers(session);
    ASSERT_TRUE(QTest::qWaitFor([&] { return !host.errors.isEmpty(); }, 30000));
    EXPECT_TRUE(host.errors[0].contains(u": “wall”."));
    EXPECT_EQ(Steps(), steps + 1);
    EXPECT_EQ(Order(), "awallbcd");
}

TEST_F(LayerPalette, DroppedFilesBecomeLayersAndAreNotMoved)
{
    QMimeData files;
    files.setUrls({QUrl::fromLocalFile(u"/a.jpg"_s), QUrl::fromLocalFile(u"/b.jpg"_s)});
    QDragEnterEvent enter({99, 99}, Qt::MoveAction | Qt::CopyAction, &files, Qt::LeftButton, Qt::ShiftModifier);
    QDropEvent drop({99, 99}, Qt::MoveAction | Qt::CopyAction, &files, Qt::LeftButton, Qt::ShiftModifier);
    QApplication::sendEvent(&pane, &enter);
    QApplication::sendEvent(&pane, &drop);
    EXPECT_EQ(host.addedFiles.size(), 2);
    EXPECT_EQ(drop.dropAction(), Qt::CopyAction);
}

TEST_F(LayerPalette, AStackOfOneLayerIsRefused)
{
    FocusStackDlg dialog(nullptr, Document().GetState());
    const auto mayGoOn = [&] { return std::ranges::all_of(dialog.findChildren<QPushButton*>(), &QWidget::isEnabled); };
    EXPECT_TRUE(dialog.TakesAllLayers() && mayGoOn());
    dialog.findChild<QComboBox*>()->setCurrentIndex(1);
    EXPECT_FALSE(mayGoOn());
}

} // namespace
