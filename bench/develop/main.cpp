// Times the develop engine on 24 megapixels, and shows what its settings do.
//
//   taskset -c 0-3 bench-develop PHOTO [NAME]  exposure dragged with each setting, fitted and at 100 %; an export
//   bench-develop FILE --view [NAME]           the canvas of Develop with a RAW file, while one slider after the other
//                                              is dragged
//   bench-develop FILE --agree                 how far the screen's preview and a part at 100 % are from the export
//   bench-develop PHOTO --sheets FOLDER        contact sheets: all settings, as JPEG and as RAW, and the installed
//   presets
#include "bench/develop/DragView.h"
#include "bench/PictureBench.h"
#include "Common/PImage/Develop/CDevelopProcessor.h"
#include "Common/PImage/Develop/Tests/DevelopSamples.h"
#include "Common/Presets/CDevelopPreset.h"
#include "Common/Presets/CORVPresetManager.h"
#include "Common/RImage/DevelopSource.h"
#include "Common/RImage/Image.h"

#include <QApplication>
#include <QTemporaryDir>

#include <sys/resource.h>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr QSize Whole(6000, 4000);

// The median while the exposure is dragged with these settings in force.
double DraggingMs(CDevelopProcessor& processor, const CDIBPtr& source, CDevelopParams params)
{
    std::array<double, 7> times;
    params.Exposure.Active = true;
    for (double& time : times) {
        params.Exposure.Exposure += 0.05;
        time = Milliseconds([&] { (void)processor.Render(source, params); });
    }
    std::ranges::sort(times);
    return times[times.size() / 2];
}

void PrintTimes(const QImage& photo, const QString& only)
{
    const CDIBPtr source = Photograph(photo.scaled(Whole, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    const DevelopRenderSettings file{.raw = MakeCamera(), .format = FormatBGR24};
    const double exportMs = Milliseconds(
        [&] { (void)ApplyDevelopProcessing(source, CDevelopParams(CDevelopParams::Defaults::Raw), file); });
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    std::printf("export with the RAW defaults: %.0f ms, %ld MB\n%-22s %8s %8s %8s\n", exportMs, usage.ru_maxrss / 1024,
        "ms", "fitted", "100 %", "export");

    DevelopRenderSettings view{.raw = file.raw, .format = FormatBGRA32, .keepsStages = true, .statistics = true};
    CDevelopProcessor fitted, zoomed;
    view.rect = {2000, 1500, 1920, 1080};
    zoomed.SetRenderSettings(view);
    view.rect = {};
    view.scale = 0.27;
    fitted.SetRenderSettings(view);
    for (const DevelopSample& sample : GetDevelopSamples()) {
        if (!QString::fromLatin1(sample.name).contains(only))
            continue;
        CDevelopParams params;
        sample.set(params);
        std::printf("%-22s %8.0f %8.0f %8.0f\n", sample.name, DraggingMs(fitted, source, params),
            DraggingMs(zoomed, source, params),
            Milliseconds([&] { (void)ApplyDevelopProcessing(source, params, file); }));
    }
}

bool SaveSheets(const QImage& photo, const QDir& folder)
{
    const QImage scene = photo.scaled(1280, 1280, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    const QTemporaryDir presets;
    CORVPresetManager manager(presets.path());
    CDevelopPreset::RegisterClasses(manager);
    for (const bool isRaw : {false, true}) {
        const CDIBPtr source = isRaw ? Photograph(scene) : FromQImage(scene);
        Cells cells;
        const auto add = [&](const QString& title, const auto& set) {
            CDevelopParams params;
            set(params);
            const CDIBPtr developed = ApplyDevelopProcessing(
                source, params, {.raw = isRaw ? MakeCamera() : nullptr, .format = FormatBGR24});
            cells.emplace_back(
                title, ToQImage(developed).scaled(scene.size() / 4, Qt::KeepAspectRatio, Qt::SmoothTransformation));
        };
        add(u"Original"_s, [](CDevelopParams&) {});
        for (const DevelopSample& sample : GetDevelopSamples())
            add(QString::fromLatin1(sample.name), sample.set);
        for (const PresetPtr& preset : manager.GetPresets(CORVPreset::PRESET_DEVELOP_GLOBAL))
            add(preset->GetName(),
                [&](CDevelopParams& params) { static_cast<CDevelopPreset&>(*preset).ApplyTo(params); });
        const QString name = folder.filePath(isRaw ? u"raw-%1.jpg"_s : u"jpeg-%1.jpg"_s);
        if (!SaveSheet({cells.begin(), cells.begin() + 30}, 6, name.arg(1))
            || !SaveSheet({cells.begin() + 30, cells.end()}, 6, name.arg(2)))
            return false;
    }
    return true;
}

int CompareViews(const QString& path)
{
    Image image(path);
    const auto source = LoadDevelopSource(image);
    if (!source) {
        std::fprintf(stderr, "%s\n", source.error().message.c_str());
        return 1;
    }
    const bool isRaw = bool(source->raw);
    const CDevelopParams defaults(isRaw ? CDevelopParams::Defaults::Raw : CDevelopParams::Defaults::Plain);
    const auto render = [&](const CDevelopParams& params, DevelopRenderSettings settings) {
        settings.raw = source->raw;
        settings.format = FormatBGR24;
        return ToQImage(ApplyDevelopProcessing(source->pixels, params, settings));
    };
    std::printf("%-22s %8s %8s\n", "mean Delta E", "preview", "100 %");
    const auto compare = [&](const char* name, const CDevelopParams& params) {
        const QImage whole = render(params, {}),
                     fitted = render(params, {.scale = 1000.0 / source->pixels->GetWidth()});
        const QRect part(whole.width() / 3, whole.height() / 3, 500, 400);
        std::printf("%-22s %8.1f %8.1f\n", name,
            MeanDeltaE(fitted, whole.scaled(fitted.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation)),
            MeanDeltaE(render(params, {.rect = part}), whole.copy(part)));
    };
    compare("defaults", defaults);
    CDevelopParams all = defaults;
    for (const DevelopSample& sample : GetDevelopSamples()) {
        CDevelopParams params = defaults;
        sample.set(params);
        compare(sample.name, params);
        if (!params.Style.GrainAmount) // which has another pattern at each size
            sample.set(all);
    }
    compare("all but the grain", all);
    return 0;
}

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    const QStringList arguments = QCoreApplication::arguments();
    if (arguments.value(2) == u"--view")
        return MeasureView(arguments[1], arguments.value(3));
    if (arguments.value(2) == u"--agree")
        return CompareViews(arguments[1]);
    const QImage photo(arguments.value(1));
    if (photo.isNull()) {
        std::fputs("bench-develop PHOTO [NAME | --sheets FOLDER | --view [NAME] | --agree]\n", stderr);
        return 2;
    }
    if (arguments.value(2) == u"--sheets")
        return SaveSheets(photo, QDir(arguments.value(3))) ? 0 : 1;
    PrintTimes(photo, arguments.value(2));
}
