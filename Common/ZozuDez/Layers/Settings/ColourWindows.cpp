// The settings windows that take a colour from the picture.
#include "Common/PImage/Colour/CColorTemperatureConverter.h"
#include "Common/ThemeLib/Controls/CMirellColorButton.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Layers/Settings/SettingsWindows.h"
#include "Common/ZozuDez/View/Pickers/ColourBands.h"

#include <QHBoxLayout>
#include <QTabBar>

namespace orv {

namespace {

using Advanced = CAdjustmentLayerAdvancedColorSettings;
using WhiteBalance = CAdjustmentLayerWhiteBalanceSettings;

void AddColour(SettingsWindow& window, const QString& label, std::array<QStringView, 3> keys)
{
    auto* button = new CMirellColorButton(label, Qt::black);
    CPictureProbe* picker
        = window.MakeProbe(CPictureProbe::Kind::Colour, Str(146018, "%1: pick it in the picture").arg(label));
    const auto apply = [&window, keys](const QColor& colour) {
        window.Apply<CAdjustmentLayerSettings>([&](CAdjustmentLayerSettings& settings) {
            settings.SetValue(keys[0], colour.red());
            settings.SetValue(keys[1], colour.green());
            settings.SetValue(keys[2], colour.blue());
        });
    };
    QObject::connect(button, &CMirellColorButton::ColorChanged, &window, apply);
    QObject::connect(button, &CMirellColorButton::EditEnded, &window, &SettingsWindow::EndEdit);
    QObject::connect(picker, &CPictureProbe::Picked, &window, apply);
    window.OnShow([&window, button, keys] {
        const auto part = [&](size_t i) { return int(std::clamp(window.ValueOf(keys[i]), 0., 255.)); };
        button->SetColor({part(0), part(1), part(2)});
    });
    window.Add(MakeLabelledRow(label, {button, picker}));
}

// The places of the two sliders that bring the colour nearest to grey.
void Neutralise(WhiteBalance& balance, const QColor& colour)
{
    constexpr int steps = 100;
    std::vector<std::array<float, 3>> ofTints;
    for (int tint = -steps; tint <= steps; ++tint)
        ofTints.push_back(WhiteBalanceGains(1e-6F, float(tint) / steps));
    const std::array<float, 3> cast{float(colour.red()) + 1, float(colour.green()) + 1, float(colour.blue()) + 1};
    float best = std::numeric_limits<float>::max();
    for (int temperature = -steps; temperature <= steps; ++temperature) {
        const std::array<float, 3> gains = WhiteBalanceGains(float(temperature) / steps, 0);
        for (int tint = -steps; tint <= steps; ++tint) {
            const auto left = [&](size_t i) {
                return cast[i] * ofTints[steps][i] / std::max(gains[i] * ofTints[size_t(tint + steps)][i], 1e-3F);
            };
            const float error = std::hypot(std::log(left(0) / left(1)), std::log(left(2) / left(1)));
            if (error < best) {
                best = error;
                balance.m_temperatureOffset = float(temperature) / steps;
                balance.m_tintOffset = float(tint) / steps;
            }
        }
    }
}

// A column for each band of hue, for one of three properties.
class CColourBands : public QWidget {
public:
    explicit CColourBands(SettingsWindow& window)
        : m_window(window)
    {
        auto* head = new QHBoxLayout;
        auto* columns = new QHBoxLayout;
        auto* all = new QVBoxLayout(this);
        all->setContentsMargins(0, 0, 0, 0);
        all->addLayout(head);
        all->addLayout(columns);
        columns->setSpacing(0);

        m_tabs->setAccessibleName(Str(146019, "What the bands change"));
        m_tabs->setDrawBase(false);
        for (const Property& property : s_properties)
            m_tabs->addTab(Str(property.label));
        CPictureProbe* probe
            = window.MakeProbe(CPictureProbe::Kind::Drag, Str(146020, "Drag up or down on a colour in the picture"));
        head->addWidget(m_tabs, 1);
        head->addWidget(probe);
        for (int band = 0; band < BandCount; ++band) {
            m_columns[band] = MakeLiveSlider(
                window.Session(), Str(s_bands[band].label), {-100, 100},
                [this, band](double value) {
                    Apply({{band, value}});
                },
                SliderRow::Style::Upright);
            m_columns[band]->setFixedHeight(128);
            columns->addWidget(m_columns[band], 1);
        }

        connect(m_tabs, &QTabBar::currentChanged, this, &CColourBands::ShowColumns);
        window.OnEveryChange([this](CAdjustmentLayerSettings& settings) {
            static_cast<Advanced&>(settings).m_activeChannel = m_tabs->currentIndex();
        });
        window.OnShow([this] {
            m_tabs->setCurrentIndex(m_window.Settings<Advanced>().m_activeChannel);
            ShowColumns();
        });
        connect(probe, &CPictureProbe::Hovered, this, &CColourBands::Aim);
        connect(probe, &CPictureProbe::Picked, this, [this](const QColor& colour) {
            Aim(colour);
            m_before = m_window.Settings<Advanced>().*Shown().values;
        });
        connect(probe, &CPictureProbe::Dragged, this, &CColourBands::Drag);
    }

private:
    static constexpr int BandCount = 8;
    using Values = std::array<int32_t, BandCount>;
    struct Property {
        int label;
        const char* theme;
        Values Advanced::*values;
    };
    struct Band {
        int label;
        const char* theme;
    };
    static constexpr Property s_properties[]
        = {{TextId(894, "Saturation"), "Sat", &Advanced::m_saturation}, {TextId(26795, "Hue"), "Hue", &Advanced::m_hue},
            {TextId(26139, "Brightness"), "Bright", &Advanced::m_lightness}};
    static constexpr Band s_bands[] = {{TextId(27622, "Red"), "Red"}, {TextId(27623, "Orange"), "Orange"},
        {TextId(27624, "Yellow"), "Yellow"}, {TextId(27625, "Green"), "Green"}, {TextId(27626, "Aqua"), "Aqua"},
        {TextId(27627, "Blue"), "Blue"}, {TextId(27628, "Purple"), "Purple"}, {TextId(27629, "Magenta"), "Magenta"}};

