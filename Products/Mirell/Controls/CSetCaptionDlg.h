// CSetCaptionDlg: asks for the caption of one picture.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"

class QLineEdit;

class CSetCaptionDlg : public CMirellDialog {
    Q_OBJECT
public:
    // With more than one selected picture it offers to give all of them this caption.
    CSetCaptionDlg(QWidget* owner, const QString& name, const QString& caption, int selected = 1);

    [[nodiscard]] QString GetCaption() const;
    [[nodiscard]] bool AppliesToAll() const;

private:
    QLineEdit* m_caption;
    QCheckBox* m_all = nullptr;
};
