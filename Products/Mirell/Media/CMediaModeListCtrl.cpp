#include "Products/Mirell/Media/CMediaModeListCtrl.h"

#include "Common/ThemeLib/Look.h"
#include "Products/Mirell/Player/CPlugInView.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QKeyEvent>
#include <QPainter>
#include <QScrollBar>

namespace {

constexpr int s_gap = 2; // around each picture
constexpr int s_narrowest = 28, s_widest = 4000;
constexpr int s_headerHeight = 40;
constexpr int s_clickMs = 150; // it may become a double click
constexpr double s_awayOpacity = 0.35;

bool IsAway(const IDirEntry& entry)
{
    return entry.IsOrphan() || entry.IsOnUnmountedVolume();
}

} // namespace

CMediaModeListCtrl::CMediaModeListCtrl(CMediaModeListController& controller, QWidget* parent)
    : CAdvancedFileListCtrl(controller, parent)
    , m_controller(controller)
{
    setObjectName(QStringLiteral("MediaList"));
    connect(this, &GroupingListView::FocusRowChanged, this, [this] {
        m_isFocusAhead = true;
        if (ShowsOnePicture())
            m_settling.start(0, this);
    });
    connect(this, &GroupingListView::ContentReplaced, this, [this] {
        m_topBefore.first = -1;
        if (ShowsOnePicture())
            m_settling.start(0, this);
    });
    ApplyViewMode();
}

// ---- Rows and pages

void CMediaModeListCtrl::ApplyViewMode()
{
    StopPlayback();
    const bool one = m_controller.ShowsOnePicture();
    if (one && !ShowsOnePicture()) {
        const auto [first, last] = GetVisibleRows();
        m_topBefore = {first, GetRowRect(first).topLeft()};
        if (GetFocusRow() < first || GetFocusRow() > last)
            SetSelection({FindNeighbour(first - 1, 1)}, FindNeighbour(first - 1, 1));
    }
    const int height = m_controller.GetThumbnailWidth();
    if (one != ShowsOnePicture() || Layout().headerHeight != (one ? 0 : s_headerHeight))
        SetMetrics({.headerHeight = one ? 0 : s_headerHeight, .inset = one ? 0 : Look::Step, .hasNavigation = !one});
    if (one)
        ShowAs(ListMode::Rows, {height, viewport()->height()});
    else
        ShowAs(ListMode::Flow, {height, height});
    m_isFocusAhead = true;
    Settle();
}

int CMediaModeListCtrl::GetFlowItemWidth(int row) const
{
    const int height = Layout().cell.height();
    const float shape = m_controller.GetShape(row);
    return shape > 0 ? std::clamp(qRound(shape * static_cast<float>(height)), s_narrowest, s_widest) : height;
}

void CMediaModeListCtrl::ToggleOnePicture()
{
    const int row = GetFocusRow();
    if (!ShowsOnePicture()) {
        if (!Layout().Locate(row).IsItem())
            return;
        m_controller.ShowOnePicture(true);
        return Play(row);
    }
    m_controller.ShowOnePicture(false);
    PlaceRowAt(m_topBefore.first, m_topBefore.second);
    ScrollRowIntoView(row);
}

void CMediaModeListCtrl::resizeEvent(QResizeEvent* event)
{
    CAdvancedFileListCtrl::resizeEvent(event);
    if (ShowsOnePicture() && Layout().cell.height() != viewport()->height()) {
        ShowAs(ListMode::Rows, {Layout().cell.width(), viewport()->height()});
        PlaceRowAt(GetFocusRow(), {});
    }
}

int CMediaModeListCtrl::FindNeighbour(int row, int direction) const
{
    for (int next = row + direction; next >= 0 && next < RowCount(); next += direction)
        if (Layout().Locate(next).IsItem() && Layout().IsShown(next))
            return next;
    return row;
}

void CMediaModeListCtrl::TurnPages(int count)
{
    int row = GetFocusRow();
    for (int i = 0; i < std::abs(count); ++i)
        row = FindNeighbour(row, count > 0 ? 1 : -1);
    if (row != GetFocusRow())
        SetSelection({row}, row);
}

void CMediaModeListCtrl::scrollContentsBy(int dx, int dy)
{
    CAdvancedFileListCtrl::scrollContentsBy(dx, dy);
    if (ShowsOnePicture())
        m_settling.start(0, this);
    else
        StopPlayback();
}

