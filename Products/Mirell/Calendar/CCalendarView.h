// CCalendarView: the content of the calendar pane: one of its views, and above it what is shown and how.
#pragma once

#include "Products/Mirell/Calendar/CCalendarCache.h"
#include "Products/Mirell/Calendar/CCalendarChoice.h"
#include "Products/Mirell/Calendar/CCalendarGrid.h"
#include "Products/Mirell/Calendar/CCalendarPictures.h"
#include "Products/Mirell/Chrome/CommandTarget.h"
#include "Products/Mirell/Shell/COptionsWatch.h"

class CEventsListCtrl;
class QLabel;
class QPushButton;
class QStackedWidget;
class QToolButton;

// How the calendar looked when dates were chosen.
struct CalendarViewState {
    CalendarMode mode;
    std::vector<CalendarHour> foldedMonths; // of the events
};

class CCalendarView
    : public QWidget
    , public CommandTarget {
    Q_OBJECT

public:
    explicit CCalendarView(IBrowser& browser);
    ~CCalendarView() override;

    void ShowMode(CalendarMode mode);
    [[nodiscard]] CalendarMode GetMode() const { return m_mode; }
    void StepToPictures(int direction);
    void SetPaused(bool paused) { m_counts->SetPaused(paused); }

protected:
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    [[nodiscard]] CCalendarGrid* GetGrid(CalendarMode mode) const; // null: the events list
    QWidget* MakeBar();
    QWidget* MakeFoot();
    void FillModeMenu();
    void ShowTitle();
    void ShowChosen();
    void Open(const CalendarRange& part);
    void StepMode(int direction);
    void KeepPlaces() const;

    IBrowser& m_browser;
    CCalendarCache* m_counts;
    CCalendarChoice* m_choice;
    CCalendarDateInfoCache* m_days;
    CCalendarPictures* m_pictures;
    CalendarMode m_mode = CalendarMode::Events;
    QStackedWidget* m_views;
    CEventsListCtrl* m_events;
    std::vector<std::pair<CalendarMode, CCalendarGrid*>> m_grids;
    QToolButton *m_title, *m_previous, *m_next;
    QPushButton* m_modeButton;
    QLabel* m_chosen;
    COptionsWatch m_optionsWatch;
};
