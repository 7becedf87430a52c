#include "Products/Mirell/PictureView/CImageViewWnd.h"

#include "Common/ThemeLib/Look.h"

#include <QApplication>
#include <QPainter>
#include <QWheelEvent>

using orv::ZoomMode;

namespace {

constexpr int PointerRestsMs = 1000;
constexpr int PeekFromMs = 500;   // a button that is held longer takes its zoom away with it
constexpr int ClickGuardMs = 300; // a click that comes with the window was meant for the one before
constexpr int RightDragFrom = 10, SwipeFrom = 100;

} // namespace

CImageViewWnd::CImageViewWnd(QWidget* parent)
    : ImageView(parent)
{
    setFocusPolicy(Qt::StrongFocus);
    m_sinceShown.start();
    connect(this, &ImageView::Clicked, this, &CImageViewWnd::OnClicked);
    connect(this, &ImageView::PageChanged, this, &CImageViewWnd::ForgetOldSelection);
}

void CImageViewWnd::SetTool(ViewTool tool)
{
    const bool isOther = std::exchange(m_tool, tool) != tool;
    setCursor(GetPointer(mapFromGlobal(QCursor::pos())));
    if (isOther)
        Q_EMIT ToolChanged();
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

void CImageViewWnd::ShowMagnifier(const std::optional<orv::MagnifierSettings>& glass)
{
    if (!glass) {
        delete std::exchange(m_glass, nullptr);
        return;
    }
    if (!m_glass)
        m_glass = new orv::MagnifyWindow(*this, orv::MagnifyWindow::Kind::Floating, this);
    m_glass->SetSettings(*glass);
}

// ---- Zooming by clicks

bool CImageViewWnd::MayClickZoom() const
{
    return m_clickZooms && m_tool == ViewTool::Scroll && !m_isPlayable && !GetPage().nativeSize.isEmpty()
        && GetSelection().isEmpty() && m_sinceShown.hasExpired(ClickGuardMs);
}

void CImageViewWnd::ZoomToActualSizeAt(QPointF position)
{
    m_beforeClickZoom = {GetZoomMode(), GetZoom()};
    SetZoom(1, position);
    SetZoomMode(ZoomMode::ActualSize);
}

void CImageViewWnd::UndoClickZoom()
{
    if (const auto before = std::exchange(m_beforeClickZoom, {}); before && GetZoomMode() == ZoomMode::ActualSize)
        Restore(*before);
}

void CImageViewWnd::Restore(Zoom zoom)
{
    zoom.mode == ZoomMode::Locked ? SetZoom(zoom.factor) : SetZoomMode(zoom.mode);
}

void CImageViewWnd::OnClicked(QPointF position)
{
    if (m_drag == Drag::Peek)
        return;
    if (m_isPlayable)
        Q_EMIT PlayRequested();
    else if (!GetSelection().isEmpty())
        IsInSelection(position) ? ZoomToSelection() : ClearSelection();
    else if (m_tool == ViewTool::Zoom) { // the point comes to the middle
        Q_EMIT ZoomStepped(1, position);
        ScrollBy(((position - QRectF(rect()).center()) * devicePixelRatioF()).toPoint());
    } else if (!MayClickZoom())
        return;
    else if (GetZoom() < 1)
        ZoomToActualSizeAt(position);
    else if (m_beforeClickZoom && GetZoomMode() == ZoomMode::ActualSize)
        UndoClickZoom();
    else if (IsScrollable())
        SetZoomMode(ZoomMode::FitWindow);
}

// ---- The mouse

Qt::CursorShape CImageViewWnd::GetPointer(QPointF position) const
{
    if (m_glass)
        return Qt::BlankCursor;
    if (IsPanning() || !HasImage() || m_isPlayable)
        return ImageView::GetPointer(position);
    if (const Qt::Edges handle = HitHandle(position))
        return orv::CViewSelection::PointerFor(handle);
    if (m_zoomsToFrame || QApplication::keyboardModifiers() & Qt::ShiftModifier)
        return Qt::CrossCursor;
    if (IsInSelection(position) || m_tool == ViewTool::Zoom)
        return Qt::PointingHandCursor;
    return m_tool == ViewTool::Select ? Qt::CrossCursor : ImageView::GetPointer(position);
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
    m_pressedAt = event->position();
    m_sincePress.start();
    if (event->button() == Qt::MiddleButton || event->buttons() == (Qt::LeftButton | Qt::RightButton)) {
        if (std::exchange(m_drag, Drag::Finished) == Drag::Peek)
            UndoClickZoom();
        EndPanning();
        Q_EMIT FullScreenRequested();
    } else if (event->button() == Qt::BackButton || event->button() == Qt::ForwardButton)
        Q_EMIT Stepped(event->button() == Qt::ForwardButton ? 1 : -1);
    else if (event->button() == Qt::RightButton)
        m_drag = Drag::MayMenu;
    else if (event->button() == Qt::LeftButton)
        PressLeft(*event);
}

void CImageViewWnd::PressLeft(QMouseEvent& event)
{
    m_drag = Drag::None;
    m_atPress = {GetZoomMode(), GetZoom()};
    const bool canFrame = !GetPage().nativeSize.isEmpty() && !m_isPlayable;
    const bool wantsFrame = m_zoomsToFrame || m_tool == ViewTool::Select || event.modifiers() & Qt::ShiftModifier;
    const bool isStill = m_tool == ViewTool::Scroll && !IsScrollable(); // a drag has nothing to pan
    if (const Qt::Edges handle = HitHandle(m_pressedAt)) {
        m_drag = Drag::Frame;
        m_selection.BeginChange(handle);
    } else if (isStill && !wantsFrame && event.deviceType() == QInputDevice::DeviceType::TouchScreen)
        m_drag = Drag::Swipe;
    else if (isStill && !wantsFrame && MayClickZoom() && GetZoom() != 1) {
        m_drag = Drag::Peek;
        ZoomToActualSizeAt(m_pressedAt);
        ImageView::mousePressEvent(&event);
    } else if (canFrame && (wantsFrame || isStill))
        m_drag = Drag::MayFrame;
    else
        ImageView::mousePressEvent(&event);
}

void CImageViewWnd::mouseMoveEvent(QMouseEvent* event)
{
    if (m_hidesPointer)
        m_pointerRests.start(PointerRestsMs, this);
    Q_EMIT PointerMoved(event->position());
    if (!event->buttons()) // its release went elsewhere: into a drag, or to another window
        m_drag = Drag::None;
    if (m_drag == Drag::MayFrame || m_drag == Drag::Frame)
        DrawFrameTo(event->position());
    else if (m_drag == Drag::MayMenu)
        MoveRight(event->position());
    else if (m_drag != Drag::Swipe && m_drag != Drag::Finished)
        ImageView::mouseMoveEvent(event);
}

void CImageViewWnd::MoveRight(QPointF position)
{
    const QPointF moved = position - m_pressedAt;
    if (std::max(std::abs(moved.x()), std::abs(moved.y())) < RightDragFrom)
        return;
    if (m_tool != ViewTool::Scroll) {
        m_drag = Drag::RightPan;
        StartPanning(m_pressedAt);
    } else if (HasImage()) {
        m_drag = Drag::Finished;
        Q_EMIT DragRequested();
    }
}

void CImageViewWnd::mouseReleaseEvent(QMouseEvent* event)
{
    const double across = event->position().x() - m_pressedAt.x();
    switch (m_drag) {
    case Drag::None:
        ImageView::mouseReleaseEvent(event);
        break;
    case Drag::Peek:
        ImageView::mouseReleaseEvent(event);
        if (m_sincePress.hasExpired(PeekFromMs))
            UndoClickZoom();
        break;
    case Drag::Swipe:
        std::abs(across) < SwipeFrom ? OnClicked(event->position()) : Stepped(across < 0 ? 1 : -1);
        break;
    case Drag::MayFrame:
        Q_EMIT Clicked(event->position());
        break;
    case Drag::Frame:
        FinishFrame();
        break;
    case Drag::MayMenu:
        ReleaseRight(*event);
        break;
    case Drag::RightPan:
    case Drag::Finished:
        EndPanning();
        break;
    }
    m_drag = event->buttons() ? Drag::Finished : Drag::None;
}

void CImageViewWnd::ReleaseRight(const QMouseEvent& event)
{
    if (m_tool == ViewTool::Zoom) {
        Q_EMIT ZoomStepped(-1, event.position());
    } else if (parentWidget()) {
        QContextMenuEvent menu(
            QContextMenuEvent::Mouse, mapToParent(event.pos()), event.globalPosition().toPoint(), event.modifiers());
        QApplication::sendEvent(parentWidget(), &menu);
    }
}

// The system asks at the press, when it may still become a drag. The frame is asked at the release.
void CImageViewWnd::contextMenuEvent(QContextMenuEvent* event)
{
    event->setAccepted(event->reason() == QContextMenuEvent::Mouse);
}

void CImageViewWnd::mouseDoubleClickEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton || m_tool == ViewTool::Zoom)
        return mousePressEvent(event);
    m_drag = Drag::Finished;
    if (GetZoom() != m_atPress.factor)
        Restore(m_atPress);
    Q_EMIT LeaveRequested();
}

void CImageViewWnd::showEvent(QShowEvent* event)
{
    ImageView::showEvent(event);
    m_sinceShown.start();
}

void CImageViewWnd::timerEvent(QTimerEvent* event)
{
    if (event->timerId() == m_pointerRests.timerId()) {
        m_pointerRests.stop();
        setCursor(Qt::BlankCursor);
    } else if (event->timerId() == m_frameScrolls.timerId())
        ScrollWhileFraming();
    else
        ImageView::timerEvent(event);
}

// ---- What lies on the picture

void CImageViewWnd::paintEvent(QPaintEvent* event)
{
    ImageView::paintEvent(event);
    QPainter painter(this);
    if (!GetSelection().isEmpty())
        orv::CViewSelection::Paint(painter, ToWidget(GetSelection()), ToWidget(QRect({}, GetPage().nativeSize)));
    if (m_isPlayable && GetPage().HasPixels()) {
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
    if (!GetPage().HasPixels()) { // on a ground of its own: a thumbnail may stand in
        const QRect text = painter.boundingRect(room, Qt::AlignCenter | Qt::TextWordWrap, m_message);
        Look::Box(painter, text.marginsAdded({12, 6, 12, 6}), Look::Canvas(), {}, 6);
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
