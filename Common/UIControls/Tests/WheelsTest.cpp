#include "Common/UIControls/Wheels/CBrightnessSelector.h"
#include "Common/UIControls/Wheels/CColorWheelControl.h"
#include "Common/UIControls/Wheels/CToneWheelControl.h"

#include <QTest>

#include <gmock/gmock.h>

namespace {

void Drag(QWidget& control, std::initializer_list<QPoint> way)
{
    QTest::mousePress(&control, Qt::LeftButton, {}, *way.begin());
    for (const QPoint place : way) {
        QMouseEvent move(QEvent::MouseMove, place, place, Qt::NoButton, Qt::LeftButton, {});
        QCoreApplication::sendEvent(&control, &move);
    }
    QTest::mouseRelease(&control, Qt::LeftButton, {}, *(way.end() - 1));
}

TEST(ColorWheel, MovesWholeAndWrapsWhenAnEdgePassesTheOther)
{
    CColorWheel wheel;
    wheel.resize(234, 234); // a radius of 100
    wheel.SetRange({0, .25, 0, 1});
    Drag(wheel, {{57, 117}}); // beside the sector, at cyan
    EXPECT_EQ(wheel.GetRange(), (WheelRange{.375, .625, 0, 1}));
    Drag(wheel, {{67, 167}, {117, 17}}); // its first hue, to the top
    EXPECT_EQ(wheel.GetRange(), (WheelRange{.75, 1.625, 0, 1}));
    wheel.InvertHueRange();
    EXPECT_EQ(wheel.GetRange(), (WheelRange{.625, .75, 0, 1}));
}

TEST(ColorWheelControl, KeepsEachRangeWithItsAmountsAndNeverHasNone)
{
    CColorWheelControl control;
    control.Load({{.Saturation = 30}, {.HueRangeX = .25f, .HueRangeY = .5f, .Hue = -20}});
    control.Wheel()->SetHueCentre(.5);
    EXPECT_EQ(control.Store()[0].Saturation, 30);
    EXPECT_NEAR(control.Store()[0].HueRangeX, .42, .001);

    control.findChild<QCheckBox*>()->click();
    EXPECT_EQ(control.Strip()->GetActivePosition(), -1);
    control.Load(control.Store());
    EXPECT_EQ(control.Strip()->GetCount(), 2);
    control.Strip()->RemoveActive();
    EXPECT_EQ(control.Wheel()->GetRange().start, .25);
    control.Load({});
    control.Strip()->RemoveActive();
    EXPECT_EQ(control.Store(), std::vector<orv::ColorWheelSelection>(1));
}

TEST(ToneWheels, APickedHueShowsAndKeysFindBackToNeutral)
{
    CToneWheelControl wheels;
    CToneWheel* shadows = wheels.Wheel(CToneWheelControl::Shadows);
    shadows->SetHue(.6);
    EXPECT_EQ(wheels.GetTones()[CToneWheelControl::Shadows], (WheelTone{.6, .5, .5}));
    for (const Qt::Key key :
        {Qt::Key_PageUp, Qt::Key_PageDown, Qt::Key_Down, Qt::Key_Down, Qt::Key_Down, Qt::Key_Down, Qt::Key_Down}) {
        EXPECT_FALSE(wheels.IsNeutral());
        QTest::keyClick(shadows, key, Qt::ShiftModifier);
    }
    EXPECT_TRUE(wheels.IsNeutral());
}

TEST(BrightnessSelector, AnUpperHandleTakesItsSlopeAlong)
{
    CBrightnessSelector selector;
    selector.resize(283, 76); // a pixel for each brightness, from 14
    selector.SetRange({20, 60, 200, 255});
    Drag(selector, {{74, 8}, {24, 8}, {114, 8}});
    EXPECT_EQ(selector.GetRange(), (CBrightnessSelector::Range{60, 100, 200, 255}));
    selector.SetInverted(true);
    EXPECT_EQ(selector.GetWeights()[50], 255);
    EXPECT_EQ(selector.GetWeights()[150], 0);
    EXPECT_LT(selector.GetWeights(40)[50], 255);
}

} // namespace
