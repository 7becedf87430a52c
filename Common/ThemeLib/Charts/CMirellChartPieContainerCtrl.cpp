#include "Common/ThemeLib/Charts/CMirellChartPieContainerCtrl.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QPainter>
#include <QScrollBar>
#include <QWheelEvent>

#include <cmath>

using orv::Str;

namespace {

constexpr double Thickness = .15; // of the ring's width
constexpr int KeyWidth = 18, LegendGap = 28;

} // namespace

CMirellChartPieContainerCtrl::CMirellChartPieContainerCtrl(QWidget* parent)
    : CMirellChartCtrl(parent)
    , m_scroll(new QScrollBar(Qt::Vertical, this))
{
    m_scroll->hide();
    connect(m_scroll, &QScrollBar::valueChanged, this, qOverload<>(&QWidget::update));
}

void CMirellChartPieContainerCtrl::SetLegendNameWidth(const QString& sample)
{
    m_nameSample = sample;
    RecalcLayout();
}

QColor CMirellChartPieContainerCtrl::ColorOf(int part)
{
    const QColor color
        = GetCurrentTheme()->GetElement("ReportChart/PieChart")->GetColor("Data" + std::to_string(part % 10 + 1));
    const float factor = 1 + .2f * float(part / 10 % 3); // a fourth round would be white
    return QColor::fromHslF(
        color.hslHueF(), std::min(1.f, color.hslSaturationF() * factor), std::min(1.f, color.lightnessF() * factor));
}

QString CMirellChartPieContainerCtrl::GetTipTitle(int part) const
{
    const int percent = qRound(ShareOf(part) * 100);
    return Parts()[part].name
        + (percent < 1 ? Str(17372, "(%1)").arg(Str(17370, "less than 1%")) : Str(17373, "(%1%)").arg(percent));
}

// Places

void CMirellChartPieContainerCtrl::OnPartsChanged()
{
    m_sum = 0;
    for (const ChartPart& part : Parts())
        m_sum += part.value;
    m_scroll->setValue(0);
    RecalcLayout();
}

int CMirellChartPieContainerCtrl::RowHeight() const
{
    return std::max(Look::RowHeight, fontMetrics().height() + 6);
}

void CMirellChartPieContainerCtrl::RecalcLayout()
{
    const QRectF area = Area();
    const int count = static_cast<int>(Parts().size());
    const int rows = std::clamp(int(area.height()) / RowHeight(), 1, std::max(1, count));
    const int barWidth = rows < count ? m_scroll->sizeHint().width() + Look::Step : 0;
    int names = 0;
    for (const ChartPart& part : Parts())
        names = std::max(names, fontMetrics().horizontalAdvance(part.name));
    if (!m_nameSample.isEmpty())
        names = std::min(names, fontMetrics().horizontalAdvance(m_nameSample));

    const double legend = std::min<double>(
        KeyWidth + names + 16 + fontMetrics().horizontalAdvance(Str(17370, "less than 1%")), area.width() * .6);
    const double side = std::clamp(std::min(area.height(), area.width() - legend - barWidth - LegendGap), 1., 280.);
    const double left = area.center().x() - (side + LegendGap + legend + barWidth) / 2;
    m_ring = QRectF(left, area.center().y() - side / 2, side, side);
    m_legend
        = QRectF(m_ring.right() + LegendGap, area.center().y() - rows * RowHeight() / 2., legend, rows * RowHeight());
    m_scroll->setRange(0, std::max(0, count - rows));
    m_scroll->setPageStep(rows);
    m_scroll->setGeometry(
        QRectF(m_legend.right() + Look::Step, m_legend.top(), barWidth - Look::Step, m_legend.height()).toRect());
    m_scroll->setVisible(rows < count);
    update();
}

void CMirellChartPieContainerCtrl::resizeEvent(QResizeEvent* /*event*/)
{
    RecalcLayout();
}

