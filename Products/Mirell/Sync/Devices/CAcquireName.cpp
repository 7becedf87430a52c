#include "Products/Mirell/Sync/Devices/CAcquireName.h"

#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/Catalog/Folders/NameTemplate.h"
#include "Common/Platform/FileName.h"
#include "Common/ThemeLib/Wizard/WizardRows.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/Dialogs/CNameTemplateField.h"
#include "Products/Mirell/Import/Dialog/CFolderField.h"
#include "Products/Mirell/Sync/Windows/DoWaiting.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QRadioButton>

using namespace Qt::StringLiterals;
using orv::Str;

CAcquireName::CAcquireName(QWidget* owner, AcquireSyncSettings& settings)
    : CMirellDialog(owner, Str(271180, "Folder and names"), 520)
    , m_settings(settings)
    , m_renames(new QRadioButton(Str(271181, "By a template")))
    , m_template(new CNameTemplateField(u"AcquireNameTemplates"_s, [] { return 4; }))
    , m_example(Fact())
    , m_folder(new CFolderField(u"AcquireWithinFolder"_s, Str(271163, "Folder"), Str(271182, "Choose a folder")))
    , m_subfolder(new QComboBox)
{
    constexpr int labelWidth = 110;
    auto* const form = new CFormPage(labelWidth);
    m_folder->Set(settings.GetFolder());
    form->AddRow(Str(271163, "Folder"), m_folder);
    m_subfolder->addItems({Str(843, "No subfolder"), Str(844, "Subfolder by date")});
    m_subfolder->setCurrentIndex(std::clamp(settings.subfolder, 0, 1));
    form->AddRow(Str(271183, "Folder in it"), m_subfolder);

    auto* const keeps = new QRadioButton(Str(271184, "As on the device"));
    form->AddRow(Str(271185, "Names"), AtLeft(keeps));
    form->AddRow({}, AtLeft(m_renames));
    auto* const choice = new QButtonGroup(this);
    choice->addButton(keeps);
    choice->addButton(m_renames);
    (settings.renames ? m_renames : keeps)->setChecked(true);
    m_template->Set(settings.GetNameTemplate());
    form->AddRow(Str(271186, "Template"), m_template);
    form->AddRow(Str(21659, "Example"), m_example);
    m_skipsFilms = form->AddCheck(Str(263032, "Videos and sounds keep their names"), settings.namingOption);
    m_turnsUpright = form->AddCheck(Str(271187, "Turn pictures upright"), settings.turnsUpright);
    Body()->addWidget(form);
    SetAction(Str(271188, "Use"));

    const auto update = [this] {
        m_template->setEnabled(m_renames->isChecked());
        m_skipsFilms->setEnabled(m_renames->isChecked());
        ShowExample();
    };
    connect(m_renames, &QRadioButton::toggled, this, update);
    connect(m_template, &CNameTemplateField::Edited, this, update);
    update();
}

void CAcquireName::ShowExample()
{
    const QString sample = u"IMG_0001.jpg"_s;
    QString pattern = m_template->Get(); // of a picture that isn't there only the date is known: today
    pattern.replace(GetFieldPlaceholder(MDSF_EXIF_DATETIMEORIGINAL), QDate::currentDate().toString(u"yyyy-MM-dd"_s));
    m_example->setText(m_renames->isChecked()
            ? ExpandNameTemplate({.pattern = pattern}, u'/' + sample, u"jpg"_s, 1, nullptr)
            : sample);
}

void CAcquireName::accept()
{
    const QString folder = m_folder->Get();
    if (!DoWaiting(this, [&] {
            return SyncChange{
                orv::IsFolderWritable(folder) ? QString() : Str(622, "Files can't be saved in this folder.")};
        }))
        return m_folder->setFocus();
    m_settings.renames = m_renames->isChecked();
    m_settings.nameTemplate = m_template->Get().left(AcquireSyncSettings::MostLetters);
    m_settings.namingOption = m_skipsFilms->isChecked();
    m_settings.turnsUpright = m_turnsUpright->isChecked();
    m_settings.folder = folder.left(AcquireSyncSettings::MostLetters);
    m_settings.subfolder = m_subfolder->currentIndex();
    CMirellDialog::accept();
}
