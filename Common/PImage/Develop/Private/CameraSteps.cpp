// The steps that only RAW files have: from the sensor's values into the working space, and out of that.
#include "Common/PImage/Develop/Private/DevelopPass.h"
#include "Common/PImage/Develop/Raw/CCameraColour.h"
#include "Common/PImage/Effects/CPlane.h"

namespace orv {

namespace {

using Planes4 = std::array<PixelRun::Values, 4>;
using Matrix = std::array<std::array<float, 4>, 3>;

Matrix ToFloats(const ColourMatrix& matrix)
{
    Matrix floats;
    for (size_t row = 0; row < 3; ++row)
        std::ranges::copy(matrix.rows[row], floats[row].begin());
    return floats;
}

bool IsLegacy(const CDevelopParams& params)
{
    return params.BrightnessContrastCurves.UseLegacyCameraCurve;
}

DevelopColourSpace WorkingSpace(const CDevelopParams& params)
{
    return DevelopColourSpace::Named(IsLegacy(params) ? u"" : u"ZezPhoto.icm");
}

double CompressHighlights(double light, double recovery)
{
    double bent = light;
    for (int i = 0; i < 10; ++i)
        bent = std::log1p(bent);
    const double beyond = std::max(recovery - 1, 0.0);
    return std::lerp(light, bent / (2 * beyond + 1), std::min(recovery, 1.0) * 0.7 + beyond * 0.2);
}

[[gnu::always_inline]] inline std::array<float, 3> Times(const Matrix& m, float a, float b, float c, float d)
{
    const auto row = [&](size_t i) { return std::max(m[i][0] * a + m[i][1] * b + m[i][2] * c + m[i][3] * d, 0.0F); };
    return {row(0), row(1), row(2)};
}

ORV_WIDE_VECTORS void Multiply(PixelRun& run, Matrix matrix)
{
    ForEachPixel(run, [&](size_t i, float& red, float& green, float& blue) {
        const auto result = Times(matrix, red, green, blue, run.planes[3][i]);
        red = result[0];
        green = result[1];
        blue = result[2];
    });
}

ORV_WIDE_VECTORS void Expose(
    PixelRun& run, const PixelRun::Values& __restrict gains, std::array<float, 4> multipliers, float toWhite)
{
    for (size_t c = 0; c < 4; ++c)
        for (size_t i = 0, count = size_t(run.count); i < count; ++i)
            run.planes[c][i] = std::min(std::min(run.planes[c][i] * toWhite, 1.0F) * gains[i] * multipliers[c], 1.0F);
}

// The brightness is that of the planes, the colour that of the light before it was bent, with every channel cut where
// the first one burnt out: so burnt-out light stays white, and bending leaves hues alone.
ORV_WIDE_VECTORS void Reconstruct(PixelRun& run, const Planes4& __restrict unbent,
    const PixelRun::Values& __restrict gains, Matrix matrix, float headroom)
{
    ForEachPixel(run, [&](size_t i, float& red, float& green, float& blue) {
        const float fourth = run.planes[3][i], limit = gains[i] * headroom;
        const bool isCut = (headroom < 1) | (std::max(std::max(red, green), std::max(blue, fourth)) > limit);
        const auto plain = Times(matrix, red, green, blue, fourth);
        const auto cut = Times(matrix, std::min(unbent[0][i], limit), std::min(unbent[1][i], limit),
            std::min(unbent[2][i], limit), std::min(unbent[3][i], limit));
        const float ratio = (plain[0] + plain[1] + plain[2]) / (cut[0] + cut[1] + cut[2] + 1e-12F);
        red = std::min(isCut ? cut[0] * ratio : plain[0], 1.0F);
        green = std::min(isCut ? cut[1] * ratio : plain[1], 1.0F);
        blue = std::min(isCut ? cut[2] * ratio : plain[2], 1.0F);
    });
}

} // namespace

void AddCameraSteps(CRowSteps& steps, const PassContext& context)
{
    const CDevelopParams& params = context.params;
    const RAWRenderSettings& raw = *context.raw;
    std::array<float, 4> multipliers{1, 0, 0, 0};
    Matrix matrix{{{1}, {1}, {1}}};
    if (raw.channelCount > 1) {
        const CCameraColour::Rendering rendering = CCameraColour(raw).GetRendering(params.WhiteBalance);
        std::ranges::copy(rendering.multipliers, multipliers.begin());
        matrix = ToFloats(WorkingSpace(params).toXYZ.Inverted() * rendering.toXYZ);
    }

    // Highlights are recovered from a darker exposure, which leaves them room.
    const double recovery = params.Exposure.Active ? params.Exposure.HighlightRecovery : 0;
    const auto headroom = float(CompressHighlights(1, recovery));
    for (float& multiplier : multipliers)
        multiplier *= headroom;
    std::optional<CCurveTable> compressed;
    if (recovery > 0)
        compressed.emplace([&](double light) { return CompressHighlights(light / headroom, recovery); });

    const size_t planes = size_t(std::clamp(raw.channelCount, 1, 4));
    const CLocalAmount stops = TuningAmount(params, LocalAdjustment::Exposure),
                       fill = TuningAmount(params, LocalAdjustment::FillLight);
    const CRowSteps::Step fillLight = fill.IsZero() ? nullptr : MakeFillLight(fill, planes);
    const float baseline = IsLegacy(params) ? 0 : float(std::clamp(raw.params.m_exposure, -8.0, 8.0));
    const float toWhite = 65535.0F / float(raw.GetWhiteLevel(IsLegacy(params)));
    steps.Add([=](PixelRun& run) {
        PixelRun::Values gains = stops.Along(run);
        if (stops.IsLocal())
            std::ranges::transform(
                gains, gains.begin(), [&](float own) { return std::exp2(std::clamp(own, -8.0F, 8.0F) + baseline); });
        else
            gains.fill(std::exp2(stops.Global() + baseline));
        Expose(run, gains, multipliers, toWhite);
        const Planes4 unbent = run.planes;
        for (size_t c = 0; compressed && c < planes; ++c)
            compressed->Apply(run.planes[c].data(), run.count);
        if (fillLight)
            fillLight(run);
        Reconstruct(run, unbent, gains, matrix, headroom);
    });
}

void AddWorkingEncoding(CRowSteps& steps, const PassContext& context)
{
    if (!IsLegacy(context.params)) // the old camera curve does that itself
        steps.AddCurve([space = WorkingSpace(context.params)](double light) { return space.Encode(light); });
}

void AddOutputConversion(CRowSteps& steps, const PassContext& context)
{
    const CDevelopColorProfileParams& chosen = context.params.ColorProfile;
    const DevelopColourSpace working = WorkingSpace(context.params);
    const DevelopColourSpace output
        = DevelopColourSpace::Named(chosen.Active ? chosen.ProfileName : context.raw->params.m_profileName);
    steps.AddCurve([=](double value) { return working.Decode(value); });
    steps.Add([matrix = ToFloats(output.toXYZ.Inverted() * working.toXYZ)](PixelRun& run) { Multiply(run, matrix); });
    steps.AddCurve([=](double light) { return output.Encode(light); });
}

} // namespace orv
