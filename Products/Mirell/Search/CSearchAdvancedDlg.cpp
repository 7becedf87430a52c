#include "Products/Mirell/Search/CSearchAdvancedDlg.h"

#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Controls/CMultiplePropertyPickerDialog.h"
#include "Products/Mirell/Search/CSearchRuleRow.h"

#include <QToolButton>
#include <QVBoxLayout>

using orv::Str;

constexpr uint32_t s_forSearches = 4; // of FieldInfo::listFlags

CSearchAdvancedDlg::CSearchAdvancedDlg(CDataManager& dataManager, QWidget* parent)
    : QWidget(parent)
    , m_dataManager(dataManager)
    , m_rows(new QVBoxLayout)
{
    QToolButton* add = TextButton(QStringLiteral("plus"), Str(123013));
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(0, 0, 0, 0);
    all->addLayout(m_rows);
    all->addWidget(add, 0, Qt::AlignLeft);
    connect(add, &QToolButton::clicked, this, &CSearchAdvancedDlg::ChooseFields);
}

void CSearchAdvancedDlg::AddRule(const CSearchProperty& rule)
{
    auto* row = new CSearchRuleRow(rule, m_dataManager, this);
    m_rows->addWidget(row);
    m_rules.push_back(row);
    connect(row, &CSearchRuleRow::Changed, this, &CSearchAdvancedDlg::Changed);
    connect(row, &CSearchRuleRow::SearchWanted, this, &CSearchAdvancedDlg::SearchWanted);
    connect(row, &CSearchRuleRow::RemoveClicked, this, [this, row] {
        std::erase(m_rules, row);
        row->deleteLater();
        Q_EMIT Changed();
    });
}

void CSearchAdvancedDlg::ChooseFields()
{
    const auto rules = GetRules();
    const auto isFree = [&](const FieldInfo& field) { // each field can have one rule
        return CSearchProperty::KindOf(field.tag) != CSearchProperty::Kind::None && field.listFlags & s_forSearches
            && std::ranges::count(rules, field.tag, &CSearchProperty::GetField) == 0;
    };
    CMultiplePropertyPickerDialog picker(window(), Str(1338), isFree);
    if (picker.exec() != QDialog::Accepted)
        return;
    for (const METADATA_TAG field : picker.GetFields())
        AddRule(CSearchProperty(field));
    Q_EMIT Changed();
}

std::vector<CSearchProperty> CSearchAdvancedDlg::GetRules() const
{
    std::vector<CSearchProperty> rules;
    for (const CSearchRuleRow* row : m_rules)
        rules.push_back(row->GetRule());
    return rules;
}

void CSearchAdvancedDlg::SetRules(const std::vector<CSearchProperty>& rules)
{
    for (CSearchRuleRow* row : std::exchange(m_rules, {}))
        row->deleteLater();
    for (const CSearchProperty& rule : rules)
        AddRule(rule);
}
