// Colour cast and saturation, channel mixer, sepia.
#include "Common/PImage/Colour/CColorTemperatureConverter.h"
#include "Common/PImage/Filters/Colour/CChannelMixer.h"
#include "Common/PImage/Filters/Colour/CColorCast.h"
#include "Common/PImage/Filters/Colour/CColorize.h"
#include "Common/PImage/Filters/Colour/CSaturation.h"
#include "Common/PImage/ToQImage.h"
#include "Common/ThemeLib/Controls/CMirellFancySlider.h"
#include "Common/ZozuDez/Filters/Pages/Pages.h"
#include "Products/Mirell/BatchProcess/Operations/Operations.h"

#include <QLabel>

using namespace orv;
using namespace Rows;

namespace {

constexpr auto s_tab = "@CurrentTab", s_light = ".ColorCast@WhitePoint", s_kelvin = ".ColorCast@Temperature",
               s_tint = ".ColorCast@Tint", s_strength = ".ColorCast@Strength", s_cast = ".Channels";
enum Tab { CastTab = 7, SaturationTab = 8 };

const CColorTemperatureConverter& Lights()
{
    static const CColorTemperatureConverter s_lights = [] {
        CColorTemperatureConverter lights;
        lights.SetRanges({1500, -150}, {50000, 150});
        return lights;
    }();
    return s_lights;
}

void SetLight(FilterValues& values, int kelvin, int tint)
{
    const Rgb cast = Lights().TemperatureToColor(kelvin);
    values.Set(s_kelvin, double(kelvin)).Set(s_tint, double(tint)).SetColour(s_cast, {cast.red, cast.green, cast.blue});
}

constexpr CColorTemperatureConverter::Light s_lights[]{
    {5000, 0}, {5500, 10}, {6500, 10}, {7500, 10}, {2850, 0}, {3800, 21}, {5500, 0}}; // by white point

void ChooseLight(FilterPage& page)
{
    FilterValues values = page.Edited();
    const auto& [kelvin, tint] = s_lights[size_t(std::clamp(values.Int(s_light), 0, 6))];
    SetLight(values, kelvin, tint);
    page.Change(values);
}

// The tint is a cast of its own: that of the temperature stays, also one that was picked.
void ChangeTint(FilterPage& page)
{
    page.Change(s_light, 0.);
}

void ChangeTemperature(FilterPage& page)
{
    FilterValues values = page.Edited().Set(s_light, 0.);
    SetLight(values, values.Int(s_kelvin), values.Int(s_tint));
    page.Change(values);
}

void PickGrey(FilterPage& page)
{
    PickColour(page, [&page](const QColor& colour) {
        const auto light = Lights().FindTemperatureAndTint({colour.red(), colour.green(), colour.blue()});
        if (!light)
            return;
        FilterValues values = page.Edited().Set(s_tab, double(CastTab)).Set(s_light, 0.);
        SetLight(values, light->kelvin, light->tint);
        page.Change(values);
    });
}

CDIBPtr ChangeColours(const BatchOperationCall& call)
{
    if (call.values.Int(s_tab) == SaturationTab) {
        CSaturationParams params;
        params.m_saturation = call.values.Int(".Saturation@Saturation");
        return ApplyFilter<CSaturation>(call, params);
    }
    CColorCastParams params;
    call.Prepare(params);
    params.m_progressEnd = 0.5;
    params.m_strength = call.values.Int(s_strength);
    params.m_castColor = ColourOf(call.values, s_cast);
    const CDIBPtr withoutCast = CColorCast().Apply(call.picture, params);
    const Rgb tint = CColorTemperatureConverter::GetTintColor(call.values.Int(s_tint));
    params.m_castColor = {uint8_t(tint.blue), uint8_t(tint.green), uint8_t(tint.red)};
    params.m_progressStart = 0.5;
    params.m_progressEnd = 1;
    return CColorCast().Apply(withoutCast, params);
}

CChannelMixerParams MixerOf(const FilterValues& values)
{
    CChannelMixerParams params;
    params.m_red = values.Int("@Red");
    params.m_green = values.Int("@Green");
    params.m_blue = values.Int("@Blue");
    params.m_constant = values.Int("@Brightness");
    return params;
}

// All hues above the greys that they become.
QWidget* MakeHueStrip(FilterPage& page)
{
    constexpr int width = 256, height = 14;
    QImage hues(width, height, QImage::Format_RGB888);
    for (int x = 0; x < width; ++x)
        for (int y = 0; y < height; ++y)
            hues.setPixelColor(x, y, QColor::fromHsvF(float(x) / width, 1, 1));
    auto* strip = new QLabel;
    strip->setScaledContents(true);
    strip->setFixedHeight(2 * height);
    strip->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    strip->setAccessibleName(Str(162046, "How bright each hue becomes"));
    page.Follow(strip, [&page, strip, hues] {
        QImage both(width, 2 * height, QImage::Format_RGB888);
        QPainter painter(&both);
        painter.drawImage(0, 0, hues);
        painter.drawImage(0, height, ToQImage(CChannelMixer().Apply(FromQImage(hues), MixerOf(page.Values()))));
        painter.end();
        strip->setPixmap(QPixmap::fromImage(both));
    });
    return CaptionedRow({}, strip);
}

// The picture as red, green and blue see it.
QWidget* MakeChannelPictures(FilterPage& page)
{
    auto* pictures = new QLabel;
    pictures->setAlignment(Qt::AlignCenter);
    pictures->setAccessibleName(Str(162047, "The picture's red, green and blue channel"));
    page.FollowPicture(pictures, [&page, pictures] {
        const qreal ratio = pictures->devicePixelRatioF();
        const int side = qRound(84 * ratio), gap = qRound(6 * ratio);
        const CDIBPtr small = page.Pictures().GetSourceThumbnail(side);
        if (!small)
            return pictures->clear();
        const QSize size = small->GetSize();
        QPixmap row(3 * size.width() + 2 * gap, size.height());
        row.fill(Qt::transparent);
        QPainter painter(&row);
        for (int channel = 0; channel < 3; ++channel) {
            CChannelMixerParams alone;
            alone.m_red = channel == 0 ? 100 : 0;
            alone.m_green = channel == 1 ? 100 : 0;
            alone.m_blue = channel == 2 ? 100 : 0;
            painter.drawImage(channel * (size.width() + gap), 0, ToQImage(CChannelMixer().Apply(small, alone)));
        }
        painter.end();
        row.setDevicePixelRatio(ratio);
        pictures->setPixmap(row);
    });
    return pictures;
}

CDIBPtr MixChannels(const BatchOperationCall& call)
{
    return ApplyFilter<CChannelMixer>(call, MixerOf(call.values));
}

CDIBPtr MakeSepiaPicture(const BatchOperationCall& call)
{
    return ApplyFilter<CColorize>(call, CColorizeParams());
}

} // namespace

