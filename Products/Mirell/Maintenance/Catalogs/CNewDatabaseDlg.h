// CNewDatabaseDlg: the name and folder of a new catalog.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"

class CPlaceField;
class QCheckBox;
class QLineEdit;

class CNewDatabaseDlg : public CMirellDialog {
    Q_OBJECT

public:
    CNewDatabaseDlg(QWidget* owner, const QString& folder, bool showsNameInTitle);

    [[nodiscard]] QString GetDescriptor() const; // "…/Family.dbin"
    [[nodiscard]] bool ShowsNameInTitle() const;

    void accept() override;

private:
    QLineEdit* m_name;
    CPlaceField* m_folder;
    QCheckBox* m_showsName;
};
