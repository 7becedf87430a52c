// CAcquireSyncDeleteSettings: which pictures are deleted on a card or drive once they are imported.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/Sync/Devices/AcquireSyncSettings.h"

class QButtonGroup;
class QComboBox;
class CMirellIntegerEdit;

class CAcquireSyncDeleteSettings : public CMirellDialog {
    Q_OBJECT

public:
    CAcquireSyncDeleteSettings(QWidget* owner, AcquireSyncSettings& settings); // changes them when it is accepted

    void accept() override;

private:
    AcquireSyncSettings& m_settings;
    QButtonGroup *m_choice, *m_rule;
    CMirellIntegerEdit *m_percent, *m_pictures, *m_age;
    QComboBox* m_unit;
};
