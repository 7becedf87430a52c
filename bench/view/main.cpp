// bench-view: opens a photograph in the image view, then pans and zooms it on a screen of 1920 x 1080.
//
//     xvfb-run -a -s "-screen 0 1920x1080x24" build/release/bin/bench-view PHOTO.jpg
//
// Opening is compared with `djpeg -scale 1/4` of the same run. A frame lasts from the move until the view has painted
// itself; the wish is 16 ms for 95 of 100, with 100 megapixels too.
#include "Common/RImage/View/ImageView.h"

#include <QApplication>
#include <QProcess>
#include <QTest>

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <numbers>

using Clock = std::chrono::steady_clock;
using namespace Qt::StringLiterals;

namespace {

constexpr int s_rounds = 7;
constexpr int s_frames = 300;

double Milliseconds(Clock::time_point since)
{
    return std::chrono::duration<double, std::milli>(Clock::now() - since).count();
}

double Median(std::vector<double> values)
{
    std::ranges::sort(values);
    return values[values.size() / 2];
}

template<typename Move>
void MeasureFrames(const char* what, orv::ImageView& view, Move move)
{
    std::vector<double> frames;
    for (int frame = 0; frame < s_frames; ++frame) {
        const auto start = Clock::now();
        move(frame);
        view.repaint();
        frames.push_back(Milliseconds(start));
        QTest::qWait(std::max(0, 16 - int(frames.back())));
    }
    std::ranges::sort(frames);
    fmt::print("{:<10} p50 {:5.1f}  p95 {:5.1f}  max {:5.1f} ms\n", what, frames[s_frames / 2],
        frames[s_frames * 95 / 100], frames.back());
}

} // namespace

int main(int argc, char** argv)
{
    QApplication application(argc, argv);
    if (argc != 2) {
        fmt::print(stderr, "bench-view PHOTO.jpg\n");
        return 2;
    }
    const QString path = QString::fromLocal8Bit(argv[1]);
    orv::ImageView view;
    view.resize(1920, 1080);
    view.show();
    const auto open = [&] {
        const auto start = Clock::now();
        view.SetImage(orv::OpenImageShared(path));
        while (!view.GetPage().isComplete)
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        view.repaint();
        return Milliseconds(start);
    };
    open(); // the decoder's process has started

    std::vector<double> ours, peer;
    for (int round = 0; round < s_rounds; ++round) {
        ours.push_back(open());
        const auto start = Clock::now();
        QProcess::execute(u"djpeg"_s, {u"-scale"_s, u"1/4"_s, u"-outfile"_s, u"/dev/null"_s, path});
        peer.push_back(Milliseconds(start));
    }
    fmt::print("{} x {}: sharp after {:.0f} ms, djpeg {:.0f} ms, ratio {:.2f}\n", view.GetPage().nativeSize.width(),
        view.GetPage().nativeSize.height(), Median(ours), Median(peer), Median(ours) / Median(peer));

    view.SetZoom(1);
    if (!QTest::qWaitFor(
            [&] { return view.GetPage().isComplete && view.GetPage().dib->GetSize() == view.GetPage().nativeSize; },
            30'000))
        fmt::print("not all pixels are kept\n");
    MeasureFrames("panning", view, [&](int frame) {
        view.ScrollBy({frame / 100 % 2 ? -23 : 23, frame / 50 % 2 ? -17 : 17});
    });
    MeasureFrames("zooming", view,
        [&](int frame) { view.SetZoom(std::exp(std::sin(frame * 2 * std::numbers::pi / s_frames) * 1.2 - 0.5)); });
    return 0;
}
