#include "Common/ThemeLib/Look.h"
#include "Common/UIControls/CurveControl.h"
#include "Common/UIControls/HistogramDisplay.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QPainter>

#include <cmath>

using orv::ImageHistogram;

namespace {

constexpr double Radius = 4; // of a point

// What each hue becomes at each height. Small: it is smooth, and is stretched when it is drawn.
QImage MakeHues(CurveControl::Kind kind)
{
    QImage hues(128, 64, QImage::Format_RGB32);
    for (int y = 0; y < hues.height(); ++y)
        for (int x = 0; x < hues.width(); ++x) {
            const float hue = (float(x) + .5f) / float(hues.width()), down = (float(y) + .5f) / float(hues.height());
            hues.setPixelColor(x, y,
                kind == CurveControl::Kind::HueSaturation ? QColor::fromHslF(hue, 1 - down, .5f)
                    : kind == CurveControl::Kind::HueLightness
                    ? QColor::fromHslF(hue, .9f, 1 - down)
                    : QColor::fromHslF(std::fmod(hue + (down - .5f) / 2 + 1, 1.f), .5f, .5f));
        }
    return hues;
}

} // namespace

void CurveControl::PaintBackdrop(QPainter& painter)
{
    Look::Box(painter, rect(), Look::Field(), Look::IsDark() ? QColor() : Look::Line(), 3);
    const QRectF area = Area();
    painter.save();
    if (m_kind != Kind::Tone) {
        if (m_hues.isNull())
            m_hues = MakeHues(m_kind);
        painter.setOpacity(isEnabled() ? .6 : .2);
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.drawImage(area, m_hues);
    } else if (m_channel != ImageHistogram::Luminance) { // more of the colour above, more of its opposite below
        const QRgb color = 0xFF0000U >> 8 * m_channel;
        QLinearGradient ramp(area.topLeft(), area.bottomRight());
        ramp.setStops({{0, QColor(color)}, {1, QColor(~color)}});
        painter.setOpacity(.16);
        painter.fillRect(area, ramp);
    }
    if (m_histogram.HasData()) {
        HistogramDisplay::Channels channels{};
        channels[m_channel] = true;
        painter.setOpacity(.45);
        HistogramDisplay::PaintTones(painter, area, m_histogram, channels);
    }
    painter.restore();
    if (m_kind != Kind::Tone)
        return;
    // What the two axes are: the channel, from black to full.
    const QColor full = m_channel == ImageHistogram::Luminance ? QColor(Qt::white) : QColor(0xFF0000U >> 8 * m_channel);
    for (const auto& [end, strip] :
        {std::pair{area.bottomRight(), QRectF(area.left(), area.bottom() + 2, area.width(), 3)},
            {area.topLeft(), QRectF(area.left() - 5, area.top(), 3, area.height())}}) {
        QLinearGradient ramp(area.bottomLeft(), end);
        ramp.setStops({{0, Qt::black}, {1, full}});
        painter.fillRect(strip, ramp);
    }
}

void CurveControl::PaintGuides(QPainter& painter) const
{
    QColor grid = Look::Text();
    grid.setAlpha(m_kind == Kind::Tone ? 28 : 60);
    painter.setPen(grid);
    for (int quarter = 0; quarter <= 4; ++quarter) {
        painter.drawLine(ToPlace({quarter / 4., 0}), ToPlace({quarter / 4., 1}));
        painter.drawLine(ToPlace({0, quarter / 4.}), ToPlace({1, quarter / 4.}));
    }
    painter.setRenderHint(QPainter::Antialiasing);
    if (m_kind == Kind::Tone)
        painter.drawLine(ToPlace({0, 0}), ToPlace({1, 1}));
    if (m_level) {
        painter.setPen(QPen(Look::Accent(), 1.5));
        painter.drawLine(ToPlace({*m_level, 0}), ToPlace({*m_level, 1}));
    }
    if (m_gamma && *m_gamma > 0)
        PaintLine(
            painter, [&](double x) { return std::pow(x, 1 / *m_gamma); }, QPen(Look::Dim(), 1, Qt::DashLine));
    if (!m_overlay.empty())
        PaintLine(
            painter, [&](double x) { return m_overlay[size_t(std::lround(x * double(m_overlay.size() - 1)))]; },
            QPen(Look::Star(), 1.2));
    if (m_marker) {
        const QPointF top = ToPlace({*m_marker, 1});
        painter.setPen(Look::Field());
        painter.setBrush(Look::Text());
        painter.drawPolygon(QPolygonF({top + QPointF(-6, -4), top + QPointF(6, -4), top + QPointF(0, 7)}));
    }
}

void CurveControl::PaintLine(QPainter& painter, const std::function<double(double)>& heightAt, const QPen& pen) const
{
    const int steps = std::max(1, static_cast<int>(Area().width()));
    QPolygonF line;
    for (int step = 0; step <= steps; ++step) {
        const double x = double(step) / steps;
        line << ToPlace({x, std::clamp(heightAt(x), 0., 1.)});
    }
    painter.setPen(pen);
    painter.drawPolyline(line);
}

// In the corner that the point is farther from.
void CurveControl::PaintValues(QPainter& painter, QPointF point) const
{
    painter.setFont(Look::Small());
    const int line = painter.fontMetrics().height();
    QRectF box(0, 0, painter.fontMetrics().horizontalAdvance(orv::Str(7023, "Output") + QLatin1String(": 255")) + 34,
        2 * line + 8);
    if (point.x() < .5 && point.y() > .5)
        box.moveBottomRight(Area().bottomRight() - QPointF(4, 4));
    else
        box.moveTopLeft(Area().topLeft() + QPointF(4, 4));
    Look::Box(painter, box, Look::Pane(), Look::Line());
    QRectF row(box.left() + 6, box.top() + 4, box.width() - 12, line);
    for (const auto& [name, share] :
        {std::pair{orv::Str(7022, "Input"), point.x()}, std::pair{orv::Str(7023, "Output"), point.y()}}) {
        const int tone = std::clamp(qRound(share * 255), 0, 255);
        painter.setPen(Look::Text());
        painter.drawText(row, Qt::AlignVCenter, name + QLatin1String(": ") + QLocale().toString(tone));
        Look::Box(painter, QRectF(row.right() - 14, row.center().y() - 5, 14, 10), QColor(tone, tone, tone),
            Look::Track(), 2);
        row.translate(0, line);
    }
}

void CurveControl::PaintControl(QPainter& painter)
{
    PaintBackdrop(painter);
    PaintGuides(painter);
    const QColor ink = isEnabled() ? Look::Text() : Look::Off();
    PaintLine(
        painter, [this](double x) { return m_curve.Evaluate(x); }, QPen(ink, 1.6));
    for (int i = 0; i < std::ssize(m_points); ++i) {
        const QPointF point = m_points[static_cast<size_t>(i)];
        const bool chosen = i == m_chosen && (hasFocus() || m_drags);
        painter.setPen(QPen(chosen ? Look::Accent() : ink, 1.6));
        painter.setBrush(chosen ? Look::Accent() : i == m_hot ? ink : Look::Field());
        painter.drawEllipse(ToPlace({point.x(), std::clamp(point.y(), 0., 1.)}), Radius, Radius);
    }
    const int told = m_drags || (m_hot < 0 && ShowsFocus()) ? m_chosen : m_hot;
    if (m_kind == Kind::Tone && told >= 0)
        PaintValues(painter, m_points[static_cast<size_t>(told)]);
}
