#include "Products/Mirell/Import/Dialog/CRenameTemplatesEditorDlg.h"

#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Controls/CMirellLabel.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/Dialogs/CNameTemplateField.h"

#include <QCheckBox>
#include <QComboBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QToolButton>

using namespace Qt::StringLiterals;
using orv::CAcquireOptions;
using orv::Str;

CRenameTemplatesEditorDlg::CRenameTemplatesEditorDlg(
    QWidget* owner, const orv::RenameTemplates& templates, const QString& current, Preview preview)
    : CMirellDialog(owner, Str(263030, "Rename templates"), 520)
    , m_templates(templates)
    , m_preview(std::move(preview))
    , m_list(new QComboBox)
    , m_text(new CNameTemplateField(u"ImportTemplateTexts"_s, [] { return 3; }))
    , m_example(new CMirellLabel)
    , m_delete(IconButton(u"trash3"_s, Str(21508, "Delete template")))
{
    QToolButton* add = IconButton(u"plus-lg"_s, Str(21505, "New template"));
    auto* choice = new QWidget;
    auto* row = new QHBoxLayout(choice);
    row->setContentsMargins({});
    row->addWidget(m_list, 1);
    row->addWidget(add);
    row->addWidget(m_delete);
    choice->setFocusProxy(m_list);

    m_example->setProperty(StyleMark::Quiet, true);
    auto* form = new CFormPage(90);
    form->AddRow(Str(41117, "Template"), choice);
    form->AddRow(Str(263031, "Text"), m_text);
    form->AddRow(Str(21659, "Example"), m_example);
    m_skipsFilms = form->AddCheck(Str(263032, "Videos and sounds keep their names"));
    form->AddNote(Str(263033, "* is the old name, ### a number with three"));
    Body()->addWidget(form);
    SetAction(Str(143217, "Save"));

    connect(m_list, &QComboBox::currentIndexChanged, this, &CRenameTemplatesEditorDlg::ShowTemplate);
    connect(m_text, &CNameTemplateField::Edited, this, &CRenameTemplatesEditorDlg::TakeTemplate);
    connect(m_skipsFilms, &QCheckBox::clicked, this, &CRenameTemplatesEditorDlg::TakeTemplate);
    connect(add, &QToolButton::clicked, this, &CRenameTemplatesEditorDlg::Add);
    connect(m_delete, &QToolButton::clicked, this, &CRenameTemplatesEditorDlg::Delete);
    Fill(current);
}

QString CRenameTemplatesEditorDlg::GetCurrentName() const
{
    return m_list->currentText();
}

void CRenameTemplatesEditorDlg::Fill(const QString& current)
{
    const QSignalBlocker quiet(m_list);
    m_list->clear();
    for (const auto& [name, one] : m_templates)
        m_list->addItem(name);
    m_list->setCurrentIndex(std::max(0, m_list->findText(current)));
    ShowTemplate();
}

void CRenameTemplatesEditorDlg::ShowTemplate()
{
    const auto shown = m_templates.find(GetCurrentName());
    m_text->setEnabled(shown != m_templates.end());
    m_delete->setEnabled(
        shown != m_templates.end() && !CAcquireOptions::GetDefaultRenameTemplates().contains(shown->first));
    if (shown == m_templates.end())
        return;
    m_text->Set(shown->second.text);
    m_skipsFilms->setChecked(shown->second.skipVideo);
    m_example->setText(m_preview(shown->second));
}

void CRenameTemplatesEditorDlg::TakeTemplate()
{
    orv::TRenameTemplate& shown = m_templates[GetCurrentName()];
    shown.text = m_text->Get();
    shown.skipVideo = m_skipsFilms->isChecked();
    m_example->setText(m_preview(shown));
}

std::optional<QString> CRenameTemplatesEditorDlg::AskForFreeName(const QString& label, const QString& proposal)
{
    std::optional<QString> name = proposal;
    while ((name = AskForName(this, {Str(21505, "New template"), label, Str(143217, "Save"), *name}))) {
        if (!m_templates.contains(*name))
            break;
        MirellMessageBox(this, Str(21506, "There is already a template with this name."), MessageButtons::Ok,
            MessageIcon::Information);
    }
    return name;
}

void CRenameTemplatesEditorDlg::Add()
{
    if (const auto name = AskForFreeName(Str(129026, "Name"), {})) {
        m_templates[*name] = {1, *name, u"*"_s, true};
        Fill(*name);
        m_text->setFocus();
    }
}

void CRenameTemplatesEditorDlg::Delete()
{
    const QString name = GetCurrentName();
    if (MirellMessageBox(this, Str(21502, "Delete the template “%1”?").arg(name), MessageButtons::OkCancel,
            MessageIcon::Question, {.action = Str(263034, "Delete"), .defaultAnswer = MessageAnswer::Cancel})
        != MessageAnswer::Ok)
        return;
    const int row = m_list->currentIndex();
    m_templates.erase(name);
    Fill(m_list->itemText(row + 1 < m_list->count() ? row + 1 : row - 1));
}

void CRenameTemplatesEditorDlg::accept()
{
    QString current = GetCurrentName();
    for (const auto& [name, own] : CAcquireOptions::GetDefaultRenameTemplates()) {
        orv::TRenameTemplate& edited = m_templates[name];
        if (edited.text.trimmed().isEmpty()) // nothing to keep
            edited = own;
        if (edited == own)
            continue;
        const auto newName
            = AskForFreeName(Str(223, "A built-in template can't be changed. Enter a name to save"), name + u" 2"_s);
        if (!newName)
            return;
        m_templates[*newName] = {1, *newName, edited.text, edited.skipVideo};
        if (current == name)
            current = *newName;
        edited = own;
    }
    Fill(current);
    CMirellDialog::accept();
}
