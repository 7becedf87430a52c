#include "Common/PImage/Pixels/Sharpen.h"

#include "Common/Threads/Parallel.h"

#include <QImage>

#include <algorithm>
#include <cstring>
#include <vector>

namespace orv {

namespace {

// The pixel plus a fifth of its difference to its four neighbours, in 256ths.
constexpr int Strength = 51;

void SharpenRow(const uint8_t* above, const uint8_t* row, const uint8_t* below, uint8_t* to, int pixels)
{
    for (int i = 4; i < 4 * (pixels - 1); ++i) {
        const int around = above[i] + below[i] + row[i - 4] + row[i + 4];
        to[i] = uint8_t(std::clamp(row[i] + ((4 * row[i] - around) * Strength / 4 + 128) / 256, 0, 255));
    }
}

} // namespace

void SharpenReduced(QImage& picture, const QRect& part)
{
    if (part.width() < 3 || part.height() < 3)
        return;
    uint8_t* const pixels = picture.bits() + size_t(part.left()) * 4;
    const auto stride = size_t(picture.bytesPerLine());
    const size_t bytes = size_t(part.width()) * 4;
    const auto row = [&](int y) { return pixels + size_t(part.top() + y) * stride; };

    // Bands change at the same time, so each reads its borders from copies that were made before.
    constexpr int Band = 64;
    const int bands = (part.height() + Band - 1) / Band;
    std::vector<uint8_t> borders(size_t(bands + 1) * 2 * bytes); // the row above each band and its first one
    for (int band = 0; band <= bands; ++band) {
        const int first = std::min(band * Band, part.height() - 1);
        std::memcpy(borders.data() + size_t(band) * 2 * bytes, row(std::max(first - 1, 0)), bytes);
        std::memcpy(borders.data() + (size_t(band) * 2 + 1) * bytes, row(first), bytes);
    }
    (void)ParallelRows(bands, 1, [&](int firstBand, int endBand) {
        std::vector<uint8_t> above(bytes), current(bytes);
        for (int band = firstBand; band < endBand; ++band) {
            const int end = std::min((band + 1) * Band, part.height());
            std::memcpy(above.data(), borders.data() + size_t(band) * 2 * bytes, bytes);
            for (int y = band * Band; y < end; ++y) {
                std::memcpy(current.data(), row(y), bytes);
                const uint8_t* below = y + 1 < end ? row(y + 1) : borders.data() + (size_t(band + 1) * 2 + 1) * bytes;
                SharpenRow(above.data(), current.data(), below, row(y), part.width());
                std::swap(above, current);
            }
        }
    });
}

} // namespace orv
