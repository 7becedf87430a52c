// CSearchAdvancedDlg: rules for metadata fields, one for each: the third part of the search pane, and what a smart
// collection looks for.
#pragma once

#include "Products/Mirell/SearchRules/CSearchRuleRow.h"

class QToolButton;
class QVBoxLayout;

class CSearchAdvancedDlg : public QWidget {
    Q_OBJECT

public:
    CSearchAdvancedDlg(CDataManager& dataManager, RuleLayout layout, QWidget* parent);

    [[nodiscard]] std::vector<CSearchProperty> GetRules() const;
    [[nodiscard]] QStringList DescribeRules() const; // those that take part
    void SetRules(const std::vector<CSearchProperty>& rules);

    // Asks about each rule without a value: it stays, it goes, or (false) people want to enter one first.
    [[nodiscard]] bool ConfirmEmptyRules();

Q_SIGNALS:
    void Changed();

private:
    void AddRule(const CSearchProperty& rule);
    void RemoveRule(CSearchRuleRow* row);
    void ChooseFields();
    void ScrollToNewRules();

    CDataManager& m_dataManager;
    const RuleLayout m_layout;
    QVBoxLayout* m_rows;
    QToolButton* m_add;
    std::vector<CSearchRuleRow*> m_rules;
};
