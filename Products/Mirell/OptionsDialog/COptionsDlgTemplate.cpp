#include "Products/Mirell/OptionsDialog/COptionsDlgTemplate.h"

#include "Common/ThemeLib/Controls/CMirellColorButton.h"
#include "Common/ThemeLib/Controls/CMirellFancySlider.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QButtonGroup>
#include <QRadioButton>
#include <QScopedValueRollback>

using namespace orv;

namespace {

constexpr int LabelWidth = 170, FieldWidth = 260, NumberWidth = 100;

int NearestChoice(const std::vector<COptionsDlgTemplate::Choice>& choices, int value)
{
    const auto distance = [value](const auto& choice) { return std::abs(int64_t(choice.value) - value); };
    return int(std::ranges::min_element(choices, {}, distance) - choices.begin());
}

template<typename Layout>
Layout* BareLayout(QWidget* holder)
{
    auto* layout = new Layout(holder);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(Look::RowGap);
    return layout;
}

} // namespace

PageValue<bool> Not(const PageValue<bool>& value)
{
    return {[=] { return !value.get(); }, [=](bool on) { value.set(!on); }};
}

PageValue<bool> Bit(const PageValue<int>& bits, int bit)
{
    return {
        [=] { return (bits.get() & bit) != 0; }, [=](bool on) { bits.set(on ? bits.get() | bit : bits.get() & ~bit); }};
}

PageValue<bool> Is(const PageValue<int>& value, int on, int off)
{
    return {[=] { return value.get() == on; }, [=](bool is) { value.set(is ? on : off); }};
}

PageValue<int> AsNumber(const PageValue<bool>& value)
{
    return {[=] { return int(value.get()); }, [=](int number) { value.set(number != 0); }};
}

PageValue<QString> AsPath(const PageValue<ItemId>& place, const QString& whenEmpty)
{
    return {[=] { return place.get().IsPath() ? place.get().Path() : whenEmpty; },
        [=](const QString& path) { place.set(ItemId::FromPath(path)); }};
}

COptionsDlgTemplate::COptionsDlgTemplate(COptions& options, IBrowser* browser, uint64_t changeBits)
    : CFormPage(LabelWidth)
    , m_options(options)
    , m_pBrowser(browser)
    , m_changeBits(changeBits)
{
}

std::vector<COptionsDlgTemplate::Choice> COptionsDlgTemplate::Numbered(const QStringList& texts)
{
    std::vector<Choice> choices;
    for (const QString& text : texts)
        choices.push_back({text, int(choices.size())});
    return choices;
}

QWidget* COptionsDlgTemplate::AddCheck(const QString& text, const PageValue<bool>& value)
{
    QCheckBox* box = CFormPage::AddCheck(text);
    connect(box, &QCheckBox::toggled, this, [=, this](bool on) { Change(value, on); });
    Show([=] { box->setChecked(value.get()); });
    return box;
}

QWidget* COptionsDlgTemplate::AddChoice(
    const QString& label, const PageValue<int>& value, const std::vector<Choice>& choices)
{
    auto* list = new QComboBox;
    for (const Choice& choice : choices)
        list->addItem(choice.text);
    const auto chosen = [=, this](int row) { Change(value, choices[size_t(row)].value); };
    connect(list, &QComboBox::currentIndexChanged, this, chosen);
    connect(list, &QComboBox::activated, this, chosen); // also the one that was only the nearest
    Show([=] { list->setCurrentIndex(NearestChoice(choices, value.get())); });
    AddRow(label, list, FieldWidth);
    return list;
}

QWidget* COptionsDlgTemplate::AddRadios(
    const QString& label, const PageValue<int>& value, const std::vector<Choice>& choices)
{
    auto* holder = new QWidget;
    auto* column = BareLayout<QVBoxLayout>(holder);
    auto* group = new QButtonGroup(holder);
    for (const Choice& choice : choices) {
        auto* button = new QRadioButton(choice.text);
        group->addButton(button, column->count());
        column->addWidget(button, 0, Qt::AlignLeft); // a click beside its text would do nothing
    }
    connect(group, &QButtonGroup::idClicked, this, [=, this](int row) { Change(value, choices[size_t(row)].value); });
    Show([=] { group->button(NearestChoice(choices, value.get()))->setChecked(true); });
    AddRow(label, holder);
    QLabel* caption = findChildren<QLabel*>(Qt::FindDirectChildrenOnly).back();
    caption->setAlignment(Qt::AlignTop);
    caption->setContentsMargins(
        0, std::max(0, group->button(0)->sizeHint().height() - fontMetrics().height()) / 2, 0, 0);
    return holder;
}

QWidget* COptionsDlgTemplate::AddNumber(
    const QString& label, const PageValue<int>& value, int least, int most, const QString& unit)
{
    const PageValue<double> real{[=] { return double(value.get()); }, [=](double next) { value.set(int(next)); }};
    auto* field = static_cast<CMirellNumericEdit*>(AddNumber(label, real, least, most, 0));
    field->setSuffix(unit.isEmpty() ? unit : u' ' + unit);
    return field;
}

QWidget* COptionsDlgTemplate::AddNumber(
    const QString& label, const PageValue<double>& value, double least, double most, int decimals)
{
    auto* field = new CMirellNumericEdit({.least = least,
        .greatest = most,
        .decimals = decimals,
        .step = decimals > 0 ? std::pow(0.1, decimals) * 5 : 1});
    connect(field, &CMirellNumericEdit::ValueChanged, this, [=, this](double next) { Change(value, next); });
    Show([=] { field->SetValue(value.get()); });
    AddRow(label, field, NumberWidth);
    return field;
}

