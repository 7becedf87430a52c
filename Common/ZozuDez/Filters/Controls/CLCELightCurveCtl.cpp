#include "Common/ZozuDez/Filters/Controls/CLCELightCurveCtl.h"

#include "Common/PImage/Filters/Tone/LevelStatistics.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QLineF>
#include <QMouseEvent>
#include <QPainter>
#include <QPaintEvent>
#include <QPen>
#include <QPolygonF>

namespace orv {

CLCELightCurveCtl::CLCELightCurveCtl()
{
    setFixedHeight(110);
    setCursor(Qt::SizeVerCursor);
    setFocusPolicy(Qt::ClickFocus); // for the wheel
    setAccessibleName(Str(27221, "Light curves"));
    // The right button drags, and the menu of a pane below would take it.
    setContextMenuPolicy(Qt::PreventContextMenu);
}

void CLCELightCurveCtl::SetCurves(const LightCurve& brightening, const LightCurve& darkening, const LevelCounts& tones)
{
    m_curves = {brightening, darkening};
    m_tones = tones;
    update();
}

void CLCELightCurveCtl::SetMarker(int level)
{
    m_marker = level;
    update();
}

void CLCELightCurveCtl::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    Look::Box(painter, rect(), Look::Field(), {}, 3);
    const double middle = height() / 2.0, step = width() / 255.0;
    const auto fill = [&](double base, const auto& heightAt, const QColor& line, QColor inside) {
        QPolygonF outline;
        for (size_t level = 0; level < 256; ++level)
            outline << QPointF(double(level) * step, base - heightAt(level));
        painter.setPen(QPen(line, 1.5));
        painter.drawPolyline(outline);
        inside.setAlphaF(0.3F);
        painter.setPen(Qt::NoPen);
        painter.setBrush(inside);
        painter.drawPolygon(outline << QPointF(width(), base) << QPointF(0, base));
    };
    const double most = std::max(1U, std::ranges::max(m_tones));
    fill(
        height(), [&](size_t level) { return std::sqrt(m_tones[level] / most) * (height() - 4); }, Qt::transparent,
        Look::Track());
    // In stops: the largest factors just reach the edges.
    fill(
        middle, [&](size_t level) { return std::log2(std::max(m_curves[0][level], 1.0)) / 3 * middle; }, Look::Accent(),
        Look::Accent());
    fill(
        middle, [&](size_t level) { return -std::log2(std::max(m_curves[1][level], 1.0)) / 2 * middle; }, Look::Dim(),
        Look::Dim());
    if (m_marker >= 0) {
        painter.setPen(Look::Text());
        painter.drawLine(QLineF(m_marker * step, 0, m_marker * step, height()));
    }
    Look::Box(painter, rect(), {}, Look::IsDark() ? QColor() : Look::Line(), 3);
}

void CLCELightCurveCtl::mousePressEvent(QMouseEvent* event)
{
    m_pressedAt = event->position();
    m_lastY = m_pressedAt.y();
}

LightSide CLCELightCurveCtl::SideAt(double y, Qt::MouseButtons buttons, Qt::KeyboardModifiers modifiers) const
{
    const bool darkens = y > height() / 2.0 || buttons & Qt::RightButton || modifiers & Qt::ShiftModifier;
    return darkens ? LightSide::Darkening : LightSide::Brightening;
}

void CLCELightCurveCtl::mouseMoveEvent(QMouseEvent* event)
{
    const double by = std::exchange(m_lastY, event->position().y()) - event->position().y();
    if (dragged)
        dragged(SideAt(m_pressedAt.y(), event->buttons(), event->modifiers()), LevelAt(m_pressedAt.x()), by);
}

void CLCELightCurveCtl::mouseReleaseEvent(QMouseEvent* /*event*/)
{
    if (dragEnded)
        dragEnded();
}

void CLCELightCurveCtl::mouseDoubleClickEvent(QMouseEvent* event)
{
    mousePressEvent(event);
    if (doubleClicked)
        doubleClicked(SideAt(m_pressedAt.y(), event->buttons(), event->modifiers()), LevelAt(m_pressedAt.x()));
}

void CLCELightCurveCtl::wheelEvent(QWheelEvent* event)
{
    const double notches = event->angleDelta().y() / double(QWheelEvent::DefaultDeltasPerStep);
    if (!hasFocus() || notches == 0 || !dragged) // turning the wheel over a panel scrolls the panel
        return event->ignore();
    const QPointF at = event->position();
    dragged(SideAt(at.y(), event->buttons(), event->modifiers()), LevelAt(at.x()), notches);
    mouseReleaseEvent(nullptr);
}

} // namespace orv
