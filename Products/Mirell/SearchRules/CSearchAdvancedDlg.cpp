#include "Products/Mirell/SearchRules/CSearchAdvancedDlg.h"

#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Controls/CMultiplePropertyPickerDialog.h"

#include <QCoreApplication>
#include <QScrollArea>
#include <QTimer>
#include <QToolButton>
#include <QVBoxLayout>

using orv::Str;

CSearchAdvancedDlg::CSearchAdvancedDlg(CDataManager& dataManager, RuleLayout layout, QWidget* parent)
    : QWidget(parent)
    , m_dataManager(dataManager)
    , m_layout(layout)
    , m_rows(new QVBoxLayout)
    , m_add(TextButton(QStringLiteral("plus-lg"), Str(123013, "Add a rule…")))
{
    m_add->setIconSize({12, 12});
    m_rows->setSpacing(Look::RowGap);
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(0, 0, 0, 0);
    all->setSpacing(6);
    all->addLayout(m_rows);
    all->addWidget(m_add, 0, Qt::AlignLeft);
    all->addStretch();
    connect(m_add, &QToolButton::clicked, this, &CSearchAdvancedDlg::ChooseFields);
}

void CSearchAdvancedDlg::AddRule(const CSearchProperty& rule)
{
    auto* row = new CSearchRuleRow(rule, m_dataManager, m_layout, this);
    m_rows->addWidget(row);
    m_rules.push_back(row);
    connect(row, &CSearchRuleRow::Changed, this, &CSearchAdvancedDlg::Changed);
    connect(row, &CSearchRuleRow::RemoveClicked, this, [this, row] {
        m_add->setFocus();
        RemoveRule(row);
    });

    // Tab comes here before the button that adds, although that is older.
    QWidget* before = m_add->previousInFocusChain();
    std::vector<QWidget*> stops;
    for (QWidget* next = row; next == row || row->isAncestorOf(next); next = next->nextInFocusChain())
        if (next->focusPolicy() & Qt::TabFocus && !next->focusProxy())
            stops.push_back(next);
    while (before != m_add && (!(before->focusPolicy() & Qt::TabFocus) || before->focusProxy()))
        before = before->previousInFocusChain();
    for (QWidget* stop : stops)
        setTabOrder(std::exchange(before, stop), stop);
}

void CSearchAdvancedDlg::RemoveRule(CSearchRuleRow* row)
{
    std::erase(m_rules, row);
    row->hide();
    row->deleteLater();
    Q_EMIT Changed();
}

bool CSearchAdvancedDlg::ConfirmEmptyRules()
{
    for (CSearchRuleRow* row : std::vector(m_rules.rbegin(), m_rules.rend())) {
        if (row->GetRule().HasValue())
            continue;
        const MessageAnswer answer
            = MirellMessageBox(window(), Str(1337, "The rule “%1” has no value.").arg(row->GetRule().GetDisplayName()),
                MessageButtons::YesNoCancel, MessageIcon::Question);
        if (answer == MessageAnswer::No) {
            RemoveRule(row);
        } else if (answer != MessageAnswer::Yes) {
            row->FocusValue();
            return false;
        }
    }
    return true;
}

void CSearchAdvancedDlg::ChooseFields()
{
    const auto rules = GetRules();
    const auto isFree = [&](const FieldInfo& field) { // each field can have one rule
        const bool isInternal = field.tag >= MDSF_DB_RESERVEDFLAG1 && field.tag <= MDSF_DB_FACEDATAPENDING;
        return !isInternal && CSearchProperty::KindOf(field.tag) != CSearchProperty::Kind::None
            && field.listFlags & FieldListing::InSearches
            && std::ranges::count(rules, field.tag, &CSearchProperty::GetField) == 0;
    };
    CMultiplePropertyPickerDialog picker(window(), Str(1338, "Add search rules"), isFree);
    if (picker.exec() != QDialog::Accepted)
        return;
    for (const METADATA_TAG field : picker.GetFields())
        AddRule(CSearchProperty(field));
    m_rules[rules.size()]->FocusValue();
    Q_EMIT Changed();
    QTimer::singleShot(0, this, &CSearchAdvancedDlg::ScrollToNewRules);
}

// With the button that adds the next one, as far as there is room.
void CSearchAdvancedDlg::ScrollToNewRules()
{
    QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest); // so that they have their places
    QTimer::singleShot(0, this, [this] {
        for (QWidget* around = parentWidget(); around; around = around->parentWidget())
            if (auto* scroll = qobject_cast<QScrollArea*>(around)) {
                scroll->ensureWidgetVisible(m_add, 0, 2 * Look::PaneMargin);
                if (QWidget* const focused = focusWidget())
                    scroll->ensureWidgetVisible(focused, 0, 2 * Look::PaneMargin);
            }
    });
}

std::vector<CSearchProperty> CSearchAdvancedDlg::GetRules() const
{
    std::vector<CSearchProperty> rules;
    for (const CSearchRuleRow* row : m_rules)
        rules.push_back(row->GetRule());
    return rules;
}

QStringList CSearchAdvancedDlg::DescribeRules() const
{
    QStringList sentences;
    for (const CSearchRuleRow* row : m_rules)
        if (const CSearchProperty rule = row->GetRule(); rule.CanBeAsked())
            sentences.append(rule.Describe(row->GetChosenText()));
    return sentences;
}

void CSearchAdvancedDlg::SetRules(const std::vector<CSearchProperty>& rules)
{
    while (!m_rules.empty())
        RemoveRule(m_rules.back());
    for (const CSearchProperty& rule : rules)
        AddRule(rule);
}
