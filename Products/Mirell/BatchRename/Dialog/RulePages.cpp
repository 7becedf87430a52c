#include "Products/Mirell/BatchRename/Dialog/RulePages.h"

#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/CMirellEdit.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Controls/LetType.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/Dialogs/CLettersEdit.h"
#include "Products/Mirell/Controls/CMultiplePropertyPickerDialog.h"

#include <QCheckBox>
#include <QComboBox>
#include <QHBoxLayout>
#include <QToolButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;
using orv::Str;
using Params = CBatchFileRenameParams;

namespace {

constexpr int LongestText = 260, HighestPosition = 10'000, HighestNumber = 999'999'999, MostTemplates = 20;
constexpr int LabelWidth = 110, NumberWidth = 110, ChoiceWidth = 260;

orv::RegKey Settings()
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath)};
}
const QString s_historyValue = u"RenameHistTemplates"_s;

QStringList GetHistory()
{
    QStringList templates;
    static_cast<void>(Settings().GetMultiString(s_historyValue, templates));
    return templates;
}

QWidget* Beside(QWidget* field, QWidget* button)
{
    auto* both = new QWidget;
    auto* row = new QHBoxLayout(both);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(8);
    row->addWidget(field, 1);
    row->addWidget(button);
    both->setFocusProxy(field);
    return both;
}

class RulePage : public CFormPage {
public:
    RulePage(bool& isEnabled, std::function<void()> changed)
        : CFormPage(LabelWidth)
        , m_isEnabled(isEnabled)
        , m_changed(std::move(changed))
    {
    }

    QComboBox* AddChoice(const QString& label, const QStringList& texts, auto& value)
    {
        auto* choice = new QComboBox;
        choice->addItems(texts);
        choice->setCurrentIndex(int(value));
        AddRow(label, choice, ChoiceWidth);
        connect(choice, &QComboBox::activated, this, [this, &value](int chosen) {
            value = std::remove_reference_t<decltype(value)>(chosen);
            Changed();
        });
        return choice;
    }
    CMirellNumericEdit* AddNumber(const QString& label, int& value, int least, int greatest = HighestPosition)
    {
        auto* number
            = new CMirellNumericEdit({.least = double(least), .greatest = double(greatest), .value = double(value)});
        AddRow(label, number, NumberWidth);
        connect(number, &CMirellNumericEdit::ValueChanged, this, [this, &value](double typed) {
            value = int(typed);
            Changed();
        });
        return number;
    }
    QLineEdit* AddText(const QString& label, QString& value)
    {
        auto* text = new QLineEdit(value);
        text->setMaxLength(LongestText);
        AddRow(label, text);
        Follow(text, value);
        return text;
    }
    void AddTextWithFields(const QString& label, QString& value)
    {
        auto* text = new QLineEdit(value);
        text->setMaxLength(LongestText);
        text->setAccessibleName(label);
        AddRow(label, Beside(text, InsertButton(text)));
        Follow(text, value);
    }
    QCheckBox* AddFlag(const QString& text, bool& value)
    {
        QCheckBox* check = AddCheck(text, value);
        connect(check, &QCheckBox::clicked, this, [this, &value](bool isOn) {
            value = isOn;
            Changed();
        });
        return check;
    }
    void Follow(QLineEdit* text, QString& value)
    {
        connect(text, &QLineEdit::textChanged, this, [this, &value](const QString& typed) {
            value = typed;
            Changed();
        });
    }
    // Placeholders of fields, in place of what is selected.
    QToolButton* InsertButton(QLineEdit* text)
    {
        QToolButton* insert = TextButton(u"plus"_s, Str(264010, "Insert…"));
        connect(insert, &QToolButton::clicked, this, [text] {
            CMultiplePropertyPickerDialog picker(text->window(), Str(264011, "Insert properties"),
                [](const FieldInfo& field) { return field.text != 0; });
            if (picker.exec() == QDialog::Accepted)
                text->insert(GetFieldPlaceholders(picker.GetFields()));
            text->setFocus();
        });
        return insert;
    }

    // Which fields count depends on others.
    void KeepEnabled(std::function<void()> enable)
    {
        m_enable = std::move(enable);
        m_enable();
    }
    void Changed()
    {
        m_isEnabled = true; // who changes a rule wants it
        if (m_enable)
            m_enable();
        m_changed();
    }

private:
    bool& m_isEnabled;
    std::function<void()> m_changed, m_enable;
};

