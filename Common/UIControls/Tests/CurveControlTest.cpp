#include "Common/UIControls/CurveControl.h"

#include "Common/UIControls/AngleControl.h"
#include "Common/UIControls/CAngleCtrlWrapper.h"
#include "Common/UIControls/CHistogramMarker.h"

#include <QTest>

#include <gmock/gmock.h>

namespace {

TEST(CurveSpline, GoesThroughItsPointsWithoutCorners)
{
    const std::vector<QPointF> points{{0, 0}, {1, 1}, {2, 0}, {3, 1}};
    const CurveSpline smooth(points), straight(points, CurveSpline::Mode::Linear);
    for (const QPointF& point : points)
        EXPECT_NEAR(smooth.Evaluate(point.x()), point.y(), 1e-12);
    EXPECT_EQ(smooth.Evaluate(-5), 0);
    EXPECT_EQ(straight.Evaluate(.25), .25);
    const double before = smooth.Evaluate(1) - smooth.Evaluate(1 - 1e-5),
                 after = smooth.Evaluate(1 + 1e-5) - smooth.Evaluate(1);
    EXPECT_NEAR(before, after, 1e-8);
}

TEST(CurveControl, IsShapedWithTheKeyboardAlone)
{
    CurveControl curve;
    int changes = 0;
    QObject::connect(&curve, &CurveControl::CurveChanged, [&] { ++changes; });
    EXPECT_EQ(curve.GetTable(256)[77], 77);

    QTest::keyClick(&curve, Qt::Key_Insert);
    ASSERT_EQ(curve.GetPoints().size(), 3U);
    QTest::keyClick(&curve, Qt::Key_Up, Qt::ShiftModifier);
    EXPECT_GT(curve.GetTable(256)[128], 135);
    QTest::keyClick(&curve, Qt::Key_Delete);
    EXPECT_EQ(curve.GetTable(256)[128], 128);
    QTest::keyClick(&curve, Qt::Key_Delete); // an end stays
    EXPECT_EQ(curve.GetPoints().size(), 2U);
    EXPECT_EQ(changes, 3);
}

TEST(CurveControl, KeepsBothEndsOfAHueAtOneHeight)
{
    CurveControl curve(CurveControl::Kind::HueSaturation);
    QTest::keyClick(&curve, Qt::Key_Up, Qt::ShiftModifier);
    EXPECT_GT(curve.GetPoints().front().y(), .5);
    EXPECT_EQ(curve.GetPoints().front().y(), curve.GetPoints().back().y());
}

TEST(CurveControl, NeverGetsTwoPointsOnOneTone)
{
    CurveControl curve;
    curve.resize(269, 269);
    for (const QPoint place : {QPoint(2, 100), QPoint(7, 150), QPoint(268, 150)})
        QTest::mouseClick(&curve, Qt::LeftButton, {}, place);
    EXPECT_EQ(curve.GetPoints().size(), 2U);
    EXPECT_EQ(curve.GetTable(256)[77], 77);

    curve.SetPoints({{1, 1}, {.4, .2}, {.4, .9}, {.6, qQNaN()}});
    EXPECT_EQ(curve.GetPoints(), (std::vector<QPointF>{{.4, .2}, {1, 1}}));
    QTest::mouseClick(&curve, Qt::LeftButton, {}, {58, 262}); // beyond the first point: takes its place
    EXPECT_EQ(curve.GetPoints(), (std::vector<QPointF>{{.2, 0}, {1, 1}}));
}

TEST(HistogramMarker, KeepsOrderRatioAndLimits)
{
    using Bar = CHistogramMarker;
    Bar bar;
    bar.resize(269, 14);
    bar.SetMarker(Bar::White, 155);
    EXPECT_EQ(bar.GetMarker(Bar::Midtone), 77);
    QTest::keyClick(&bar, Qt::Key_End);
    EXPECT_EQ(bar.GetMarker(Bar::Black), 153);
    EXPECT_EQ(bar.GetMarker(Bar::Midtone), 154);

    bar.SetLevels(0, 255, 2);
    EXPECT_NEAR(bar.GetGamma(), 2, .04);
    bar.SetLimits(20, 0);
    QTest::mouseClick(&bar, Qt::LeftButton, {}, {7 + 30, 7});
    EXPECT_EQ(bar.GetMarker(Bar::Black), 19);
}

TEST(AngleControl, CountsCounterClockwiseAndGoesRound)
{
    AngleControl dial(AngleControl::Kind::Vector);
    dial.resize(104, 104);
    QTest::mouseClick(&dial, Qt::LeftButton, {}, {52, 27});
    EXPECT_EQ(dial.GetAngle(), 90);
    EXPECT_NEAR(dial.GetDistance(), .5, .01);
    dial.SetAngle(-360);
    QTest::keyClick(&dial, Qt::Key_Left);
    EXPECT_EQ(dial.GetAngle(), 359);
    dial.TurnWheel(QWheelEvent({}, {}, {}, {0, 240}, Qt::NoButton, {}, Qt::NoScrollPhase, false));
    EXPECT_EQ(dial.GetAngle(), 1);
}

TEST(AngleControl, OfAClockwiseDialUpRaisesTheNumberBesideIt)
{
    CAngleCtrlWrapper angle({}, CAngleCtrlWrapper::Sense::Clockwise);
    auto* const dial = angle.findChild<AngleControl*>();
    QTest::keyClick(dial, Qt::Key_Up);
    EXPECT_EQ(angle.GetAngle(), 1);
    dial->resize(48, 48);
    QTest::mouseClick(dial, Qt::LeftButton, {}, {24, 40}); // below
    EXPECT_EQ(angle.GetAngle(), 90);
}

} // namespace
