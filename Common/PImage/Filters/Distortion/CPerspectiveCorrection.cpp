#include "Common/PImage/Filters/Distortion/CPerspectiveCorrection.h"

#include "Common/PImage/Private/FilterRows.h"

namespace orv {

namespace {

bool IsConvex(const QPolygonF& corners)
{
    int leftTurns = 0, rightTurns = 0;
    for (int i = 0; i < 4; ++i) {
        const QPointF side = corners[(i + 1) % 4] - corners[i], next = corners[(i + 2) % 4] - corners[(i + 1) % 4];
        const double turn = side.x() * next.y() - side.y() * next.x();
        leftTurns += turn < 0;
        rightTurns += turn > 0;
    }
    return leftTurns == 4 || rightTurns == 4;
}

QTransform ToQuad(QSize size, const QPolygonF& corners)
{
    QTransform fromSquare;
    if (size.isEmpty() || !QTransform::squareToQuad(corners, fromSquare) || !fromSquare.isInvertible())
        return {};
    return QTransform::fromScale(1.0 / size.width(), 1.0 / size.height()) * fromSquare;
}

} // namespace

CPerspectiveCorrection::CPerspectiveCorrection()
    : CImageFilter({FormatGray8, FormatBGR24, FormatBGRA32, FormatRGBA64}, AlphaMode::Filter)
{
}

CDIBPtr CPerspectiveCorrection::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto& wanted = static_cast<const CPerspectiveCorrectionParams&>(params);
    if (wanted.m_quadrilateral.size() < 4 || wanted.m_rect.isEmpty())
        return {};
    const QPolygonF corners(QPolygon(wanted.m_quadrilateral.first(4)));
    QTransform toSquare;
    if ((!wanted.m_noQuadValidation && !IsConvex(corners)) || !QTransform::quadToSquare(corners, toSquare))
        return CDIBFactory::GetInstance()->Clone(source);

    // A storage row of the result, to the frame, to the unit square, to a storage row of the source.
    const QSize size = GetOutputSize(source, params);
    const QSizeF whole = wanted.m_useOutputRect ? wanted.m_rect.size() : source->GetSize();
    const QRectF result = wanted.m_useOutputRect ? wanted.m_outputRect : QRect({}, size);
    const QRectF piece = wanted.m_useOutputRect ? wanted.m_sourceFrame : source->GetRect();
    const QTransform back = QTransform(1, 0, 0, -1, result.left(), result.bottom())
        * QTransform::fromScale(wanted.m_rect.width() / whole.width(), wanted.m_rect.height() / whole.height())
        * toSquare * QTransform(whole.width(), 0, 0, -whole.height(), -piece.left(), piece.bottom());

    const CSampler sampler(*source,
        {wanted.m_quality, wanted.m_color, wanted.m_useOriginalColor, wanted.m_useTransparentBg,
            wanted.m_antialiasBorder, wanted.m_revertToNearestNeighbor});
    return WarpPicture(sampler, size, params, [&](QPointF at) {
        // Not QTransform::map: it puts what lies beyond the horizon in front of it.
        const double depth = back.m13() * at.x() + back.m23() * at.y() + back.m33();
        return QPointF((back.m11() * at.x() + back.m21() * at.y() + back.m31()) / depth,
            (back.m12() * at.x() + back.m22() * at.y() + back.m32()) / depth);
    });
}

QSize CPerspectiveCorrection::GetOutputSize(const CDIBPtr& source, const CFilterParams& params) const
{
    const auto& wanted = static_cast<const CPerspectiveCorrectionParams&>(params);
    if (wanted.m_useOutputRect)
        return wanted.m_outputRect.size();
    return wanted.m_outputSize.isEmpty() ? source->GetSize() : wanted.m_outputSize;
}

QTransform CPerspectiveCorrection::GetMove(const CPerspectiveCorrectionParams& params, QSize size)
{
    const QSizeF frame = params.m_rect.size();
    const QPolygonF corners(params.m_quadrilateral);
    if (frame.isEmpty() || corners.size() < 4 || (!params.m_noQuadValidation && !IsConvex(corners)))
        return {};
    return ToQuad(size, corners) * QTransform::fromScale(size.width() / frame.width(), size.height() / frame.height());
}

void MapPointsToQuad(QSize size, const QPolygonF& corners, std::span<QPointF> points)
{
    const QTransform way = ToQuad(size, corners);
    for (QPointF& point : points)
        point = way.map(point);
}

void MapPointsFromQuad(QSize size, const QPolygonF& corners, std::span<QPointF> points)
{
    const QTransform way = ToQuad(size, corners).inverted();
    for (QPointF& point : points)
        point = way.map(point);
}

} // namespace orv
