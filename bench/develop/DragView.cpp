#include "bench/develop/DragView.h"

#include "Common/PImage/Develop/Tests/DevelopSamples.h"
#include "Common/RImage/DevelopSource.h"
#include "Common/RImage/Image.h"
#include "Common/ZozuDez/Develop/CDevelopPreview.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/CViewTabManager.h"

#include <QElapsedTimer>
#include <QEventLoop>
#include <QTimer>

#include <sys/resource.h>

using namespace orv;

namespace {

constexpr int Steps = 60, FrameMs = 16;

struct Drag {
    const char* name;
    void (*set)(CDevelopParams& params, double part); // 0 to 1
    int goalMs = 100;
};

constexpr Drag s_drags[] = {
    {"exposure", [](CDevelopParams& p, double t) { p.Exposure.Active = true, p.Exposure.Exposure = t; }, 33},
    {"white balance",
        [](CDevelopParams& p, double t) {
            p.WhiteBalance.Active = true, p.WhiteBalance.AsShot = false;
            p.WhiteBalance.Temperature = 4000 + int(t * 2000);
        },
        33},
    {"curve",
        [](CDevelopParams& p, double t) {
            p.ToneCurves.Active = true, p.ToneCurves.Curves[0].Nodes = {{0, 0}, {0.5, 0.4 + t / 5}, {1, 1}};
        },
        33},
    {"brush",
        [](CDevelopParams& p, double t) {
            if (p.TuningBrushes.Entries[1].Strokes.isEmpty() && !p.TuningBrushes.Entries[1].Mask)
                AddRamp(p.TuningBrushes);
            p.TuningBrushes.Entries[1].Exposure = t;
        },
        33},
    {"highlights", [](CDevelopParams& p, double t) { p.Exposure.Active = true, p.Exposure.HighlightRecovery = t; }},
    {"fill light", [](CDevelopParams& p, double t) { p.Exposure.Active = true, p.Exposure.FillLight = t; }},
    {"clarity", [](CDevelopParams& p, double t) { p.Exposure.Active = true, p.Exposure.ClarityStrength = t; }},
    {"dehaze", [](CDevelopParams& p, double t) { p.Exposure.Active = true, p.Exposure.Dehaze = int(t * 80); }},
    {"simple lighting",
        [](CDevelopParams& p, double t) {
            p.Lighting.Active = true, p.Lighting.UseCurves = false;
            p.Lighting.Mode = CDevelopLightingParams::Kind::Simple, p.Lighting.Simple.Shadows = t;
        }},
    {"colour bands",
        [](CDevelopParams& p, double t) {
            p.AdvancedHSL.Active = true, p.AdvancedHSL.Mode = ColorMode::Bands;
            p.AdvancedHSL.SaturationSliders[5] = int(t * 100);
        }},
    {"soft focus", [](CDevelopParams& p, double t) { p.SoftFocus.Active = true, p.SoftFocus.Strength = t; }},
    {"skin", [](CDevelopParams& p, double t) { p.SkinTune.Active = true, p.SkinTune.Smoothing = int(t * 100); }},
    {"grain", [](CDevelopParams& p, double t) { p.Style.Active = true, p.Style.GrainAmount = int(t * 100); }},
    {"vignette",
        [](CDevelopParams& p, double t) { p.PostCropVignette.Active = true, p.PostCropVignette.Strength = -t; }},
    {"sharpening", [](CDevelopParams& p, double t) { p.Sharpening.Active = true, p.Sharpening.Amount = int(t * 300); }},
    {"noise", [](CDevelopParams& p, double t) { p.NoiseReduction.Active = true, p.NoiseReduction.Luma = t; }},
    {"straighten", [](CDevelopParams& p, double t) { p.Rotation.Active = true, p.Rotation.StraightenAngle = t * 5; }},
    {"distortion",
        [](CDevelopParams& p, double t) { p.LensDistortion.Active = true, p.LensDistortion.Correction = int(t * 50); }},
    {"perspective",
        [](CDevelopParams& p, double t) { p.Perspective.Active = true, p.Perspective.Vertical = int(t * 50); }},
};

double Percentile(std::vector<double> values, double part)
{
    std::ranges::sort(values);
    return values.empty() ? 0 : values[std::min(values.size() - 1, size_t(part * double(values.size())))];
}

} // namespace

int MeasureView(const QString& path, const QString& only)
{
    QElapsedTimer timer;
    CDevelopSession session;
    CViewTabManager canvas;
    CDevelopPreview preview(session, canvas);
    canvas.resize(1920, 1080);
    canvas.show();
    const auto waitForPicture = [&preview] {
        QEventLoop loop;
        QObject::connect(&preview, &CDevelopPreview::Rendered, &loop, &QEventLoop::quit);
        QTimer::singleShot(10'000, &loop, &QEventLoop::quit);
        loop.exec();
    };

    Image(path).GetWidth(); // starts the decoder
    timer.start();
    Image image(path);
    const auto source = LoadDevelopSource(image);
    if (!source) {
        std::fprintf(stderr, "%s\n", source.error().message.c_str());
        return 1;
    }
    const qint64 loadedMs = timer.elapsed();
    session.Open({source->pixels, source->raw});
    waitForPicture();
    const qint64 firstMs = timer.elapsed();
    preview.Wait();
    std::printf("loaded %lld ms, first picture %lld ms, finished %lld ms\n", loadedMs, firstMs, timer.elapsed());
    std::printf("%-16s %6s %6s %6s %8s %8s %8s\n", "ms", "goal", "median", "95 %", "frames/s", "gap", "finished");

    for (const auto& [name, set, goalMs] : s_drags) {
        if (!QString::fromLatin1(name).contains(only))
            continue;
        const CDevelopParams before = session.GetDefaults();
        CDevelopParams params = before;
        const auto move = [&](int step) {
            set(params, double(step) / Steps);
            session.Preview(params);
        };
        std::vector<double> times;
        for (int step = 1; step <= Steps; ++step) { // each waits for its own picture
            timer.start();
            move(step);
            waitForPicture();
            if (step > 2) // the first ones prepare what the others use
                times.push_back(double(timer.nsecsElapsed()) / 1e6);
        }

        // As a hand does it: new settings come whether or not the last ones are shown.
        int frames = 0, step = 0;
        double longestGap = 0;
        QElapsedTimer sinceLast;
        const auto count = QObject::connect(&preview, &CDevelopPreview::Rendered, [&] {
            ++frames;
            longestGap = std::max(longestGap, double(sinceLast.restart()));
        });
        QEventLoop loop;
        QTimer hand;
        QObject::connect(&hand, &QTimer::timeout, [&] { ++step > Steps * 2 ? loop.quit() : move(step % Steps); });
        sinceLast.start();
        hand.start(FrameMs);
        timer.start();
        loop.exec();
        hand.stop();
        const double seconds = double(timer.elapsed()) / 1000;
        QObject::disconnect(count);
        timer.start();
        session.Commit(QString::fromLatin1(name));
        preview.Wait();
        std::printf("%-16s %6d %6.0f %6.0f %8.0f %8.0f %8lld\n", name, goalMs, Percentile(times, 0.5),
            Percentile(times, 0.95), frames / seconds, longestGap, timer.elapsed());
        session.Preview(before);
        session.Commit({});
        preview.Wait();
    }
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    std::printf("at most %ld MB\n", usage.ru_maxrss / 1024);
    return 0;
}
