// Rotate, crop and resize.
#include "Products/Mirell/BatchProcess/Operations/Geometry.h"

#include "Common/PImage/Convert.h"
#include "Common/PImage/Filters/Geometry/CCrop.h"
#include "Common/PImage/Filters/Geometry/CFreeAngleRotate.h"
#include "Common/PImage/Geometry.h"
#include "Common/PImage/Scaling.h"
#include "Common/ZozuDez/Tools/View/CRotateAngleTool.h"
#include "Products/Mirell/BatchProcess/Operations/Operations.h"
#include "Products/Mirell/BatchProcess/Wizard/PreviewTools.h"

#include <QMenu>

using namespace orv;
using namespace Rows;
using namespace Qt::StringLiterals;

namespace {

// Rotate

enum Turn { NoTurn = 1, HalfTurn = 2, TurnLeft = 3, TurnRight = 4, FreeTurn = 5 };

constexpr auto s_turn = "@Option", s_angle = "@Angle", s_cropsTurned = "@AutomaticCropping";

double ToHalfCircle(double degrees)
{
    const double angle = std::fmod(degrees, 360);
    return angle > 180 ? angle - 360 : angle <= -180 ? angle + 360 : angle;
}

// Clockwise, as a multiple of 90.
std::optional<int> QuarterTurns(double degrees)
{
    const double quarters = degrees / 90;
    return std::abs(quarters - std::round(quarters)) * 90 < 0.01 ? std::optional(int(std::round(quarters)) * 90)
                                                                 : std::nullopt;
}

// The largest part of the turned picture without corners that has the picture's proportions, in its middle.
QSize InscribedSize(QSize size, double degrees)
{
    double angle = std::fmod(std::abs(degrees), 180);
    if (angle > 90)
        angle = 180 - angle;
    if (angle > 45) { // it lies nearer to the other side: the proportions turn along
        angle = 90 - angle;
        size.transpose();
    }
    const double sine = std::sin(qDegreesToRadians(angle)), cosine = std::cos(qDegreesToRadians(angle));
    const double width = size.width(), height = size.height();
    const double share = std::min(width / (width * cosine + height * sine), height / (width * sine + height * cosine));
    return {int(width * share), int(height * share)};
}

QSize TurnedSize(const FilterValues& values, QSize size)
{
    const double angle = values[s_angle];
    if (values.Int(s_turn) == NoTurn)
        return size;
    if (const auto quarters = QuarterTurns(angle))
        return RotatedSize(size, *quarters);
    const QSize inside = values[s_cropsTurned] != 0 ? InscribedSize(size, angle) : QSize();
    return inside.width() >= 3 && inside.height() >= 3 ? inside : GetRotatedSize(size, angle);
}

CDIBPtr Rotate(const BatchOperationCall& call)
{
    const double angle = call.values[s_angle];
    if (call.values.Int(s_turn) == NoTurn)
        return call.picture;
    if (const auto quarters = QuarterTurns(angle))
        return IP_Rotate90(call.picture, *quarters, call.progress);
    CFreeAngleRotateParams params;
    params.m_angle = angle;
    params.m_backgroundColor = ColourOf(call.values, ".BackgroundColor");
    call.Prepare(params);
    CDIBPtr picture = call.picture;
    const bool hasColouredCorners = call.values[s_cropsTurned] == 0 && !params.m_backgroundColor.IsGray();
    if (hasColouredCorners && picture->IsGrayscale() && !IP_ConvertToWorkingFormat(picture))
        return {};
    const CDIBPtr turned = CFreeAngleRotate().Apply(picture, params);
    const QSize wanted = TurnedSize(call.values, call.picture->GetSize());
    if (!turned || call.values[s_cropsTurned] == 0 || wanted.width() > turned->GetWidth()
        || wanted.height() > turned->GetHeight())
        return turned;
    CCropParams crop;
    crop.m_cropRect
        = {{(turned->GetWidth() - wanted.width()) / 2, (turned->GetHeight() - wanted.height()) / 2}, wanted};
    return CCrop().Apply(turned, crop);
}

// A line along something that should be level or upright corrects what the picture has been turned by.
void DrawLevelLine(FilterPage& page)
{
    auto* tool = page.UseTool<CRotateAngleTool>(RotateAngleTool);
    if (!tool)
        return;
    tool->SetMode(CRotateAngleTool::Either);
    QObject::connect(tool, &CRotateAngleTool::AngleMeasured, &page, [&page](double line) {
        const double correction = std::abs(line) <= 45 ? -line : line > 0 ? 90 - line : -90 - line;
        const double before = page.Values().Int(s_turn) == NoTurn ? 0 : page.Values()[s_angle];
        page.Change(page.Edited().Set(s_turn, double(FreeTurn)).Set(s_angle, ToHalfCircle(before + correction)));
    });
}

// Crop

constexpr auto s_proportion = ".ConstrainCroppingProportion@Proportion",
               s_orientation = ".ConstrainCroppingProportion@Orientation",
               s_customWidth = ".ConstrainCroppingProportion.CustomProportion@Num",
               s_customHeight = ".ConstrainCroppingProportion.CustomProportion@Den";

enum Orientation { AsPicture = 14, Landscape = 15, Portrait = 16 };
constexpr int CustomProportion = 13;
constexpr std::array<QSize, CustomProportion> s_proportions{
    QSize(), {1, 1}, {2, 3}, {3, 5}, {4, 3}, {4, 5}, {4, 6}, {5, 7}, {8, 10}, {25, 35}, {4, 3}, {5, 4}, {16, 9}};

CDIBPtr Crop(const BatchOperationCall& call)
{
    CCropParams params;
    params.m_cropRect = GetBatchCropRect(call.values, call.picture->GetSize());
    return params.m_cropRect.isEmpty() ? CDIBPtr() : ApplyFilter<CCrop>(call, params);
}

// Resize

enum Unit { Megapixels = 1, Percent = 2, Pixels = 3, PrintSize = 4, Inches = 5, Millimetres = 6, Centimetres = 7 };
enum Fit { Inside = 8, Covering = 9, ByWidth = 10, ByHeight = 11 };
enum Change { Reduce = 12, Enlarge = 13, EitherWay = 14 };
enum Shape { KeepShape = 15, AddBars = 16, Stretch = 17 };
constexpr int FirstMethod = 18; // in the order of ResampleAlgorithm

constexpr auto s_unit = "@type", s_fit = "@fit", s_change = "@reduce-enlarge", s_shape = "@aspect-handling",
               s_method = "@resampling", s_megapixels = ".MegaPixels@megapixels", s_percentWidth = ".Percent@width",
               s_percentHeight = ".Percent@height", s_pixelWidth = ".PixelDimensions@width",
               s_pixelHeight = ".PixelDimensions@height", s_printWidth = ".PrintDimensions@width",
               s_printHeight = ".PrintDimensions@height", s_printUnit = ".PrintDimensions@unit",
               s_dpi = ".PrintDimensions@dpi";

int Whole(double value)
{
    return int(std::clamp(std::isnan(value) ? 0 : value + 0.5, 0.0, 1e9));
}

QSize FitSize(QSizeF size, QSizeF box, int fit)
{
    const QSize byWidth(Whole(box.width()), Whole(box.width() / size.width() * size.height())),
        byHeight(Whole(box.height() / size.height() * size.width()), Whole(box.height()));
    const bool isWider = box.width() / box.height() > size.width() / size.height(); // the box
    const bool isByWidth = fit == Inside ? !isWider : fit == Covering ? isWider : fit == ByWidth;
    const QSize fitted = isByWidth ? byWidth : byHeight;
    return fitted.isNull() ? fitted : fitted.expandedTo({1, 1}); // of a long strip
}

BatchResizeTarget TargetInBox(const FilterValues& values, QSize size, QSize box)
{
    if (values.Int(s_change) == Reduce)
        box = box.boundedTo(size);
    else if (values.Int(s_change) == Enlarge)
        box = box.expandedTo(size);
    const int fit = values.Int(s_fit);
    const QSize fitted = FitSize(size, box, fit);
    switch (values.Int(s_shape)) {
    case AddBars: {
        const QSize canvas = fit == Inside ? box
            : fit == ByWidth               ? QSize(box.width(), fitted.height())
            : fit == ByHeight              ? QSize(fitted.width(), box.height())
                                           : fitted;
        return {canvas, fitted};
    }
    case Stretch: {
        const QSize stretched = fit == Inside ? box
            : fit == ByWidth                  ? QSize(box.width(), size.height())
            : fit == ByHeight                 ? QSize(size.width(), box.height())
                                              : fitted;
        return {stretched, stretched};
    }
    default:
        return {fitted, fitted};
    }
}

BatchResizeTarget ComputeTarget(const FilterValues& values, QSize size)
{
    const double width = size.width(), height = size.height();
    switch (values.Int(s_unit)) {
    case Megapixels: {
        const double pixels = values[s_megapixels] * 1e6, newHeight = std::sqrt(pixels / (width / height));
        const QSize target(Whole(pixels / newHeight), Whole(newHeight));
        const bool isSmaller = target.width() <= size.width() && target.height() <= size.height(),
                   isLarger = target.width() >= size.width() && target.height() >= size.height();
        const int change = values.Int(s_change);
        const bool applies = change == EitherWay || (change == Reduce ? isSmaller : isLarger);
        return applies ? BatchResizeTarget{target, target} : BatchResizeTarget{size, size};
    }
    case Percent: {
        const double across = values[s_percentWidth] / 100, down = values[s_percentHeight] / 100,
                     less = std::min(across, down);
        const QSize canvas(Whole(across * width), Whole(down * height));
        return {canvas, values.Int(s_shape) == AddBars ? QSize(Whole(less * width), Whole(less * height)) : canvas};
    }
    case Pixels:
        return TargetInBox(values, size, {values.Int(s_pixelWidth), values.Int(s_pixelHeight)});
    default: {
        const int unit = values.Int(s_printUnit);
        const double inches = unit == Millimetres ? 0.03937008
            : unit == Centimetres                 ? 0.3937008
                                                  : 1,
                     dots = values[s_dpi] * inches;
        return TargetInBox(values, size, {Whole(dots * values[s_printWidth]), Whole(dots * values[s_printHeight])});
    }
    }
}

CDIBPtr Resize(const BatchOperationCall& call)
{
    const auto target = GetBatchResizeTarget(call.values, call.fullSize);
    if (!target)
        return {};
    // A reduced preview gets as sharp as it can without growing.
    const double scale
        = call.Scale() < 1 ? std::min(1.0, double(call.picture->GetWidth()) / target->picture.width()) : 1;
    const auto scaled = [scale](QSize size) {
        return QSize(Whole(size.width() * scale), Whole(size.height() * scale)).expandedTo({1, 1});
    };
    const QSize canvas = scaled(target->canvas), picture = scaled(target->picture);
    const int method = call.values.Int(s_method) - FirstMethod;
    if (canvas == picture)
        return canvas == call.picture->GetSize()
            ? call.picture
            : IP_Resize(call.picture, canvas, ResizeKind::Filtered, call.progress, method);
    const QPoint at((canvas.width() - picture.width() + 1) / 2, (canvas.height() - picture.height() + 1) / 2);
    return IP_ResampleOntoCanvas(
        call.picture, canvas, {at, picture}, ColourOf(call.values, ".BarColor"), method, call.progress);
}

// Common sizes

struct NamedSize {
    double width, height;
    const char* name = "";
};
constexpr NamedSize s_pixelSizes[]{{160, 160, "Zire 31, Handspring Visor"}, {176, 220, "Motorola"}, {176, 208, "Nokia"},
    {128, 160, "Sony Ericsson"}, {320, 200}, {320, 240}, {320, 320, "Tungsten E, Zire 72"}, {320, 480, "Tungsten T3"},
    {640, 480, "VGA / NTSC"}, {720, 480}, {720, 576}, {800, 600, "SVGA"}, {1024, 512}, {1024, 768, "UVGA, XGA, EVGA"},
    {1152, 864, "XGA+"}, {1280, 720, "HDTV 720p"}, {1280, 768, "WXGA"}, {1280, 960}, {1280, 1024, "SXGA"},
    {1400, 1050, "SXGA+"}, {1680, 1024, "WSXGA"}, {1680, 1050, "WSXGA+"}, {1600, 1200, "UXGA"}, {1600, 1280},
    {1792, 1344}, {1800, 1440}, {1856, 1393}, {1920, 1080, "HDTV 1080i 16:9"}, {1920, 1200, "HDTV/WUXGA 16:10"},
    {1920, 1440}, {2048, 1536, "QXGA"}, {2560, 1440, "QHD"}, {2560, 1600, "WQXGA 16:10"}, {2560, 2048, "QSXGA"},
    {3200, 2048, "WQSXGA"}, {3200, 2400, "QUXGA"}, {3840, 2160, "4K"}, {3840, 2400, "WQUXGA"}, {5120, 4096, "HSXGA"},
    {6400, 4096, "WHSXGA"}, {6400, 4800, "HUXGA 4:3"}, {7680, 4320, "UHDTV/UHDV"}, {7680, 4800, "WHUXGA"}};
constexpr NamedSize s_inchSizes[]{{1, 1}, {2, 3}, {2.5, 3.5}, {3, 5}, {4, 3}, {4, 5}, {4, 6}, {4.5, 6}, {5, 7}, {6, 8},
    {6, 9}, {8, 10}, {8, 12}, {8.5, 11}, {8.5, 14}};
constexpr NamedSize s_paperSizes[]{{841, 1189, "A0"}, {594, 841, "A1"}, {420, 594, "A2"}, {297, 420, "A3"},
    {210, 297, "A4"}, {148, 210, "A5"}, {105, 148, "A6"}, {74, 105, "A7"}, {52, 74, "A8"}, {37, 52, "A9"},
    {26, 37, "A10"}};
constexpr double s_megapixelSizes[]{0.1, 0.2, 0.3, 0.4, 0.5, 1, 1.5, 2, 3, 4, 5, 6, 7, 8, 9, 10};
constexpr double s_percents[]{5, 10, 20, 25, 33, 50, 100, 150, 200, 300, 400, 500, 1000};

void ShowCommonSizes(FilterPage& page)
{
    QMenu menu;
    const auto add = [&](const QString& text, const FilterValues& values) {
        QObject::connect(menu.addAction(text), &QAction::triggered, &page, [&page, values] { page.Change(values); });
    };
    const auto addSizes = [&](std::span<const NamedSize> sizes, const char* width, const char* height, int unit) {
        for (const NamedSize& size : sizes) {
            FilterValues values = page.Edited().Set(width, size.width).Set(height, size.height);
            if (unit != 0)
                values.Set(s_printUnit, double(unit));
            const QString sides = u"%L1 × %L2"_s.arg(size.width).arg(size.height);
            add(*size.name ? u"%1  (%2)"_s.arg(sides, QLatin1StringView(size.name)) : sides, values);
        }
    };
    switch (page.Values().Int(s_unit)) {
    case Megapixels:
        for (const double size : s_megapixelSizes)
            add(QLocale().toString(size), page.Edited().Set(s_megapixels, size));
        break;
    case Percent:
        for (const double percent : s_percents)
            add(u"%L1 %"_s.arg(percent), page.Edited().Set(s_percentWidth, percent).Set(s_percentHeight, percent));
        break;
    case Pixels:
        addSizes(s_pixelSizes, s_pixelWidth, s_pixelHeight, 0);
        break;
    default:
        addSizes(s_inchSizes, s_printWidth, s_printHeight, Inches);
        menu.addSeparator();
        addSizes(s_paperSizes, s_printWidth, s_printHeight, Millimetres);
    }
    menu.exec(QCursor::pos());
}

void SwapSides(FilterPage& page)
{
    const int unit = page.Values().Int(s_unit); // those that are hidden stay
    const auto [width, height] = unit == Percent ? std::pair(s_percentWidth, s_percentHeight)
        : unit == Pixels                         ? std::pair(s_pixelWidth, s_pixelHeight)
                                                 : std::pair(s_printWidth, s_printHeight);
    page.Change(page.Edited().Set(width, page.Values()[height]).Set(height, page.Values()[width]));
}

// Print sizes stay what they are in another unit.
void ConvertPrintSize(FilterValues& values, const FilterValues& before, QSize /*picture*/)
{
    const auto perInch = [](int unit) { return unit == Millimetres ? 25.4 : unit == Centimetres ? 2.54 : 1; };
    for (const char* side : {s_printWidth, s_printHeight})
        values.Set(side, before[side] * perInch(values.Int(s_printUnit)) / perInch(before.Int(s_printUnit)));
}

} // namespace

