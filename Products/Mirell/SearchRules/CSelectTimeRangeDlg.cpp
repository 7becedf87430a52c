#include "Products/Mirell/SearchRules/CSelectTimeRangeDlg.h"

#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Controls/CDBDateTimeCtrl.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QGridLayout>
#include <QPushButton>

using enum typQueryPhraseOper;
using orv::Str;
using orv::TextId;

CSelectTimeRangeDlg::CSelectTimeRangeDlg(QWidget* owner, const CSearchProperty& rule)
    : CMirellDialog(owner, rule.GetDisplayName(), 500)
    , m_rule(rule)
    , m_spans(new QButtonGroup(this))
{
    auto* spans = new QHBoxLayout;
    spans->setSpacing(4);
    for (const Span span : {Today, LastWeek, LastMonth, LastYear, AsGiven}) {
        QPushButton* button = PushButton(Str(123060 + span));
        button->setCheckable(true);
        button->setAutoDefault(false);
        m_spans->addButton(button, span);
        spans->addWidget(button);
    }
    auto* limits = new QGridLayout;
    limits->setColumnStretch(1, 1);
    for (const size_t i : {0U, 1U}) {
        const QString name = Str(i == 0 ? TextId(123065, "From") : TextId(123066, "Until"));
        m_limits[i] = new QCheckBox(name);
        m_dates[i] = new CDBDateTimeCtrl;
        m_dates[i]->ShowAsField();
        m_dates[i]->setAccessibleName(name);
        limits->addWidget(m_limits[i], static_cast<int>(i), 0);
        limits->addWidget(m_dates[i], static_cast<int>(i), 1);
        connect(m_limits[i], &QCheckBox::toggled, this, &CSelectTimeRangeDlg::UpdateOk);
        connect(m_dates[i], &CDBDateTimeCtrl::TimeChanged, this, [this] {
            m_spans->button(AsGiven)->setChecked(true);
            UpdateOk();
        });
    }
    Body()->addLayout(spans);
    Body()->addLayout(limits);
    m_action = SetAction(Str(125002, "Choose"));
    connect(m_spans, &QButtonGroup::idClicked, this, &CSelectTimeRangeDlg::ApplyQuickRange);
    m_spans->button(AsGiven)->click();
}

void CSelectTimeRangeDlg::ApplyQuickRange(int span)
{
    CSearchProperty shown = m_rule;
    const QDate today = QDate::currentDate();
    const QDate before = span == LastWeek ? today.addDays(-7)
        : span == LastMonth               ? today.addMonths(-1)
        : span == LastYear                ? today.addYears(-1)
                                          : today.addDays(-1);
    if (span != AsGiven)
        shown.SetDays(static_cast<int>(before.daysTo(today)));
    else if (shown.oper == InLast)
        shown.SetDays(shown.GetDays());
    m_limits[0]->setChecked(span != AsGiven || shown.oper != AtMost);
    m_limits[1]->setChecked(span != AsGiven || shown.oper != AtLeast);
    for (const size_t i : {0U, 1U})
        m_dates[i]->SetTime(shown.dates[i]);
    UpdateOk();
}

void CSelectTimeRangeDlg::UpdateOk()
{
    for (const size_t i : {0U, 1U})
        m_dates[i]->setEnabled(m_limits[i]->isChecked());
    m_action->setEnabled((m_limits[0]->isChecked() || m_limits[1]->isChecked()) && GetRule().HasValue());
}

// The last week stays the last week as time goes by; today and typed dates are meant as they are.
CSearchProperty CSelectTimeRangeDlg::GetRule() const
{
    CSearchProperty rule = m_rule;
    rule.dates = {m_dates[0]->GetTime(), m_dates[1]->GetTime()};
    CSearchProperty untouched = m_rule;
    untouched.SetDays(m_rule.GetDays());
    const bool isSpan = m_spans->checkedId() >= LastWeek || (m_rule.oper == InLast && rule.dates == untouched.dates);
    rule.oper = !m_limits[0]->isChecked() ? AtMost : !m_limits[1]->isChecked() ? AtLeast : isSpan ? InLast : Between;
    rule.Normalize();
    return rule;
}
