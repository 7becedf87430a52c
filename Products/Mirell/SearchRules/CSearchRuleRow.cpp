#include "Products/Mirell/SearchRules/CSearchRuleRow.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CMetadataHandler.h"
#include "Common/Catalog/Model/FileTypes.h"
#include "Common/ThemeLib/Controls/CChoiceButton.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Controls/CDBDateTimeCtrl.h"
#include "Products/Mirell/SearchRules/CMultiSelectionDlg.h"
#include "Products/Mirell/SearchRules/CSelectTimeRangeDlg.h"

#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QRegularExpressionValidator>
#include <QToolButton>

#include <limits>

using namespace Qt::StringLiterals;
using enum typQueryPhraseOper;
using orv::Str;
using orv::TextId;
using Kind = CSearchProperty::Kind;

namespace {

constexpr int WideLabel = 150, WideOperator = 150, MostDays = 36500;
constexpr double LargestFile = 1e13; // bytes

// Catalogs have an older word for the item that stands for all formats of videos.
QString GetShownName(METADATA_TAG field, const CDBLookupListItemRec& item)
{
    return field == MDSF_IMAGE_TYPE && item.KEY == AllFilmFormats ? Str(18333, "Videos") : item.VALUE;
}

} // namespace

CSearchRuleRow::CSearchRuleRow(CSearchProperty rule, CDataManager& dataManager, RuleLayout layout, QWidget* parent)
    : QWidget(parent)
    , m_rule(std::move(rule))
    , m_dataManager(dataManager)
    , m_layout(layout)
    , m_grid(new QGridLayout(this))
    , m_operator(new QComboBox(this))
{
    const bool isWide = layout == RuleLayout::OneLine;
    const QString name = m_rule.GetDisplayName();
    for (const typQueryPhraseOper oper : m_rule.GetOperators())
        m_operator->addItem(m_rule.GetOperatorText(oper), static_cast<int>(oper));
    m_operator->setEnabled(m_operator->count() > 1);
    m_operator->setAccessibleName(Str(123014, "How “%1” is compared").arg(name));
    m_operator->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    if (isWide)
        FixTextWidth(m_operator, WideOperator);

    auto* label = new QLabel(name);
    label->setWordWrap(true);
    FixTextWidth(label, (isWide ? WideLabel : SearchLabelWidth) - Look::Step);
    label->setAlignment(Qt::AlignTop);
    label->setContentsMargins(0, (Look::ControlHeight - fontMetrics().height()) / 2, 0, 0);
    QToolButton* remove = IconButton(u"x-lg"_s, Str(123010, "Remove this rule"), 22, 10);
    m_remove = remove;
    m_grid->setContentsMargins(0, 0, 0, 0);
    m_grid->setSpacing(Look::Step);
    m_grid->addWidget(label, 0, 0, isWide ? 1 : 2, 1);
    m_grid->addWidget(m_operator, 0, 1);
    m_grid->addWidget(remove, 0, isWide ? 3 : 2);
    m_grid->setColumnStretch(isWide ? 2 : 1, 1);
    SetRule(m_rule);

    connect(remove, &QToolButton::clicked, this, &CSearchRuleRow::RemoveClicked);
    connect(m_operator, &QComboBox::activated, this, [this] {
        m_rule.oper = static_cast<typQueryPhraseOper>(m_operator->currentData().toInt());
        m_rule.Normalize();
        SetRule(m_rule);
    });
}

// While people type, the second value may be the smaller one.
CSearchProperty CSearchRuleRow::GetRule() const
{
    CSearchProperty rule = m_rule;
    rule.Normalize();
    return rule;
}

void CSearchRuleRow::SetRule(const CSearchProperty& rule)
{
    m_rule = rule;
    m_operator->setCurrentIndex(m_operator->findData(static_cast<int>(m_rule.oper)));
    MakeEditors();
    Q_EMIT Changed();
}

void CSearchRuleRow::FocusValue()
{
    auto* const editor = m_editors->findChild<QWidget*>({}, Qt::FindDirectChildrenOnly);
    editor->setFocus(Qt::TabFocusReason);
    if (auto* const number = qobject_cast<QAbstractSpinBox*>(editor))
        number->selectAll(); // the focus doesn't do it while another window is still the active one
}

void CSearchRuleRow::MakeEditors()
{
    const bool hadFocus = m_editors && m_editors->isAncestorOf(focusWidget());
    if (m_editors) {
        m_editors->hide();
        m_editors->deleteLater(); // one of them may have asked for this
    }
    m_editors = new QWidget(this);
    auto* grid = new QGridLayout(m_editors);
    grid->setContentsMargins(0, 0, 0, 0);
    grid->setSpacing(Look::Step);
    QWidget* before = m_operator;
    const auto add = [&](QWidget* editor, int row, int column) {
        if (editor->accessibleName().isEmpty()) {
            editor->setAccessibleName(m_rule.GetDisplayName());
            editor->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
        }
        grid->addWidget(editor, row, column);
        setTabOrder(std::exchange(before, editor), editor);
    };
    const bool isDate = m_rule.GetKind() == Kind::Date;
    add(m_rule.oper == InLast ? MakeDaysEditor() : MakeEditor(isDate && m_rule.oper == AtMost), 0, 0);
    if (isDate) {
        if (m_rule.oper == Between)
            add(MakeEditor(1), 1, 0);
        QToolButton* choose = IconButton(u"calendar-range"_s, Str(123015, "Choose the dates"), 22, 13);
        connect(choose, &QToolButton::clicked, this, &CSearchRuleRow::ChooseDates);
        add(choose, 0, 1);
    } else if (m_rule.oper == Between) {
        grid->addWidget(new QLabel(Str(1221, "and")), 0, 1);
        add(MakeEditor(1), 0, 2);
        grid->setColumnStretch(2, 1);
    }
    grid->setColumnStretch(0, 1);
    if (m_layout == RuleLayout::OneLine)
        m_grid->addWidget(m_editors, 0, 2, isDate && m_rule.oper == Between ? 2 : 1, 1);
    else
        m_grid->addWidget(m_editors, 1, 1, 1, isDate ? 2 : 1);
    setTabOrder(before, m_remove);
    if (hadFocus && !m_operator->hasFocus())
        FocusValue();
}