QRect GetBatchCropRect(const FilterValues& values, QSize size)
{
    const int proportion = values.Int(s_proportion);
    QSize parts = proportion == CustomProportion
        ? QSize(values.Int(s_customWidth), values.Int(s_customHeight))
        : s_proportions[size_t(std::clamp(proportion, 0, CustomProportion - 1))];
    if (parts.isEmpty() || size.isEmpty())
        return {};
    const int orientation = values.Int(s_orientation);
    const bool isWide = orientation == AsPicture ? size.width() > size.height() : orientation == Landscape;
    if (parts.width() != parts.height() && (parts.width() > parts.height()) != isWide)
        parts.transpose();
    const QSize cut = FitSize(parts, size, Inside).boundedTo(size).expandedTo({1, 1});
    return {{(size.width() - cut.width() + 1) / 2, (size.height() - cut.height() + 1) / 2}, cut};
}

std::optional<BatchResizeTarget> GetBatchResizeTarget(const FilterValues& values, QSize size)
{
    constexpr qint64 mostPixels = 1'000'000'000, longestSide = 65'535;
    if (size.isEmpty())
        return {};
    const BatchResizeTarget target = ComputeTarget(values, size);
    const QSize larger = target.canvas.expandedTo(target.picture);
    const bool isSound = !target.canvas.isEmpty() && !target.picture.isEmpty()
        && std::max(larger.width(), larger.height()) <= longestSide
        && qint64(larger.width()) * larger.height() <= mostPixels;
    return isSound ? std::optional(target) : std::nullopt;
}