QString CaseSensitive()
{
    return Str(264012, "Match upper and lower case");
}
QString IncludeExtension()
{
    return Str(264013, "Also in the extension");
}

// ---- a page for each kind

void Fill(RulePage& page, Params::TemplateRule& rule)
{
    auto* pattern = new QComboBox;
    LetType(*pattern);
    pattern->lineEdit()->setMaxLength(LongestText);
    pattern->setAccessibleName(Str(41117, "Template"));
    pattern->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    pattern->addItems(GetHistory());
    pattern->setCurrentIndex(-1);
    pattern->setEditText(rule.pattern);
    QToolButton* forget = IconButton(u"eraser"_s, Str(264084, "Forget all templates"));
    QObject::connect(forget, &QToolButton::clicked, &page, [pattern] {
        Settings().SetMultiString(s_historyValue, {});
        pattern->clear();
        pattern->setFocus();
    });
    page.AddRow(Str(41117, "Template"), Beside(Beside(pattern, forget), page.InsertButton(pattern->lineEdit())));
    page.setFocusProxy(pattern);
    pattern->lineEdit()->selectAll();
    page.AddNote(Str(264014, "# is a digit of the number, * the name that the"));
    page.Follow(pattern->lineEdit(), rule.pattern);

    page.AddChoice(Str(264015, "Numbering"), {Str(264016, "Numbers: 1, 2, 3"), Str(264017, "Letters: A, B, C")},
        rule.numberingStyle);
    QComboBox* start = page.AddChoice(Str(264018, "Begin"),
        {Str(264019, "With the first number below"), Str(264020, "With the number in the first name")},
        rule.numberingStartAt);
    CMirellNumericEdit* number = page.AddNumber(Str(264021, "First number"), rule.fixedValue, 0, HighestNumber);

    // Each style keeps its own beginning while the other one is tried.
    const bool beginsWithLetters = rule.numberingStyle == Numbering::Letters;
    if (beginsWithLetters)
        number->SetValue(1);
    auto* letters = new CLettersEdit(beginsWithLetters ? rule.fixedValue : 0);
    page.AddRow(Str(264022, "First letters"), letters, NumberWidth);
    QObject::connect(letters, &QLineEdit::textEdited, &page, &RulePage::Changed);
    page.KeepEnabled([&rule, start, number, letters] {
        const bool hasLetters = rule.numberingStyle == Numbering::Letters;
        rule.fixedValue = hasLetters ? letters->GetNumber() : number->GetInt();
        if (hasLetters) { // names hold numbers
            rule.numberingStartAt = Params::NumberingStart::FixedValue;
            start->setCurrentIndex(0);
        }
        start->setEnabled(!hasLetters);
        number->setEnabled(!hasLetters && rule.numberingStartAt == Params::NumberingStart::FixedValue);
        letters->setEnabled(hasLetters);
    });
}

void Fill(RulePage& page, Params::CaseChangeRule& rule)
{
    const QStringList cases{Str(264023, "As it is"), Str(264024, "lower case"), Str(264025, "UPPER CASE"),
        Str(264026, "First Letters Of Words")};
    page.AddChoice(Str(264027, "Name"), cases, rule.name);
    page.AddChoice(Str(264028, "Extension"), cases.first(3), rule.extension);
}

void Fill(RulePage& page, Params::RemoveRule& rule)
{
    page.AddChoice(Str(264029, "From"), {Str(264030, "A position"), Str(264031, "A text")}, rule.start);
    QWidget* position = page.AddNumber(Str(264032, "Position"), rule.removeFromPosition, 1);
    QWidget* startText = page.AddText(Str(264033, "First text"), rule.startDelimiter);
    page.AddChoice(Str(264034, "Up to"),
        {Str(264035, "A number of characters"), Str(264031, "A text"), Str(264036, "The end")}, rule.end);
    QWidget* count = page.AddNumber(Str(264037, "Characters"), rule.numberToRemove, 0);
    QWidget* endText = page.AddText(Str(264038, "Last text"), rule.endDelimiter);
    page.AddFlag(Str(264039, "Remove these texts, too"), rule.removeDelimiters);
    page.AddFlag(Str(264040, "Count and search from the end"), rule.reverse);
    page.AddFlag(IncludeExtension(), rule.includeExtension);
    QWidget* matchesCase = page.AddFlag(CaseSensitive(), rule.caseSensitive);
    page.KeepEnabled([=, &rule] {
        position->setEnabled(rule.start == Params::RemoveStart::Position);
        startText->setEnabled(rule.start == Params::RemoveStart::StartDelimiter);
        count->setEnabled(rule.end == Params::RemoveEnd::Count);
        endText->setEnabled(rule.end == Params::RemoveEnd::EndDelimiter);
        matchesCase->setEnabled(
            rule.start == Params::RemoveStart::StartDelimiter || rule.end == Params::RemoveEnd::EndDelimiter);
    });
}

