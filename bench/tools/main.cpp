// bench-tools PHOTOGRAPH: the tools on 24 megapixels under a text layer, in a full-HD view. A move counts from its
// event until the view has painted it. The goals are for four cores: taskset -c 0-3.
#include "Common/PImage/Scaling.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/View/ImageView.h"
#include "Common/ZozuDez/Session/Commands/CEditLayers.h"
#include "Common/ZozuDez/Tools/Drawing/CDrawingTool.h"
#include "Common/ZozuDez/Tools/ToolTable.h"
#include "Common/ZozuDez/Tools/View/CCropTool.h"
#include "Common/ZozuDez/Tools/View/CGeometryCropTool.h"
#include "Common/ZozuDez/View/Tests/TestEditView.h"

#include <QElapsedTimer>
#include <QKeyEvent>
#include <QTemporaryDir>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr QSize Canvas(6000, 4000);
constexpr QPointF Middle(3000, 2000);

double Milliseconds(const std::function<void()>& work)
{
    QElapsedTimer timer;
    timer.start();
    work();
    return double(timer.nsecsElapsed()) / 1e6;
}

void Show(TestEditView& test)
{
    QApplication::processEvents();
    test.View().FinishDrawing();
    QApplication::processEvents();
}

CDrawingTool* Choose(TestEditView& test, int kind, DrawingOptions options = {}, ToolFamily family = ToolFamily::Drawing)
{
    test.session.Tools().CancelPending();
    test.session.Tools().RemoveTools();
    auto* tool = dynamic_cast<CDrawingTool*>(test.session.Tools().CreateTool(family, kind));
    if (tool)
        tool->ChangeOptions([&](DrawingOptions& own) { own = options; });
    Show(test);
    return tool;
}

double GetReach(const TestEditView& test)
{
    return std::min(test.View().GetVisibleImageRect().height() * 0.45, 1500.0);
}

// From the left of the middle to its right, in waves.
void TimeDrag(TestEditView& test, const char* what)
{
    const double reach = GetReach(test);
    const auto place = [&](int move) { return Middle + QPointF(move / 50.0 - 1, std::sin(move / 16.0)) * reach; };
    const double press = Milliseconds([&] { test.Press(place(0)); });
    std::vector<double> times;
    for (int move = 1; move <= 100; ++move)
        times.push_back(Milliseconds([&] {
            test.Move(place(move));
            Show(test);
        }));
    const double release = Milliseconds([&] { test.Release(place(100)); });
    std::ranges::sort(times);
    std::printf("%-16s at %3.0f %%: move %5.1f ms, 95 %% within %5.1f; press %5.1f, release %5.1f\n", what,
        test.View().GetZoom() * 100, times[50], times[95], press, release);
}

void TimeTyping(TestEditView& test)
{
    Choose(test, TextTool, {}, ToolFamily::View);
    test.Click(Middle);
    std::vector<double> times;
    for (int letter = 0; letter < 100; ++letter)
        times.push_back(Milliseconds([&] {
            QKeyEvent key(QEvent::KeyPress, Qt::Key_A, {}, letter % 10 == 9 ? u" "_s : u"a"_s);
            QApplication::sendEvent(&test.View(), &key);
            Show(test);
        }));
    std::ranges::sort(times);
    std::printf("%-16s at %3.0f %%: key  %5.1f ms, 95 %% within %5.1f\n", "Typing", test.View().GetZoom() * 100,
        times[50], times[95]);
    test.session.History().Revert();
    test.Wait();
    test.session.Layers().SelectLayers({0});
}

void TimeTurnedLayer(TestEditView& test)
{
    Choose(test, int(EditToolId::Ellipse)); // the move tool measures the layer when it comes
    const QTransform turned
        = QTransform::fromTranslate(Middle.x(), Middle.y()).rotate(20).translate(-Middle.x(), -Middle.y());
    test.session.Document()->SetLayerTransform(0, turned);
    Choose(test, MoveTool, {}, ToolFamily::View);
    TimeDrag(test, "Turned layer");
    test.session.Tools().CancelPending();
    test.session.Document()->SetLayerTransform(0, {});
}

