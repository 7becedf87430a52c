#include "Common/ThemeLib/List/ListScroller.h"

#include "Common/ThemeLib/List/ListLayout.h"

#include <QAbstractScrollArea>
#include <QScrollBar>
#include <QWheelEvent>

namespace {

constexpr int s_glideMs = 160, s_flingMs = 900;
constexpr int s_dragEdge = 32;    // something that is dragged this near an edge scrolls the list
constexpr int s_dragRestMs = 300; // after a while: it may just be on its way in or out
constexpr int s_dragStepMs = 15;

} // namespace

ListScroller::ListScroller(QAbstractScrollArea& area, const ListLayout& layout)
    : m_area(area)
    , m_layout(layout)
{
    m_glide.setEasingCurve(QEasingCurve::OutCubic);
    QObject::connect(&m_glide, &QVariantAnimation::valueChanged, [this](const QVariant& value) {
        if (IsGliding())
            MainBar()->setValue(value.toInt());
    });
    QObject::connect(&m_dragScroll, &QTimer::timeout, [this] { // the nearer the edge, the faster
        MainBar()->setValue(MainBar()->value() + m_dragDepth);
        m_dragScroll.setInterval(s_dragStepMs);
    });
}

QScrollBar* ListScroller::MainBar() const
{
    return m_layout.IsHorizontal() ? m_area.horizontalScrollBar() : m_area.verticalScrollBar();
}

int ListScroller::Along(QPoint point) const
{
    return m_layout.IsHorizontal() ? point.x() : point.y();
}

int ListScroller::ViewLength() const
{
    return Along({m_area.viewport()->width(), m_area.viewport()->height()});
}

QPoint ListScroller::Origin() const
{
    return {m_area.horizontalScrollBar()->value(), m_area.verticalScrollBar()->value()};
}

int ListScroller::Position() const
{
    return IsGliding() ? m_glide.endValue().toInt() : MainBar()->value();
}

void ListScroller::FitToContent()
{
    const QSize view = m_area.viewport()->size(), content = m_layout.ContentSize(), cell = m_layout.cell;
    const bool wide
        = m_layout.IsHorizontal() || m_layout.mode == ListMode::Details || m_layout.mode == ListMode::TallDetails;
    QScrollBar *down = m_area.verticalScrollBar(), *across = m_area.horizontalScrollBar();
    down->setRange(0, m_layout.IsHorizontal() ? 0 : std::max(0, content.height() - view.height()));
    down->setPageStep(view.height());
    down->setSingleStep(cell.height() > 60 ? std::min(cell.height(), view.height() / 2 + 1) : 3 * cell.height());
    across->setRange(0, wide ? std::max(0, content.width() - view.width()) : 0);
    across->setPageStep(view.width());
    across->setSingleStep(m_layout.IsHorizontal() ? cell.width() : 30);
}

void ListScroller::Glide(int from, int to, int durationMs)
{
    m_glide.stop();
    m_glide.setDuration(durationMs);
    m_glide.setStartValue(from);
    m_glide.setEndValue(to);
    m_glide.start();
}

void ListScroller::ScrollTo(int position, bool smooth)
{
    QScrollBar* bar = MainBar();
    position = std::clamp(position, bar->minimum(), bar->maximum());
    m_glide.stop();
    if (!smooth || !m_area.isVisible() || std::abs(position - bar->value()) < 8)
        return bar->setValue(position);
    // Over a long way only its end is shown: the rows between would be a blur.
    const int longest = 2 * bar->pageStep();
    Glide(std::clamp(bar->value(), position - longest, position + longest), position, s_glideMs);
}

void ListScroller::ScrollBy(QPoint distance)
{
    m_glide.stop();
    const QPoint to = Origin() + distance;
    m_area.horizontalScrollBar()->setValue(to.x());
    m_area.verticalScrollBar()->setValue(to.y());
}

// The glide begins three times as fast as it is on average, and so at the speed of the finger.
void ListScroller::Fling(QPointF pixelsPerSecond)
{
    const QScrollBar* bar = MainBar();
    const int distance = Along((pixelsPerSecond * s_flingMs / 3000).toPoint());
    Glide(bar->value(), std::clamp(bar->value() + distance, bar->minimum(), bar->maximum()), s_flingMs);
}

void ListScroller::ScrollIntoView(int row)
{
    const QRect rect = m_layout.RectOf(row);
    if (rect.isEmpty())
        return;
    const int first = Along(rect.topLeft()), end = Along(rect.bottomRight()) + 1;
    // With the first line its heading comes into view, too.
    if (!m_layout.IsHorizontal() && first <= m_layout.top + m_layout.headerHeight)
        ScrollTo(0, true);
    else if (first < Position() || end - first > ViewLength())
        ScrollTo(first, true);
    else if (end > Position() + ViewLength())
        ScrollTo(end - ViewLength(), true);
}

void ListScroller::PlaceAt(int row, QPoint place, bool smooth)
{
    if (const QRect rect = m_layout.RectOf(row); !rect.isEmpty())
        ScrollTo(Along(rect.topLeft() - place), smooth);
}

void ListScroller::ScrollToNextGroup(int direction)
{
    if (!m_layout.IsGrouped() || m_layout.IsHorizontal())
        return;
    const int position = std::max(Position(), m_layout.top); // above the first heading is no row
    int group
        = m_layout.Locate(m_layout.NearestRow({0, position, m_layout.ContentSize().width(), 1}, {0, position})).group;
    if (group < 0)
        return;
    // Back goes first to the top of the group that the view stands in.
    if (direction > 0 || m_layout.RectOf(m_layout.RowOf({group, -1})).top() >= position)
        group += direction;
    PlaceAt(m_layout.RowOf({group, -1}), {}, true);
}

void ListScroller::TakeWheel(const QWheelEvent& event)
{
    const auto either = [](QPoint delta) { return delta.y() != 0 ? delta.y() : delta.x(); };
    const QPoint angle = event.modifiers() & Qt::ShiftModifier ? event.angleDelta().transposed() : event.angleDelta();
    if (std::abs(angle.x()) > std::abs(angle.y()) && !m_layout.IsHorizontal())
        m_area.horizontalScrollBar()->setValue(Origin().x() - angle.x());
    else if (!event.pixelDelta().isNull()) // a touch pad glides by itself
        ScrollTo(MainBar()->value() - either(event.pixelDelta()), false);
    else
        ScrollTo(Position() - qRound(either(angle) / 120. * MainBar()->singleStep()), true);
}

void ListScroller::SetDragPointer(std::optional<QPoint> point)
{
    const int at = Along(point.value_or(QPoint()));
    m_dragDepth = !point ? 0 : at < s_dragEdge ? at - s_dragEdge : std::max(0, at - (ViewLength() - s_dragEdge));
    if (m_dragDepth == 0)
        m_dragScroll.stop();
    else if (!m_dragScroll.isActive())
        m_dragScroll.start(s_dragRestMs);
}
