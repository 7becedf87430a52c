#include "Common/UIControls/AngleControl.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QMouseEvent>
#include <QPainter>

#include <cmath>

namespace {

double Wrapped(double degrees)
{
    return std::fmod(std::fmod(degrees, 360) + 360, 360);
}

} // namespace

AngleControl::AngleControl(Kind kind, double stepDegrees, QWidget* parent)
    : CValueControl(parent)
    , m_kind(kind)
{
    SetRange(0, 360, 0, stepDegrees);
    SetPageStep(15);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    setAccessibleName(orv::Str(117008, "Angle"));
}

void AngleControl::SetAngle(double degrees)
{
    SetValue(Wrapped(degrees));
}

void AngleControl::SetDistance(double distance)
{
    if (std::isfinite(distance))
        m_distance = std::clamp(distance, 0., 1.);
    ShowNewValue();
}

QString AngleControl::GetValueText() const
{
    const QString angle = CValueControl::GetValueText();
    return m_kind == Kind::Angle ? orv::Str(117009, "%1°").arg(angle)
                                 : orv::Str(117010, "%1°, distance %2%").arg(angle).arg(qRound(m_distance * 100));
}

double AngleControl::ValueAfter(double change) const
{
    return Wrapped(GetValue() + change);
}

void AngleControl::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    m_distanceAtPress = m_distance;
    mouseMoveEvent(event);
}

void AngleControl::mouseMoveEvent(QMouseEvent* event)
{
    if (!m_distanceAtPress)
        return;
    const QLineF hand(QRectF(rect()).center(), event->position());
    if (m_kind == Kind::Vector) {
        SetDistance(hand.length() / Radius());
        Q_EMIT DistanceChanging(m_distance);
    }
    const double step = event->modifiers() & Qt::ShiftModifier ? 15 : Step();
    if (hand.length() > 0)
        DragTo(Wrapped(m_sense * std::round(hand.angle() / step) * step));
}

void AngleControl::mouseReleaseEvent(QMouseEvent* /*event*/)
{
    if (std::exchange(m_distanceAtPress, {}).value_or(m_distance) != m_distance)
        Q_EMIT DistanceChanged(m_distance);
    EndDrag();
}

void AngleControl::keyPressEvent(QKeyEvent* event)
{
    const int key = event->key();
    if (m_kind == Kind::Vector && (key == Qt::Key_Up || key == Qt::Key_Down)) {
        SetDistance(m_distance + (key == Qt::Key_Up ? .05 : -.05));
        Q_EMIT DistanceChanged(m_distance);
        return;
    }
    const double turn = key == Qt::Key_Up || key == Qt::Key_Right ? Step()
        : key == Qt::Key_Down || key == Qt::Key_Left              ? -Step()
        : key == Qt::Key_PageUp                                   ? 15
        : key == Qt::Key_PageDown                                 ? -15
                                                                  : 0;
    if (turn != 0)
        SetValueByUser(ValueAfter(turn), Settled::Yes);
    else
        CValueControl::keyPressEvent(event);
}

void AngleControl::PaintControl(QPainter& painter)
{
    const double radius = Radius();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(QRectF(rect()).center());
    painter.setPen(ShowsFocus() ? Look::Accent() : Look::Track());
    painter.setBrush(Look::Field());
    painter.drawEllipse(QPointF(), radius, radius);
    painter.setPen(Look::Track());
    for (int angle = 0; angle < 360; angle += 45) {
        const QPointF rim = QLineF::fromPolar(radius, angle).p2();
        painter.drawLine(rim * (1 - 3.5 / radius), rim * (1 - 1 / radius));
    }

    const double knob = m_kind == Kind::Angle ? 3.5 : 5;
    const QPointF tip
        = QLineF::fromPolar((radius - knob - 1) * (m_kind == Kind::Angle ? 1 : m_distance), m_sense * GetValue()).p2();
    painter.setPen(QPen(isEnabled() ? Look::Accent() : Look::Off(), 2, Qt::SolidLine, Qt::RoundCap));
    painter.drawLine(QPointF(), tip);
    painter.setPen(Qt::NoPen);
    painter.setBrush(isEnabled() ? Look::Text() : Look::Off());
    painter.drawEllipse(tip, knob, knob);
}
