// The steps that change colours.
#include "Common/PImage/Colour/CColorTemperatureConverter.h"
#include "Common/PImage/Colour/Hsl.h"
#include "Common/PImage/Develop/Private/DevelopPass.h"

#include <QVarLengthArray>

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

bool ChangesColours(const CSelectiveAdjustmentSettings& entry)
{
    return CLocalColours::Values(entry) != CLocalColours::Values(CSelectiveAdjustmentSettings());
}

std::optional<CAdvancedColorProcessorParams> GetColourParams(const CDevelopParams& params, bool isRaw)
{
    // Darker lights look pale. A RAW file has its colours still to come.
    const int saturation = !params.Exposure.Active ? 0
        : isRaw                                    ? params.Exposure.Saturation
                : params.Exposure.Saturation + int(std::lround(params.Exposure.HighlightRecovery * 20));
    const bool isLocal = std::ranges::any_of(
        Tuning(params, LocalAdjustment::Any), [](LocalEntry local) { return ChangesColours(*local.entry); });
    if (!isLocal && saturation == 0 && !params.HasColorAdjustment() && !params.HasColorWheelAdjustment()
        && !params.HasToneWheelAdjustment())
        return {};

    CAdvancedColorProcessorParams colours;
    colours.GlobalSaturation = float(saturation) / 100;
    if (params.Exposure.Active)
        colours.GlobalVibrance = float(params.Exposure.Vibrance) / 100;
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

CLocalColours::Values::Values(const CSelectiveAdjustmentSettings& entry)
    : saturation(entry.Saturation)
    , vibrance(entry.Vibrance)
    , bands{entry.BandSaturation, entry.BandHue, entry.BandBrightness, entry.BandContrast}
{
}

CLocalColours::CLocalColours(const CAdvancedColorProcessor& processor, const Values& values)
    : saturation(float(values.saturation) / 100)
    , vibrance(float(values.vibrance) / 100)
    , bands{BuildHueWeightTable(Scaled(values.bands[0])), BuildHueWeightTable(Scaled(values.bands[1], 0.02F)),
          BuildHueWeightTable(Scaled(values.bands[2])), BuildHueWeightTable(Scaled(values.bands[3]))}
    , m_half(MakeCube(processor, 0.5F))
    , m_full(MakeCube(processor, 1))
{
}

CColourCube CLocalColours::MakeCube(const CAdvancedColorProcessor& processor, float weight) const
{
    const CAdvancedColorProcessor::Local::Bands own{weight, &bands};
    return {28, [&](TileColour colour) {
                return processor.ApplyPixelLocal(colour, {saturation * weight, vibrance * weight, {&own, 1}});
            }};
}

// Along a parabola, since hues go round.
void CLocalColours::Apply(PixelRun& run, const RunColours& before, const uint8_t* weights) const
{
    const auto through = [&](const CColourCube& cube) {
        RunColours colours = before;
        cube.Apply(colours[0].data(), colours[1].data(), colours[2].data(), run.count);
        return colours;
    };
    const RunColours half = through(m_half), full = through(m_full);
    for (size_t c = 0; c < 3; ++c) {
        for (size_t i = 0, count = size_t(run.count); i < count; ++i) {
            const float none = run.planes[c][i], t = float(weights[i]) / 255;
            run.planes[c][i] = Unit(
                none + t * (4 * half[c][i] - 3 * none - full[c][i] + 2 * t * (none + full[c][i] - 2 * half[c][i])));
        }
    }
}

void AddAdvancedColour(CRowSteps& steps, const PassContext& context)
{
    if (!context.colours)
        return;
    using Local = CAdvancedColorProcessor::Local;
    steps.Add([colours = context.colours, locals = context.localColours](PixelRun& run) {
        const RunColours before{run.planes[0], run.planes[1], run.planes[2]};
        colours->ApplyRow(run.planes[0].data(), run.planes[1].data(), run.planes[2].data(), run.count);
        QVarLengthArray<std::pair<const uint8_t*, const CLocalColours*>, 24> reaching;
        for (const auto& [slot, own] : locals) {
            if (const uint8_t* weights = run.Weights(slot);
                std::any_of(weights, weights + run.count, std::identity())) {
                own->Apply(run, before, weights);
                reaching.emplace_back(weights, own.get());
            }
        }
        for (size_t i = 0; reaching.size() > 1 && i < size_t(run.count); ++i) {
            std::array<Local::Bands, 24> bands;
            Local sum;
            for (const auto [weights, own] : reaching) {
                if (const float weight = float(weights[i]) / 255; weight > 0) {
                    bands[sum.bands.size()] = {weight, &own->bands};
                    sum = {sum.saturation + weight * own->saturation, sum.vibrance + weight * own->vibrance,
                        {bands.data(), sum.bands.size() + 1}};
                }
            }
            if (sum.bands.size() > 1)
                Assign(colours->ApplyPixelLocal({before[0][i], before[1][i], before[2][i]}, sum), run.planes[0][i],
                    run.planes[1][i], run.planes[2][i]);
        }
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
