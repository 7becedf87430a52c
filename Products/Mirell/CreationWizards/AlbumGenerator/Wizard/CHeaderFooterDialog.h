// CHeaderFooterDialog: the texts above or below the pages of an album.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/CreationWizards/AlbumGenerator/Documents/CSettings.h"

class QDateEdit;
class QLineEdit;

class CHeaderFooterDialog : public CMirellDialog {
    Q_OBJECT

public:
    CHeaderFooterDialog(QWidget* owner, const QString& title, const album::CHeaderFooterInfo& info);

    [[nodiscard]] album::CHeaderFooterInfo GetInfo() const;

private:
    QLineEdit *m_text, *m_author, *m_email;
    QCheckBox* m_hasDate;
    QDateEdit* m_date;
};
