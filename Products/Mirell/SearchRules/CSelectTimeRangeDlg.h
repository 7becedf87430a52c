// CSelectTimeRangeDlg: the dates of a rule: from, until or both, typed or taken from the usual spans.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/SearchRules/CSearchProperty.h"

class CDBDateTimeCtrl;
class QButtonGroup;

class CSelectTimeRangeDlg : public CMirellDialog {
    Q_OBJECT

public:
    CSelectTimeRangeDlg(QWidget* owner, const CSearchProperty& rule);

    [[nodiscard]] CSearchProperty GetRule() const;

private:
    enum Span { AsGiven, Today, LastWeek, LastMonth, LastYear };
    void ApplyQuickRange(int span);
    void UpdateOk();

    const CSearchProperty m_rule;
    QButtonGroup* m_spans;
    std::array<QCheckBox*, 2> m_limits{}; // start, end
    std::array<CDBDateTimeCtrl*, 2> m_dates{};
    QPushButton* m_action;
};