// Keys and clicks move the focus, which the view follows; the scroll bar moves the view, which the focus follows.
void CMediaModeListCtrl::Settle()
{
    m_settling.stop();
    if (!ShowsOnePicture())
        return;
    if (!std::exchange(m_isFocusAhead, false))
        if (const int seen = HitTest(viewport()->rect().center());
            seen != GetFocusRow() && Layout().Locate(seen).IsItem()) {
            SetSelection({seen}, seen);
            m_isFocusAhead = false;
        }
    if (!verticalScrollBar()->isSliderDown())
        PlaceRowAt(GetFocusRow(), {});
    if (m_player && m_player->GetEntry() && m_player->GetEntry() != m_controller.GetFocusedItem())
        StopPlayback();
}

void CMediaModeListCtrl::timerEvent(QTimerEvent* event)
{
    if (event->timerId() == m_settling.timerId())
        return Settle();
    if (event->timerId() != m_clicked.timerId())
        return CAdvancedFileListCtrl::timerEvent(event);
    m_clicked.stop();
    Play(GetFocusRow());
}

int CMediaModeListCtrl::GetFirstVisibleGroup() const
{
    return Layout().Locate(GetVisibleRows().first).group;
}

void CMediaModeListCtrl::GoToGroup(int group)
{
    if (!ShowsOnePicture())
        return PlaceRowAt(Layout().RowOf({group, -1}), {});
    const int first = Layout().RowOf({group, 0});
    SetSelection({first}, first);
}

// ---- Films

void CMediaModeListCtrl::Play(int row)
{
    const DirEntryRefCountPtr entry = m_controller.GetEntry(row);
    if (!ShowsOnePicture() || !entry || !entry->IsMedia() || IsAway(*entry))
        return;
    if (!m_player)
        m_player = new CPlugInView(*m_controller.GetBrowser().GetOptions(), PlayerPlace::Window, viewport());
    if (!m_player->CanShow(entry))
        return;
    m_player->ShowEntry(entry);
    m_player->SetPlaying(true);
    viewport()->update(); // without the mark
}

void CMediaModeListCtrl::StopPlayback()
{
    m_clicked.stop();
    if (m_player && m_player->GetEntry()) {
        m_player->Close();
        viewport()->update();
    }
}

// ---- Mouse and keys

bool CMediaModeListCtrl::HitsItem(int row, QPoint point) const
{
    return GetRowRect(row).contains(point);
}

void CMediaModeListCtrl::mouseReleaseEvent(QMouseEvent* event)
{
    CAdvancedFileListCtrl::mouseReleaseEvent(event);
    const bool plays = m_player && m_player->GetEntry();
    if (event->button() == Qt::LeftButton && event->modifiers() == Qt::NoModifier && ShowsOnePicture() && !plays)
        m_clicked.start(s_clickMs, this);
}

void CMediaModeListCtrl::mouseDoubleClickEvent(QMouseEvent* event)
{
    m_clicked.stop();
    CAdvancedFileListCtrl::mouseDoubleClickEvent(event);
}

void CMediaModeListCtrl::wheelEvent(QWheelEvent* event)
{
    if (!ShowsOnePicture() || event->modifiers() & Qt::ControlModifier)
        return CAdvancedFileListCtrl::wheelEvent(event);
    m_wheelAngle += event->angleDelta().y(); // touch pads send parts of a notch
    TurnPages(-m_wheelAngle / QWheelEvent::DefaultDeltasPerStep);
    m_wheelAngle %= QWheelEvent::DefaultDeltasPerStep;
}

bool CMediaModeListCtrl::event(QEvent* event)
{
    if (event->type() == QEvent::ShortcutOverride && m_player && m_player->GetEntry()
        && m_player->TakeKey(*static_cast<QKeyEvent*>(event), true)) {
        event->accept();
        return true;
    }
    return CAdvancedFileListCtrl::event(event);
}

void CMediaModeListCtrl::keyPressEvent(QKeyEvent* event)
{
    if (m_player && m_player->GetEntry() && m_player->TakeKey(*event))
        return;
    if (ShowsOnePicture() && event->key() == Qt::Key_Escape)
        return ToggleOnePicture();
    CAdvancedFileListCtrl::keyPressEvent(event);
}

// ---- Painting

