// bench-output FIGURE FOLDER: what leaves the program, made of the JPEG files of a folder, beside a tool that makes
// something similar. The better of three runs; memory with all helpers. Without FIGURE: all of them.
// bench-output preview FOLDER: the print dialog's page, first with the catalog's thumbnails, then under a slider.
// bench-output --keep TARGET STYLE FOLDER: only an album, in the style of this folder's name, to be looked at.
#include "bench/BatchBench.h"
#include "bench/PictureBench.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Machine.h"
#include "Common/Settings/CColorMgtOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/PathUtils.h"
#include "Products/Mirell/CreationWizards/AlbumGenerator/Generator/CAlbumGenerator.h"
#include "Products/Mirell/CreationWizards/Pdf/BuildPdf.h"
#include "Products/Mirell/Print/Preview/CPrintPreview.h"
#include "Products/Mirell/Print/Run/PrintRun.h"

#include <QApplication>
#include <QDir>
#include <QEventLoop>
#include <QProcess>
#include <QTemporaryDir>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

struct Input {
    QDir folder;
    QStringList files;
    CDirRefTable pictures;
};

// Makes an album; empty when it worked, else why not.
QString MakeAlbum(const Input& input, const QString& style, const QString& target, bool forPeer)
{
    const QString folder = orv::GetProgramFolder() + u"/AlbumGenerator"_s;
    const auto loaded = album::CStyle::Load(folder + u"/Styles/"_s + style);
    if (!loaded)
        return QString::fromStdString(loaded.error().message);
    album::AlbumOrder order{.style = *loaded, .settings = {}, .pictures = input.pictures};
    order.settings.SetDefaults(target, folder + u"/SampleLogo.gif"_s, *loaded);
    if (forPeer) {
        order.settings.squareThumbnails = order.settings.includeFullSizeImages = false;
        order.settings.imageWidth = order.settings.imageHeight = 1600;
        order.settings.thumbnailWidth = order.settings.thumbnailHeight = 400;
    }
    for (const QString& file : input.files)
        order.names << orv::ReplaceFileExtension(file, {});
    const album::AlbumResult made
        = album::CAlbumGenerator(std::move(order)).Generate([](album::AlbumStep, double) { return true; });
    return made.failure + made.pictures.join(u' ');
}

void MakeSheet(const Input& input, const QString& target)
{
    PrintSetup setup{.format = PrintFormat::OutputContactSheet, .sheet = ContactSheetSettings::ForFiles()};
    setup.sheet.columns = 4;
    setup.sheet.rows = 6;
    setup.sheet.outputWidth = 4 * 480;
    setup.sheet.outputHeight = 6 * 480;
    setup.sheet.outputFile = target + u"/sheet.jpg"_s;
    CPrintImages images;
    for (const DirEntryRefCountPtr& picture : input.pictures)
        images.push_back(std::make_shared<CPrintImage>(picture));
    struct Host final : IBatchHost {
    } host;
    if (const auto written = WriteSheetFiles(CPrintPages(setup, images), {}, host); !written)
        fmt::print("{}\n", written.error().message);
}

struct Figure {
    const char* name;
    double goal; // of the peer's time
    std::function<void(const Input& input, const QString& target)> ours;
    const char* peer; // for the shell, in the pictures' folder; CORES and TARGET are filled in
};

const Figure s_figures[]{
    {"album", 0.75,
        [](const Input& input, const QString& target) {
            if (const QString failure = MakeAlbum(input, u"Grid"_s, target, true); !failure.isEmpty())
                fmt::print("{}\n", failure.toStdString());
        },
        "ls *.jpg | xargs -P CORES -I{} sh -c 'vipsthumbnail \"{}\" -s 1600 -o TARGET/%s-large.jpg; "
        "vipsthumbnail \"{}\" -s 400 -o TARGET/%s-small.jpg'"},
    {"pdf", 1.25,
        [](const Input& input, const QString& target) {
            const PDFOrder order{
                .kind = PDFKind::Single, .pictures = input.pictures, .output = target + u"/pictures.pdf"_s};
            if (const auto built = BuildPdf(order, [](int, double) { return true; }); !built)
                fmt::print("{}\n", built.error().message);
        },
        "ls *.jpg | xargs -P CORES -I{} vips copy {} TARGET/{}"},
    {"sheet", 0.4, MakeSheet, "montage -define jpeg:size=1000x1000 -tile 4x6 -geometry 480x480 *.jpg TARGET/sheet.jpg"},
};

