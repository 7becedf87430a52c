#include "Common/ThemeLib/Charts/CMirellChartBarCtrl.h"

#include "Common/ThemeLib/Look.h"

#include <QPainter>

#include <cmath>

CMirellChartBarCtrl::CMirellChartBarCtrl(QWidget* parent)
    : CMirellChartCtrl(parent)
{
}

void CMirellChartBarCtrl::FitScale(double largest)
{
    m_largest = largest;
    update();
}

CMirellChartBarCtrl::Scale CMirellChartBarCtrl::GetScale() const
{
    double largest = m_largest;
    for (const ChartPart& part : Parts())
        largest = std::max(largest, part.value);
    if (largest < 6)
        return {1, 6};
    const double fifth = (largest + 1) / 5, digit = std::pow(10, std::ceil(std::log10(fifth) - 1));
    const double step = std::ceil(fifth / digit) * digit;
    return {step, 5 * step};
}

QRectF CMirellChartBarCtrl::Plot() const
{
    const QFontMetrics metrics(Look::Small());
    return Area().adjusted(
        metrics.horizontalAdvance(Number(GetScale().greatest)) + 10, metrics.height() + 2, 0, -metrics.height() - 8);
}

int CMirellChartBarCtrl::PartAt(QPointF place) const
{
    const QRectF plot = Plot();
    const double share = (place.x() - plot.left()) / plot.width();
    return share >= 0 && share < 1 && place.y() >= plot.top() ? static_cast<int>(share * double(Parts().size())) : -1;
}

// Every so many, counted from the first; that of the bar under the pointer pushes its neighbours aside.
void CMirellChartBarCtrl::PaintNames(QPainter& painter) const
{
    constexpr int longest = 110, gap = 8;
    const QRectF plot = Plot();
    const QFontMetrics metrics = painter.fontMetrics();
    const double slot = plot.width() / double(Parts().size());
    const auto nameOf = [&](int part) {
        return metrics.elidedText(Parts()[part].name, Qt::ElideRight, std::max(longest, int(slot) - gap));
    };
    const auto placeOf = [&](int part) {
        const double width = metrics.horizontalAdvance(nameOf(part)) + gap;
        const double left = std::min(plot.left() + (part + .5) * slot - width / 2, this->width() - width);
        return QRectF(std::max(0., left), plot.bottom() + 6, width, metrics.height());
    };
    double widest = 0;
    for (int part = 0; part < Parts().size(); ++part)
        widest = std::max(widest, placeOf(part).width());
    const QRectF hot = Hot() >= 0 ? placeOf(Hot()) : QRectF();
    painter.setPen(Look::Dim());
    for (int part = 0; part < Parts().size(); part += std::max(1, int(std::ceil(widest / std::max(slot, .01)))))
        if (!placeOf(part).intersects(hot))
            painter.drawText(placeOf(part), Qt::AlignCenter, nameOf(part));
    painter.setPen(Look::Text());
    if (Hot() >= 0)
        painter.drawText(hot, Qt::AlignCenter, nameOf(Hot()));
}

void CMirellChartBarCtrl::PaintChart(QPainter& painter)
{
    const QRectF plot = Plot();
    const Scale scale = GetScale();
    const auto heightOf
        = [&](double value) { return std::round(plot.bottom() - value / scale.greatest * plot.height()); };
    painter.setPen(Look::Dim());
    for (double line = 0; line <= scale.greatest; line += scale.step) {
        painter.fillRect(QRectF(plot.left(), heightOf(line), plot.width(), 1), Look::Line());
        painter.drawText(
            QRectF(0, heightOf(line) - 20, plot.left() - 10, 40), Qt::AlignRight | Qt::AlignVCenter, Number(line));
    }
    const double slot = plot.width() / double(Parts().size());
    const double width = std::clamp(std::round(slot * .64), 1., 96.);
    for (int part = 0; part < Parts().size(); ++part) {
        const double value = Parts()[part].value, middle = plot.left() + (part + .5) * slot;
        const double top = std::min(heightOf(value), plot.bottom() - (value > 0)); // a single picture is seen
        painter.setClipRect(QRectF(0, 0, this->width(), plot.bottom()));           // round above only
        Look::Box(painter, QRectF(std::round(middle - width / 2), top, width, plot.bottom() - top + 4),
            part == Hot() ? Look::Accent() : ThemeColor("ReportChart/BarChart/Bar"), {}, 2);
        painter.setClipping(false);
    }
    if (Hot() >= 0) {
        const QString number = Number(Parts()[Hot()].value);
        const double half = painter.fontMetrics().horizontalAdvance(number) / 2.;
        painter.setPen(Look::Text());
        painter.drawText(QPointF(std::min(plot.left() + (Hot() + .5) * slot, this->width() - half) - half,
                             heightOf(Parts()[Hot()].value) - 6),
            number);
    }
    PaintNames(painter);
}
