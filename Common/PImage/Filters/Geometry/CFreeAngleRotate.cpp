#include "Common/PImage/Filters/Geometry/CFreeAngleRotate.h"

#include "Common/PImage/Private/FilterTools.h"

namespace orv {

namespace {

struct Turn {
    explicit Turn(double degrees)
        : sine(std::sin(degrees * Degree))
        , cosine(std::cos(degrees * Degree))
        , isQuarters(std::abs(std::remainder(degrees, 90)) < 1e-9)
    {
        if (isQuarters) {
            sine = std::round(sine);
            cosine = std::round(cosine);
        }
    }

    // Clockwise where rows count from the top, and so back again where they count from the bottom.
    QPointF operator()(QPointF point) const
    {
        return {cosine * point.x() - sine * point.y(), sine * point.x() + cosine * point.y()};
    }

    double sine, cosine;
    bool isQuarters;
};

QPointF CentreOf(QSize size)
{
    return {(size.width() - 1) / 2.0, (size.height() - 1) / 2.0};
}

// Where the lowest row of a piece begins, in the whole picture's storage rows.
QPointF CornerOf(const QRect& piece, QSize whole)
{
    return QPoint(piece.x(), whole.height() - piece.y() - piece.height());
}

} // namespace

QSize GetRotatedSize(QSize size, double degrees)
{
    const Turn turn(degrees);
    const double sine = std::abs(turn.sine), cosine = std::abs(turn.cosine);
    return {int(cosine * size.width() + sine * size.height()), int(cosine * size.height() + sine * size.width())};
}

void RotatePointsForAngle(QSize size, double degrees, std::span<QPoint> points)
{
    const Turn turn(degrees);
    for (QPoint& point : points)
        point = (turn(point - CentreOf(size)) + CentreOf(GetRotatedSize(size, degrees))).toPoint();
}

CFreeAngleRotate::CFreeAngleRotate()
    : CImageFilter({FormatGray8, FormatGray16, FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

QSize CFreeAngleRotate::GetOutputSize(const CDIBPtr& source, const CFilterParams& params) const
{
    const auto wanted = Clamped<CFreeAngleRotateParams>(params);
    if (wanted.m_useOutputRect)
        return wanted.m_outputRect.size();
    return GetRotatedSize(wanted.m_usePieceOfSource ? wanted.m_virtualSourceSize : source->GetSize(), wanted.m_angle);
}

CDIBPtr CFreeAngleRotate::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CFreeAngleRotateParams>(params);
    const QSize size = GetOutputSize(source, params);
    if (size.isEmpty() || !CSampler::Takes(*source))
        return {};
    const Turn turn(wanted.m_angle);
    const QSize whole = wanted.m_usePieceOfSource ? wanted.m_virtualSourceSize : source->GetSize(),
                turned = GetRotatedSize(whole, wanted.m_angle);
    const QPointF from
        = CentreOf(whole) - (wanted.m_usePieceOfSource ? CornerOf(wanted.m_sourceRect, whole) : QPointF());
    const QPointF to = CentreOf(turned) - (wanted.m_useOutputRect ? CornerOf(wanted.m_outputRect, turned) : QPointF());

    const Interpolation quality = turn.isQuarters ? Interpolation::Nearest : wanted.m_interpolation;
    const bool fades = wanted.m_blendEdges && quality == Interpolation::Bicubic;
    // Towards nothing only the alpha fades: the colour of nothing would leave a rim.
    const bool fadesAlpha = fades && wanted.m_transparentBackground && source->HasAlpha();
    const CSampler sampler(*source,
        {.quality = quality,
            .fill = wanted.m_backgroundColor,
            .isFillTransparent = wanted.m_transparentBackground,
            .fadesIntoFill = fades && !fadesAlpha});
    const double right = source->GetWidth() - 1, top = source->GetHeight() - 1;
    const int step = source->GetBytesPerPixel();
    return MakeRows(*source, size, params, [&](int y, uint8_t* pixel) {
        for (int x = 0; x < size.width(); ++x, pixel += step) {
            QPointF at = turn(QPointF(x, y) - to) + from;
            const double cover = 1 + std::min({at.x(), right - at.x(), at.y(), top - at.y()});
            if (quality == Interpolation::Nearest)
                at += {0.5, 0.5};
            else if (cover < 1 && (!fades || fadesAlpha))
                at = cover < (fadesAlpha ? 0 : 0.5)
                    ? QPointF(-9, -9)
                    : QPointF(std::clamp(at.x(), 0.0, right), std::clamp(at.y(), 0.0, top));
            sampler.Sample(at, at, pixel);
            if (fadesAlpha && cover > 0 && cover < 1)
                WithSamples(*source, [&]<typename Sample>(Sample) {
                    Sample& alpha = reinterpret_cast<Sample*>(pixel)[3];
                    alpha = Sample(alpha * cover + 0.5);
                });
        }
    });
}

} // namespace orv