// A corner is dragged: that of the crop page, and that of Develop in a picture that was straightened.
void TimeCropFrames(TestEditView& test)
{
    const double reach = GetReach(test);
    const QRect frame((Middle - QPointF(reach, 0)).toPoint(), (Middle + QPointF(reach, reach)).toPoint());
    Choose(test, CropTool, {}, ToolFamily::View);
    dynamic_cast<CCropTool&>(*test.session.Tools().GetTool(ToolFamily::View)).SetCropRect(frame);
    TimeDrag(test, "Crop frame");

    Choose(test, GeometryCropTool, {}, ToolFamily::View);
    auto& crop = dynamic_cast<CGeometryCropTool&>(*test.session.Tools().GetTool(ToolFamily::View));
    crop.SetImageGeometry(Canvas,
        QTransform::fromTranslate(Middle.x(), Middle.y()).rotate(5).map(QPolygonF(QRectF(-2800, -1800, 5600, 3600))));
    crop.SetRect(frame);
    TimeDrag(test, "Develop's crop");
}

void TimeDrags(TestEditView& test)
{
    using enum BrushKind;
    for (const BrushKind kind : {Paint, Eraser, Dodge, Blur, Clone}) {
        Choose(test, PageBrushTool, {.NibWidth = 200, .Feathering = 7, .BrushKind = kind, .Amount = 30});
        if (kind == Clone)
            test.Click(Middle, {}, Qt::RightButton);
        TimeDrag(test, qPrintable(GetBrushName(kind)));
    }
    Choose(test, int(EditToolId::SelectionBrush), {.NibWidth = 200, .Feathering = 7, .BrushKind = Mask});
    TimeDrag(test, "Selection brush");
    test.session.History().Revert();
    test.Wait();
    Choose(test, int(EditToolId::Ellipse));
    TimeDrag(test, "Ellipse");
    Choose(test, int(EditToolId::Gradient));
    TimeDrag(test, "Gradient");
    Choose(test, MoveTool, {}, ToolFamily::View);
    TimeDrag(test, "Move");
    TimeTurnedLayer(test);
    TimeCropFrames(test);
    TimeTyping(test);
}

void TimeWholeSteps(TestEditView& test)
{
    const auto time = [&](const char* what, const std::function<void()>& work) {
        std::printf("%-34s %6.0f ms\n", what, Milliseconds(work));
        test.session.History().Undo();
        test.Wait();
    };
    Choose(test, PageBrushTool, {.NibWidth = 900, .Feathering = 7, .BrushKind = BrushKind::Paint});
    time("A stroke of 5000 pixels, 900 wide", [&] { test.Drag({500, 2000}, {5500, 2000}); });
    Choose(test, int(EditToolId::Fill), {.Threshold = 255});
    time("Filling all", [&] {
        test.Click(Middle);
        test.Wait();
    });
    Choose(test, int(EditToolId::MagicWand));
    time("The magic wand", [&] {
        test.Click(Middle);
        test.Wait();
    });
    CDrawingTool* gradient = Choose(test, int(EditToolId::Gradient));
    test.Drag({500, 500}, {5500, 3500});
    time("Applying a gradient", [&] { gradient->Commit(); });
    Choose(test, MoveTool, {}, ToolFamily::View);
    test.Drag(Middle, Middle + QPointF(100, 60));
    time("Applying a move", [&] {
        test.session.Tools().CommitPending();
        test.Wait();
    });
}

} // namespace

int main(int argc, char** argv)
{
    const QTemporaryDir home; // the tools remember their settings
    for (const char* folder : {"XDG_CONFIG_HOME", "XDG_DATA_HOME"})
        qputenv(folder, QFile::encodeName(home.path()));
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    Image image(QApplication::arguments().value(1));
    if (!image.Decode({})) {
        std::puts("usage: bench-tools PHOTOGRAPH");
        return 1;
    }
    TestEditView test({.tools = GetToolTable()}, IP_Resample(image.GetDisplayDIB(), Canvas));
    test.canvas.resize(1920, 1080);
    test.session.Layers().AddTextLayerAt({2400, 1800}, u"First light"_s);
    test.session.Layers().SelectLayers({0});
    test.session.History().ResetUndoStack();
    for (const ZoomMode zoom : {ZoomMode::FitWindow, ZoomMode::ActualSize}) {
        test.View().SetZoomMode(zoom);
        TimeDrags(test);
    }
    TimeWholeSteps(test);
}