void Fill(RulePage& page, Params::SearchReplaceRule& rule)
{
    page.AddText(Str(264041, "Find"), rule.searchFor);
    page.AddTextWithFields(Str(264042, "Replace with"), rule.replaceWith);
    page.AddFlag(CaseSensitive(), rule.caseSensitive);
    page.AddFlag(IncludeExtension(), rule.includeExtension);
}

void Fill(RulePage& page, Params::AddRule& rule)
{
    using Location = Params::AddLocation;
    page.AddTextWithFields(Str(264043, "Text"), rule.stringToAdd);
    page.AddChoice(Str(264044, "Where"),
        {Str(264045, "At the beginning"), Str(264046, "At the end"), Str(264047, "At a position"),
            Str(264048, "Before a text"), Str(264049, "After a text")},
        rule.location);
    QWidget* position = page.AddNumber(Str(264032, "Position"), rule.addIndex, 1);
    QWidget* before = page.AddText(Str(264050, "Before"), rule.addBeforeText);
    QWidget* after = page.AddText(Str(264051, "After"), rule.addAfterText);
    page.AddFlag(Str(264052, "In place of as many characters"), rule.overwriteExistingName);
    QWidget* reverse = page.AddFlag(Str(264040, "Count and search from the end"), rule.reverse);
    page.AddFlag(IncludeExtension(), rule.includeExtension);
    QWidget* matchesCase = page.AddFlag(CaseSensitive(), rule.caseSensitive);
    page.KeepEnabled([=, &rule] {
        position->setEnabled(rule.location == Location::Index);
        before->setEnabled(rule.location == Location::BeforeText);
        after->setEnabled(rule.location == Location::AfterText);
        const bool hasText = rule.location == Location::BeforeText || rule.location == Location::AfterText;
        matchesCase->setEnabled(hasText);
        reverse->setEnabled(hasText || rule.location == Location::Index);
    });
}

void Fill(RulePage& page, Params::StripSpacesRule& rule)
{
    page.AddChoice(Str(264053, "Spaces"),
        {Str(264054, "Remove all"), Str(264055, "Remove those at both ends"), Str(264056, "Keep one of several"),
            Str(264057, "Replace each")},
        rule.type);
    QWidget* with = page.AddText(Str(264042, "Replace with"), rule.replaceWith);
    page.KeepEnabled([&rule, with] { with->setEnabled(rule.type == Params::StripSpacesType::ReplaceWith); });
}

} // namespace

QString GetRuleName(size_t kind)
{
    constexpr std::array names{orv::TextId(41117, "Template"), orv::TextId(41118, "Change case"),
        orv::TextId(41119, "Remove text"), orv::TextId(41120, "Search and replace"), orv::TextId(41190, "Add text"),
        orv::TextId(41191, "Remove spaces")};
    return Str(names.at(kind));
}

QWidget* MakeRulePage(Params::RenameRule& rule, const std::function<void()>& changed)
{
    auto* page = new RulePage(rule.isEnabled, changed);
    page->AddHeading(GetRuleName(rule.settings.index()));
    std::visit([page](auto& own) { Fill(*page, own); }, rule.settings);
    auto* top = new QWidget; // short pages keep their rows together
    auto* column = new QVBoxLayout(top);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(page);
    column->addStretch();
    top->setFocusProxy(page);
    return top;
}

void RememberTemplate(const QString& pattern)
{
    QStringList templates = GetHistory();
    templates.removeAll(pattern);
    if (!pattern.isEmpty())
        templates.prepend(pattern);
    Settings().SetMultiString(s_historyValue, templates.first(std::min<qsizetype>(templates.size(), MostTemplates)));
}
