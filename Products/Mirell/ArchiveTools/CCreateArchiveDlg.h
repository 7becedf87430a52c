// CCreateArchiveDlg: name, place and password of a new ZIP archive.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"

class QCheckBox;
class QLineEdit;

class CCreateArchiveDlg : public CMirellDialog {
    Q_OBJECT

public:
    CCreateArchiveDlg(QWidget* owner, const QString& path, bool hasFolders);

    [[nodiscard]] QString GetPath() const; // ends with ".zip"
    [[nodiscard]] QString GetPassword() const;
    [[nodiscard]] bool WithSubfolders() const;

    void accept() override; // when all of it will do

private:
    QLineEdit *m_name, *m_folder, *m_password, *m_again;
    QCheckBox* m_subfolders;
};
