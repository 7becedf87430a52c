// CSearchAdvancedDlg: the third part of the search pane: rules for metadata fields, one for each.
#pragma once

#include "Products/Mirell/Search/CSearchProperty.h"

#include <QWidget>

class CDataManager;
class CSearchRuleRow;
class QVBoxLayout;

class CSearchAdvancedDlg : public QWidget {
    Q_OBJECT

public:
    CSearchAdvancedDlg(CDataManager& dataManager, QWidget* parent);

    [[nodiscard]] std::vector<CSearchProperty> GetRules() const;
    void SetRules(const std::vector<CSearchProperty>& rules);

Q_SIGNALS:
    void Changed();
    void SearchWanted();

private:
    void AddRule(const CSearchProperty& rule);
    void ChooseFields();

    CDataManager& m_dataManager;
    QVBoxLayout* m_rows;
    std::vector<CSearchRuleRow*> m_rules;
};
