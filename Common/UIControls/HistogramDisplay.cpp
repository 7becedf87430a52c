#include "Common/UIControls/HistogramDisplay.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>

#include <cmath>

using orv::ImageHistogram;

namespace {

struct ToneColors {
    QColor onDark, onLight, line;
};
const std::array<ToneColors, ImageHistogram::ChannelCount> s_colors{{
    {0x5E1416, 0xF6D2CF, 0xC8605C},
    {0x105016, 0xD2EDD6, 0x5EA868},
    {0x182260, 0xD0E0F6, 0x5E8CD0},
    {0x5A5A5A, 0xC8C8C8, 0x8E8E8E},
}};

constexpr int StripHeight = 6;

double Apply(const LevelsCurve& levels, double tone)
{
    const double range = std::max(1, levels.inputWhite - levels.inputBlack);
    const double share = std::clamp((tone - levels.inputBlack) / range, 0., 1.);
    return std::lerp(levels.outputBlack, levels.outputWhite, std::pow(share, 1 / levels.gamma));
}

} // namespace

HistogramDisplay::HistogramDisplay(QWidget* parent)
    : CThemedControl(parent)
{
    setMinimumHeight(64);
    setFocusPolicy(Qt::NoFocus);
    setMouseTracking(true);
    setAccessibleName(orv::Str(117001, "Histogram"));
}

void HistogramDisplay::SetHistogram(const ImageHistogram& histogram)
{
    m_histogram = histogram;
    m_isCleared = false;
    update();
}

void HistogramDisplay::Clear()
{
    SetHistogram({});
    m_isCleared = true;
}

void HistogramDisplay::SetStrip(std::optional<ImageHistogram::Channel> channel)
{
    m_strip = channel;
    update();
}

void HistogramDisplay::SetCompared(const ImageHistogram& other)
{
    m_compared = other;
    update();
}

void HistogramDisplay::SetChannels(bool red, bool green, bool blue, bool luminance)
{
    m_channels = {red, green, blue, luminance};
    update();
}

void HistogramDisplay::SetLevels(const std::optional<LevelsCurve>& levels)
{
    m_levels = levels;
    update();
}

QRectF HistogramDisplay::Area() const
{
    return QRectF(contentsRect()).adjusted(1, 4, -1, m_strip ? -1 - StripHeight : -1);
}

// Selecting

void HistogramDisplay::EnableRangeSelection(bool enable)
{
    m_selects = enable;
    setFocusPolicy(enable ? Qt::StrongFocus : Qt::NoFocus);
}

QString HistogramDisplay::GetValueText() const
{
    if (!m_histogram.HasData())
        return orv::Str(18000, "No histogram");
    if (m_from != m_to)
        return orv::Str(117011, "Tones %1 to %2").arg(GetSelectionStart()).arg(GetSelectionEnd());
    const auto& counts = m_histogram.Get(ImageHistogram::Luminance);
    const auto occurs = [](auto count) { return count > 0; };
    return orv::Str(117011, "Tones %1 to %2")
        .arg(std::ranges::find_if(counts, occurs) - counts.begin())
        .arg(counts.rend() - std::find_if(counts.rbegin(), counts.rend(), occurs) - 1);
}

void HistogramDisplay::keyPressEvent(QKeyEvent* event)
{
    if (!m_selects || (event->key() != Qt::Key_Left && event->key() != Qt::Key_Right))
        return CThemedControl::keyPressEvent(event);
    const int step = event->key() == Qt::Key_Left ? -1 : 1;
    if (event->modifiers() & Qt::ShiftModifier) {
        m_to = std::clamp(m_to + step, 0, 255);
    } else if (GetSelectionStart() + step >= 0 && GetSelectionEnd() + step <= 255) {
        m_from += step;
        m_to += step;
    }
    ShowNewValue();
    Q_EMIT SelectionChanged(GetSelectionStart(), GetSelectionEnd());
}

void HistogramDisplay::leaveEvent(QEvent* /*event*/)
{
    Q_EMIT PointerMoved(-1);
}

int HistogramDisplay::ToneAt(double x) const
{
    const QRectF area = Area();
    return std::clamp(static_cast<int>(std::lround((x - area.left()) / area.width() * 255)), 0, 255);
}

void HistogramDisplay::mousePressEvent(QMouseEvent* event)
{
    if (!m_selects || event->button() != Qt::LeftButton)
        return CThemedControl::mousePressEvent(event);
    m_from = m_to = ToneAt(event->position().x());
    update();
    Q_EMIT SelectionChanged(m_from, m_to);
}