int GetPrintResolution(const FilterValues& resize)
{
    return resize.Int(s_unit) == PrintSize ? resize.Int(s_dpi) : 0;
}

BatchOperation MakeRotate()
{
    FilterDescription page = DescribeOperation(Str(10627, "Rotate"),
        {Choice(s_turn, Str(162001, "Turn"),
             {{NoTurn, Str(162002, "Not at all"), "No rotation"}, {TurnLeft, Str(162003, "90° to the left"), "Left 90"},
                 {HalfTurn, Str(162004, "180°"), "180"}, {TurnRight, Str(162005, "90° to the right"), "Right 90"},
                 {FreeTurn, Str(162006, "By any angle"), "Custom angle"}})
                .Default(NoTurn)
                .Then([](FilterPage& own) {
                    if (const int turn = own.Values().Int(s_turn); turn != FreeTurn)
                        own.Change(s_angle,
                            turn == TurnLeft        ? -90.
                                : turn == TurnRight ? 90.
                                : turn == HalfTurn  ? 180.
                                                    : 0.);
                }),
            Slider(s_angle, Str(26782, "Angle"), -180, 180).Decimals(2).Turns().Then([](FilterPage& own) {
                own.Change(s_turn, double(FreeTurn));
            }),
            Hint(Str(162007, "Or draw a line in the picture along something that should be level or upright.")),
            Switch(s_cropsTurned, Str(162008, "Cut off the corners")).Default(1),
            Colour(".BackgroundColor", Str(162009, "Corners")).Default(0xFFFFFF).EnabledIf(Is(s_cropsTurned, 0))});
    page.Tool(DrawLevelLine);
    return {"Rotate", "arrow-clockwise", Str(21033, "The picture couldn't be rotated."), std::move(page), Rotate, false,
        TurnedSize, [](const BatchOperationCall& call, QSize) {
            return QTransform().rotate(call.values.Int(s_turn) == NoTurn ? 0 : call.values[s_angle]);
        }};
}

