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
    setAccessibleName(Str(27221, "Light curves"));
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
    Look::Box(painter, rect(), Look::Field());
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
}

void CLCELightCurveCtl::mousePressEvent(QMouseEvent* event)
{
    m_pressedAt = event->position();
    m_lastY = m_pressedAt.y();
}

void CLCELightCurveCtl::mouseMoveEvent(QMouseEvent* event)
{
    const bool darkens = m_pressedAt.y() > height() / 2.0 || event->buttons() & Qt::RightButton
        || event->modifiers() & Qt::ShiftModifier;
    const double by = std::exchange(m_lastY, event->position().y()) - event->position().y();
    if (dragged)
        dragged(darkens ? LightSide::Darkening : LightSide::Brightening,
            std::clamp(int(m_pressedAt.x() * 255 / width()), 0, 255), by);
}

void CLCELightCurveCtl::mouseReleaseEvent(QMouseEvent* /*event*/)
{
    if (dragEnded)
        dragEnded();
}

} // namespace orv
