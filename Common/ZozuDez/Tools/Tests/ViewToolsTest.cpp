#include "Common/PImage/Filters/Blur/CTiltShift.h"
#include "Common/ZozuDez/Session/Commands/CEditSelection.h"
#include "Common/ZozuDez/Tools/ToolTable.h"
#include "Common/ZozuDez/Tools/View/CCropTool.h"
#include "Common/ZozuDez/Tools/View/CDMMultiRedEyeTool.h"
#include "Common/ZozuDez/Tools/View/CFreeAngleCropTool.h"
#include "Common/ZozuDez/Tools/View/CGeometryCropTool.h"
#include "Common/ZozuDez/Tools/View/CPerspectiveTool.h"
#include "Common/ZozuDez/Tools/View/CPointSelectTool.h"
#include "Common/ZozuDez/Tools/View/CRotateAngleTool.h"
#include "Common/ZozuDez/Tools/View/CSetPreviewLocationTool.h"
#include "Common/ZozuDez/Tools/View/CTiltShiftTool.h"
#include "Common/ZozuDez/Tools/View/CWatermarkTool.h"
#include "Common/ZozuDez/View/Tests/TestEditView.h"

#include <QSignalSpy>

#include <gtest/gtest.h>

namespace orv {
namespace {

struct ViewTools : testing::Test {
    template<typename Tool>
    Tool& Use(ViewToolKind kind)
    {
        return dynamic_cast<Tool&>(*test.session.Tools().CreateTool(ToolFamily::View, kind));
    }