BatchOperation MakeColour()
{
    std::vector<FilterChoice> lights{{0, Str(26914, "Custom"), "Custom"}, {1, Str(26985, "Daylight"), "Sunny"},
        {2, Str(27017, "Cloudy"), "Cloudy"}, {3, Str(27019, "Shade"), "Shade"},
        {4, Str(26992, "Incandescent"), "Tungsten"}, {5, Str(26951, "Fluorescent"), "Fluorescent"},
        {6, Str(27020, "Flash"), "Flash"}};
    FilterDescription page = DescribeOperation(Str(21324, "Colour"),
        Joined({{Choice(s_tab, Str(162032, "Change"),
                    {{CastTab, Str(10630, "Colour cast"), "Color Cast"},
                        {SaturationTab, Str(21328, "Saturation"), "Saturation"}})
                        .Default(CastTab)},
            ShownFor(s_tab, CastTab,
                {Choice(s_light, Str(162049, "Light"), lights).Then(ChooseLight),
                    Slider(s_kelvin, Str(10668, "Temperature"), 1500, 50000).Default(4920).Then(ChangeTemperature),
                    Slider(s_tint, Str(10667, "Tint"), -150, 150)
                        .Default(5)
                        .Track(TrackGradient::GreenToMagenta)
                        .Then(ChangeTint),
                    Slider(s_strength, Str(10999, "Strength"), 1, 100).Default(100),
                    Colour(s_cast, Str(162050, "Cast")).Default(0xFFFFFF),
                    Hint(Str(162051, "Or click on something in the picture that should be grey."))}),
            ShownFor(s_tab, SaturationTab, {Slider(".Saturation@Saturation", Str(21328, "Saturation"), -100, 100)})}));
    page.Tool(PickGrey);
    return {"Color", "palette", Str(21030, "The colours couldn't be changed."), std::move(page), ChangeColours, true};
}

BatchOperation MakeChannelMixer()
{
    return {"ChannelMixer", "circle-half", Str(21211, "The colour channels couldn't be mixed."),
        DescribeOperation(Str(21242, "Channel mixer"),
            {Slider("@Red", Str(27211, "Red"), 0, 100).Default(30).Track(TrackGradient::Red),
                Slider("@Green", Str(27212, "Green"), 0, 100).Default(59).Track(TrackGradient::Green),
                Slider("@Blue", Str(27213, "Blue"), 0, 100).Default(11).Track(TrackGradient::Blue),
                Slider("@Brightness", Str(27214, "Brightness"), -100, 100), Control(MakeHueStrip),
                Control(MakeChannelPictures)}),
        MixChannels};
}

BatchOperation MakeSepia()
{
    return {"Sepia", "cup", Str(21329, "The picture couldn't be coloured in sepia."),
        DescribeOperation(Str(21325, "Sepia"), {Hint(Str(162052, "The picture gets the brown of old photographs."))}),
        MakeSepiaPicture, true};
}
