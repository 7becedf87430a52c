#include "Common/PImage/Filters/Geometry/CTransform.h"

#include "Common/PImage/Private/FilterRows.h"

namespace orv {

namespace {

// From the middles of pixels in storage rows to places counted from the top left corner.
QTransform FromStorage(int height)
{
    return {1, 0, 0, -1, 0.5, height - 0.5};
}

} // namespace

CTransform::CTransform()
    : CImageFilter({FormatBGRA32, FormatRGBA64, FormatGray8, FormatGray16})
{
}

QSize CTransform::GetOutputSize(const CDIBPtr& source, const CFilterParams& params) const
{
    const QSize wanted = static_cast<const CTransformParams&>(params).m_outputSize;
    return wanted.isEmpty() ? source->GetSize() : wanted;
}

CDIBPtr CTransform::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto& wanted = static_cast<const CTransformParams&>(params);
    const QSize size = GetOutputSize(source, params);
    if (!CSampler::Takes(*source) || !wanted.m_matrix.isInvertible() || !std::isfinite(wanted.m_matrix.determinant()))
        return {};
    const QTransform back
        = FromStorage(size.height()) * wanted.m_matrix.inverted() * FromStorage(source->GetHeight()).inverted();
    const bool hitsPixels = back.type() <= QTransform::TxTranslate && back.dx() == std::round(back.dx())
        && back.dy() == std::round(back.dy());
    const auto fill = uint32_t(wanted.m_fillColor);
    const CSampler sampler(*source,
        {.quality = hitsPixels ? Interpolation::Nearest : wanted.m_interpolation,
            .fill = {uint8_t(fill >> 16), uint8_t(fill >> 8), uint8_t(fill)},
            .isFillTransparent = wanted.m_transparentFill});

    const auto whence = [&](QPointF to) {
        return QPointF(to.x() * back.m11() + to.y() * back.m21() + back.dx(),
            to.x() * back.m12() + to.y() * back.m22() + back.dy());
    };
    // Where an edge crosses a pixel of the result, that is covered in part. Half of one is so wide in the source.
    const bool isPartial = source->HasAlpha() && wanted.m_transparentFill && !wanted.m_goesOnBeyondEdges && !hitsPixels;
    const double across = isPartial ? std::hypot(back.m11(), back.m21()) / 2 : 0,
                 up = isPartial ? std::hypot(back.m12(), back.m22()) / 2 : 0;

    // The outer halves of the pixels at the edges belong to the picture too.
    const auto settled = [goesOn = wanted.m_goesOnBeyondEdges](double place, int count, double margin) {
        return goesOn || (place >= -0.5 - margin && place < count - 0.5 + margin) ? std::clamp(place, 0.0, count - 1.0)
                                                                                  : -2.0;
    };
    const CDIBPtr result = WarpPicture(sampler, size, params, [&](QPointF to) {
        const QPointF from = whence(to);
        return QPointF(settled(from.x(), source->GetWidth(), across), settled(from.y(), source->GetHeight(), up));
    });
    if (!result || !isPartial)
        return result;
    WithSamples(*result, [&]<typename Sample>(Sample) {
        ForEachRow(*result, [&](int y) {
            Sample* alpha = RowOf<Sample>(*result, y) + 3;
            for (int x = 0; x < size.width(); ++x, alpha += 4) {
                const QPointF from = whence(QPointF(x, y));
                const double inside = std::min(std::min(from.x() + 0.5, source->GetWidth() - 0.5 - from.x()) / across,
                    std::min(from.y() + 0.5, source->GetHeight() - 0.5 - from.y()) / up);
                if (inside < 0.999)
                    *alpha = Sample(*alpha * std::max(inside + 1, 0.0) / 2 + 0.5);
            }
        });
    });
    return result;
}

} // namespace orv
