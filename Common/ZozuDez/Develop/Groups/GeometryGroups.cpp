// Turning and cropping. The session sees to it that the crop follows the picture's outline.
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/ZozuDez/Develop/CDevelopGroup.h"
#include "Common/ZozuDez/Develop/DevelopCrop.h"
#include "Common/ZozuDez/Develop/Groups/Groups.h"
#include "Common/ZozuDez/Tools/View/CGeometryCropTool.h"
#include "Common/ZozuDez/Tools/View/CRotateAngleTool.h"
#include "Common/ZozuDez/View/CEditDIBView.h"

#include <QCheckBox>
#include <QComboBox>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

using P = CDevelopParams;

constexpr double SteepestDegrees = 45;
constexpr QSize Ratios[] = {{1, 1}, {5, 4}, {4, 3}, {7, 5}, {3, 2}, {16, 10}, {16, 9}, {2, 1}};
enum RatioChoice { FreeRatio, PictureRatio, FirstRatio };

QToolButton* MakeTurnButton(CDevelopGroup& group, const QString& icon, const QString& name, int turns)
{
    QToolButton* button = IconButton(icon, name);
    QObject::connect(button, &QToolButton::clicked, &group, [&group, name, turns] {
        group.Change([turns](P& p) { p.Rotation.Rotate90 = ((p.Rotation.Rotate90 + turns + 1) & 3) - 1; }, name);
    });
    return button;
}

std::unique_ptr<CEditViewTool> MakeLevelTool(CDevelopGroup& group)
{
    auto tool = std::make_unique<CRotateAngleTool>();
    tool->SetMode(CRotateAngleTool::Either);
    QObject::connect(tool.get(), &CRotateAngleTool::AngleMeasured, &group, [&group](double degrees) {
        const double shown = group.Params().Rotation.Active ? group.Params().Rotation.StraightenAngle : 0;
        const double angle = std::clamp(shown - std::remainder(degrees, 90), -SteepestDegrees, SteepestDegrees);
        group.Change(
            [=](P& p) { p.Rotation.StraightenAngle = std::round(angle * 100) / 100; }, Str(150138, "Straighten"));
    });
    return tool;
}

// One step, after which the crop has its ratio and lies within the picture.
void ChangeCrop(CDevelopGroup& group, const QString& name, const std::function<void(CDevelopCropParams&)>& edit,
    const std::function<void(CGeometryCropTool&)>& shape = {})
{
    group.Change(
        [&](P& p) {
            edit(p.Crop);
            CGeometryCropTool tool;
            SetUpCropTool(tool, p, group.Session().GetPicture());
            if (shape)
                shape(tool);
            SetCropRect(p.Crop, tool.GetCropRect());
        },
        name);
}

std::unique_ptr<CEditViewTool> MakeCropTool(CDevelopGroup& group)
{
    auto tool = std::make_unique<CGeometryCropTool>();
    const auto follow = [&session = group.Session(), frame = tool.get()] {
        if (frame->GetView() && !frame->GetView()->IsInGesture() && session.IsOpen())
            SetUpCropTool(*frame, session.GetParams(), session.GetPicture());
    };
    SetUpCropTool(*tool, group.Params(), group.Session().GetPicture());
    QObject::connect(&group.Session(), &CDevelopSession::Changed, tool.get(), follow, Qt::QueuedConnection);
    QObject::connect(tool.get(), &CGeometryCropTool::CropChanged, &group, [&group](const QRectF& crop) {
        group.Change([&](P& p) {
            p.Crop.Automatic = false;
            SetCropRect(p.Crop, crop);
        });
    });
    QObject::connect(tool.get(), &CFrameTool::DragEnded, &group, [&group] { group.Commit({}); });
    QObject::connect(tool.get(), &CGeometryCropTool::ApplyRequested, &group, [&group] { group.Preview().EndTool(); });
    return tool;
}

