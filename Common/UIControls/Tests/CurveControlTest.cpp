#include "Common/UIControls/CurveControl.h"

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

} // namespace
