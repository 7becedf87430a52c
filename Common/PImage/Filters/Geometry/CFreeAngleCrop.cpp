#include "Common/PImage/Filters/Geometry/CFreeAngleCrop.h"

#include "Common/PImage/Filters/Colour/ApplyCurve.h"
#include "Common/PImage/Private/FilterTools.h"
#include "Common/PImage/ToQImage.h"

#include <QPainter>
#include <QPainterPath>

namespace orv {

namespace {

using Corners = std::array<QPointF, 4>;

Corners CornersIn(QSize size, const CFreeAngleCropParams& wanted, bool keepInside)
{
    Corners corners = wanted.m_corners;
    const double low = keepInside ? 0 : -10, high = keepInside ? 1 : 10;
    const auto pixels
        = [=](double part, int side) { return std::floor((part >= low ? std::min(part, high) : low) * side + 0.5); };
    for (QPointF& corner : corners)
        corner = {pixels(corner.x(), size.width()), pixels(corner.y(), size.height())};
    return corners;
}

// Diagonals of equal length that halve each other are those of a rectangle.
void RectifyQuad(Corners& corners)
{
    QPointF middle;
    if (QLineF(corners[0], corners[2]).intersects({corners[1], corners[3]}, &middle) != QLineF::BoundedIntersection)
        return;
    double shortest = HUGE_VAL;
    for (const QPointF corner : corners)
        shortest = std::min(shortest, LengthOf(corner - middle));
    for (QPointF& corner : corners)
        if (LengthOf(corner - middle) > shortest)
            corner = middle + (corner - middle) * (shortest / LengthOf(corner - middle));
}

void KeepAspect(Corners& corners, double ratio)
{
    const double one = LengthOf(corners[0] - corners[3]), other = LengthOf(corners[0] - corners[1]);
    if (!(one > 0 && other > 0 && ratio > 0))
        return;
    if ((one / other > 1 && ratio < 1) || (one / other < 1 && ratio > 1))
        ratio = 1 / ratio;
    const auto shorten = [&](size_t moved, size_t fixed, double part) {
        corners[moved] = corners[fixed] + (corners[moved] - corners[fixed]) * part;
    };
    if (one / other > ratio) {
        shorten(0, 3, other * ratio / one);
        shorten(1, 2, other * ratio / one);
    } else {
        shorten(0, 1, one / ratio / other);
        shorten(3, 2, one / ratio / other);
    }
}

struct Cut {
    QPointF centre, across; // the second is one pixel along the side that will be level
    QSize size;
};

Cut FindCut(QSize size, const CFreeAngleCropParams& wanted)
{
    Corners corners = CornersIn(size, wanted, true);
    RectifyQuad(corners);
    if (wanted.m_keepAspect)
        KeepAspect(corners, wanted.m_usePictureAspect ? double(size.width()) / size.height() : wanted.m_aspectRatio);
    QPointF level = corners[1] - corners[0], upright = corners[3] - corners[0];
    if (std::abs(level.y()) * LengthOf(upright) > std::abs(upright.y()) * LengthOf(level))
        std::swap(level, upright);
    return {(corners[0] + corners[1] + corners[2] + corners[3]) / 4,
        level / std::copysign(std::max(LengthOf(level), 1e-9), level.x()),
        {int(LengthOf(level) + 0.5), int(LengthOf(upright) + 0.5)}};
}

CDIBPtr ShowFrame(const CDIBPtr& source, const CFreeAngleCropParams& wanted)
{
    const CDIBPtr faded = ApplyCurve(
        source, [](double value) { return 0.4 + 0.2 * value; }, wanted.ProgressFunction());
    QImage picture = ToQImage(faded);
    if (picture.isNull())
        return {};
    Corners corners = CornersIn(source->GetSize(), wanted, false);
    QPolygonF frame;
    for (QPointF& corner : corners)
        frame << (corner = {corner.x(), source->GetHeight() - corner.y()});

    QPainter painter(&picture);
    painter.setCompositionMode(QPainter::CompositionMode_Source);
    painter.setPen(Qt::NoPen);
    painter.setBrush(ToQImage(source));
    painter.drawPolygon(frame);
    painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::white);
    painter.setBrush(Qt::NoBrush);
    for (size_t i = 0; i < 4; ++i) {
        const QLineF side(corners[i], corners[(i + 1) % 4]);
        for (const QPointF handle : {side.p1(), side.center()})
            painter.drawRect(QRectF(handle - QPointF(5, 5), QSizeF(10, 10)));
        const double step = wanted.m_guidesAtThirds ? 1.0 / 3 : 60 / std::max(side.length(), 1.0);
        for (double part = 0; wanted.m_drawGuides && i < 2 && part < 0.999; part += step)
            painter.drawLine(QLineF(side.pointAt(part), side.pointAt(part) + corners[(i + 3) % 4] - corners[i]));
    }
    painter.end();
    return FromQImage(picture);
}

} // namespace

CFreeAngleCrop::CFreeAngleCrop()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

QSize CFreeAngleCrop::GetOutputSize(const CDIBPtr& source, const CFilterParams& params) const
{
    const auto& wanted = static_cast<const CFreeAngleCropParams&>(params);
    return wanted.m_rotateThenCut ? FindCut(source->GetSize(), wanted).size : source->GetSize();
}

CDIBPtr CFreeAngleCrop::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CFreeAngleCropParams>(params);
    if (!wanted.m_rotateThenCut)
        return ShowFrame(source, wanted);
    const Cut cut = FindCut(source->GetSize(), wanted);
    if (cut.size.isEmpty())
        return {};
    const QPointF up(-cut.across.y(), cut.across.x()),
        middle((cut.size.width() - 1) / 2.0, (cut.size.height() - 1) / 2.0);
    const QPointF centre
        = cut.centre - (wanted.m_interpolation == Interpolation::Nearest ? QPointF() : QPointF(0.5, 0.5));
    const double right = source->GetWidth() - 1, top = source->GetHeight() - 1;
    return WarpPicture(CSampler(*source, {.quality = wanted.m_interpolation}), cut.size, params, [&](QPointF at) {
        const QPointF from = centre + cut.across * (at.x() - middle.x()) + up * (at.y() - middle.y());
        return QPointF(std::clamp(from.x(), 0.0, right), std::clamp(from.y(), 0.0, top));
    });
}

} // namespace orv
