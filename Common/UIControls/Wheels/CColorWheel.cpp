#include "Common/UIControls/Wheels/CColorWheel.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>

#include <cmath>

namespace {

constexpr double KnobGap = 10;                      // pixels between the rim and the knobs of the hues
constexpr double HueReach = .016, RadiusReach = .1; // of the pointer around an edge

} // namespace

CColorWheel::CColorWheel(QWidget* parent)
    : CHueDisc({17, 17, 17, 17}, parent)
{
    setAccessibleName(orv::Str(116001, "Colour range"));
    setMinimumSize(140, 140);
}

void CColorWheel::SetRange(const WheelRange& range)
{
    const bool isSound = std::isfinite(range.start + range.end + range.inner + range.outer);
    m_range = isSound ? range : WheelRange();
    if (m_range.end < m_range.start || m_range.end > m_range.start + 1)
        m_range.end = m_range.start + Wrapped(m_range.end - m_range.start);
    const double turns = std::floor(m_range.start);
    m_range.start -= turns;
    m_range.end -= turns;
    m_range.outer = std::clamp(m_range.outer, 0., 1.);
    m_range.inner = std::clamp(m_range.inner, 0., m_range.outer);
    ShowNewValue();
}

void CColorWheel::SetFeather(double feather)
{
    m_feather = feather;
    update();
}

void CColorWheel::SetHueCentre(double hue)
{
    Edit(Moved(Part::Middle, {hue, 0}));
}

void CColorWheel::InvertHueRange()
{
    Edit({m_range.end, m_range.start + 1, m_range.inner, m_range.outer});
}

QString CColorWheel::GetValueText() const
{
    const QStringList parts{{}, orv::Str(116003, "Whole range"), orv::Str(116004, "First hue"),
        orv::Str(116005, "Last hue"), orv::Str(116006, "Least saturation"), orv::Str(116007, "Most saturation")};
    return orv::Str(116002, "%1. Hues from %2° to %3°, saturation from")
        .arg(parts[static_cast<int>(m_chosen)])
        .arg(qRound(m_range.start * 360) % 360)
        .arg(qRound(m_range.end * 360) % 360)
        .arg(qRound(m_range.inner * 100))
        .arg(qRound(m_range.outer * 100));
}

void CColorWheel::Change(const WheelRange& range)
{
    const WheelRange before = m_range;
    SetRange(range);
    if (m_range != before)
        Q_EMIT RangeChanged();
}

void CColorWheel::Edit(const WheelRange& range)
{
    Change(range);
    Q_EMIT EditEnded();
}

// The parts

CHueDisc::Polar CColorWheel::KnobOf(Part part) const
{
    const double outside = 1 + KnobGap / Radius();
    switch (part) {
    case Part::Start:
        return {m_range.start, outside};
    case Part::End:
        return {m_range.end, outside};
    case Part::Inner:
        return {m_range.Middle(), m_range.inner};
    case Part::Outer:
        return {m_range.Middle(), m_range.outer};
    default:
        return {m_range.Middle(), outside};
    }
}

CColorWheel::Part CColorWheel::PartAt(QPointF place) const
{
    const auto distance = [&](Part part) { return QLineF(ToPlace(KnobOf(part)), place).length(); };
    const Part knob = std::ranges::min({Part::Start, Part::End, Part::Middle, Part::Inner, Part::Outer}, {}, distance);
    if (distance(knob) < 7)
        return knob;
    const Polar at = ToPolar(place);
    const auto isOn = [&](double hue) { return std::abs(std::remainder(at.hue - hue, 1)) < HueReach; };
    const bool isBetween = Wrapped(at.hue - m_range.start) <= m_range.end - m_range.start;
    if (at.distance > 1.1)
        return Part::None;
    if (std::abs(at.distance - m_range.inner) < RadiusReach && (isBetween || at.distance < RadiusReach))
        return Part::Inner;
    if (isOn(m_range.start))
        return Part::Start;
    if (isOn(m_range.end))
        return Part::End;
    return isBetween && std::abs(at.distance - m_range.outer) < RadiusReach ? Part::Outer : Part::Middle;
}

