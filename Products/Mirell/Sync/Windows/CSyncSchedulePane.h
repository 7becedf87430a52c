// CSyncSchedulePane: when a synchronisation runs by itself, or that it never does.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/Sync/Jobs/SyncSchedule.h"

class QComboBox;
class QTimeEdit;

class CSyncSchedulePane : public CFormPage {
    Q_OBJECT

public:
    explicit CSyncSchedulePane(const std::optional<SyncSchedule>& schedule);

    [[nodiscard]] std::optional<SyncSchedule> Get() const;

private:
    void ShowDays(int chosen);

    QComboBox *m_every, *m_day;
    QTimeEdit* m_time;
};

// Asks, and sets or removes the timer. False: nothing has changed.
bool EditSyncSchedule(QWidget* owner, const QString& name);
// False: nothing would start it, and the person knows.
bool ApplySyncSchedule(QWidget* owner, const QString& name, const std::optional<SyncSchedule>& schedule);
