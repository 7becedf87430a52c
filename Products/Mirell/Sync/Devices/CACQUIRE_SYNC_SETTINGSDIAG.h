// CACQUIRE_SYNC_SETTINGSDIAG: how pictures are taken from a card or drive that an older catalog knows.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/Sync/Devices/AcquireSyncSettings.h"

class IBrowser;
class QButtonGroup;

class CACQUIRE_SYNC_SETTINGSDIAG : public CMirellDialog {
    Q_OBJECT

public:
    CACQUIRE_SYNC_SETTINGSDIAG(
        QWidget* owner, IBrowser& browser, const QString& name, const AcquireSyncSettings& settings);

    [[nodiscard]] AcquireSyncSettings GetSettings() const;

private:
    QButtonGroup* AddChoices(CFormPage& form, const QString& label, std::initializer_list<int> texts, int chosen);

    AcquireSyncSettings m_settings;
    QButtonGroup *m_which, *m_where, *m_deletion;
};
