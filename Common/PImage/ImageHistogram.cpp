#include "Common/PImage/ImageHistogram.h"

#include "Common/PImage/CDIB.h"
#include "Common/PImage/ToQImage.h"

#include <algorithm>

namespace orv {

ImageHistogram::ImageHistogram(const CDIBPtr& picture)
{
    if (!picture)
        return;
    m_isGray = picture->IsGrayscale();
    const QImage pixels = ToQImage(picture).convertToFormat(QImage::Format_RGB32);
    for (int y = 0; y < pixels.height(); ++y) {
        const auto* row = reinterpret_cast<const QRgb*>(pixels.constScanLine(y));
        for (int x = 0; x < pixels.width(); ++x) {
            const auto red = static_cast<uint32_t>(qRed(row[x])), green = static_cast<uint32_t>(qGreen(row[x])),
                       blue = static_cast<uint32_t>(qBlue(row[x]));
            ++m_counts[Red][red];
            ++m_counts[Green][green];
            ++m_counts[Blue][blue];
            ++m_counts[Luminance][(red * 306 + green * 601 + blue * 117) >> 10];
        }
    }
    m_total = uint64_t(pixels.width()) * uint64_t(pixels.height());
}

uint32_t ImageHistogram::GetMaxCount(Channel channel) const
{
    return std::ranges::max(m_counts[channel]);
}

} // namespace orv
