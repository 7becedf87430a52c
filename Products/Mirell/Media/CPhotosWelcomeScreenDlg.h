// CPhotosWelcomeScreenDlg: what Media mode is for, in four lines. Shown once, and again from the Help menu.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"

class CPhotosWelcomeScreenDlg : public CMirellDialog {
    Q_OBJECT

public:
    explicit CPhotosWelcomeScreenDlg(QWidget& frame);
};