void AddRatioRow(CDevelopGroup& group)
{
    QComboBox* ratio = MakeChoice({Str(150139, "Free"), Str(150140, "As the picture")});
    ratio->setAccessibleName(Str(150141, "Ratio"));
    for (const QSize sides : Ratios)
        ratio->addItem(u"%1 : %2"_s.arg(sides.width()).arg(sides.height()));
    QObject::connect(ratio, &QComboBox::activated, &group, [&group](int index) {
        ChangeCrop(group, Str(150141, "Ratio"), [index](CDevelopCropParams& crop) {
            const QSize sides = index < FirstRatio ? QSize(0, 0) : Ratios[index - FirstRatio];
            crop.ProportionConstrained = index != FreeRatio;
            crop.ProportionConstrainedOriginal = index == PictureRatio;
            crop.ProportionNum = sides.width();
            crop.ProportionDen = sides.height();
        });
    });
    group.Show([ratio](const P& p) {
        const auto [less, more] = std::minmax(p.Crop.ProportionNum, p.Crop.ProportionDen);
        const auto listed = int(std::ranges::find(Ratios, QSize(more, less)) - Ratios); // none is shown for another
        ratio->setCurrentIndex(!p.Crop.ProportionConstrained ? FreeRatio
                : p.Crop.ProportionConstrainedOriginal       ? PictureRatio
                                                             : FirstRatio + listed);
    });
    QToolButton* swap = IconButton(u"arrow-left-right"_s, Str(150142, "Landscape or portrait"));
    QObject::connect(swap, &QToolButton::clicked, &group, [&group, swap] {
        const QSize size = group.Session().GetMapper().GetOutputSize();
        ChangeCrop(group, swap->toolTip(), [size](CDevelopCropParams& crop) {
            crop.ProportionOrientation = size.width() >= size.height() ? CropPortrait : CropLandscape;
        });
    });
    group.EnableIf(swap, [](const P& p) { return p.Crop.ProportionConstrained; });
    group.AddRow(Str(150141, "Ratio"), {ratio, swap});
}

QWidget* MakeSideField(CDevelopGroup& group, Qt::Orientation side)
{
    const bool isWidth = side == Qt::Horizontal;
    auto* field = new CMirellNumericEdit({.least = 1, .greatest = 999'999, .wholeDigits = 6, .hasArrows = false});
    field->setAccessibleName(isWidth ? Str(150143, "Width") : Str(150144, "Height"));
    const auto pixels = [&session = group.Session(), isWidth] {
        const QSize size = session.IsOpen() ? session.GetMapper().GetOutputSize() : QSize(1, 1);
        return isWidth ? size.width() : size.height();
    };
    group.Show([=](auto&) { field->SetValue(pixels()); });
    QObject::connect(field, &QAbstractSpinBox::editingFinished, &group, [=, &group] {
        if (!group.Session().IsOpen() || field->GetInt() == pixels())
            return;
        const double times = double(field->GetInt()) / pixels();
        const double other = group.Params().Crop.ProportionConstrained ? times : 1;
        ChangeCrop(
            group, field->accessibleName(), [](CDevelopCropParams& crop) { crop.Automatic = false; },
            [&](CGeometryCropTool& tool) {
                const QSizeF size = tool.GetCropRect().size();
                tool.SetCropSize({size.width() * (isWidth ? times : other), size.height() * (isWidth ? other : times)});
            });
    });
    return field;
}

} // namespace

void FillRotation(CDevelopGroup& group)
{
    group.AddRow(Str(150145, "Turn"),
        {MakeTurnButton(group, u"arrow-counterclockwise"_s, Str(150146, "Turn left"), -1),
            MakeTurnButton(group, u"arrow-clockwise"_s, Str(150147, "Turn right"), 1), nullptr,
            group.MakeToolButton(u"slash-lg"_s, Str(150148, "Draw along something level or upright"),
                [&group] { return MakeLevelTool(group); })});
    group.AddSlider({Str(150138, "Straighten"), DEVELOP_FIELD(Rotation.StraightenAngle), -SteepestDegrees,
        SteepestDegrees, {}, {}, 2});
}

void FillCrop(CDevelopGroup& group)
{
    auto* grid = new QCheckBox(Str(150149, "Grid"));
    QToolButton* frame = group.MakeToolButton(
        u"crop"_s, Str(150150, "Show the whole picture, and drag the frame"), [&group] { return MakeCropTool(group); },
        Str(150151, "Frame"));
    QObject::connect(frame, &QToolButton::toggled, &group, [&group, grid](bool isDown) {
        group.Preview().Show(&CDevelopPreview::Viewing::isUncropped, isDown);
        grid->setEnabled(isDown);
    });
    const auto showGrid = [&group, grid] {
        if (auto* tool = qobject_cast<CGeometryCropTool*>(group.Preview().View().GetTool()))
            tool->SetGridVisible(grid->isChecked());
    };
    grid->setEnabled(false);
    QObject::connect(grid, &QCheckBox::toggled, &group, showGrid);
    QObject::connect(frame, &QToolButton::clicked, &group, showGrid);
    group.AddRow({}, {frame, grid, nullptr, group.MakeButton(Str(150152, "Largest"), [&group] {
                          ChangeCrop(
                              group, Str(150152, "Largest"), [](CDevelopCropParams& crop) { crop.Automatic = true; });
                      })});
    AddRatioRow(group);
    group.AddRow(
        Str(150153, "Pixels"), {MakeSideField(group, Qt::Horizontal), MakeSideField(group, Qt::Vertical), nullptr});
}

} // namespace orv
