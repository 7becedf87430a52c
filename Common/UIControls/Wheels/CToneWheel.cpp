#include "Common/UIControls/Wheels/CToneWheel.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPainter>

#include <cmath>

namespace {

constexpr double ArcGap = 22; // pixels between the rim and the arcs
constexpr int CaptionGap = 9;
constexpr double ArcRise = .6; // of their radius: how far they reach above and below the middle

int CaptionHeight()
{
    return std::max(20, QApplication::fontMetrics().height());
}

} // namespace

CToneWheel::CToneWheel(const QString& caption, QWidget* parent)
    : CHueDisc({ArcGap + 7, 11, ArcGap + 7, double(CaptionGap + CaptionHeight())}, parent)
{
    setAccessibleName(caption);
    setMinimumSize(130, 112);
}

void CToneWheel::SetTone(const WheelTone& tone)
{
    if (!std::isfinite(tone.hue + tone.strength + tone.brightness))
        return;
    m_tone = {Wrapped(tone.hue), std::clamp(tone.strength, 0., 1.), std::clamp(tone.brightness, 0., 1.)};
    ShowNewValue();
}

void CToneWheel::SetHue(double hue)
{
    Edit(Part::Hue, {hue, m_tone.strength > 0 ? m_tone.strength : .5, m_tone.brightness});
}

QString CToneWheel::GetPartCaption() const
{
    return m_changed == Part::Strength  ? orv::Str(17379, "Strength")
        : m_changed == Part::Hue        ? orv::Str(17380, "Hue")
        : m_changed == Part::Brightness ? orv::Str(17381, "Brightness")
                                        : QString();
}

QString CToneWheel::GetValueText() const
{
    return orv::Str(116010, "Hue %1°, strength %2, brightness %3")
        .arg(qRound(m_tone.hue * 360))
        .arg(qRound(m_tone.strength * 100))
        .arg(qRound(m_tone.brightness * 200 - 100));
}

void CToneWheel::Change(Part part, const WheelTone& tone)
{
    const WheelTone before = m_tone;
    SetTone(tone);
    m_changed = part;
    if (m_tone != before)
        Q_EMIT ToneChanged();
}

void CToneWheel::Edit(Part part, const WheelTone& tone)
{
    Change(part, tone);
    Q_EMIT EditEnded();
}

// The arcs go by height alone, so that their knobs stay level with the pointer.
QPointF CToneWheel::OnArc(Part arc, double share) const
{
    const double rise = ArcRise * (2 * share - 1), side = std::sqrt(1 - rise * rise);
    return Center() + QPointF(arc == Part::Strength ? -side : side, -rise) * (Radius() + ArcGap);
}

CToneWheel::Part CToneWheel::PartAt(QPointF place) const
{
    const Polar at = ToPolar(place);
    const double outside = (at.distance - 1) * Radius();
    if (outside < 0)
        return Part::Disc;
    if (outside < ArcGap - 8)
        return Part::Hue;
    if (outside > ArcGap + 12 || std::abs(place.y() - Center().y()) > ArcRise * (Radius() + ArcGap) + 8)
        return Part::None;
    return place.x() < Center().x() ? Part::Strength : Part::Brightness;
}

void CToneWheel::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    m_dragged = PartAt(event->position());
    mouseMoveEvent(event);
}

void CToneWheel::mouseMoveEvent(QMouseEvent* event)
{
    const Polar at = ToPolar(event->position());
    const double height = .5 + (Center().y() - event->position().y()) / (2 * ArcRise * (Radius() + ArcGap));
    switch (m_dragged) {
    case Part::Disc:
        return Change(m_dragged, {at.hue, at.distance, m_tone.brightness});
    case Part::Hue:
        return Change(m_dragged, {at.hue, m_tone.strength, m_tone.brightness});
    case Part::Strength:
        return Change(m_dragged, {m_tone.hue, height, m_tone.brightness});
    case Part::Brightness:
        return Change(m_dragged, {m_tone.hue, m_tone.strength, std::round(height * 200) / 200});
    case Part::None:
        if (const Part hot = PartAt(event->position()); std::exchange(m_hot, hot) != hot)
            update();
    }
}

void CToneWheel::mouseReleaseEvent(QMouseEvent* /*event*/)
{
    if (std::exchange(m_dragged, Part::None) != Part::None)
        Q_EMIT EditEnded();
    update();
}

