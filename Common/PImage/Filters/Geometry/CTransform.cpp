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

    // The outer halves of the pixels at the edges belong to the picture too.
    const auto settled = [goesOn = wanted.m_goesOnBeyondEdges](double place, int count) {
        return goesOn || (place >= -0.5 && place < count - 0.5) ? std::clamp(place, 0.0, count - 1.0) : -2.0;
    };
    return WarpPicture(sampler, size, params, [&](QPointF to) {
        return QPointF(settled(to.x() * back.m11() + to.y() * back.m21() + back.dx(), source->GetWidth()),
            settled(to.x() * back.m12() + to.y() * back.m22() + back.dy(), source->GetHeight()));
    });
}

} // namespace orv
