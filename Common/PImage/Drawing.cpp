#include "Common/PImage/Drawing.h"

#include "Common/PImage/CDIB.h"
#include "Common/PImage/Scaling.h"
#include "Common/PImage/ToQImage.h"

#include <QPainter>

namespace orv {

bool IP_DrawDIB(const CDIBPtr& dib, QPainter& painter, const QRect& target, const QColor& background)
{
    if (dib.IsEmpty() || target.isEmpty())
        return false;
    // The painter blends two by two pixels: made much smaller, a picture would lose its fine lines.
    const QSize size = (QSizeF(target.size()) * painter.device()->devicePixelRatioF()).toSize();
    const bool isSmaller = size.width() < dib->GetWidth() && size.height() < dib->GetHeight();
    const CDIBPtr drawn = isSmaller ? IP_Resize(dib, size, ResizeKind::Average) : dib;
    const QImage picture = ToQImage(drawn);
    if (picture.isNull())
        return false;

    painter.save();
    if (background.isValid() && picture.hasAlphaChannel())
        painter.fillRect(target, background);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(target, picture);
    painter.restore();
    return true;
}

} // namespace orv
