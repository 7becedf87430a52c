// White balance. A RAW file has real temperatures; other pictures are made warmer or cooler than they are.
#include "Common/PImage/Colour/CColorTemperatureConverter.h"
#include "Common/PImage/Develop/Raw/CCameraColour.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/ZozuDez/Develop/CDevelopGroup.h"
#include "Common/ZozuDez/Develop/Groups/Groups.h"
#include "Common/ZozuDez/View/Pickers/CColorSelectTool.h"

#include <QComboBox>
#include <QListView>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

using P = CDevelopParams;
using Light = CColorTemperatureConverter::Light;
using Values = ColourMatrix::Vector;

constexpr int Warmest = 1850, Coolest = 50000;

struct NamedLight {
    int name;
    Light light;
};
constexpr NamedLight Lights[] = {{TextId(26985, "Daylight"), {5500, 10}}, {TextId(27017, "Cloudy"), {6500, 10}},
    {TextId(27019, "Shade"), {7500, 10}}, {TextId(26992, "Incandescent"), {2850, 0}},
    {TextId(26951, "Fluorescent"), {3800, 21}}, {TextId(27020, "Flash"), {5500, 0}}};
enum Choice { AsShot, Automatic, FirstLight, Custom = FirstLight + int(std::size(Lights)) };

Light Limited(double kelvin, double tint)
{
    return {int(std::clamp<double>(kelvin, Warmest, Coolest)), int(std::clamp(tint, -100.0, 100.0))};
}

Light LightOfWhite(QPointF xy)
{
    const ColourTemperature light = ColourTemperature::OfWhite(xy);
    return Limited(light.kelvin, light.tint);
}

Light GetShownLight(const P& params, const DevelopPicture& picture)
{
    if (!params.WhiteBalance.AsShot)
        return {params.WhiteBalance.Temperature, params.WhiteBalance.Tint};
    return picture.raw ? LightOfWhite(CCameraColour(*picture.raw).GetAsShotWhite())
                       : Light{CDevelopWhiteBalanceParams::s_neutralTemperature, 0};
}

void SetLight(P& params, Light light)
{
    params.WhiteBalance.AsShot = false;
    params.WhiteBalance.Temperature = light.kelvin;
    params.WhiteBalance.Tint = light.tint;
}

int SliderFromTemperature(double kelvin)
{
    int position = -100;
    while (position < 100 && TemperatureFromSlider(position) + TemperatureFromSlider(position + 1) < 2 * kelvin)
        ++position;
    return position;
}

// From 0 to 1.
Values ValuesAt(const DevelopPicture& picture, QPoint at)
{
    const CDIB& source = *picture.source;
    if (!picture.raw) {
        const ColorQuad pixel = source.GetPixelBGRA(at.x(), at.y());
        return {pixel.red / 255.0, pixel.green / 255.0, pixel.blue / 255.0};
    }
    const auto* pixel
        = reinterpret_cast<const uint16_t*>(source.GetScanLine(source.GetHeight() - 1 - at.y())) + 4 * at.x();
    Values values{};
    for (int channel = 0; channel < picture.raw->channelCount; ++channel)
        values[channel] = double(pixel[channel]) / picture.raw->GetWhiteLevel(false);
    return values;
}

// The light under which this part of the undeveloped picture is grey. Bright pixels tell most of it, and burnt-out
// ones nothing.
std::optional<Light> FindLight(const DevelopPicture& picture, QRect area)
{
    constexpr int MostSamples = 96; // along a side
    constexpr double Power = 4, BurntOut = 0.98;
    area &= picture.source->GetRect();
    Values sums{};
    int count = 0;
    for (int y = area.top(); y <= area.bottom(); y += area.height() / MostSamples + 1)
        for (int x = area.left(); x <= area.right(); x += area.width() / MostSamples + 1)
            if (const Values values = ValuesAt(picture, {x, y}); std::ranges::max(values) < BurntOut) {
                for (size_t channel = 0; channel < sums.size(); ++channel)
                    sums[channel] += std::pow(values[channel], Power);
                ++count;
            }
    if (std::min({sums[0], sums[1], sums[2]}) <= 0)
        return {};
    for (double& sum : sums)
        sum = std::pow(sum / count, 1 / Power);
    if (picture.raw)
        return LightOfWhite(CCameraColour(*picture.raw).WhiteOfNeutral(sums));
    const auto light = CColorTemperatureConverter().FindTemperatureAndTint(
        {qRound(sums[0] * 255), qRound(sums[1] * 255), qRound(sums[2] * 255)});
    return light ? std::optional(Limited(light->kelvin, light->tint)) : std::nullopt;
}

void BalanceOn(CDevelopGroup& group, const QRect& area)
{
    if (const std::optional<Light> light = FindLight(group.Session().GetPicture(), area))
        group.Change([&](P& p) { SetLight(p, *light); });
    else
        group.Preview().ShowMessage(Str(150130, "That is too bright or too dark to tell the light"));
}

