// CCalendarCache: which pictures have which date, and so how many there are in any hour, day, month or year.
//
// A worker reads all dates of the catalog at once. After that nothing waits: a view of any size counts by itself, and
// so does the way to the next date with pictures.
#pragma once

#include "Common/Catalog/Records/CDBIDVector.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Common/Utils/Observable.h"
#include "Products/Mirell/Calendar/CalendarDates.h"

#include <QTimer>

class IBrowser;

// What is counted, as the settings say.
struct CalendarQuestion {
    int dateField = 0;
    bool withOrphans = false;
    std::optional<QStringList> kinds = {}; // of files; nothing: all
    bool operator==(const CalendarQuestion&) const = default;
};

struct DatedAsset {
    CalendarHour hour;
    int64_t id;
};

class CCalendarCache
    : public QObject
    , private orv::Observer {
    Q_OBJECT

public:
    CCalendarCache(IBrowser& browser, QObject* parent);
    ~CCalendarCache() override;

    enum class State { Reading, Ready, Failed };
    [[nodiscard]] State GetState() const { return m_state; }
    void SetShown(bool shown);   // what changes while nobody looks is read when somebody does
    void SetPaused(bool paused); // others need the catalog for themselves

    [[nodiscard]] int GetCount(const CalendarRange& range) const;
    [[nodiscard]] CDBIDVector GetSamples(const CalendarRange& range, size_t most) const; // spread over all of them
    [[nodiscard]] CalendarRange GetSpan() const;                                         // of all dates
    [[nodiscard]] std::optional<CalendarHour> GetNextDate(CalendarHour from) const;      // at it or later
    [[nodiscard]] std::optional<CalendarHour> GetPreviousDate(CalendarHour before) const;

Q_SIGNALS:
    void Changed();

private:
    using Dates = std::vector<DatedAsset>; // in order

    void Update(orv::Observable* subject, const orv::UpdateType* notification) override;
    void ReadSoon();
    void Read();
    [[nodiscard]] std::span<const DatedAsset> Find(const CalendarRange& range) const;

    IBrowser& m_browser;
    Dates m_dates;
    State m_state = State::Reading;
    CalendarQuestion m_question;
    bool m_isShown = false, m_isPaused = false, m_isCurrent = false, m_isReading = false;
    QTimer m_start;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
