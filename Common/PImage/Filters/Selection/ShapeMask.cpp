#include "Common/PImage/Filters/Selection/ShapeMask.h"

#include "Common/PImage/Private/FilterTools.h"
#include "Common/PImage/Private/MaskPainter.h"

namespace orv {

CDIBPtr IP_MakeShapeMask(QSize canvas, const MaskShape& shape, const Progress& progress)
{
    const CDIBPtr mask = canvas.isEmpty() ? CDIBPtr() : FilledGray(canvas, shape.isInverted ? 0 : 255);
    if (!mask)
        return {};
    // A shape as large as the canvas keeps clear of its border.
    const QLineF axis(QPoint(shape.start.x() == 0 ? 1 : shape.start.x(), shape.start.y()),
        QPoint(shape.end.x() == canvas.width() ? canvas.width() - 2 : shape.end.x(), shape.end.y()));
    const double width = std::abs(shape.width - canvas.height()) < 0.01 ? canvas.height() - 3 : shape.width,
                 length = axis.length();
    {
        CMaskPainter painter(*mask);
        painter->setBrush(shape.isInverted ? Qt::white : Qt::black);
        painter->translate(axis.center());
        painter->rotate(-axis.angle());
        const QRectF box(-length / 2, -width / 2, length, width);
        const double corner = std::min(width, length) * (100 - shape.roundness) / 200;
        if (shape.roundness > 0)
            painter->drawRoundedRect(box, corner, corner);
        else
            painter->drawEllipse(box);
    }
    return Blurred(mask, (length + width) / 2 * std::max(shape.feather, 1) * 0.005, progress);
}

} // namespace orv