std::unique_ptr<CEditViewTool> MakeGreyPicker(CDevelopGroup& group)
{
    auto tool = std::make_unique<CColorSelectTool>();
    tool->SetMode(CColorSelectTool::GreyPoint);
    QObject::connect(tool.get(), &CColorSelectTool::ColourPicked, &group, [&group](const QColor&, QPoint pixel) {
        const QPoint source = group.Preview().GetMapper().MapToSource(pixel).toPoint();
        BalanceOn(group, QRect(source - QPoint(3, 3), QSize(7, 7)));
    });
    QObject::connect(
        tool.get(), &CColorSelectTool::PickEnded, &group, [&group] { group.Commit(Str(150131, "Picked grey")); });
    return tool;
}

// The light that was set by hand last, so that "Custom" leads back to it.
using OwnLight = std::optional<Light>;

void Choose(CDevelopGroup& group, int choice, const OwnLight& own, const QString& name)
{
    const DevelopPicture& picture = group.Session().GetPicture();
    if (choice == AsShot)
        group.Change([](P& p) { p.WhiteBalance.AsShot = true; });
    else if (choice == Automatic)
        BalanceOn(group, picture.source->GetRect());
    else
        group.Change([&](P& p) {
            SetLight(p, choice == Custom ? own.value_or(GetShownLight(p, picture)) : Lights[choice - FirstLight].light);
        });
    group.Commit(name);
    group.Refresh();
}

void AddLightRow(CDevelopGroup& group)
{
    QComboBox* choice = MakeChoice({Str(150132, "As shot"), Str(150048, "Automatic")});
    for (const NamedLight& light : Lights)
        choice->addItem(Str(light.name));
    choice->addItem(Str(150133, "Custom"));
    choice->setAccessibleName(Str(150134, "Light"));
    const auto own = std::make_shared<OwnLight>();
    QObject::connect(choice, &QComboBox::activated, &group,
        [&group, choice, own](int index) { Choose(group, index, *own, choice->itemText(index)); });
    QObject::connect(&group.Session(), &CDevelopSession::Opened, choice, [own] { own->reset(); });
    group.Show([&session = group.Session(), choice, own](const P& p) {
        int shown = p.WhiteBalance.AsShot ? AsShot : Custom;
        for (int index = FirstLight; index < Custom; ++index) {
            const Light light = Lights[index - FirstLight].light;
            if (shown == Custom && session.IsRaw() && light.kelvin == p.WhiteBalance.Temperature
                && light.tint == p.WhiteBalance.Tint)
                shown = index;
            static_cast<QListView*>(choice->view())->setRowHidden(index, !session.IsRaw());
            choice->setItemData(index, session.IsRaw() ? QVariant() : 0, Qt::UserRole - 1); // its flags, for the keys
        }
        if (shown == Custom)
            *own = Light{p.WhiteBalance.Temperature, p.WhiteBalance.Tint};
        const QString& light = session.GetPicture().shot.light;
        choice->setItemText(AsShot, Str(150132, "As shot") + (light.isEmpty() ? QString() : u" (%1)"_s.arg(light)));
        choice->setCurrentIndex(shown);
    });
    group.AddRow(Str(150134, "Light"),
        {choice, group.MakeToolButton(u"eyedropper"_s, Str(150135, "Click on something that should be grey"), [&group] {
             return MakeGreyPicker(group);
         })});
}

} // namespace

void FillWhiteBalance(CDevelopGroup& group)
{
    AddLightRow(group);
    const auto shown = [&session = group.Session()](const P& p) { return GetShownLight(p, session.GetPicture()); };
    const auto isRaw = [&session = group.Session()](const P&) { return session.IsRaw(); };

    CMirellSpinControlAndSlider* kelvin = group.AddSlider({Str(150136, "Temperature"),
        {[=](const P& p) { return shown(p).kelvin; },
            [=](P& p, double to) {
                SetLight(p, {int(to), shown(p).tint});
            }},
        Warmest, Coolest, {}, TrackGradient::BlueToYellow});
    std::vector<ResponseCurvePoint> response;
    for (int position = -100; position <= 100; position += 20)
        response.push_back(
            {(position + 100) / 200.0, double(TemperatureFromSlider(position) - Warmest) / (Coolest - Warmest)});
    kelvin->Slider()->SetResponseCurve(std::move(response));
    kelvin->Slider()->SetDragStep(10);
    kelvin->Slider()->SetPageStep(250);
    group.ShowIf(kelvin, isRaw);

    group.ShowIf(group.AddSlider({Str(150136, "Temperature"),
                     {[=](const P& p) { return SliderFromTemperature(shown(p).kelvin); },
                         [=](P& p, double to) {
                             SetLight(p, {TemperatureFromSlider(int(to)), shown(p).tint});
                         }},
                     -100, 100, {}, TrackGradient::BlueToYellow}),
        std::not_fn(isRaw));
    group.AddSliders({
        {Str(150137, "Tint"),
            {[=](const P& p) { return shown(p).tint; },
                [=](P& p, double to) {
                    SetLight(p, {shown(p).kelvin, int(to)});
                }},
            -100, 100, {}, TrackGradient::GreenToMagenta},
        {Str(150070, "Strength"), DEVELOP_FIELD(WhiteBalance.Strength), 0, 100,
            [](const P& p) { return !p.WhiteBalance.AsShot; }},
    });
}

} // namespace orv
