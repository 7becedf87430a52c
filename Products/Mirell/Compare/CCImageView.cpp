#include "Products/Mirell/Compare/CCImageView.h"

#include "Common/ThemeLib/Look.h"

#include <QContextMenuEvent>
#include <QPainter>

CCImageView::CCImageView(QWidget* parent)
    : ImageView(parent)
{
    setFocusPolicy(Qt::StrongFocus);
}

void CCImageView::SetMessage(const QString& text)
{
    if (std::exchange(m_message, text) != text)
        update();
}

void CCImageView::wheelEvent(QWheelEvent* event)
{
    constexpr int notch = 120;
    m_wheel += event->angleDelta().y();
    const int steps = m_wheel / notch;
    m_wheel -= steps * notch;
    event->accept();
    for (int step = 0; step < std::abs(steps); ++step)
        if (event->modifiers() & Qt::ControlModifier)
            Q_EMIT ZoomStepped(steps > 0 ? 1 : -1, event->position());
        else
            Q_EMIT Stepped(steps > 0 ? -1 : 1);
}

// Arrows pan while there is something to pan, and go to another picture otherwise.
void CCImageView::keyPressEvent(QKeyEvent* event)
{
    if (event->modifiers() & ~(Qt::ShiftModifier | Qt::KeypadModifier) || ScrollByKey(*event))
        return event->ignore();
    if (event->key() == Qt::Key_Left || event->key() == Qt::Key_Up)
        Q_EMIT Stepped(-1);
    else if (event->key() == Qt::Key_Right || event->key() == Qt::Key_Down)
        Q_EMIT Stepped(1);
    else
        ImageView::keyPressEvent(event);
}

void CCImageView::mousePressEvent(QMouseEvent* event)
{
    setFocus(Qt::MouseFocusReason);
    ImageView::mousePressEvent(event);
}

void CCImageView::contextMenuEvent(QContextMenuEvent* event)
{
    setFocus(Qt::MouseFocusReason);
    Q_EMIT MenuRequested(event->globalPos());
}

void CCImageView::paintEvent(QPaintEvent* event)
{
    ImageView::paintEvent(event);
    if (m_message.isEmpty())
        return;
    // What is wrong with a picture stands on a strip of its own at the bottom: part of it may be seen.
    const QRect inner = rect().adjusted(Look::PaneMargin, 0, -Look::PaneMargin, 0);
    const int flags = Qt::AlignHCenter | Qt::TextWordWrap;
    QPainter painter(this);
    QRect place = painter.boundingRect(inner, flags, m_message);
    if (HasImage()) {
        place.moveBottom(rect().bottom() - Look::PaneMargin);
        painter.fillRect(0, place.top() - Look::PaneMargin, width(), height(), Look::Pane());
        painter.setPen(Look::Text());
    } else {
        place.moveCenter(inner.center());
        painter.setPen(Look::Dim());
    }
    painter.drawText(place, flags, m_message);
}
