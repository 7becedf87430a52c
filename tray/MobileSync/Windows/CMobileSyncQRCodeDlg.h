// The companion's dialog that shows how phones reach this computer.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"

class CMobileSyncQRCodeDlg : public CMirellDialog {
public:
    explicit CMobileSyncQRCodeDlg(QWidget* owner);
};
