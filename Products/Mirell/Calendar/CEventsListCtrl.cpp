#include "Products/Mirell/Calendar/CEventsListCtrl.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Calendar/CCalendarCache.h"
#include "Products/Mirell/Calendar/CCalendarDateInfoCache.h"
#include "Products/Mirell/Calendar/CCalendarPictures.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QContextMenuEvent>
#include <QHelpEvent>
#include <QLocale>
#include <QMenu>
#include <QPainter>
#include <QToolTip>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr int s_picture = 40, s_rowHeight = s_picture + 12, s_gap = 10;

} // namespace

CEventsListCtrl::CEventsListCtrl(const CalendarParts& parts, QWidget* parent)
    : GroupingListView(parent)
    , m_parts(parts)
{
    setObjectName(u"EventsList"_s);
    setAccessibleName(Str(2993, "Events"));
    setFrameShape(NoFrame);
    setAcceptDrops(true);
    SetMetrics({.inset = Look::Step, .hasNavigation = false, .isOnPane = true});
    SetMode(ListMode::Rows, {100, s_rowHeight});
    const auto repaint = [this] { viewport()->update(); };
    connect(&parts.counts, &CCalendarCache::Changed, this, &CEventsListCtrl::Fill);
    connect(&parts.pictures, &CCalendarPictures::Changed, this, repaint);
    connect(&parts.choice, &CCalendarChoice::Changed, this, &CEventsListCtrl::SelectChosen);
    if (parts.days)
        connect(parts.days, &CCalendarDateInfoCache::Changed, this, repaint);
    connect(this, &GroupingListView::SelectionChanged, this, &CEventsListCtrl::ChooseSelected);
    connect(this, &GroupingListView::VisibleRowsChanged, this, &CEventsListCtrl::WantPictures);
    connect(this, &GroupingListView::Activated, this, &CEventsListCtrl::BeginLabelEdit);
}

void CEventsListCtrl::showEvent(QShowEvent* event)
{
    GroupingListView::showEvent(event);
    Fill();
}

void CEventsListCtrl::Fill()
{
    if (!isVisible())
        return;
    std::vector<std::vector<CalendarHour>> months;
    const CCalendarCache& counts = m_parts.counts;
    for (auto date = counts.GetPreviousDate(counts.GetSpan().end); date;) {
        const CalendarHour day = StartOf(CalendarUnit::Day, *date);
        if (months.empty() || StartOf(CalendarUnit::Month, months.back().back()) != StartOf(CalendarUnit::Month, day))
            months.emplace_back();
        months.back().push_back(day);
        date = counts.GetPreviousDate(day);
    }
    if (months == m_months) {
        SelectChosen();       // it may have changed while the list was hidden
        viewport()->update(); // other numbers
        return;
    }
    std::vector<int> sizes, folded;
    for (const auto& month : months) {
        const CalendarHour start = StartOf(CalendarUnit::Month, month.front());
        for (size_t old = 0; old < m_months.size(); ++old)
            if (StartOf(CalendarUnit::Month, m_months[old].front()) == start && !Layout().IsExpanded(int(old)))
                folded.push_back(static_cast<int>(sizes.size()));
        sizes.push_back(static_cast<int>(month.size()));
    }
    const auto edited = GetDay(GetEditedRow()), top = GetDay(GetVisibleRows().first);
    KeepLabelEdit([&] {
        m_months = std::move(months);
        SetGroups(sizes, folded);
        return edited ? FindRow(*edited) : -1;
    });
    SelectChosen();
    if (const int row = top ? FindRow(*top) : -1; row >= 0)
        EnsureVisible(row);
    WantPictures();
}

std::optional<CalendarHour> CEventsListCtrl::GetDay(int row) const
{
    const ListLayout::Position place = Layout().Locate(row);
    return place.IsItem() ? std::optional(m_months[size_t(place.group)][size_t(place.item)]) : std::nullopt;
}

int CEventsListCtrl::FindRow(CalendarHour day) const
{
    for (size_t group = 0; group < m_months.size(); ++group)
        if (const auto found = std::ranges::find(m_months[group], day); found != m_months[group].end())
            return Layout().RowOf({int(group), int(found - m_months[group].begin())});
    return -1;
}

// ---- Selection

void CEventsListCtrl::SelectChosen()
{
    if (!isVisible())
        return;
    std::vector<int> rows;
    for (int row = 0; row < RowCount(); ++row)
        if (const auto day = GetDay(row); day && m_parts.choice.Get().Contains(RangeOf(CalendarUnit::Day, *day)))
            rows.push_back(row);
    if (rows != GetSelectedRows())
        SetSelection(rows, rows.empty() || std::ranges::count(rows, GetFocusRow()) > 0 ? GetFocusRow() : rows[0]);
    m_shownSelection = GetSelectionRevision();
}

