#include "Products/Mirell/View/CImageViewWnd.h"

#include "Common/ThemeLib/Look.h"

#include <QApplication>
#include <QPainter>
#include <QWheelEvent>

namespace {

constexpr int PointerRestsMs = 1000;

} // namespace

CImageViewWnd::CImageViewWnd(QWidget* parent)
    : ImageView(parent)
{
    setFocusPolicy(Qt::StrongFocus);
    // A click zooms only when no second one follows.
    connect(this, &ImageView::Clicked, this, [this](QPointF position) {
        m_clickedAt = position;
        if (m_isPlayable)
            Q_EMIT PlayRequested();
        else if (m_clickZooms && HasImage())
            m_clickWaits.start(QApplication::doubleClickInterval(), this);
    });
}

void CImageViewWnd::SetMessage(const QString& text)
{
    if (text == m_message)
        return;
    m_message = text;
    setAccessibleDescription(text);
    update();
}

void CImageViewWnd::SetPlayable(bool on)
{
    m_isPlayable = on;
    update();
}

void CImageViewWnd::HidePointerWhenIdle(bool on)
{
    m_hidesPointer = on;
    if (on)
        m_pointerRests.start(PointerRestsMs, this);
    else {
        m_pointerRests.stop();
        unsetCursor();
    }
}

void CImageViewWnd::wheelEvent(QWheelEvent* event)
{
    const QPoint turn = event->angleDelta();
    m_wheel += turn.y() ? turn.y() : turn.x();
    const int steps = m_wheel / QWheelEvent::DefaultDeltasPerStep;
    m_wheel -= steps * QWheelEvent::DefaultDeltasPerStep;
    event->accept();
    if (steps == 0)
        return;
    const int direction = steps > 0 ? 1 : -1;
    if (event->modifiers() & Qt::ControlModifier)
        Q_EMIT ZoomStepped(direction, event->position());
    else if (event->modifiers() & Qt::ShiftModifier)
        Q_EMIT PageStepped(-direction);
    else
        Q_EMIT Stepped(-direction);
}

void CImageViewWnd::mousePressEvent(QMouseEvent* event)
{
    const bool both = event->buttons() == (Qt::LeftButton | Qt::RightButton);
    if (event->button() == Qt::MiddleButton || both)
        Q_EMIT FullScreenRequested();
    else
        ImageView::mousePressEvent(event);
}

void CImageViewWnd::mouseMoveEvent(QMouseEvent* event)
{
    ImageView::mouseMoveEvent(event);
    if (m_hidesPointer)
        m_pointerRests.start(PointerRestsMs, this);
}

void CImageViewWnd::mouseDoubleClickEvent(QMouseEvent* event)
{
    m_clickWaits.stop();
    if (event->button() == Qt::LeftButton)
        Q_EMIT LeaveRequested();
}

void CImageViewWnd::timerEvent(QTimerEvent* event)
{
    if (event->timerId() == m_pointerRests.timerId()) {
        m_pointerRests.stop();
        setCursor(Qt::BlankCursor);
    } else if (event->timerId() == m_clickWaits.timerId()) {
        m_clickWaits.stop();
        // To the single pixels at this point, and back.
        if (GetZoomMode() == orv::ZoomMode::Locked && IsScrollable())
            SetZoomMode(orv::ZoomMode::FitWindow);
        else if (GetZoom() < 1)
            SetZoom(1, m_clickedAt);
    } else
        ImageView::timerEvent(event);
}

void CImageViewWnd::paintEvent(QPaintEvent* event)
{
    ImageView::paintEvent(event);
    QPainter painter(this);
    if (m_isPlayable) {
        constexpr int radius = 36;
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(QColor(0, 0, 0, 140));
        painter.drawEllipse(rect().center(), radius, radius);
        painter.setBrush(QColor(255, 255, 255, 230));
        const QPoint middle = rect().center();
        painter.drawPolygon(QPolygon{middle + QPoint(-11, -17), middle + QPoint(-11, 17), middle + QPoint(19, 0)});
    }
    if (m_message.isEmpty())
        return;
    const QRect room = rect().marginsRemoved({40, 40, 40, 24});
    if (!GetPage().HasPixels()) {
        painter.setPen(Look::Dim());
        painter.drawText(room, Qt::AlignCenter | Qt::TextWordWrap, m_message);
        return;
    }
    // Quietly, below the picture that is there.
    const int how = Qt::AlignHCenter | Qt::AlignBottom | Qt::TextWordWrap;
    const QRect text = painter.boundingRect(room, how, m_message);
    Look::Box(painter, text.marginsAdded({12, 6, 12, 6}), Look::Pane(), Look::Line(), 6);
    painter.setPen(Look::Text());
    painter.drawText(room, how, m_message);
}
