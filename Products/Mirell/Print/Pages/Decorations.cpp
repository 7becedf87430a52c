#include "Products/Mirell/Print/Pages/Decorations.h"

#include <QPainter>

#include <array>

namespace {

// `change` gets a pixel near the edge, how far it lies from each side, and how far from the nearest.
template<class Change>
void ForEdge(QImage& picture, double thickness, const Change& change)
{
    picture = picture.convertToFormat(QImage::Format_RGB32);
    const int width = picture.width(), height = picture.height(), band = int(std::ceil(thickness));
    for (int y = 0; y < height; ++y) {
        auto* row = reinterpret_cast<QRgb*>(picture.scanLine(y));
        const int fromTop = y, fromBottom = height - 1 - y;
        const bool isBand = std::min(fromTop, fromBottom) < band;
        for (int x = 0; x < width; ++x) {
            if (!isBand && x == band && width > 2 * band)
                x = width - band; // the middle stays
            const std::array sides{fromTop, x, fromBottom, width - 1 - x};
            const int nearest = *std::ranges::min_element(sides);
            if (nearest < thickness)
                row[x] = change(row[x], sides, nearest);
        }
    }
}

QRgb Scaled(QRgb pixel, double factor)
{
    const auto channel = [factor](int value) { return std::min(int(value * factor), 255); };
    return qRgb(channel(qRed(pixel)), channel(qGreen(pixel)), channel(qBlue(pixel)));
}

QRgb Mixed(QRgb pixel, QRgb other, double part)
{
    const auto channel = [part](int a, int b) { return int(a * part + b * (1 - part)); };
    return qRgb(
        channel(qRed(pixel), qRed(other)), channel(qGreen(pixel), qGreen(other)), channel(qBlue(pixel), qBlue(other)));
}

} // namespace

void BevelEdges(QImage& picture, double thickness)
{
    ForEdge(picture, thickness, [](QRgb pixel, const std::array<int, 4>& sides, int nearest) {
        const bool isLit = sides[0] == nearest || sides[1] == nearest;
        return Scaled(pixel, isLit ? 1.25 : 0.75);
    });
}

void FadeEdges(QImage& picture, double thickness, const QColor& colour)
{
    ForEdge(picture, thickness, [&](QRgb pixel, const std::array<int, 4>&, int nearest) {
        return Mixed(pixel, colour.rgb(), std::min((nearest + 1) / std::max(thickness, 1.0), 1.0));
    });
}

void DrawRaisedEdge(QPainter& painter, const QRect& place, const QColor& colour, double lineWidth)
{
    const auto shifted = [&](int by) {
        return QColor(std::clamp(colour.red() + by, 0, 255), std::clamp(colour.green() + by, 0, 255),
            std::clamp(colour.blue() + by, 0, 255));
    };
    const QRectF edge = QRectF(place).adjusted(lineWidth / 2, lineWidth / 2, -lineWidth / 2, -lineWidth / 2);
    painter.setPen(QPen(shifted(20), lineWidth));
    painter.drawLine(edge.topLeft(), edge.topRight());
    painter.drawLine(edge.topLeft(), edge.bottomLeft());
    painter.setPen(QPen(shifted(-20), lineWidth));
    painter.drawLine(edge.bottomRight(), edge.topRight());
    painter.drawLine(edge.bottomRight(), edge.bottomLeft());
}

void DrawDropShadow(QPainter& painter, const QRect& picture, const QColor& colour)
{
    // Drawn as a picture of few pixels: soft, small in every file, and the same everywhere.
    const int size = std::clamp(std::min(picture.width(), picture.height()) / 20, 6, 100), offset = size / 7;
    const QRect place = picture.adjusted(size / 2, size / 2, size + offset, size + offset);
    constexpr int Soft = 8; // pixels of the soft edge
    const double scale = double(Soft) / size;
    QImage shadow(std::max(qRound(place.width() * scale), 2 * Soft + 1),
        std::max(qRound(place.height() * scale), 2 * Soft + 1), QImage::Format_ARGB32_Premultiplied);
    for (int y = 0; y < shadow.height(); ++y) {
        auto* row = reinterpret_cast<QRgb*>(shadow.scanLine(y));
        const auto ramp
            = [](int at, int length) { return std::clamp((std::min(at, length - 1 - at) + 0.5) / Soft, 0.0, 1.0); };
        for (int x = 0; x < shadow.width(); ++x) {
            const double alpha = ramp(x, shadow.width()) * ramp(y, shadow.height());
            row[x] = qPremultiply(qRgba(colour.red(), colour.green(), colour.blue(), int(alpha * 255)));
        }
    }
    painter.drawImage(QRectF(place), shadow);
}
