#include "Common/ZozuDez/Develop/CDevelopSettingsDlg.h"

#include "Common/Presets/CORVPresetManager.h"
#include "Common/ThemeLib/CMirellEdit.h"
#include "Common/ThemeLib/Controls/LetType.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/ZozuDez/Develop/DevelopGroupTable.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

using enum DevelopGroup;

const QString s_chosenValue = u"DevelopSettingsFlags"_s;

struct SingleValue {
    DevelopGroup value;
    int title;
};

// In the order in which the panel has them.
constexpr SingleValue s_general[] = {
    {ExposureTreatment, TextId(301000, "Treatment")},
    {ExposureAmount, TextId(301001, "Exposure")},
    {HighlightRecovery, TextId(301002, "Highlights")},
    {FillLight, TextId(301003, "Fill light")},
    {Contrast, TextId(301004, "Contrast")},
    {Saturation, TextId(301005, "Saturation")},
    {Vibrance, TextId(301006, "Vibrance")},
    {Clarity, TextId(301007, "Clarity")},
    {Dehaze, TextId(301008, "Dehaze")},
};
constexpr SingleValue s_effects[] = {
    {CrossProcess, TextId(301009, "Cross process")},
    {PhotoEffect, TextId(301010, "Photo effect")},
    {AddColor, TextId(150103, "Add colour")},
    {GradientMap, TextId(301012, "Gradient map")},
    {Grain, TextId(301013, "Grain")},
};

// What suits other pictures too, until the person chooses otherwise.
DevelopGroupSelection GetUsualChoice()
{
    constexpr DevelopGroupSelection local{
        TuningBrushes, TuningGradients, TuningRadialGradients, DetailBrushes, DetailGradients, DetailRadialGradients};
    const DevelopGroupSelection usual = (GetTabGroups(DevelopTab::Tune) | GetTabGroups(DevelopTab::Detail)) & ~local;
    const QByteArray stored = GetDevelopKey().GetString(s_chosenValue, {}).toLatin1();
    bool isNumber = false;
    const auto chosen = DevelopGroupSelection::FromMask(stored.toULongLong(&isNumber, 16));
    return isNumber && !chosen.IsEmpty() ? chosen : usual;
}

} // namespace

CDevelopSettingsDlg::CDevelopSettingsDlg(QWidget* owner, const QString& title, const QString& action)
    : CMirellDialog(owner, title, 460)
    , m_action(SetAction(action))
{
}

