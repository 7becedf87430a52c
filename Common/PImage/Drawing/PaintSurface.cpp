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
    const int bytes = picture.GetBytesPerPixel(), channels = picture.GetBitCount() < 24 ? 1 : bytes == 3 ? 3 : 4;
    const bool isDeep = picture.Is16BitPerChannel(), isNormal = paint.mode == BlendMode::Normal;
    const bool covers = isNormal
        && (channels < 4
            || (paint.alpha == AlphaChannelBlend::Over && paint.step == 0 && paint.pixels[bytes - 1] == 255
                && paint.pixels[bytes - 1 - isDeep] == 255));
    uint8_t* to = PixelAt(picture, at.x(), at.y());
    const uint8_t* from = paint.pixels;
    for (size_t x = 0; x < weights.size(); ++x, to += bytes, from += paint.step) {
        const int fine = selection ? weights[x] * selection[x] / 255 : weights[x];
        const int weight = isDeep ? fine : (fine + 128) / 257;
        if (weight == 0)
            continue;
        if (covers && weight == (isDeep ? 0xFFFF : 0xFF))
            std::copy_n(from, bytes, to);
        else if (!isDeep && isNormal)
            BlendPixelNormal8(to, from, weight, channels, paint.alpha);
        else if (!isDeep)
            BlendPixelMode8(to, from, weight, paint.mode, channels, paint.alpha);
        else if (isNormal)
            BlendPixelNormal16(reinterpret_cast<uint16_t*>(to), reinterpret_cast<const uint16_t*>(from), weight,
                channels, paint.alpha);
        else
            BlendPixelMode16(reinterpret_cast<uint16_t*>(to), reinterpret_cast<const uint16_t*>(from), weight,
                paint.mode, channels, paint.alpha);
    }
}

} // namespace orv
