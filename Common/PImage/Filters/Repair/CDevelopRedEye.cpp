#include "Common/PImage/Filters/Repair/CDevelopRedEye.h"

#include "Common/PImage/Colour/CCurveTable.h"
#include "Common/PImage/Colour/Hsl.h"
#include "Common/PImage/Private/FilterRows.h"

#include <QRectF>

#include <cstring>

namespace orv {

namespace {

Rgb WithoutRed(Rgb colour, int most, float strength, float darkening)
{
    Hsl tone = RGBToHSL(colour, most);
    const float red
        = std::max(std::exp(-(tone.hue - 1) * (tone.hue - 1) / 0.08F), std::exp(-tone.hue * tone.hue / 0.005F));
    const float weight = Unit(3.5F * tone.saturation * red) * strength;
    tone.lightness *= 1 - darkening * weight * (1 - tone.lightness * tone.lightness); // the glint stays
    tone.saturation *= 1 - weight;
    return HSLToRGB(tone, most);
}

} // namespace

CDevelopRedEye::CDevelopRedEye()
    : CImageFilter({FormatRGBA64, FormatBGR24})
{
}

CDIBPtr CDevelopRedEye::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto& eyes = static_cast<const CRedEyeParams&>(params);
    if (eyes.m_sizes.size() != eyes.m_centerPoints.size())
        return {};
    std::vector<QRectF> boxes;
    for (size_t i = 0; i < eyes.m_sizes.size() && eyes.m_darkeningAmounts.size() == eyes.m_sizes.size(); ++i) {
        const double radius = eyes.m_sizes[i] * source->GetDiagonal();
        const QPointF centre = eyes.m_centerPoints[i];
        boxes.emplace_back(centre.x() * source->GetWidth() - radius, centre.y() * source->GetHeight() - radius,
            2 * radius, 2 * radius);
    }
    return MakeRows(*source, params, [&](int row, uint8_t* to) {
        std::memcpy(to, source->GetScanLine(row), source->GetStride());
        const double y = source->GetHeight() - 0.5 - row;
        if (std::ranges::none_of(boxes, [&](const QRectF& box) { return y > box.top() && y < box.bottom(); }))
            return;
        for (int x = 0; x < source->GetWidth(); ++x, to += source->GetBytesPerPixel()) {
            float strength = 0, darkening = 0;
            for (size_t i = 0; i < boxes.size(); ++i) {
                const QPointF away = QPointF(x + 0.5, y) - boxes[i].center();
                const auto part = float(std::sqrt(QPointF::dotProduct(away, away)) / (boxes[i].width() / 2));
                strength += Unit(2 * (1 - part));
                darkening += Unit((0.7F - part) * 2.857F) * float(eyes.m_darkeningAmounts[i]);
            }
            if (strength > 0)
                WithSamples(*source, [&]<typename Sample>(Sample) {
                    auto* pixel = reinterpret_cast<Sample*>(to);
                    StoreRgb(WithoutRed(LoadRgb(pixel), Sample(~0), Unit(strength), Unit(darkening)), pixel);
                });
        }
    });
}

} // namespace orv