BatchOperation MakeCrop()
{
    const FilterRow::Condition isCustom = Is(s_proportion, CustomProportion);
    FilterDescription page = DescribeOperation(Str(10628, "Crop"),
        {Choice(s_proportion, Str(162010, "Proportions"),
             {{1, Str(26656, "Square"), "1x1"}, {2, u"2 × 3"_s, "2x3"}, {3, u"3 × 5"_s, "3x5"}, {4, u"4 × 3"_s, "4x3"},
                 {5, u"4 × 5"_s, "4x5"}, {6, u"4 × 6"_s, "4x6"}, {7, u"5 × 7"_s, "5x7"}, {8, u"8 × 10"_s, "8x10"},
                 {9, Str(26655, "Wallet"), "wallet(2.5x3.5)"}, {10, Str(10962, "4 × 3 (NTSC)"), "ntsc"},
                 {11, Str(10963, "5 × 4 (PAL)"), "pal"}, {12, Str(10964, "16 × 9 (widescreen)"), "widescreen 16:9"},
                 {CustomProportion, Str(162011, "Custom"), "custom"}})
                .Default(1),
            Number(s_customWidth, Str(26956, "Width"), 1, 100000).Default(1).ShownIf(isCustom),
            Number(s_customHeight, Str(26842, "Height"), 1, 100000).Default(1).ShownIf(isCustom),
            Choice(s_orientation, Str(162012, "Format"),
                {{AsPicture, Str(162013, "As the picture"), "automatic"},
                    {Landscape, Str(162014, "Landscape"), "landscape"},
                    {Portrait, Str(162015, "Portrait"), "portrait"}})
                .Default(AsPicture)});
    page.Tool([](FilterPage& own) { ShowCropFrame(own); });
    BatchOperation crop{"Crop", "crop", Str(21024, "The picture couldn't be cropped."), std::move(page), Crop, false,
        [](const FilterValues& values, QSize size) { return GetBatchCropRect(values, size).size(); }};
    crop.move = [](const BatchOperationCall&, QSize) { return QTransform(); };
    crop.showsInput = true;
    return crop;
}

