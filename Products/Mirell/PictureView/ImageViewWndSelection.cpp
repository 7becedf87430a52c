// The frame that is drawn on the picture of a CImageViewWnd.
#include "Products/Mirell/PictureView/CImageViewWnd.h"

#include <QApplication>
#include <QStyleHints>

namespace {

constexpr int FrameScrollsMs = 30;
constexpr int LeastFrame = 3; // pixels of the screen

} // namespace

bool CImageViewWnd::IsInSelection(QPointF position) const
{
    return !GetSelection().isEmpty() && QRectF(GetSelection()).contains(ToPicture(position));
}

Qt::Edges CImageViewWnd::HitHandle(QPointF position) const
{
    return GetSelection().isEmpty() ? Qt::Edges() : orv::CViewSelection::HitHandle(ToWidget(GetSelection()), position);
}

QRectF CImageViewWnd::ToWidget(const QRectF& part) const
{
    const double scale = devicePixelRatioF();
    return {(part.topLeft() * GetZoom() + GetPictureRect().topLeft()) / scale, part.size() * GetZoom() / scale};
}

void CImageViewWnd::ClearSelection()
{
    if (m_drag == Drag::Frame || m_drag == Drag::MayFrame)
        m_drag = Drag::Finished;
    m_frameScrolls.stop();
    ZoomToNextFrame(false);
    m_selection.Clear();
    update();
    Q_EMIT SelectionChanged();
}

void CImageViewWnd::ForgetOldSelection()
{
    const orv::ViewPage& page = GetPage();
    if (!GetSelection().isEmpty()
        && (!GetImage() || GetImage()->GetSourceName() != m_selectionFile || page.page != m_selectionPage
            || (!page.nativeSize.isEmpty() && page.nativeSize != m_selectionSpace)))
        ClearSelection();
}

void CImageViewWnd::ZoomToSelection()
{
    const QRect part = GetSelection();
    ClearSelection();
    ZoomTo(part);
}

void CImageViewWnd::ZoomToNextFrame(bool on)
{
    m_zoomsToFrame = on;
    setCursor(GetPointer(mapFromGlobal(QCursor::pos())));
}

void CImageViewWnd::DrawFrameTo(QPointF position)
{
    if (m_drag == Drag::MayFrame) {
        // Twice the usual way: a hand that trembles while it clicks draws no frame.
        const QPointF moved = position - m_pressedAt;
        if (std::max(std::abs(moved.x()), std::abs(moved.y())) < 2 * QApplication::styleHints()->startDragDistance())
            return;
        m_drag = Drag::Frame;
        m_selection.BeginNew(ToPicture(m_pressedAt));
        setCursor(Qt::CrossCursor);
    }
    m_selection.DragTo(ToPicture(position), GetPage().nativeSize);
    m_selectionFile = GetImage() ? GetImage()->GetSourceName() : QString();
    m_selectionPage = GetPage().page;
    m_selectionSpace = GetPage().nativeSize;
    update();
    Q_EMIT SelectionChanged();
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
    if (m_drag != Drag::Frame || delta.isNull())
        return m_frameScrolls.stop();
    ScrollBy(delta * devicePixelRatioF());
    DrawFrameTo(at);
}

void CImageViewWnd::FinishFrame()
{
    m_frameScrolls.stop();
    const QSizeF size = QSizeF(GetSelection().size()) * GetZoom();
    if (GetSelection().isEmpty() || std::max(size.width(), size.height()) < LeastFrame)
        ClearSelection();
    else if (m_zoomsToFrame)
        ZoomToSelection();
}