void Measure(const Figure& figure, const Input& input)
{
    double ours = 1e9, peer = 1e9, megabytes = 0;
    const auto run = [](double& best, const std::function<void(const QString& target)>& work) {
        const QTemporaryDir target;
        QElapsedTimer time;
        time.start();
        work(target.path());
        best = std::min(best, double(time.nsecsElapsed()) / 1e9);
    };
    const QString command
        = QString::fromLatin1(figure.peer).replace(u"CORES"_s, QString::number(orv::GetProcessorCount()));
    for (int i = 0; i < 3; ++i) { // in turn: both meet the same load
        {
            const CMemoryWatch watch(megabytes);
            run(ours, [&](const QString& target) { figure.ours(input, target); });
        }
        run(peer, [&](const QString& target) {
            QProcess shell;
            shell.setWorkingDirectory(input.folder.path());
            shell.start(u"sh"_s, {u"-c"_s, QString(command).replace(u"TARGET"_s, target)});
            shell.waitForFinished(-1);
        });
    }
    fmt::print("{:<12} {:6.2f} s {:5.0f} MB   peer {:6.2f} s   {:.2f} x (goal {})\n", figure.name, ours, megabytes,
        peer, ours / peer, figure.goal);
}

// Until the page that `change` leads to is drawn for the first time.
double TimePage(CPrintPreview& preview, const PrintSetup& setup)
{
    QEventLoop loop;
    QObject::connect(&preview, &CPrintPreview::LaidOut, &loop, &QEventLoop::quit);
    return orv::Milliseconds([&] {
        preview.Show(setup, 1);
        loop.exec();
    });
}

void MeasurePreview(const CDirRefTable& pictures, orv::COptions& options)
{
    constexpr int Steps = 100, Rest = 2000;
    PrintSetup sheet{.format = PrintFormat::OutputContactSheet, .sheet = {}};
    sheet.sheet.columns = 5;
    sheet.sheet.rows = 6;
    for (const auto& [name, setup] : {std::pair("one picture", PrintSetup()), std::pair("30 on a sheet", sheet)}) {
        CPrintImages images;
        for (const DirEntryRefCountPtr& picture : pictures)
            images.push_back(std::make_shared<CPrintImage>(picture));
        CPrintPreview preview(std::move(images), options.Get<orv::CColorMgtOptions>());
        preview.resize(1100, 950);
        const double first = TimePage(preview, setup);
        QEventLoop rest; // the sharp pictures arrive
        QTimer::singleShot(Rest, &rest, &QEventLoop::quit);
        rest.exec();
        std::vector<double> times;
        PrintSetup changed = setup;
        for (int i = 1; i <= Steps; ++i) {
            changed.adjustments.exposure = i % 60;
            changed.adjustments.contrast = 10;
            times.push_back(TimePage(preview, changed));
        }
        std::ranges::sort(times);
        fmt::print(
            "{:<14} first page of {} pictures {:4.0f} ms (goal 500)   under a slider {:3.0f} ms, 95 of 100 within "
            "{:3.0f} ms (goal 33)\n",
            name, pictures.GetCount(), first, times[Steps / 2], times[Steps * 95 / 100]);
    }
}

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    const QStringList arguments = application.arguments();
    Input input{QDir(QDir(arguments.last()).absolutePath()), {}, {}};
    input.files = input.folder.entryList({u"*.jpg"_s}, QDir::Files);
    if (arguments.size() < 2 || input.files.isEmpty()) {
        fmt::print("bench-output [FIGURE] FOLDER: a folder with JPEG files\n");
        return 1;
    }
    const QTemporaryDir home;
    const QString catalog = home.path() + u"/catalog"_s;
    const bool isPreview = arguments.value(1) == u"preview";
    if (isPreview)
        QProcess::execute(orv::GetProgramFolder() + u"/cataloger"_s, {catalog, u"add"_s, input.folder.path()});
    CDataManager data({catalog});
    data.ConnectCatalog();
    for (const QString& file : input.files)
        input.pictures.Add(data.GetEntryForPath(input.folder.filePath(file)));

    if (isPreview) {
        qputenv("XDG_CONFIG_HOME", home.path().toUtf8());
        orv::COptions options;
        MeasurePreview(input.pictures, options);
        return 0;
    }
    if (arguments.value(1) == u"--keep") {
        const QString failure = MakeAlbum(input, arguments.value(3), QDir(arguments.value(2)).absolutePath(), false);
        fmt::print("{}\n", failure.toStdString());
        return failure.isEmpty() ? 0 : 1;
    }
    for (const Figure& figure : s_figures)
        if (arguments.size() == 2 || arguments[1] == QLatin1String(figure.name))
            Measure(figure, input);
    return 0;
}
