// Undo and previews in a document of ten layers of 24 megapixels: how long they take, and the memory of fifty steps.
#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Filters/Colour/CNegative.h"
#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/Commands/CEditLayers.h"
#include "Common/ZozuDez/Session/CRecordedStroke.h"
#include "Common/ZozuDez/Session/Filtering/CFilterPreview.h"
#include "Common/ZozuDez/Session/Filtering/CFilterSession.h"
#include "Common/ZozuDez/Session/IHostAppCB.h"
#include "Common/ZozuDez/Undo/CUndoRedoCacheManager.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QFile>

#include <cstdio>

using namespace orv;

namespace {

constexpr QSize Size(6000, 4000);
constexpr int LayerCount = 10, StepCount = 50;

struct Negative : IEditFilter {
    [[nodiscard]] QString GetFilterName() const override { return {}; }
    [[nodiscard]] FilterRun GetRun() const override
    {
        return {.render = [](const CDIBPtr& source, auto&) { return CNegative().Apply(source, CNegativeParams()); },
            .reach = FilterReach::Pixel};
    }
};

struct FittedView final : IViewTabManager {
    [[nodiscard]] EditViewport GetViewport() const override { return {{{}, Size}, 0.27}; }
    [[nodiscard]] QSize GetScreenSize() const override { return {1920, 1080}; }
    void SelectTab(ViewTab) override { }
    void SetViewImage(const ViewImage&) override { }
    void ShowFullScreen(const CDIBPtr&) override { }
    void KeepViewPosition(const QTransform&) override { }
};

// The median and the worst; `before` isn't timed.
void Measure(
    const char* what, int times, const std::function<void()>& work, const std::function<void()>& before = [] {})
{
    std::vector<double> ms;
    for (int turn = 0; turn < times; ++turn) {
        before();
        QElapsedTimer watch;
        watch.start();
        work();
        ms.push_back(double(watch.nsecsElapsed()) / 1e6);
    }
    std::ranges::sort(ms);
    std::printf("%-44s %8.1f ms, at worst %8.1f\n", what, ms[ms.size() / 2], ms.back());
}

long PeakMegabytes()
{
    QFile status(QStringLiteral("/proc/self/status"));
    const QByteArray text = status.open(QIODevice::ReadOnly) ? status.readAll() : QByteArray();
    return std::atol(text.constData() + std::min(text.indexOf("VmHWM:") + 6, text.size())) / 1024;
}

void Run(const EditSessionSetup& setup, int steps)
{
    IHostAppCB host;
    FittedView view;
    CEditMgr session(host, setup);
    DocumentState document;
    for (int index = 0; index < LayerCount; ++index) {
        const CDIBPtr pixels = CDIBFactory::GetInstance()->GetDIB(Size.width(), Size.height(), 32);
        IP_Fill(pixels, {uint8_t(20 * index), 90, 160});
        document.layers.emplace_back(pixels);
    }
    session.Open(std::move(document));
    CEditHistory& history = session.History();
    const auto settle = [&] { session.UndoCache().WaitUntilSettled(); };

    Measure("  dragging an opacity", 99, [&, value = 0]() mutable { session.Layers().SetLayerOpacity(4, ++value); });
    const auto paint = [&] {
        CRecordedStroke stroke(history);
        stroke.Live()->Put(stroke.Live()->GetOriginal({0, 0, 1500, 1000}), {500, 500});
        stroke.Commit(CUndoRedoParamChangeDIB(QString()));
        settle();
    };
    Measure(
        "  undo of a stroke of 1500 x 1000", 9, [&] { history.Undo(); }, paint);

    session.Attach(&view);
    session.Filters().BeginFilter(u"NEGATIVE");
    Measure("  preview of a filter, fitted", 20, [&] {
        session.Preview().UpdatePreview();
        session.Worker().Wait();
    });
    session.Filters().EndFilter();
    session.Attach(nullptr);

    Measure("  a filter on a whole layer", steps, [&, step = 0]() mutable {
        session.Layers().SelectLayers({step++ % LayerCount});
        session.Filters().BeginFilter(u"NEGATIVE");
        session.Filters().ApplyFilter();
        session.Worker().Wait();
    });
    const auto undo = [&] {
        history.Undo();
        session.Worker().Wait(); // it may have to be read
    };
    Measure("  its undo, after a pause", steps / 2, undo, settle);
    Measure("  its undo, with the key held", steps / 2, undo);
    Measure("  redoing all at once, on the worker", 1, [&] {
        history.Step(steps);
        session.Worker().Wait();
    });
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    const std::array filters{FilterEntry{
        u"NEGATIVE", [](IFilterCB&, int) -> std::unique_ptr<IEditFilter> { return std::make_unique<Negative>(); }}};
    std::puts("With the usual budget");
    Run({.filters = filters}, StepCount);
    std::printf("  most memory beyond the layers %ld MB\n",
        PeakMegabytes() - long(LayerCount) * Size.width() * Size.height() * 4 / (1 << 20));
    std::puts("With everything on the disk");
    Run({.filters = filters, .undoBudgetInBytes = 1}, 10);
}
