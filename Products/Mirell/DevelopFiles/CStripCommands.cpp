#include "Products/Mirell/DevelopFiles/CStripCommands.h"

#include "Common/Presets/CDevelopPreset.h"
#include "Common/UIControls/Presets/PresetDialogs.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Develop/DevelopScope.h"
#include "Products/Mirell/Batch/BatchLauncher.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/DevelopFiles/Commands.h"
#include "Products/Mirell/DevelopFiles/CSettingsCommands.h"
#include "Products/Mirell/DevelopMode/CDevelopMode.h"
#include "Products/Mirell/Shell/IFileList.h"

#include <QMenu>

using namespace orv;
using namespace Qt::StringLiterals;

CStripCommands::CStripCommands(IViewerHost& host)
    : CViewerFeature(host)
    , m_keys(host, PresetFrame::Develop, GetKeyPresets())
{
    On(
        Cmd::CopyStripSettings, [this] { Copy(); }, [this](CmdUI& ui) { ui.enabled = GetSelection().GetCount() == 1; });
    On(
        Cmd::PasteStripSettings, [this] { Give(GetCopiedDevelopSettings(), Str(27275, "Paste settings")); },
        [this](CmdUI& ui) { ui.enabled = !GetSelection().IsEmpty() && HasCopiedDevelopSettings(); });
    On(
        Cmd::ResetStripSettings, [this] { Reset(); },
        [this](CmdUI& ui) {
            const CDirRefTable selection = GetSelection();
            ui.enabled = std::any_of(selection.begin(), selection.end(),
                [this](const auto& entry) { return entry == Listing().GetCurrent() || entry->IsDeveloped(); });
        });
    Frame().Actions().Provide(u"StripPresets"_s, [this](QMenu& menu) { FillPresets(menu); });
}

CDirRefTable CStripCommands::GetSelection() const
{
    return m_host.GetFileListController()->GetSelection();
}

CDirRefTable CStripCommands::GetOthers() const
{
    CDirRefTable others;
    for (const DirEntryRefCountPtr& entry : GetSelection())
        if (entry != Listing().GetCurrent())
            others.Add(entry);
    return others;
}

void CStripCommands::Copy()
{
    if (const CDirRefTable others = GetOthers(); others.IsEmpty())
        CopyScope(m_host.Get<CDevelopMode>().Preview(), {}, &Frame());
    else
        CopySettingsOf(&Frame(), others[0]);
}

// The others come first: they may lead to a question, and who cancels it wants nothing changed.
void CStripCommands::Change(const QString& name, const std::function<BatchReport(const CDirRefTable& others)>& change,
    const std::function<void()>& changeCurrent)
{
    const CDirRefTable others = GetOthers();
    const bool takesCurrent = others.GetCount() < GetSelection().GetCount();
    bool isCancelled = false;
    if (!others.IsEmpty())
        RunBatchTool(m_host, others, BatchTakes::Developable, [&](const BatchCall& call) {
            const BatchReport report = change(call.pictures);
            isCancelled = report.wasCancelled;
            ReportSettingsWork(call, report, name);
        });
    if (takesCurrent && !isCancelled)
        changeCurrent();
}

void CStripCommands::Give(const QString& text, const QString& name)
{
    Change(
        name, [&](const CDirRefTable& others) { return GiveSettings(&Frame(), name, others, {text}); },
        [&] { ApplyDevelopText(m_host.Get<CDevelopMode>().Preview(), text, DevelopGroupSelection::All(), name); });
}

void CStripCommands::Reset()
{
    Change(
        Str(301023, "Reset develop settings"),
        [this](const CDirRefTable& others) { return TakeSettingsBack(&Frame(), others); },
        [this] { ResetScope(m_host.Get<CDevelopMode>().Session(), {}); });
}

void CStripCommands::FillPresets(QMenu& menu)
{
    menu.clear();
    const QString last = Str(27408, "Last used");
    menu.addAction(last, [=, this] { Give(GetLastUsedSettings(), last); })
        ->setEnabled(!GetLastUsedSettings().isEmpty());
    menu.addSeparator();
    FillPresetMenu(
        &menu, nullptr, CORVPreset::PRESET_DEVELOP_GLOBAL, PresetFrame::Develop, [this](const PresetPtr& preset) {
            Give(static_cast<const CDevelopPreset&>(*preset).GetSettingsText(),
                Str(27272, "Preset “%1”").arg(preset->GetName()));
        });
    for (QAction* item : menu.actions())
        item->setText(item->text().section(u'\t', 0, 0)); // its keys do something else
}

CPresetKeys::Presets CStripCommands::GetKeyPresets()
{
    const auto get = [] { return CORVPresetManager::Instance().GetPresetsOfGroup(CORVPreset::CategoryGroup::Develop); };
    return {Str(150185, "Presets"), get, [this, get](QMenu& menu) {
                std::set<CORVPreset::PresetTypes> types;
                for (const PresetPtr& preset : get())
                    types.insert(preset->GetType());
                for (const CORVPreset::PresetTypes type : types)
                    FillPresetMenu(&menu, nullptr, type, PresetFrame::Develop, [this](const PresetPtr& preset) {
                        ApplyDevelopPreset(m_host.Get<CDevelopMode>().Preview(), preset);
                    });
            }};
}
