#include "Products/Mirell/Search/CSearchRuleRow.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CMetadataHandler.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Properties/CDBDateTimeCtrl.h"
#include "Products/Mirell/Search/CMultiSelectionDlg.h"

#include <QComboBox>
#include <QDoubleSpinBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRegularExpressionValidator>
#include <QToolButton>

#include <limits>

using orv::Str;

CSearchRuleRow::CSearchRuleRow(CSearchProperty rule, CDataManager& dataManager, QWidget* parent)
    : QWidget(parent)
    , m_rule(std::move(rule))
    , m_dataManager(dataManager)
    , m_operator(new QComboBox)
{
    const QString name = m_rule.GetDisplayName();
    setAccessibleName(name);
    for (const typQueryPhraseOper oper : m_rule.GetOperators())
        m_operator->addItem(m_rule.GetOperatorText(oper), static_cast<int>(oper));
    m_operator->setCurrentIndex(m_operator->findData(static_cast<int>(m_rule.oper)));
    m_operator->setEnabled(m_operator->count() > 1);
    m_operator->setAccessibleName(name);

    QToolButton* remove = IconButton(QStringLiteral("x-lg"), Str(123010), 20, 10);
    auto* head = new QHBoxLayout;
    head->addWidget(new QLabel(name), 1);
    head->addWidget(remove);
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(0, 0, 0, 8);
    all->setSpacing(4);
    all->addLayout(head);
    all->addWidget(m_operator);
    MakeEditors();

    connect(remove, &QToolButton::clicked, this, &CSearchRuleRow::RemoveClicked);
    connect(m_operator, &QComboBox::activated, this, [this] {
        m_rule.oper = static_cast<typQueryPhraseOper>(m_operator->currentData().toInt());
        m_rule.Normalize();
        MakeEditors();
        Q_EMIT Changed();
    });
}

void CSearchRuleRow::MakeEditors()
{
    delete m_editors;
    m_editors = new QWidget;
    auto* column = new QVBoxLayout(m_editors);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(4);
    using enum typQueryPhraseOper;
    const bool isDate = m_rule.GetKind() == CSearchProperty::Kind::Date;
    if (isDate && m_rule.oper == AtMost) {
        column->addWidget(MakeEditor(1));
    } else {
        column->addWidget(MakeEditor(0));
        if (m_rule.oper == Between)
            column->addWidget(MakeEditor(1));
    }
    layout()->addWidget(m_editors);
}

QWidget* CSearchRuleRow::MakeEditor(size_t index)
{
    const auto named = [this](auto* editor) {
        editor->setAccessibleName(m_rule.GetDisplayName());
        return editor;
    };
    switch (m_rule.GetKind()) {
    case CSearchProperty::Kind::Integer:
    case CSearchProperty::Kind::Double: {
        auto* number = named(new QDoubleSpinBox);
        number->setDecimals(m_rule.GetKind() == CSearchProperty::Kind::Integer ? 0 : 3);
        constexpr double largest = std::numeric_limits<int32_t>::max();
        number->setRange(
            m_rule.GetField() == MDSF_DB_RATING ? 0 : -largest, m_rule.GetField() == MDSF_DB_RATING ? 5 : largest);
        number->setValue(m_rule.numbers[index]);
        connect(number, &QDoubleSpinBox::valueChanged, this, [this, index](double value) {
            m_rule.numbers[index] = value;
            Q_EMIT Changed();
        });
        return number;
    }
    case CSearchProperty::Kind::YesNo: {
        auto* choice = named(new QComboBox);
        choice->addItems({Str(22150), Str(123011)});
        choice->setCurrentIndex(m_rule.yes ? 0 : 1);
        connect(choice, &QComboBox::activated, this, [this](int place) {
            m_rule.yes = place == 0;
            Q_EMIT Changed();
        });
        return choice;
    }
    case CSearchProperty::Kind::Date: {
        auto* time = named(new CDBDateTimeCtrl);
        time->SetTime(m_rule.dates[index]);
        connect(time, &CDBDateTimeCtrl::TimeChanged, this, [this, time, index] {
            m_rule.dates[index] = time->GetTime();
            Q_EMIT Changed();
        });
        return time;
    }
    case CSearchProperty::Kind::Rational: {
        auto* fraction = named(new QLineEdit);
        const Rational& value = m_rule.rationals[index];
        fraction->setText(
            value.denominator == 0 ? QString() : QStringLiteral("%1/%2").arg(value.numerator).arg(value.denominator));
        fraction->setPlaceholderText(QStringLiteral("1/250"));
        fraction->setValidator(
            new QRegularExpressionValidator(QRegularExpression(QStringLiteral("\\d{1,9}(/\\d{0,9})?")), fraction));
        connect(fraction, &QLineEdit::textChanged, this, [this, index](const QString& text) {
            m_rule.rationals[index]
                = {text.section(u'/', 0, 0).toInt(), text.contains(u'/') ? text.section(u'/', 1).toInt() : 1};
            Q_EMIT Changed();
        });
        connect(fraction, &QLineEdit::returnPressed, this, &CSearchRuleRow::SearchWanted);
        return fraction;
    }
    case CSearchProperty::Kind::List: {
        auto* choose = named(PushButton(GetChosenText()));
        connect(choose, &QPushButton::clicked, this, &CSearchRuleRow::ChooseItems);
        return choose;
    }
    default: {
        auto* text = named(new QLineEdit(m_rule.text));
        connect(text, &QLineEdit::textChanged, this, [this](const QString& typed) {
            m_rule.text = typed;
            Q_EMIT Changed();
        });
        connect(text, &QLineEdit::returnPressed, this, &CSearchRuleRow::SearchWanted);
        return text;
    }
    }
}

QString CSearchRuleRow::GetChosenText() const
{
    QStringList names;
    if (const CMetadataHandler* fields = m_dataManager.IsConnected() ? m_dataManager.GetMetadataHandler() : nullptr)
        for (const int64_t item : m_rule.chosen)
            if (const auto known = fields->GetFieldDefinition(m_rule.GetField()).FindLookupItemByID(item))
                names.append(known->VALUE);
    return names.isEmpty() ? Str(1211) : names.join(QStringLiteral(", "));
}

void CSearchRuleRow::ChooseItems()
{
    if (!m_dataManager.IsConnected())
        return;
    CMultiSelectionDlg dialog(this, m_rule.GetDisplayName());
    for (const CDBLookupListItemRec& item :
        m_dataManager.GetMetadataHandler()->GetFieldDefinition(m_rule.GetField()).GetLookupItems())
        dialog.AddItem(item.LLITEM_ID, item.VALUE);
    dialog.SetChosen(m_rule.chosen);
    if (dialog.exec() != QDialog::Accepted)
        return;
    m_rule.chosen = dialog.GetChosen();
    MakeEditors();
    Q_EMIT Changed();
}
