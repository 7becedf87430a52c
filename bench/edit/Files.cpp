// Saving, opening and flattening, beside GIMP with the same layers.
// Goals: half its time and size for saving, no more than its time for opening, a fifth for flattening.
#include "bench/edit/Bench.h"
#include "Common/LayerEngine/CEMLayerRenderer.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/RImage/ImageSaver.h"
#include "Common/RImage/LayeredFile.h"

#include <QProcess>

using namespace orv;
using namespace Qt::StringLiterals;

namespace bench {

namespace {

QString GimpScriptFor(const DocumentState& document, const QString& folder)
{
    const std::map<BlendMode, QString> modes{{BlendMode::Normal, u"NORMAL"_s}, {BlendMode::Multiply, u"MULTIPLY"_s},
        {BlendMode::Screen, u"SCREEN"_s}, {BlendMode::Overlay, u"OVERLAY"_s}, {BlendMode::SoftLight, u"SOFTLIGHT"_s}};
    auto load = [&, number = 0](const CDIBPtr& pixels) mutable {
        const QString path = u"%1/%2.png"_s.arg(folder).arg(++number);
        SaveDIB(pixels, FormatId("PNG"), path);
        return u"(car (gimp-file-load-layer 1 image \"%1\"))"_s.arg(path);
    };
    QString script
        = u"(define image (car (gimp-image-new %1 %2 RGB))) (gimp-image-undo-disable image)"_s.arg(Canvas.width())
              .arg(Canvas.height());
    for (const CEMLayer& layer : document.layers) {
        script += u"(define layer %1) (gimp-image-insert-layer image layer 0 0) (gimp-layer-add-alpha layer)"
                  "(gimp-layer-set-mode layer LAYER-MODE-%2) (gimp-layer-set-opacity layer %3)"_s
                      .arg(load(layer.GetImage()), modes.at(layer.GetProperties().blendMode))
                      .arg(layer.GetProperties().opacity);
        if (layer.HasMask())
            script
                += u"(define mask %1) (gimp-image-insert-layer image mask 0 0)"
                   "(gimp-layer-add-mask layer (car (gimp-layer-create-mask mask ADD-MASK-COPY))) (gimp-image-remove-layer image mask)"_s
                       .arg(load(layer.GetMask()));
    }
    return script
        + u"(gimp-message \"@\") (gimp-xcf-save 0 image layer \"%1\" \"%1\") (gimp-message \"@\") (gimp-image-delete "
          u"image)"
          "(gimp-message \"@\") (define again (car (gimp-xcf-load 0 \"%1\" \"%1\"))) (gimp-message \"@\")"
          "(gimp-message \"@\") (gimp-image-flatten again) (gimp-message \"@\") (gimp-quit 1)"_s.arg(
              folder + u"/peer.xcf"_s);
}

// From each of its marks to the next.
std::vector<double> TimesOfGimp(const QString& script)
{
    QProcess gimp;
    gimp.setProcessChannelMode(QProcess::MergedChannels);
    gimp.start(
        u"gimp"_s, {u"-i"_s, u"-d"_s, u"-f"_s, u"-b"_s, u"(begin %1)"_s.arg(script), u"-b"_s, u"(gimp-quit 1)"_s});
    QElapsedTimer clock;
    clock.start();
    std::vector<double> marks, times;
    while (gimp.waitForReadyRead(600'000))
        marks.insert(marks.end(), size_t(gimp.readAll().count('@')), double(clock.elapsed()));
    gimp.waitForFinished();
    for (size_t i = 0; i + 1 < marks.size(); i += 2)
        times.push_back(marks[i + 1] - marks[i]);
    return times;
}

} // namespace

void BenchFiles(const DocumentState& document, const QString& folder, bool withPeer)
{
    const QString path = folder + u"/ours.orvc"_s;
    const double saving = Milliseconds([&] {
        if (SaveLayeredFile(document, path) != PlugInOk)
            qFatal("not saved");
    });
    PrintMemory("after saving", document);
    const double flattening = Milliseconds([&] { (void)FlattenDocument(document); });
    const QSize fitted = Canvas.scaled(View, Qt::KeepAspectRatio);
    CEMLayerRenderer renderer(std::make_shared<CEMMultiLayerManager>());
    const double opening = Milliseconds([&] {
        renderer.GetLayerManager()->SetState(LoadLayeredFile(path).value().document);
        (void)renderer.RenderViewRegion(fitted, {{}, fitted});
    });
    renderer.SetLayerManager({});

    std::vector<double> peer = withPeer ? TimesOfGimp(GimpScriptFor(document, folder)) : std::vector<double>();
    peer.resize(3, NAN);
    const auto print = [](const char* what, double ours, double theirs) {
        std::printf("%-58s %7.0f, GIMP %7.0f: %.2f\n", what, ours, theirs, ours / theirs);
    };
    print("saving, with the flattened picture and fsync, ms", saving, peer[0]);
    print(
        "the file, MB", double(QFileInfo(path).size()) / 1e6, double(QFileInfo(folder + u"/peer.xcf"_s).size()) / 1e6);
    print("opening, with the first frame, ms", opening, peer[1]);
    print("flattening, ms", flattening, peer[2]);
}

} // namespace bench
