#include "Products/Mirell/Sync/Devices/CAcquireSyncDeleteSettings.h"

#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QButtonGroup>
#include <QComboBox>
#include <QRadioButton>

using orv::Str;
using orv::TextId;
using Rule = AcquireSyncSettings::Rule;

namespace {

constexpr int ByRule = 1, Indent = 24;

CMirellIntegerEdit* MakeNumber(int value, int most, const QString& name)
{
    auto* const box = new CMirellIntegerEdit(0, most, value);
    box->setAccessibleName(name);
    return box;
}

} // namespace

CAcquireSyncDeleteSettings::CAcquireSyncDeleteSettings(QWidget* owner, AcquireSyncSettings& settings)
    : CMirellDialog(owner, Str(271190, "Delete on the device"), 460)
    , m_settings(settings)
    , m_choice(new QButtonGroup(this))
    , m_rule(new QButtonGroup(this))
    , m_percent(MakeNumber(settings.percent, 100, Str(271191, "Per cent that stay free")))
    , m_pictures(MakeNumber(settings.pictures, 1'000'000, Str(271192, "Pictures for which there is room")))
    , m_age(MakeNumber(settings.age, 10'000, Str(271193, "Age")))
    , m_unit(new QComboBox)
{
    auto* const rules = new QWidget;
    auto* const column = new QVBoxLayout(rules);
    column->setContentsMargins(Indent, 0, 0, 0);
    m_unit->addItems({Str(271194, "days"), Str(271195, "weeks"), Str(271196, "months"), Str(271197, "years")});
    m_unit->setCurrentIndex(std::clamp(int(settings.unit), 0, m_unit->count() - 1));
    m_unit->setAccessibleName(Str(129071, "Unit"));
    const auto addRule = [&](Rule rule, const QString& text, std::initializer_list<QWidget*> fields) {
        auto* const choice = new QRadioButton(text);
        choice->setChecked(rule == settings.rule);
        m_rule->addButton(choice, int(rule));
        auto* const row = new QHBoxLayout;
        row->addWidget(choice);
        for (QWidget* const field : fields)
            row->addWidget(field);
        row->addStretch();
        column->addLayout(row);
    };
    addRule(Rule::KeepPercentFree, Str(271198, "So that this many per cent stay free:"), {m_percent});
    addRule(Rule::KeepRoomFor, Str(271199, "So that there is room for this many pictures:"), {m_pictures});
    addRule(Rule::OlderThan, Str(271200, "What is older than"), {m_age, m_unit});
    if (!m_rule->checkedButton())
        m_rule->button(0)->setChecked(true);

    for (int id = 0;
         const int text : {TextId(271201, "Nothing"), TextId(271202, "The oldest pictures that are imported"),
             TextId(271203, "All pictures that are imported"),
             TextId(271204, "All pictures, videos and sounds that are")}) {
        auto* const choice = new QRadioButton(Str(text));
        choice->setChecked(id == settings.deletionChoice);
        m_choice->addButton(choice, id);
        Body()->addWidget(choice, 0, Qt::AlignLeft);
        if (id++ == ByRule)
            Body()->addWidget(rules);
    }
    if (!m_choice->checkedButton())
        m_choice->button(0)->setChecked(true);
    connect(m_choice->button(ByRule), &QRadioButton::toggled, rules, &QWidget::setEnabled);
    rules->setEnabled(m_choice->checkedId() == ByRule);
    SetAction(Str(271188, "Use"));
}

void CAcquireSyncDeleteSettings::accept()
{
    m_settings.deletionChoice = m_choice->checkedId();
    m_settings.rule = Rule(m_rule->checkedId());
    m_settings.unit = AcquireSyncSettings::Unit(m_unit->currentIndex());
    m_settings.percent = m_percent->value();
    m_settings.pictures = m_pictures->value();
    m_settings.age = m_age->value();
    CMirellDialog::accept();
}
