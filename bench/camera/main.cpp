// bench-camera FILE...: how long camera files take to develop, and how near the defaults come to the camera's own JPEG.
// bench-camera --demosaic FILE OUT.tif: the demosaiced values alone, to hold against `dcraw_emu -q 3 -4 -o 0 -r 1 1 1
// 1`. Peers: `dcraw_emu -h FILE` for the way into Develop, `darktable-cli FILE out.jpg` for the way to a JPEG file.
#include "bench/PictureBench.h"
#include "Common/PImage/ToQImage.h"
#include "Common/RImage/DevelopSource.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/ImageSaver.h"

#include <QCoreApplication>

#include <sys/resource.h>

using namespace orv;

namespace {

// Both reduced to 80 by 60.
double MeanDifference(const CDIBPtr& one, const CDIBPtr& other)
{
    const auto small = [](const CDIBPtr& picture) {
        return ToQImage(picture).scaled(80, 60, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    };
    return MeanDeltaE(small(one), small(other));
}

CDIBPtr Decoded(const QString& path, DecodeMode mode, int side = 0)
{
    Image image(path);
    DecodeParams params;
    params.mode = mode;
    params.width = params.height = side;
    return image.Decode(params) ? image.GetDisplayDIB() : CDIBPtr();
}

bool Measure(const QString& path)
{
    const CDIBPtr own = Decoded(path, DecodeMode::RawPreview, 640); // also starts the decoder
    QElapsedTimer timer;
    timer.start();
    Image image(path);
    const bool isLoaded = LoadDevelopSource(image).has_value();
    image.ClearPages(false);
    const qint64 sourceMs = timer.restart();
    const CDIBPtr fitted = Decoded(path, DecodeMode::Normal, 1620);
    const qint64 fittedMs = timer.restart();
    const CDIBPtr whole = Decoded(path, DecodeMode::Normal);
    QByteArray jpeg;
    if (!own || !isLoaded || !fitted || EncodeDIBToBuffer(whole, FormatId("JPG"), jpeg) != PlugInOk)
        return false;
    const qint64 jpegMs = timer.elapsed();
    std::printf("%s: source %lld ms, fitted %lld ms, JPEG %lld ms, mean Delta E %.1f\n", qPrintable(path), sourceMs,
        fittedMs, jpegMs, MeanDifference(whole, own));
    return true;
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    if (const QStringList given = QCoreApplication::arguments(); given.size() == 4 && given[1] == u"--demosaic") {
        Image image(given[2]);
        const auto source = LoadDevelopSource(image);
        return !source || SaveDIB(source->pixels, FormatId("TIFF"), given[3]) != PlugInOk;
    }
    int failures = 0;
    for (const QString& path : QCoreApplication::arguments().mid(1))
        if (!Measure(path) && ++failures)
            std::printf("%s can't be developed\n", qPrintable(path));
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    std::printf("at most %ld MB\n", usage.ru_maxrss / 1024);
    return failures;
}
