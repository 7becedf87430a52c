#include "Products/Mirell/SlideShow/Engine/SlideText.h"

#include <QPainter>

QFont SlideText::DefaultFont()
{
    QFont font;
    font.setPointSize(18);
    return font;
}

QRectF DrawSlideText(QPainter& painter, const SlideText& style, const QString& text, Qt::AlignmentFlag edge,
    const QRectF& area, int screenHeight)
{
    if (text.trimmed().isEmpty())
        return {area.topLeft(), QSizeF()};
    const double scale = screenHeight / 1080.0;
    QFont font = style.font;
    font.setPixelSize(std::max(int(style.font.pointSizeF() * 96 / 72 * scale), 8)); // readable in a preview too

    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setFont(font);
    const double padding = font.pixelSize() * 0.4, margin = 16 * scale + padding;
    constexpr Qt::AlignmentFlag alignments[] = {Qt::AlignLeft, Qt::AlignHCenter, Qt::AlignRight};
    const int flags = int(alignments[int(style.align)] | edge) | Qt::TextWordWrap;
    const QRectF place = painter.boundingRect(area.adjusted(margin, margin, -margin, -margin), flags, text);
    if (style.hasBox) {
        painter.setPen(Qt::NoPen);
        painter.setBrush(style.boxColour);
        painter.drawRoundedRect(place.adjusted(-padding, -padding / 2, padding, padding / 2), padding / 2, padding / 2);
    }
    painter.setPen(style.colour);
    painter.drawText(place, flags, text);
    painter.restore();
    return place;
}
