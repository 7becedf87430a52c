// When a folder synchronisation runs by itself: a timer of the user's systemd, which starts orv-sync and catches up on
// what was missed while the computer was off. Not for the window's thread.
#pragma once

#include "Common/Base/Result.h"

#include <QTime>

struct SyncSchedule {
    enum class Every { Day, Week, Month };
    static constexpr int LastDay = 0; // of the month

    Every every = Every::Day;
    int day = 1; // Monday is 1; of the month 1 to 28, or LastDay
    QTime time{0, 0};

    bool operator==(const SyncSchedule&) const = default;
    [[nodiscard]] QString ToText() const; // for people

    // As systemd writes times.
    [[nodiscard]] QString ToCalendar() const;
    [[nodiscard]] static std::optional<SyncSchedule> FromCalendar(const QString& text);
};

[[nodiscard]] std::optional<SyncSchedule> GetSyncSchedule(const QString& name);
orv::Result<> SetSyncSchedule(const QString& name, const SyncSchedule& schedule); // fails when nothing would start it
orv::Result<> RemoveSyncSchedule(const QString& name);