    TestEditView test{{.tools = GetToolTable()}}; // 400 x 300, at 100 %
};

TEST_F(ViewTools, CropFrameFollowsTheHandWithinThePicture)
{
    const struct {
        const char* what;
        double heightByWidth;
        QPointF from, to;
        QRect expected;
    } cases[] = {
        {"a corner", 0, {300, 200}, {350, 260}, {100, 100, 250, 160}},
        {"across the opposite corner", 0, {100, 100}, {340, 250}, {300, 200, 40, 50}},
        {"an edge, far outside", 0, {100, 130}, {-900, 0}, {0, 100, 300, 100}},
        {"moved against the border", 0, {200, 150}, {900, 160}, {200, 110, 200, 100}},
        {"a new one, up and to the left", 0, {60, 60}, {20, 10}, {20, 10, 40, 50}},
        {"a click changes nothing", 0, {60, 60}, {60, 60}, {100, 100, 200, 100}},
        {"a corner with a proportion", 0.5, {300, 200}, {900, 900}, {100, 100, 300, 150}},
        {"an edge with a proportion", 0.5, {100, 130}, {200, 130}, {200, 100, 100, 50}},
    };
    auto& crop = Use<CCropTool>(CropTool);
    crop.SetPlacementActive(false);
    for (const auto& one : cases) {
        crop.SetCropRect({100, 100, 200, 100});
        crop.SetAspectRatio(one.heightByWidth);
        test.Drag(one.from, one.to);
        EXPECT_EQ(crop.GetCropRect(), one.expected) << one.what;
    }
    EXPECT_FALSE(crop.SetCropSize({401, 10}));
    EXPECT_EQ(crop.SetProportion(1.5, CCropTool::Size::Largest, CCropTool::Keep::Once), QSize(200, 300));
    crop.SetOutsideBrightness(-50);
    EXPECT_EQ(test.ShownAt({20, 20}), QColor(Qt::black));
}

TEST_F(ViewTools, CropStartsAsTheSelectionAndItsGuidesChangeWhatIsMeasured)
{
    test.session.Selection().SetSelection(TestSession::MakeBox({100, 100, 200, 100}, {400, 300}));
    auto& crop = Use<CCropTool>(CropTool);
    EXPECT_TRUE(crop.IsFromSelection());
    EXPECT_EQ(crop.GetPlacement().m_pixelsH, 200) << "from the left to its middle";

    QSignalSpy told(&crop, &CFrameTool::PlacementChanged);
    test.Drag({50, 150}, {280, 150});
    test.Click({350, 150}, {}, Qt::RightButton);
    EXPECT_EQ(GetAxis(crop.GetPlacement(), Qt::Horizontal),
        (CRectPositioningParam{true, CRectPositioningParam::FarSide, true}));
    EXPECT_EQ(crop.GetPlacement().m_percentH, 0.25F);
    EXPECT_EQ(crop.GetCropRect(), QRect(100, 100, 200, 100));
    EXPECT_GE(told.count(), 2);
}

TEST_F(ViewTools, DevelopCropStaysInsideAStraightenedPicture)
{
    auto& crop = Use<CGeometryCropTool>(GeometryCropTool);
    const QSize size(6000, 4500);
    const QPolygonF outline
        = QTransform::fromTranslate(3000, 2250).rotate(12).map(QPolygonF(QRectF(-2600, -1700, 5200, 3400)));
    crop.SetImageGeometry(size, outline);
    const auto check = [&](const char* when, double aspect) {
        const QRectF frame = crop.GetRect();
        for (const QPointF corner : QPolygonF(frame.adjusted(2, 2, -2, -2)))
            EXPECT_TRUE(outline.containsPoint(corner, Qt::OddEvenFill)) << when;
        EXPECT_GT(frame.width(), 900) << when;
        EXPECT_TRUE(aspect == 0 || std::abs(frame.width() / frame.height() - aspect) < 0.002) << when;
    };
    for (const double aspect : {0.0, 1.5}) {
        crop.SetAspectRatio(aspect, CGeometryCropTool::Refit::Largest);
        check("fitted", aspect);
        EXPECT_GT(crop.GetRect().width(), 3800);
        test.Drag({150, 120}, {900, 900}, Qt::ShiftModifier);
        check("drawn", aspect);
        test.Drag(QRectF(crop.GetRect()).center() / 15, {-500, -500});
        check("moved", aspect);
        test.Drag(QPointF(crop.GetRect().right(), crop.GetRect().center().y()) / 15, {900, 100});
        check("widened", aspect);
        crop.SetCropRect({0, 0, 1, 1});
        check("set", aspect);
    }
}

TEST_F(ViewTools, AnchoredWatermarkSlidesAlongItsLineAndKeepsItsShape)
{
    auto& mark = Use<CWatermarkTool>(WatermarkTool);
    PositioningPacket packet = mark.GetPlacement();
    packet.m_active = true;
    packet.m_anchorPoint = PositioningPacket::Point::BottomCentre;
    mark.SetPlacement(packet);
    mark.KeepProportions(4.0 / 3);
    test.Drag({200, 150}, {260, 200});
    EXPECT_EQ(mark.GetRect(), QRect(100, 125, 200, 150));
    test.Drag({100, 125}, {220, 270});
    EXPECT_EQ(mark.GetRect(), QRect(160, 215, 80, 60));
}

TEST_F(ViewTools, LinesAndPointsAreMeasured)
{
    auto& line = Use<CRotateAngleTool>(RotateAngleTool);
    line.SetMode(CRotateAngleTool::Either);
    QSignalSpy angles(&line, &CRotateAngleTool::AngleMeasured);
    test.Click({50, 50});
    test.Drag({10, 110}, {110, 10});
    test.Drag({110, 10}, {10, 110});
    test.Drag({50, 200}, {50, 20});
    EXPECT_EQ(QList<QVariantList>(angles), (QList<QVariantList>{{-45.0}, {-45.0}, {90.0}}));

    QSignalSpy points(&Use<CPointSelectTool>(PointSelectTool), &CPointSelectTool::PointPicked);
    test.Click({100, 0});
    test.Click({-1, 0});
    EXPECT_EQ(QList<QVariantList>(points), (QList<QVariantList>{{QPointF(0.25, 1)}}));

    auto& spot = Use<CSetPreviewLocationTool>(SetPreviewLocationTool);
    spot.SetImageSize({4000, 3000});
    test.Click({1, 150});
    EXPECT_EQ(spot.GetPreviewRect(), QRect(0, 1400, 200, 200));

    auto& turned = Use<CFreeAngleCropTool>(FreeAngleCropTool);
    turned.SetFrame(QPolygonF({{0.4, 0.4}, {0.6, 0.4}, {0.6, 0.6}, {0.4, 0.6}}));
    double radians = 0;
    QObject::connect(&turned, &CFreeAngleCropTool::FrameTurned, [&](double step) { radians += step; });
    test.Drag({300, 250}, {300, 50});
    EXPECT_NEAR(radians, M_PI / 2, 1e-6);
}

TEST_F(ViewTools, PerspectiveCornersNeverCross)
{
    auto& tool = Use<CPerspectiveTool>(PerspectiveTool);
    test.Drag({200, 0}, {150, 40});
    test.Drag({0, 40}, {900, 40});
    EXPECT_EQ(tool.GetCorners(), QPolygon({{399, 40}, {400, 40}, {400, 300}, {0, 300}}));
    tool.ResetCorners();
    test.Drag({0, 0}, {390, 290});
    EXPECT_EQ(tool.GetCorners().first(), QPoint(195, 145)) << "as far as it stays without a dent";
}

TEST_F(ViewTools, TiltShiftReadsWhatItWroteAndItsBandNeverInverts)
{
    auto& tool = Use<CTiltShiftTool>(TiltShiftTool);
    test.Drag({200, 120}, {200, 400});
    test.Drag({200, 30}, {330, 60});
    const std::array<QPointF, 5> points = tool.GetPoints();
    for (size_t i = 0; i < 4; ++i)
        EXPECT_GT(QLineF(points[4], points[i]).length(), QLineF(points[4], points[i + 1]).length());

    CTiltShiftParams params;
    tool.WriteParams(params);
    tool.ResetPoints();
    tool.ReadParams(params);
    for (size_t i = 0; i < 5; ++i)
        EXPECT_LT(QLineF(points[i], tool.GetPoints()[i]).length(), 1e-6);
}

TEST_F(ViewTools, RedEyeMarksAreAddedDraggedAndDeleted)
{
    auto& tool = Use<CDMMultiRedEyeTool>(MultiRedEyeTool);
    QObject::connect(&tool, &CDMMultiRedEyeTool::MarkAdded, [&](int index, QPointF centre) {
        tool.SetMarkRect({centre - QPointF(0.03, 0.04), QSizeF(0.06, 0.08)}, index);
    });
    test.Drag({100, 100}, {-50, 150});
    test.Click({200, 150});
    test.Click({500, 150});
    ASSERT_EQ(tool.GetMarkRects().size(), 2U);
    EXPECT_LT(QLineF(tool.GetMarkRects()[0].center(), {0, 0.5}).length(), 1e-6);
    test.Click({5, 150});
    QSignalSpy deleted(&tool, &CDMMultiRedEyeTool::MarkDeleted);
    QKeyEvent key(QEvent::KeyPress, Qt::Key_Delete, {});
    QApplication::sendEvent(&test.View(), &key);
    EXPECT_EQ(QList<QVariantList>(deleted), (QList<QVariantList>{{0}}));
    EXPECT_EQ(tool.GetMarkRects().size(), 1U);
}

} // namespace
} // namespace orv
