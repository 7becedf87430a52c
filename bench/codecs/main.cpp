// bench-codecs PICTURE.jpg [RAW] [FILM]: opens and saves one large picture in every format, beside the usual tools.
//
// Everything runs in one go and is the best of five, warm; only the ratio counts. A tool that isn't installed is passed
// over. Other formats are made of the picture first; tools/make-camera-file makes a RAW file.
#include "Common/PImage/CDIB.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/ImageDescription.h"
#include "Common/RImage/ImageSaver.h"
#include "Common/RImage/RotateImageFile.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QProcess>
#include <QStandardPaths>
#include <QTemporaryDir>

#include <fmt/format.h>

#include <functional>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

double Measure(const std::function<bool()>& work)
{
    double best = 1e9;
    for (int run = 0; run < 5; ++run) {
        QElapsedTimer time;
        time.start();
        if (!work())
            return -1;
        best = std::min(best, double(time.nsecsElapsed()) / 1e6);
    }
    return best;
}

// The tool's output goes nowhere.
double MeasureTool(const QString& command)
{
    QStringList words = QProcess::splitCommand(command);
    const QString program = words.takeFirst();
    if (QStandardPaths::findExecutable(program).isEmpty())
        return -1;
    return Measure([&] {
        QProcess process;
        process.setStandardOutputFile(QProcess::nullDevice());
        process.setStandardErrorFile(QProcess::nullDevice());
        process.start(program, words);
        return process.waitForFinished(-1) && process.exitCode() == 0;
    });
}

void Compare(const char* what, double goal, const std::function<bool()>& ours, const QString& tool)
{
    const double time = Measure(ours), peer = MeasureTool(tool);
    const std::string name = tool.section(u' ', 0, 0).toStdString();
    if (time < 0)
        fmt::print("{:34} failed\n", what);
    else if (peer < 0)
        fmt::print("{:34} {:8.1f} ms   {} can't be run\n", what, time, name);
    else
        fmt::print("{:34} {:8.1f} ms   {:14} {:8.1f} ms   {:6.3f} of it (goal {})\n", what, time, name, peer,
            time / peer, goal);
}

bool Decode(const QString& path, int size, DecodeMode mode)
{
    const auto image = OpenImageShared(path);
    DecodeParams params;
    params.width = params.height = size;
    params.mode = mode;
    return image->DecodeInSteps(params);
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    const QStringList arguments = QCoreApplication::arguments();
    const QString jpeg = arguments.value(1), raw = arguments.value(2), film = arguments.value(3);
    const auto picture = OpenImageShared(jpeg);
    if (jpeg.isEmpty() || !picture->Decode({})) {
        fmt::print(stderr, "bench-codecs PICTURE.jpg [RAW] [FILM]\n");
        return 2;
    }
    const QTemporaryDir folder;
    const auto path = [&](const char* name) { return folder.filePath(QString::fromLatin1(name)); };
    const CDIBPtr pixels = picture->GetDisplayDIB();

    Compare(
        "thumbnail, preview in the file", 0.01, [&] { return Decode(jpeg, 160, DecodeMode::Thumbnail); },
        u"vipsthumbnail %1 -s 160 -o %2"_s.arg(jpeg, path("o.jpg")));
    // Without metadata there is no preview.
    for (const auto& [name, goal] :
        {std::pair("a.jpg", 0.6), {"a.png", 1.0}, {"a.tif", 1.0}, {"a.webp", 1.0}, {"a.heic", 1.0}}) {
        const QString file = path(name);
        QProcess::execute(u"vips"_s, {u"copy"_s, jpeg, file + (file.endsWith(u".heic") ? u""_s : u"[strip]"_s)});
        if (!QFile::exists(file)) {
            fmt::print("{} can't be made\n", name);
            continue;
        }
        Compare(
            fmt::format("thumbnail of {}", name).c_str(), goal,
            [&] { return Decode(file, 160, DecodeMode::Thumbnail); },
            u"vipsthumbnail %1 -s 160 -o %2"_s.arg(file, path("o.jpg")));
    }
    Compare(
        "whole JPEG", 1.2, [&] { return Decode(jpeg, 0, DecodeMode::Normal); }, u"djpeg "_s + jpeg);

    const QString plain = path("a.ppm");
    QProcess::execute(u"vips"_s, {u"copy"_s, jpeg, plain});
    const auto save = [&](uint32_t format, const char* name) {
        return [&, format, name] { return SaveDIB(pixels, format, path(name)) == PlugInOk; };
    };
    Compare("save as JPEG", 1.2, save(FormatId("JPG"), "s.jpg"), u"cjpeg -quality 90 "_s + plain);
    Compare("save as PNG", 0.5, save(FormatId("PNG"), "s.png"),
        u"vips copy %1 %2[compression=6]"_s.arg(plain, path("o.png")));
    Compare("save as TIFF", 1.0, save(FormatId("TIFF"), "s.tif"),
        u"vips copy %1 %2[compression=lzw]"_s.arg(plain, path("o.tif")));

    QFile::copy(jpeg, path("t.jpg"));
    QFile::setPermissions(path("t.jpg"), QFile::ReadOwner | QFile::WriteOwner);
    Compare(
        "lossless turn", 1.1, [&] { return RotateImageFile(path("t.jpg"), 90) == PlugInOk; },
        u"jpegtran -rotate 90 -copy all "_s + jpeg);

    if (!raw.isEmpty()) {
        Compare(
            "RAW preview for a screen", 0.05, [&] { return Decode(raw, 1500, DecodeMode::RawPreview); },
            u"dcraw_emu -h -T "_s + raw);
        Compare(
            "RAW preview", 0.05, [&] { return Decode(raw, 160, DecodeMode::Thumbnail); }, u"dcraw_emu -h -T "_s + raw);
        Compare(
            "RAW, half size", 1.1, [&] { return Decode(raw, 2000, DecodeMode::RawFast); }, u"dcraw_emu -h -T "_s + raw);
        Compare(
            "whole RAW", 1.1, [&] { return Decode(raw, 0, DecodeMode::Normal); }, u"dcraw_emu -T "_s + raw);
    }
    if (!film.isEmpty())
        Compare(
            "picture of a film", 0.8, [&] { return Decode(film, 160, DecodeMode::Thumbnail); },
            u"ffmpeg -y -ss 1 -i %1 -frames:v 1 -vf scale=160:-1 %2"_s.arg(film, path("o.jpg")));
    return 0;
}
