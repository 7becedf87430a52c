// The questions for passwords of private folders.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"

class QLineEdit;

// For the one that is to be opened; or the person wants a new one.
class CPrivateFolderPasswordDlg : public CMirellDialog {
    Q_OBJECT

public:
    explicit CPrivateFolderPasswordDlg(QWidget* owner);

    [[nodiscard]] QString GetPassword() const;
    [[nodiscard]] bool WantsNewOne() const { return m_wantsNewOne; }

private:
    QLineEdit* m_password;
    bool m_wantsNewOne = false;
};

// For a new one, typed twice.
class CCreatePrivateFolderDlg : public CMirellDialog {
    Q_OBJECT

public:
    explicit CCreatePrivateFolderDlg(QWidget* owner);

    [[nodiscard]] QString GetPassword() const;

    void accept() override;

private:
    QLineEdit *m_password, *m_again;
};
