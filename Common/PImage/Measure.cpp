#include "Common/PImage/Measure.h"

#include "Common/PImage/Convert.h"
#include "Common/PImage/Private/SampleRows.h"

#include <atomic>
#include <cstring>
#include <mutex>

namespace orv {

namespace {

// Where the last channel of a pixel reaches `least`.
template<typename Sample>
QRect BoundsOf(const CDIB& dib, int least)
{
    const int channels = dib.GetBytesPerPixel() / int(sizeof(Sample)), width = dib.GetWidth();
    std::mutex lock;
    QRect all;
    (void)ParallelRows(dib.GetHeight(), 64, [&](int first, int end) {
        QRect band;
        for (int y = first; y < end; ++y) {
            const Sample* row = RowOf<Sample>(dib, y) + channels - 1;
            Sample highest = 0;
            for (int x = 0; x < width && channels == 1; ++x) // most rows of a mask are empty, and this loop is fast
                highest = std::max(highest, row[x]);
            int left = channels == 1 && highest < least ? width : 0, right = width - 1;
            while (left < width && row[left * channels] < least)
                ++left;
            while (right > left && row[right * channels] < least)
                --right;
            if (left < width)
                band |= QRect(left, dib.GetHeight() - 1 - y, right - left + 1, 1);
        }
        const std::lock_guard guard(lock);
        all |= band;
    });
    return all;
}

bool IsGrayFormat(const CDIB& dib)
{
    return dib.GetPixelFormat() == FormatGray8 || dib.GetPixelFormat() == FormatGray16;
}

template<typename Sample>
int AverageBrightness(const CDIB& dib, const CDIBPtr& mask)
{
    const int maskBits = mask && mask->GetSize() == dib.GetSize() ? mask->GetBitCount() : 0;
    const int channels = dib.GetChannelCount();
    std::atomic<int64_t> sum = 0, count = 0;
    ForEachRow(dib, [&](int y) {
        const Sample* pixel = RowOf<Sample>(dib, y);
        int64_t rowSum = 0, rowCount = 0;
        for (int x = 0; x < dib.GetWidth(); ++x, pixel += channels) {
            if ((maskBits == 8 && !RowOf<uint8_t>(*mask, y)[x]) || (maskBits == 16 && !RowOf<uint16_t>(*mask, y)[x]))
                continue;
            rowSum += (pixel[0] + pixel[1] + pixel[2]) / 3;
            ++rowCount;
        }
        sum += rowSum;
        count += rowCount;
    });
    return count ? int(sum / count) : 0;
}

} // namespace

bool IP_PixelsEqual(const CDIBPtr& a, const CDIBPtr& b)
{
    if (!a || !b || a->GetSize() != b->GetSize() || a->GetBitCount() != b->GetBitCount())
        return false;
    const size_t bits = size_t(a->GetWidth()) * size_t(a->GetBitCount()), whole = bits / 8, rest = bits % 8;
    for (int y = 0; a != b && y < a->GetHeight(); ++y) {
        const uint8_t *one = a->GetScanLine(y), *other = b->GetScanLine(y);
        if (std::memcmp(one, other, whole) != 0 || (rest && (one[whole] ^ other[whole]) >> (8 - rest)))
            return false;
    }
    return true;
}

CDIBPtr IP_GreyUnlessTinted(const CDIBPtr& pixels)
{
    if (!pixels || !IP_IsOpaque(pixels))
        return pixels;
    const CDIBPtr grey = IP_ConvertPixelFormat(pixels, pixels->Is16BitPerChannel() ? FormatGray16 : FormatGray8);
    return grey && IP_PixelsEqual(IP_ConvertToAlphaFormat(grey), pixels) ? grey : pixels;
}

bool IP_IsGray24(const CDIBPtr& picture)
{
    if (!picture || picture->GetBitCount() != 24)
        return false;
    std::atomic<bool> isGray = true;
    ForEachRow(*picture, [&](int y) {
        const uint8_t* pixel = picture->GetScanLine(y);
        for (int x = isGray ? picture->GetWidth() : 0; x > 0; --x, pixel += 3)
            if (pixel[0] != pixel[1] || pixel[0] != pixel[2]) {
                isGray = false;
                return;
            }
    });
    return isGray;
}

QRect IP_GetContentBounds(const CDIBPtr& picture)
{
    if (!picture)
        return {};
    if (!picture->HasAlpha() && !IsGrayFormat(*picture))
        return picture->GetRect();
    return WithSamples(*picture, [&]<typename Sample>(Sample) { return BoundsOf<Sample>(*picture, 1); });
}

QRect IP_GetThresholdBounds(const CDIBPtr& gray, int threshold)
{
    if (!gray || !IsGrayFormat(*gray))
        return {};
    return gray->Is16BitPerChannel() ? BoundsOf<uint16_t>(*gray, threshold * 255) : BoundsOf<uint8_t>(*gray, threshold);
}

int IP_AverageBrightness24(const CDIBPtr& picture, const CDIBPtr& mask)
{
    return picture && picture->GetBitCount() == 24 ? AverageBrightness<uint8_t>(*picture, mask) : -1;
}

int IP_AverageBrightness64(const CDIBPtr& picture, const CDIBPtr& mask)
{
    return picture && picture->GetBitCount() == 64 ? AverageBrightness<uint16_t>(*picture, mask) : -1;
}

ColorRef IP_AverageColor24(const CDIBPtr& picture)
{
    if (!picture || picture->GetBitCount() != 24 || picture->GetSize().isEmpty())
        return {};
    std::array<std::atomic<int64_t>, 3> means{};
    ForEachRow(*picture, [&](int y) {
        std::array<int64_t, 3> sums{};
        const uint8_t* pixel = picture->GetScanLine(y);
        for (int x = 0; x < picture->GetWidth(); ++x)
            for (int64_t& sum : sums)
                sum += *pixel++;
        for (size_t i = 0; i < 3; ++i)
            means[i] += sums[i] / picture->GetWidth();
    });
    const auto mean = [&](size_t channel) { return int(means[channel] / picture->GetHeight()); };
    return MakeColorRef(mean(2), mean(1), mean(0));
}

} // namespace orv
