// CSyncSettingsDiag: changes the settings of a folder synchronisation.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/Sync/Jobs/SyncJobs.h"

class CSyncSettings;

class CSyncSettingsDiag : public CMirellDialog {
    Q_OBJECT

public:
    CSyncSettingsDiag(QWidget* owner, CDatabaseAccess& database, const CDBSyncDeviceRec& record);

    void accept() override; // stays open when that can't be stored

private:
    CDatabaseAccess& m_database;
    const CDBSyncDeviceRec m_record;
    CSyncSettings* m_settings;
};