void CToneWheel::leaveEvent(QEvent* /*event*/)
{
    m_hot = Part::None;
}

void CToneWheel::contextMenuEvent(QContextMenuEvent* event)
{
    const Part part = PartAt(event->pos());
    if (part == Part::Disc || part == Part::Strength)
        Edit(part, {part == Part::Disc ? 0 : m_tone.hue, 0, m_tone.brightness});
    else if (part == Part::Brightness)
        Edit(part, {m_tone.hue, m_tone.strength});
}

void CToneWheel::keyPressEvent(QKeyEvent* event)
{
    const int key = event->key();
    const auto stepped = [&](double value, int steps, Qt::Key more) {
        return (std::round(value * steps) + (event->modifiers() & Qt::ShiftModifier ? 10 : 1) * (key == more ? 1 : -1))
            / steps;
    };
    if (key == Qt::Key_Left || key == Qt::Key_Right)
        Edit(Part::Hue, {stepped(m_tone.hue, 360, Qt::Key_Right), m_tone.strength, m_tone.brightness});
    else if (key == Qt::Key_Up || key == Qt::Key_Down)
        Edit(Part::Strength, {m_tone.hue, stepped(m_tone.strength, 100, Qt::Key_Up), m_tone.brightness});
    else if (key == Qt::Key_PageUp || key == Qt::Key_PageDown)
        Edit(Part::Brightness, {m_tone.hue, m_tone.strength, stepped(m_tone.brightness, 200, Qt::Key_PageUp)});
    else if (key == Qt::Key_Delete)
        Edit(Part::Disc, {});
    else
        CHueDisc::keyPressEvent(event);
}

void CToneWheel::PaintArc(QPainter& painter, Part arc, const QColor& low, const QColor& high) const
{
    QPolygonF line;
    for (int step = 0; step <= 24; ++step)
        line << OnArc(arc, step / 24.);
    QLinearGradient ramp(line.first(), line.last());
    ramp.setStops({{0, low}, {1, high}});
    painter.setPen(QPen(Look::Track(), 5, Qt::SolidLine, Qt::RoundCap));
    painter.drawPolyline(line);
    painter.setPen(QPen(ramp, 3, Qt::SolidLine, Qt::RoundCap));
    if (isEnabled())
        painter.drawPolyline(line);
}

void CToneWheel::PaintControl(QPainter& painter)
{
    const Part active = m_dragged != Part::None ? m_dragged : m_hot;
    PaintDisc(painter, .55);
    painter.setPen(QPen(Look::Text(), 1, Qt::DotLine));
    if (active == Part::Strength) // where the point will go
        painter.drawLine(Center(), ToPlace({m_tone.hue, 1}));
    if (active == Part::Hue || HasMarker())
        painter.drawEllipse(Center(), m_tone.strength * Radius(), m_tone.strength * Radius());
    PaintArc(painter, Part::Strength, QColor(0x9A9A9A), ColorOf(m_tone.hue));
    PaintArc(painter, Part::Brightness, Qt::black, Qt::white);

    painter.setPen(QPen(active == Part::Hue ? Look::Accent()
            : isEnabled()                   ? Look::Text()
                                            : Look::Off(),
        3, Qt::SolidLine, Qt::RoundCap));
    painter.drawLine(ToPlace({m_tone.hue, 1 + 4 / Radius()}), ToPlace({m_tone.hue, 1 + 9 / Radius()}));
    painter.drawPoint(Center());
    PaintMarker(painter);
    PaintKnob(painter, OnArc(Part::Strength, m_tone.strength), active == Part::Strength);
    PaintKnob(painter, OnArc(Part::Brightness, m_tone.brightness), active == Part::Brightness);
    PaintKnob(painter, ToPlace({m_tone.hue, m_tone.strength}), active == Part::Disc || ShowsFocus(),
        QColor::fromHsvF(float(m_tone.hue), float(m_tone.strength), .8f));

    painter.setPen(!isEnabled() ? Look::Off() : m_tone.IsNeutral() ? Look::Dim() : Look::Text());
    painter.drawText(QRectF(0, Center().y() + Radius() + CaptionGap, width(), CaptionHeight()),
        Qt::AlignCenter | Qt::TextDontClip, accessibleName());
}
