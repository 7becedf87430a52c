#include "Products/Mirell/Calendar/CCalendarChoice.h"

#include "Common/Settings/COptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"
#include "Products/Mirell/ViewFilter/FilterCaptions.h"

namespace {

constexpr int s_patienceMs = 70;

} // namespace

CCalendarChoice::CCalendarChoice(IBrowser& browser, QObject* parent)
    : QObject(parent)
    , m_browser(browser)
{
    m_apply.setSingleShot(true);
    m_apply.setInterval(s_patienceMs);
    connect(&m_apply, &QTimer::timeout, this, &CCalendarChoice::Apply);
    connect(browser.GetViewFilter(), &CViewFilter::StateChanged, this, &CCalendarChoice::Follow);
    Follow();
}

void CCalendarChoice::Follow()
{
    m_apply.stop(); // something else was chosen since
    if (const CalendarRanges shown(m_browser.GetViewFilter()->GetState().calendarRanges); shown != m_ranges) {
        m_ranges = shown;
        if (!shown.IsEmpty() && !GetAnchor())
            m_anchor = shown.begin()->first;
    }
    Q_EMIT Changed();
    const View view = m_browser.GetViewFilter()->GetState().calendarView;
    if (std::exchange(m_view, view) != view && view)
        Q_EMIT ReturnedTo(view);
}

std::optional<CalendarHour> CCalendarChoice::GetAnchor() const
{
    return m_ranges.Contains({m_anchor, m_anchor + 1}) ? std::optional(m_anchor) : std::nullopt;
}

void CCalendarChoice::Choose(const CalendarRanges& ranges, CalendarHour anchor)
{
    m_ranges = ranges;
    m_anchor = anchor;
    m_apply.start();
    Q_EMIT Changed();
}

void CCalendarChoice::Clear()
{
    if (!m_ranges.IsEmpty())
        Choose({}, 0);
}

void CCalendarChoice::Apply()
{
    CViewFilter& filter = *m_browser.GetViewFilter();
    const CHistoryItem& state = filter.GetState();
    const bool hadDates = !state.calendarRanges.empty();
    if (m_ranges == CalendarRanges(state.calendarRanges))
        return;
    const bool isAlone = state.mode == ViewFilterMode::Calendar;
    if (m_ranges.IsEmpty() && isAlone)
        return filter.ShowLastFolders();
    const bool combines = m_browser.GetOptions()->Get<orv::CCalendarViewOptions>()->calendarCombines;
    CHistoryItem next;
    next.mode = ViewFilterMode::Calendar;
    if (!isAlone && (hadDates || combines || state.IsCombined()))
        next = state; // the other conditions stay
    next.calendarRanges = m_ranges.ToDates();
    next.calendarView = m_view = DescribeView ? DescribeView() : View();
    if (next.mode == ViewFilterMode::Folders) {
        next.searchText = DescribeFilter(state, *m_browser.GetOptions());
        next.search = {.folders = next.folders, .withSubfolders = next.withSubfolders};
        next.mode = ViewFilterMode::Search;
    } else if (m_ranges.IsEmpty() && next.mode == ViewFilterMode::Search && !next.searchPane
        && next.search.text.isEmpty()) { // only the dates made a search of the folders
        next.search = {};
        next.searchText.clear();
        next.mode = ViewFilterMode::Folders;
    }
    m_browser.OnHistoryInvoked(next);
}
