#include "Common/ThemeLib/Charts/CMirellChartCtrl.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QHelpEvent>
#include <QPainter>
#include <QToolTip>

#include <cmath>

CMirellChartCtrl::CMirellChartCtrl(QWidget* parent)
    : CThemedControl(parent)
{
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    setAccessibleName(orv::Str(116020, "Chart"));
}

void CMirellChartCtrl::SetTitle(const QString& title)
{
    m_title = title;
    if (!title.isEmpty())
        setAccessibleName(title);
    OnPartsChanged();
    update();
}

void CMirellChartCtrl::SetUnit(const QString& singular, const QString& plural)
{
    m_singular = singular;
    m_plural = plural;
    update();
}

void CMirellChartCtrl::SetParts(QList<ChartPart> parts)
{
    m_parts = std::move(parts);
    for (ChartPart& part : m_parts)
        part.value = std::isfinite(part.value) ? std::abs(part.value) : 0;
    m_hot = -1;
    OnPartsChanged();
    ShowNewValue();
}

QString CMirellChartCtrl::Number(double value)
{
    return QLocale().toString(value, 'f', value == std::round(value) ? 0 : 1);
}

QString CMirellChartCtrl::GetTip(int part) const
{
    const double value = m_parts[part].value;
    return GetTipTitle(part) + u'\n' + orv::Str(17371, "%1 %2").arg(Number(value), UnitOf(value)).trimmed();
}

QString CMirellChartCtrl::GetValueText() const
{
    return m_parts.isEmpty() ? QString() : GetTip(std::max(0, m_hot));
}

QRectF CMirellChartCtrl::Area() const
{
    return QRectF(rect()).adjusted(4, m_title.isEmpty() ? 4 : fontMetrics().height() + 12, -4, -4);
}

void CMirellChartCtrl::SetHot(int part)
{
    if (std::exchange(m_hot, part) != part)
        ShowNewValue();
}

bool CMirellChartCtrl::event(QEvent* event)
{
    if (event->type() == QEvent::HoverMove || event->type() == QEvent::HoverLeave)
        SetHot(event->type() == QEvent::HoverLeave || m_parts.isEmpty()
                ? -1
                : PartAt(static_cast<QHoverEvent*>(event)->position()));
    if (event->type() != QEvent::ToolTip)
        return CThemedControl::event(event);
    QToolTip::showText(static_cast<QHelpEvent*>(event)->globalPos(), m_hot < 0 ? QString() : GetTip(m_hot), this);
    return true;
}

void CMirellChartCtrl::keyPressEvent(QKeyEvent* event)
{
    const int key = event->key(), count = static_cast<int>(m_parts.size());
    const int step = key == Qt::Key_Right || key == Qt::Key_Down ? 1
        : key == Qt::Key_Left || key == Qt::Key_Up               ? -1
        : key == Qt::Key_End                                     ? count
        : key == Qt::Key_Home                                    ? -count
                                                                 : 0;
    if (!step || !count)
        return CThemedControl::keyPressEvent(event);
    SetHot(std::clamp(m_hot + step, 0, count - 1));
    Reveal(m_hot);
}

void CMirellChartCtrl::PaintControl(QPainter& painter)
{
    painter.setFont(Look::Strong());
    painter.setPen(m_parts.isEmpty() ? Look::Dim() : Look::Text());
    painter.drawText(rect().adjusted(4, 4, -4, -4), m_parts.isEmpty() ? Qt::AlignCenter : Qt::AlignTop, m_title);
    painter.setFont(Look::Small());
    if (!m_parts.isEmpty())
        PaintChart(painter);
}
