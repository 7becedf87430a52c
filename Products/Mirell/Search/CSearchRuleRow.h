// CSearchRuleRow: one rule of the advanced search, to be read as a sentence: "Rating | is at least | 3".
#pragma once

#include "Products/Mirell/Search/CSearchProperty.h"

#include <QWidget>

class CDataManager;
class QBoxLayout;
class QComboBox;

class CSearchRuleRow : public QWidget {
    Q_OBJECT

public:
    CSearchRuleRow(CSearchProperty rule, CDataManager& dataManager, QWidget* parent);

    [[nodiscard]] const CSearchProperty& GetRule() const { return m_rule; }

Q_SIGNALS:
    void Changed();
    void RemoveClicked();
    void SearchWanted(); // Enter

private:
    void MakeEditors();
    QWidget* MakeEditor(size_t index);
    void ChooseItems();
    [[nodiscard]] QString GetChosenText() const;

    CSearchProperty m_rule;
    CDataManager& m_dataManager;
    QComboBox* m_operator;
    QWidget* m_editors = nullptr; // of the values; another operator may need others
};
