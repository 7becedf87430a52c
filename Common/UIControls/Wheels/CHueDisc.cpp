#include "Common/UIControls/Wheels/CHueDisc.h"

#include "Common/ThemeLib/Look.h"

#include <QPainter>

#include <cmath>

CHueDisc::CHueDisc(QMarginsF room, QWidget* parent)
    : CThemedControl(parent)
    , m_room(room)
{
    setMouseTracking(true);
}

double CHueDisc::Wrapped(double hue)
{
    return hue - std::floor(hue);
}

QColor CHueDisc::ColorOf(double hue)
{
    return QColor::fromHsvF(float(Wrapped(hue)), .8f, .92f);
}

QPointF CHueDisc::Center() const
{
    return QRectF(rect()).marginsRemoved(m_room).center();
}

double CHueDisc::Radius() const
{
    const QRectF room = QRectF(rect()).marginsRemoved(m_room);
    return std::max(1., std::min(room.width(), room.height()) / 2);
}

CHueDisc::Polar CHueDisc::ToPolar(QPointF place) const
{
    const QLineF ray(Center(), place);
    return {Wrapped(-ray.angle() / 360), ray.length() / Radius()};
}

QPointF CHueDisc::ToPlace(Polar polar) const
{
    return Center() + QLineF::fromPolar(polar.distance * Radius(), -360 * polar.hue).p2();
}

QBrush CHueDisc::Hues() const
{
    QConicalGradient hues(Center(), 0);
    for (int sixth = 0; sixth <= 6; ++sixth)
        hues.setColorAt(sixth / 6., isEnabled() ? ColorOf(-sixth / 6.) : Look::Track());
    return hues;
}

void CHueDisc::PaintDisc(QPainter& painter, double opacity) const
{
    QColor grey = Look::IsDark() ? QColor(0x8C8C8C) : QColor(0xD8D8D8);
    QRadialGradient paler(Center(), Radius());
    paler.setColorAt(0, grey);
    grey.setAlpha(0);
    paler.setColorAt(1, grey);

    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    QColor veil = Look::Pane();
    veil.setAlphaF(float(1 - opacity));
    for (const QBrush& layer : {Hues(), QBrush(paler), QBrush(veil)}) {
        painter.setBrush(layer);
        painter.drawEllipse(Center(), Radius(), Radius());
    }
    painter.setBrush(Qt::NoBrush);
    painter.setPen(QPen(Hues(), 4));
    painter.drawEllipse(Center(), Radius(), Radius());
}

void CHueDisc::PaintMarker(QPainter& painter) const
{
    if (const auto hue = m_marker.Place()) {
        painter.setPen(QPen(Look::Text(), 1.5));
        painter.setBrush(ColorOf(*hue));
        painter.drawEllipse(ToPlace({*hue, 1}), 7, 7);
    }
}

void CHueDisc::PaintKnob(QPainter& painter, QPointF place, bool isActive, const QColor& fill) const
{
    const QColor idle = !isEnabled() ? Look::Off() : Look::IsDark() ? Look::Text() : QColor(Qt::white);
    painter.setPen(Look::IsDark() ? Look::Pane() : Look::Dim());
    painter.setBrush(isActive ? Look::Accent() : idle);
    const double radius = fill.isValid() ? 7 : 5;
    painter.drawEllipse(place, radius, radius);
    if (fill.isValid() && isEnabled()) {
        painter.setPen(Qt::NoPen);
        painter.setBrush(fill);
        painter.drawEllipse(place, 4.5, 4.5);
    }
}
