#include "Products/Mirell/Batch/Resize/CBatchResizeParams.h"

#include "Common/Presets/JsonFields.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/Pipeline/BatchSteps.h"
#include "Products/Mirell/Batch/Private/EncoderBlocks.h"

using namespace Qt::StringLiterals;
using namespace orv;
using Params = CBatchResizeParams;

namespace {

constexpr std::array s_types{"PIXEL_SIZE", "PERCENTAGE", "PRINT_SIZE", "LONG_EDGE", "SHORT_EDGE"};
constexpr std::array s_directions{"ENLARGE", "REDUCE", "ENLARGE_OR_REDUCE"};
constexpr std::array s_fits{"WIDTH_ONLY", "HEIGHT_ONLY", "WIDTH_AND_HEIGHT", "WIDTH_OR_HEIGHT"};
constexpr std::array s_units{"INCHES", "CENTIMETRES", "MILIMETRES", "PIXELS"};
constexpr std::array s_existing{"OWM_ASK", "OWM_SKIP", "OWM_REPLACE", "OWM_RENAME"};
constexpr std::array s_places{"REMOVE_REPLACE", "SOURCE_FOLDER", "SPECIFIC_FOLDER"};
constexpr std::array s_methods{"IPR_BOX", "IPR_TRIANGLE", "IPR_BICUBIC", "IPR_BELL", "IPR_BSPLINE", "IPR_LANCZOS",
    "IPR_MITCHELL", "IPR_DADERIRE", "IPR_SELECTION", "IPR_HIQH_QUALITY_CUBIC_ON_GPU"};

struct Own {
    template<class Self, class Visitor>
    static void Visit(Self& self, Visitor& visit)
    {
        visit("Create Sub Folder", self.target.hasSubfolder);
        visit("Preserve Last Modified", self.keepsTime);
        visit("Preserve Metadata", self.keepsMetadata);
        visit("Preserve Database", self.keepsCatalogData);
        visit("Resize Type", self.type, s_types);
        visit("Overwrite Mode", self.target.existing, s_existing);
        visit("Output Location", self.target.place, s_places);
        visit("Resample Type", self.method, s_methods);
        visit("Specific Folder", self.target.folder);
        visit("Sub Folder", self.target.subfolder);
    }
};

struct Percentage {
    template<class Self, class Visitor>
    static void Visit(Self& box, Visitor& visit)
    {
        visit("Height", box.height);
        visit("Width", box.width);
        visit("Preserve Aspect ratio", box.keepsAspect);
    }
};

struct PixelSize {
    template<class Self, class Visitor>
    static void Visit(Self& box, Visitor& visit)
    {
        Percentage::Visit(box, visit);
        visit("Resize direction", box.direction, s_directions);
        visit("Fit within", box.fit, s_fits);
    }
};

struct PrintSize {
    template<class Self, class Visitor>
    static void Visit(Self& box, Visitor& visit)
    {
        PixelSize::Visit(box, visit);
        visit("Resolution", box.resolution);
        visit("Units", box.units, s_units);
    }
};

struct EdgeSize {
    template<class Self, class Visitor>
    static void Visit(Self& edge, Visitor& visit)
    {
        visit("Size", edge.size);
        visit("Resolution", edge.resolution);
        visit("Units", edge.units, s_units);
        visit("Resize direction", edge.direction, s_directions);
    }
};

template<class Group, class Values>
QJsonObject Write(const Values& values)
{
    JsonFieldWriter writer;
    Group::Visit(values, writer);
    return writer.object;
}

template<class Group, class Values>
bool Read(const QJsonObject& group, Values& values)
{
    JsonFieldReader reader(group);
    Group::Visit(values, reader);
    return reader.isGood;
}

int Rounded(double value)
{
    return int(std::clamp(value + 0.5, 1., 1e9)); // a long strip keeps a pixel
}

// 2.05 inches are 205 pixels at 100 ppi, though their product is a little less.
int Whole(double pixels)
{
    return int(std::min(pixels, 1e9) + 1e-6);
}

QSize Fit(QSize source, double width, double height, Params::FitWithin fit)
{
    using enum Params::FitWithin;
    const bool isWider = width / height > double(source.width()) / source.height();
    const bool byWidth = fit == WidthOnly || (fit == Inside && !isWider) || (fit == Around && isWider);
    return byWidth ? QSize(int(width), Rounded(width / source.width() * source.height()))
                   : QSize(Rounded(height / source.height() * source.width()), int(height));
}

QSize FitBox(QSize source, const Params::Box& box)
{
    const int width = Whole(box.width), height = Whole(box.height);
    if (!box.keepsAspect)
        return {width < 1 ? source.width() : width, height < 1 ? source.height() : height};
    return Fit(source, width, height, box.fit);
}

QSize FitEdge(QSize source, double size, bool isLong)
{
    const int side = Whole(size);
    const bool isTall = source.width() < source.height();
    return isTall == isLong ? QSize(Rounded(double(side) / source.height() * source.width()), side)
                            : QSize(side, Rounded(double(side) / source.width() * source.height()));
}

Result<QSize> Directed(QSize source, QSize target, Params::ResizeDirection direction)
{
    const bool isLarger = target.width() > source.width() || target.height() > source.height();
    const bool isSmaller = target.width() < source.width() || target.height() < source.height();
    if (direction == Params::ResizeDirection::Enlarge && isSmaller)
        return Failure(Str(41273, "Skipped, because the picture would get smaller").toStdString(), BatchSkips);
    if (direction == Params::ResizeDirection::Reduce && isLarger)
        return Failure(Str(41274, "Skipped, because the picture would get larger").toStdString(), BatchSkips);
    return target;
}

double PerInch(Params::Units units)
{
    return units == Params::Units::Centimetres ? 2.54 : units == Params::Units::Millimetres ? 25.4 : 1;
}

} // namespace

