#include "reel/FramePainting.h"

#include <QPainter>

namespace {

QBrush GroundOf(const STYLERES& theme)
{
    return theme.texture.isNull() ? QBrush(Qt::white) : QBrush(theme.texture);
}

void DrawTiles(QPainter& painter, const QImage& tile, QPoint first, QPoint end)
{
    const bool isAcross = first.y() == end.y();
    for (QPoint at = first; isAcross ? at.x() < end.x() : at.y() < end.y();
         at += isAcross ? QPoint(tile.width(), 0) : QPoint(0, tile.height()))
        painter.drawImage(at, tile);
}

} // namespace

QRect GetContentRect(const STYLERES& theme, QSize window)
{
    const QPoint first = QPoint(theme.topLeft.width(), theme.topLeft.height()) - theme.topLeftInset;
    const QPoint end = QPoint(window.width() - theme.bottomRight.width(), window.height() - theme.bottomRight.height())
        + theme.bottomRightInset + QPoint(1, 1);
    return {first, QSize(end.x() - first.x(), end.y() - first.y()).expandedTo({1, 1})};
}

QRect FitPictureRect(QSize picture, const QRect& content)
{
    if (picture.isEmpty())
        return content;
    // Most cameras' pictures have the shape of most frames, but for a pixel: then they fill it.
    const auto isUsual = [](QSize size) { return std::abs(3.0 * size.width() / size.height() - 4) < 0.04; };
    if (isUsual(picture) && isUsual(content.size()))
        return content;
    const QSize size = picture.scaled(content.size(), Qt::KeepAspectRatio).expandedTo({1, 1});
    return {
        content.topLeft() + QPoint((content.width() - size.width()) / 2, (content.height() - size.height()) / 2), size};
}

QImage DrawDecoration(const STYLERES& theme, QSize window, qreal pixelRatio)
{
    QImage image(window * pixelRatio, QImage::Format_ARGB32_Premultiplied);
    image.setDevicePixelRatio(pixelRatio);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.setCompositionMode(QPainter::CompositionMode_Source); // a last tile lies over the corner, it isn't mixed

    const QPoint right(window.width(), 0), bottom(0, window.height());
    const auto across = [](const QImage& part) { return QPoint(part.width(), 0); };
    const auto down = [](const QImage& part) { return QPoint(0, part.height()); };
    painter.drawImage(QPoint(), theme.topLeft);
    painter.drawImage(right - across(theme.topRight), theme.topRight);
    painter.drawImage(bottom - down(theme.bottomLeft), theme.bottomLeft);
    painter.drawImage(right + bottom - across(theme.bottomRight) - down(theme.bottomRight), theme.bottomRight);
    DrawTiles(painter, theme.left, down(theme.topLeft), bottom - down(theme.bottomLeft));
    DrawTiles(painter, theme.right, right - across(theme.right) + down(theme.topRight),
        right - across(theme.right) + bottom - down(theme.bottomRight));
    DrawTiles(painter, theme.top, across(theme.topLeft), right - across(theme.topRight));
    DrawTiles(painter, theme.bottom, bottom - down(theme.bottom) + across(theme.bottomLeft),
        right + bottom - down(theme.bottom) - across(theme.bottomRight));

    painter.fillRect(GetContentRect(theme, window), GroundOf(theme));
    return image;
}

void DrawPictures(QPainter& painter, const STYLERES& theme, const QRect& content, const FramePictures& pictures)
{
    const auto placeOf = [&](const QImage& picture) {
        return picture.isNull() ? QRectF()
                                : QRectF(FitPictureRect(picture.size(), content).translated(theme.shadowShift));
    };
    const QRectF before = placeOf(pictures.before), now = placeOf(pictures.now);
    const double distance = std::abs(pictures.step);
    const bool isLeaving = pictures.step < 0;
    constexpr int steps = FramePictures::LastStep;

    painter.save();
    painter.setClipRect(content, Qt::IntersectClip);
    if (pictures.transition == FrameTransition::None || pictures.before.isNull() || pictures.step >= steps) {
        painter.drawImage(now, pictures.now);
    } else if (pictures.transition == FrameTransition::Fade) {
        painter.setOpacity(painter.opacity() * std::max(0.0, 1 - 1 / std::max(distance, 1.0))); // quick in the middle
        painter.drawImage(isLeaving ? before : now, isLeaving ? pictures.before : pictures.now);
    } else if (isLeaving) {
        const double way = (before.right() - content.left()) * (steps - distance) / steps;
        painter.drawImage(before.translated(-way, 0), pictures.before);
    } else {
        const double way = (content.left() + content.width() - now.left()) * (steps - distance) / steps;
        painter.drawImage(now.translated(way, 0), pictures.now);
    }
    painter.restore();
}
