// bench-batch FOLDER: resizes and converts the JPEG files of a folder in the ways that people do, beside vips in as
// many processes as there are cores. Best of three runs; memory with all helpers. Then how fast the preview of the
// batch process follows its sliders.
// bench-batch --cancel FOLDER: only how soon a run ends that is cancelled, for a folder with tens of thousands.
#include "bench/BatchBench.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/Machine.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/Utils/PathUtils.h"
#include "Products/Mirell/Batch/Convert/CBatchFileConvertParams.h"
#include "Products/Mirell/Batch/Pipeline/RunBatch.h"
#include "Products/Mirell/Batch/Resize/CBatchResizeParams.h"
#include "Products/Mirell/BatchProcess/Profile/OutputSettings.h"
#include "Products/Mirell/BatchProcess/Run/ProcessJob.h"
#include "Products/Mirell/BatchProcess/Wizard/CBatchPreview.h"
#include "Products/Mirell/Export/CExport.h"

#include <QApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QEventLoop>
#include <QProcess>
#include <QTemporaryDir>

#include <fmt/format.h>

using namespace Qt::StringLiterals;

namespace {

struct Measured {
    double seconds = 1e9, megabytes = 0;
};

Measured Measure(const std::function<void(const QString& target)>& work)
{
    Measured best;
    for (int run = 0; run < 3; ++run) {
        const QTemporaryDir target;
        const CMemoryWatch watch(best.megabytes);
        QElapsedTimer time;
        time.start();
        work(target.path());
        best.seconds = std::min(best.seconds, double(time.nsecsElapsed()) / 1e9);
    }
    return best;
}

void Tell(const char* what, const Measured& ours, const Measured& peer)
{
    fmt::print("{:<24} {:6.2f} s {:5.0f} MB   vips {:6.2f} s   {:.2f} x\n", what, ours.seconds, ours.megabytes,
        peer.seconds, ours.seconds / peer.seconds);
}

struct Slider {
    const char* name;
    BatchOperationId operation;
    const char* key;
    double from, step;
};
constexpr Slider s_sliders[]{{"Exposure", BatchOperationId::Exposure, ".Brightness@Exposure", -1, 0.02},
    {"Saturation", BatchOperationId::Colour, ".Saturation@Saturation", -50, 1},
    {"Sharpening", BatchOperationId::Sharpness, "@Amount", 50, 1},
    {"Noise reduction", BatchOperationId::Noise, "@Amount", 0, 1},
    {"Light equaliser", BatchOperationId::LocalContrast, "@BrighteningLevel", 50, 1}};

void MeasureSliders(const DirEntryRefCountPtr& picture)
{
    CBatchPreview preview;
    QEventLoop shown;
    QObject::connect(&preview, &CBatchPreview::Rendered, &shown, [&shown](const CBatchPreview::Pictures& pictures) {
        if (!pictures.isSharp)
            shown.quit();
    });
    for (const Slider& slider : s_sliders) {
        CBatchPreview::Request request{.file = picture,
            .stage = CBatchPreview::Stage::Operation,
            .operation = slider.operation,
            .room = {620, 600}};
        auto& [isActive, values] = request.profile[slider.operation];
        isActive = true;
        if (slider.operation == BatchOperationId::Colour)
            values.Set("@CurrentTab", 8.);
        std::vector<double> times;
        for (int step = 0; step <= 100; ++step) {
            values.Set(slider.key, slider.from + step * slider.step);
            QElapsedTimer time;
            time.start();
            preview.Show(request);
            shown.exec();
            if (step > 0) // the first one decodes
                times.push_back(double(time.nsecsElapsed()) / 1e6);
        }
        std::ranges::sort(times);
        fmt::print("{:<24} {:6.0f} ms, 95 of 100 steps within {:.0f} ms\n", slider.name, times[50], times[94]);
    }
}

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    const bool onlyCancels = application.arguments().value(1) == u"--cancel";
    const QDir folder(QDir(application.arguments().value(onlyCancels ? 2 : 1)).absolutePath());
    const QStringList files = folder.entryList({u"*.jpg"_s}, QDir::Files);
    if (files.isEmpty()) {
        fmt::print("bench-batch FOLDER: a folder with JPEG files\n");
        return 1;
    }
    const QTemporaryDir home;
    CDataManager data({home.path() + u"/catalog"_s});
    data.ConnectCatalog();
    CDirRefTable pictures;
    for (const QString& file : files)
        pictures.Add(data.GetEntryForPath(folder.filePath(file)));

    const auto run = [&](const BatchJob& job) {
        Silent host;
        const BatchReport report = RunBatch(data, job, host);
        if (report.written.size() != files.size())
            fmt::print("only {} of {} were written\n", report.written.size(), files.size());
    };
    const auto peer = [&](const QString& command) {
        return Measure([&](const QString& target) {
            QProcess::execute(u"sh"_s,
                {u"-c"_s,
                    u"cd '%1' && ls *.jpg | xargs -P %2 -I{} %3"_s.arg(folder.path())
                        .arg(orv::GetProcessorCount())
                        .arg(QString(command).replace(u"TARGET"_s, target))});
        });
    };

    const auto resize = [&](const QString& target) {
        CBatchResizeParams params;
        params.type = CBatchResizeParams::ResizeType::LongEdge;
        params.longEdge.size = 2048;
        params.target.place = BatchTarget::Folder;
        params.target.folder = target;
        return params.MakeJob(pictures);
    };
    if (onlyCancels) {
        for (const int moment : {500, 2000, 5000}) {
            const QTemporaryDir target;
            const BatchJob job = resize(target.path());
            Impatient host(moment);
            const auto written = RunBatch(data, job, host).written.size();
            fmt::print("cancelled after {} ms, with {} of {} written: ends {} ms later\n", moment, written,
                files.size(), host.time.elapsed() - moment);
        }
        return 0;
    }

    const Measured thumbnails = peer(u"vipsthumbnail {} -s 2048 -o 'TARGET/%s.jpg[Q=90,optimize_coding]'"_s);
    Tell("Resize to 2048", Measure([&](const QString& target) { run(resize(target)); }), thumbnails);
    Tell("Process to 2048", Measure([&](const QString& target) {
        CBatchProfile profile;
        profile[BatchOperationId::Resize].isActive = true;
        profile[BatchOperationId::Resize]
            .values.Set("@type", 3.)
            .Set(".PixelDimensions@width", 2048.)
            .Set(".PixelDimensions@height", 2048.);
        profile.output.Set(OutputKey::Destination, double(BatchDestination::ChosenFolder))
            .Set(OutputKey::Folder, target);
        run(*MakeProcessJob(profile, pictures));
    }),
        thumbnails);
    Tell("Export at 2048", Measure([&](const QString& target) {
        CExportSettings settings;
        settings.isBesidePicture = false;
        settings.folder = target;
        settings.resizes = true;
        settings.mode = CExportSettings::LongSide;
        settings.height = 2048;
        run(CExport(pictures, {settings}).MakeJob());
    }),
        thumbnails);
    Tell("Convert in full size", Measure([&](const QString& target) {
        CBatchFileConvertParams params;
        params.target.place = BatchTarget::Folder;
        params.target.folder = target;
        run(params.MakeJob(pictures));
    }),
        peer(u"vips copy {} 'TARGET/{}[Q=90]'"_s));
    MeasureSliders(pictures[0]);
    return 0;
}
