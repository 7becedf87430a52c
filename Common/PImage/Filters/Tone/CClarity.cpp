#include "Common/PImage/Filters/Tone/CClarity.h"

#include "Common/PImage/Private/FilterTools.h"

namespace orv {

int ClarityRadius(QSize wholePicture)
{
    return std::max(int(0.02 * std::hypot(wholePicture.width(), wholePicture.height()) + 0.5), 1);
}

CClarity::CClarity()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CClarity::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CClarityFilterParams>(params);
    const double radius = double(wanted.m_radius) * wanted.m_pixelScale;
    const CDIBPtr soft
        = Intermediate(source, "soft", {radius}, [&] { return Blurred(source, radius, PartOf(params, 0, 0.7)); });
    if (!soft)
        return {};
    const int most = MostOf(*source);
    std::vector<float> midtones(size_t(most) + 1), pushes(midtones.size());
    for (size_t i = 0; i < midtones.size(); ++i) {
        const double part = double(i) / most;
        midtones[i] = float(std::exp(-(part - 0.5) * (part - 0.5) / (2 * 0.15 * 0.15)));
        pushes[i] = float(wanted.m_amount * most / 4 * std::sin(std::min(part, 0.5) * std::numbers::pi));
    }
    return MapPixels(*source, StepOf<ProgressOnly>(params, 0.7, 1), [&](int y) {
        return [&, y](int x, Rgb colour) {
            const Rgb around = ColourAt(*soft, x, y);
            const float weight
                = midtones[size_t((218 * colour.red + 732 * colour.green + 74 * colour.blue + 512) >> 10)];
            const auto pushed = [&](int value, int mean) {
                return Saturate(
                    float(value) + std::copysign(weight, float(value - mean)) * pushes[size_t(std::abs(value - mean))],
                    most);
            };
            return Rgb{
                pushed(colour.red, around.red), pushed(colour.green, around.green), pushed(colour.blue, around.blue)};
        };
    });
}

} // namespace orv
