// CCollectionSmartCreateDlg: the dialog for a collection that finds its pictures by rules: its name, and the rules.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/Search/CSearchProperty.h"

class CDataManager;
class CSearchAdvancedDlg;
class QLineEdit;

class CCollectionSmartCreateDlg : public CMirellDialog {
    Q_OBJECT

public:
    CCollectionSmartCreateDlg(QWidget* owner, CDataManager& dataManager, const QString& title, const QString& action);

    void Show(const QString& name, const std::vector<CSearchProperty>& rules);

    [[nodiscard]] QString GetName() const;
    [[nodiscard]] std::vector<CDBQueryPhraseRec> GetRules() const; // as the catalog keeps them

private:
    void CheckInput();

    CDataManager& m_dataManager;
    QLineEdit* m_name;
    CSearchAdvancedDlg* m_rules;
    QPushButton* m_action;
};
