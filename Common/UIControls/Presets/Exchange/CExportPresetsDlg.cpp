#include "Common/UIControls/Presets/Exchange/CExportPresetsDlg.h"

#include "Common/Platform/Files.h"
#include "Common/Presets/CORVPresetManager.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QPushButton>
#include <QVBoxLayout>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

QString GetFileFilter()
{
    return Str(32245, "Presets") + u" (*.orvpre);;"_s + Str(32246, "All files") + u" (*)"_s;
}

void Inform(QWidget* owner, const QString& text)
{
    MirellMessageBox(owner, text, MessageButtons::Ok, MessageIcon::Information);
}

} // namespace

CExportPresetsDlg::CExportPresetsDlg(
    QWidget* owner, const QString& title, const QString& text, const QString& action, const CPresetNode& presets)
    : CMirellDialog(owner, title, 460)
    , m_tree(new CMirellCheckboxTreeCtrl(title))
{
    m_tree->setMinimumHeight(340);
    for (const auto& child : presets.children)
        Add(nullptr, *child);
    for (int i = 0; i < m_tree->topLevelItemCount(); ++i)
        m_tree->topLevelItem(i)->setExpanded(true);
    Body()->addWidget(Note(text));
    Body()->addWidget(m_tree, 1);
    QPushButton* accept = SetAction(action);
    const auto update = [accept, &presets] { accept->setEnabled(presets.CountChecked() > 0); };
    connect(m_tree, &CMirellCheckboxTreeCtrl::ChecksChanged, this, update);
    update();
}

void CExportPresetsDlg::Add(const CPresetNode* parent, CPresetNode& node)
{
    m_tree->AddNode(parent, &node);
    for (const auto& child : node.children)
        Add(&node, *child);
}

void ExportPresets(QWidget* owner)
{
    const QString title = Str(301060, "Export presets");
    const std::unique_ptr<CPresetNode> presets = ListPresets(CORVPresetManager::Instance());
    const int total = presets->CountChecked();
    if (total == 0)
        return Inform(owner, Str(31024, "There are no presets to export."));
    CExportPresetsDlg dialog(
        owner, title, Str(31198, "Choose the presets to export."), Str(301061, "Export…"), *presets);
    if (dialog.exec() != QDialog::Accepted)
        return;
    const QString path = BrowseForNewFile(owner,
        {.title = title,
            .kinds = GetFileFilter(),
            .name = Str(301062, "My presets") + u".orvpre"_s,
            .extension = u"orvpre"_s}); // else the import wouldn't list it
    if (path.isEmpty())
        return;
    Result<> written;
    const auto write = [&](MP_Callbacks&) {
        written = WritePresetFile(path, *presets);
        return true;
    };
    CMirellMarqueeProgressDialog::Run(owner, {.title = title, .work = write, .canCancel = false});
    if (!written)
        return void(MirellMessageBox(owner,
            Str(31108,
                "The presets couldn't be exported. Check that there is enough free space and that you may write to the "
                "folder."),
            MessageButtons::Ok, MessageIcon::Error));
    Inform(owner, Str(31073, "Exported presets: %1 of %2").arg(presets->CountChecked()).arg(total));
}

void ImportPresets(QWidget* owner)
{
    const QString title = Str(31178, "Import presets");
    const QStringList chosen = BrowseForFiles(owner, {.title = title, .kinds = GetFileFilter()});
    if (chosen.isEmpty())
        return;
    CPresetNode presets;
    const auto read = [&](MP_Callbacks& progress) {
        for (const QString& file : chosen)
            if (!progress.IsCancelled())
                presets.Add(ReadPresetFile(file));
        return true;
    };
    if (CMirellMarqueeProgressDialog::Run(
            owner, {.title = title, .text = Str(31177, "Reading the preset files…"), .work = read})
        != ORV_ProgressMarqueeResult::Succeeded)
        return;
    const int total = presets.CountChecked();
    if (chosen.size() == 1 && total == 0)
        return void(
            MirellMessageBox(owner, GetFileNamePart(chosen[0]) + u": "_s + presets.children[0]->children[0]->name,
                MessageButtons::Ok, MessageIcon::Warning));
    CExportPresetsDlg dialog(owner, title, Str(31199, "Choose the presets to import."), Str(301063, "Import"), presets);
    if (dialog.exec() != QDialog::Accepted)
        return;
    QStringList failed;
    const int added = AddPresets(CORVPresetManager::Instance(), presets, failed);
    if (!failed.isEmpty())
        return void(MirellMessageBox(owner,
            Str(301064, "%1 presets are imported. These couldn't be written: %2").arg(added).arg(failed.join(u", "_s)),
            MessageButtons::Ok, MessageIcon::Error));
    Inform(owner, Str(31074, "Imported presets: %1 of %2").arg(added).arg(total));
}
