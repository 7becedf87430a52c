#include "Common/PImage/Filters/Tone/CLCELightCurve.h"

#include "Common/PImage/Private/FilterTools.h"

#include <numeric>

namespace orv {

using enum LightSide;

namespace {

constexpr std::array BothSides{Brightening, Darkening};

LightCurve Level()
{
    return MakeBump(0, 1, FlatSide::None, 0);
}

// Both distances from 1 together.
LightCurve Plus(LightCurve curve, const LightCurve& other, double times = 1)
{
    std::ranges::transform(
        curve, other, curve.begin(), [times](double own, double more) { return own + (more - 1) * times; });
    return curve;
}

LightCurve Band(size_t index, size_t count, double sigma = 0)
{
    return MakeBump(
        count == 1 ? 127.5 : 255.0 * double(index) / double(count - 1), sigma > 0 ? sigma : 150.0 / double(count));
}

// From the tones that the side is meant for on, no weight is larger than the one before.
void KeepFalling(LightSide side, std::vector<double>& weights, double most, double scale = 1)
{
    for (size_t i = 0; i < weights.size(); ++i) {
        double& weight = weights[side == Brightening ? i : weights.size() - 1 - i];
        most = weight = std::min(most, weight * scale);
    }
}

struct ToneRanges {
    LightCurve shadows = MakeBump(30, 50, FlatSide::Below), midtones = MakeBump(90, 50),
               highlights = MakeBump(150, 50, FlatSide::Above);
};

std::optional<CLCELightCurve::Spread> SpreadOf(const LevelCounts& counts)
{
    const auto moment = [&](double around, int power) {
        double sum = 0;
        for (size_t i = 0; i < counts.size(); ++i)
            sum += counts[i] * std::pow(double(i) - around, power);
        return sum;
    };
    const double total = moment(0, 0);
    if (total == 0)
        return std::nullopt;
    const double mean = moment(0, 1) / total;
    return CLCELightCurve::Spread{mean, std::sqrt(moment(mean, 2) / total), moment(mean, 3) / total / (255 * 255)};
}

} // namespace

LightCurve MakeBump(double centre, double sigma, FlatSide flat, double height)
{
    LightCurve curve;
    for (size_t level = 0; level < curve.size(); ++level) {
        const double away = (double(level) - centre) / std::max(sigma, 1e-3);
        const bool isFlat = (flat == FlatSide::Below && away < 0) || (flat == FlatSide::Above && away > 0);
        curve[level] = 1 + height * (isFlat ? 1 : std::exp(-away * away / 2));
    }
    return curve;
}

ZoneBrightness MeasureZoneBrightness(const CDIBPtr& picture)
{
    const CDIBPtr gray = GrayOf(picture);
    if (!gray)
        return {};
    ZoneBrightness zones;
    for (int zone = 0; zone < 9; ++zone) {
        const auto third = [](int side, int index) {
            return std::pair(side * index / 3, std::max(side * (index + 1) / 3, side * index / 3 + 1));
        };
        const auto [left, right] = third(gray->GetWidth(), zone % 3);
        const auto [first, end] = third(gray->GetHeight(), zone / 3);
        uint64_t sum = 0;
        for (int y = first; y < end; ++y)
            WithSamples(*gray, [&]<typename Sample>(Sample) {
                sum = std::accumulate(RowOf<Sample>(*gray, y) + left, RowOf<Sample>(*gray, y) + right, sum);
            });
        const double mean = double(sum) / MostOf(*gray) / (right - left) / (end - first);
        zones = {zones.mean + mean / 9, std::min(zones.darkest, mean), std::max(zones.brightest, mean),
            zone == 4 ? mean : zones.centre};
    }
    return zones;
}

CLCELightCurve::CLCELightCurve()
    : m_halves{Half{Level()}, Half{Level()}}
{
}

void CLCELightCurve::SetImageStatistics(std::shared_ptr<const LevelStatistics> pStatistics)
{
    if (!pStatistics || (m_pStatistics && (m_pStatistics == pStatistics || *m_pStatistics == *pStatistics)))
        return;
    m_pStatistics = std::move(pStatistics);
    for (const LightSide side : BothSides) {
        Of(side).clipping.emplace(side == Brightening ? m_pStatistics->white : m_pStatistics->black, side);
        Of(side).bands.clear();
    }
    OnCurvesChanged();
}

void CLCELightCurve::ClearStatistics()
{
    m_halves = {Half{Level()}, Half{Level()}};
    m_pStatistics = {};
}

void CLCELightCurve::SetOutputHistogram(const LevelCounts& counts)
{
    m_outputHistogram = counts;
    OnCurvesChanged();
}

void CLCELightCurve::SetPerceptual(bool on)
{
    if (std::exchange(m_isPerceptual, on) != on)
        Of(Brightening).bands.clear();
}

void CLCELightCurve::SetCurve(LightSide side, const LightCurve& curve)
{
    Of(side).curve = curve;
    OnCurvesChanged();
}

void CLCELightCurve::ResetCurve(LightSide side)
{
    SetCurve(side, Level());
}

void CLCELightCurve::SaveCurves()
{
    for (Half& half : m_halves)
        half.saved = half.curve;
}

void CLCELightCurve::DiscardSavedCurves()
{
    for (Half& half : m_halves)
        half.saved.reset();
}

double CLCELightCurve::FindClippingScale(LightSide side, const LightCurve& curve, double fraction) const
{
    return m_pStatistics ? Of(side).clipping->FindScale(curve, fraction, m_isPerceptual) : 0;
}

std::optional<double> CLCELightCurve::GetClippedFraction(LightSide side) const
{
    const Half& half = Of(side);
    if (!m_pStatistics)
        return std::nullopt;
    return double(half.clipping->Count(half.curve, 1, m_isPerceptual))
        / std::max(double(half.clipping->GetPixelCount()), 1.0);
}

double CLCELightCurve::GetHeadroom(LightSide side, double fraction) const
{
    const double scale = FindClippingScale(side, GetCurve(side), fraction);
    return scale > 0 ? 1 / scale : 0;
}

LightCurve CLCELightCurve::GetAutomaticCurve(LightSide side) const
{
    return m_pStatistics ? Of(side).clipping->AutomaticCurve(m_isPerceptual) : LightCurve();
}

void CLCELightCurve::ScaleToClip(LightSide side, double fraction, double amount, bool mayRise, bool mayFall)
{
    const double scale = FindClippingScale(side, GetCurve(side), fraction) * amount;
    if ((scale <= 1 || mayRise) && (scale >= 1 || mayFall))
        SetCurve(side, ScaleCurve(GetCurve(side), scale, 2 * GetMaxFactor(side)));
}

LightCurve CLCELightCurve::SumBands(LightSide side, std::span<const double> weights, double amplitude)
{
    LightCurve curve = Level();
    for (size_t i = 0; i < weights.size(); ++i)
        curve = Plus(curve, Band(i, weights.size()), weights[i] * amplitude * GetMaxFactor(side));
    return curve;
}

bool CLCELightCurve::SetBands(LightSide side, std::span<const double> weights)
{
    if (weights.size() <= 256)
        SetCurve(side, SumBands(side, weights));
    return weights.size() <= 256;
}

std::vector<double> CLCELightCurve::FitBands(LightSide side, double fraction, int count, double compression) const
{
    if (!m_pStatistics || count < 1 || count > 256)
        return {};
    std::vector<double>& bands = Of(side).bands;
    if (std::exchange(Of(side).bandsFraction, fraction) != fraction || bands.size() != size_t(count)) {
        bands.resize(size_t(count));
        for (size_t i = 0; i < bands.size(); ++i)
            bands[i] = FindClippingScale(side, Band(i, bands.size()), side == Brightening ? fraction : fraction / count)
                / GetMaxFactor(side);
        for (int round = 0; round < 10; ++round) {
            const double scale = FindClippingScale(side, SumBands(side, bands), fraction);
            if (std::abs(scale - 1) < 0.001)
                break;
            KeepFalling(side, bands, 1, scale);
        }
    }
    std::vector<double> weights = bands;
    KeepFalling(side, weights, (side == Brightening ? weights.front() : weights.back()) * compression);
    return weights;
}

bool CLCELightCurve::BuildCurve(LightSide side, double compression, double fraction, double amplitude, int count)
{
    const std::vector<double> weights = FitBands(side, fraction, count, compression);
    if (!weights.empty())
        SetCurve(side, SumBands(side, weights, amplitude));
    return !weights.empty();
}

double CLCELightCurve::GetBandValue(LightSide side, int count, int level) const
{
    return (SumBands(side, FitBands(side, 0.01, count))[size_t(std::clamp(level, 0, 255))] - 1) / GetMaxFactor(side);
}

double CLCELightCurve::GetAutomaticCompression(LightSide side) const
{
    if (!m_pStatistics)
        return 0;
    // At the median of both maps.
    const auto levelAt = [&](int step) { return side == Brightening ? step % 256 : 255 - step % 256; };
    auto left = int64_t(Of(Darkening).clipping->GetPixelCount() + 1) / 2 * 2;
    int step = 0;
    for (; step < 256; ++step) {
        for (const Half& half : m_halves)
            left -= half.clipping->GetRowTotals()[size_t(levelAt(step))];
        if (left < 0)
            break;
    }
    return GetBandValue(side, 7, levelAt(step));
}

void CLCELightCurve::AddBands(LightSide side, std::span<const double> weights, double largestFactor, double sigma)
{
    LightCurve curve = StartOfEdit(side);
    for (size_t i = 0; i < weights.size(); ++i)
        curve = ScaleCurve(Plus(curve, Band(i, weights.size(), sigma), (largestFactor - 1) * weights[i]), 1);
    SetCurve(side, curve);
}

std::vector<double> CLCELightCurve::GetAutomaticBands(
    LightSide side, int count, double largestFactor, double sigma) const
{
    std::vector<double> weights(size_t(std::clamp(count, 0, 256)));
    const double width = (sigma > 0 ? sigma : 150.0 / count) * (side == Brightening ? 1 : 2);
    for (size_t i = 0; i < weights.size(); ++i)
        weights[i]
            = std::min(1.0, FindClippingScale(side, Band(i, weights.size(), width), 0.001) / (largestFactor - 1));
    return weights;
}

void CLCELightCurve::SetCurvesFromLevels(const LevelAmounts& amounts)
{
    const ToneRanges ranges;
    const auto sum = [&](double shadows, double midtones, double highlights) {
        return Plus(
            Plus(Plus(Level(), ranges.shadows, shadows), ranges.midtones, midtones), ranges.highlights, highlights);
    };
    const auto either = [](double amount, double up, double down) { return amount * (amount > 0 ? up : -down); };
    Of(Brightening).curve
        = sum(either(amounts.shadows, 5, 0.05), either(amounts.midtones, 3, 0.25), either(amounts.highlights, 2, 0.25));
    SetCurve(Darkening,
        sum(either(amounts.shadows, 0, 0.1), either(amounts.midtones, 0.1, 0.5), either(amounts.highlights, 0.1, 1)));
}

std::optional<CLCELightCurve::LevelAmounts> CLCELightCurve::GetAutomaticLevelAmounts() const
{
    if (!m_pStatistics)
        return std::nullopt;
    const ToneRanges ranges;
    const auto room = [&](const LightCurve& curve) {
        return std::min(FindClippingScale(Brightening, curve, 0.005), GetMaxFactor(Brightening));
    };
    const double midtones = room(ranges.midtones);
    return LevelAmounts{(room(ranges.shadows) + room(Plus(ranges.shadows, ranges.midtones)) + midtones) / 30,
        midtones / 6,
        std::min(FindClippingScale(Darkening, Plus(ranges.midtones, ranges.highlights), 0.01), GetMaxFactor(Darkening))
            / 2};
}

CLCELightCurve::LevelAmounts CLCELightCurve::GetLevelAmountsAt(int minimum, int maximum, LevelAmounts current) const
{
    if (!m_pStatistics || (minimum < 0 && maximum < 0))
        return current;
    const ToneRanges ranges;
    current.highlights = 0;
    if (maximum >= 0) {
        const auto room = [&, near = MakeBump(maximum, 50)](const LightCurve& curve, size_t level) {
            return (near[level] - 1)
                * std::min(FindClippingScale(Brightening, curve, 0.005), GetMaxFactor(Brightening));
        };
        const double midtones = room(ranges.midtones, 90);
        current = {0.2 * std::max(room(ranges.shadows, 30) - midtones / 2, 0.0), midtones / 3,
            room(ranges.highlights, 150) / 2};
    }
    if (minimum >= 0)
        current.highlights -= (MakeBump(minimum, 50, FlatSide::Below)[150] - 1)
            * std::min(FindClippingScale(Darkening, ranges.highlights, 0.001), GetMaxFactor(Darkening));
    return current;
}

void CLCELightCurve::SetAmount(double amount)
{
    BuildCurve(Brightening, amount, 0.01, 1, 5);
    BuildCurve(Darkening, std::min(0.4 * amount, 0.5), 0.01, 1, 1);
}

double CLCELightCurve::GetAutomaticAmount(const CDIBPtr& picture)
{
    const ZoneBrightness zones = MeasureZoneBrightness(picture);
    return std::pow(1 - (zones.darkest + zones.centre) / 2, 3);
}

LightCurve CLCELightCurve::FittedToneCurve(LightSide side, double reach, double fraction, double amount) const
{
    const LightCurve curve = side == Brightening ? MakeBump(255 - reach * (255 + 60), 60, FlatSide::Below)
                                                 : MakeBump(reach * (255 + 70), 70, FlatSide::Above);
    return ScaleCurve(curve, FindClippingScale(side, curve, fraction) * amount, GetMaxFactor(side));
}

bool CLCELightCurve::SetMixture(LightSide side, double reach, double fraction, double amount)
{
    if (!m_pStatistics)
        return false;
    LightCurve best = Level();
    for (int i = 0; i <= 14; ++i)
        std::ranges::transform(best, FittedToneCurve(side, reach * i / 14, fraction, 1), best.begin(),
            [](double a, double b) { return std::max(a, b); });
    SetCurve(side, ScaleCurve(best, FindClippingScale(side, best, fraction) * amount, GetMaxFactor(side)));
    return true;
}

std::optional<double> CLCELightCurve::FindReach(LightSide side, int level, double fraction, double amount) const
{
    if (!m_pStatistics)
        return std::nullopt;
    std::array<double, 101> gains{};
    for (size_t i = 0; i < gains.size(); ++i)
        gains[i] = FittedToneCurve(side, double(i) / 100, fraction, amount)[size_t(std::clamp(level, 0, 255))] - 1;
    const auto good
        = std::ranges::find_if(gains, [enough = 0.7 * std::ranges::max(gains)](double gain) { return gain >= enough; });
    return double(good - gains.begin()) / 100;
}

void CLCELightCurve::AddAt(LightSide side, int level, double fraction)
{
    const LightCurve bump = MakeBump(level, 40);
    const LightCurve sum = Plus(
        StartOfEdit(side), bump, std::min(side == Brightening ? 0.5 : 0.2, FindClippingScale(side, bump, fraction)));
    SetCurve(side, ScaleCurve(sum, FindClippingScale(side, sum, fraction), GetMaxFactor(side)));
}

void CLCELightCurve::DragCurves(int brightLevel, double brightDrag, int darkLevel, double darkDrag, double sigma)
{
    AddCurveBumps(std::array{Bump{brightLevel, brightDrag * (256 - brightLevel) / 512000}},
        std::array{Bump{darkLevel, darkDrag * darkLevel / 512000}}, sigma);
}

void CLCELightCurve::AddCurveBumps(std::span<const Bump> brightening, std::span<const Bump> darkening, double sigma)
{
    for (const LightSide side : BothSides) {
        LightCurve curve = StartOfEdit(side);
        for (const auto [level, height] : side == Brightening ? brightening : darkening)
            curve = Plus(curve, MakeBump(level, sigma), std::max(height, 1 - curve[size_t(std::clamp(level, 0, 255))]));
        Of(side).curve = ScaleCurve(curve, 1);
    }
    OnCurvesChanged();
}

std::optional<CLCELightCurve::Spread> CLCELightCurve::GetLevelSpread(LightSide side) const
{
    return m_pStatistics ? SpreadOf(Of(side).clipping->GetRowTotals()) : std::nullopt;
}

std::optional<CLCELightCurve::Spread> CLCELightCurve::GetValueSpread(LightSide side, int level) const
{
    if (!m_pStatistics || level < 0 || level > 255)
        return std::nullopt;
    return SpreadOf((side == Brightening ? m_pStatistics->white : m_pStatistics->black)[size_t(level)]);
}

} // namespace orv
