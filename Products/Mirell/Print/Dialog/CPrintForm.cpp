#include "Products/Mirell/Print/Dialog/CPrintForm.h"

#include "Common/ThemeLib/Controls/CMirellColorButton.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCheckBox>
#include <QComboBox>
#include <QVBoxLayout>

using orv::Str;

CPrintForm::CPrintForm(CPrintSession& session, int labelWidth)
    : CFormPage(labelWidth)
    , m_session(session)
{
}

void CPrintForm::Follow(const std::function<void()>& show)
{
    show();
    connect(&m_session, &CPrintSession::Changed, this, show);
}

void CPrintForm::EnableWhen(std::initializer_list<QWidget*> widgets, const Condition& condition)
{
    for (QWidget* widget : widgets)
        Follow([this, widget, condition] { widget->setEnabled(condition(m_session.setup)); });
}

void CPrintForm::AddWide(QWidget* widget)
{
    // Beside its words a button takes no click.
    const bool isButton = qobject_cast<QAbstractButton*>(widget);
    static_cast<QVBoxLayout*>(layout())->addWidget(widget, 0, isButton ? Qt::AlignLeft : Qt::Alignment());
}

CMirellNumericEdit* CPrintForm::AddNumber(
    const QString& label, const CMirellNumericEdit::Rules& rules, const Value<int>& value)
{
    auto* edit = new CMirellNumericEdit(rules);
    AddRow(label, edit);
    Follow([this, edit, value] {
        if (edit->GetInt() != value(m_session.setup))
            edit->SetValue(value(m_session.setup));
    });
    connect(edit, &CMirellNumericEdit::ValueChanged, this, [this, edit, value] {
        value(m_session.setup) = edit->GetInt();
        m_session.Touch();
    });
    return edit;
}

double CPrintForm::GetUnitFactor() const
{
    constexpr double MillimetresInInch = 25.4;
    return m_session.setup.IsForFiles() || !m_session.isMetric ? 1 : MillimetresInInch;
}

CMirellNumericEdit* CPrintForm::AddLength(const QString& label, const Value<double>& value)
{
    const bool isPixels = m_session.setup.IsForFiles();
    const double factor = GetUnitFactor();
    const int decimals = isPixels ? 0 : m_session.isMetric ? 1 : 2;
    auto* edit = new CMirellNumericEdit({.greatest = isPixels ? 3000 : 100 * factor,
        .decimals = decimals,
        .unit = u' '
            + (isPixels                  ? Str(13393, "px")
                    : m_session.isMetric ? Str(13360, "mm")
                                         : Str(13358, "inches")),
        .step = isPixels || m_session.isMetric ? 1 : 0.1});
    AddRow(label, edit);
    Follow([this, edit, value, factor, rounding = 0.51 * std::pow(10, -decimals)] {
        const double shown = value(m_session.setup) * factor;
        if (std::abs(edit->GetValue() - shown) > rounding)
            edit->SetValue(shown);
    });
    connect(edit, &CMirellNumericEdit::ValueChanged, this, [this, edit, value, factor] {
        value(m_session.setup) = edit->GetValue() / factor;
        m_session.Touch();
    });
    return edit;
}

QCheckBox* CPrintForm::AddSwitch(const QString& text, const Value<bool>& value)
{
    auto* box = new QCheckBox(text);
    AddWide(box);
    Follow([this, box, value] { box->setChecked(value(m_session.setup)); });
    connect(box, &QCheckBox::clicked, this, [this, value](bool isOn) {
        value(m_session.setup) = isOn;
        m_session.Touch();
    });
    return box;
}

QComboBox* CPrintForm::AddList(const QString& label, const Choices& choices, const Value<int>& value)
{
    auto* list = new QComboBox;
    list->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    for (const auto& [number, text] : choices)
        list->addItem(text, number);
    AddRow(label, list);
    Follow([this, list, value] {
        if (const int found = list->findData(value(m_session.setup)); found >= 0)
            list->setCurrentIndex(found);
    });
    connect(list, &QComboBox::activated, this, [this, list, value] {
        value(m_session.setup) = list->currentData().toInt();
        m_session.Touch();
    });
    return list;
}

CMirellColorButton* CPrintForm::AddColour(const QString& label, const Value<orv::ColorRef>& value)
{
    auto* button = new CMirellColorButton(label, orv::ToQColor(value(m_session.setup)));
    AddRow(label, button, button->sizeHint().width());
    Follow([this, button, value] { button->SetColor(orv::ToQColor(value(m_session.setup))); });
    connect(button, &CMirellColorButton::ColorChanged, this, [this, value](const QColor& colour) {
        value(m_session.setup) = orv::ToColorRef(colour);
        m_session.Touch();
    });
    return button;
}

CMirellSpinControlAndSlider* CPrintForm::AddSlider(
    const QString& label, int least, int greatest, const Value<int>& value)
{
    auto* slider = new CMirellSpinControlAndSlider(label, {.least = double(least), .greatest = double(greatest)});
    AddWide(slider);
    Follow([this, slider, value] {
        if (int(slider->GetValue()) != value(m_session.setup))
            slider->SetValue(value(m_session.setup));
    });
    const auto take = [this, value](double position) {
        if (std::exchange(value(m_session.setup), qRound(position)) != qRound(position))
            m_session.Touch();
    };
    connect(slider, &CMirellSpinControlAndSlider::ValueChanging, this, take);
    connect(slider, &CMirellSpinControlAndSlider::ValueChanged, this, take);
    return slider;
}
