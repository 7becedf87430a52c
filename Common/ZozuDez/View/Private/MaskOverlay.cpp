#include "Common/ZozuDez/View/Private/MaskOverlay.h"

#include "Common/LayerEngine/BlankPixels.h"
#include "Common/PImage/Filters/Blur/CMaskBlur.h"
#include "Common/ZozuDez/View/Private/CFramePainter.h"

#include <QPainter>

namespace orv {

namespace {

constexpr int MostFeathering = 300; // more looks the same

// The mask's value at each pixel of the area, its first row first.
CDIBPtr Sample(const CDIB& mask, const QTransform& toScreen, const QRect& area)
{
    const CDIBPtr result = MakeClearPixels(area.size(), FormatGray8);
    if (!result)
        return {};
    const QTransform toMask = toScreen.inverted();
    const int bytes = mask.GetBytesPerPixel(), width = mask.GetWidth(), height = mask.GetHeight();
    const uint8_t* const highBytes = mask.GetBits() + bytes - 1;
    const size_t stride = mask.GetStride();
    const double stepX = toMask.m11(), stepY = toMask.m12();
    (void)ParallelRows(area.height(), 64, [&](int first, int end) {
        for (int y = first; y < end; ++y) {
            uint8_t* const row = result->GetScanLine(y);
            const QPointF start = toMask.map(QPointF(area.left() + 0.5, area.top() + y + 0.5));
            for (int x = 0, count = area.width(); x < count; ++x) {
                const double u = start.x() + x * stepX, v = start.y() + x * stepY;
                const bool isInside = u >= 0 && v >= 0 && u < width && v < height;
                row[x] = isInside ? highBytes[size_t(height - 1 - int(v)) * stride + size_t(int(u) * bytes)] : 0;
            }
        }
    });
    return result;
}

void MakeAnts(QRgb* to, const uint8_t* row, size_t stride, int count, int stripe)
{
    const uint8_t *above = row - stride, *below = row + stride;
    for (int x = 0; x < count; ++x) {
        const bool isEdge = row[x] & ~(row[x - 1] & row[x + 1] & above[x] & below[x]) & 0x80;
        to[x] = !isEdge ? 0 : (stripe + x) & 4 ? 0xFFFFFFFF : 0xFF000000;
    }
}

} // namespace

void PaintMaskOverlay(QPainter& painter, const MaskOverlay& overlay, const QRect& area)
{
    if (!overlay.mask || area.isEmpty() || !overlay.toScreen.isInvertible() || overlay.mask->GetBytesPerPixel() == 0)
        return;
    const int feathering = std::min(overlay.feathering, MostFeathering), margin = 1 + feathering;
    CDIBPtr values = Sample(*overlay.mask, overlay.toScreen, area.adjusted(-margin, -margin, margin, margin));
    if (values && feathering > 0) {
        CMaskBlurParams blur;
        blur.m_radius = feathering;
        values = CMaskBlur().Apply(values, blur);
    }
    QImage image = MakeFrameImage(area.size());
    if (!values || image.isNull())
        return;

    const QColor& colour = overlay.style.colour;
    std::array<QRgb, 256> veil{};
    for (int value = 0; value < 256; ++value) {
        const int share = overlay.style.mode == OverlayMode::InverseFilled ? 255 - value : value;
        veil[size_t(value)]
            = qPremultiply(qRgba(colour.red(), colour.green(), colour.blue(), share * colour.alpha() / 255));
    }
    auto* const pixels = reinterpret_cast<QRgb*>(image.bits());
    (void)ParallelRows(area.height(), 64, [&](int first, int end) {
        for (int y = first; y < end; ++y) {
            const uint8_t* row = values->GetScanLine(y + margin) + margin;
            QRgb* const to = pixels + ptrdiff_t(y) * area.width();
            if (overlay.style.mode == OverlayMode::Outline)
                MakeAnts(to, row, values->GetStride(), area.width(), area.left() + area.top() + y - overlay.antsPhase);
            else
                std::transform(row, row + area.width(), to, [&](uint8_t value) { return veil[value]; });
        }
    });
    painter.drawImage(area.topLeft(), image);
}

} // namespace orv
