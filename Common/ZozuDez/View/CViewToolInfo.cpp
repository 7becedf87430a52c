#include "Common/ZozuDez/View/CViewToolInfo.h"

#include "Common/ThemeLib/Look.h"

#include <QPainter>

namespace orv {

CViewToolInfo::CViewToolInfo(QWidget* parent)
    : QWidget(parent)
{
    m_fade.setDuration(200);
    m_fade.setStartValue(-1.0);
    m_fade.setEndValue(1.0);
    connect(&m_fade, &QVariantAnimation::valueChanged, this, qOverload<>(&QWidget::update));
}

void CViewToolInfo::SetInfo(const QIcon& icon, const QString& name)
{
    if (name == m_new.name)
        return;
    m_old = std::exchange(m_new, {icon, name});
    setToolTip(name);
    m_fade.stop();
    m_fade.start();
}

void CViewToolInfo::paintEvent(QPaintEvent* /*event*/)
{
    constexpr int IconSide = 16, IconRoom = IconSide + 6;
    const double share = m_fade.currentValue().toDouble();
    const Info& info = share < 0 ? m_old : m_new;
    const QString name = fontMetrics().elidedText(info.name, Qt::ElideRight, width() - IconRoom);
    if (name.isEmpty())
        return;
    const int left = (width() - IconRoom - fontMetrics().horizontalAdvance(name)) / 2;
    QPainter painter(this);
    painter.setOpacity(std::abs(share));
    info.icon.paint(&painter, left, (height() - IconSide) / 2, IconSide, IconSide);
    painter.setPen(Look::Dim());
    painter.drawText(rect().adjusted(left + IconRoom, 0, 0, 0), Qt::AlignVCenter, name);
}

} // namespace orv
