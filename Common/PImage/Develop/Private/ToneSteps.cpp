// The steps that change tones: exposure, the tone equalizer, contrast, fill light and curves.
#include "Common/PImage/Develop/Private/DevelopPass.h"
#include "Common/Utils/CurveSpline.h"

#include <numbers>

namespace orv {

namespace {

double FillLight(double value, double amount)
{
    const double strength = 20 * amount * amount;
    return strength > 0 ? std::log1p(strength * value) / std::log1p(strength) : value;
}

// How far a contrast of 50 moves a tone.
double ContrastShift(double value)
{
    return (std::sin((value - 0.5) * std::numbers::pi) + 1) / 2 - value;
}

float ContrastFactor(float amount)
{
    return amount * (amount > 0 ? 0.02F : 0.01F);
}

CurveSpline SplineThrough(CurveNodes nodes)
{
    for (QPointF& node : nodes)
        node = QPointF((node * 1000).toPoint()) / 1000;
    std::ranges::stable_sort(nodes, {}, &QPointF::x);
    const auto twice = std::ranges::unique(nodes, {}, &QPointF::x);
    nodes.erase(twice.begin(), twice.end());
    return CurveSpline(nodes.size() < 2 ? DevelopCurve().Nodes : nodes);
}

// A channel's own curve comes first, then the master.
CRowSteps::Curve CurvesOf(const DevelopCurveSet& curves, bool withGammas)
{
    std::array<CurveSpline, 4> splines;
    std::array<double, 4> exponents;
    for (size_t i = 0; i < 4; ++i) {
        splines[i] = SplineThrough(curves[i].Nodes);
        exponents[i] = withGammas ? 1 / (curves[0].Gamma * curves[i].Gamma) : 1;
    }
    return [=](size_t channel, double value) {
        value = std::max(splines[0].Evaluate(splines[channel + 1].Evaluate(value)), 0.0);
        return exponents[channel + 1] == 1 ? value : std::pow(value, exponents[channel + 1]);
    };
}

// Looks a value of the surroundings up among the curve's 256.
void ReadAround(const PixelRun& run, const CDIB& levels, const std::array<float, 257>& curve, PixelRun::Values& values)
{
    run.Sample(levels, 0, values);
    for (float& value : std::span(values).first(size_t(run.count))) {
        const float place = value * 255, *at = &curve[size_t(place)];
        value = at[0] + (at[1] - at[0]) * (place - float(int(place)));
    }
}

std::array<float, 257> TableOf(
    const LightCurve& curve, double (*change)(double) = [](double value) { return value; })
{
    std::array<float, 257> table;
    for (size_t i = 0; i < table.size(); ++i)
        table[i] = float(change(curve[std::min<size_t>(i, 255)]));
    return table;
}

bool HasResponseGains(const PassContext& context)
{
    return context.raw && context.levels.white && context.params.Lighting.UseResponseCurves;
}

} // namespace

void AddExposure(CRowSteps& steps, const CDevelopParams& params)
{
    if (const double recovery = params.Exposure.HighlightRecovery; params.Exposure.Active && recovery > 0)
        steps.AddCurve([=](double value) {
            return std::lerp(value, std::log(1 - 0.99 * value) / std::log(0.01), recovery * 0.3);
        });

    const CLocalAmount stops = TuningAmount(params, LocalAdjustment::Exposure);
    if (stops.IsLocal()) {
        steps.Add([stops, &exposed = ExposureToneTable()](PixelRun& run) {
            const PixelRun::Values own = stops.Along(run);
            ForEachPixel(run, [&](size_t i, auto&... channels) {
                if (own[i] != 0)
                    ((channels = exposed(channels, ExposureAmount(own[i]))), ...);
            });
        });
    } else if (!stops.IsZero()) {
        steps.AddCurve([factor = std::exp2(stops.Global())](double value) { return ExposureToneCurve(value, factor); });
    }
}

// The brightest of the surroundings chooses a gain; the darkest, how much further from white a pixel goes.
void AddToneEqualizer(CRowSteps& steps, const PassContext& context)
{
    if (!context.levels.white)
        return;
    const bool isBrightened = HasResponseGains(context);
    static const CSurfaceTable s_brightened([](double value, double amount) { // by -4 to 4 stops
        const double range = std::log(50.0), gain = std::exp2(3 * (amount * 8 - 4));
        return std::cbrt(std::log1p(std::expm1(range * value * value * value) * gain) / range);
    });
    const auto amounts
        = TableOf(context.brightening, [](double gain) { return (std::log2(std::max(gain, 1e-3)) + 4) / 8; });
    steps.Add([=, levels = context.levels, darkening = TableOf(context.darkening)](PixelRun& run) {
        PixelRun::Values amount, away;
        ReadAround(run, *levels.white, amounts, amount);
        ReadAround(run, isBrightened ? *levels.white : *levels.black, darkening, away);
        ForEachPixel(run, [&](size_t i, auto&... channels) {
            ((channels = Unit(1 - away[i] * (1 - (isBrightened ? channels : s_brightened(channels, amount[i]))))), ...);
        });
    });
}

void AddResponseGains(CRowSteps& steps, const PassContext& context)
{
    if (!HasResponseGains(context))
        return;
    steps.Add([white = context.levels.white, brightening = TableOf(context.brightening)](PixelRun& run) {
        PixelRun::Values gains;
        ReadAround(run, *white, brightening, gains);
        ForEachPixel(run, [&](size_t i, auto&... channels) { ((channels = Unit(channels * gains[i])), ...); });
    });
}

void AddContrast(CRowSteps& steps, const CDevelopParams& params)
{
    const CLocalAmount amount = TuningAmount(params, LocalAdjustment::Contrast);
    if (amount.IsLocal()) {
        static const CCurveTable s_shift(ContrastShift);
        steps.Add([=](PixelRun& run) {
            const PixelRun::Values own = amount.Along(run);
            ForEachPixel(run, [&](size_t i, auto&... channels) {
                if (own[i] != 0)
                    ((channels
                         = Unit(channels + s_shift(channels) * ContrastFactor(std::clamp(own[i], -100.0F, 100.0F)))),
                        ...);
            });
        });
    } else if (!amount.IsZero()) {
        steps.AddCurve(
            [factor = ContrastFactor(amount.Global())](double value) { return value + ContrastShift(value) * factor; });
    }
}

CRowSteps::Step MakeFillLight(const CLocalAmount& amount, size_t planes)
{
    if (!amount.IsLocal())
        return [planes, curve = CCurveTable([&](double value) { return FillLight(value, amount.Global()); })](
                   PixelRun& run) {
            for (size_t c = 0; c < planes; ++c)
                curve.Apply(run.planes[c].data(), run.count);
        };
    static const CSurfaceTable s_filled(FillLight);
    return [=](PixelRun& run) {
        const PixelRun::Values own = amount.Along(run);
        for (size_t i = 0; i < size_t(run.count); ++i)
            for (size_t c = 0; own[i] > 0 && c < planes; ++c)
                run.planes[c][i] = s_filled(run.planes[c][i], own[i]);
    };
}

void AddFillLight(CRowSteps& steps, const CDevelopParams& params)
{
    const CLocalAmount amount = TuningAmount(params, LocalAdjustment::FillLight);
    if (amount.IsLocal())
        steps.Add(MakeFillLight(amount, 3));
    else if (!amount.IsZero())
        steps.AddCurve([own = amount.Global()](double value) { return FillLight(value, own); });
}

void AddCurveSet(CRowSteps& steps, const DevelopCurveSet& curves, bool withGammas)
{
    const CRowSteps::Curve all = CurvesOf(curves, withGammas);
    if (curves[1] == curves[2] && curves[2] == curves[3])
        steps.AddCurve([=](double value) { return all(0, value); });
    else
        steps.AddCurves(all);
}

void AddToneCurves(CRowSteps& steps, const CDevelopParams& params)
{
    const DevelopCurveSet global = params.HasToneCurves() ? params.ToneCurves.Curves : DevelopCurveSet();
    const std::vector<LocalEntry> entries = CollectLocal(params, AdjustmentFamily::Tuning, LocalAdjustment::Curves);
    if (entries.empty()) {
        if (params.HasToneCurves())
            AddCurveSet(steps, global, true);
        return;
    }
    // Each local curve adds its own change to what the global ones make of a value.
    struct Channel {
        CCurveTable global;
        std::vector<std::pair<size_t, CCurveTable>> changes = {};
    };
    std::vector<Channel> channels;
    for (size_t c = 0; c < 3; ++c) {
        channels.push_back(
            {CCurveTable([&, all = CurvesOf(global, true)](double value) { return Unit(float(all(c, value))); })});
        for (const auto [slot, entry] : entries) {
            const CurveSpline master = SplineThrough(entry->Curves[0]), own = SplineThrough(entry->Curves[c + 1]);
            channels[c].changes.emplace_back(slot, [&](double value) {
                return std::clamp(master.Evaluate(value), 0.0, 1.0) + std::clamp(own.Evaluate(value), 0.0, 1.0)
                    - 2 * value;
            });
        }
    }
    steps.Add([channels = std::move(channels)](PixelRun& run) {
        for (size_t c = 0; c < 3; ++c) {
            const PixelRun::Values before = run.planes[c];
            channels[c].global.Apply(run.planes[c].data(), run.count);
            for (const auto& [slot, change] : channels[c].changes) {
                const uint8_t* weights = run.Weights(slot);
                for (size_t i = 0; i < size_t(run.count); ++i)
                    if (weights[i])
                        run.planes[c][i] += change(before[i]) * float(weights[i]) / 255;
            }
        }
        ForEachPixel(run, [](size_t, auto&... values) { ((values = Unit(values)), ...); });
    });
}

} // namespace orv