void CMediaModeListCtrl::DrawItem(QPainter& painter, const QRect& rect, int row, ListRowState state)
{
    const DirEntryRefCountPtr entry = m_controller.GetEntry(row);
    if (!entry)
        return;
    if (ShowsOnePicture())
        return DrawPage(painter, rect, row);

    const QRect place = rect.adjusted(s_gap, s_gap, -s_gap, -s_gap);
    const QImage picture = m_controller.FindThumbnail(entry);
    const bool isAway = IsAway(*entry);
    painter.setOpacity(isAway ? s_awayOpacity : 1);
    if (picture.isNull()) {
        DrawPlaceholder(painter, place, row);
    } else { // it fills the place; what is too much is cut off on both sides
        QRectF part(QPointF(), QSizeF(place.size()).scaled(picture.size(), Qt::KeepAspectRatio));
        part.moveCenter(QRectF(picture.rect()).center());
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.drawImage(place, picture, part);
    }
    painter.setOpacity(1);
    if (entry->IsMedia() && !picture.isNull())
        DrawPlayMark(painter, place, std::min(place.height() / 3, place.width() - 4));
    if (isAway)
        TintedIcon(QStringLiteral("plug"), Look::Text())
            .paint(&painter, {place.left() + Look::Step, place.top() + Look::Step, 14, 14});

    if (state.selected) {
        const QColor accent = state.listHasFocus ? Look::Accent() : Look::Dim();
        painter.setPen(QPen(accent, 3, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
        painter.setBrush(Qt::NoBrush);
        painter.drawRect(place.adjusted(1, 1, -2, -2));
        const QRect badge(place.right() - 20, place.bottom() - 20, 18, 18);
        Look::Box(painter, badge, accent, {}, 9);
        TintedIcon(QStringLiteral("check-lg"), Look::OnAccent()).paint(&painter, badge.adjusted(3, 3, -3, -3));
    } else if (state.hot || state.focused) {
        Look::Box(painter, place, {}, state.focused ? Look::Accent() : Look::Track(), 0);
    }
}

void CMediaModeListCtrl::DrawPage(QPainter& painter, const QRect& rect, int row) const
{
    const DirEntryRefCountPtr entry = m_controller.GetEntry(row);
    const QImage picture = m_controller.FindThumbnail(entry);
    if (picture.isNull())
        return DrawPlaceholder(painter, rect, row);
    const QSizeF own = QSizeF(picture.size()) / devicePixelRatioF();
    const QSize original(entry->GetWidth().value_or(0), entry->GetHeight().value_or(0));
    const bool isSmall = !original.isEmpty() && original.width() < rect.width() && original.height() < rect.height();
    QSizeF fitted = QSizeF(own).scaled(
        isSmall ? QSizeF(original) / devicePixelRatioF() : QSizeF(rect.size()), Qt::KeepAspectRatio);
    if (std::abs(fitted.width() - own.width()) < 1.5 && std::abs(fitted.height() - own.height()) < 1.5)
        fitted = own; // it was made for this page
    QRect place(QPoint(), fitted.toSize());
    place.moveCenter(rect.center());
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.setOpacity(IsAway(*entry) ? s_awayOpacity : 1);
    painter.drawImage(place, picture);
    painter.setOpacity(1);
    if (entry->IsMedia() && !(m_player && m_player->GetEntry()))
        DrawPlayMark(painter, place, std::min({place.width() / 2, place.height() / 2, 96}));
}

void CMediaModeListCtrl::DrawPlaceholder(QPainter& painter, const QRect& rect, int row) const
{
    painter.fillRect(rect, Look::Bar());
    const ThumbnailFacts facts = m_controller.GetThumbnailFacts(Layout().Locate(row));
    if (facts.isAwaited)
        return;
    const int side = std::min({rect.width() / 2, rect.height() / 3, 64});
    QRect icon(0, 0, side, side);
    icon.moveCenter(rect.center());
    TintedIcon(facts.icon, Look::Track()).paint(&painter, icon);
}

void CMediaModeListCtrl::DrawPlayMark(QPainter& painter, const QRect& picture, int side) const
{
    if (side <= 4)
        return;
    QRect mark(0, 0, side, side);
    mark.moveCenter(picture.center());
    Look::Box(painter, mark, QColor(0, 0, 0, 120), {}, side / 2.);
    const int inset = side / 4;
    TintedIcon(QStringLiteral("play-fill"), Qt::white).paint(&painter, mark.adjusted(inset, inset, -inset, -inset));
}
