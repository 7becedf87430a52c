// CSearchRuleRow: one rule of a search or a smart collection, to be read as a sentence: "Rating | is at least | 3".
#pragma once

#include "Products/Mirell/SearchRules/CSearchProperty.h"

#include <QWidget>

class CDataManager;
class QComboBox;
class QGridLayout;

constexpr int SearchLabelWidth = 88; // all parts of the search pane have their fields in one line

enum class RuleLayout { OneLine, ValuesBelow };

class CSearchRuleRow : public QWidget {
    Q_OBJECT

public:
    CSearchRuleRow(CSearchProperty rule, CDataManager& dataManager, RuleLayout layout, QWidget* parent);

    [[nodiscard]] CSearchProperty GetRule() const;
    [[nodiscard]] QString GetChosenText() const; // the items of a list, by their names
    void FocusValue();

Q_SIGNALS:
    void Changed();
    void RemoveClicked();

private:
    void SetRule(const CSearchProperty& rule);
    void MakeEditors();
    QWidget* MakeEditor(size_t index);
    QWidget* MakeNumberEditor(size_t index);
    QWidget* MakeFractionEditor(size_t index);
    QWidget* MakeDaysEditor();
    void ChooseItems();
    void ChooseDates();

    CSearchProperty m_rule;
    CDataManager& m_dataManager;
    const RuleLayout m_layout;
    QGridLayout* m_grid;
    QComboBox* m_operator;
    QWidget* m_remove;
    QWidget* m_editors = nullptr; // of the values; another operator may need others
};
