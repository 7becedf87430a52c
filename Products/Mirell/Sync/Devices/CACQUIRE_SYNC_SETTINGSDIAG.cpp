#include "Products/Mirell/Sync/Devices/CACQUIRE_SYNC_SETTINGSDIAG.h"

#include "Common/ThemeLib/Widgets.h"
#include "Common/ThemeLib/Wizard/WizardRows.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/Help.h"
#include "Products/Mirell/OptionsDialog/OptionsPages.h"
#include "Products/Mirell/Sync/Commands.h"
#include "Products/Mirell/Sync/Devices/CAcquireName.h"
#include "Products/Mirell/Sync/Devices/CAcquireSyncDeleteSettings.h"

#include <QButtonGroup>
#include <QPushButton>
#include <QRadioButton>
#include <QToolButton>

using namespace Qt::StringLiterals;
using orv::Str;
using orv::TextId;
using Destination = AcquireSyncSettings::Destination;
using Deletion = AcquireSyncSettings::Deletion;

CACQUIRE_SYNC_SETTINGSDIAG::CACQUIRE_SYNC_SETTINGSDIAG(
    QWidget* owner, IBrowser& browser, const QString& name, const AcquireSyncSettings& settings)
    : CMirellDialog(owner, name, 520)
    , m_settings(settings)
{
    constexpr int labelWidth = 110;
    auto* const form = new CFormPage(labelWidth);
    m_which = AddChoices(*form, Str(271160, "Pictures"),
        {TextId(271161, "Take all new ones"), TextId(271162, "Let me choose")}, m_settings.letsChoose);
    m_where = AddChoices(*form, Str(271163, "Folder"),
        {TextId(271164, "Ask each time"), TextId(271165, "My pictures, in a folder with the date"),
            TextId(271166, "As I have set it")},
        int(m_settings.destination));
    auto* const names = PushButton(Str(271167, "Folder and names…"));
    form->AddRow({}, names, 180);
    m_deletion = AddChoices(*form, Str(271168, "Afterwards"),
        {TextId(271169, "Ask whether to delete them on the device"), TextId(271170, "Delete what was imported"),
            TextId(271171, "Delete by my rules")},
        int(m_settings.deletion));
    auto* const rules = PushButton(Str(271172, "Rules…"));
    form->AddRow({}, rules, 180);
    Body()->addWidget(form);

    const auto update = [=, this] {
        names->setEnabled(m_where->checkedId() == int(Destination::Chosen));
        rules->setEnabled(m_deletion->checkedId() == int(Deletion::ByRules));
    };
    for (const QButtonGroup* const group : {m_where, m_deletion})
        connect(group, &QButtonGroup::idToggled, this, update);
    update();
    connect(names, &QPushButton::clicked, this, [this] { CAcquireName(this, m_settings).exec(); });
    connect(rules, &QPushButton::clicked, this, [this] { CAcquireSyncDeleteSettings(this, m_settings).exec(); });

    QToolButton* const help = IconButton(u"question-circle"_s, Str(162158, "Help"));
    QPushButton* const options = PushButton(Str(271173, "Options…"));
    QPushButton* const cancel = PushButton(Str(17421, "Cancel"));
    QPushButton* const save = PushButton(Str(143217, "Save"), ButtonKind::Default);
    SetButtons({help, options, nullptr, cancel, save});
    connect(help, &QToolButton::clicked, this, [] { ShowHelp(Topic::DeviceSyncSettings); });
    connect(options, &QPushButton::clicked, this, [&browser] { ShowOptions(browser); });
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    connect(save, &QPushButton::clicked, this, &QDialog::accept);
}

QButtonGroup* CACQUIRE_SYNC_SETTINGSDIAG::AddChoices(
    CFormPage& form, const QString& label, std::initializer_list<int> texts, int chosen)
{
    auto* const group = new QButtonGroup(this);
    for (int id = 0; const int text : texts) {
        auto* const choice = new QRadioButton(Str(text));
        choice->setChecked(id == chosen);
        form.AddRow(id == 0 ? label : QString(), AtLeft(choice));
        group->addButton(choice, id++);
    }
    if (!group->checkedButton())
        group->buttons().front()->setChecked(true);
    return group;
}

AcquireSyncSettings CACQUIRE_SYNC_SETTINGSDIAG::GetSettings() const
{
    AcquireSyncSettings settings = m_settings;
    settings.letsChoose = m_which->checkedId() != 0;
    settings.destination = Destination(m_where->checkedId());
    settings.deletion = Deletion(m_deletion->checkedId());
    return settings;
}
