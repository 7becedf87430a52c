#include "Products/Mirell/Media/CMediaModeGroupCtrl.h"

#include "Common/Catalog/Model/CGroupTable.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QLocale>
#include <QPainter>
#include <QPushButton>

using orv::Str;

namespace {

constexpr int s_rowHeight = 42, s_barHeight = 3, s_margin = 8;
constexpr double s_leastShare = 0.02;

} // namespace

CMediaModeGroupCtrl::CMediaModeGroupCtrl(QWidget* parent)
    : GroupingListView(parent)
{
    setObjectName(QStringLiteral("Timeline"));
    setAccessibleName(Str(41486, "Timeline"));
    SetMetrics({.inset = Look::Step, .hasNavigation = false, .isOnPane = true});
    SetMode(ListMode::Rows, {100, s_rowHeight});
    connect(this, &GroupingListView::FocusRowChanged, this, [this](int row) {
        if (row >= 0 && std::exchange(m_shown, row) != row)
            Q_EMIT GroupChosen(row);
    });
    connect(this, &GroupingListView::Activated, this, &CMediaModeGroupCtrl::GroupChosen);
}

double CMediaModeGroupCtrl::GetShare(int count, int largest)
{
    return largest > 0 ? std::max(s_leastShare, static_cast<double>(count) / largest) : 0;
}

void CMediaModeGroupCtrl::SetListing(const CGroupTable& groups)
{
    m_groups.clear();
    m_largest = 0;
    for (int group = 0; group < groups.GetGroupCount(); ++group) {
        m_groups.push_back({groups.GetGroupName(group), groups.GetGroupEntryCount(group)});
        m_largest = std::max(m_largest, m_groups.back().count);
    }
    m_shown = 0; // the first row has the focus in new content
    SetItemCount(static_cast<int>(m_groups.size()));
}

void CMediaModeGroupCtrl::SelectGroup(int group)
{
    if (group < 0 || group >= RowCount() || (group == m_shown && IsSelected(group)))
        return;
    m_shown = group;
    SetSelection({group}, group);
    ScrollRowIntoView(group);
}

QString CMediaModeGroupCtrl::GetRowText(int row) const
{
    return row >= 0 && static_cast<size_t>(row) < m_groups.size() ? m_groups[static_cast<size_t>(row)].name : QString();
}

void CMediaModeGroupCtrl::DrawItem(QPainter& painter, const QRect& rect, int row, ListRowState state)
{
    const Group& group = m_groups[static_cast<size_t>(row)];
    const QRect box = rect.adjusted(0, 1, 0, -1);
    if (state.selected || state.hot)
        Look::Box(painter, box, state.selected ? Look::Select() : Look::Hover());
    if (state.focused && state.listHasFocus)
        Look::Box(painter, box, {}, Look::Accent());

    const QRect text = box.adjusted(s_margin, Look::Step, -s_margin, -s_barHeight - Look::Step * 2);
    painter.setFont(Look::Small());
    const QString count = QLocale().toString(group.count);
    painter.setPen(state.selected ? Look::SelectText() : Look::Dim());
    painter.drawText(text, Qt::AlignVCenter | Qt::AlignRight, count);
    const int room = text.width() - painter.fontMetrics().horizontalAdvance(count) - s_margin;
    painter.setFont(font());
    painter.setPen(state.selected ? Look::SelectText() : Look::Text());
    painter.drawText(
        text, Qt::AlignVCenter | Qt::AlignLeft, painter.fontMetrics().elidedText(group.name, Qt::ElideMiddle, room));

    const QRectF bar(
        text.left(), text.bottom() + Look::Step, text.width() * GetShare(group.count, m_largest), s_barHeight);
    Look::Box(painter, bar, state.selected ? Look::Accent() : Look::Track(), {}, s_barHeight / 2.);
}

// ---- The pane's content

CMediaModeGroupView::CMediaModeGroupView()
    : m_timeline(new CMediaModeGroupCtrl)
{
    QPushButton* const group = PushButton(Str(170000, "Group by month"));
    connect(group, &QPushButton::clicked, this, &CMediaModeGroupView::MonthsWanted);
    addWidget(m_timeline);
    addWidget(EmptyState(QStringLiteral("calendar3"), Str(203, "The list isn't grouped."),
        Str(170001, "Grouped by month, your pictures become a timeline here."), group));
    setFocusProxy(m_timeline);
}

void CMediaModeGroupView::SetListing(const CGroupTable& groups)
{
    setCurrentIndex(groups.IsGrouped() ? 0 : 1);
    m_timeline->SetListing(groups);
}
