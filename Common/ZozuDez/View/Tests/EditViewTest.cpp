#include "Common/LayerEngine/Tests/TestLayers.h"
#include "Common/PImage/Colour/CColorManager.h"
#include "Common/RImage/View/ImageView.h"
#include "Common/Settings/COptions.h"
#include "Common/ZozuDez/Session/Commands/CEditSelection.h"
#include "Common/ZozuDez/Session/Filtering/CFilterPreview.h"
#include "Common/ZozuDez/Session/Tests/TestFilter.h"
#include "Common/ZozuDez/View/CEditNavigator.h"
#include "Common/ZozuDez/View/CSelectionGesture.h"
#include "Common/ZozuDez/View/Pickers/CColorSelectTool.h"
#include "Common/ZozuDez/View/Pickers/CDragTool.h"
#include "Common/ZozuDez/View/Pickers/ColourBands.h"
#include "Common/ZozuDez/View/Rulers/CRulerGuides.h"
#include "Common/ZozuDez/View/Tests/TestEditView.h"

#include <QColorSpace>
#include <QTemporaryFile>
#include <QTest>

#include <gtest/gtest.h>

namespace orv {
namespace {

// At 100 %, all that is in sight of it.
bool ShowsExactly(const TestEditView& test, const CDIBPtr& picture)
{
    const QRect seen = test.View().GetVisibleImageRect();
    return test.Shown().copy(test.View().ImageToViewRect(seen).toRect()).convertToFormat(QImage::Format_RGB32)
        == ToQImage(picture).copy(seen).convertToFormat(QImage::Format_RGB32);
}

TEST(EditView, ShowsTheFlattenedDocumentThroughPansStrokesAndChanges)
{
    TestEditView test;
    test.canvas.resize(400, 300);
    test.session.Open(RichDocument()->GetState());
    test.View().SetZoom(1);
    EXPECT_TRUE(ShowsExactly(test, test.Flattened()));

    const QRect before = test.View().GetVisibleImageRect();
    test.Press({300, 200});
    test.Move({330, 180});
    test.Release({300, 200});
    EXPECT_EQ(test.View().GetVisibleImageRect(), before.translated(-30, 20));
    EXPECT_TRUE(ShowsExactly(test, test.Flattened()));

    test.Document().WriteLayerPatch(0, EditTarget::Image, Patch({30, 30}, Qt::blue), {200, 200});
    EXPECT_TRUE(ShowsExactly(test, test.Flattened()));
    const CDIB* pixels = &*test.Document().GetLayerImage(0);
    test.Document().WriteLayerPatch(0, EditTarget::Image, Patch({30, 30}, Qt::red), {220, 210});
    EXPECT_EQ(&*test.Document().GetLayerImage(0), pixels) << "the view holds no pixels between two frames";

    for (int opacity = 10; opacity < 60; opacity += 10) { // faster than it can be drawn
        test.Document().SetLayerOpacity(2, opacity);
        test.View().ScrollBy({7, -3});
        QApplication::processEvents();
    }
    EXPECT_TRUE(ShowsExactly(test, test.Flattened()));
    EXPECT_TRUE(test.View().IsSharp());
}

TEST(EditView, ZoomsAroundThePointerAndFitsAgain)
{
    TestEditView test({}, Photo({2000, 1000}));
    CEditDIBView& view = test.View();
    EXPECT_NEAR(view.ImageToViewRect(view.GetImageRect()).width(), view.width() - 48, 1);
    const auto* navigator = test.canvas.findChild<CEditNavigator*>();
    EXPECT_FALSE(navigator->isVisible());

    view.SetZoom(1);
    const QPointF at(200, 150), point = view.ViewToImagePoint(at);
    QWheelEvent wheel(at, {}, {}, {0, 120}, {}, {}, Qt::NoScrollPhase, false);
    QApplication::sendEvent(&view, &wheel);
    EXPECT_EQ(view.GetZoom(), 1.5);
    EXPECT_LT((view.ViewToImagePoint(at) - point).manhattanLength(), 1.5);
    EXPECT_TRUE(navigator->isVisible());

    view.SetZoom(100);
    view.ScrollBy({1e7, 1e7});
    EXPECT_EQ(view.GetVisibleImageRect().bottomRight(), QPoint(1999, 999));
    EXPECT_EQ(test.ShownAt({1998, 998}), ColourAt(test.Flattened(), 1998, 998));
    view.SetZoomMode(ZoomMode::FitWindow);
    EXPECT_EQ(test.canvas.GetViewport().visible, view.GetImageRect());
}

// Its preview was there already. A mirrored picture is followed.
TEST(EditView, StaysWhenAPerspectiveMovesThePicture)
{
    TestEditView test({}, Photo({2000, 1000}));
    CEditDIBView& view = test.View();
    view.SetZoom(1);
    view.CentreOnImagePoint({600, 500});
    view.FinishDrawing();
    const QRect seen = view.GetVisibleImageRect();
    const QTransform sideDragged = QTransform::fromScale(1, 1.2), bothWays(1, 0, 0.3, 1.2, 0, 0),
                     cornerDragged(1, 0, 0.0001, 0, 1, 0, 0, 0, 1), mirrored(-1, 0, 0, 1, 2000, 0);
    for (const QTransform& points : {sideDragged, bothWays, cornerDragged}) {
        view.KeepViewPosition(points);
        EXPECT_EQ(view.GetVisibleImageRect(), seen);
    }
    view.KeepViewPosition(mirrored);
    EXPECT_NE(view.GetVisibleImageRect(), seen);
}

TEST(EditView, ShowsPlainPicturesOfAnyFormatAndSize)
{
    TestEditView test;
    for (const PixelFormat format : {FormatGray8, FormatGray16, FormatBGR24, FormatBGRA32, FormatRGBA64})
        for (const QSize size : {QSize(40, 30), QSize(400, 300)}) {
            test.View().SetImage(Patch({40, 30}, QColor(90, 90, 90), {}, format), size);
            EXPECT_EQ(test.ShownAt({20, 20}), QColor(90, 90, 90)) << int(format) << " " << size.width();
        }
    test.View().SetImagePart(Patch({10, 10}, Qt::red, {}, FormatBGR24), {100, 100, 20, 20});
    EXPECT_EQ(test.ShownAt({110, 110}), QColor(Qt::red));
    EXPECT_EQ(test.ShownAt({90, 110}), QColor(90, 90, 90));

    test.View().SetImage(Patch({1, 1}, Qt::transparent));
    EXPECT_EQ(test.ShownAt({0, 0}).saturation(), 0);
    EXPECT_GE(test.ShownAt({0, 0}).red(), 100) << "a square of the checkerboard";
    test.View().SetImage(Patch({40'000, 200}, Qt::green));
    EXPECT_EQ(test.ShownAt({20'000, 100}), QColor(Qt::green));
}

TEST(EditView, TabsShowOriginalDocumentAndPreview)
{
    TestEditView test({}, Patch({100, 100}, Qt::green));
    test.Document().SetAuxiliaryImage(Patch({100, 100}, Qt::red));
    test.canvas.SelectTab(ViewTab::Preview);
    test.Document().SetLayerProcessedImage(Patch({10, 10}, Qt::blue), 0, EditTarget::Image);
    EXPECT_EQ(test.ShownAt({50, 50}), QColor(Qt::blue));
    test.canvas.ShowOriginal(true);
    EXPECT_EQ(test.ShownAt({50, 50}), QColor(Qt::red));
    test.canvas.ShowOriginal(false);
    test.Document().DiscardProcessedImages();
    EXPECT_EQ(test.ShownAt({50, 50}), QColor(Qt::green));

    test.View().SetGreyscaleDisplay(true);
    EXPECT_EQ(test.ShownAt({50, 50}).saturation(), 0);
    EXPECT_EQ(test.View().GetColourAt({50, 50}), QColor(Qt::green));
}

// Navigator and histogram go by it.
TEST(EditView, TheOverviewHasAnOpenFilterAlsoWhereThePictureIsOutOfSight)
{
    TestEditView test({.filters = TestFilters}, Patch({2000, 1000}, Qt::black));
    test.View().SetZoom(1);
    OpenTestFilter(test.session);
    test.Wait();
    test.View().FinishDrawing();
    EXPECT_EQ(ColourAt(test.View().GetOverviewPixels(), 2, 2), QColor(Qt::white));
    test.session.Filters().EndFilter();
    test.View().FinishDrawing();
    EXPECT_EQ(ColourAt(test.View().GetOverviewPixels(), 2, 2), QColor(Qt::black));
}

TEST(EditView, ShowsTheScreensColoursAndTheProof)
{
    const QColor colour(60, 170, 60);
    TestEditView test({}, Patch({100, 100}, colour));
    QTemporaryFile narrow;
    ASSERT_TRUE(narrow.open());
    narrow.write(
        QColorSpace({0.3127, 0.329}, {0.4, 0.33}, {0.3, 0.4}, {0.25, 0.22}, QColorSpace::TransferFunction::SRgb)
            .iccProfile());
    narrow.close();
    COptions all(QStringLiteral("Software\\Test\\EditColours"));
    const auto options = all.Get<CColorMgtOptions>();
    const auto shown = [&] {
        test.View().SetColorManager(std::make_shared<CMultiMonitorColorManager>(options));
        return test.ShownAt({50, 50});
    };
    test.View().SetColorProfile(QColorSpace(QColorSpace::DisplayP3).iccProfile());
    EXPECT_GT(shown().saturation(), colour.saturation() + 30);
    options->proofProfile = narrow.fileName();
    options->proofEnabled = true;
    EXPECT_LT(shown().saturation(), colour.saturation() - 30);
    EXPECT_EQ(test.View().GetColourAt({50, 50}), colour);
    options->enabled = false;
    EXPECT_EQ(shown(), colour);
}

TEST(EditView, GuidesArePulledFromARulerMovedAndRemoved)
{
    TestEditView test;
    test.canvas.ShowRulers(true);
    QApplication::processEvents();
    CRulerControls* top = test.canvas.findChildren<CRulerControls*>().front();
    const auto pullTo = [&](QPointF point) {
        QTest::mousePress(top, Qt::LeftButton, {}, {50, 5});
        QTest::mouseRelease(top, Qt::LeftButton, {},
            top->mapFromGlobal(test.View().mapToGlobal(test.View().ImageToViewPoint(point))).toPoint());
    };
    pullTo({10, 60});
    pullTo({10, 156});
    pullTo({10, -500});
    EXPECT_EQ(test.Document().GetGuidelines(), (std::vector<Guideline>{{true, 60}, {true, 150}}));
    EXPECT_EQ(test.ShownAt({10, 60}), QColor(50, 225, 225));
    EXPECT_EQ(test.View().Guides().SnapPoint({5, 66}), QPointF(5, 60));

    test.Drag({100, 61}, {100, 90});
    test.Drag({100, 150}, {100, -500});
    test.View().Guides().SetLocked(true);
    test.Drag({100, 90}, {100, 120});
    EXPECT_EQ(test.Document().GetGuidelines(), (std::vector<Guideline>{{true, 90}}));
}

TEST(EditView, SelectsAddsSubtractsAndMovesTheOutline)
{
    TestEditView test({}, Patch({400, 300}, Qt::green));
    CSelectionGesture tool(CSelectionGesture::Shape::Rectangle);
    test.View().SetTool(&tool);
    const auto bounds = [&] { return test.session.Selection().GetSelection()->GetBounds(); };
    test.Drag({60, 50}, {10, 10});
    EXPECT_EQ(bounds(), QRect(10, 10, 50, 40));
    EXPECT_EQ(test.ShownAt({10, 20}).saturation(), 0) << "ants";
    EXPECT_EQ(test.ShownAt({11, 20}), QColor(Qt::green));
    test.Drag({50, 10}, {100, 50}, Qt::ShiftModifier);
    test.Drag({0, 0}, {20, 60}, Qt::ControlModifier);
    test.Drag({30, 30}, {40, 60});
    EXPECT_EQ(bounds(), QRect(30, 40, 80, 40));
    EXPECT_EQ(test.Steps(), 4);

    test.View().SetOverlayStyle(MaskOverlayKind::Selection, {OverlayMode::InverseFilled, Qt::blue});
    EXPECT_EQ(test.ShownAt({5, 5}), QColor(Qt::blue));
    EXPECT_EQ(test.ShownAt({50, 50}), QColor(Qt::green));

    test.Press({200, 200});
    test.Move({250, 250});
    test.View().SetTool(nullptr); // in the middle of the gesture
    test.Release({250, 250});
    EXPECT_EQ(test.Steps(), 4);
    EXPECT_TRUE(test.View().IsSelectionShown());
    test.View().SetTool(&tool);
    test.Click({300, 200});
    EXPECT_FALSE(test.session.Selection().HasSelection());
}

TEST(EditView, PaintsTheLayersMaskAndTheDrawingCursors)
{
    TestEditView test({}, Patch({400, 300}, Qt::green, {0, 0, 200, 300}));
    test.View().SetBrushCursor(BrushCursor{60, 20, QPointF(-200, 0), true});
    test.Move({300, 150});
    EXPECT_EQ(test.ShownAt({300, 150}), QColor(Qt::green)) << "what it would copy";
    EXPECT_NE(test.ShownAt({300, 200}), QColor(Qt::green));
    test.View().SetGradientCursor(GradientCursor{{120, 40}, {80, 260}, {30, 137}, {170, 163}, true, 40});
    EXPECT_EQ(test.View().HitTestGradientHandles(test.View().ImageToViewPoint({85, 250})), GradientHandle::End);
    test.View().SetGradientCursor({});

    test.View().SetOverlayStyle(MaskOverlayKind::LayerMask, {OverlayMode::Filled, Qt::blue});
    test.Document().SetLayerMask(0, MaskOf({400, 300}, {0, 0, 100, 100}), true);
    test.Document().SetLayerMaskShown(0, true);
    test.Document().SetLayerTransform(0, QTransform::fromTranslate(150, 0).rotate(90));
    EXPECT_EQ(test.ShownAt({100, 50}), QColor(Qt::blue));
    EXPECT_NE(test.ShownAt({20, 50}), QColor(Qt::blue));
}

TEST(EditView, PickersTellWhatIsUnderThePointer)
{
    TestEditView test({}, Patch({100, 100}, QColor(90, 0, 0), {0, 0, 50, 100}));
    CColorSelectTool picker;
    std::vector<QColor> picked;
    QObject::connect(&picker, &CColorSelectTool::ColourPicked, [&](const QColor& colour) { picked.push_back(colour); });
    test.View().SetTool(&picker);
    test.Click({10, 10}); // still off
    picker.SetMode(CColorSelectTool::Colour);
    test.Click({-5, 10});
    test.Click({49.5, 10});
    test.View().SetZoom(2);
    test.Click({49.5, 10});
    EXPECT_EQ(picked, (std::vector<QColor>{{60, 0, 0}, {90, 0, 0}}));

    std::vector<int> kinds;
    {
        CDragTool drag;
        QObject::connect(&drag, &CDragTool::Reported, [&](const DragToolEvent& event) { kinds.push_back(event.kind); });
        test.View().SetTool(&drag);
        test.Drag({10, 10}, {10, 50});
    }
    EXPECT_EQ(kinds, (std::vector{4, 6, 0, 1, 2}));
    EXPECT_EQ(test.View().GetTool(), nullptr);

    const std::pair<QColor, int> bands[]
        = {{Qt::red, 0}, {Qt::yellow, 2}, {Qt::green, 3}, {Qt::cyan, 4}, {Qt::blue, 5}};
    for (const auto& [colour, band] : bands)
        EXPECT_EQ(FindHueSegment(ColorToHueTurns(colour)).bandA, band);
}

} // namespace
} // namespace orv
