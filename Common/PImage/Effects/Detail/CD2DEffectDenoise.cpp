#include "Common/PImage/Effects/Detail/CD2DEffectDenoise.h"

#include "Common/PImage/Effects/Detail/PlaneDenoisers.h"
#include "Common/PImage/Effects/Luma.h"
#include "Common/PImage/Effects/PlaneFilters.h"

#include <cmath>

namespace orv {

namespace {

constexpr int QuarterLevel = 2, CoarsestLevel = 4;
constexpr int Margin = 24; // of a tile: all that the two fine levels and the enlarging read

// ITU-R BT.709.
Planes ToYCbCr(const Planes& rgb)
{
    const auto mixed = [&](float ofRed, float ofGreen, float ofBlue) {
        const auto sum
            = [=](float red, float green, float blue) { return red * ofRed + green * ofGreen + blue * ofBlue; };
        return Combined(rgb[0].Area(), sum, rgb[0], rgb[1], rgb[2]);
    };
    return {mixed(0.2126F, 0.7152F, 0.0722F), mixed(-0.114572F, -0.385428F, 0.5F), mixed(0.5F, -0.454153F, -0.045847F)};
}
constexpr float OfCb[] = {0, -0.187324F, 1.8556F}, OfCr[] = {1.5748F, -0.468124F, 0}; // back to red, green, blue

QRect HalfOf(const QRect& even)
{
    return {even.left() / 2, even.top() / 2, even.width() / 2, even.height() / 2};
}

// `fine` within `area`, with `coarse` in place of what its half-size copy shows.
CPlane WithCoarse(const CPlane& fine, const CPlane& itsHalf, const CPlane& coarse, const QRect& area)
{
    const QRect needed = Grown(HalfOf(Aligned(area, 2)), 1);
    const CPlane change = Combined(needed, std::minus(), Copied(coarse, needed), Copied(itsHalf, needed));
    return Combined(area, std::plus(), fine, Enlarged(change, 2, area));
}

} // namespace

CPlane CD2DEffectDenoise::DenoiseLevel(
    size_t channel, int level, const CPlane& noisy, const CPlane& luma, const QRect& area) const
{
    const Amount& amount = AmountOf(channel);
    float sigma = amount.sigma * amount.sigma;
    CPlane clean;
    if (m_method == Method::Frequencies) {
        // A reduced rendering has lost the finest levels' noise already.
        sigma *= 0.15F * std::pow(m_noiseScale / 2 + 0.25F, float(level) - std::log2(m_scale));
        clean = DenoiseByDct(noisy, luma, sigma, sigma * (m_noiseRange + 0.25F), area);
    } else {
        sigma /= channel == 0 ? float(1 << level) : 1;
        if (m_method == Method::NonLocalMeans)
            clean = DenoiseByPatches(
                noisy, 0.5F / std::pow(0.37F * sigma * std::pow(m_scale, 0.6F) + 0.001F, 3.0F), area);
        else
            clean = DenoiseByStatistics(
                noisy, (channel == 0 ? 0.1F : 0.03F) * std::pow(sigma * std::sqrt(m_scale) + 0.001F, 4.0F), area);
    }
    if (amount.strength == 1)
        return clean;
    return Combined(
        area, [part = amount.strength](float from, float to) { return Mix(from, to, part); }, Copied(noisy, area),
        clean);
}

// A whole copy, with the levels that are coarser still.
CPlane CD2DEffectDenoise::DenoiseCoarse(size_t channel, int level, const CPlane& noisy, const CPlane& luma) const
{
    const CPlane clean = DenoiseLevel(channel, level, noisy, luma, Aligned(noisy.Area(), 2));
    if (m_method != Method::Frequencies || level == CoarsestLevel)
        return clean;
    const CPlane half = Halved(clean);
    return WithCoarse(clean, half, DenoiseCoarse(channel, level + 1, half, Halved(luma)), clean.Area());
}

// `area` is aligned to four, and the planes have the margin around it.
CPlane CD2DEffectDenoise::DenoiseFine(size_t channel, const CPlane& noisy, const CPlane& luma, const QRect& area) const
{
    const CPlane& quarter = m_cleanQuarter[channel];
    const QRect halfArea = HalfOf(area);
    if (m_method == Method::Frequencies) { // from fine to coarse
        const CPlane clean = DenoiseLevel(channel, 0, noisy, luma, Grown(area, 16)), half = Halved(clean);
        const CPlane cleanHalf = DenoiseLevel(channel, 1, half, channel == 0 ? half : Halved(luma), Grown(halfArea, 2));
        return WithCoarse(clean, half, WithCoarse(cleanHalf, Halved(cleanHalf), quarter, Grown(halfArea, 1)), area);
    }
    const CPlane half = Halved(noisy), rebuiltHalf = WithCoarse(half, Halved(half), quarter, Grown(halfArea, 8));
    const CPlane cleanHalf = DenoiseLevel(channel, 1, rebuiltHalf, {}, Grown(halfArea, 4));
    return DenoiseLevel(channel, 0, WithCoarse(noisy, half, cleanHalf, Grown(area, 4)), {}, area);
}

bool CD2DEffectDenoise::Prepare(const Progress& progress)
{
    if (IsNeutral())
        return true;
    const std::vector<float> settings{m_luma.sigma, m_luma.strength, m_colour.sigma, m_colour.strength, m_noiseRange,
        m_noiseScale, m_scale, float(m_method)};
    m_cleanQuarter = Cached("denoised", settings, [&] {
        const Planes colours = ReduceColours(1 << QuarterLevel, progress);
        if (colours.empty())
            return Planes();
        const Planes noisy = ToYCbCr(colours);
        Planes clean = noisy;
        for (size_t channel = 0; channel < noisy.size(); ++channel) {
            if (progress && !progress(0, 1))
                return Planes();
            if (!AmountOf(channel).IsNeutral())
                clean[channel] = DenoiseCoarse(channel, QuarterLevel, noisy[channel], noisy[0]);
        }
        return clean;
    });
    return !m_cleanQuarter.empty();
}

QRect CD2DEffectDenoise::MapOutputRectToInputRect(size_t input, const QRect& output) const
{
    if (input > 0 || IsNeutral())
        return output;
    return Grown(Aligned(InPicture(output), 4), Margin).translated(Image().topLeft());
}

void CD2DEffectDenoise::RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const
{
    if (IsNeutral())
        return;
    const QRect area = InPicture(output.area);
    const Planes colours{PlaneOf(inputs[0], 0), PlaneOf(inputs[0], 1), PlaneOf(inputs[0], 2)}, noisy = ToYCbCr(colours);
    Planes changes;
    for (size_t channel = 0; channel < noisy.size(); ++channel) {
        CPlane change = AmountOf(channel).IsNeutral()
            ? CPlane(area, 0)
            : Combined(
                area, std::minus(), DenoiseFine(channel, noisy[channel], noisy[0], Aligned(area, 4)), noisy[channel]);
        if (const size_t mask = channel == 0 ? 1 : 2; mask < inputs.size())
            change = Combined(area, std::multiplies(), change, PlaneOf(inputs[mask], 1));
        changes.push_back(change);
    }

    const CPlane alpha = PlaneOf(inputs[0], 3);
    for (size_t plane = 0; plane < colours.size(); ++plane) {
        const auto changed = [plane](float own, float y, float cb, float cr, float most) {
            // Faint pixels get less: the slope of their alpha was smoothed too, and would leave a dark fringe.
            return Limited(own + (y + cb * OfCb[plane] + cr * OfCr[plane]) * most, most);
        };
        Enlarge(Combined(area, changed, colours[plane], changes[0], changes[1], changes[2], alpha), 1,
            PlaneOf(output, int(plane)));
    }
    Enlarge(alpha, 1, PlaneOf(output, 3));
}

} // namespace orv
