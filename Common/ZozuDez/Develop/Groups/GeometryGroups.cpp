// Turning and cropping. The session sees to it that the crop follows the picture's outline.
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/ZozuDez/Develop/CDevelopGroup.h"
#include "Common/ZozuDez/Develop/DevelopCrop.h"
#include "Common/ZozuDez/Develop/Groups/Groups.h"
#include "Common/ZozuDez/Tools/View/CGeometryCropTool.h"
#include "Common/ZozuDez/Tools/View/CRotateAngleTool.h"
#include "Common/ZozuDez/Tools/View/OwnCropRatios.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/EditSettingsKey.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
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

// To the next whole step in that direction, from 12.3 to 15 or to 5.
QToolButton* MakeStepButton(CDevelopGroup& group, int direction, const QString& name)
{
    constexpr int Step = 5;
    auto* button = new QToolButton;
    button->setText(direction < 0 ? u"−5°"_s : u"+5°"_s);
    button->setToolTip(name);
    button->setAccessibleName(name);
    QObject::connect(button, &QToolButton::clicked, &group, [&group, direction, name] {
        group.Change(
            [direction](P& p) {
                double& angle = p.Rotation.StraightenAngle;
                angle = std::clamp((int(angle) / Step + direction) * double(Step), -SteepestDegrees, SteepestDegrees);
            },
            name);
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
    QObject::connect(tool.get(), &CGeometryCropTool::WheelTurned, &group, [&session = group.Session()](int notches) {
        P params = session.GetParams();
        double& angle = params.Rotation.StraightenAngle;
        angle = std::clamp(
            std::round((params.Rotation.Active ? angle : 0) * 10 + notches) / 10, -SteepestDegrees, SteepestDegrees);
        params.Rotation.Active = true;
        session.Preview(std::move(params));
        session.Commit(Str(150138, "Straighten"), CDevelopSession::Merge::WithSameName);
    });
    QObject::connect(tool.get(), &CGeometryCropTool::ApplyRequested, &group, [&group] { group.Preview().EndTool(); });
    return tool;
}

// Landscape, as the row shows them; the picture or the person turns them.
std::vector<QSize> GetRatios()
{
    std::vector<QSize> ratios(std::begin(Ratios), std::end(Ratios));
    for (const QSize own : GetOwnCropRatios())
        if (std::ranges::find(ratios, own) == ratios.end())
            ratios.push_back(own);
    return ratios;
}

void ChooseRatio(CDevelopGroup& group, int index, QSize sides)
{
    ChangeCrop(group, Str(150141, "Ratio"), [=](CDevelopCropParams& crop) {
        crop.ProportionConstrained = index != FreeRatio;
        crop.ProportionConstrainedOriginal = index == PictureRatio;
        crop.ProportionNum = sides.width();
        crop.ProportionDen = sides.height();
    });
}

// What a picture that has no crop begins with.
void KeepFirstRatio(const CDevelopCropParams& crop)
{
    const RegKey key = EditSettingsKey(u"Develop"_s);
    const bool isOwn = crop.ProportionConstrainedOriginal;
    for (const auto& [name, value] :
        {std::pair(u"Crop.Default.ProportionConstrained"_s, int(crop.ProportionConstrained)),
            {u"Crop.Default.Proportion.Num"_s, isOwn ? 0 : crop.ProportionNum},
            {u"Crop.Default.Proportion.Den"_s, isOwn ? 0 : crop.ProportionDen}})
        std::ignore = key.SetDWORD(name, uint32_t(value));
}

CDevelopCropParams GetFirstCrop()
{
    const RegKey key = EditSettingsKey(u"Develop"_s);
    const auto side
        = [&](const QString& name) { return int(std::min(key.GetDWORD(name, 0), uint32_t(MostCropRatio))); };
    CDevelopCropParams crop;
    crop.ProportionConstrained = key.GetDWORD(u"Crop.Default.ProportionConstrained"_s, 1) != 0;
    crop.ProportionNum = side(u"Crop.Default.Proportion.Num"_s);
    crop.ProportionDen = side(u"Crop.Default.Proportion.Den"_s);
    crop.ProportionConstrainedOriginal
        = crop.ProportionConstrained && (crop.ProportionNum == 0 || crop.ProportionDen == 0);
    return crop;
}

// The last entries ask for another ratio, keep the chosen one for later crops, and forget the person's own.
void AddRatioRow(CDevelopGroup& group)
{
    QComboBox* ratio = MakeChoice();
    ratio->setAccessibleName(Str(150141, "Ratio"));
    const auto ratios = std::make_shared<std::vector<QSize>>();
    const auto list = [ratio, ratios] {
        *ratios = GetRatios();
        ratio->clear();
        ratio->addItems({Str(150139, "Free"), Str(150140, "As the picture")});
        for (const QSize sides : *ratios)
            ratio->addItem(NameCropRatio(sides));
        ratio->insertSeparator(ratio->count());
        ratio->addItem(Str(301082, "Own ratio…"));
        ratio->addItem(Str(301084, "Begin every crop like this"));
        if (ratios->size() > std::size(Ratios))
            ratio->addItem(Str(301083, "Forget my ratios"));
    };
    list();
    const auto show = [ratio, ratios](const P& p) {
        const auto [less, more] = std::minmax(p.Crop.ProportionNum, p.Crop.ProportionDen);
        const auto found = std::ranges::find(*ratios, QSize(more, less));
        ratio->setCurrentIndex(!p.Crop.ProportionConstrained ? FreeRatio
                : p.Crop.ProportionConstrainedOriginal       ? PictureRatio
                : found == ratios->end()                     ? -1
                                                             : FirstRatio + int(found - ratios->begin()));
    };
    QObject::connect(ratio, &QComboBox::activated, &group, [=, &group](int index) {
        const int more = FirstRatio + int(ratios->size()) + 1;
        if (index < more)
            return ChooseRatio(group, index, index < FirstRatio ? QSize(0, 0) : (*ratios)[size_t(index - FirstRatio)]);
        if (index == more + 1)
            KeepFirstRatio(group.Params().Crop);
        else if (index > more)
            AskToForgetCropRatios(&group);
        else if (const auto sides = AskForCropRatio(&group))
            ChooseRatio(group, FirstRatio, *sides);
        list();
        show(group.Params());
    });
    group.Show(show);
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

// Lengths are those of a print at this resolution.
struct CropUnit {
    QComboBox* unit;
    CMirellNumericEdit* perInch;

    [[nodiscard]] double GetPixels() const
    {
        const double inch = perInch->GetValue();
        return std::array{1.0, inch, inch / 2.54, inch / 25.4}.at(size_t(unit->currentIndex()));
    }
};

CropUnit MakeUnit(CDevelopGroup& group)
{
    const CropUnit made{
        MakeChoice({Str(150153, "Pixels"), Str(26659, "Inches"), Str(26660, "Centimetres"), Str(26661, "Millimetres")}),
        new CMirellNumericEdit({.least = 1, .greatest = MostCropRatio, .value = 300, .wholeDigits = 5})};
    made.unit->setAccessibleName(Str(219046, "Unit"));
    made.perInch->setAccessibleName(Str(219047, "Pixels per inch"));
    made.perInch->setToolTip(made.perInch->accessibleName());
    QObject::connect(made.unit, &QComboBox::activated, &group, &CDevelopGroup::Refresh);
    QObject::connect(made.perInch, &CMirellNumericEdit::ValueChanged, &group, &CDevelopGroup::Refresh);
    group.EnableIf(made.perInch, [made](auto&) { return made.unit->currentIndex() > 0; });
    return made;
}

QWidget* MakeSideField(CDevelopGroup& group, Qt::Orientation side, const CropUnit& unit)
{
    const bool isWidth = side == Qt::Horizontal;
    auto* field = new CMirellNumericEdit(
        {.least = 0.01, .greatest = 999'999, .decimals = 2, .wholeDigits = 6, .hasArrows = false});
    field->setAccessibleName(isWidth ? Str(150143, "Width") : Str(150144, "Height"));
    const auto pixels = [&session = group.Session(), isWidth] {
        const QSize size = session.IsOpen() ? session.GetMapper().GetOutputSize() : QSize(1, 1);
        return isWidth ? size.width() : size.height();
    };
    auto* const typed = field->findChild<QLineEdit*>();
    group.Show([=](auto&) {
        if (!typed->isModified()) // a click elsewhere in the panel doesn't end the typing
            field->SetValue(pixels() / unit.GetPixels());
    });
    const auto take = [=, &group] {
        typed->setModified(false);
        // As it is shown, rounded: leaving the field alone changes nothing.
        if (!group.Session().IsOpen() || std::abs(field->GetValue() - pixels() / unit.GetPixels()) < 0.0051)
            return;
        const double times = std::max(std::round(field->GetValue() * unit.GetPixels()), 1.0) / pixels();
        const double other = group.Params().Crop.ProportionConstrained ? times : 1;
        ChangeCrop(
            group, field->accessibleName(), [](CDevelopCropParams& crop) { crop.Automatic = false; },
            [&](CGeometryCropTool& tool) {
                const QSizeF size = tool.GetCropRect().size();
                tool.SetCropSize({size.width() * (isWidth ? times : other), size.height() * (isWidth ? other : times)});
            });
    };
    QObject::connect(field, &QAbstractSpinBox::editingFinished, &group, take);
    QObject::connect(&group.Session(), &CDevelopSession::Settling, field, [=] {
        if (typed->isModified())
            take();
    });
    QObject::connect(&group.Session(), &CDevelopSession::Opened, field, [=] { typed->setModified(false); });
    return field;
}

} // namespace

void FillRotation(CDevelopGroup& group)
{
    group.AddRow(Str(150145, "Turn"),
        {MakeTurnButton(group, u"arrow-counterclockwise"_s, Str(150146, "Turn left"), -1),
            MakeTurnButton(group, u"arrow-clockwise"_s, Str(150147, "Turn right"), 1), nullptr,
            MakeStepButton(group, -1, Str(26123, "Turn 5 degrees left")),
            MakeStepButton(group, 1, Str(26124, "Turn 5 degrees right")),
            group.MakeToolButton(u"slash-lg"_s, Str(150148, "Draw along something level or upright"),
                [&group] { return MakeLevelTool(group); })});
    group.AddSlider({Str(150138, "Straighten"), DEVELOP_FIELD(Rotation.StraightenAngle), -SteepestDegrees,
        SteepestDegrees, {}, {}, 2});
}

void FillCrop(CDevelopGroup& group)
{
    auto* grid = new QCheckBox(Str(150149, "Grid"));
    grid->setObjectName(u"CropGrid"_s);
    QToolButton* frame = group.MakeToolButton(
        u"crop"_s, Str(150150, "Show the whole picture, and drag the frame"), [&group] { return MakeCropTool(group); },
        Str(150151, "Frame"));
    QObject::connect(frame, &QToolButton::toggled, &group, [&group, grid](bool isDown) {
        group.Preview().Show(&CDevelopPreview::Viewing::isUncropped, isDown);
        grid->setEnabled(isDown);
    });
    QObject::connect(frame, &QToolButton::clicked, &group, [&group](bool isDown) {
        if (const CDevelopCropParams none, first = GetFirstCrop();
            isDown && group.Params().Crop == none && first != none)
            ChangeCrop(group, Str(150141, "Ratio"), [&first](CDevelopCropParams& crop) {
                crop = first;
                crop.Active = true;
            });
    });
    const auto withTool = [&group](const auto& call) {
        if (auto* tool = qobject_cast<CGeometryCropTool*>(group.Preview().View().GetTool()))
            call(*tool);
    };
    const auto showGrid = [=] { withTool([=](CGeometryCropTool& tool) { tool.SetGridVisible(grid->isChecked()); }); };
    QToolButton* result = IconButton(u"eye"_s, Str(150260, "Hold to see the picture as it is cropped"));
    result->setObjectName(u"CropResult"_s);
    const auto showResult = [=] { withTool([=](CGeometryCropTool& tool) { tool.SetPreviewMode(result->isDown()); }); };
    QObject::connect(result, &QToolButton::pressed, &group, showResult);
    QObject::connect(result, &QToolButton::released, &group, showResult);
    result->setEnabled(false);
    QObject::connect(frame, &QToolButton::toggled, result, &QWidget::setEnabled);
    const QString gridValue = u"ShowGrid"_s;
    grid->setEnabled(false);
    grid->setChecked(GetDevelopKey().GetDWORD(gridValue, 1));
    QObject::connect(grid, &QCheckBox::toggled, &group, showGrid);
    QObject::connect(
        grid, &QCheckBox::toggled, &group, [gridValue](bool isOn) { GetDevelopKey().SetDWORD(gridValue, isOn); });
    QObject::connect(frame, &QToolButton::clicked, &group, showGrid);
    group.AddRow({}, {frame, grid, result, nullptr, group.MakeButton(Str(150152, "Largest"), [&group] {
                          ChangeCrop(
                              group, Str(150152, "Largest"), [](CDevelopCropParams& crop) { crop.Automatic = true; });
                      })});
    AddRatioRow(group);
    const CropUnit unit = MakeUnit(group);
    group.AddRow(Str(150024, "Size"),
        {MakeSideField(group, Qt::Horizontal, unit), MakeSideField(group, Qt::Vertical, unit), nullptr});
    group.AddRow(unit.unit->accessibleName(), {unit.unit, unit.perInch});
}

} // namespace orv
