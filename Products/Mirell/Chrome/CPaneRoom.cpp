#include "Products/Mirell/Chrome/CPaneRoom.h"

#include "Products/Mirell/Chrome/CTabbedMiniFrames.h"

#include <QDockWidget>
#include <QLayout>
#include <QMainWindow>
#include <QPointer>
#include <QStyle>
#include <QTimer>

#include <functional>
#include <numeric>

namespace {

int LeastHeight(const QList<QDockWidget*>& tabs)
{
    int height = 0;
    for (const QDockWidget* const pane : tabs)
        height = std::max({height, pane->minimumHeight(), pane->minimumSizeHint().height()});
    return height;
}

int LeastHeightOf(const QList<QList<QDockWidget*>>& column)
{
    return std::transform_reduce(column.begin(), column.end(), 0, std::plus(), LeastHeight);
}

bool IsSeen(const QDockWidget* pane)
{
    return !pane->visibleRegion().isEmpty();
}

} // namespace

void CPaneRoom::Arrange(QDockWidget* opened)
{
    if (!m_frame.isVisible())
        return;
    if (CTabbedMiniFrames::IsQtAtWork(m_frame)) {
        QTimer::singleShot(50, &m_frame, [this, waiting = QPointer<QDockWidget>(opened)] { Arrange(waiting); });
        return;
    }
    const auto isTooHigh = [this] { return GetHeightWith({}) > m_frame.height(); };
    // No more often than there are panes: a window that allows no tabs keeps them as they are.
    for (qsizetype left = m_frame.findChildren<QDockWidget*>(Qt::FindDirectChildrenOnly).size();
         left > 0 && isTooHigh(); --left)
        if (!Join(opened))
            return;
    for (qsizetype i = m_joined.size(); i-- > 0 && m_frame.height() != m_fullHeight;)
        if (Separate(m_joined[i])) {
            QDockWidget* const first = Find(m_joined.takeAt(i)[2]);
            if (!isTooHigh())
                continue;
            m_fullHeight = m_frame.height();
            return Arrange(first);
        }
}

QDockWidget* CPaneRoom::Find(const QString& name) const
{
    return name.isEmpty() ? nullptr : m_frame.findChild<QDockWidget*>(name, Qt::FindDirectChildrenOnly);
}

QList<CPaneRoom::Tabs> CPaneRoom::GetColumn(Qt::DockWidgetArea side) const
{
    QList<Tabs> column;
    for (QDockWidget* const pane : m_frame.findChildren<QDockWidget*>(Qt::FindDirectChildrenOnly))
        if (!pane->isHidden() && !pane->isFloating() && m_frame.dockWidgetArea(pane) == side
            && std::ranges::none_of(column, [pane](const Tabs& tabs) { return tabs.contains(pane); }))
            column.append(Tabs{pane} + m_frame.tabifiedDockWidgets(pane));
    std::ranges::stable_sort(column, std::greater(), LeastHeight);
    return column;
}

int CPaneRoom::GetHeightWith(const Tabs& more) const
{
    const int least = m_frame.layout()->minimumSize().height();
    if (more.isEmpty())
        return least;
    const int left = LeastHeightOf(GetColumn(Qt::LeftDockWidgetArea)),
              right = LeastHeightOf(GetColumn(Qt::RightDockWidgetArea));
    const Qt::DockWidgetArea side = m_frame.dockWidgetArea(more.front());
    const int here = side == Qt::LeftDockWidgetArea ? left
        : side == Qt::RightDockWidgetArea           ? right
                                                    : std::max(left, right);
    return least - std::max(left, right) + here + LeastHeight(more)
        + m_frame.style()->pixelMetric(QStyle::PM_DockWidgetSeparatorExtent);
}

bool CPaneRoom::Join(QDockWidget* opened)
{
    const auto top = [](const Tabs& tabs) {
        const auto seen = std::ranges::find_if(tabs, IsSeen);
        return (seen == tabs.end() ? tabs.front() : *seen)->y();
    };
    const QList<Tabs> left = GetColumn(Qt::LeftDockWidgetArea), right = GetColumn(Qt::RightDockWidgetArea);
    // Joining panes of the lower column would win nothing, and cost people their order.
    QList<Tabs> column = LeastHeightOf(left) >= LeastHeightOf(right) ? left : right;
    for (const auto across : {Qt::BottomDockWidgetArea, Qt::TopDockWidgetArea})
        if (column.size() < 2) {
            column = GetColumn(across);
            if (const auto isBeside = [&](const Tabs& tabs) { return top(tabs) == top(column[0]); };
                std::ranges::all_of(column, isBeside))
                column.clear();
        }
    if (column.size() < 2)
        return false;
    // The new one joins the highest; if it is that itself, the one that has its place for itself does.
    auto joins
        = std::find_if(column.begin() + 1, column.end(), [opened](const Tabs& tabs) { return tabs.contains(opened); });
    if (joins == column.end())
        joins = std::min_element(column.begin() + 1, column.end(),
            [](const Tabs& one, const Tabs& other) { return one.size() < other.size(); });

    const Tabs *above = nullptr, *below = nullptr;
    for (const Tabs& tabs : column)
        if (const int y = top(tabs); y < top(*joins) && (!above || y > top(*above)))
            above = &tabs;
        else if (y > top(*joins) && (!below || y < top(*below)))
            below = &tabs;
    QStringList names{
        above ? above->front()->objectName() : QString(), below ? below->front()->objectName() : QString()};
    for (const QDockWidget* const pane : *joins)
        names << pane->objectName();
    m_joined << names;

    const auto front = std::ranges::find_if(column[0], IsSeen);
    for (QDockWidget* const pane : *joins)
        m_frame.tabifyDockWidget(column[0].front(), pane);
    (front == column[0].end() ? column[0].front() : *front)->raise();
    return true;
}

// True: they wait no more, because they have their place again, or people gave them another one.
bool CPaneRoom::Separate(const QStringList& joined)
{
    Tabs panes;
    for (const QString& name : joined.mid(2))
        if (QDockWidget* const pane = Find(name); pane && !pane->isHidden() && !pane->isFloating())
            panes << pane;
    if (panes.isEmpty())
        return false; // closed: its place is still among the tabs
    const Tabs tabs = m_frame.tabifiedDockWidgets(panes.front());
    if (std::ranges::all_of(tabs, [&](QDockWidget* pane) { return panes.contains(pane); }))
        return true;
    if (GetHeightWith(panes) > m_frame.height())
        return false;

    const Qt::DockWidgetArea side = m_frame.dockWidgetArea(panes.front());
    m_frame.addDockWidget(side, panes.front()); // at the end
    const auto isAlone = [&](QDockWidget* pane) {
        return pane && !pane->isHidden() && !pane->isFloating() && m_frame.dockWidgetArea(pane) == side
            && m_frame.tabifiedDockWidgets(pane).isEmpty();
    };
    if (QDockWidget* const above = Find(joined[0]); isAlone(above)) {
        m_frame.splitDockWidget(above, panes.front(), Qt::Vertical);
    } else if (QDockWidget* const below = Find(joined[1]); joined[0].isEmpty() && isAlone(below)) {
        m_frame.splitDockWidget(below, panes.front(), Qt::Vertical);
        m_frame.splitDockWidget(panes.front(), below, Qt::Vertical);
    }
    for (QDockWidget* const pane : panes.mid(1))
        m_frame.tabifyDockWidget(panes.front(), pane);
    return true;
}
