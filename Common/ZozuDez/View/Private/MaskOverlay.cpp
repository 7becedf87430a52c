#include "Common/ZozuDez/View/Private/MaskOverlay.h"

#include "Common/LayerEngine/BlankPixels.h"
#include "Common/PImage/Filters/Blur/CMaskBlur.h"
#include "Common/Threads/Parallel.h"
#include "Common/ZozuDez/View/Private/FrameImages.h"

#include <QPainter>
#include <QtEndian>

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

    // Unless it is turned, all rows read the same columns.
    std::vector<int> columns;
    int firstColumn = 0;
    for (int x = 0; toMask.type() <= QTransform::TxScale && x < area.width(); ++x)
        if (const double u = toMask.map(QPointF(area.left() + x + 0.5, 0)).x(); u >= 0 && u < width) {
            firstColumn = columns.empty() ? x : firstColumn;
            columns.push_back(int(u) * bytes);
        }
    (void)ParallelRows(area.height(), 64, [&](int first, int end) {
        for (int y = first; y < end; ++y) {
            uint8_t* const row = result->GetScanLine(y);
            const QPointF start = toMask.map(QPointF(area.left() + 0.5, area.top() + y + 0.5));
            if (!columns.empty() && start.y() >= 0 && start.y() < height) {
                const uint8_t* from = highBytes + size_t(height - 1 - int(start.y())) * stride;
                std::ranges::transform(columns, row + firstColumn, [from](int column) { return from[column]; });
                continue;
            }
            for (int x = 0, count = area.width(); x < count; ++x) {
                const double u = start.x() + x * stepX, v = start.y() + x * stepY;
                const bool isInside = u >= 0 && v >= 0 && u < width && v < height;
                row[x] = isInside ? highBytes[size_t(height - 1 - int(v)) * stride + size_t(int(u) * bytes)] : 0;
            }
        }
    });
    return result;
}

// `at`: of the row's first pixel on the screen.
void MakeAnts(QRgb* to, const uint8_t* row, size_t stride, int count, QPoint at, int phase)
{
    constexpr uint64_t HighBits = 0x8080808080808080;
    const uint8_t *above = row - stride, *below = row + stride;
    const auto eight = [](const uint8_t* from) { return qFromUnaligned<uint64_t>(from); };
    std::fill_n(to, count, 0);
    for (int x = 0; x < count; ++x) {
        if (x + 8 <= count
            && !(eight(row + x) & ~(eight(row + x - 1) & eight(row + x + 1) & eight(above + x) & eight(below + x))
                & HighBits))
            x += 7;
        else if (row[x] & ~(row[x - 1] & row[x + 1] & above[x] & below[x]) & 0x80) {
            // Along the edge, so that a slanting one doesn't lie in a single stripe.
            const int along = above[x] & below[x] & 0x80 ? at.y() : at.x() + x;
            to[x] = (along - phase) & 4 ? 0xFFFFFFFF : 0xFF000000;
        }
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
                MakeAnts(to, row, values->GetStride(), area.width(), area.topLeft() + QPoint(0, y), overlay.antsPhase);
            else
                std::transform(row, row + area.width(), to, [&](uint8_t value) { return veil[value]; });
        }
    });
    painter.drawImage(area.topLeft(), image);
}

} // namespace orv
