#include "Products/Mirell/FileList/ThumbnailShapes.h"

#include "Common/ThemeLib/Look.h"

namespace {

// As much of its middle as has the proportions of the place.
void DrawFilling(QPainter& painter, const QRect& place, const QImage& picture)
{
    QRect part({}, place.size().scaled(picture.size(), Qt::KeepAspectRatio));
    part.moveCenter(picture.rect().center());
    painter.drawImage(place, picture, part);
}

// An open folder: the pictures lean in it, behind its flap.
void DrawLeaningContents(QPainter& painter, const QRect& body, const QImage& contents)
{
    const QRect sheet = body.adjusted(body.width() / 8, body.height() / 12, -body.width() / 8, -body.height() / 6);
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(sheet.center());
    painter.rotate(-5);
    DrawFilling(painter, sheet.translated(-sheet.center()), contents);
    painter.restore();
    QColor flap = Look::Track();
    flap.setAlpha(220);
    Look::Box(painter, body.adjusted(0, body.height() * 2 / 3, 0, 0), flap, Look::Line(), 4);
}

} // namespace

void DrawFolder(QPainter& painter, const QRect& box, const QImage& contents, const ThumbnailLook& look)
{
    const int rim = std::max(4, box.width() / 26), tab = std::max(7, box.height() / 11);
    const QRect body = box.adjusted(0, tab, 0, 0);
    if (look.hasShadow)
        DrawDropShadow(painter, body);
    Look::Box(painter, QRect(box.left(), box.top(), box.width() * 2 / 5, 3 * tab), Look::Track(), {}, 4);
    Look::Box(painter, body, Look::Track(), {}, 4);
    if (contents.isNull()) {
        Look::Box(
            painter, body.adjusted(rim, rim, -rim, -rim), ThemeColor("FileListController/Thumbnail/Background"), {}, 2);
        return;
    }
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    if (look.hasStyledFolders)
        DrawLeaningContents(painter, body, contents);
    else
        DrawFilling(painter, body.adjusted(rim, rim, -rim, -rim), contents);
    painter.setRenderHint(QPainter::SmoothPixmapTransform, false);
}

void DrawFolderName(QPainter& painter, const QRect& box, const QString& name)
{
    const QRect band(box.left(), box.bottom() - 19, box.width(), 20);
    Look::Box(painter, band, QColor(0, 0, 0, 140), {}, 3);
    painter.setFont(Look::Small());
    painter.setPen(Qt::white);
    painter.drawText(band, Qt::AlignCenter, painter.fontMetrics().elidedText(name, Qt::ElideMiddle, band.width() - 8));
}

// One ever fainter line for each pixel of its width.
void DrawDropShadow(QPainter& painter, const QRect& rect)
{
    constexpr int width = 4, opacity = 128;
    for (int step = 0; step < width; ++step) {
        const QColor shade(0, 0, 0, opacity - step * opacity / width);
        painter.fillRect(rect.left() + width, rect.bottom() + 1 + step, rect.width() - width + step, 1, shade);
        painter.fillRect(rect.right() + 1 + step, rect.top() + width, 1, rect.height() - width + step + 1, shade);
    }
}
