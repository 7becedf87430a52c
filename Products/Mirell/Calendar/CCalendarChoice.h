// CCalendarChoice: the dates that the window shows, for every view of the calendar.
//
// What is shown is what the window's filter holds. So the calendar follows Back, chips and trees by itself, and a
// choice is nothing but a new state of the filter.
#pragma once

#include "Products/Mirell/Calendar/CalendarDates.h"

#include <QObject>
#include <QTimer>

class IBrowser;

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

Q_SIGNALS:
    void Changed();

private:
    void Follow();
    void Apply();

    IBrowser& m_browser;
    CalendarRanges m_ranges;
    CalendarHour m_anchor = 0;
    QTimer m_apply;
};
