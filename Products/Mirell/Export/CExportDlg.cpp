#include "Products/Mirell/Export/CExportDlg.h"

#include "Common/ThemeLib/Controls/AwaitDisk.h"
#include "Common/ThemeLib/Controls/CPropsGroup.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/Help.h"
#include "Products/Mirell/Export/Commands.h"
#include "Products/Mirell/Export/ExportGroups.h"

#include <QListWidget>
#include <QPushButton>
#include <QSignalBlocker>
#include <QToolButton>
#include <QVBoxLayout>

using orv::Str;

CExportDlg::CExportDlg(QWidget* owner, const Context& context)
    : CMirellDialog(owner,
        context.pictureCount == 1 ? Str(133076, "Export 1 picture")
                                  : Str(133077, "Export %1 pictures").arg(QLocale().toString(context.pictureCount)),
        860)
    , m_list(new QListWidget)
    , m_save(IconButton(QStringLiteral("save"), Str(22524, "Save preset")))
    , m_saveAsNew(IconButton(QStringLiteral("plus-lg"), Str(22523, "Save as new preset")))
    , m_delete(IconButton(QStringLiteral("trash3"), Str(22525, "Delete preset")))
{
    auto* left = new QVBoxLayout;
    auto* head = new QHBoxLayout;
    head->addWidget(Heading(Str(133078, "Presets")));
    head->addStretch();
    for (QToolButton* button : {m_save, m_saveAsNew, m_delete})
        head->addWidget(button);
    FixTextWidth(m_list, 240);
    m_list->setAccessibleName(Str(133078, "Presets"));
    left->addLayout(head);
    left->addWidget(m_list, 1);
    left->addWidget(Note(Str(133079, "Each ticked preset makes a copy of every picture.")));

    AddGroup(Str(133080, "Folder"), MakeFolderGroup(m_settings));
    CExportBaseGroup *const names = MakeNameGroup(m_settings, context), *const format = MakeFormatGroup(m_settings);
    AddGroup(Str(133081, "Names"), names);
    AddGroup(Str(133030, "Format"), format);
    connect(format, &CExportBaseGroup::Changed, names, &CExportBaseGroup::ShowSettings); // the example's extension
    AddGroup(Str(133082, "Size"), MakeSizeGroup(m_settings));
    AddGroup(Str(133083, "Metadata"), MakeMetadataGroup(m_settings));
    if (CExportBaseGroup* actions = MakeActionsGroup(m_settings, context))
        AddGroup(Str(133084, "Changes"), actions);
    auto* column = new CPropsColumn;
    std::vector<CPropsGroup*> groups;
    for (const auto& [group, content] : m_groups)
        groups.push_back(group);
    column->SetGroups(groups);
    column->setMinimumHeight(460);

    auto* both = new QHBoxLayout;
    both->setSpacing(Look::DialogMargin);
    both->addLayout(left);
    both->addWidget(column, 1);
    Body()->addLayout(both);
    QToolButton* help = IconButton(QStringLiteral("question-circle"), Str(26715, "Help"));
    QPushButton* cancel = PushButton(Str(17421, "Cancel"));
    QPushButton* action
        = PushButton(context.action.isEmpty() ? Str(133085, "Export") : context.action, ButtonKind::Default);
    SetButtons({help, nullptr, cancel, action});
    connect(help, &QToolButton::clicked, this, [] { ShowHelp(Topic::Export); });
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    connect(action, &QPushButton::clicked, this, &QDialog::accept);

    connect(m_list, &QListWidget::currentRowChanged, this, &CExportDlg::OnPresetChosen);
    connect(m_save, &QToolButton::clicked, this, &CExportDlg::Save);
    connect(m_saveAsNew, &QToolButton::clicked, this, &CExportDlg::SaveAsNew);
    connect(m_delete, &QToolButton::clicked, this, &CExportDlg::Delete);
    ListPresets({});
    m_list->setFocus(); // Enter exports; on the buttons above it, it would save a preset
}

void CExportDlg::AddGroup(const QString& title, CExportBaseGroup* group)
{
    auto* frame = new CPropsGroup(title, CPropsGroup::Style::Panel);
    frame->Body()->addWidget(group);
    m_groups.emplace_back(frame, group);
    connect(group, &CExportBaseGroup::Changed, this, &CExportDlg::UpdateButtons);
}

void CExportDlg::ListPresets(const QString& current)
{
    const QSignalBlocker quiet(m_list);
    m_list->clear();
    for (const auto& [name, isTicked] : ExportPresets::List()) {
        auto* item = new QListWidgetItem(name, m_list);
        item->setFlags(Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsUserCheckable);
        item->setCheckState(isTicked ? Qt::Checked : Qt::Unchecked);
        if (name == current || (current.isEmpty() && isTicked && m_list->currentRow() < 0))
            m_list->setCurrentItem(item);
    }
    if (m_list->currentRow() < 0)
        m_list->setCurrentRow(0);
    OnPresetChosen();
}

QString CExportDlg::CurrentName() const
{
    return m_list->currentItem() ? m_list->currentItem()->text() : QString();
}