void CDevelopSettingsDlg::OfferChoice(std::optional<DevelopGroupSelection> selected)
{
    const DevelopGroupSelection chosen = selected.value_or(GetUsualChoice());
    FixTextWidth(this, 820);
    auto* columns = new QHBoxLayout;
    columns->setSpacing(Look::Step * 4);
    const auto newColumn = [columns] {
        auto* column = new QVBoxLayout;
        column->setSpacing(Look::Step);
        columns->addLayout(column, 1);
        return column;
    };
    const auto add = [&](QVBoxLayout* column, const QString& text, DevelopGroupSelection selects) {
        auto* check = new QCheckBox(text);
        check->setChecked(chosen.HasAny(selects));
        column->addWidget(check);
        m_choices.push_back({check, selects});
        connect(check, &QCheckBox::toggled, this, &CDevelopSettingsDlg::UpdateAction);
        return check;
    };
    const auto addValues = [&](QVBoxLayout* column, std::span<const SingleValue> values) {
        for (const SingleValue& value : values)
            add(column, Str(value.title), {value.value});
    };

    QVBoxLayout* values = newColumn();
    QCheckBox* treatment = nullptr;
    std::vector<QCheckBox*> needTreatment; // they act on pictures in colour, or on those without
    for (const DevelopTab tab : AllDevelopTabs) {
        QVBoxLayout* column = newColumn();
        column->addWidget(Heading(GetTabTitle(tab)));
        for (const DevelopGroupInfo& group : GetDevelopGroups()) {
            if (group.tab != tab || group.groups.IsEmpty() || group.groups.Has(RedEye))
                continue;
            const bool isGeneral = group.groups == DevelopGroupSelection::ExposureValues();
            if (isGeneral || group.groups == DevelopGroupSelection::Effects()) {
                if (!isGeneral)
                    values->addSpacing(Look::Step * 2);
                values->addWidget(Heading(Str(group.title)));
                addValues(values, isGeneral ? std::span<const SingleValue>(s_general) : s_effects);
                if (isGeneral)
                    treatment = m_choices[m_choices.size() - std::size(s_general)].check;
                continue;
            }
            QCheckBox* check = add(column, Str(group.title), group.groups);
            if (group.groups.Has(AdvancedHSL) || group.groups.Has(AdvancedBlackAndWhite))
                needTreatment.push_back(check);
        }
        column->addStretch();
    }
    values->addStretch();
    for (QCheckBox* check : needTreatment)
        connect(check, &QCheckBox::toggled, treatment,
            [treatment](bool isOn) { isOn ? treatment->setChecked(true) : void(); });

    auto* buttons = new QHBoxLayout;
    for (const bool isOn : {true, false}) {
        QPushButton* button = PushButton(isOn ? Str(301014, "All") : Str(301015, "None"));
        button->setAutoDefault(false);
        button->setFocusPolicy(Qt::TabFocus); // after a click, Enter means the dialog's action
        connect(button, &QPushButton::clicked, this, [this, isOn] {
            for (const Choice& choice : m_choices)
                choice.check->setChecked(isOn);
        });
        buttons->addWidget(button);
    }
    buttons->addStretch();
    Body()->addLayout(columns);
    Body()->addLayout(buttons);
    UpdateAction();
}

void CDevelopSettingsDlg::AskForPresetName(CORVPreset::PresetTypes type)
{
    m_type = type;
    m_name = new QComboBox;
    LetType(*m_name);
    m_name->setAccessibleName(Str(150013, "Name"));
    m_name->addItems(CORVPresetManager::Instance().GetPresetNames(type));
    m_name->setValidator(new CTextRules(
        {.maxChars = CORVPreset::s_longestName, .refused = CORVPreset::s_refusedCharacters.toString()}, m_name));
    m_name->clearEditText();
    m_name->lineEdit()->setPlaceholderText(Str(301016, "A new name, or one that is there"));
    auto* row = new QHBoxLayout;
    row->addWidget(new QLabel(Str(150013, "Name")));
    row->addWidget(m_name, 1);
    Body()->insertLayout(0, row);
    connect(m_name, &QComboBox::editTextChanged, this, &CDevelopSettingsDlg::UpdateAction);
    m_name->setFocus();
    UpdateAction();
}

DevelopGroupSelection CDevelopSettingsDlg::GetSelection() const
{
    DevelopGroupSelection selection;
    for (const Choice& choice : m_choices)
        if (choice.check->isChecked())
            selection = selection | choice.selects;
    return selection;
}

QString CDevelopSettingsDlg::GetPresetName() const
{
    return m_name->currentText().trimmed();
}

void CDevelopSettingsDlg::UpdateAction()
{
    m_action->setEnabled((m_choices.empty() || !GetSelection().IsEmpty()) && (!m_name || !GetPresetName().isEmpty()));
}

void CDevelopSettingsDlg::accept()
{
    if (m_name && CORVPresetManager::Instance().FindPresetByName(GetPresetName(), m_type)
        && MirellMessageBox(this, Str(150015, "There is a preset “%1” already. Replace it?").arg(GetPresetName()),
               MessageButtons::OkCancel, MessageIcon::Question,
               {.action = Str(150016, "Replace"), .defaultAnswer = MessageAnswer::Cancel})
            != MessageAnswer::Ok)
        return;
    if (!m_choices.empty())
        GetDevelopKey().SetString(s_chosenValue, QString::number(GetSelection().ToMask(), 16));
    CMirellDialog::accept();
}

} // namespace orv
