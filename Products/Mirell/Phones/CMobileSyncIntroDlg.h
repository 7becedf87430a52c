// CMobileSyncIntroDlg: shows how a phone is connected, and starts and stops receiving: also for desktops without icons
// beside the clock.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"

class CMobileSyncIntroDlg : public CMirellDialog {
    Q_OBJECT
public:
    explicit CMobileSyncIntroDlg(QWidget* owner);

private:
    void Toggle();
    void Follow(); // what is wanted and what runs
    void FocusUsual();

    QPushButton *m_toggle, *m_close;
};