void CExportDlg::OnPresetChosen()
{
    const auto show = [this](const CExportSettings& settings) {
        m_settings = settings;
        for (const auto& [frame, group] : m_groups)
            group->ShowSettings();
    };
    if (m_settings != m_stored) // people go to another one only to tick it
        m_changed[m_current] = m_settings;
    m_current = CurrentName();
    show(ExportPresets::Load(m_current).value_or(CExportSettings()));
    m_stored = m_settings;
    if (const auto changed = m_changed.extract(m_current))
        show(changed.mapped());
    UpdateButtons();
}

void CExportDlg::UpdateButtons()
{
    m_save->setEnabled(m_settings != m_stored);
    m_delete->setEnabled(m_list->count() > 1);
}

bool CExportDlg::CheckSettings()
{
    const QString fault = m_settings.FindFault();
    if (!fault.isEmpty())
        MirellMessageBox(this, fault);
    return fault.isEmpty();
}

void CExportDlg::Save()
{
    if (!CheckSettings())
        return;
    if (!ExportPresets::Save(CurrentName(), m_settings)) {
        MirellMessageBox(this, Str(133086, "The preset couldn't be saved."), MessageButtons::Ok, MessageIcon::Error);
        return;
    }
    m_stored = m_settings;
    UpdateButtons();
}

void CExportDlg::SaveAsNew()
{
    if (!CheckSettings())
        return;
    const auto name = AskForName(this,
        {.title = Str(22523, "Save as new preset"),
            .label = Str(129026, "Name"),
            .action = Str(21013, "Save"),
            .maxChars = 100});
    if (!name)
        return;
    QString known = *name;
    for (int i = 0; i < m_list->count(); ++i)
        if (m_list->item(i)->text().compare(*name, Qt::CaseInsensitive) == 0)
            known = m_list->item(i)->text();
    if (ExportPresets::Load(known)
        && MirellMessageBox(this, Str(26604, "There is already a preset with this name."), MessageButtons::OkCancel,
               MessageIcon::Question, {.action = Str(26605, "Replace preset"), .defaultAnswer = MessageAnswer::Cancel})
            != MessageAnswer::Ok)
        return;
    const CExportSettings settings = m_settings;
    if (!ExportPresets::Save(known, settings)) {
        MirellMessageBox(this, Str(133086, "The preset couldn't be saved."), MessageButtons::Ok, MessageIcon::Error);
        return;
    }
    std::vector<ExportPresets::Listed> ticked;
    for (int i = 0; i < m_list->count(); ++i)
        ticked.push_back({m_list->item(i)->text(), m_list->item(i)->checkState() == Qt::Checked});
    std::erase_if(ticked, [&](const ExportPresets::Listed& listed) { return listed.name == known; });
    ticked.push_back({known, true});
    ExportPresets::RememberTicked(ticked);
    m_settings = m_stored; // the changes are the new one's
    m_changed.erase(known);
    ListPresets(known);
}

void CExportDlg::Delete()
{
    if (MirellMessageBox(this, Str(133087, "Delete the preset “%1”?").arg(CurrentName()), MessageButtons::OkCancel,
            MessageIcon::Question, {.action = Str(122044, "Delete"), .defaultAnswer = MessageAnswer::Cancel})
        != MessageAnswer::Ok)
        return;
    if (!ExportPresets::Delete(CurrentName())) {
        MirellMessageBox(this, Str(133125, "The preset couldn't be deleted."), MessageButtons::Ok, MessageIcon::Error);
        return;
    }
    m_settings = m_stored;
    delete m_list->takeItem(m_list->currentRow()); // another one becomes current
    UpdateButtons();
}

void CExportDlg::accept()
{
    if (!CheckSettings())
        return;
    std::vector<ExportPresets::Listed> list;
    m_chosen.clear();
    for (int i = 0; i < m_list->count(); ++i) {
        const QListWidgetItem& item = *m_list->item(i);
        list.push_back({item.text(), item.checkState() == Qt::Checked});
        if (!list.back().isTicked)
            continue;
        if (i == m_list->currentRow()) // also what isn't saved
            m_chosen.push_back(m_settings);
        else if (const auto changed = m_changed.find(item.text()); changed != m_changed.end())
            m_chosen.push_back(changed->second);
        else if (auto stored = ExportPresets::Load(item.text()))
            m_chosen.push_back(*std::move(stored));
        if (!m_chosen.empty() && !m_chosen.back().FindFault().isEmpty()) {
            m_list->setCurrentRow(i);
            return void(CheckSettings());
        }
    }
    if (m_chosen.empty()) {
        MirellMessageBox(this, Str(22520, "Select at least one preset."));
        return;
    }
    for (const CExportSettings& wanted : m_chosen)
        if (!wanted.isBesidePicture && !AwaitTarget(this, windowTitle(), wanted.folder))
            return;
    ExportPresets::RememberTicked(list);
    CMirellDialog::accept();
}

void CExportDlg::reject()
{
    m_chosen.clear();
    CMirellDialog::reject();
}
