#include "Common/PImage/Filters/Noise/GammaLumaChromaConverter.h"

#include "Common/PImage/Pixels/CDice.h"
#include "Common/PImage/Private/FilterTools.h"

namespace orv {

GammaLumaChromaConverter::GammaLumaChromaConverter(float gamma, LumaChromaCoefficients weights)
    : m_weights(weights)
    , m_decoded(65537)
    , m_encoded(65537)
{
    for (size_t i = 0; i < m_decoded.size(); ++i) {
        const float x = std::min(float(i) / 65535, 1.0F);
        if (gamma == 2.2F) {
            m_decoded[i] = 65535 * (x <= 0.04045F ? x / 12.92F : std::pow((x + 0.055F) / 1.055F, 2.4F));
            m_encoded[i] = 65535 * (x <= 0.0031308F ? x * 12.92F : 1.055F * std::pow(x, 1 / 2.4F) - 0.055F);
        } else {
            m_decoded[i] = 65535 * (x <= 1.0F / 256 ? x / 16 : std::pow(x, gamma));
            m_encoded[i] = 65535 * (x <= 1.0F / 4096 ? x * 16 : std::pow(x, 1 / gamma));
        }
    }
}

float GammaLumaChromaConverter::Decode(int code) const
{
    return std::copysign(m_decoded.data()[std::abs(code)], float(code));
}

float GammaLumaChromaConverter::Encode(float light) const
{
    const float size = std::min(std::abs(light), 65535.0F);
    const float* below = m_encoded.data() + int(size);
    return std::copysign(below[0] + (below[1] - below[0]) * (size - float(int(size))), light);
}

LumaChromaPlanes GammaLumaChromaConverter::ToPlanes(const CDIBPtr& picture, const Progress& progress) const
{
    const QSize size = picture->GetSize();
    const LumaChromaPlanes planes{NewGray(size, true), NewGray(size, true), NewGray(size, true)};
    if (std::ranges::any_of(planes, &CDIBPtr::IsEmpty) || picture->GetBitCount() < 24)
        return {};
    const int unit = 65535 / MostOf(*picture);
    const auto convert = [&, weights = m_weights](int y) {
        uint16_t *luma = RowOf<uint16_t>(*planes[0], y), *cb = RowOf<uint16_t>(*planes[1], y),
                 *cr = RowOf<uint16_t>(*planes[2], y);
        for (int x = 0; x < size.width(); ++x) {
            const Rgb colour = ColourAt(*picture, x, y);
            const float red = Decode(colour.red * unit), blue = Decode(colour.blue * unit);
            const float light = weights.red * red + weights.Green() * Decode(colour.green * unit) + weights.blue * blue;
            luma[x] = uint16_t(Saturate(Encode(light), 65535));
            cb[x] = uint16_t(Saturate(Encode((blue - light) / (1 - weights.blue)) / 2 + 32768, 65535));
            cr[x] = uint16_t(Saturate(Encode((red - light) / (1 - weights.red)) / 2 + 32768, 65535));
        }
    };
    return EachRow(size.height(), progress, convert) ? planes : LumaChromaPlanes();
}

CDIBPtr GammaLumaChromaConverter::FromPlanes(
    const LumaChromaPlanes& planes, const CDIBPtr& like, const Progress& progress) const
{
    if (std::ranges::any_of(planes, &CDIBPtr::IsEmpty))
        return {};
    const int most = MostOf(*like);
    return MapPixels(*like, ProgressOnly(progress), [&](int y) {
        return [=, this, weights = m_weights, dice = CDice(1, y), luma = RowOf<uint16_t>(*planes[0], y),
                   cb = RowOf<uint16_t>(*planes[1], y), cr = RowOf<uint16_t>(*planes[2], y)](int x, Rgb) mutable {
            const float light = Decode(luma[x]);
            const float blue = (1 - weights.blue) * Decode(2 * cb[x] - 65536),
                        red = (1 - weights.red) * Decode(2 * cr[x] - 65536);
            const float green = -(weights.blue * blue + weights.red * red) / weights.Green();
            const float dither = most == 255 ? float(dice.Throw(1024) - 512) * (0.4F / 512) : 0;
            const auto value
                = [&](float more) { return Saturate(Encode(light + more) * (float(most) / 65535) + dither, most); };
            return Rgb{value(red), value(green), value(blue)};
        };
    });
}

} // namespace orv
