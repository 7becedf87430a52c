#include "Common/PImage/Scaling.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Filters/Geometry/ResampleKernels.h"
#include "Common/PImage/Private/SampleRows.h"

#include <cstring>

namespace orv {

namespace {

// The source pixel under the middle of a result pixel.
int NearestIndex(int index, int from, int to)
{
    return int((2 * int64_t(index) + 1) * from / (2 * int64_t(to)));
}

CDIBPtr TakeNearest(const CDIBPtr& source, QSize size)
{
    const CDIBPtr result = CDIBFactory::GetInstance()->GetSimilarDIB(*source, size.width(), size.height());
    if (result.IsEmpty())
        return {};
    const auto bytes = size_t(source->GetBytesPerPixel());
    ForEachRow(*result, [&](int y) {
        const uint8_t* from = source->GetScanLine(NearestIndex(y, source->GetHeight(), size.height()));
        uint8_t* to = result->GetScanLine(y);
        for (int x = 0; x < size.width(); ++x, to += bytes)
            std::memcpy(to, from + size_t(NearestIndex(x, source->GetWidth(), size.width())) * bytes, bytes);
    });
    return result;
}

// Formats whose pixels can be mixed.
CDIBPtr WithoutPalette(const CDIBPtr& source)
{
    const PixelFormat format = source->GetPixelFormat();
    const bool isGray = format == FormatGray1 || format == FormatGray4;
    const bool isMixable = format == FormatGray8 || format == FormatGray16 || source->GetBitCount() >= 24;
    return isMixable ? source : IP_ConvertPixelFormat(source, isGray ? FormatGray8 : FormatBGR24);
}

} // namespace

CDIBPtr IP_Resample(const CDIBPtr& source, QSize size, int method)
{
    return IP_Resize(source, size, ResizeKind::Filtered, {}, method);
}

CDIBPtr IP_Resize(const CDIBPtr& source, QSize size, ResizeKind kind, const Progress& progress, int method)
{
    if (source.IsEmpty() || size.isEmpty())
        return {};
    if (kind == ResizeKind::Nearest && source->GetBitCount() >= 8)
        return TakeNearest(source, size);

    const CDIBPtr pixels = WithoutPalette(source);
    if (pixels.IsEmpty())
        return {};
    const bool isEnlarged = size.width() > source->GetWidth() || size.height() > source->GetHeight();
    if (kind == ResizeKind::Average && !isEnlarged)
        return ResampleBy(pixels, MakeAverageWeights(source->GetHeight(), size.height()),
            MakeAverageWeights(source->GetWidth(), size.width()), progress);
    CResampleParams params;
    params.m_size = size;
    params.m_method = kind == ResizeKind::Filtered ? method : IPR_LANCZOS;
    params.m_progress = progress;
    return CResample().Apply(pixels, params);
}

CDIBPtr IP_ResampleOntoCanvas(
    const CDIBPtr& source, QSize canvas, const QRect& place, ColorQuad fill, int method, const Progress& progress)
{
    CDIBPtr picture = IP_Resize(source, place.size(), ResizeKind::Filtered, progress, method);
    if (picture && picture->IsGrayscale() && !fill.IsGray())
        picture = IP_ConvertPixelFormat(picture, picture->Is16BitPerChannel() ? FormatRGBA64 : FormatBGR24);
    const CDIBPtr result
        = picture ? CDIBFactory::GetInstance()->GetSimilarDIB(*picture, canvas.width(), canvas.height()) : CDIBPtr();
    return IP_Fill(result, fill) && IP_CopyRect(picture, picture->GetRect(), result, place.topLeft()) ? result
                                                                                                      : CDIBPtr();
}

QSize RotatedSize(QSize size, int degrees)
{
    return degrees % 180 == 0 ? size : size.transposed();
}

void RotatePoints(QSize size, int degrees, std::span<QPoint> points)
{
    const int right = size.width() - 1, bottom = size.height() - 1;
    for (QPoint& point : points)
        switch (((degrees % 360) + 360) % 360) {
        case 90:
            point = {bottom - point.y(), point.x()};
            break;
        case 180:
            point = {right - point.x(), bottom - point.y()};
            break;
        case 270:
            point = {point.y(), right - point.x()};
            break;
        default:
            break;
        }
}

} // namespace orv