QWidget* CSearchRuleRow::MakeEditor(size_t index)
{
    switch (m_rule.GetKind()) {
    case Kind::Integer:
    case Kind::Double:
        return MakeNumberEditor(index);
    case Kind::Rational:
        return MakeFractionEditor(index);
    case Kind::YesNo: {
        auto* choice = new QComboBox;
        choice->addItems({Str(22150, "Yes"), Str(22151, "No")});
        choice->setCurrentIndex(m_rule.yes ? 0 : 1);
        connect(choice, &QComboBox::activated, this, [this](int place) {
            m_rule.yes = place == 0;
            Q_EMIT Changed();
        });
        return choice;
    }
    case Kind::Date: {
        auto* time = new CDBDateTimeCtrl;
        time->ShowAsField();
        time->SetTime(m_rule.dates[index]);
        connect(time, &CDBDateTimeCtrl::TimeChanged, this, [this, time, index] {
            m_rule.dates[index] = time->GetTime();
            Q_EMIT Changed();
        });
        return time;
    }
    case Kind::List: {
        auto* choose = new CChoiceButton([this] { ChooseItems(); });
        choose->SetSummary(GetChosenText());
        return choose;
    }
    default: {
        auto* text = new QLineEdit(m_rule.text);
        text->setPlaceholderText(Str(1211, "(enter a value)"));
        connect(text, &QLineEdit::textChanged, this, [this](const QString& typed) {
            m_rule.text = typed;
            Q_EMIT Changed();
        });
        return text;
    }
    }
}

QWidget* CSearchRuleRow::MakeNumberEditor(size_t index)
{
    const bool isSize = m_rule.GetField() == MDSF_FILE_SIZE, isRating = m_rule.GetField() == MDSF_DB_RATING;
    const double largest = isRating ? 5 : isSize ? LargestFile : std::numeric_limits<int32_t>::max();
    auto* number = new CMirellNumericEdit({.least = isRating || isSize ? 0 : -largest,
        .greatest = largest,
        .value = m_rule.numbers[index],
        .decimals = m_rule.GetKind() == Kind::Integer || isSize ? 0 : 3,
        .wholeDigits = 15});
    number->setGroupSeparatorShown(isSize);
    connect(number, &CMirellNumericEdit::ValueChanged, this, [this, index](double value) {
        m_rule.numbers[index] = value;
        Q_EMIT Changed();
    });
    return number;
}

QWidget* CSearchRuleRow::MakeFractionEditor(size_t index)
{
    auto* fraction = new QLineEdit(FractionToText(m_rule.rationals[index]));
    fraction->setPlaceholderText(Str(123016, "1/250 or 2.8"));
    fraction->setValidator(new QRegularExpressionValidator(
        QRegularExpression(u"-?(\\d{1,9}(/\\d{0,9})?|\\d{1,5}[.,]\\d{0,4})"_s), fraction));
    connect(fraction, &QLineEdit::textChanged, this, [this, index](const QString& text) {
        m_rule.rationals[index] = FractionFromText(text);
        Q_EMIT Changed();
    });
    return fraction;
}

QWidget* CSearchRuleRow::MakeDaysEditor()
{
    auto* days = new CMirellIntegerEdit(1, MostDays, m_rule.GetDays());
    const auto showUnit
        = [days] { days->setSuffix(u' ' + Str(days->value() == 1 ? TextId(23463, "day") : TextId(23464, "days"))); };
    showUnit();
    connect(days, &CMirellIntegerEdit::editingFinished, days, showUnit);
    connect(days, &CMirellIntegerEdit::valueChanged, this, [this, days] {
        m_rule.SetDays(days->value());
        Q_EMIT Changed();
    });
    return days;
}

void CSearchRuleRow::ChooseDates()
{
    CSelectTimeRangeDlg dialog(window(), m_rule);
    if (dialog.exec() == QDialog::Accepted)
        SetRule(dialog.GetRule());
}

QString CSearchRuleRow::GetChosenText() const
{
    QStringList names;
    if (const CMetadataHandler* fields = m_dataManager.IsConnected() ? m_dataManager.GetMetadataHandler() : nullptr)
        for (const int64_t item : m_rule.chosen)
            if (const auto known = fields->GetFieldDefinition(m_rule.GetField()).FindLookupItemByID(item))
                names.append(GetShownName(m_rule.GetField(), *known));
    names += m_rule.unknown;
    return names.isEmpty() ? Str(1211, "(enter a value)") : names.join(QStringLiteral(", "));
}

void CSearchRuleRow::ChooseItems()
{
    if (!m_dataManager.IsConnected())
        return;
    CMultiSelectionDlg dialog(this, m_rule.GetDisplayName());
    for (const CDBLookupListItemRec& item :
        m_dataManager.GetMetadataHandler()->GetFieldDefinition(m_rule.GetField()).GetLookupItems())
        dialog.AddItem(item.LLITEM_ID, GetShownName(m_rule.GetField(), item));
    dialog.SetChosen(m_rule.chosen);
    if (dialog.exec() != QDialog::Accepted)
        return;
    m_rule.chosen = dialog.GetChosen();
    m_rule.unknown.clear();
    MakeEditors();
    Q_EMIT Changed();
}
