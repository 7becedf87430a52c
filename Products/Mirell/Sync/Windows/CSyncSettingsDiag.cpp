#include "Products/Mirell/Sync/Windows/CSyncSettingsDiag.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Sync/Windows/CSyncSettings.h"
#include "Products/Mirell/Sync/Windows/DoWaiting.h"

#include <QPushButton>

CSyncSettingsDiag::CSyncSettingsDiag(QWidget* owner, CDatabaseAccess& database, const CDBSyncDeviceRec& record)
    : CMirellDialog(owner, record.NAME, 620)
    , m_database(database)
    , m_record(record)
    , m_settings(new CSyncSettings(SyncJobSettings::FromBlock(record.SYNC_RULES).value_or(SyncJobSettings())))
{
    Body()->addWidget(m_settings);
    QPushButton* const save = SetAction(orv::Str(143217, "Save"));
    connect(m_settings, &CSyncSettings::Changed, save, [this, save] { save->setEnabled(m_settings->IsComplete()); });
}

void CSyncSettingsDiag::accept()
{
    if (m_settings->Check()
        && DoWaiting(this, [&, settings = m_settings->Get()] { return ChangeSyncJob(m_database, m_record, settings); }))
        CMirellDialog::accept();
}
