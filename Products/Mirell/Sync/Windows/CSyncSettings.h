// CSyncSettings: which folder is brought to which other one, and how. In the wizard and in the dialog of a job.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/Sync/Engine/SyncJob.h"

class CPlaceField;
class QRadioButton;

class CSyncSettings : public CFormPage {
    Q_OBJECT

public:
    explicit CSyncSettings(const SyncJobSettings& settings);

    [[nodiscard]] SyncJobSettings Get() const;
    [[nodiscard]] bool IsComplete() const; // both folders are named
    [[nodiscard]] bool Check();            // false: such a job can't run, and the person knows why

Q_SIGNALS:
    void Changed();

private:
    CPlaceField *m_source, *m_destination, *m_log;
    std::vector<QRadioButton*> m_conflicts; // in the order of SyncConflict
    QCheckBox *m_replacesOlder, *m_stopsOnErrors, *m_writesLog, *m_tellsResult;
};
