#include "Products/Mirell/View/CImageViewWnd.h"

#include "Common/ThemeLib/Look.h"

#include <QApplication>
#include <QPainter>
#include <QPainterPath>
#include <QStyleHints>
#include <QWheelEvent>

namespace {

constexpr int PointerRestsMs = 1000;
constexpr int FrameScrollsMs = 30;
constexpr int LeastFrame = 3; // pixels of the screen

} // namespace

CImageViewWnd::CImageViewWnd(QWidget* parent)
    : ImageView(parent)
{
    setFocusPolicy(Qt::StrongFocus);
    connect(this, &ImageView::Clicked, this, &CImageViewWnd::OnClicked);
    connect(this, &ImageView::PageChanged, this, &CImageViewWnd::ForgetOldSelection);
}

void CImageViewWnd::OnClicked(QPointF position)
{
    m_clickedAt = position;
    if (m_isPlayable)
        Q_EMIT PlayRequested();
    else if (!m_selection.isEmpty() && !IsInSelection(position))
        ClearSelection();
    else if (HasImage() && (m_clickZooms || !m_selection.isEmpty()))
        m_clickWaits.start(QApplication::doubleClickInterval(), this); // zooms only when no second one follows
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
    else if (event->button() == Qt::LeftButton && GetPage().HasPixels() && !m_isPlayable
        && (m_zoomsToFrame || !IsScrollable() || event->modifiers() & Qt::ShiftModifier)) {
        m_pressedAt = event->position();
        m_frameStart = ToPicture(m_pressedAt);
    } else
        ImageView::mousePressEvent(event);
}

void CImageViewWnd::mouseMoveEvent(QMouseEvent* event)
{
    if (m_hidesPointer)
        m_pointerRests.start(PointerRestsMs, this);
    Q_EMIT PointerMoved(event->position());
    if (m_frameStart)
        return DrawFrameTo(event->position());
    ImageView::mouseMoveEvent(event);
    if (event->buttons())
        return;
    if (m_zoomsToFrame || (event->modifiers() & Qt::ShiftModifier && HasImage()))
        setCursor(Qt::CrossCursor);
    else if (IsInSelection(event->position()))
        setCursor(Qt::PointingHandCursor);
}

void CImageViewWnd::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton || !m_frameStart)
        return ImageView::mouseReleaseEvent(event);
    m_frameStart.reset();
    if (std::exchange(m_isFraming, false))
        FinishFrame();
    else
        Q_EMIT Clicked(event->position());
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
        if (!m_selection.isEmpty())
            return ZoomToSelection();
        // To the single pixels at this point, and back.
        if (GetZoomMode() == orv::ZoomMode::Locked && IsScrollable())
            SetZoomMode(orv::ZoomMode::FitWindow);
        else if (GetZoom() < 1)
            SetZoom(1, m_clickedAt);
    } else if (event->timerId() == m_frameScrolls.timerId())
        ScrollWhileFraming();
    else
        ImageView::timerEvent(event);
}

// ---- The selection

bool CImageViewWnd::IsInSelection(QPointF position) const
{
    return !m_selection.isEmpty() && QRectF(m_selection).contains(ToPicture(position));
}

QRectF CImageViewWnd::ToWidget(const QRectF& part) const
{
    const double scale = devicePixelRatioF();
    return {(part.topLeft() * GetZoom() + GetPictureRect().topLeft()) / scale, part.size() * GetZoom() / scale};
}

void CImageViewWnd::Select(const QRect& selection)
{
    if (selection == m_selection)
        return;
    m_selection = selection;
    m_selectionFile = GetImage() ? GetImage()->GetSourceName() : QString();
    m_selectionPage = GetPage().page;
    m_selectionSpace = GetPage().nativeSize;
    update();
    Q_EMIT SelectionChanged();
}

void CImageViewWnd::ClearSelection()
{
    m_frameStart.reset();
    m_isFraming = false;
    m_frameScrolls.stop();
    ZoomToNextFrame(false);
    Select({});
}

void CImageViewWnd::ForgetOldSelection()
{
    const orv::ViewPage& page = GetPage();
    if (!m_selection.isEmpty()
        && (!GetImage() || GetImage()->GetSourceName() != m_selectionFile || page.page != m_selectionPage
            || (!page.nativeSize.isEmpty() && page.nativeSize != m_selectionSpace)))
        ClearSelection();
}

void CImageViewWnd::ZoomToSelection()
{
    const QRect part = m_selection;
    ClearSelection();
    ZoomTo(part);
}

void CImageViewWnd::ZoomToNextFrame(bool on)
{
    m_zoomsToFrame = on;
    setCursor(on ? Qt::CrossCursor : IsScrollable() ? Qt::OpenHandCursor : Qt::ArrowCursor);
}

void CImageViewWnd::DrawFrameTo(QPointF position)
{
    const QPointF moved = position - m_pressedAt;
    // Twice the usual way: a hand that trembles while it clicks draws no frame.
    if (!m_isFraming
        && std::max(std::abs(moved.x()), std::abs(moved.y())) < 2 * QApplication::styleHints()->startDragDistance())
        return;
    m_isFraming = true;
    setCursor(Qt::CrossCursor);
    const QRectF frame = QRectF(*m_frameStart, ToPicture(position)).normalized();
    const QPoint from = frame.topLeft().toPoint(), to = frame.bottomRight().toPoint();
    Select(QRect(from, QSize(to.x() - from.x(), to.y() - from.y())) & QRect({}, GetPage().nativeSize));
    if (IsScrollable() && !m_frameScrolls.isActive() && !rect().adjusted(2, 2, -2, -2).contains(position.toPoint()))
        m_frameScrolls.start(FrameScrollsMs, this);
}

// At the edge the picture comes to the mouse.
void CImageViewWnd::ScrollWhileFraming()
{
    const QPoint at = mapFromGlobal(QCursor::pos());
    const auto step = [](int position, int length) {
        return position < 2 ? -length / 40 : position >= length - 2 ? length / 40 : 0;
    };
    const QPoint delta(step(at.x(), width()), step(at.y(), height()));
    if (!m_isFraming || delta.isNull())
        return m_frameScrolls.stop();
    ScrollBy(delta * devicePixelRatioF());
    DrawFrameTo(at);
}

void CImageViewWnd::FinishFrame()
{
    m_frameScrolls.stop();
    const QSizeF size = QSizeF(m_selection.size()) * GetZoom();
    if (m_selection.isEmpty() || std::max(size.width(), size.height()) < LeastFrame)
        ClearSelection();
    else if (m_zoomsToFrame)
        ZoomToSelection();
}

void CImageViewWnd::paintEvent(QPaintEvent* event)
{
    ImageView::paintEvent(event);
    QPainter painter(this);
    if (!m_selection.isEmpty()) {
        const QRectF frame = ToWidget(m_selection);
        QPainterPath others;
        others.addRect(ToWidget(QRectF({}, QSizeF(GetPage().nativeSize))) & QRectF(rect()));
        others.addRect(frame & QRectF(rect()));
        painter.fillPath(others, QColor(0, 0, 0, 110));
        painter.setPen(QPen(Look::Accent(), 1.5));
        painter.drawRect(frame);
    }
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
