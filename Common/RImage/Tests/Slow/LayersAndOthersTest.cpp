// What other programs make of our layers.
#include "Common/LayerEngine/Tests/TestLayers.h"
#include "Common/RImage/LayeredFile.h"
#include "Common/RImage/SaveImageAs.h"

#include <QProcess>
#include <QRandomGenerator>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

QString OutputOf(const QString& program, const QStringList& arguments)
{
    QProcess process;
    process.setProcessChannelMode(QProcess::MergedChannels);
    process.start(program, arguments);
    return process.waitForFinished(200'000) ? QString::fromUtf8(process.readAll()).trimmed() : u"didn't run"_s;
}

// Colours that Cairo's premultiplied bytes hold exactly: alphas are fifths, channels multiples of five.
QImage Noise(quint32 seed)
{
    QRandomGenerator dice(seed);
    QImage picture(96, 96, QImage::Format_ARGB32);
    const auto channel = [&] { return dice.bounded(52) * 5; };
    for (int i = 0; i < 96 * 96; ++i)
        picture.setPixel(i % 96, i / 96, qRgba(channel(), channel(), channel(), dice.bounded(6) * 51));
    return picture;
}

TEST(LayersAndOthers, CairoAgreesOnTheBlendModes)
{
    using enum BlendMode;
    const std::pair<BlendMode, const char*> modes[] = {{Normal, "OVER"}, {Screen, "SCREEN"}, {Multiply, "MULTIPLY"},
        {Overlay, "OVERLAY"}, {Difference, "DIFFERENCE"}, {Darken, "DARKEN"}, {Lighten, "LIGHTEN"},
        {HardLight, "HARD_LIGHT"}, {SoftLight, "SOFT_LIGHT"}, {Exclusion, "EXCLUSION"}, {Hue, "HSL_HUE"},
        {Saturation, "HSL_SATURATION"}, {Color, "HSL_COLOR"}, {Luminosity, "HSL_LUMINOSITY"}};
    const QTemporaryDir folder;
    const QString below = folder.filePath(u"below.png"_s), above = folder.filePath(u"above.png"_s),
                  ours = folder.filePath(u"ours.png"_s);
    ASSERT_TRUE(Noise(1).save(below) && Noise(2).save(above));
    const auto document = DocumentOf({FromQImage(Noise(1)), FromQImage(Noise(2))});
    for (const auto& [mode, name] : modes) {
        document->SetLayerBlendMode(1, mode);
        ASSERT_TRUE(ToQImage(FlattenDocument(document->GetState())).save(ours));
        EXPECT_THAT(
            OutputOf(u"/usr/bin/python3"_s, {u"Slow/blend_with_cairo.py"_s, below, above, ours, QLatin1String(name)}),
            testing::AnyOf(u"0"_s, u"1"_s, u"2"_s))
            << name;
    }
}

TEST(LayersAndOthers, AReaderMadeFromTheDocumentationGetsEveryLayer)
{
    for (PixelFormat format : {FormatBGR24, FormatRGBA64}) {
        const QTemporaryDir folder;
        const auto document
            = DocumentOf({Photo({96, 300}, format), FromQImage(Noise(3)), Patch({96, 300}, QColor(1, 2, 3, 4))});
        document->SetLayerMask(2, MaskOf({96, 300}, {5, 5, 50, 50}), false);
        document->SetLayerName(1, u"空"_s);
        const QString path = folder.filePath(u"a.orvc"_s);
        ASSERT_EQ(SaveLayeredFile(document->GetState(), path), PlugInOk);
        EXPECT_TRUE(
            OutputOf(u"/usr/bin/python3"_s, {u"../../../tools/read-orvc"_s, path, folder.path()}).contains(u"空"_s));

        const CDIBPtr pages[] = {FlattenDocument(document->GetState()), document->GetLayerImage(0),
            document->GetLayerImage(1), document->GetLayerImage(2), document->GetLayerImage(2, EditTarget::Mask)};
        for (int page = 0; const CDIBPtr& pixels : pages) {
            const QString theirs = folder.filePath(u"%1.png"_s.arg(page));
            OutputOf(u"convert"_s, {folder.filePath(u"%1.pam"_s.arg(page)), u"PNG64:"_s + theirs});
            EXPECT_TRUE(IP_PixelsEqual(FromQImage(QImage(theirs)), IP_ConvertPixelFormat(pixels, FormatRGBA64)))
                << page;
            ++page;
        }
    }
}

TEST(LayersAndOthers, TheExportIsTheViewAndKeepsTheCamerasData)
{
    const QTemporaryDir folder;
    const QString camera = folder.filePath(u"camera.jpg"_s), view = folder.filePath(u"view.png"_s);
    ASSERT_TRUE(MakeTestPicture(600, 400).save(camera));
    OutputOf(u"exiftool"_s, {u"-Model=Zed 6"_s, camera});
    const auto document = RichDocument();
    ASSERT_TRUE(ToQImage(CEMLayerRenderer(document).RenderViewRegion({600, 400}, {0, 0, 600, 400}).pixels).save(view));

    SaveAsParams params;
    params.mode = SaveAsMode::Silent;
    params.document = std::make_shared<DocumentState>(document->GetState());
    params.sourcePath = camera;
    params.targetPath = folder.filePath(u"layers.orvc"_s);
    ASSERT_TRUE(SaveImageAs(params));
    params.document = std::make_shared<DocumentState>(LoadLayeredFile(params.targetPath).value().document);
    params.sourcePath = std::exchange(params.targetPath, folder.filePath(u"flat.png"_s));
    params.targetFormat = 0;
    params.options.clear();
    ASSERT_TRUE(SaveImageAs(params));

    EXPECT_EQ(OutputOf(u"compare"_s, {u"-metric"_s, u"AE"_s, view, params.targetPath, u"null:"_s}), u"0"_s);
    EXPECT_EQ(OutputOf(u"exiftool"_s, {u"-s3"_s, u"-Model"_s, params.targetPath}), u"Zed 6"_s);
}

} // namespace