BatchOperation MakeResize()
{
    const auto is = [](int unit) { return Is(s_unit, unit); };
    const FilterRow::Condition hasBox = IsAny(s_unit, {Pixels, PrintSize}),
                               hasSides = IsAny(s_unit, {Percent, Pixels, PrintSize});
    const auto unless = [](int fit) { return [fit](const FilterValues& values) { return values.Int(s_fit) != fit; }; };
    // Without other proportions, the two percentages are one.
    const auto same = [](const char* from, const char* to) {
        return [from, to](FilterPage& own) {
            if (own.Values().Int(s_shape) == KeepShape)
                own.Change(to, own.Values()[from]);
        };
    };
    FilterDescription page = DescribeOperation(Str(10629, "Resize"),
        Joined(
            {{Choice(s_unit, Str(162016, "Resize to"),
                  {{Megapixels, Str(162017, "Megapixels"), "megapixels"}, {Percent, Str(11018, "Per cent"), "percent"},
                      {Pixels, Str(162018, "Size in pixels"), "pixel dimensions"},
                      {PrintSize, Str(162019, "Print size"), "print dimensions"}})
                     .Default(Megapixels),
                 Number(s_megapixels, Str(162017, "Megapixels"), 0.1, 60)
                     .Decimals(2)
                     .Default(1)
                     .ShownIf(is(Megapixels)),
                 Number(s_percentWidth, Str(26956, "Width"), 1, 10000)
                     .Decimals(2)
                     .Default(100)
                     .ShownIf(is(Percent))
                     .Then(same(s_percentWidth, s_percentHeight)),
                 Number(s_percentHeight, Str(26842, "Height"), 1, 10000)
                     .Decimals(2)
                     .Default(100)
                     .ShownIf(is(Percent))
                     .Then(same(s_percentHeight, s_percentWidth)),
                 Number(s_pixelWidth, Str(26956, "Width"), 1, 32767)
                     .Default(800)
                     .ShownIf(is(Pixels))
                     .EnabledIf(unless(ByHeight)),
                 Number(s_pixelHeight, Str(26842, "Height"), 1, 32767)
                     .Default(600)
                     .ShownIf(is(Pixels))
                     .EnabledIf(unless(ByWidth)),
                 Number(s_printWidth, Str(26956, "Width"), 0.01, 32767)
                     .Decimals(2)
                     .Default(6)
                     .ShownIf(is(PrintSize))
                     .EnabledIf(unless(ByHeight)),
                 Number(s_printHeight, Str(26842, "Height"), 0.01, 32767)
                     .Decimals(2)
                     .Default(4)
                     .ShownIf(is(PrintSize))
                     .EnabledIf(unless(ByWidth))},
                ShownFor(s_unit, PrintSize,
                    ConvertingChoice(s_printUnit, Str(162020, "Unit"),
                        {{Inches, Str(162021, "Inches"), "inches"}, {Centimetres, Str(162022, "Centimetres"), "cm"},
                            {Millimetres, Str(162023, "Millimetres"), "mm"}},
                        Inches, ConvertPrintSize)),
                {Number(s_dpi, Str(162024, "Resolution"), 1, 10000).Default(100).ShownIf(is(PrintSize)),
                    Button(Str(162025, "Common sizes…"), ShowCommonSizes),
                    Button(Str(162026, "Swap width and height"), SwapSides).ShownIf(hasSides),
                    Choice(s_fit, Str(162027, "Fit to"),
                        {{Inside, Str(162028, "Width and height"), "width and height"},
                            {Covering, Str(162029, "Width or height"), "width or height"},
                            {ByWidth, Str(162030, "Only the width"), "width"},
                            {ByHeight, Str(162031, "Only the height"), "height"}})
                        .Default(Inside)
                        .ShownIf(hasBox),
                    Choice(s_change, Str(162032, "Change"),
                        {{EitherWay, Str(162033, "All pictures"), "reduce or enlarge"},
                            {Reduce, Str(162034, "Only larger pictures"), "reduce"},
                            {Enlarge, Str(162035, "Only smaller pictures"), "enlarge"}})
                        .Default(EitherWay)
                        .ShownIf(IsAny(s_unit, {Megapixels, Pixels, PrintSize})),
                    Choice(s_shape, Str(162010, "Proportions"),
                        {{KeepShape, Str(162036, "Keep"), "original"},
                            {AddBars, Str(162037, "Keep, and add bars"), "add bars"},
                            {Stretch, Str(162038, "Stretch"), "stretch"}})
                        .Default(KeepShape)
                        .ShownIf(hasSides)
                        .Then(same(s_percentWidth, s_percentHeight)),
                    Colour(".BarColor", Str(162039, "Bars")).Default(0xFFFFFF).ShownIf([=](const FilterValues& values) {
                        return hasSides(values) && values.Int(s_shape) == AddBars;
                    }),
                    Choice(s_method, Str(162040, "Method"),
                        {{FirstMethod + IPR_LANCZOS, u"Lanczos"_s, "lanczos"},
                            {FirstMethod + IPR_BICUBIC, Str(162041, "Bicubic"), "bicubic"},
                            {FirstMethod + IPR_MITCHELL, u"Mitchell"_s, "mitchell"},
                            {FirstMethod + IPR_SORVANE, Str(162042, "Crisp edges"), "daderire"},
                            {FirstMethod + IPR_BSPLINE, u"B-spline"_s, "b-spline"},
                            {FirstMethod + IPR_BELL, Str(162043, "Bell"), "bell"},
                            {FirstMethod + IPR_TRIANGLE, Str(162044, "Triangle"), "triangle"},
                            {FirstMethod + IPR_BOX, Str(162045, "Box"), "box"}})
                        .Default(FirstMethod + IPR_LANCZOS)}}));
    page.Tool([](FilterPage& own) { ShowSizes(own); });
    BatchOperation resize{"Resize", "bounding-box", Str(21025, "The picture couldn't be resized."), std::move(page),
        Resize, false, [](const FilterValues& values, QSize size) {
            const auto target = GetBatchResizeTarget(values, size);
            return target ? target->canvas : QSize();
        }};
    resize.move = [](const BatchOperationCall& call, QSize now) {
        const auto target = GetBatchResizeTarget(call.values, call.fullSize);
        const QSizeF picture = target->picture, canvas = target->canvas, before = call.picture->GetSize();
        return QTransform::fromScale(now.width() * picture.width() / canvas.width() / before.width(),
            now.height() * picture.height() / canvas.height() / before.height());
    };
    resize.showsInput = true;
    return resize;
}
