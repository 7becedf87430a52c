// The steps that depend on where a pixel is and on what is around it: clarity, soft focus and the vignette.
#include "Common/PImage/Develop/Private/DevelopPass.h"

namespace orv {

namespace {

PixelRun::Values WeightsByLuma(PixelRun& run, const CCurveTable& weightOf)
{
    PixelRun::Values weights;
    ForEachPixel(run, [&](size_t i, float red, float green, float blue) {
        weights[i] = 0.2126F * red + 0.7152F * green + 0.0722F * blue;
    });
    weightOf.Apply(weights.data(), run.count);
    return weights;
}

// Midtones move away from their surroundings; large differences no more than those of half the range.
void Clarify(PixelRun& run, const RunColours& around, const PixelRun::Values& percent)
{
    static const CCurveTable s_midtones(
        [](double luma) { return std::exp(-(luma - 0.5) * (luma - 0.5) / (2 * 0.15 * 0.15)); });
    const PixelRun::Values weights = WeightsByLuma(run, s_midtones);
    for (size_t c = 0; c < 3; ++c) {
        for (size_t i = 0, count = size_t(run.count); i < count; ++i) {
            const float angle = std::min(std::max(run.planes[c][i] - around[c][i], -0.5F), 0.5F) * 3.14F,
                        square = angle * angle;
            const float sine = angle * (1 - square * (0.16605F - square * 0.00761F));
            run.planes[c][i] = Unit(run.planes[c][i] + sine * percent[i] * weights[i] / 400);
        }
    }
}

// The blurred picture is mixed in, screened over and overlaid.
void Soften(PixelRun& run, const RunColours& around, const CCurveTable& strengthOf, float brightness, float contrast)
{
    const PixelRun::Values strengths = WeightsByLuma(run, strengthOf);
    const float mixed = (1 - std::min(brightness + contrast, 1.0F)) * 0.75F;
    for (size_t c = 0; c < 3; ++c) {
        for (size_t i = 0, count = size_t(run.count); i < count; ++i) {
            const float soft = around[c][i], strength = strengths[i];
            float value = run.planes[c][i];
            value += (soft - value) * mixed * strength;
            value += soft * (1 - value) * brightness * strength;
            const float overlaid = soft >= 0.5F ? 2 * (soft + value - soft * value) - 1 : 2 * soft * value;
            run.planes[c][i] = Unit(value + (overlaid - value) * contrast * strength);
        }
    }
}

// An ellipse, which nears a circle or gets the corners of a rectangle.
class CVignetteShape {
public:
    CVignetteShape(const CDevelopPostCropVignetteParams& wanted, QSizeF frame)
    {
        const double round = std::max(wanted.Roundness, 0.0), square = std::min(wanted.Roundness, 0.0),
                     feather = FeatherOf(wanted);
        const double scale = wanted.Radius * 0.25 * (1 + 0.6 * square) + 0.4 + feather,
                     mean = (frame.width() + frame.height()) / 2;
        m_halfWidth = float(std::lerp(frame.width(), mean, round) * scale);
        m_halfHeight = float(std::lerp(frame.height(), mean, round) * scale);
        m_straight = float((3 * feather - 1) * square);
    }

    [[nodiscard]] static double FeatherOf(const CDevelopPostCropVignetteParams& wanted)
    {
        return (0.2 * std::min(wanted.Roundness, 0.0) + 0.3) * wanted.Feathering + 0.001;
    }

    // From 0 on the outline to 1 in the middle.
    [[nodiscard]] float Depth(float x, float y) const
    {
        const float across = std::abs(x) / m_halfWidth - m_straight, down = std::abs(y) / m_halfHeight - m_straight;
        const float beyond = across > 0 && down > 0 ? std::sqrt(across * across + down * down) : std::max(across, down);
        return 1 - m_straight - beyond;
    }

private:
    float m_halfWidth, m_halfHeight, m_straight; // the part of each that has no curve
};

} // namespace

void AddClarityAndSoftFocus(CRowSteps& steps, const PassContext& context)
{
    if (!context.blurred)
        return;
    const CDevelopSoftFocusParams soft = context.params.SoftFocus;
    std::optional<CCurveTable> strengthOf;
    if (soft.Active && soft.Strength != 0)
        strengthOf.emplace([&](double luma) {
            return soft.Strength
                * std::exp(-2 * std::pow((luma - 0.5) / (2 * soft.TonalWidth * soft.TonalWidth + 0.4), 2));
        });
    steps.Add([=, blurred = context.blurred, clarity = TuningAmount(context.params, LocalAdjustment::Clarity)](
                  PixelRun& run) {
        RunColours around;
        for (int c = 0; c < 3; ++c)
            run.Sample(*blurred, c, around[size_t(c)]);
        if (!clarity.IsZero())
            Clarify(run, around, clarity.Along(run));
        if (strengthOf)
            Soften(run, around, *strengthOf, float(soft.Brightness), float(soft.Contrast));
    });
}

void AddPostCropVignette(CRowSteps& steps, const PassContext& context)
{
    const CDevelopPostCropVignetteParams& wanted = context.params.PostCropVignette;
    if (!wanted.Active || wanted.Strength == 0)
        return;
    const CCurveTable fading([&, feather = CVignetteShape::FeatherOf(wanted)](double depth) {
        return std::abs(wanted.Strength) * std::exp(-depth * depth / (2 * feather * feather));
    });
    steps.Add([=, parts = context.frame](PixelRun& run) {
        const QSizeF whole = run.surface.whole;
        const CVignetteShape shape(wanted, {parts.width() * whole.width(), parts.height() * whole.height()});
        const auto left = float(0.5 - parts.center().x() * whole.width()),
                   y = float(run.at.y() + 0.5 - parts.center().y() * whole.height());
        PixelRun::Values amounts;
        for (int i = 0; i < run.count; ++i)
            amounts[size_t(i)] = shape.Depth(float(run.at.x() + i) + left, y);
        fading.Apply(amounts.data(), run.count);
        const float towards = wanted.Strength > 0 ? 1 : 0;
        ForEachPixel(run, [&](size_t i, auto&... channels) { ((channels += (towards - channels) * amounts[i]), ...); });
    });
}

} // namespace orv
