#include "Products/Mirell/SlideShow/Engine/SlideTransitions.h"

#include <QMatrix4x4>
#include <QPainter>

#include <cmath>
#include <numbers>

namespace {

constexpr int FullHd = 1920 * 1080;

// The eye stands where the screen fills 45 degrees.
double EyeDistance(QSize size)
{
    return size.width() / 2.0 / std::tan(std::numbers::pi / 8);
}

// `matrix` works around the middle of the screen.
void DrawTurned(QPainter& painter, const QMatrix4x4& matrix, const QImage& picture)
{
    const QPointF middle(picture.width() / 2.0, picture.height() / 2.0);
    const QTransform before = painter.transform();
    painter.setTransform(QTransform::fromTranslate(-middle.x(), -middle.y())
        * matrix.toTransform(float(EyeDistance(picture.size()))) * QTransform::fromTranslate(middle.x(), middle.y())
        * before);
    painter.drawImage(0, 0, picture);
    painter.setTransform(before);
}

void DrawFade(QPainter& painter, const QImage& from, const QImage& to, double progress)
{
    painter.drawImage(0, 0, from);
    painter.setOpacity(progress);
    painter.drawImage(0, 0, to);
    painter.setOpacity(1);
}

void DrawBlinds(QPainter& painter, const QImage& from, const QImage& to, double progress)
{
    constexpr int slats = 14;
    painter.drawImage(0, 0, from);
    const int height = (to.height() + slats - 1) / slats;
    const int open = int(std::lround(height * progress));
    for (int top = 0; open > 0 && top < to.height(); top += height)
        painter.drawImage(QPoint(0, top), to, QRect(0, top, to.width(), open));
}

void DrawPixelate(QPainter& painter, const QImage& from, const QImage& to, double progress)
{
    const double block = 1 + 31 * (1 - std::abs(2 * progress - 1));
    QImage small((QSizeF(from.size()) / block).toSize().expandedTo({1, 1}), QImage::Format_RGB32);
    QPainter mixer(&small);
    mixer.drawImage(small.rect(), from);
    mixer.setOpacity(std::clamp((progress - 0.2) / 0.6, 0.0, 1.0));
    mixer.drawImage(small.rect(), to);
    mixer.end();
    painter.drawImage(from.rect(), small);
}

void DrawSpin(QPainter& painter, const QImage& from, const QImage& to, double progress)
{
    const bool leaves = progress < 0.5;
    const double away = leaves ? 2 * progress : 2 - 2 * progress;
    QMatrix4x4 matrix;
    matrix.rotate(float(-270 * away), 0, 0, 1);
    matrix.scale(float(1 - 0.8 * away));
    DrawTurned(painter, matrix, leaves ? from : to);
}

void DrawFlip(QPainter& painter, const QImage& from, const QImage& to, double progress, QVector3D axis)
{
    const bool leaves = progress < 0.5;
    QMatrix4x4 matrix;
    matrix.rotate(float(180 * progress - (leaves ? 0 : 180)), axis);
    DrawTurned(painter, matrix, leaves ? from : to);
}

// It parts in the middle: two halves leave to the sides, or four quarters through the corners.
void DrawParting(QPainter& painter, const QImage& from, const QImage& to, double progress, int rows)
{
    painter.drawImage(0, 0, to);
    const QSize part((from.width() + 1) / 2, (from.height() + rows - 1) / rows);
    const auto place = [progress](int i, int length) { return (i + (i ? progress : -progress)) * length; };
    for (int row = 0; row < rows; ++row)
        for (const int column : {0, 1})
            painter.drawImage(QPointF(place(column, part.width()), rows > 1 ? place(row, part.height()) : 0), from,
                QRect(QPoint(column * part.width(), row * part.height()), part));
}

// It becomes a line, out of which the next one grows.
void DrawSqueeze(QPainter& painter, const QImage& from, const QImage& to, double progress, const QColor& background)
{
    const double width = std::abs(1 - 2 * progress) * from.width();
    painter.fillRect(from.rect(), background);
    painter.drawImage(QRectF((from.width() - width) / 2, 0, width, from.height()), progress < 0.5 ? from : to);
}

// Two sides of a cube as wide as the screen. It steps back as it turns, so that no edge comes closer than the screen.
void DrawCube(QPainter& painter, const QImage& from, const QImage& to, double progress)
{
    const double half = from.width() / 2.0;
    const double turned = progress * std::numbers::pi / 2;
    const double back = half * std::numbers::sqrt2 * std::cos(std::abs(turned - std::numbers::pi / 4));
    const auto draw = [&](const QImage& side, double angle) {
        if (std::cos(angle) * (EyeDistance(from.size()) + back) <= half)
            return; // it looks away
        QMatrix4x4 matrix;
        matrix.translate(0, 0, float(-back));
        matrix.rotate(float(angle * 180 / std::numbers::pi), 0, 1, 0);
        matrix.translate(0, 0, float(half));
        DrawTurned(painter, matrix, side);
    };
    draw(from, -turned);
    draw(to, std::numbers::pi / 2 - turned);
}

void DrawTurning(QPainter& painter, SlideTransition transition, const QImage& from, const QImage& to, double progress)
{
    if (transition == SlideTransition::Spin)
        DrawSpin(painter, from, to, progress);
    else if (transition == SlideTransition::Cube)
        DrawCube(painter, from, to, progress);
    else
        DrawFlip(painter, from, to, progress,
            transition == SlideTransition::FlipUpDown ? QVector3D(1, 0, 0) : QVector3D(0, 1, 0));
}

} // namespace

void DrawSlideTransition(QPainter& painter, SlideTransition transition, const QImage& from, const QImage& to,
    double progress, const QColor& background)
{
    switch (transition) {
    case SlideTransition::None:
        painter.drawImage(0, 0, progress < 1 ? from : to);
        break;
    case SlideTransition::Fade:
        DrawFade(painter, from, to, progress);
        break;
    case SlideTransition::Blinds:
        DrawBlinds(painter, from, to, progress);
        break;
    case SlideTransition::Pixelate:
        DrawPixelate(painter, from, to, progress);
        break;
    case SlideTransition::Slide:
        painter.drawImage(0, 0, to);
        painter.drawImage(QPointF(-std::round(progress * from.width()), 0), from);
        break;
    case SlideTransition::Stretch: {
        const double width = progress * to.width();
        painter.drawImage(0, 0, from);
        painter.drawImage(QRectF((to.width() - width) / 2, 0, width, to.height()), to);
        break;
    }
    case SlideTransition::Doors:
    case SlideTransition::Iris:
        DrawParting(painter, from, to, progress, transition == SlideTransition::Doors ? 1 : 2);
        break;
    case SlideTransition::Squeeze:
        DrawSqueeze(painter, from, to, progress, background);
        break;
    default:
        if (from.width() * from.height() <= FullHd) {
            painter.fillRect(from.rect(), background);
            DrawTurning(painter, transition, from, to, progress);
            break;
        }
        // Turning many pixels takes longer than a frame lasts. Half as many in each direction are enough while it
        // moves.
        QImage half(from.size() / 2, QImage::Format_RGB32);
        half.fill(background);
        QPainter halfPainter(&half);
        halfPainter.scale(0.5, 0.5);
        DrawTurning(halfPainter, transition, from, to, progress);
        halfPainter.end();
        painter.drawImage(from.rect(), half);
    }
}