QWidget* COptionsDlgTemplate::AddSlider(const QString& label, const PageValue<int>& value, int least, int most)
{
    auto* slider = new CMirellFancySlider;
    slider->SetRange(least, most, value.get());
    for (const auto news : {&CValueControl::ValueChanging, &CValueControl::ValueChanged})
        connect(slider, news, this, [=, this] { Change(value, int(std::lround(slider->GetValue()))); });
    Show([=] { slider->SetValue(value.get()); });
    AddRow(label, slider, FieldWidth);
    return slider;
}

QWidget* COptionsDlgTemplate::AddText(const QString& label, const PageValue<QString>& value, int longest)
{
    auto* field = new QLineEdit;
    if (longest > 0)
        field->setMaxLength(longest);
    connect(field, &QLineEdit::textEdited, this, [=, this](const QString& text) { Change(value, text); });
    Show([=] {
        if (field->text() != value.get())
            field->setText(value.get());
    });
    AddRow(label, field, longest > 0 && longest < 8 ? NumberWidth : FieldWidth);
    return field;
}

QWidget* COptionsDlgTemplate::AddChooser(
    const QString& label, const PageValue<QString>& value, std::function<QString()> choose)
{
    auto* holder = new QWidget;
    auto* row = BareLayout<QHBoxLayout>(holder);
    auto* field = new QLineEdit;
    field->setReadOnly(true);
    field->setAccessibleName(QString(label).remove(u'&'));
    QPushButton* button = PushButton(Str(222223, "Browse…"));
    row->addWidget(field, 1);
    row->addWidget(button);
    holder->setFocusProxy(button);
    connect(button, &QPushButton::clicked, this, [=, this] {
        if (const QString chosen = choose(); !chosen.isEmpty())
            Change(value, chosen);
    });
    Show([=] { field->setText(value.get()); });
    AddRow(label, holder);
    return holder;
}

QWidget* COptionsDlgTemplate::AddFolder(const QString& label, const PageValue<QString>& path, const QString& title)
{
    return AddChooser(label, path, [=, this] { return BrowseForFolderDialog(window(), path.get(), title); });
}

QWidget* COptionsDlgTemplate::AddColour(const QString& label, const PageValue<ColorRef>& value)
{
    auto* button = new CMirellColorButton(label, ToQColor(value.get()));
    connect(
        button, &CMirellColorButton::ColorChanged, this, [=, this] { Change(value, ToColorRef(button->GetColor())); });
    Show([=] { button->SetColor(ToQColor(value.get())); });
    AddRow(label, button, NumberWidth);
    return button;
}

QWidget* COptionsDlgTemplate::AddButton(const QString& text, std::function<void()> run)
{
    QPushButton* button = PushButton(text);
    connect(button, &QPushButton::clicked, this, [=, this] {
        run();
        Changed();
    });
    AddRow({}, button, button->sizeHint().width());
    return button;
}

void COptionsDlgTemplate::AddLiveNote(std::function<QString()> text)
{
    QLabel* note = Note({});
    note->setTextFormat(Qt::PlainText);
    Show([=] { note->setText(text()); });
    AddRow({}, note);
}

void COptionsDlgTemplate::Show(std::function<void()> show)
{
    const QScopedValueRollback showing(m_isShowing, true);
    m_shows.emplace_back(std::move(show))();
}

void COptionsDlgTemplate::Changed()
{
    const QScopedValueRollback showing(m_isShowing, true);
    for (const auto& show : m_shows)
        show();
}

void COptionsDlgTemplate::EnabledIf(QWidget* control, std::function<bool()> condition)
{
    QList<QWidget*> widgets{control};
    for (QLabel* label : findChildren<QLabel*>())
        if (label->buddy() == control)
            widgets << label;
    Show([=] {
        for (QWidget* widget : widgets)
            widget->setEnabled(condition());
    });
}

void COptionsDlgTemplate::Require(QWidget* control, std::function<QString()> whyNot)
{
    m_requirements.emplace_back(control, std::move(whyNot));
}

bool COptionsDlgTemplate::ValidatePage()
{
    for (const auto& [control, whyNot] : m_requirements)
        if (const QString reason = whyNot(); !reason.isEmpty()) {
            MirellMessageBox(window(), reason);
            control->setFocus(Qt::TabFocusReason);
            return false;
        }
    return true;
}

void COptionsDlgTemplate::OnDefaults()
{
    for (const Binding& binding : m_bindings)
        binding.reset();
    Changed();
}

void COptionsDlgTemplate::SaveToOptions(COptions& to, bool alsoUnchanged) const
{
    for (const Binding& binding : m_bindings)
        if (alsoUnchanged || binding.isChanged())
            binding.store(to);
}

void COptionsDlgTemplate::AddChangeMask(OptionsChange& change) const
{
    bool isChanged = false;
    for (const Binding& binding : m_bindings)
        if (binding.isChanged()) {
            isChanged = true;
            change.mask |= binding.alsoChanges;
            if (binding.key)
                change.settings.insert(*binding.key);
        }
    if (!isChanged && !change.wasReset)
        return;
    change.isAnything = true;
    change.mask |= m_changeBits;
    for (const auto& then : m_afterSaving)
        then(change);
}