// An edge that passes the other one makes the range go the long way round.
WheelRange CColorWheel::Moved(Part part, Polar to) const
{
    WheelRange range = m_range;
    const double half = (range.end - range.start) / 2;
    const bool isBehindCentre = std::abs(std::remainder(to.hue - range.Middle(), 1)) > std::max(.25, half);
    switch (part) {
    case Part::Middle:
        range.start = to.hue - half;
        range.end = range.start + 2 * half;
        break;
    case Part::Start:
        range.start = range.end - Wrapped(range.end - to.hue);
        break;
    case Part::End:
        range.end = range.start + Wrapped(to.hue - range.start);
        break;
    case Part::Inner:
        range.inner = isBehindCentre ? 0 : std::min(to.distance, range.outer * .9);
        break;
    case Part::Outer:
        range.outer = std::max({to.distance, range.inner * 1.1, .02});
        break;
    case Part::None:
        break;
    }
    return range;
}

// Mouse and keyboard

void CColorWheel::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    m_dragged = PartAt(event->position());
    if (IsDragging())
        m_chosen = m_dragged;
    if (m_dragged == Part::Middle)
        mouseMoveEvent(event);
}

void CColorWheel::mouseMoveEvent(QMouseEvent* event)
{
    if (IsDragging())
        return Change(Moved(m_dragged, ToPolar(event->position())));
    if (const Part hot = PartAt(event->position()); std::exchange(m_hot, hot) != hot) {
        setCursor(hot == Part::None ? Qt::ArrowCursor : hot == Part::Middle ? Qt::OpenHandCursor : Qt::SizeAllCursor);
        update();
    }
}

void CColorWheel::mouseReleaseEvent(QMouseEvent* /*event*/)
{
    if (std::exchange(m_dragged, Part::None) != Part::None)
        Q_EMIT EditEnded();
    update();
}

void CColorWheel::leaveEvent(QEvent* /*event*/)
{
    m_hot = Part::None;
}

void CColorWheel::contextMenuEvent(QContextMenuEvent* event)
{
    if (ToPolar(event->pos()).distance < 1)
        Edit({});
}

void CColorWheel::keyPressEvent(QKeyEvent* event)
{
    const int key = event->key();
    const int direction = (key == Qt::Key_Right || key == Qt::Key_Up) - (key == Qt::Key_Left || key == Qt::Key_Down);
    if (direction) {
        const double steps = direction * (event->modifiers() & Qt::ShiftModifier ? 10 : 1);
        const Polar knob = KnobOf(m_chosen);
        Edit(Moved(m_chosen, {knob.hue + steps / 360, knob.distance + steps / 100}));
    } else if (key == Qt::Key_PageUp || key == Qt::Key_PageDown) {
        m_chosen
            = Part(std::clamp(int(m_chosen) + (key == Qt::Key_PageUp ? 1 : -1), int(Part::Middle), int(Part::Outer)));
        ShowNewValue();
    } else if (key == Qt::Key_Delete) {
        Edit({});
    } else {
        CHueDisc::keyPressEvent(event);
    }
}

// Painting

QPainterPath CColorWheel::Sector(double hueMargin, double distanceMargin) const
{
    const auto circle = [&](double distance) {
        const double radius = std::clamp(distance, 0., 1.) * Radius();
        return QRectF(Center() - QPointF(radius, radius), QSizeF(2 * radius, 2 * radius));
    };
    const double from = -360 * (m_range.start - hueMargin);
    const double sweep = -360 * std::min(1., m_range.end - m_range.start + 2 * hueMargin);
    QPainterPath sector;
    sector.arcMoveTo(circle(m_range.outer + distanceMargin), from);
    sector.arcTo(circle(m_range.outer + distanceMargin), from, sweep);
    if (m_range.inner > distanceMargin)
        sector.arcTo(circle(m_range.inner - distanceMargin), from + sweep, -sweep);
    else
        sector.lineTo(Center());
    sector.closeSubpath();
    return sector;
}

void CColorWheel::PaintControl(QPainter& painter)
{
    PaintDisc(painter, .25);
    // The soft edge: ever wider sectors, each hardly seen.
    constexpr int layers = 6;
    painter.setOpacity(.13);
    for (int layer = 1; layer <= layers; ++layer)
        painter.fillPath(Sector(m_feather * .08 * layer / layers, m_feather * .3 * layer / layers), Hues());
    painter.setOpacity(.75);
    painter.fillPath(Sector(0, 0), Hues());
    painter.setOpacity(1);
    painter.strokePath(Sector(0, 0), QPen(isEnabled() ? Look::Text() : Look::Off(), 1.2));

    PaintMarker(painter);
    const Part active = IsDragging() ? m_dragged : m_hot == Part::None && ShowsFocus() ? m_chosen : m_hot;
    for (const Part part : {Part::Inner, Part::Outer, Part::Middle, Part::Start, Part::End})
        PaintKnob(painter, ToPlace(KnobOf(part)), part == active);
}
