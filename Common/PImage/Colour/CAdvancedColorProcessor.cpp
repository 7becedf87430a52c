#include "Common/PImage/Colour/CAdvancedColorProcessor.h"

#include "Common/PImage/Colour/CCurveTable.h"
#include "Common/PImage/Colour/CHueLuminanceTable.h"
#include "Common/PImage/Colour/Hsl.h"
#include "Common/PImage/Filters/Tone/CurveTables.h"

namespace orv {

namespace {

// The model gets colours of 0 to 1 and is adapted to a white of 100, so this is the lightness of ours.
constexpr float s_whiteLightness = 7.82333F;

struct Tables {
    CCurveTable decode{DecodeSrgb}, encode{EncodeSrgb};
    CHueLuminanceTable hueLuma;
    std::vector<int> shadows = BuildShadowWeightTable(), midtones = BuildMidtoneWeightTable(),
                     highlights = BuildHighlightWeightTable();
    std::vector<std::vector<int>> contrast; // by balance, -100 to 100

    Tables()
    {
        for (int balance = -100; balance <= 100; ++balance)
            contrast.push_back(BuildToneShiftCurveTable(32, balance));
    }
};

const Tables& GetTables()
{
    static const Tables s_tables;
    return s_tables;
}

int StepOf(float part)
{
    return int(Unit(part) * 255 + 0.5F);
}

float Bell(float distance)
{
    return std::exp(-15 * distance * distance);
}

float Brightened(float lightness, float amount)
{
    if (amount == 0)
        return lightness;
    if (amount > 0)
        return std::pow(0.1F * lightness, std::max(1 - 0.6F * amount, 0.05F)) * 10 * std::exp2(1.2F * amount);
    return std::pow(0.1F * lightness, 1 - 0.4F * amount * lightness) * 10 * std::exp2(0.5F * amount * lightness);
}

float WithContrast(float lightness, float amount, float balance)
{
    const float level = std::clamp(lightness * 256 / s_whiteLightness, 0.0F, 256.0F);
    const std::vector<int>& curve = GetTables().contrast[size_t(std::clamp(int(balance * 100), -100, 100) + 100)];
    const int below = std::min(int(level), 255);
    const float curved = std::lerp(
        float(curve[size_t(below)]), below < 255 ? float(curve[size_t(below) + 1]) : 256.0F, level - float(below));
    return (level + (curved - level) * amount) * s_whiteLightness / 256;
}

// Skin and purples get less. Of two changes in one direction the larger one counts.
float SaturationFactor(float hue, float amount, float vibrance, float protection)
{
    if (amount == 0 && vibrance == 0)
        return 1;
    const float skin = Bell(hue - 1.0F / 12), magenta = Bell(0.5F - std::abs(hue - 0.4F));
    const float spared = std::min(0.9F * magenta + 0.4F * skin, 0.9F);
    const float byVibrance
        = vibrance > 0 ? (1 - spared) * vibrance * protection : std::max((1 - spared / 3) * vibrance * 1.5F, -1.0F);
    const float byAmount = amount > 0 ? (1 - 0.2F * magenta - 0.1F * skin) * amount * 0.5F : std::max(amount, -1.0F);
    const auto [low, high] = std::minmax(byAmount, byVibrance);
    return 1 + std::clamp(byAmount + byVibrance, low, high);
}

TileColour ToScreen(CAM02Model::XYZ colour, bool isGrey)
{
    const auto [x, y, z] = colour;
    const CCurveTable& encode = GetTables().encode;
    const float green = encode(-0.9689F * x + 1.8758F * y + 0.0415F * z);
    if (isGrey)
        return {green, green, green};
    return {encode(3.2406F * x - 1.5372F * y - 0.4986F * z), green, encode(0.0557F * x - 0.204F * y + 1.057F * z)};
}

} // namespace

struct CAdvancedColorProcessor::Change {
    float saturation = 0, hue = 0, brightness = 0, contrast = 0, balance = 0;
};

CAdvancedColorProcessor::CAdvancedColorProcessor(const CAdvancedColorProcessorParams& params)
    : m_params(params)
    , m_bands{BuildHueWeightTable(params.SaturationSliders), BuildHueWeightTable(params.HueSliders),
          BuildHueWeightTable(params.BrightnessSliders), BuildHueWeightTable(params.ContrastSliders)}
    , m_balance(BuildHueWeightTable(params.BalanceSliders))
    , m_hasWheels(!params.Shadows.IsNeutral() || !params.Midtones.IsNeutral() || !params.Highlights.IsNeutral())
{
    if (params.HasActiveSelections() || params.MembershipPreview)
        m_memberships = std::vector<CColorMembership>(params.Selections.begin(), params.Selections.end());
    if (!params.ShowSelectionMask || size_t(params.SelectedIndex) >= m_memberships.size())
        m_params.SelectedIndex = -1;
    if (params.Mode != ColorMode::Curves) {
        (void)GetTables(); // not by each worker in turn
        m_cube.emplace(28, [this](TileColour colour) { return ApplyModel(colour, {}); });
    }
}

void CAdvancedColorProcessor::ApplyRow(float* reds, float* greens, float* blues, int count) const
{
    if (m_cube)
        return m_cube->Apply(reds, greens, blues, count);
    for (int i = 0; i < count; ++i) {
        const TileColour colour = ApplyCurves({reds[i], greens[i], blues[i]}, {});
        std::tie(reds[i], greens[i], blues[i]) = std::tie(colour.red, colour.green, colour.blue);
    }
}

TileColour CAdvancedColorProcessor::ApplyPixelLocal(TileColour colour, const Local& local) const
{
    if (m_params.SelectedIndex >= 0 || (local.saturation == 0 && local.vibrance == 0 && local.bands.empty()))
        return ApplyPixel(colour);
    return m_cube ? ApplyModel(colour, local) : ApplyCurves(colour, local);
}

void CAdvancedColorProcessor::Transform(const uint16_t* from, uint16_t* to) const
{
    const TileColour colour = ApplyPixel({from[0] / 65535.0F, from[1] / 65535.0F, from[2] / 65535.0F});
    for (const float channel : {colour.red, colour.green, colour.blue})
        *to++ = uint16_t(Unit(channel) * 65535 + 0.5F);
}

CAdvancedColorProcessor::Change CAdvancedColorProcessor::ChangeAt(
    int hueStep, float saturation, const Local& local) const
{
    const auto step = size_t(hueStep);
    const int saturationStep = StepOf(saturation * 2.5F / 255);
    const bool isBlackAndWhite = m_params.Mode == ColorMode::BlackAndWhite;
    Change change{
        m_bands.saturation[step], m_bands.hue[step], m_bands.brightness[step], m_bands.contrast[step], m_balance[step]};
    if (m_params.SelectedIndex >= 0) { // inside it glows, outside all is dull
        const float inside = m_memberships[size_t(m_params.SelectedIndex)](hueStep, saturationStep);
        change.saturation = 2 * inside - 1;
        change.brightness = 2 * inside - 0.8F;
    }
    if (isBlackAndWhite && change.brightness < 0)
        change.brightness *= 2;
    for (size_t i = 0; i < m_memberships.size(); ++i) {
        const ColorWheelSelection& selection = m_params.Selections[i];
        const float share = isBlackAndWhite ? 0 : m_memberships[i](hueStep, saturationStep) * 0.01F;
        change.saturation += float(selection.Saturation) * share;
        change.hue += float(selection.Hue) * share * 3.141593F;
        change.brightness += float(selection.Brightness) * share;
        change.contrast += float(selection.Contrast) * share;
        change.balance += float(selection.ContrastBalance) * 0.01F;
    }
    for (const auto& [weight, tables] : local.bands) {
        change.saturation += weight * tables->saturation[step];
        change.hue += weight * tables->hue[step];
        change.brightness += weight * tables->brightness[step];
        change.contrast += weight * tables->contrast[step];
    }
    return change;
}

float CAdvancedColorProcessor::MixRatio(TileColour colour) const
{
    const float usual = 0.3F * colour.red + 0.59F * colour.green + 0.11F * colour.blue;
    const float mixed = float(m_params.MixRed) * colour.red + float(m_params.MixGreen) * colour.green
        + float(m_params.MixBlue) * colour.blue;
    return usual > 0 ? Unit(mixed / 100) / usual : 0;
}

float CAdvancedColorProcessor::WheelsLight(float tone) const
{
    const Tables& tables = GetTables();
    const auto step = size_t(StepOf(tone));
    const float shadows = m_params.Shadows.Light - 0.5F;
    return float(tables.highlights[step]) / 255 * (m_params.Highlights.Light - 0.5F) * 3
        + float(tables.midtones[step]) / 350 * (m_params.Midtones.Light - 0.5F)
        + float(tables.shadows[step]) / 255 * shadows * (shadows > 0 ? 2.2F : 1);
}

TileColour CAdvancedColorProcessor::Tinted(TileColour colour, float tone) const
{
    const auto pull = [&](const ToneWheelZone& zone, float lightness, float weight) {
        const Rgb to = HSLToRGB({WrapHue(zone.Hue / 360), 1, Unit(lightness)}, 65535);
        colour = EachChannel([&](float own, float other) { return own + (other / 65535 - own) * zone.Sat * weight; },
            colour, TileColour{float(to.red), float(to.green), float(to.blue)});
    };
    const Tables& tables = GetTables();
    const auto step = size_t(StepOf(tone));
    const ToneWheelZone &shadows = m_params.Shadows, &highlights = m_params.Highlights;
    const float inShadows = float(tables.shadows[step]) / 255, lifted = std::max(shadows.Light - 0.5F, 0.0F);
    const float darkHue
        = std::max(tables.hueLuma.Midpoint() - tables.hueLuma[int(WrapHue(shadows.Hue / 360) * 255)], 0.0F);
    pull(shadows, tone + lifted * (0.3F + 2 * darkHue * inShadows), inShadows * 0.8F);
    pull(highlights, tone - 0.05F * highlights.Sat + 0.2F * std::min(highlights.Light - 0.5F, 0.0F),
        float(tables.highlights[step]) / 255 * 0.65F);
    pull(m_params.Midtones, tone, float(tables.midtones[step]) / 350 * 0.55F);
    return colour;
}

TileColour CAdvancedColorProcessor::ApplyModel(TileColour colour, const Local& local) const
{
    const auto [red, green, blue] = EachChannel(GetTables().decode, colour);
    const auto [lightness, saturation, degrees] = m_model.Forward({0.4124F * red + 0.3576F * green + 0.1805F * blue,
        0.2126F * red + 0.7152F * green + 0.0722F * blue, 0.0193F * red + 0.1192F * green + 0.9505F * blue});
    const float hue = WrapHue(degrees / 360 + 0.9111111F); // red at 0
    if (m_params.MembershipPreview) {
        float sum = 0;
        for (const CColorMembership& membership : m_memberships)
            sum += membership(StepOf(hue), StepOf(saturation * 2.5F / 255));
        return ToScreen(m_model.Reverse({sum * s_whiteLightness, 0, 0}), true);
    }

    const Change change = ChangeAt(StepOf(hue), saturation, local);
    const float tone = lightness / s_whiteLightness;
    CAM02Model::Appearance changed{
        WithContrast(Brightened(lightness, saturation * saturation * 0.0001F * change.brightness), change.contrast,
            change.balance),
        saturation, degrees + change.hue * 45};
    const float protection = saturation > 50 ? 1 - Bell(hue - 0.75F) * (saturation - 50) * 0.02F : 1; // of deep blues
    float amount = local.saturation + m_params.GlobalSaturation;
    amount = (amount > 0 ? amount * protection : amount) + change.saturation;

    if (m_params.Mode == ColorMode::BlackAndWhite) {
        if (std::max({m_params.MixRed, m_params.MixGreen, m_params.MixBlue}) >= 0)
            changed.lightness *= MixRatio(colour);
        changed.saturation *= m_params.TintAmount;
        changed.hueDegrees = m_params.TintHue + 32;
        amount = local.saturation;
    }
    changed.lightness += float(m_params.MixBrightness) * s_whiteLightness / 255 + (m_hasWheels ? WheelsLight(tone) : 0);
    changed.saturation *= SaturationFactor(hue, amount, local.vibrance + m_params.GlobalVibrance, protection);
    changed.hueDegrees += m_params.HueRotation * 180;
    const TileColour result = ToScreen(m_model.Reverse(changed), changed.saturation <= 0);
    return m_hasWheels ? Tinted(result, tone) : result;
}

} // namespace orv
