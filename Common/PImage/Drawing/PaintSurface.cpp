#include "Common/PImage/Drawing/PaintSurface.h"

#include "Common/PImage/Blend/BlendPixel.h"
#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Fill.h"

#include <cstring>

namespace orv {

namespace {

int Brightness(int red, int green, int blue)
{
    return (306 * red + 601 * green + 117 * blue + 512) >> 10;
}

uint16_t Channel16(ColorRef colour, int index)
{
    return uint16_t((uint32_t(colour) >> 8 * index & 255) * 257);
}

CDIBPtr InPaintableFormat(const CDIBPtr& picture)
{
    if (!picture || picture->GetBitCount() >= 24 || picture->GetPixelFormat() == FormatGray16)
        return picture;
    return IP_ConvertPixelFormat(picture, picture->IsGrayscale() ? FormatGray8 : FormatBGR24);
}

template<typename Sample, int Channels>
void PaintPixels(uint8_t* row, std::span<const uint16_t> weights, const uint8_t* selection, const RowPaint& paint)
{
    constexpr bool isDeep = sizeof(Sample) == 2;
    constexpr int most = std::numeric_limits<Sample>::max();
    const bool isNormal = paint.mode == BlendMode::Normal;
    const bool mayCover = isNormal && (Channels < 4 || paint.alpha == AlphaChannelBlend::Over);
    auto* to = reinterpret_cast<Sample*>(row);
    for (size_t x = 0; x < weights.size(); ++x, to += Channels) {
        const int fine = selection ? weights[x] * selection[x] / 255 : weights[x];
        const int weight = isDeep ? fine : (fine + 128) / 257;
        if (weight == 0)
            continue;
        const auto* from = reinterpret_cast<const Sample*>(paint.pixels + x * size_t(paint.step));
        if (mayCover && weight == most && (Channels < 4 || from[Channels - 1] == most))
            std::memcpy(to, from, sizeof(Sample) * Channels);
        else if constexpr (isDeep)
            isNormal ? BlendPixelNormal16(to, from, weight, Channels, paint.alpha)
                     : BlendPixelMode16(to, from, weight, paint.mode, Channels, paint.alpha);
        else
            isNormal ? BlendPixelNormal8(to, from, weight, Channels, paint.alpha)
                     : BlendPixelMode8(to, from, weight, paint.mode, Channels, paint.alpha);
    }
}

} // namespace

CPictureSurface::CPictureSurface(const CDIBPtr& picture)
    : m_original(InPaintableFormat(picture))
    , m_result(m_original ? CDIBFactory::GetInstance()->Clone(m_original) : CDIBPtr())
{
}

CDIBPtr CPictureSurface::GetOriginal(const QRect& area) const
{
    return CutPart(m_original, area);
}

bool CPictureSurface::Put(const CDIBPtr& patch, QPoint at)
{
    return patch && IP_CopyRect(patch, patch->GetRect(), m_result, at);
}

CDIBPtr CutPart(const CDIBPtr& picture, const QRect& area)
{
    if (!picture || area.isEmpty())
        return {};
    const CDIBPtr part = CDIBFactory::GetInstance()->GetSimilarDIB(*picture, area.width(), area.height());
    return part && IP_CopyRect(picture, area, part, {}) ? part : CDIBPtr();
}

PackedPixel::PackedPixel(const CDIB& picture, ColorRef colour, uint16_t alpha)
    : PackedPixel(picture, {Channel16(colour, 0), Channel16(colour, 1), Channel16(colour, 2), alpha})
{
}

PackedPixel::PackedPixel(const CDIB& picture, std::array<uint16_t, 4> rgba)
{
    if (picture.GetBitCount() < 24)
        rgba.fill(uint16_t(Brightness(rgba[0], rgba[1], rgba[2])));
    const auto narrow = [&](size_t index) { return uint8_t((rgba[index] + 128) / 257); };
    if (picture.Is16BitPerChannel())
        std::memcpy(bytes.data(), rgba.data(), sizeof rgba);
    else
        bytes = {narrow(2), narrow(1), narrow(0), narrow(3)};
}

ColorRef ToGreyColour(ColorRef colour)
{
    const int grey = Brightness(Channel16(colour, 0) / 257, Channel16(colour, 1) / 257, Channel16(colour, 2) / 257);
    return MakeColorRef(grey, grey, grey);
}

void PaintRow(
    CDIB& picture, QPoint at, std::span<const uint16_t> weights, const uint8_t* selection, const RowPaint& paint)
{
    uint8_t* const row = PixelAt(picture, at.x(), at.y());
    switch (picture.GetBytesPerPixel()) {
    case 1:
        return PaintPixels<uint8_t, 1>(row, weights, selection, paint);
    case 2:
        return PaintPixels<uint16_t, 1>(row, weights, selection, paint);
    case 3:
        return PaintPixels<uint8_t, 3>(row, weights, selection, paint);
    case 4:
        return PaintPixels<uint8_t, 4>(row, weights, selection, paint);
    default:
        return PaintPixels<uint16_t, 4>(row, weights, selection, paint);
    }
}

} // namespace orv
