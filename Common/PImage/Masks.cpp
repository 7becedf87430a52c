#include "Common/PImage/Masks.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Private/SampleRows.h"

#include <atomic>
#include <cstring>

namespace orv {

namespace {

bool IsGray(const CDIBPtr& dib)
{
    return dib && (dib->GetPixelFormat() == FormatGray8 || dib->GetPixelFormat() == FormatGray16);
}

bool IsMaskFor(const CDIBPtr& mask, const CDIBPtr& image)
{
    return mask && image && mask->IsSameSize(image) && mask->GetBitCount() == 8;
}

CDIBPtr MakeMask(const CDIB& image)
{
    return CDIBFactory::GetInstance()->GetGrayDIB(image.GetWidth(), image.GetHeight());
}

} // namespace

bool IP_MaxMasks(const CDIBPtr& mask, const CDIBPtr& other)
{
    if (!IsMaskFor(other, mask) || mask->GetBitCount() != 8)
        return false;
    ForEachRow(*mask, [&](int y) {
        uint8_t* to = mask->GetScanLine(y);
        const uint8_t* from = other->GetScanLine(y);
        for (int x = 0; x < mask->GetWidth(); ++x)
            to[x] = std::max(to[x], from[x]);
    });
    return true;
}

CDIBPtr IP_MultiplyMasks(const CDIBPtr& a, const CDIBPtr& b)
{
    if (a.IsEmpty() || !a->IsSameSize(b))
        return {};
    const CDIBPtr first = IP_ConvertPixelFormat(a, FormatGray8), second = IP_ConvertPixelFormat(b, FormatGray8);
    const CDIBPtr result = first && second ? MakeMask(*a) : CDIBPtr();
    if (result)
        ForEachRow(*result, [&](int y) {
            const uint8_t *one = first->GetScanLine(y), *other = second->GetScanLine(y);
            uint8_t* to = result->GetScanLine(y);
            for (int x = 0; x < result->GetWidth(); ++x)
                to[x] = Fraction(one[x], other[x]);
        });
    return result;
}

bool IP_CopyMasked(const CDIBPtr& destination, const CDIBPtr& source, const CDIBPtr& mask)
{
    if (!IsGray(destination) || !IsGray(source) || !source->IsSameSize(destination) || !IsMaskFor(mask, destination))
        return false;
    WithSamples(*source, [&]<typename From>(From) {
        WithSamples(*destination, [&]<typename To>(To) {
            ForEachRow(*destination, [&](int y) {
                const uint8_t* selected = mask->GetScanLine(y);
                const From* from = RowOf<From>(*source, y);
                To* to = RowOf<To>(*destination, y);
                for (int x = 0; x < destination->GetWidth(); ++x)
                    if (selected[x])
                        to[x] = ToSample<To>(from[x]);
            });
        });
    });
    return true;
}

CDIBPtr IP_MakeBinaryMask(const CDIBPtr& image)
{
    if (image.IsEmpty() || image->GetPixelFormat() == FormatGray8)
        return image;
    const CDIBPtr result = image->GetBitCount() == 32 ? MakeMask(*image) : CDIBPtr();
    if (result)
        ForEachRow(*result, [&](int y) {
            const uint8_t* from = image->GetScanLine(y);
            uint8_t* to = result->GetScanLine(y);
            for (int x = 0; x < result->GetWidth(); ++x)
                to[x] = from[4 * x + 2] ? 255 : 0;
        });
    return result;
}

ThresholdResult IP_ThresholdMask(const CDIBPtr& gray, int threshold)
{
    ThresholdResult result;
    if (gray.IsEmpty() || gray->GetPixelFormat() != FormatGray8)
        return result;
    result.mask = MakeMask(*gray);
    if (result.mask.IsEmpty())
        return result;
    const int width = gray->GetWidth(), height = gray->GetHeight();
    int left = width, right = -1, top = height, bottom = -1;
    for (int line = 0; line < height; ++line) {
        const uint8_t* from = gray->GetScanLine(height - 1 - line);
        uint8_t* to = result.mask->GetScanLine(height - 1 - line);
        for (int x = 0; x < width; ++x) {
            to[x] = from[x] >= threshold ? 255 : 0;
            if (!to[x])
                continue;
            ++result.count;
            left = std::min(left, x);
            right = std::max(right, x);
            top = std::min(top, line);
            bottom = line;
        }
    }
    if (result.count > 0)
        result.bounds = QRect(QPoint(left, top), QPoint(right, bottom));
    return result;
}

CDIBPtr IP_MaskFromColorKey(const CDIBPtr& image, ColorQuad key)
{
    const CDIBPtr result = image && image->GetPixelFormat() == FormatBGR24 ? MakeMask(*image) : CDIBPtr();
    if (result)
        ForEachRow(*result, [&](int y) {
            const uint8_t* from = image->GetScanLine(y);
            uint8_t* to = result->GetScanLine(y);
            for (int x = 0; x < result->GetWidth(); ++x)
                to[x] = std::memcmp(from + 3 * x, &key, 3) == 0 ? 0 : 255;
        });
    return result;
}

CDIBPtr IP_CutGrayByMask(const CDIBPtr& gray, const CDIBPtr& mask, uint8_t fill)
{
    if (!IsGray(gray) || !IsMaskFor(mask, gray))
        return {};
    const CDIBPtr result = CDIBFactory::GetInstance()->GetSimilarDIB(*gray, gray->GetWidth(), gray->GetHeight());
    if (result)
        WithSamples(*gray, [&]<typename Sample>(Sample) {
            ForEachRow(*gray, [&](int y) {
                const uint8_t* selected = mask->GetScanLine(y);
                Sample *from = RowOf<Sample>(*gray, y), *to = RowOf<Sample>(*result, y);
                for (int x = 0; x < gray->GetWidth(); ++x)
                    to[x] = selected[x] ? std::exchange(from[x], ToSample<Sample>(fill)) : Sample(0);
            });
        });
    return result;
}

int IP_GetUniformGrayValue(const CDIBPtr& gray)
{
    if (!IsGray(gray))
        return -1;
    return WithSamples(*gray, [&]<typename Sample>(Sample) {
        const Sample value = *RowOf<Sample>(std::as_const(*gray), 0);
        for (int y = 0; y < gray->GetHeight(); ++y) {
            const Sample* row = RowOf<Sample>(std::as_const(*gray), y);
            if (!std::all_of(row, row + gray->GetWidth(), [&](Sample other) { return other == value; }))
                return -1;
        }
        return int(value);
    });
}

int IP_CountNonZero(const CDIBPtr& mask)
{
    if (mask.IsEmpty() || mask->GetBitCount() != 8)
        return -1;
    std::atomic<int> count = 0;
    ForEachRow(*mask, [&](int y) {
        const uint8_t* row = mask->GetScanLine(y);
        count += mask->GetWidth() - int(std::count(row, row + mask->GetWidth(), 0));
    });
    return count;
}

bool IP_InvertGray(const CDIBPtr& gray)
{
    if (!IsGray(gray))
        return false;
    WithSamples(*gray, [&]<typename Sample>(Sample) {
        ForEachRow(*gray, [&](int y) {
            Sample* row = RowOf<Sample>(*gray, y);
            for (int x = 0; x < gray->GetWidth(); ++x)
                row[x] = Sample(~row[x]);
        });
    });
    return true;
}

} // namespace orv