void CMirellChartPieContainerCtrl::wheelEvent(QWheelEvent* event)
{
    if (m_scroll->isHidden() || !m_legend.contains(event->position()))
        return event->ignore();
    QCoreApplication::sendEvent(m_scroll, event);
}

void CMirellChartPieContainerCtrl::Reveal(int part)
{
    m_scroll->setValue(std::clamp(m_scroll->value(), part - m_scroll->pageStep() + 1, part));
}

int CMirellChartPieContainerCtrl::PartAt(QPointF place) const
{
    if (m_legend.contains(place))
        return std::min(m_scroll->value() + int(place.y() - m_legend.top()) / RowHeight(), int(Parts().size()) - 1);
    const QLineF ray(m_ring.center(), place);
    if (ray.length() > m_ring.width() / 2 || ray.length() < m_ring.width() * (.5 - Thickness))
        return -1;
    double share = std::fmod(450 - ray.angle(), 360) / 360; // clockwise from the top
    for (int part = 0; part < Parts().size(); ++part)
        if ((share -= ShareOf(part)) < 0)
            return part;
    return -1;
}

// Painting

void CMirellChartPieContainerCtrl::PaintRing(QPainter& painter) const
{
    const double thickness = m_ring.width() * Thickness, inset = thickness / 2;
    const QRectF line = m_ring.adjusted(inset, inset, -inset, -inset);
    double angle = 90;
    for (int part = 0; part < Parts().size(); ++part) {
        const double span = ShareOf(part) * 360, gap = span < 360 ? std::min(1.6, span / 3) : 0;
        painter.setOpacity(Hot() < 0 || part == Hot() ? 1 : .45);
        painter.setPen(QPen(ColorOf(part), thickness, Qt::SolidLine, Qt::FlatCap));
        if (const int sixteenths = qRound((span - gap) * 16); sixteenths > 0)
            painter.drawArc(line, qRound(angle * 16), -sixteenths);
        angle -= span;
    }
    painter.setOpacity(1);
    if (m_ring.width() < 100)
        return;
    const double value = Hot() < 0 ? m_sum : Parts()[Hot()].value;
    painter.setPen(Look::Dim());
    painter.drawText(m_ring.translated(0, 12), Qt::AlignCenter, UnitOf(value));
    painter.setPen(Look::Text());
    painter.setFont(Look::Title());
    painter.drawText(m_ring.translated(0, -8), Qt::AlignCenter, Number(value));
}

void CMirellChartPieContainerCtrl::PaintLegend(QPainter& painter) const
{
    painter.setFont(font());
    QRectF row(m_legend.topLeft(), QSizeF(m_legend.width(), RowHeight()));
    const int end = std::min(m_scroll->value() + m_scroll->pageStep(), static_cast<int>(Parts().size()));
    for (int part = m_scroll->value(); part < end; ++part, row.translate(0, RowHeight())) {
        if (part == Hot())
            Look::Box(painter, row.adjusted(-6, 0, 4, 0), Look::Hover(), {}, 3);
        Look::Box(painter, QRectF(row.left(), row.center().y() - 5, 10, 10), ColorOf(part), {}, 2);
        const int percent = qRound(ShareOf(part) * 100);
        const QString share
            = percent < 1 ? Str(17374, "%1").arg(Str(17370, "less than 1%")) : Str(17375, "%1%").arg(percent);
        painter.setPen(Look::Dim());
        painter.drawText(row, Qt::AlignVCenter | Qt::AlignRight, share);
        const QRectF name = row.adjusted(KeyWidth, 0, -fontMetrics().horizontalAdvance(share) - 12, 0);
        painter.setPen(Look::Text());
        painter.drawText(
            name, Qt::AlignVCenter, fontMetrics().elidedText(Parts()[part].name, Qt::ElideRight, int(name.width())));
    }
}

void CMirellChartPieContainerCtrl::PaintChart(QPainter& painter)
{
    painter.setRenderHint(QPainter::Antialiasing);
    PaintRing(painter);
    PaintLegend(painter);
}