void CEventsListCtrl::RevealChosen()
{
    if (const std::vector<int> rows = GetSelectedRows(); !rows.empty()) {
        Unfold(rows[0]);
        ScrollRowIntoView(rows[0]);
    }
}

std::vector<CalendarHour> CEventsListCtrl::GetFoldedMonths() const
{
    std::vector<CalendarHour> folded;
    for (size_t group = 0; group < m_months.size(); ++group)
        if (!Layout().IsExpanded(int(group)))
            folded.push_back(StartOf(CalendarUnit::Month, m_months[group].front()));
    return folded;
}

void CEventsListCtrl::FoldMonths(const std::vector<CalendarHour>& months)
{
    for (size_t group = 0; group < m_months.size(); ++group)
        SetExpanded(int(group), std::ranges::count(months, StartOf(CalendarUnit::Month, m_months[group].front())) == 0);
}

void CEventsListCtrl::ChooseSelected()
{
    if (GetSelectionRevision() == m_shownSelection)
        return;
    m_shownSelection = GetSelectionRevision();
    CalendarRanges chosen;
    std::map<int, size_t> perMonth;
    for (const int row : GetSelectedRows()) {
        chosen.Add(RangeOf(CalendarUnit::Day, *GetDay(row)));
        ++perMonth[Layout().Locate(row).group];
    }
    for (const auto& [month, count] : perMonth)
        if (const auto& days = m_months[size_t(month)];
            count == days.size() && count > 1) // also those without pictures
            chosen.Add(RangeOf(CalendarUnit::Month, days.front()));
    const auto focus = GetDay(GetFocusRow());
    m_parts.choice.Choose(chosen, focus ? *focus : chosen.IsEmpty() ? 0 : chosen.begin()->first);
}

void CEventsListCtrl::WantPictures()
{
    std::vector<CalendarHour> days;
    for (const int views : {0, 1})
        for (const int row : GetRowsInView(views))
            if (const auto day = GetDay(row))
                days.push_back(*day);
    if (isVisible())
        m_parts.pictures.Want(days, QSize(s_picture, s_picture) * devicePixelRatioF());
}

// ---- Drawing

QString CEventsListCtrl::GetRowText(int row) const
{
    const ListLayout::Position place = Layout().Locate(row);
    if (place.group < 0)
        return {};
    const auto day = GetDay(row);
    return DescribeRange(
        day ? RangeOf(CalendarUnit::Day, *day) : RangeOf(CalendarUnit::Month, m_months[size_t(place.group)].front()));
}

void CEventsListCtrl::DrawItem(QPainter& painter, const QRect& rect, int row, ListRowState state)
{
    const CalendarHour day = *GetDay(row);
    const QRect item = rect.adjusted(0, 1, 0, -1);
    if (state.selected || state.hot || state.dropTarget)
        Look::Box(painter, item, state.selected ? Look::Select() : Look::Hover());
    if (state.dropTarget || (state.focused && state.listHasFocus))
        Look::Box(painter, item, {}, Look::Accent());

    QRect place(item.left() + 5, item.center().y() - s_picture / 2, s_picture, s_picture);
    if (const QImage picture = m_parts.pictures.Get(day); !picture.isNull()) {
        QRect fitting({}, picture.size().scaled(place.size(), Qt::KeepAspectRatio));
        fitting.moveCenter(place.center());
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.drawImage(fitting, picture);
    } else {
        Look::Box(painter, place, Look::Bar(), {}, 3);
    }

    const QRect text = GetLabelRect(row);
    const QRect line(text.left(), item.top() + 5, text.width(), text.top() - item.top() - 5);
    const QString count = QLocale().toString(m_parts.counts.GetCount(RangeOf(CalendarUnit::Day, day)));
    painter.setFont(Look::Small());
    painter.setPen(Look::Dim());
    painter.drawText(line, Qt::AlignRight | Qt::AlignVCenter, count);
    const int forDate = line.width() - painter.fontMetrics().horizontalAdvance(count) - s_gap;
    painter.setFont(Look::Strong());
    painter.setPen(state.selected ? Look::SelectText() : Look::Text());
    const QDate date = ToDate(day);
    QString name = u"%1, %2"_s.arg(QLocale().dayName(date.dayOfWeek(), QLocale::ShortFormat), GetRowText(row));
    if (painter.fontMetrics().horizontalAdvance(name) > forDate)
        name = GetRowText(row);
    painter.drawText(
        line, Qt::AlignLeft | Qt::AlignVCenter, painter.fontMetrics().elidedText(name, Qt::ElideRight, forDate));

    if (row == GetEditedRow())
        return;
    const QString description = GetLabelText(row).simplified();
    painter.setFont(font());
    painter.setPen(description.isEmpty() ? Look::Dim() : state.selected ? Look::SelectText() : Look::Text());
    painter.drawText(text, Qt::AlignLeft | Qt::AlignVCenter | Qt::TextSingleLine,
        painter.fontMetrics().elidedText(
            description.isEmpty() && state.hot ? Str(201, "Click to add a description") : description, Qt::ElideRight,
            text.width()));
}

