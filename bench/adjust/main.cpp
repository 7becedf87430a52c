// Times the adjustment layers on 24 megapixels, beside GIMP where that is installed, and shows what they do.
//
//   taskset -c 0-3 bench-adjust PHOTO       the times, and what denoising gains
//   bench-adjust PHOTO --sheets FOLDER      contact sheets: all kinds at three strengths, and the photo effects
#include "bench/PictureBench.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Effects/CEffectCache.h"
#include "Common/PImage/Effects/Colour/CPhotoEffectResourceSource.h"
#include "Common/PImage/Tests/AdjustmentSamples.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QProcess>
#include <QTemporaryDir>

#include <sys/resource.h>

#include <random>

using namespace orv;
using namespace Qt::StringLiterals;
using enum AdjustmentType;

namespace {

constexpr QSize Whole(6000, 4000), Fitted(1620, 1080);
constexpr QRect FullHd(2000, 1500, 1920, 1080);

CDIBPtr Sized(const QImage& photo, QSize size)
{
    return IP_ConvertPixelFormat(
        FromQImage(photo.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)), FormatBGRA32);
}

// The time within which 95 of 100 frames are drawn while the sliders of these layers are dragged.
double DraggingMs(const CDIBPtr& picture, const QRect& view, std::initializer_list<AdjustmentType> layers, int frames)
{
    const CAdjustmentRenderParams params{
        float(picture->GetWidth()) / Whole.width(), Whole.width(), Whole.height(), std::make_shared<CEffectCache>()};
    std::vector<double> times;
    for (int frame = 0; frame <= frames; ++frame)
        times.push_back(Milliseconds([&] {
            std::shared_ptr<CPixelEffect> top = std::make_shared<CDIBSource>(picture);
            for (const AdjustmentType type : layers)
                top = MakeSampleAdjustment(type, 0.3F + 0.7F * float(frame) / float(frames))
                          ->GetAdjustmentEffect(params)
                          .ApplyTo(top);
            (void)RenderEffect(*top, picture->GetRect(), view, [](const EffectTile&) {});
        }));
    std::ranges::sort(times);
    return times[size_t(frames) * 95 / 100];
}

// The longest that a run goes without asking whether it is to stop.
double LongestDeafMs(const CDIBPtr& picture, const CAdjustmentLayerSettings& settings)
{
    QElapsedTimer sinceAsked;
    sinceAsked.start();
    qint64 longest = 0;
    (void)Adjusted(picture, settings, 1, [&](int, int) {
        longest = std::max(longest, sinceAsked.restart());
        return true;
    });
    return double(longest);
}

