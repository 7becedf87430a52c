// CCalendarChoice: the dates that the window shows, for every view of the calendar.
//
// What is shown is what the window's filter holds. So the calendar follows Back, chips and trees by itself, and a
// choice is nothing but a new state of the filter.
#pragma once

#include "Products/Mirell/Calendar/CalendarDates.h"

#include <QObject>
#include <QTimer>

#include <functional>
#include <memory>

class IBrowser;
struct CalendarViewState;

class CCalendarChoice : public QObject {
    Q_OBJECT

public:
    CCalendarChoice(IBrowser& browser, QObject* parent);

    [[nodiscard]] const CalendarRanges& Get() const { return m_ranges; }
    // Shown at once. The list follows a moment later: a held arrow key would otherwise list every day that it passes.
    void Choose(const CalendarRanges& ranges, CalendarHour anchor);
    void Clear();
    // Where Shift and the keys go on; nothing when no date is chosen.
    [[nodiscard]] std::optional<CalendarHour> GetAnchor() const;

    using View = std::shared_ptr<const CalendarViewState>;
    std::function<View()> DescribeView; // Back brings it back, too

Q_SIGNALS:
    void Changed();
    void ReturnedTo(const View& view);

private:
    void Follow();
    void Apply();

    IBrowser& m_browser;
    CalendarRanges m_ranges;
    CalendarHour m_anchor = 0;
    View m_view; // with which the dates of now were chosen
    QTimer m_apply;
};
