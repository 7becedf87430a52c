#include "reel/CTButton.h"

#include <QPainter>

CTButton::CTButton(const QString& tip, QWidget* frame)
    : QAbstractButton(frame)
{
    setToolTip(tip);
    setAccessibleName(tip);
    setCursor(Qt::PointingHandCursor);
    setFocusPolicy(Qt::TabFocus); // a clicked one would stay lit
    hide();
}

void CTButton::SetImages(const ButtonImages& images)
{
    m_images = images;
    resize(sizeHint());
    update();
}

void CTButton::SetOpacity(double opacity)
{
    m_opacity = opacity;
    update();
}

void CTButton::paintEvent(QPaintEvent* /*event*/)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.setOpacity(m_opacity);
    painter.drawImage(rect(), isDown() ? m_images.down : underMouse() || hasFocus() ? m_images.hover : m_images.normal);
}

void CTButton::enterEvent(QEnterEvent* event)
{
    QAbstractButton::enterEvent(event);
    update();
}

void CTButton::leaveEvent(QEvent* event)
{
    QAbstractButton::leaveEvent(event);
    update();
}
