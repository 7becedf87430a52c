#include "Common/ThemeLib/Look.h"

#include <QPainter>

namespace Look {

namespace {

// Relative to the program's font, so that everything follows the user's text size.
QFont Resized(int designSize, QFont::Weight weight)
{
    QFont font = QApplication::font();
    if (font.pixelSize() > 0)
        font.setPixelSize(font.pixelSize() * designSize / 13);
    else // the desktop's, before the theme has started
        font.setPointSizeF(font.pointSizeF() * designSize / 13);
    font.setWeight(weight);
    return font;
}

} // namespace

int ForText(int pixels)
{
    const int size = QApplication::font().pixelSize();
    return size > 13 ? pixels * size / 13 : pixels;
}

QFont Small()
{
    return Resized(12, QFont::Normal);
}

QFont Strong()
{
    return Resized(13, QFont::DemiBold);
}

QFont Title()
{
    return Resized(17, QFont::DemiBold);
}

void Box(QPainter& painter, const QRectF& rect, const QColor& fill, const QColor& line, qreal radius)
{
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(line.isValid() ? QPen(line, 1) : QPen(Qt::NoPen));
    painter.setBrush(fill.isValid() ? QBrush(fill) : QBrush(Qt::NoBrush));
    painter.drawRoundedRect(line.isValid() ? rect.adjusted(.5, .5, -.5, -.5) : rect, radius, radius);
    painter.restore();
}

} // namespace Look
