// The view under a hand that moves sixty times a second: from each move until the window has painted its result.
// Goals: 95 of 100 frames within 16 ms, and sharp within 150 ms of the last move.
#include "bench/edit/Bench.h"
#include "Common/LayerEngine/CLiveStroke.h"
#include "Common/LayerEngine/CSelection.h"
#include "Common/PImage/Adjustments/AdjustmentKinds.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Tests/AdjustmentSamples.h"
#include "Common/ZozuDez/View/CEditDIBView.h"

#include <QApplication>
#include <QThread>

using namespace orv;

namespace bench {

namespace {

constexpr int Moves = 100;
constexpr double MoveMs = 1000.0 / 60;

class CTimedView : public CEditDIBView {
public:
    CTimedView()
    {
        connect(this, &CLayerView::FrameShown, this, [this] { m_hasNewPixels = true; });
    }

    // A pan or a zoom is answered by what is there; a change of the document needs new pixels.
    enum class Answer { AnyPaint, NewPixels };

    void Drag(const char* what, Answer answer, const std::function<void(int move)>& move)
    {
        FinishDrawing();
        Spin([] { return false; }, 250);
        std::vector<double> times;
        QElapsedTimer sinceMove;
        for (int i = 0; i < Moves; ++i) {
            Spin([&] { return !sinceMove.isValid() || double(sinceMove.nsecsElapsed()) / 1e6 >= MoveMs; });
            sinceMove.start();
            m_hasNewPixels = answer == Answer::AnyPaint;
            m_hasAnswered = false;
            times.push_back(Milliseconds([&] {
                move(i);
                Spin([this] { return m_hasAnswered; });
            }));
        }
        Spin([this] { return IsSharp(); });
        QApplication::processEvents();
        std::ranges::sort(times);
        std::printf("%-58s %7.1f ms, 95 %% within %7.1f; sharp after %4lld\n", what, times[times.size() / 2],
            times[times.size() * 95 / 100], sinceMove.elapsed());
    }

protected:
    void paintEvent(QPaintEvent* event) override
    {
        CEditDIBView::paintEvent(event);
        m_hasAnswered = m_hasNewPixels;
    }

private:
    static void Spin(const std::function<bool()>& until, int mostMs = 5000)
    {
        for (const QDeadlineTimer deadline(mostMs); !until() && !deadline.hasExpired(); QThread::usleep(100))
            QApplication::processEvents();
    }

    bool m_hasNewPixels = false, m_hasAnswered = false;
};

// Goals: a colour under four others 33 ms, and each of the kinds that look at their surroundings complete in 200 ms.
void DragAdjustments(CTimedView& view, CEMMultiLayerManager& document, double fitted)
{
    using enum AdjustmentType;
    const DocumentState before = document.GetState();
    const auto drag = [&](const char* what, AdjustmentType type, int index) {
        document.SelectLayerByIndex(document.InsertAdjustmentLayer(MakeSampleAdjustment(type, 0.2F), index));
        view.Drag(what, CTimedView::Answer::NewPixels, [&](int move) {
            document.SetAdjustmentLayerSettings(index, MakeSampleAdjustment(type, 0.2F + 0.6F * float(move) / Moves));
        });
    };
    for (const double zoom : {fitted, 1.0}) {
        std::printf("Adjustment layers on top, at %.0f %%\n", zoom * 100);
        view.SetZoom(zoom);
        const int top = document.GetLayerCount();
        for (const auto& [name, type] : std::initializer_list<std::pair<const char*, AdjustmentType>>{
                 {"  clarity", Clarity}, {"  lighting", LowLight}, {"  dehaze", Dehaze}, {"  skin tune", SkinTune},
                 {"  blur", Blur}, {"  denoise", Denoise}}) {
            drag(name, type, top);
            document.DeleteLayer(top);
        }
        for (const AdjustmentType type : {Curves, HSL, Vibrance, ColorBalance})
            document.InsertAdjustmentLayer(MakeSampleAdjustment(type, 0.7F), document.GetLayerCount());
        drag("  exposure above four other colours", Exposure, document.GetLayerCount());
        document.SetState(before);
    }
}

} // namespace

void BenchView(const std::shared_ptr<CEMMultiLayerManager>& document)
{
    using enum CTimedView::Answer;
    const DocumentState before = document->GetState();
    CTimedView view;
    view.resize(View);
    view.SetDocument(document);
    std::printf("%-58s %7.1f ms\n", "The view: its first picture", Milliseconds([&] {
        view.show();
        QApplication::processEvents();
    }));

    const double fitted = view.GetZoom();
    for (const double zoom : {fitted, 0.5, 1.0}) {
        std::printf("In the view at %.0f %%\n", zoom * 100);
        view.SetZoom(zoom);
        view.CentreOnImagePoint(view.GetImageRect().center());
        const auto paint = [&](const char* what) {
            CLiveStroke stroke(document, 4, EditTarget::Image);
            view.Drag(what, NewPixels, [&](int move) {
                const QRect dab(2100 + move * 15, 1500 + move * 6, 300, 300);
                const CDIBPtr patch = stroke.GetOriginal(dab);
                IP_Fill(patch, {0, 0, 255});
                stroke.Put(patch, dab.topLeft());
            });
        };
        paint("  painting on the fifth layer");
        auto clarity = std::make_shared<CAdjustmentLayerClaritySettings>();
        clarity->m_clarity = 50;
        document->InsertAdjustmentLayer(clarity, 5);
        paint("  the same beneath a clarity, which reaches far");
        document->DeleteLayer(5);
        view.Drag("  its opacity", NewPixels, [&](int move) { document->SetLayerOpacity(4, 1 + move % 99); });
        if (zoom != fitted)
            view.Drag(
                "  panning", AnyPaint, [&](int move) { view.ScrollBy(QPointF(10, 6) * (move < Moves / 2 ? 1 : -1)); });

        const auto curve = [](int move) {
            auto settings = std::make_shared<CAdjustmentLayerCurvesSettings>();
            for (auto& table : settings->m_tables)
                for (float& value : table)
                    value = std::pow(value, 0.5F + float(move) / Moves);
            return settings;
        };
        document->SelectLayerByIndex(document->InsertAdjustmentLayer(curve(-1), 5));
        view.Drag(
            "  a curve above it", NewPixels, [&](int move) { document->SetAdjustmentLayerSettings(5, curve(move)); });
        document->DeleteLayer(5);
    }

    DragAdjustments(view, *document, fitted);

    const auto selection = std::make_shared<CSelection>(Canvas);
    selection->ApplyShape({2000, 1400, 2000, 1200}, SelectionMode::New, SelectionShape::Ellipse);
    view.SetSelection(selection);
    view.Drag("  panning with a selection", AnyPaint,
        [&](int move) { view.ScrollBy(QPointF(10, 6) * (move < Moves / 2 ? 1 : -1)); });
    view.SetSelection({});
    view.Drag(
        "Zooming out from 100 %", AnyPaint, [&](int move) { view.SetZoom(std::pow(fitted, (move + 1.0) / Moves)); });
    view.Drag("Zooming in to 80 %", AnyPaint,
        [&](int move) { view.SetZoom(fitted * std::pow(0.8 / fitted, (move + 1.0) / Moves)); });
    document->SetState(before);
}

} // namespace bench
