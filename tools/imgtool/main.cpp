// imgtool: looks at, converts and times pictures by the way that the programs take.
//
//   imgtool info FILE...                     format, size, pages, orientation, metadata kinds
//   imgtool decode FILE OUT.png [SIZE]       the upright picture, fitted into SIZE x SIZE
//   imgtool thumb SIZE FILE...               decodes thumbnails and tells how long they took
//   imgtool diff A B [OUT.png]               how far two pictures differ; OUT shows where, ten times as strong
//   imgtool scale FACTOR METHOD FILE OUT.png resampled; METHOD: a number of ResampleAlgorithm
//   imgtool save FILE OUT [OPTION=N...]      as Save As does, in the format that OUT names; Quality=95, Compression=2
//   imgtool turn DEGREES FILE...             on disk; JPEG files without loss
//   imgtool stack OUT.orvc FILE...           the pictures as layers, from the bottom up. A FILE may be a colour table,
//                                            or a kind: AdjustmentLayerHSL, AdjustmentLayerHSL:Hue=20:Lightness=5
//   imgtool flatten FILE.orvc OUT            its layers drawn anew, in the format that OUT names
//   imgtool filter NUMBER SETTINGS FILE OUT  as its page does; SETTINGS: a settings text, or "Key=1,Key=2", or ""
//   imgtool blend focus|hdr OUT FILE...      aligned and blended; tells how long each took
//   imgtool action FILE.orva FOLDER FILE...  plays it; the results go into the folder
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/PImage/Adjustments/AdjustmentKinds.h"
#include "Common/PImage/Adjustments/CAdjustmentLayerFactory.h"
#include "Common/PImage/CDIB.h"
#include "Common/PImage/Colour/ColorLUT.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Effects/Colour/CColourCube.h"
#include "Common/PImage/Scaling.h"
#include "Common/PImage/ToQImage.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/LayeredFile.h"
#include "Common/RImage/RotateImageFile.h"
#include "Common/RImage/SaveImageAs.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/Vision/MultiImageProcessing.h"
#include "Common/ZozuDez/Filters/FilterDescription.h"
#include "Products/Mirell/Actions/ActionFile.h"
#include "Products/Mirell/Actions/RunScript.h"

#include <QElapsedTimer>
#include <QGuiApplication>
#include <QTemporaryDir>

#include <cstdio>

using namespace orv;