void HistogramDisplay::mouseMoveEvent(QMouseEvent* event)
{
    Q_EMIT PointerMoved(ToneAt(event->position().x()));
    if (!m_selects || !(event->buttons() & Qt::LeftButton))
        return;
    m_to = ToneAt(event->position().x());
    update();
    Q_EMIT SelectionChanged(GetSelectionStart(), GetSelectionEnd());
}

// Painting

// Small counts are drawn higher than they are: a few dark pixels must be seen.
void HistogramDisplay::PaintTones(
    QPainter& painter, const QRectF& area, const ImageHistogram& histogram, const Channels& channels)
{
    uint32_t highest = 1;
    for (size_t channel = 0; channel < channels.size(); ++channel)
        if (channels[channel]) {
            // Clipped tones at both ends don't flatten the rest.
            const auto& counts = histogram.Get(static_cast<ImageHistogram::Channel>(channel));
            highest = std::max(highest, *std::max_element(counts.begin() + 1, counts.end() - 1));
        }

    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    for (const auto channel :
        {ImageHistogram::Luminance, ImageHistogram::Red, ImageHistogram::Green, ImageHistogram::Blue}) {
        if (!channels[channel])
            continue;
        QPolygonF line;
        const auto& counts = histogram.Get(channel);
        for (size_t tone = 0; tone < counts.size(); ++tone) {
            const double height = std::pow(std::min(1., double(counts[tone]) / highest), 0.625);
            line << QPointF(
                area.left() + double(tone) * area.width() / 255, area.bottom() - height * area.height() * .96);
        }
        // Where all three meet they add up to a calm grey; the outlines keep each channel readable.
        const ToneColors& colors = s_colors[channel];
        painter.setPen(Qt::NoPen);
        painter.setBrush(Look::IsDark() ? colors.onDark : colors.onLight);
        painter.setCompositionMode(
            Look::IsDark() ? QPainter::CompositionMode_Plus : QPainter::CompositionMode_Multiply);
        painter.drawPolygon(QPolygonF(line) << area.bottomRight() << area.bottomLeft());
        painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
        painter.setPen(QPen(colors.line, 1));
        painter.drawPolyline(line);
    }
    painter.restore();
}

void HistogramDisplay::PaintControl(QPainter& painter)
{
    Look::Box(painter, contentsRect(), ThemeColor("Histogram/Background"), Look::IsDark() ? QColor() : Look::Line(), 3);
    const QRectF area = Area();
    if (!m_histogram.HasData() && !m_isCleared) {
        painter.setPen(ThemeColor("Histogram/Text"));
        painter.drawText(area, Qt::AlignCenter, orv::Str(18000, "No histogram"));
        return;
    }
    if (m_strip) {
        static const std::array<QColor, ImageHistogram::ChannelCount> ends{Qt::red, Qt::green, Qt::blue, Qt::white};
        QLinearGradient ramp(area.topLeft(), area.topRight());
        ramp.setStops({{0, Qt::black}, {1, ends[m_histogram.IsGray() ? ImageHistogram::Luminance : *m_strip]}});
        painter.fillRect(QRectF(area.left(), area.bottom() + 1, area.width(), StripHeight - 1), ramp);
    }
    painter.setPen(Look::Line());
    for (int quarter = 1; quarter < 4; ++quarter) {
        const double x = std::floor(area.left() + area.width() * quarter / 4) + .5;
        painter.drawLine(QPointF(x, area.top()), QPointF(x, area.bottom()));
    }
    if (m_from != m_to) {
        const auto placeOf = [&](int tone) { return area.left() + area.width() * tone / 255; };
        painter.fillRect(QRectF(QPointF(placeOf(GetSelectionStart()), area.top()),
                             QPointF(placeOf(GetSelectionEnd()), area.bottom())),
            Look::Select());
    }
    if (m_compared.HasData()) {
        painter.setOpacity(.5);
        PaintTones(painter, area, m_compared, m_channels);
        painter.setOpacity(1);
    }
    if (m_histogram.HasData()) {
        Channels channels = m_channels;
        channels[ImageHistogram::Luminance] |= m_histogram.IsGray();
        PaintTones(painter, area, m_histogram, channels);
    }
    if (m_levels) {
        QPainterPath curve;
        for (int tone = 0; tone < 256; ++tone) {
            const QPointF point(
                area.left() + area.width() * tone / 255, area.bottom() - area.height() * Apply(*m_levels, tone) / 255);
            tone == 0 ? curve.moveTo(point) : curve.lineTo(point);
        }
        painter.setRenderHint(QPainter::Antialiasing);
        painter.strokePath(curve, QPen(Look::Text(), 1.2));
    }
}
