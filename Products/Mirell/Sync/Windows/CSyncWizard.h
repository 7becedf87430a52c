// CSyncWizard: makes a folder synchronisation, and runs it at once if that is wanted.
#pragma once

#include "Common/ThemeLib/CMirellWizard.h"

class CDatabaseAccess;
class CSyncSchedulePane;
class CSyncSettings;
class QLineEdit;

class CSyncWizard : public CMirellWizard {
    Q_OBJECT

public:
    CSyncWizard(QWidget* owner, CDatabaseAccess& database, const QString& source, const QString& name);

    void accept() override;

private:
    CDatabaseAccess& m_database;
    CSyncSettings* m_settings;
    CSyncSchedulePane* m_schedule;
    QLineEdit* m_name;
    QCheckBox* m_runsNow;
};

// The name is cleaned while it is typed.
[[nodiscard]] QLineEdit* MakeSyncNameEdit(const QString& name);