// Between two messages that a script gives before and after the command; 0 without GIMP.
double GimpMs(const CDIBPtr& picture, const QString& command)
{
    const QTemporaryDir folder;
    const QString file = folder.filePath(u"picture.ppm"_s);
    ToQImage(picture).save(file);
    const QString script
        = uR"((let* ((image (car (gimp-file-load 1 "%1" ""))) (layer (car (gimp-image-get-active-layer image))))
        (gimp-image-undo-disable image) (gimp-message "began") %2 (gimp-message "ended")))"_s.arg(file, command);
    QProcess gimp;
    gimp.setProcessChannelMode(QProcess::MergedChannels);
    gimp.start(u"gimp-console"_s, {u"-i"_s, u"-b"_s, script, u"-b"_s, u"(gimp-quit 0)"_s});
    QByteArray said;
    const auto waitFor = [&](const char* word) {
        while (!said.contains(word) && gimp.waitForReadyRead(120'000))
            said += gimp.readAll();
    };
    waitFor("began");
    const double took = Milliseconds([&] { waitFor("ended"); });
    gimp.waitForFinished();
    return said.contains("ended") ? took : 0;
}

double Decibels(const QImage& a, const QImage& b)
{
    double sum = 0;
    for (qsizetype i = 0; i < a.sizeInBytes(); ++i)
        sum += std::pow(a.constBits()[i] - b.constBits()[i], 2);
    return 10 * std::log10(255.0 * 255 * 3 * a.width() * a.height() / sum);
}

void PrintDenoising(const QImage& photo)
{
    const QImage clean = photo.scaledToWidth(1200, Qt::SmoothTransformation).convertToFormat(QImage::Format_RGB32);
    QImage noisy = clean.copy();
    std::mt19937 generator(1);
    std::normal_distribution<float> noise(0.5F, 15);
    for (qsizetype i = 0; i < noisy.sizeInBytes(); ++i)
        if (i % 4 != 3)
            noisy.bits()[i] = uchar(std::clamp(float(noisy.bits()[i]) + noise(generator), 0.0F, 255.0F));
    for (const auto& [method, amount] : {std::pair(2, 0.5F), {1, 0.6F}, {0, 0.7F}}) {
        CAdjustmentLayerDenoiseSettings settings;
        settings.m_method = method;
        settings.m_lumaAmount = settings.m_colorAmount = amount;
        const QImage result = ToQImage(Adjusted(FromQImage(noisy), settings)).convertToFormat(QImage::Format_RGB32);
        std::printf(
            "denoising by method %d: %.1f dB become %.1f\n", method, Decibels(clean, noisy), Decibels(clean, result));
    }
}

void PrintTimes(const QImage& photo)
{
    const CDIBPtr whole = Sized(photo, Whole), fitted = Sized(photo, Fitted);
    const auto peakMegabytes = [] {
        rusage usage{};
        getrusage(RUSAGE_SELF, &usage);
        return usage.ru_maxrss / 1024;
    };
    std::printf("five colour layers, full HD: %.1f ms\n\n",
        DraggingMs(whole, FullHd, {Exposure, Curves, HSL, Vibrance, ColorBalance}, 100));

    std::printf("%-32s %8s %8s %8s %8s   (ms)\n", "", "whole", "fitted", "100 %", "deaf");
    std::map<AdjustmentType, double> wholeMs;
    for (const AdjustmentKindInfo& kind : CAdjustmentLayerFactory::Kinds()) {
        const auto settings = MakeSampleAdjustment(kind.type, 0.7F);
        wholeMs[kind.type] = Milliseconds([&] { (void)Adjusted(whole, *settings); });
        std::printf("%-32s %8.0f %8.0f %8.0f %8.0f\n", qPrintable(kind.element.toString()), wholeMs[kind.type],
            DraggingMs(fitted, fitted->GetRect(), {kind.type}, 10), DraggingMs(whole, FullHd, {kind.type}, 10),
            LongestDeafMs(whole, *settings));
    }
    std::printf("most memory, with source and result of 92 MB each: %ld MB\n\n", peakMegabytes());

    const std::pair<AdjustmentType, QString> peers[]
        = {{Levels, u"(gimp-drawable-levels layer 0 0.1 1 TRUE 1.4 0 1 TRUE)"_s},
            {HSL, u"(gimp-drawable-hue-saturation layer 0 60 0 70 0)"_s},
            {Sharpen, u"(plug-in-unsharp-mask 1 image layer 1.5 1.5 1)"_s}};
    for (const auto& [type, command] : peers)
        if (const double peer = GimpMs(whole, command); peer > 0)
            std::printf("%s: %.0f ms, ours %.2f of that\n", qPrintable(command), peer, wholeMs[type] / peer);
    PrintDenoising(photo);
}

bool SaveSheets(const QImage& photo, const QDir& folder)
{
    const CDIBPtr picture = FromQImage(photo.scaled(1320, 1320, Qt::KeepAspectRatio, Qt::SmoothTransformation));
    const auto small = [](const CDIBPtr& dib) {
        return ToQImage(dib).scaled(dib->GetSize() / 4, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    };
    std::vector<std::pair<QString, QImage>> kinds, looks{{u"Original"_s, small(picture)}};
    for (const AdjustmentKindInfo& kind : CAdjustmentLayerFactory::Kinds())
        for (const float strength : {0.25F, 0.6F, 1.0F})
            kinds.emplace_back(u"%1 %2"_s.arg(Str(kind.nameText)).arg(strength),
                small(Adjusted(picture, *MakeSampleAdjustment(kind.type, strength))));
    CAdjustmentLayerPhotoEffectSettings look;
    for (; look.m_effectIndex < CPhotoEffectResourceSource::Count; ++look.m_effectIndex)
        looks.emplace_back(
            CPhotoEffectResourceSource::GetEntry(look.m_effectIndex).displayName, small(Adjusted(picture, look)));
    const auto middle = kinds.begin() + 42;
    return SaveSheet({kinds.begin(), middle}, 6, folder.filePath(u"kinds-1.jpg"_s))
        && SaveSheet({middle, kinds.end()}, 6, folder.filePath(u"kinds-2.jpg"_s))
        && SaveSheet(looks, 6, folder.filePath(u"looks.jpg"_s));
}

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    const QStringList arguments = QCoreApplication::arguments();
    const QImage photo(arguments.value(1));
    if (photo.isNull()) {
        std::fputs("bench-adjust PHOTO [--sheets FOLDER]\n", stderr);
        return 2;
    }
    if (arguments.value(2) == u"--sheets")
        return SaveSheets(photo, QDir(arguments.value(3))) ? 0 : 1;
    PrintTimes(photo);
}