    [[nodiscard]] const Property& Shown() const { return s_properties[m_tabs->currentIndex()]; }

    void ShowColumns()
    {
        for (int band = 0; band < BandCount; ++band) {
            m_columns[band]->Slider()->SetChannel(std::string(s_bands[band].theme) + Shown().theme);
            ShowValue(*m_columns[band], (m_window.Settings<Advanced>().*Shown().values)[band]);
        }
    }

    void Apply(const std::vector<std::pair<int, double>>& bands)
    {
        m_window.Apply<Advanced>([&](Advanced& settings) {
            for (const auto& [band, value] : bands)
                (settings.*Shown().values)[band] = qRound(std::clamp(value, -100., 100.));
        });
    }

    void Aim(const QColor& colour)
    {
        m_aim = colour.isValid() ? FindHueSegment(ColorToHueTurns(colour)) : HueSegment();
        for (int band = 0; band < BandCount; ++band)
            m_columns[band]->Slider()->SetHighlighted(band == m_aim.bandA);
    }

    void Drag(double upwards)
    {
        std::vector<std::pair<int, double>> bands;
        for (const auto& [band, weight] : {std::pair(m_aim.bandA, m_aim.weightA), {m_aim.bandB, m_aim.weightB}})
            if (band >= 0)
                bands.emplace_back(band, m_before[band] + upwards * weight);
        Apply(bands);
    }

    SettingsWindow& m_window;
    QTabBar* m_tabs = new QTabBar;
    std::array<SliderRow*, BandCount> m_columns{};
    HueSegment m_aim;  // the bands of the colour under the pointer
    Values m_before{}; // when it was taken hold of
};

} // namespace

void BuildSolidColour(SettingsWindow& window)
{
    AddColour(window, Str(26933, "Colour"), {u"Red", u"Green", u"Blue"});
    window.AddSlider({u"Density", TextId(26936, "Density"), 1, 100});
}

void BuildGradientMap(SettingsWindow& window)
{
    AddColour(window, Str(27218, "Shadows"), {u"Red", u"Green", u"Blue"});
    AddColour(window, Str(27219, "Highlights"), {u"RedEnd", u"GreenEnd", u"BlueEnd"});
}

void BuildWhiteBalance(SettingsWindow& window)
{
    CPictureProbe* picker
        = window.MakeProbe(CPictureProbe::Kind::GreyPoint, Str(26282, "Pick a grey point in the picture"));
    QObject::connect(picker, &CPictureProbe::Picked, &window, [&window](const QColor& colour) {
        window.Apply<WhiteBalance>([&](WhiteBalance& balance) { Neutralise(balance, colour); });
    });
    window.Add(MakeLabelledRow(Str(146021, "Neutral grey"), {picker}));
}

void BuildAdvancedColour(SettingsWindow& window)
{
    window.Add(new CColourBands(window), Look::Step);
}

} // namespace orv
