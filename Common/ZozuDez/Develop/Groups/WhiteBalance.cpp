// White balance. A RAW file has real temperatures; other pictures are made warmer or cooler than they are.
#include "Common/PImage/Colour/CColorTemperatureConverter.h"
#include "Common/PImage/Develop/DevelopProcessing.h"
#include "Common/PImage/Develop/Raw/CCameraColour.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ZozuDez/Develop/CDevelopGroup.h"
#include "Common/ZozuDez/Develop/Groups/Groups.h"
#include "Common/ZozuDez/View/Pickers/CColorSelectTool.h"

#include <QComboBox>
#include <QPainter>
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
        if (pixel.reserved == 0) // its colour can't be seen, and white tells nothing about the light
            return {1, 1, 1};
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

bool BalanceOn(CDevelopGroup& group, const QRect& area)
{
    const std::optional<Light> light = FindLight(group.Session().GetPicture(), area);
    if (light)
        group.Change([&](P& p) { SetLight(p, *light); });
    else
        group.Preview().ShowMessage(Str(150130, "That is too bright or too dark to tell the light"));
    return bool(light);
}

// The colour that was picked last, as it was and as it is now. Only as long as its light is the one in use.
class CPickedGrey final : public QWidget {
public:
    explicit CPickedGrey(CDevelopGroup& group)
    {
        setFixedSize(22, 22);
        setAccessibleName(Str(150267, "Picked grey, before and after"));
        connect(&group.Session(), &CDevelopSession::Opened, this, [this] { m_pixel.reset(); });
        group.Show([this, &session = group.Session()](const P& p) { Show(p.WhiteBalance, session); });
    }

    void Pick(QPoint pixel, const CDevelopSession& session)
    {
        const QSize size = session.GetPicture().source->GetSize();
        m_pixel = {std::clamp(pixel.x(), 0, size.width() - 1), std::clamp(pixel.y(), 0, size.height() - 1)};
        m_balance = session.GetParams().WhiteBalance;
        m_after = QColor(); // {} would be a colour
        Show(m_balance, session);
    }

private:
    void Show(const CDevelopWhiteBalanceParams& balance, const CDevelopSession& session)
    {
        const bool isShown = m_pixel && session.IsOpen() && !balance.AsShot
            && balance.Temperature == m_balance.Temperature && balance.Tint == m_balance.Tint;
        if (isShown && (!m_after.isValid() || balance != m_balance)) {
            m_balance = balance;
            m_before = LookOf(session.GetPicture(), {});
            m_after = LookOf(session.GetPicture(), balance);
            setToolTip(u"%1%2\n%3%4\n%5%6"_s.arg(Str(26965, "Red: "))
                           .arg(m_before.red())
                           .arg(Str(26969, "Green: "))
                           .arg(m_before.green())
                           .arg(Str(26968, "Blue: "))
                           .arg(m_before.blue()));
            update();
        }
        setVisible(isShown);
    }

    [[nodiscard]] QColor LookOf(const DevelopPicture& picture, const CDevelopWhiteBalanceParams& balance) const
    {
        const Values values = ValuesAt(picture, *m_pixel);
        if (picture.raw) {
            std::array<uint16_t, 4> sensor{};
            std::ranges::transform(values, sensor.begin(),
                [&](double value) { return uint16_t(value * picture.raw->GetWhiteLevel(false)); });
            const ColorQuad colour = SampleRawPixelColor(sensor, *picture.raw, balance);
            return {colour.red, colour.green, colour.blue};
        }
        const Rgb pixel{qRound(values[0] * 255), qRound(values[1] * 255), qRound(values[2] * 255)};
        const auto divisors
            = CColorTemperatureConverter::GetChannelMultipliers(pixel, balance.AsShot ? 0 : balance.Strength);
        const auto grey = [&](int channel, size_t index) {
            return std::clamp(qRound(channel / std::max(divisors[index], 0.01F)), 0, 255);
        };
        return {grey(pixel.red, 0), grey(pixel.green, 1), grey(pixel.blue, 2)};
    }

    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        painter.fillRect(rect(), m_before);
        painter.setPen(Qt::NoPen);
        painter.setBrush(m_after);
        painter.drawPolygon(QPolygon({{0, height()}, {width(), 0}, {width(), height()}}));
        Look::Box(painter, rect(), {}, Look::Line(), 0);
    }

    std::optional<QPoint> m_pixel; // of the undeveloped picture
    CDevelopWhiteBalanceParams m_balance;
    QColor m_before, m_after;
};

std::unique_ptr<CEditViewTool> MakeGreyPicker(CDevelopGroup& group, CPickedGrey* swatch)
{
    auto tool = std::make_unique<CColorSelectTool>();
    tool->SetMode(CColorSelectTool::GreyPoint);
    QObject::connect(
        tool.get(), &CColorSelectTool::ColourPicked, &group, [&group, swatch](const QColor&, QPoint pixel) {
            const QPoint source = group.Preview().GetMapper().MapToSource(pixel).toPoint();
            if (BalanceOn(group, QRect(source - QPoint(3, 3), QSize(7, 7))))
                swatch->Pick(source, group.Session());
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
            OfferItem(*choice, index, session.IsRaw());
        }
        if (shown == Custom)
            *own = Light{p.WhiteBalance.Temperature, p.WhiteBalance.Tint};
        const QString& light = session.GetPicture().shot.light;
        choice->setItemText(AsShot, Str(150132, "As shot") + (light.isEmpty() ? QString() : u" (%1)"_s.arg(light)));
        choice->setCurrentIndex(shown);
    });
    auto* swatch = new CPickedGrey(group);
    group.AddRow(Str(150134, "Light"),
        {choice, swatch,
            group.MakeToolButton(u"eyedropper"_s, Str(150135, "Click on something that should be grey"),
                [&group, swatch] { return MakeGreyPicker(group, swatch); })});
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
