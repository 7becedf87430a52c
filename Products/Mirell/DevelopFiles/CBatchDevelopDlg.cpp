#include "Products/Mirell/DevelopFiles/CBatchDevelopDlg.h"

#include "Common/Presets/CDevelopPreset.h"
#include "Common/Presets/CORVPresetManager.h"
#include "Common/Settings/CColorMgtOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Develop/DevelopScope.h"
#include "Products/Mirell/Batch/BatchLauncher.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/DevelopFiles/CSettingsCommands.h"
#include "Products/Mirell/Export/CExport.h"
#include "Products/Mirell/Export/CExportDlg.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QCheckBox>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QVBoxLayout>

using namespace orv;
using namespace Qt::StringLiterals;

CBatchDevelopDlg::CBatchDevelopDlg(QWidget* owner, int pictureCount)
    : CMirellDialog(owner, Str(301040, "Develop several pictures"), 460)
    , m_pictureCount(pictureCount)
    , m_settings(new QListWidget)
    , m_exports(new QCheckBox(Str(301041, "Export them afterwards")))
    , m_options(PushButton(Str(301042, "Options…")))
    , m_summary(Note({}))
{
    const auto add = [this](const QString& name, const QString& text) {
        (new QListWidgetItem(name, m_settings))->setData(Qt::UserRole, text);
    };
    for (const PresetPtr& preset : CORVPresetManager::Instance().GetPresets(CORVPreset::PRESET_DEVELOP_GLOBAL))
        add(preset->GetName(), static_cast<const CDevelopPreset&>(*preset).GetSettingsText());
    if (const QString last = GetLastUsedSettings(); !last.isEmpty())
        add(Str(27408, "Last used"), last);
    m_settings->setCurrentRow(0);
    m_settings->setProperty(StyleMark::Framed, true);
    m_settings->setAccessibleName(Str(301043, "Settings"));

    auto* exporting = new QHBoxLayout;
    exporting->addWidget(m_exports);
    exporting->addStretch();
    exporting->addWidget(m_options);
    m_options->setAutoDefault(false);
    m_options->setEnabled(false);
    Body()->addWidget(Heading(Str(301043, "Settings")));
    Body()->addWidget(m_settings);
    Body()->addWidget(Note(Str(301044, "Whatever else the pictures have of their own stays.")));
    Body()->addLayout(exporting);
    Body()->addWidget(m_summary);
    SetAction(pictureCount == 1 ? Str(301045, "Develop")
                                : Str(301046, "Develop %1 pictures").arg(orv::FormatNumberForLocale(pictureCount)));

    connect(m_settings, &QListWidget::itemActivated, this, &QDialog::accept);
    connect(m_exports, &QCheckBox::toggled, this, &CBatchDevelopDlg::ShowExport);
    connect(m_options, &QPushButton::clicked, this, [this] {
        CExportDlg presets(this, {.pictureCount = m_pictureCount, .action = Str(301047, "Use these")});
        if (presets.exec() == Accepted)
            m_chosenExports = presets.GetExportSettings(); // also what was changed and not saved
        ShowExport();
    });
    ShowExport();
}

bool CBatchDevelopDlg::HasChoice() const
{
    return m_settings->count() > 0;
}

QString CBatchDevelopDlg::GetSettingsText() const
{
    const QListWidgetItem* chosen = m_settings->currentItem();
    return chosen ? chosen->data(Qt::UserRole).toString() : QString();
}

std::vector<CExportSettings> CBatchDevelopDlg::GetExportSettings() const
{
    std::vector<CExportSettings> settings;
    if (m_exports->isChecked() && !m_chosenExports.empty())
        settings = m_chosenExports;
    else if (m_exports->isChecked())
        for (ExportPresets::Named& named : ExportPresets::LoadTicked())
            settings.push_back(std::move(named.settings));
    return settings;
}

void CBatchDevelopDlg::ShowExport()
{
    const bool isWanted = m_exports->isChecked();
    m_options->setEnabled(isWanted);
    QStringList names;
    for (const ExportPresets::Named& named :
        isWanted ? ExportPresets::LoadTicked() : std::vector<ExportPresets::Named>())
        names << named.name;
    m_summary->setText(names.isEmpty() ? u" "_s : Str(301048, "With the presets: %1").arg(names.join(u", "_s)));
}

void DevelopSeveral(const BatchCall& call)
{
    QWidget* const owner = call.browser.GetFrameWnd();
    CBatchDevelopDlg dialog(owner, call.pictures.GetCount());
    if (!dialog.HasChoice())
        return void(MirellMessageBox(owner,
            Str(11059,
                "There are no develop presets and no earlier settings to use. Develop a picture first, then try "
                "again."),
            MessageButtons::Ok, MessageIcon::Information, {.title = Str(11058, "No settings to use")}));
    if (dialog.exec() != QDialog::Accepted)
        return;
    const QString title = Str(301040, "Develop several pictures");
    const BatchReport report = GiveSettings(owner, title, call.pictures, {dialog.GetSettingsText()});
    ReportSettingsWork(call, report, title);
    const std::vector<CExportSettings> settings = dialog.GetExportSettings();
    if (report.wasCancelled || report.changes.changed.IsEmpty() || settings.empty())
        return;
    CExport copies(report.changes.changed, settings);
    copies.SetInputProfile(call.browser.GetOptions()->Get<CColorMgtOptions>()->GetInputProfile());
    call.changes.added = copies.PerformExport(owner, *call.browser.GetDataManager()).added;
}