double PixelsToUnits(Params::Units units, int resolution, double pixels)
{
    return units == Params::Units::Pixels ? pixels : pixels * PerInch(units) / std::max(resolution, 1);
}

double UnitsToPixels(Params::Units units, int resolution, double value)
{
    return units == Params::Units::Pixels ? value : value * resolution / PerInch(units);
}

CBatchResizeParams::CBatchResizeParams()
{
    target.existing = OWM_RENAME;
}

QJsonObject CBatchResizeParams::ToJson() const
{
    QJsonObject own = Write<Own>(*this);
    own[u"Version"] = CORVPreset::MakeVersion(1, 0);
    own[u"PERCENTAGE"] = Write<Percentage>(percentage);
    own[u"PIXEL_SIZE"] = Write<PixelSize>(pixels);
    own[u"PRINT_SIZE"] = Write<PrintSize>(print);
    own[u"LONG_EDGE"] = Write<EdgeSize>(longEdge);
    own[u"SHORT_EDGE"] = Write<EdgeSize>(shortEdge);
    if (!jpegOptions.isEmpty()) {
        own[u"Encode Params"] = QString::fromLatin1(jpegOptions.toBase64());
        own[u"Data Length"] = jpegOptions.size();
    }
    return own;
}

PresetResult CBatchResizeParams::FromJson(const QJsonObject& own)
{
    if (const PresetResult result = CORVPreset::ReadVersion(own, 1); !Succeeded(result))
        return result;
    CBatchResizeParams read;
    const auto group = [&](QStringView key) { return own[key].toObject(); };
    if (!Read<Own>(own, read) || !Read<Percentage>(group(u"PERCENTAGE"), read.percentage)
        || !Read<PixelSize>(group(u"PIXEL_SIZE"), read.pixels) || !Read<PrintSize>(group(u"PRINT_SIZE"), read.print)
        || !Read<EdgeSize>(group(u"LONG_EDGE"), read.longEdge) || !Read<EdgeSize>(group(u"SHORT_EDGE"), read.shortEdge)
        || !ReadEncoderBlock(FormatId("JPG"), own[u"Encode Params"], own[u"Data Length"], read.jpegOptions))
        return PresetResult::BadKey;
    *this = read;
    return PresetResult::Done;
}

Result<QSize> CBatchResizeParams::ComputeTargetSize(QSize source) const
{
    if (source.isEmpty())
        return Failure(Str(41271, "The picture can't be opened.").toStdString());
    switch (type) {
    case ResizeType::Pixels:
        return Directed(source, FitBox(source, pixels), pixels.direction);
    case ResizeType::Percentage:
        return QSize(Rounded(source.width() * std::floor(percentage.width) / 100),
            Rounded(source.height() * std::floor(percentage.height) / 100));
    case ResizeType::PrintSize:
        return Directed(source, FitBox(source, print), print.direction);
    case ResizeType::LongEdge:
        return Directed(source, FitEdge(source, longEdge.size, true), longEdge.direction);
    case ResizeType::ShortEdge:
        return Directed(source, FitEdge(source, shortEdge.size, false), shortEdge.direction);
    }
    return source;
}

BatchJob CBatchResizeParams::MakeJob(const CDirRefTable& pictures) const
{
    BatchJob job{.pictures = pictures, .existing = target.existing};
    job.plan = [params = *this](const BatchSource& source) -> Result<std::vector<BatchOutput>> {
        const Result<QString> folder = params.target.For(source.path, source.firstPath);
        if (!folder)
            return Failure(folder.error().message);
        const bool changesPicture = params.target.place == BatchTarget::Originals;
        QString path = PathCombine(*folder, GetFileNamePart(source.path));
        if (params.target.place == BatchTarget::BesidePictures && !params.target.hasSubfolder)
            path = AppendExtension(ReplaceFileExtension(path, {}) + u'_' + Str(41272, "resized"), GetExtension(path));
        BatchOutput output{.path = path,
            .changesPicture = changesPicture,
            .options = params.jpegOptions, // other formats don't take them
            .keepsMetadata = params.keepsMetadata,
            .keepsTime = params.keepsTime,
            .keepsCatalogData = params.keepsCatalogData,
            .resolution = params.type == ResizeType::PrintSize ? params.print.resolution
                : params.type == ResizeType::LongEdge          ? params.longEdge.resolution
                : params.type == ResizeType::ShortEdge         ? params.shortEdge.resolution
                                                               : 0};
        AddResizeStep(output,
            [params](QSize full) -> Result<QSize> {
                const Result<QSize> size = params.ComputeTargetSize(full);
                return size && *size == full
                    ? Failure(Str(41270, "The picture already has this size.").toStdString(), BatchSkips)
                    : size;
            },
            {.method = params.method});
        return std::vector{output};
    };
    return job;
}
