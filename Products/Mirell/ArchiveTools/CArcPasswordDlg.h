// CArcPasswordDlg: asks for the password of an archive, until it is right or the person gives up.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"

class QLabel;
class QLineEdit;

class CArcPasswordDlg : public CMirellDialog {
    Q_OBJECT

public:
    CArcPasswordDlg(QWidget* owner, const QString& name);

    [[nodiscard]] QString GetPassword() const;

private:
    QLineEdit* m_password;
};

// On the window's thread; waits for the disk behind a progress window. `secret`: what it protects, by name. False: the
// person gave up.
[[nodiscard]] bool AskForArchivePassword(QWidget* owner, const QString& archive, const QString& secret);