void CEventsListCtrl::DrawEmpty(QPainter& painter, const QRect& rect)
{
    const auto state = m_parts.counts.GetState();
    painter.setPen(Look::Dim());
    if (state != CCalendarCache::State::Reading)
        painter.drawText(rect.adjusted(12, 12, -12, -12), Qt::AlignCenter | Qt::TextWordWrap,
            state == CCalendarCache::State::Failed ? Str(169100, "The catalog can't be read at the moment.")
                                                   : Str(1159, "There are no files with a date."));
}

// ---- Descriptions

QRect CEventsListCtrl::GetLabelRect(int row) const
{
    if (!m_parts.days || !GetDay(row))
        return {};
    const QRect item = GetRowRect(row);
    return item.adjusted(s_picture + s_gap + 5, item.height() / 2, -8, -5);
}

QString CEventsListCtrl::GetLabelText(int row) const
{
    const auto day = GetDay(row);
    return m_parts.days && day ? m_parts.days->Get(ToDate(*day)).description : QString();
}

bool CEventsListCtrl::CommitLabelEdit(int row, const QString& text, EditEnd end)
{
    if (text.toUtf8().size() > CCalendarDateInfoCache::LongestDescription) {
        Q_EMIT m_parts.days->Failed(CCalendarDateInfoCache::TooLong());
        return false; // what was typed stays
    }
    if (const auto day = GetDay(row);
        day && (text != GetLabelText(row) || end == EditEnd::Enter)) // the catalog may have refused it
        m_parts.days->SetDescription(ToDate(*day), text.trimmed());
    return true;
}

bool CEventsListCtrl::viewportEvent(QEvent* event)
{
    if (event->type() != QEvent::ToolTip)
        return GroupingListView::viewportEvent(event);
    const auto* const help = static_cast<QHelpEvent*>(event);
    const int row = HitTest(help->pos());
    QToolTip::showText(help->globalPos(), row == GetEditedRow() ? QString() : GetLabelText(row), viewport());
    return true;
}

// ---- Menu and pictures of days

void CEventsListCtrl::contextMenuEvent(QContextMenuEvent* event)
{
    const int row = event->reason() == QContextMenuEvent::Keyboard
        ? GetFocusRow()
        : HitTest(viewport()->mapFromGlobal(event->globalPos()));
    auto* menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    if (GetDay(row) && m_parts.days) {
        std::vector<QDate> covered;
        for (const int selected : GetSelectedRows())
            if (const QDate day = ToDate(*GetDay(selected)); m_parts.days->Get(day).cover != 0)
                covered.push_back(day);
        connect(menu->addAction(Str(169104, "&Describe this day\tF2")), &QAction::triggered, this,
            [this, day = *GetDay(row)] { BeginLabelEdit(FindRow(day)); }); // a scan may have added days meanwhile
        QAction* const reset = menu->addAction(Str(169103, "&Forget the picture that was chosen for this day"));
        reset->setEnabled(!covered.empty());
        connect(reset, &QAction::triggered, this, [this, covered] { m_parts.days->ResetCovers(covered); });
        menu->addSeparator();
    }
    connect(
        menu->addAction(Str(169105, "&Open all months")), &QAction::triggered, this, [this] { SetAllExpanded(true); });
    connect(menu->addAction(Str(169106, "&Close all months")), &QAction::triggered, this,
        [this] { SetAllExpanded(false); });
    menu->popup(event->globalPos());
}

void CEventsListCtrl::dragEnterEvent(QDragEnterEvent* event)
{
    if (m_parts.days && GetDroppedPicture(m_parts.browser, *event->mimeData()))
        event->acceptProposedAction();
}

void CEventsListCtrl::dragMoveEvent(QDragMoveEvent* event)
{
    const int row = HitTest(event->position().toPoint());
    SetDragPointer(event->position().toPoint());
    SetDropRow(GetDay(row) ? row : -1);
    AcceptCover(*event, GetDay(row).has_value());
}

void CEventsListCtrl::dragLeaveEvent(QDragLeaveEvent* /*event*/)
{
    SetDragPointer({});
    SetDropRow(-1);
}

void CEventsListCtrl::dropEvent(QDropEvent* event)
{
    SetDragPointer({});
    SetDropRow(-1);
    const auto day = GetDay(HitTest(event->position().toPoint()));
    const DirEntryRefCountPtr picture = GetDroppedPicture(m_parts.browser, *event->mimeData());
    const bool takes = day && picture && m_parts.days;
    AcceptCover(*event, takes);
    if (takes)
        m_parts.days->SetCover(ToDate(*day), picture);
}
