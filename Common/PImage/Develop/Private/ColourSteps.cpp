// The steps that change colours.
#include "Common/PImage/Colour/CColorTemperatureConverter.h"
#include "Common/PImage/Colour/Hsl.h"
#include "Common/PImage/Develop/Private/DevelopPass.h"

#include <numbers>

namespace orv {

namespace {

constexpr float s_turn = 2 * std::numbers::pi_v<float>;

std::array<float, 8> Scaled(const std::array<int, 8>& sliders, float factor = 0.01F)
{
    std::array<float, 8> values;
    std::ranges::transform(sliders, values.begin(), [=](int slider) { return float(slider) * factor; });
    return values;
}

std::vector<LocalEntry> Tuning(const CDevelopParams& params, LocalAdjustment kind)
{
    return CollectLocal(params, AdjustmentFamily::Tuning, kind);
}

// What makes a light of this colour white, without changing the brightness.
std::array<double, 3> ComputeWhiteBalanceMultipliers(int kelvin, int tint, double strength)
{
    std::array<double, 3> cast{1, 1, 1};
    for (const Rgb colour :
        {CColorTemperatureConverter().TemperatureToColor(kelvin), CColorTemperatureConverter::GetTintColor(tint)}) {
        const double luma = std::max((306 * colour.red + 601 * colour.green + 117 * colour.blue) >> 10, 1);
        cast = {cast[0] * colour.red / luma, cast[1] * colour.green / luma, cast[2] * colour.blue / luma};
    }
    for (double& channel : cast)
        channel = 1 / std::max((channel - 1) * strength + 1, 0.01);
    return cast;
}

Hsl HslOf(float red, float green, float blue)
{
    const auto deep = [](float value) { return int(Unit(value) * 65535 + 0.5F); };
    return RGBToHSL({deep(red), deep(green), deep(blue)}, 65535);
}

TileColour ColourOf(Hsl tone)
{
    const Rgb colour = HSLToRGB(tone, 65535);
    return {float(colour.red) / 65535, float(colour.green) / 65535, float(colour.blue) / 65535};
}

void Assign(TileColour colour, float& red, float& green, float& blue)
{
    red = colour.red;
    green = colour.green;
    blue = colour.blue;
}

} // namespace

std::optional<CAdvancedColorProcessorParams> GetColourParams(const CDevelopParams& params)
{
    const bool isLocal = std::ranges::any_of(
        std::array{LocalAdjustment::Saturation, LocalAdjustment::Vibrance, LocalAdjustment::Bands},
        [&](LocalAdjustment kind) { return !Tuning(params, kind).empty(); });
    if (!isLocal && !params.HasColorAdjustment() && !params.HasColorWheelAdjustment()
        && !params.HasToneWheelAdjustment())
        return {};

    CAdvancedColorProcessorParams colours;
    if (params.Exposure.Active) {
        colours.GlobalSaturation = float(params.Exposure.Saturation) / 100;
        colours.GlobalVibrance = float(params.Exposure.Vibrance) / 100;
    }
    if (params.HasColorWheelAdjustment()) {
        colours.Selections = params.ColorWheel.Selections;
        colours.ShowSelectionMask = params.ColorWheel.ShowSelectionMask;
        colours.SelectedIndex = params.ColorWheel.SelectedIndex;
    }
    const CDevelopAdvancedHSLParams hsl = params.AdvancedHSL.Active ? params.AdvancedHSL : CDevelopAdvancedHSLParams();
    if (params.Exposure.IsBlackAndWhite()) {
        colours.Mode = ColorMode::BlackAndWhite;
        if (const CDevelopAdvancedBlackAndWhiteParams& bands = params.AdvancedBlackAndWhite; bands.Active) {
            colours.BrightnessSliders = Scaled(bands.BrightnessBandValues);
            colours.ContrastSliders = Scaled(bands.ContrastStrengthBandValues);
            colours.BalanceSliders = Scaled(bands.ContrastBalanceBandValues);
            colours.TintAmount = float(bands.TintAmount) / 100;
            colours.TintHue = float(bands.TintHue);
        }
    } else if (params.AdvancedHSL.Mode == ColorMode::Curves) {
        colours.Mode = ColorMode::Curves;
        colours.HueCurve = hsl.HueCurve;
        colours.SaturationCurve = hsl.SaturationCurve;
        colours.BrightnessCurve = hsl.BrightnessCurve;
    } else {
        colours.HueSliders = Scaled(hsl.HueSliders);
        colours.SaturationSliders = Scaled(hsl.SaturationSliders);
        colours.BrightnessSliders = Scaled(hsl.BrightnessSliders);
        colours.ContrastSliders = Scaled(hsl.ContrastSliders);
        colours.BalanceSliders = Scaled(hsl.BalanceSliders);
        if (params.HasToneWheelAdjustment())
            std::tie(colours.Shadows, colours.Midtones, colours.Highlights)
                = std::tie(params.ToneWheel.Shadows, params.ToneWheel.Midtones, params.ToneWheel.Highlights);
    }
    return colours;
}

void AddAdvancedColour(CRowSteps& steps, const PassContext& context)
{
    if (!context.colours)
        return;
    using Processor = CAdvancedColorProcessor;
    std::vector<std::pair<size_t, Processor::BandTables>> bands;
    for (const auto [slot, entry] : Tuning(context.params, LocalAdjustment::Bands))
        bands.push_back({slot,
            {BuildHueWeightTable(Scaled(entry->BandSaturation)), BuildHueWeightTable(Scaled(entry->BandHue, 0.02F)),
                BuildHueWeightTable(Scaled(entry->BandBrightness)), BuildHueWeightTable(Scaled(entry->BandContrast))}});
    const CLocalAmount saturation = TuningAmount(context.params, LocalAdjustment::Saturation);
    const CLocalAmount vibrance = TuningAmount(context.params, LocalAdjustment::Vibrance);
    if (bands.empty() && saturation.IsZero() && vibrance.IsZero()) {
        steps.Add([colours = context.colours](PixelRun& run) {
            ForEachPixel(
                run, [&](size_t, auto&... channels) { Assign(colours->ApplyPixel({channels...}), channels...); });
        });
        return;
    }
    steps.Add([=, colours = context.colours](PixelRun& run) {
        const PixelRun::Values saturations = saturation.Along(run), vibrances = vibrance.Along(run);
        std::array<const uint8_t*, 24> weights;
        std::ranges::transform(bands, weights.begin(), [&](const auto& one) { return run.Weights(one.first); });
        ForEachPixel(run, [&](size_t i, auto&... channels) {
            std::array<Processor::Local::Bands, 24> here;
            size_t count = 0;
            for (size_t one = 0; one < bands.size(); ++one)
                if (weights[one][i])
                    here[count++] = {float(weights[one][i]) / 255, &bands[one].second};
            Assign(colours->ApplyPixelLocal(
                       {channels...}, {saturations[i] / 100, vibrances[i] / 100, {here.data(), count}}),
                channels...);
        });
    });
}

// It fades out towards white, which has no room for a cast. A RAW file has had its global balance in the camera's
// colours, and takes half of a local one, since its light is still linear.
void AddWhiteBalance(CRowSteps& steps, const CDevelopParams& params, bool isRaw)
{
    const CDevelopWhiteBalanceParams& balance = params.WhiteBalance;
    const bool isGlobal
        = !isRaw && balance.IsCustom() && (balance.Temperature != balance.s_neutralTemperature || balance.Tint != 0);
    const std::vector<LocalEntry> entries = Tuning(params, LocalAdjustment::WhiteBalance);
    if (!isGlobal && (entries.empty() || params.Exposure.IsBlackAndWhite()))
        return;
    std::array<CLocalAmount, 3> multipliers;
    for (size_t c = 0; c < 3; ++c) {
        multipliers[c]
            = {isGlobal ? ComputeWhiteBalanceMultipliers(balance.Temperature, balance.Tint, balance.Strength * 0.01)[c]
                        : 1,
                entries, [&](const SelectiveAdjustmentEntry& entry) {
                    return (ComputeWhiteBalanceMultipliers(TemperatureFromSlider(entry.Temp), entry.Tint, 1)[c] - 1)
                        * (isRaw ? 0.5 : 1);
                }};
    }
    steps.Add([=](PixelRun& run) {
        const PixelRun::Values reds = multipliers[0].Along(run), greens = multipliers[1].Along(run),
                               blues = multipliers[2].Along(run);
        ForEachPixel(run, [&](size_t i, float& red, float& green, float& blue) {
            const float luma = 0.2988F * red + 0.5869F * green + 0.1143F * blue, fourth = luma * luma * luma * luma;
            const auto times = [weight = 1 - fourth * fourth](float multiplier, float least, float most) {
                return 1 + (std::min(std::max(multiplier, least), most) - 1) * weight;
            };
            red = Unit(red * times(reds[i], 0.61F, 1.85F));
            green = Unit(green * times(greens[i], 0.83F, 1.299F));
            blue = Unit(blue * times(blues[i], 0.46F, 2.56F));
        });
    });
}

void AddDefringe(CRowSteps& steps, const PassContext& context)
{
    if (!context.fringes)
        return;
    const CDevelopChromaticAberrationParams& wanted = context.params.ChromaticAberration;
    const float hue = float(wanted.DefringeColor - 50) * 0.005F + 0.8F;
    const float strength
        = float(wanted.DefringeStrength) * 0.1F * (0.9F + float(wanted.DefringeRadius) * context.scale * 0.1F);
    steps.Add([=, fringes = context.fringes](PixelRun& run) {
        const uint8_t* edges = run.RowOf(*fringes);
        ForEachPixel(run, [&](size_t i, auto&... channels) {
            if (!edges[i])
                return;
            Hsl tone = HslOf(channels...);
            const float away = WrapHue(tone.hue - hue + 0.5F) - 0.5F, weight = std::exp(-128 * away * away);
            tone.saturation *= Unit(1 - float(edges[i]) / 128 * weight * strength);
            if (weight > 0.1F)
                Assign(ColourOf(tone), channels...);
        });
    });
}

// Where several meet, their hues add up as arrows do.
void AddOverlayColour(CRowSteps& steps, const CDevelopParams& params)
{
    struct Overlay {
        size_t slot;
        float saturation, cosine, sine;
    };
    std::vector<Overlay> overlays;
    for (const auto [slot, entry] : Tuning(params, LocalAdjustment::Overlay))
        overlays.push_back({slot, entry->OverlaySaturation, std::cos(s_turn * entry->OverlayHue),
            std::sin(s_turn * entry->OverlayHue)});
    if (overlays.empty() || params.Exposure.IsBlackAndWhite())
        return;
    steps.Add([=](PixelRun& run) {
        PixelRun::Values total{}, across{}, up{};
        for (const Overlay& overlay : overlays) {
            const uint8_t* weights = run.Weights(overlay.slot);
            for (size_t i = 0; i < size_t(run.count); ++i) {
                const float amount = overlay.saturation * float(weights[i]) / 255;
                total[i] += amount;
                across[i] += overlay.cosine * amount * amount;
                up[i] += overlay.sine * amount * amount;
            }
        }
        ForEachPixel(run, [&](size_t i, auto&... channels) {
            if (total[i] <= 0)
                return;
            const float strength = std::sqrt(across[i] * across[i] + up[i] * up[i]) / total[i];
            const Hsl own = HslOf(channels...);
            const TileColour to = ColourOf({WrapHue(std::atan2(up[i], across[i]) / s_turn),
                Unit(std::max(own.saturation, strength)), own.lightness});
            Assign(EachChannel(
                       [&](float a, float b) { return a + (b - a) * strength * 0.4F; }, TileColour{channels...}, to),
                channels...);
        });
    });
}

void AddCrossProcess(CRowSteps& steps, const CDevelopParams& params)
{
    if (!params.Style.Active || params.Style.CrossProcessStrength == 0)
        return;
    steps.AddCurves([strength = params.Style.CrossProcessStrength](size_t channel, double value) {
        const double crossed = channel == 0 ? std::min(1.1 * std::pow(value, 1.3), 1.0)
            : channel == 1                  ? (std::sin((value - 0.5) * std::numbers::pi) + 1) / 2
                                            : 0.8 * value + 0.1;
        return std::lerp(value, crossed, strength);
    });
}

void AddSplitTone(CRowSteps& steps, const CDevelopParams& params)
{
    const CDevelopSplitToneParams& split = params.SplitTone;
    if (!split.Active || (!split.ShadowsSaturation && !split.HighlightsSaturation))
        return;
    const CCurveTable inShadows([&](double lightness) {
        const auto falling = [&](double at) {
            const double beyond = std::max(at - (std::abs(split.Balance) * 0.015 + 0.25), 0.0);
            return std::exp(-beyond * beyond / (2 * 0.216 * 0.216));
        };
        return split.Balance < 0 ? falling(lightness) : 1 - falling(1 - lightness);
    });
    // How far each channel of a full colour lies from its lightness, from -1 to 1.
    const auto swingOf = [](int degrees) {
        const TileColour full = ColourOf({WrapHue(float(degrees) / 360), 1, 0.5F});
        return std::array{2 * full.red - 1, 2 * full.green - 1, 2 * full.blue - 1};
    };
    steps.Add([=, dark = swingOf(split.ShadowsHue), light = swingOf(split.HighlightsHue)](PixelRun& run) {
        PixelRun::Values lightness;
        ForEachPixel(run, [&](size_t i, auto... channels) {
            lightness[i] = (TileColour{channels...}.Least() + TileColour{channels...}.Most()) / 2;
        });
        PixelRun::Values shadows = lightness;
        inShadows.Apply(shadows.data(), run.count);
        for (size_t c = 0; c < 3; ++c) {
            for (size_t i = 0, count = size_t(run.count); i < count; ++i) {
                float& value = run.planes[c][i];
                const float room = std::min(lightness[i], 1 - lightness[i]), toGrey = lightness[i] - value;
                value += ((toGrey + room * dark[c]) * shadows[i] * float(split.ShadowsSaturation)
                             + (toGrey + room * light[c]) * (1 - shadows[i]) * float(split.HighlightsSaturation))
                    * 0.0075F;
            }
        }
    });
}

} // namespace orv
