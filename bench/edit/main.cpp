// bench-edit [--no-gimp] [--view] [--pictures FOLDER] PHOTOGRAPH...: ten layers of 24 megapixels, drawn, saved and
// opened. The photographs are enlarged and used in turn. The goals are for four cores: taskset -c 0-3.
#include "bench/edit/Bench.h"
#include "Common/LayerEngine/BlankPixels.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Scaling.h"
#include "Common/PImage/ToQImage.h"
#include "Common/RImage/Image.h"

#include <QApplication>
#include <QCommandLineParser>
#include <QTemporaryDir>

using namespace orv;
using namespace Qt::StringLiterals;

namespace bench {

std::shared_ptr<CEMMultiLayerManager> MakeDocument(const QStringList& photographs, const QString& folder)
{
    using enum BlendMode;
    constexpr std::array modes{Normal, Multiply, Normal, Screen, Normal, Overlay, Normal, SoftLight, Normal, Normal};
    constexpr std::array opacities{100, 40, 100, 50, 60, 50, 100, 60, 20, 100};
    auto document = std::make_shared<CEMMultiLayerManager>(folder);
    for (int index = 0; index < 10; ++index) {
        Image image(photographs[index % photographs.size()]);
        if (!image.Decode({}))
            qFatal("%s", qPrintable(image.GetErrorText()));
        document->InsertLayer(IP_ConvertToAlphaFormat(IP_Resample(image.GetDisplayDIB(), Canvas)), index);
        document->SetLayerBlendMode(index, modes[size_t(index)]);
        document->SetLayerOpacity(index, opacities[size_t(index)]);
    }
    for (const auto& [index, middle] : {std::pair(2, QPointF(1200, 1200)), {6, {4700, 1300}}, {9, {3000, 2900}}}) {
        QImage mask(Canvas, QImage::Format_Grayscale8);
        QRadialGradient fade(middle, 1500);
        fade.setStops({{0.5, Qt::white}, {1, Qt::black}});
        QPainter(&mask).fillRect(mask.rect(), fade);
        document->SetLayerMask(index, FromQImage(mask), false);
    }
    document->SelectLayerByIndex(4);
    return document;
}

void TimeFrames(const char* what, int count, const std::function<void(int frame)>& draw)
{
    std::vector<double> times;
    const std::clock_t start = std::clock();
    for (int frame = 0; frame < count; ++frame)
        times.push_back(Milliseconds([&] { draw(frame); }));
    std::ranges::sort(times);
    std::printf("%-58s %7.1f ms, 95 %% within %7.1f; all cores %7.1f\n", what, times[times.size() / 2],
        times[times.size() * 95 / 100], double(std::clock() - start) * 1000 / CLOCKS_PER_SEC / count);
}

void PrintMemory(const char* when, const DocumentState& document)
{
    size_t own = 0;
    for (const CEMLayer& layer : document.layers)
        for (const CDIBPtr& pixels : {layer.GetImage(), layer.GetMask()})
            own += pixels && !WhichBlank(pixels) ? pixels->GetImageBytes() : 0;
    QFile status(u"/proc/self/status"_s);
    const QString text = status.open(QIODevice::ReadOnly) ? QString::fromLatin1(status.readAll()) : QString();
    const auto beyond = [&](const QString& key) {
        return text.section(key, 1).simplified().section(u' ', 0, 0).toInt() / 1024 - int(own >> 20);
    };
    std::printf("%-58s layers and masks %zu MB + %d MB, at most + %d MB\n", when, own >> 20, beyond(u"VmRSS:"_s),
        beyond(u"VmHWM:"_s));
}

} // namespace bench

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    QCommandLineParser parser;
    parser.addOptions({{u"view"_s, u"Only the view"_s}, {u"no-gimp"_s, u"Without the peer"_s},
        {u"pictures"_s, u"Where to put what was drawn"_s, u"folder"_s}});
    parser.process(application);
    if (parser.positionalArguments().isEmpty())
        parser.showHelp(1);
    std::setvbuf(stdout, nullptr, _IOLBF, 0);

    const QTemporaryDir folder;
    const auto document = bench::MakeDocument(parser.positionalArguments(), folder.path());
    bench::BenchView(document);
    if (parser.isSet(u"view"_s))
        return 0;
    bench::BenchDrawing(document, parser.value(u"pictures"_s));
    bench::BenchFiles(document->GetState(), folder.path(), !parser.isSet(u"no-gimp"_s));
}
