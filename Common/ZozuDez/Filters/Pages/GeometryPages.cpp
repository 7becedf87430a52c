// Pages that move pixels: rotate, flip, resize, perspective and distortion.
#include "Common/PImage/CDIBPtr.h"
#include "Common/PImage/Filters/Distortion/CDistortionCorrection.h"
#include "Common/PImage/Filters/Distortion/CPerspectiveCorrection.h"
#include "Common/PImage/Filters/Geometry/CFlip.h"
#include "Common/PImage/Filters/Geometry/CFreeAngleRotate.h"
#include "Common/PImage/Filters/Geometry/CResample.h"
#include "Common/PImage/Geometry.h"
#include "Common/PImage/Scaling.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/CSliderTabFilterPage.h"
#include "Common/ZozuDez/Filters/FilterDescription.h"
#include "Common/ZozuDez/Filters/FilterRow.h"
#include "Common/ZozuDez/Filters/FilterValues.h"
#include "Common/ZozuDez/Filters/Pages/Pages.h"
#include "Common/ZozuDez/Filters/Pages/PictureSize.h"
#include "Common/ZozuDez/Session/Filtering/FilterRun.h"
#include "Common/ZozuDez/Tools/View/CPerspectiveTool.h"
#include "Common/ZozuDez/Tools/View/CRotateAngleTool.h"

#include <QLabel>
#include <QPolygon>
#include <QPolygonF>
#include <QTransform>

