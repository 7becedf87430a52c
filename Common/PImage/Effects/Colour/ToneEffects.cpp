#include "Common/PImage/Effects/Colour/ToneEffects.h"

#include <cmath>

namespace orv {

namespace {

// Reinhard's curve with its white point at the gain: shadows get all of the gain, and white stays white.
float Exposed(float light, float gain)
{
    return gain <= 1 ? light * gain : light * (gain + light) / (1 + gain * light);
}

// Schlick's gain curve; `slope` is that at middle grey.
float WithContrast(float value, float slope)
{
    const auto half = [slope](float x) { return x / ((slope - 1) * (1 - x) + 1) / 2; };
    return value < 0.5F ? half(2 * value) : 1 - half(2 - 2 * value);
}

// Between linear sRGB and XYZ, both adapted to D50.
TileColour ToXyz(TileColour c)
{
    return {0.4360747F * c.red + 0.3850649F * c.green + 0.1430804F * c.blue,
        0.2225045F * c.red + 0.7168786F * c.green + 0.0606169F * c.blue,
        0.0139322F * c.red + 0.0971045F * c.green + 0.7141733F * c.blue};
}

TileColour FromXyz(std::array<float, 3> xyz)
{
    const auto [x, y, z] = xyz;
    return {3.1338561F * x - 1.6168667F * y - 0.4906146F * z, -0.9787684F * x + 1.9161415F * y + 0.033454F * z,
        0.0719453F * x - 0.2289914F * y + 1.4052427F * z};
}

} // namespace

void CD2DEffectTableTransfer::ChangeColours(const EffectTile& tile) const
{
    MapTileColours(
        tile, [red = m_tables[0].Curve(), green = m_tables[1].Curve(), blue = m_tables[2].Curve()](TileColour colour) {
            return TileColour{red(colour.red), green(colour.green), blue(colour.blue)};
        });
}

bool CD2DEffectExposure::PrepareForRender(const QRect& /*image*/, const Progress& /*progress*/)
{
    const CToneTable table([gain = std::exp2(m_stops), slope = std::pow(2.5F, m_contrast)](float value) {
        return WithContrast(Limited(LinearToSrgb(Exposed(SrgbToLinear(value), gain))), slope);
    });
    SetTables({table, table, table});
    return true;
}

void CD2DEffectLevels::SetLevels(Channel channel, float blackPoint, float whitePoint, float gamma)
{
    m_levels[channel]
        = {ClampProperty(blackPoint, 0, 1), ClampProperty(whitePoint, 0, 1), ClampProperty(gamma, 0.01F, 10)};
}

float CD2DEffectLevels::Levels::operator()(float value) const
{
    if (black == white)
        return value < white ? 0 : 1;
    const float stretched = Limited((value - black) / (white - black));
    return gamma == 1 ? stretched : std::pow(stretched, 1 / gamma);
}

bool CD2DEffectLevels::PrepareForRender(const QRect& /*image*/, const Progress& /*progress*/)
{
    const auto tableOf = [this](Channel channel) {
        return CToneTable([&](float value) { return m_levels[Composite](m_levels[channel](value)); });
    };
    SetTables({tableOf(Red), tableOf(Green), tableOf(Blue)});
    return true;
}

// Stored layers rely on these very steps, of which white has only the last.
void CD2DEffectPosterize::SetLevels(int count)
{
    const float step = 1 / float(std::max(count, 2) - 1), width = step * step * 100;
    float level = 0;
    for (size_t i = 0; i < m_steps.size(); ++i) {
        level += float(i) * step > (level + 1) * width ? 1 : 0;
        m_steps[i] = count > 2 ? level * step : i < m_steps.size() / 2 ? 0 : 1;
    }
    m_steps.back() = 1;
}

void CD2DEffectPosterize::ChangeColours(const EffectTile& tile) const
{
    const auto stepped
        = [steps = m_steps.data()](float value) { return steps[std::min(int(Limited(value) * 100), 99)]; };
    MapTileColours(tile, [=](TileColour colour) { return EachChannel(stepped, colour); });
}

void CD2DEffectThreshold::ChangeColours(const EffectTile& tile) const
{
    constexpr float rounding = 1e-6F; // white is white at every threshold
    MapTileColours(tile, [threshold = m_threshold - rounding](TileColour colour) {
        return TileColour{}.Plus(colour.Brightness() >= threshold ? 1 : 0);
    });
}

bool CD2DEffectVignette::PrepareForRender(const QRect& image, const Progress& /*progress*/)
{
    constexpr float fullStops = -3;
    m_image = image;
    m_gains = CToneTable([this, root = std::exp2(-m_shape)](float powers) {
        const float way = Limited((std::pow(powers, root) - m_distance) / std::max(1 - m_distance, 1e-3F));
        return std::exp2(fullStops * m_strength * way * way * (3 - 2 * way));
    });
    return true;
}

void CD2DEffectVignette::ChangeColours(const EffectTile& tile) const
{
    const auto power = [exponent = std::exp2(m_shape)](int at, int length) {
        return std::pow(std::abs(float(2 * at + 1) / float(length) - 1), exponent) / 2;
    };
    const QRect& area = tile.area;
    std::vector<float> columns;
    for (int x = area.left(); x <= area.right(); ++x)
        columns.push_back(power(x - m_image.left(), m_image.width()));
    const CPlane powers(area);
    for (int y = area.top(); y <= area.bottom(); ++y)
        std::ranges::transform(
            columns, powers.Row(y), std::bind_front(std::plus(), power(y - m_image.top(), m_image.height())));

    const auto shaded = [gains = m_gains.Curve(), toLight = SrgbToLinearCurve(), toValue = LinearToSrgbCurve()](
                            TileColour colour, float away) {
        return EachChannel(
            [&, gain = gains(away)](float value) { return toValue(Exposed(toLight(value), gain)); }, colour);
    };
    MapTileColours(tile, shaded, powers);
}

void CD2DEffectLowLight::SetScotopicWhite(std::array<float, 3> xyz)
{
    std::ranges::transform(xyz, m_white.begin(), [](float value) { return ClampProperty(value, 0, 10); });
}

void CD2DEffectLowLight::SetCurve(std::span<const float, 256> curve)
{
    const CToneTable byLightness{std::span<const float>(curve)};
    m_dayByLuminance = CToneTable([day = byLightness.Curve()](float luminance) {
        return day(luminance > 0.008856F ? 1.16F * std::cbrt(luminance) - 0.16F : 9.033F * luminance);
    });
}

// The luminance of the rods, after Larson, Rushmeier and Piatko.
void CD2DEffectLowLight::ChangeColours(const EffectTile& tile) const
{
    MapTileColours(tile,
        [white = FromXyz(m_white), dayAt = m_dayByLuminance.Curve(), toLight = SrgbToLinearCurve(),
            toValue = LinearToSrgbCurve()](TileColour colour) {
            const TileColour light = EachChannel(toLight, colour);
            const auto [x, y, z] = ToXyz(light);
            const float rods = Limited(0.5F * y * (1.33F * (1 + (y + z) / std::max(x, 0.01F)) - 1.68F));
            return EachChannel(
                [&, day = dayAt(y)](float own, float night) { return toValue(Mix(rods * night, own, day)); }, light,
                white);
        });
}

} // namespace orv