namespace {

int ShowInfo(const QStringList& files)
{
    int failures = 0;
    for (const QString& file : files) {
        const auto image = OpenImageShared(file);
        if (!image->CanOpen()) {
            std::printf("%s (%d)\n", qPrintable(image->GetErrorText()), image->GetLastError());
            ++failures;
            continue;
        }
        image->ReadAllPageInfo();
        int degrees = 0;
        bool mirrored = false;
        (void)image->GetRotation(degrees, mirrored);
        std::printf("%s: %s, %d x %d, %d bits, %d pages, turned by %d%s%s%s%s%s\n", qPrintable(file),
            qPrintable(image->GetFormatName()), image->GetNativeWidth(), image->GetNativeHeight(),
            image->GetBitsPerPixel(), image->GetPageCount(), degrees, mirrored ? " and mirrored" : "",
            image->HasExif() ? ", EXIF" : "", image->HasIptc() ? ", IPTC" : "",
            image->HasColorProfile() ? ", colour profile" : "", image->HasMetadataText() ? ", comment" : "");
    }
    return failures;
}

int DecodeTo(const QString& file, const QString& target, int size)
{
    const auto image = OpenImageShared(file);
    DecodeParams params;
    params.width = params.height = size;
    params.keepAlpha = true;
    const bool done = image->Decode(params);
    std::printf("%s %s %d ms\n", qPrintable(done ? file : image->GetErrorText()), qPrintable(image->GetNotice()),
        image->GetDecodeTime());
    const QImage picture = ToQImage(image->GetDisplayDIB());
    return !picture.isNull() && picture.save(target) && done ? 0 : 1;
}

int TimeThumbnails(int size, const QStringList& files)
{
    int failures = 0, previews = 0;
    QElapsedTimer timer;
    timer.start();
    for (const QString& file : files) {
        const auto image = OpenImageShared(file);
        DecodeParams params;
        params.width = params.height = size;
        params.mode = DecodeMode::Thumbnail;
        failures += !image->DecodeInSteps(params);
        previews += image->GetPageValue();
    }
    const double ms = double(timer.nsecsElapsed()) / 1e6;
    std::printf("%lld files, %d failed, %d from previews: %.1f ms, %.3f ms each\n",
        static_cast<long long>(files.size()), failures, previews, ms, ms / double(files.size()));
    return failures;
}

QImage Load(const QString& file)
{
    const auto image = OpenImageShared(file);
    return image->Decode({}) ? ToQImage(image->GetDisplayDIB()).convertToFormat(QImage::Format_RGB888) : QImage();
}

int Compare(const QString& file, const QString& otherFile, const QString& target)
{
    QImage one = Load(file);
    const QImage other = Load(otherFile);
    if (one.isNull() || one.size() != other.size()) {
        std::puts("one can't be read, or their sizes differ");
        return 2;
    }
    int most = 0;
    double sum = 0;
    for (int y = 0; y < one.height(); ++y) {
        uchar* a = one.scanLine(y);
        const uchar* b = other.constScanLine(y);
        for (int x = 0; x < 3 * one.width(); ++x) {
            const int difference = std::abs(a[x] - b[x]);
            most = std::max(most, difference);
            sum += difference;
            a[x] = uchar(std::min(10 * difference, 255));
        }
    }
    std::printf("largest difference %d levels, on average %.3f\n", most, sum / (3.0 * one.width() * one.height()));
    return (target.isEmpty() || one.save(target)) && most == 0 ? 0 : 1;
}

int Scale(double factor, int method, const QString& file, const QString& target)
{
    const auto image = OpenImageShared(file);
    if (!image->Decode({}))
        return 1;
    const CDIBPtr picture = image->GetDisplayDIB();
    return ToQImage(IP_Resample(picture, picture->GetSize() * factor, method)).save(target) ? 0 : 1;
}

int Report(const QString& file, int result)
{
    if (result != PlugInOk)
        std::printf("%s: %s\n", qPrintable(file), qPrintable(Str(TextOfPlugInError(result))));
    return result != PlugInOk;
}

int Save(const QString& file, const QString& target, const QStringList& options)
{
    SaveAsParams params;
    params.sourcePath = QFileInfo(file).absoluteFilePath();
    params.targetPath = QFileInfo(target).absoluteFilePath();
    params.targetFormat = PlugInManager::GetInstance().GetFormatIdForPath(target);
    params.optionsKey.clear();
    const IE_PlugIn* encoder = PlugInManager::GetInstance().FindEncoder(params.targetFormat);
    if (params.targetFormat == FormatId("DNG"))
        return !SaveImageAs(params) ? Report(file, params.error) : params.targetFormat != FormatId("DNG");
    if (!encoder)
        return Report(target, PlugInMissingFunction);
    params.options = encoder->GetDefaultEncodeParams(params.targetFormat);
    const auto fields = encoder->GetEncodeOptions(params.targetFormat);
    for (const QString& option : options) {
        const auto field = std::ranges::find(
            fields, option.section(u'=', 0, 0), [](const orv_option& one) { return QString::fromUtf8(one.key); });
        if (field == fields.end())
            return Report(option, PlugInMissingFunction);
        const int32_t value = option.section(u'=', 1).toInt();
        std::memcpy(params.options.data() + field->offset, &value, sizeof value);
    }
    return SaveImageAs(params) ? 0 : Report(file, params.error);
}

int Turn(int degrees, const QStringList& files)
{
    int failures = 0;
    for (const QString& file : files)
        failures += Report(file, RotateImageFile(file, degrees));
    return failures;
}

// Null for what names none.
std::shared_ptr<CAdjustmentLayerSettings> MakeAdjustment(const QString& argument)
{
    if (const Result<ColorLUT> table = ReadLUTFile(argument)) {
        const auto settings = std::make_shared<CAdjustmentLayerColorLUTSettings>();
        settings->SetTable(CColourCube::FromData(table->size, table->values));
        return settings;
    }
    const auto settings = CAdjustmentLayerFactory::CreateByName(argument.section(u':', 0, 0));
    for (const QString& value : argument.split(u':').mid(1))
        if (!settings || !settings->SetValue(value.section(u'=', 0, 0), value.section(u'=', 1).toDouble()))
            return nullptr;
    return settings;
}

int Stack(const QString& target, const QStringList& files)
{
    CEMMultiLayerManager document;
    for (const QString& file : files) {
        if (const auto adjustment = MakeAdjustment(file)) {
            if (document.InsertAdjustmentLayer(adjustment, document.GetLayerCount()) < 0)
                return Report(file, PlugInNoMemory);
            continue;
        }
        Image image(file);
        if (!image.DecodeForSaving())
            return Report(file, image.GetLastError());
        if (document.InsertLayer(image.GetDisplayDIB(), document.GetLayerCount()) < 0)
            return Report(file, PlugInNoMemory);
    }
    return Report(target, SaveLayeredFile(document.GetState(), QFileInfo(target).absoluteFilePath()));
}

std::optional<FilterValues> ReadValues(const FilterDescription& page, const QString& settings)
{
    if (settings.startsWith(u'<'))
        return page.Read(settings);
    FilterValues values = page.defaults;
    for (const QString& pair : settings.split(u',', Qt::SkipEmptyParts)) {
        const std::string key = pair.section(u'=', 0, 0).toStdString();
        const QString value = pair.section(u'=', 1);
        if (!values.Find(key))
            return {};
        values.Set(
            key, std::holds_alternative<QString>(*values.Find(key)) ? FilterValues::Value(value) : value.toDouble());
    }
    return values;
}

int Filter(int number, const QString& settings, const QString& file, const QString& target)
{
    const FilterDescription* page = FindFilterDescription(number);
    std::optional<FilterValues> values = page ? ReadValues(*page, settings) : std::nullopt;
    if (!values) {
        std::puts("there is no such filter, or these aren't its settings");
        return 2;
    }
    Image image(file);
    if (!image.DecodeForSaving())
        return Report(file, image.GetLastError());
    QElapsedTimer clock;
    clock.start();
    const CDIBPtr result = page->Apply(*values, IP_ConvertToAlphaFormat(image.GetDisplayDIB()));
    std::printf("%s in %lld ms\n", qPrintable(page->info.title), clock.elapsed());
    return ToQImage(result).save(target) ? 0 : 1;
}

int Blend(bool isHdr, const QString& target, const QStringList& files)
{
    using namespace MultiImageProcessing;
    std::vector<CDIBPtr> images;
    for (const QString& file : files) {
        Image image(file);
        if (!image.DecodeForSaving())
            return Report(file, image.GetLastError());
        images.push_back(image.GetDisplayDIB());
    }
    QElapsedTimer clock;
    clock.start();
    const auto aligned = AlignImages(
        std::exchange(images, {}), isHdr ? AlignMethod::Exposure : AlignMethod::Homography, AlignEdges::Cropped);
    if (!aligned) {
        std::puts(aligned.error().message.c_str());
        return 1;
    }
    for (const int index : aligned->doubtful)
        std::printf("%s doesn't match the others\n", qPrintable(files[index]));
    std::printf("aligned in %lld ms\n", clock.restart());
    const std::clock_t before = std::clock();
    const auto blended = BlendImages(aligned->images, isHdr ? BlendMethod::HDR : BlendMethod::Focus);
    if (!blended) {
        std::puts(blended.error().message.c_str());
        return 1;
    }
    std::printf("blended in %lld ms, %.0f ms of processor\n", clock.elapsed(),
        double(std::clock() - before) * 1e3 / CLOCKS_PER_SEC);
    return ToQImage(*blended).save(target) ? 0 : 1;
}

int Flatten(const QString& file, const QString& target)
{
    const Result<LayeredFile> layers = LoadLayeredFile(file);
    if (!layers)
        return Report(file, layers.error().code);
    SaveAsParams params;
    params.sourcePath = QFileInfo(file).absoluteFilePath();
    params.targetPath = QFileInfo(target).absoluteFilePath();
    params.document = std::make_shared<DocumentState>(layers->document);
    params.optionsKey.clear();
    return SaveImageAs(params) ? 0 : Report(file, params.error);
}

int Play(const QString& actionFile, const QString& folder, const QStringList& files)
{
    const Result<ActionScriptPtr> script = ReadActionFile(QFileInfo(actionFile).absoluteFilePath());
    if (!script) {
        std::puts(script.error().message.c_str());
        return 1;
    }
    const QTemporaryDir home;
    CDataManager data({home.path() + QStringLiteral("/catalog")});
    data.ConnectCatalog();
    CDirRefTable pictures;
    for (const QString& file : files)
        pictures.Add(data.GetEntryForPath(QFileInfo(file).absoluteFilePath()));
    ActionOptions options;
    options.output = ActionOptions::Output::Folder;
    options.folder = QFileInfo(folder).absoluteFilePath();
    struct Nobody final : IBatchHost {
    } nobody;
    const BatchReport report = RunScript(data, *script, pictures, options, nobody);
    for (const BatchLogLine& line : report.log)
        std::printf("%s: %s\n", qPrintable(line.source), qPrintable(line.message));
    return report.HasProblems() ? 1 : 0;
}

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const std::string_view job = argc > 1 ? argv[1] : "";
    const bool needsFonts = job == "flatten" || job == "filter" || job == "action";
    const auto application
        = needsFonts ? std::make_unique<QGuiApplication>(argc, argv) : std::make_unique<QCoreApplication>(argc, argv);
    const QStringList arguments = QCoreApplication::arguments().mid(1);
    const QString command = arguments.value(0);
    if (command == u"info" && arguments.size() > 1)
        return ShowInfo(arguments.mid(1));
    if (command == u"decode" && arguments.size() > 2)
        return DecodeTo(arguments[1], arguments[2], arguments.value(3).toInt());
    if (command == u"thumb" && arguments.size() > 2)
        return TimeThumbnails(arguments[1].toInt(), arguments.mid(2));
    if (command == u"diff" && arguments.size() > 2)
        return Compare(arguments[1], arguments[2], arguments.value(3));
    if (command == u"scale" && arguments.size() == 5)
        return Scale(arguments[1].toDouble(), arguments[2].toInt(), arguments[3], arguments[4]);
    if (command == u"save" && arguments.size() > 2)
        return Save(arguments[1], arguments[2], arguments.mid(3));
    if (command == u"turn" && arguments.size() > 2)
        return Turn(arguments[1].toInt(), arguments.mid(2));
    if (command == u"stack" && arguments.size() > 2)
        return Stack(arguments[1], arguments.mid(2));
    if (command == u"flatten" && arguments.size() == 3)
        return Flatten(arguments[1], arguments[2]);
    if (command == u"filter" && arguments.size() == 5)
        return Filter(arguments[1].toInt(), arguments[2], arguments[3], arguments[4]);
    if (command == u"blend" && arguments.size() > 3)
        return Blend(arguments[1] == u"hdr", arguments[2], arguments.mid(3));
    if (command == u"action" && arguments.size() > 3)
        return Play(arguments[1], arguments[2], arguments.mid(3));
    std::puts("imgtool info FILE...\nimgtool decode FILE OUT.png [SIZE]\nimgtool thumb SIZE FILE...\n"
              "imgtool diff A B [OUT.png]\nimgtool scale FACTOR METHOD FILE OUT.png\n"
              "imgtool save FILE OUT [OPTION=N...]\nimgtool turn DEGREES FILE...\n"
              "imgtool stack OUT.orvc FILE...\nimgtool flatten FILE.orvc OUT\nimgtool filter NUMBER SETTINGS FILE "
              "OUT\nimgtool blend focus|hdr OUT FILE...\nimgtool action FILE.orva FOLDER FILE...");
    return 2;
}
