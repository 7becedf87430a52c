// IPaintSurface: what brushes and shapes draw on: a layer, a mask, a plain picture. Places count from the top left.
//
// They take a part as it was before they began, lay their paint on it, and put it back. So each pixel is rounded once,
// in its own depth, and what they don't touch keeps every bit.
#pragma once

#include "Common/Base/Values.h"
#include "Common/PImage/Blend/BlendMode.h"
#include "Common/PImage/CDIB.h"

#include <array>
#include <span>

namespace orv {

class IPaintSurface {
public:
    virtual ~IPaintSurface() = default;

    [[nodiscard]] virtual QRect GetRect() const = 0;
    [[nodiscard]] virtual CDIBPtr GetOriginal(const QRect& area) const = 0; // a new buffer; empty without memory
    virtual bool Put(const CDIBPtr& patch, QPoint at) = 0;
};

// Draws on a copy of the picture.
class CPictureSurface final : public IPaintSurface {
public:
    explicit CPictureSurface(const CDIBPtr& picture);

    [[nodiscard]] QRect GetRect() const override { return m_result ? m_result->GetRect() : QRect(); }
    [[nodiscard]] CDIBPtr GetOriginal(const QRect& area) const override;
    bool Put(const CDIBPtr& patch, QPoint at) override;
    [[nodiscard]] const CDIBPtr& GetResult() const { return m_result; }

private:
    CDIBPtr m_original, m_result;
};

[[nodiscard]] CDIBPtr CutPart(const CDIBPtr& picture, const QRect& area); // which lies inside of it

[[nodiscard]] inline uint8_t* PixelAt(CDIB& picture, int x, int y)
{
    return picture.GetScanLine(picture.GetHeight() - 1 - y) + ptrdiff_t(x) * picture.GetBytesPerPixel();
}

// One pixel in a picture's own layout. A grey picture gets the colour's brightness.
struct PackedPixel {
    PackedPixel(const CDIB& picture, ColorRef colour, uint16_t alpha = 0xFFFF);
    PackedPixel(const CDIB& picture, std::array<uint16_t, 4> rgba);

    alignas(uint16_t) std::array<uint8_t, 8> bytes{};
};

[[nodiscard]] ColorRef ToGreyColour(ColorRef colour);

// Paint for a run of pixels: one pixel for all (step 0), or one for each.
struct RowPaint {
    const uint8_t* pixels = nullptr;
    int step = 0; // bytes
    BlendMode mode = BlendMode::Normal;
    AlphaChannelBlend alpha = AlphaChannelBlend::Over;
};

// From `at` to the right; weights reach 65535. `selection`, if there is one, has a byte for each of them.
void PaintRow(
    CDIB& picture, QPoint at, std::span<const uint16_t> weights, const uint8_t* selection, const RowPaint& paint);

} // namespace orv
