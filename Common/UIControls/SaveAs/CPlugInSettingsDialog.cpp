#include "Common/UIControls/SaveAs/CPlugInSettingsDialog.h"

#include "Common/PlugIns/PlugInManager.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCheckBox>
#include <QHeaderView>
#include <QLabel>
#include <QTreeWidget>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;
using namespace orv;

namespace {

enum Column { NameColumn, ReadsColumn, WritesColumn };
enum Role { FileRole = Qt::UserRole, DetailsRole };

QString NamesOf(const std::vector<PlugInFormat>& formats)
{
    QStringList names;
    for (const PlugInFormat& format : formats)
        if (!(format.flags & ORV_F_METADATA_ONLY))
            names += format.name;
    return names.join(u", ");
}

QString DetailsOf(const PlugInModule& module)
{
    const PlugInDescription& description = module.description;
    QStringList extensions;
    for (const PlugInFormat& format : description.reads)
        extensions += format.extensions;
    if (!description.kinds)
        return Str(123432, "%1 can't be used.").arg(module.fileName);
    QString text = Str(123430, "%1, version %2.").arg(module.fileName, description.version.toString());
    if (!description.licence.isEmpty())
        text += u' ' + Str(123431, "Has parts under the %1.").arg(description.licence);
    return extensions.isEmpty() ? text : text + u'\n' + Str(123433, "Files: %1").arg(extensions.join(u", "));
}

} // namespace

CPlugInSettingsDialog::CPlugInSettingsDialog(QWidget* owner)
    : CMirellDialog(owner, Str(6767, "Plug-in settings"), 780)
    , m_before(PlugInSettings::Load())
    , m_list(new QTreeWidget)
    , m_details(Note({}))
    , m_turnsUpright(new QCheckBox(Str(123428, "Show pictures upright, as the camera was held")))
    , m_ignoresExtension(new QCheckBox(Str(123429, "MirellGlance knows pictures by their")))
{
    m_list->setAccessibleName(Str(715, "Plug-ins"));
    m_list->setProperty(StyleMark::Framed, true);
    m_list->setHeaderLabels({Str(978, "Plug-in"), Str(123426, "Opens"), Str(123427, "Saves")});
    m_list->setRootIsDecorated(false);
    m_list->setAllColumnsShowFocus(true);
    m_list->setMinimumHeight(200);
    ListModules();
    m_details->setWordWrap(true);
    m_details->setAlignment(Qt::AlignTop);
    m_details->setFixedHeight(3 * m_details->fontMetrics().lineSpacing() + 2);
    m_turnsUpright->setChecked(m_before.turnsUpright);
    m_ignoresExtension->setChecked(m_before.ignoresExtension);

    Body()->addWidget(m_list, 1);
    Body()->addWidget(m_details);
    Body()->addWidget(m_turnsUpright);
    Body()->addWidget(m_ignoresExtension);
    SetAction(Str(123420, "Apply"));
    connect(m_list, &QTreeWidget::currentItemChanged, this, &CPlugInSettingsDialog::ShowDetails);
    m_list->setCurrentItem(m_list->topLevelItem(0));
}

void CPlugInSettingsDialog::ListModules()
{
    for (const PlugInModule& module : PlugInManager::GetInstance().GetModules()) {
        const PlugInDescription& description = module.description;
        const bool readsNotes = description.kinds & uint32_t(PlugInKind::MakerNotes);
        const bool writesSidecars = module.fileName.compare(RawModuleName, Qt::CaseInsensitive) == 0;
        auto* item = new QTreeWidgetItem(m_list,
            {description.name.isEmpty() ? module.fileName : description.name,
                readsNotes ? Str(123434, "Lenses and settings of cameras") : NamesOf(description.reads),
                writesSidecars ? Str(123435, "Information, beside the file") : NamesOf(description.writes)});
        item->setData(NameColumn, FileRole, module.fileName);
        item->setData(NameColumn, DetailsRole, DetailsOf(module));
        item->setToolTip(ReadsColumn, item->text(ReadsColumn));
        item->setCheckState(NameColumn, m_before.IsEnabled(module.fileName) ? Qt::Checked : Qt::Unchecked);
        if (module.fileName.compare(StandardModuleName, Qt::CaseInsensitive) == 0) // previews need it too
            item->setFlags(item->flags() & ~Qt::ItemIsUserCheckable);
    }
    m_list->header()->setStretchLastSection(false);
    m_list->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    m_list->header()->setSectionResizeMode(ReadsColumn, QHeaderView::Stretch);
}

void CPlugInSettingsDialog::ShowDetails()
{
    const QTreeWidgetItem* item = m_list->currentItem();
    m_details->setText(item ? item->data(NameColumn, DetailsRole).toString() : QString());
}

bool CPlugInSettingsDialog::Store()
{
    PlugInSettings settings = m_before;
    settings.turnsUpright = m_turnsUpright->isChecked();
    settings.ignoresExtension = m_ignoresExtension->isChecked();
    bool modulesChanged = false;
    for (int row = 0; row < m_list->topLevelItemCount(); ++row) {
        const QTreeWidgetItem* item = m_list->topLevelItem(row);
        const QString file = item->data(NameColumn, FileRole).toString();
        const bool isWanted = item->checkState(NameColumn) == Qt::Checked;
        modulesChanged = modulesChanged || isWanted != m_before.IsEnabled(file);
        settings.SetEnabled(file, isWanted);
    }
    settings.Save();
    return modulesChanged || settings.turnsUpright != m_before.turnsUpright;
}