namespace orv {

using namespace Rows;
using namespace Qt::StringLiterals;

namespace {

using Page = CSliderTabFilterPage;
using Subject = FilterRenderInfo::Subject;

// Rotate

double TurnOf(const FilterValues& values)
{
    return values["Turn"] + values["Angle"];
}

// Cropped, it is the largest upright rectangle of the picture's shape that has no empty corner.
QSize TurnedSize(const FilterValues& values, QSize size)
{
    const QSize upright = RotatedSize(size, values.Int("Turn"));
    if (values["Angle"] == 0)
        return upright;
    if (values["AutoCrop"] == 0)
        return GetRotatedSize(size, TurnOf(values));
    const double radians = qDegreesToRadians(std::abs(values["Angle"]));
    const double longer = std::max(upright.width(), upright.height()),
                 shorter = std::min(upright.width(), upright.height());
    const double scale
        = (shorter - 4) / (longer * std::sin(radians) + shorter * std::cos(radians)); // the rim is blurred
    return QSize(int(upright.width() * scale), int(upright.height() * scale)).expandedTo({1, 1});
}

CDIBPtr RenderTurn(const FilterCall& call)
{
    const FilterValues& values = call.values;
    if (values["Angle"] == 0)
        return IP_Rotate90(call.source, values.Int("Turn"), call.info.progress);
    auto params = call.Make<CFreeAngleRotateParams>();
    params.m_angle = TurnOf(values);
    params.m_useOutputRect = values["AutoCrop"] != 0;
    params.m_blendEdges = !params.m_useOutputRect;
    params.m_transparentBackground
        = call.source->HasAlpha() && (values["Transparent"] != 0 || call.info.subject == Subject::OtherLayer);
    params.m_backgroundColor = ToQuad(call.info.subject == Subject::Mask ? Qt::white
            : call.info.subject == Subject::Selection                    ? Qt::black
                                                                         : values.Colour("Color"));
    const QSize all = GetRotatedSize(call.source->GetSize(), params.m_angle),
                kept = TurnedSize(values, call.source->GetSize());
    params.m_outputRect = {{(all.width() - kept.width()) / 2, (all.height() - kept.height()) / 2}, kept};
    return CFreeAngleRotate().Apply(call.source, params);
}

void Straighten(Page& page)
{
    auto* tool = page.UseTool<CRotateAngleTool>(RotateAngleTool);
    if (!tool)
        return;
    tool->SetMode(CRotateAngleTool::Either);
    QObject::connect(tool, &CRotateAngleTool::AngleMeasured, &page,
        [&page](double degrees) { page.Change("Angle", std::remainder(page.Values()["Angle"] - degrees, 90)); });
}

void DescribeRotate(FilterDescriptions& pages)
{
    const FilterRow::Condition hasCorners = Is("AutoCrop", 0);
    FilterDescription& page
        = pages.Add("ROTATE", 107, "RotateAngle", Str(8151, "Rotate"))
              .MovesPixels()
              .Tool(Straighten)
              .With({Choice("Turn", Str(143172, "Turn"),
                         {{0, Str(26154, "0 degrees")}, {270, Str(26152, "90 degrees left")},
                             {90, Str(26153, "90 degrees right")}, {180, Str(26151, "180 degrees")}}),
                  Slider("Angle", Str(26333, "Straighten"), -45, 45).Decimals(2),
                  Hint(Str(143173, "Draw a line in the picture along something that should be level or upright.")),
                  Switch("AutoCrop", Str(143174, "Crop away the empty corners")).Default(1),
                  Colour("Color", Str(143063, "Background")).ShownIf(hasCorners).EnabledIf(Is("Transparent", 0)),
                  Switch("Transparent", Str(143108, "Transparent background")).ShownIf(hasCorners)});
    page.hasEffect = IsSet({"Turn", "Angle"});
    page.render = RenderTurn;
    page.geometry = [](const FilterValues& values, QSize size) {
        const QSizeF turned = TurnedSize(values, size);
        return QTransform()
            .translate(turned.width() / 2, turned.height() / 2)
            .rotate(TurnOf(values))
            .translate(-size.width() / 2.0, -size.height() / 2.0);
    };
}

// Resize

enum ResizeMode { InPixels, InPercent, OnPaper };
constexpr std::array WidthKeys{"PixelWidth", "PercentWidth", "ActualWidth"},
    HeightKeys{"PixelHeight", "PercentHeight", "ActualHeight"};

// How many pixels one of the mode's units is.
QSizeF UnitOf(const FilterValues& values, int mode, QSize picture)
{
    return mode == InPercent
        ? QSizeF(picture) / 100
        : QSizeF(1, 1) * (mode == InPixels ? 1 : values["Resolution"] / UnitsPerInch.at(size_t(values.Int("Units"))));
}

QSize ResizedSize(const FilterValues& values, QSize picture)
{
    const int mode = values.Int("Mode");
    const QSizeF unit = UnitOf(values, mode, picture);
    const QSizeF size(
        values[WidthKeys.at(size_t(mode))] * unit.width(), values[HeightKeys.at(size_t(mode))] * unit.height());
    return size.boundedTo(QSizeF(LongestSide, LongestSide)).toSize().expandedTo({1, 1});
}

// All modes tell the same size. The side that was typed stays as it is.
void ShowSize(FilterValues& values, QSizeF size, QSize picture)
{
    for (const int mode : {InPixels, InPercent, OnPaper}) {
        const QSizeF unit = UnitOf(values, mode, picture);
        values.Set(WidthKeys[size_t(mode)], size.width() / unit.width())
            .Set(HeightKeys[size_t(mode)], size.height() / unit.height());
    }
}

void FollowSide(FilterValues& values, QSize picture, Qt::Orientation typed)
{
    const int mode = values.Int("Mode");
    const QSizeF unit = UnitOf(values, mode, picture);
    QSizeF size(values[WidthKeys.at(size_t(mode))] * unit.width(), values[HeightKeys.at(size_t(mode))] * unit.height());
    if (values["KeepAspect"] != 0)
        size = QSizeF(picture)
            * (typed == Qt::Horizontal ? size.width() / picture.width() : size.height() / picture.height());
    ShowSize(values, size, picture);
}

FilterRow::Action Typed(Qt::Orientation side)
{
    return [side](Page& page) {
        FilterValues values = page.Edited();
        FollowSide(values, page.PictureSize(), side);
        page.Change(values);
    };
}

void DescribeResize(FilterDescriptions& pages)
{
    FilterDescription& page
        = pages.Add("RESIZE", 104, "Resize", Str(8162, "Resize"))
              .MovesPixels()
              .With({Options("Mode", Str(143175, "Size in"),
                  {Str(26658, "Pixels"), Str(143176, "Per cent"), Str(143177, "Print size")})})
              .Preset(Str(143178, "Half the size"), {{"Mode", InPercent}, {"PercentWidth", 50}, {"PercentHeight", 50}})
              .Preset(Str(143179, "1920 pixels wide"), {{"PixelWidth", 1920}});
    for (const int mode : {InPixels, InPercent, OnPaper}) {
        const double least = mode == InPixels ? 1 : 0.01, greatest = mode == InPercent ? 2000 : LongestSide;
        page.With({Number(WidthKeys[size_t(mode)], Str(26956, "Width"), least, greatest)
                       .Decimals(mode == InPixels ? 0 : 2)
                       .ShownIf(Is("Mode", mode))
                       .Then(Typed(Qt::Horizontal)),
            Number(HeightKeys[size_t(mode)], Str(26842, "Height"), least, greatest)
                .Decimals(mode == InPixels ? 0 : 2)
                .ShownIf(Is("Mode", mode))
                .Then(Typed(Qt::Vertical))});
    }
    page.With({Choice("Units", Str(143167, "Unit"),
                   {{1, Str(26659, "Inches")}, {2, Str(26660, "Centimetres")}, {3, Str(26661, "Millimetres")}})
                   .Default(2)
                   .ShownIf(Is("Mode", OnPaper))
                   .Then([](Page& own) {
                       FilterValues values = own.Edited();
                       ShowSize(values, {values["PixelWidth"], values["PixelHeight"]}, own.PictureSize());
                       own.Change(values);
                   }),
        Number("Resolution", Str(143168, "Pixels per inch"), 1, 10000)
            .Default(300)
            .ShownIf(Is("Mode", OnPaper))
            .Then(Typed(Qt::Horizontal)),
        Switch("KeepAspect", Str(143133, "Keep the proportions")).Default(1).Then(Typed(Qt::Horizontal)),
        Options("Filter", Str(143180, "Method"),
            {Str(143147, "Box"), Str(143181, "Triangle"), Str(143182, "Bicubic"), Str(143183, "Bell"),
                Str(143184, "B-spline"), Str(143185, "Lanczos"), Str(143186, "Mitchell"), Str(143187, "Crisp edges")})
            .Default(IPR_LANCZOS),
        Slider("Sharpen", Str(26964, "Sharpness"), 0, 150).Default(100).ShownIf(Is("Filter", IPR_SORVANE)),
        Control([](Page& own) {
            QLabel* note = Note({});
            own.Follow(note, [&own, note] {
                const QSize from = own.PictureSize(), to = ResizedSize(own.Values(), from);
                note->setText(Str(143188, "From %1 × %2 to %3 × %4 pixels")
                                  .arg(from.width())
                                  .arg(from.height())
                                  .arg(to.width())
                                  .arg(to.height()));
            });
            return note;
        }),
        Stored("image_width", 0, 1e6), Stored("image_height", 0, 1e6)});
    page.fitToPicture = [](FilterValues& values, QSize picture) {
        if (values["PixelWidth"] == 1 && MeasuredOn(values).isEmpty()
            && values.Int("Mode") == InPixels) // nothing is set yet
            ShowSize(values, picture, picture);
        else if (MeasuredOn(values) != picture)
            FollowSide(values, picture, Qt::Horizontal);
        SetMeasuredOn(values, picture);
    };
    page.hasEffect = [](const FilterValues& values) {
        return !MeasuredOn(values).isEmpty() && ResizedSize(values, MeasuredOn(values)) != MeasuredOn(values);
    };
    page.render = [](const FilterCall& call) {
        auto params = call.Make<CResampleParams>();
        params.m_size = (ResizedSize(call.values, call.info.fullSize) * call.info.GetPixelScale()).expandedTo({1, 1});
        params.m_method = call.info.subject == Subject::Selection ? IPR_SELECTION : call.values.Int("Filter");
        params.m_sharpness = float(call.values["Sharpen"] / 100);
        return WithResolution(CResample().Apply(call.source, params), call,
            call.values.Int("Mode") == OnPaper ? call.values["Resolution"] : 0);
    };
}

// Perspective

const QList<double> PictureCorners{0, 0, 1, 0, 1, 1, 0, 1};

QPolygon CornersOf(const FilterValues& values, QSize size)
{
    return QTransform::fromScale(size.width(), size.height()).map(QPolygonF(values.Points("Corners"))).toPolygon();
}

void LeanCorners(Page& page)
{
    const auto out = [&](const char* key, int sign) { return std::max(sign * page.Values()[key], 0.0) / 200; };
    const double top = out("Vertical", 1), bottom = out("Vertical", -1), left = out("Horizontal", -1),
                 right = out("Horizontal", 1);
    page.Change(page.Edited().SetPoints(
        "Corners", {{-top, -left}, {1 + top, -right}, {1 + bottom, 1 + right}, {-bottom, 1 + left}}));
}

void UseCorners(Page& page)
{
    auto* tool = page.UseTool<CPerspectiveTool>(PerspectiveTool);
    if (!tool)
        return;
    page.Follow(tool, [&page, tool] { tool->SetCorners(CornersOf(page.Values(), page.PictureSize())); });
    QObject::connect(tool, &CPerspectiveTool::CornersChanged, &page, [&page](const QPolygon& corners) {
        const QSizeF size = page.PictureSize();
        page.Change(page.Edited().SetPoints(
            "Corners", QTransform::fromScale(1 / size.width(), 1 / size.height()).map(QPolygonF(corners))));
    });
}

void SetCorners(CPerspectiveCorrectionParams& params, const FilterCall& call)
{
    params.m_rect = call.source->GetRect();
    params.m_quadrilateral = CornersOf(call.values, call.source->GetSize());
}

} // namespace

void DescribeGeometry(FilterDescriptions& pages)
{
    DescribeRotate(pages);
    DescribeResize(pages);

    FilterDescription& flip = pages.Add("ROTATE", 108, "Flip", Str(143001, "Flip"))
                                  .MovesPixels()
                                  .Runs(KindOf<CFlip, CFlipParams>())
                                  .With({Switch("Horizontal", Str(143103, "Left and right")).Default(1),
                                      Switch("Vertical", Str(143104, "Top and bottom"))});
    flip.hasEffect = IsSet({"Horizontal", "Vertical"});
    flip.geometry = [](const FilterValues& values, QSize size) {
        const double across = values["Horizontal"], down = values["Vertical"];
        return QTransform(1 - 2 * across, 0, 0, 1 - 2 * down, across * size.width(), down * size.height());
    };

    const FilterRow background = Colour("Color", Str(143063, "Background")).EnabledIf(Is("UseTransparentBg", 0)),
                    transparent = Switch("UseTransparentBg", Str(143108, "Transparent background"));
    FilterDescription& perspective
        = pages.Add("DISTORTCORRECT", 111, "PerspectiveCorrection", Str(143080, "Perspective"))
              .Runs(KindOf<CPerspectiveCorrection>(SetCorners))
              .Tool(UseCorners)
              .With({Slider("Vertical", Str(26785, "Vertical"), -100, 100).Field("").Then(LeanCorners),
                  Slider("Horizontal", Str(26784, "Horizontal"), -100, 100).Field("").Then(LeanCorners),
                  Hint(Str(143189, "Or drag the corners and sides of the picture.")), background, transparent,
                  StoredList("Corners", -5, 6, PictureCorners)});
    perspective.info.traits = {.ignoresSelection = true};
    perspective.info.startsAfresh = true;
    perspective.geometry = [](const FilterValues& values, QSize size) {
        CPerspectiveCorrectionParams params;
        params.m_rect = {{}, size};
        params.m_quadrilateral = CornersOf(values, size);
        return CPerspectiveCorrection::GetMove(params, size);
    };
    perspective.hasEffect = [](const FilterValues& values) {
        return values.Numbers("Corners").size() == 8 && values.Numbers("Corners") != PictureCorners;
    };

    FilterDescription& distortion
        = pages.Add("DISTORTCORRECT", 112, "DistortionCorrection", Str(143002, "Distortion"))
              .Runs(KindOf<CDistortionCorrection, CDistortionCorrectionParams>())
              .Tool(PickCentre)
              .With({Options("DistortionType", Str(143087, "Corrects"),
                         {Str(143105, "Barrel"), Str(143106, "Pincushion"), Str(143107, "Fisheye")}),
                  Slider("Strength", Str(28105, "Strength"), 0, 100), Slider("Scale", Str(143030, "Scale"), 50, 200),
                  CentreAcross().Field("HorizontalDistortionCenter"), CentreUp().Field("VerticalDistortionCenter"),
                  background, transparent});
    distortion.info.traits = {.ignoresSelection = true};
    distortion.hasEffect = [](const FilterValues& values) { return values["Strength"] != 0 || values["Scale"] != 100; };
}

} // namespace orv
