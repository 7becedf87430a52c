#include "Products/Mirell/DevelopFiles/CSettingsCommands.h"

#include "Common/Catalog/Model/CImageProxyUtil.h"
#include "Common/PImage/Develop/Settings/DevelopText.h"
#include "Common/Presets/CDevelopPreset.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/UIControls/Presets/PresetDialogs.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Develop/CDevelopSession.h"
#include "Common/ZozuDez/Develop/DevelopScope.h"
#include "Products/Mirell/Batch/BatchLauncher.h"
#include "Products/Mirell/Batch/Dialogs/RunBatchWithProgress.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/DevelopFiles/CBatchDevelopDlg.h"
#include "Products/Mirell/DevelopFiles/Commands.h"
#include "Products/Mirell/DevelopFiles/SettingsFiles.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QMenu>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

void RebuildPreviews(const BatchCall& call)
{
    const QString title = Str(301030, "Rebuild develop previews");
    ReportSettingsWork(call,
        ChangeSettings(call.browser.GetFrameWnd(),
            {title, call.pictures,
                [](const auto& picture, const auto& progress) {
                    return CImageProxyUtil::CreateProxy(picture, progress);
                }}),
        title);
}

} // namespace

CSettingsCommands::CSettingsCommands(IBrowser& browser, PresetFrame frame, Chosen chosen)
    : m_browser(browser)
    , m_frame(frame)
    , m_chosen(std::move(chosen))
{
    On(
        Cmd::CopyDevelopSettings, [this] { CopySettingsOf(m_browser.GetFrameWnd(), m_chosen().GetAt(0)); },
        [this](CmdUI& ui) {
            const CDirRefTable chosen = m_chosen();
            ui.enabled = chosen.GetCount() == 1 && chosen[0]->IsDeveloped();
        });
    Take(
        Cmd::PasteDevelopSettings,
        [](const BatchCall& call) {
            const QString title = Str(21331, "Paste develop settings");
            ReportSettingsWork(call,
                GiveSettings(call.browser.GetFrameWnd(), title, call.pictures, {GetCopiedDevelopSettings()}), title);
        },
        HasCopiedDevelopSettings);
    const auto hasDeveloped = [this] {
        const CDirRefTable chosen = m_chosen();
        return std::any_of(chosen.begin(), chosen.end(), [](const auto& picture) { return picture->IsDeveloped(); });
    };
    Take(
        Cmd::ResetDevelopSettings,
        [](const BatchCall& call) {
            ReportSettingsWork(call, TakeSettingsBack(call.browser.GetFrameWnd(), call.pictures),
                Str(301023, "Reset develop settings"));
        },
        hasDeveloped);
    Take(
        Cmd::DevelopAgain,
        [](const BatchCall& call) {
            const QString title = Str(150266, "Develop again");
            ReportSettingsWork(
                call, GiveSettings(call.browser.GetFrameWnd(), title, call.pictures, {.areOwn = true}), title);
        },
        [this] {
            const CDirRefTable chosen = m_chosen();
            return std::any_of(chosen.begin(), chosen.end(),
                [](const auto& picture) { return picture->IsDeveloped() && picture->IsImageEdited(); });
        });
    Take(Cmd::DevelopSeveral, DevelopSeveral);
    Take(Cmd::RebuildDevelopPreviews, RebuildPreviews);
    Take(Cmd::ReadSettingsFiles, ReadSettingsFiles);
    Take(Cmd::WriteSettingsFiles, WriteSettingsFiles, hasDeveloped);
    browser.GetFrameWnd()->Actions().Provide(u"DevelopPresets"_s, [this](QMenu& menu) { FillPresets(menu); });
}

void CSettingsCommands::Take(int command, std::function<void(const BatchCall&)> run, std::function<bool()> isOffered)
{
    On(
        command, [this, run] { RunBatchTool(m_browser, m_chosen(), BatchTakes::Developable, run); },
        [this, isOffered](CmdUI& ui) {
            ui.enabled
                = IsOffered(BatchTakes::Developable, CSelectionProperties(m_chosen())) && (!isOffered || isOffered());
        });
}

void CSettingsCommands::FillPresets(QMenu& menu)
{
    menu.clear();
    const auto run
        = [this](const BatchToolRun& give) { RunBatchTool(m_browser, m_chosen(), BatchTakes::Developable, give); };
    const bool isOffered = IsOffered(BatchTakes::Developable, CSelectionProperties(m_chosen()));
    const QString last = Str(27408, "Last used");
    menu.addAction(last,
            [=] {
                run([&](const BatchCall& call) {
                    ReportSettingsWork(call,
                        GiveSettings(call.browser.GetFrameWnd(), last, call.pictures, {GetLastUsedSettings()}), last);
                });
            })
        ->setEnabled(!GetLastUsedSettings().isEmpty());
    menu.addSeparator();
    FillPresetMenu(&menu, nullptr, CORVPreset::PRESET_DEVELOP_GLOBAL, m_frame,
        [=](const PresetPtr& preset) { run([&](const BatchCall& call) { GiveDevelopPreset(call, *preset); }); });
    for (QAction* item : menu.actions())
        item->setEnabled(item->isEnabled() && isOffered);
}

void GiveDevelopPreset(const BatchCall& call, const CORVPreset& preset)
{
    const QString title = Str(301031, "Give “%1”").arg(preset.GetName());
    const QString text = static_cast<const CDevelopPreset&>(preset).GetSettingsText();
    ReportSettingsWork(call, GiveSettings(call.browser.GetFrameWnd(), title, call.pictures, {text}), title);
}

void CopySettingsOf(QWidget* owner, const DirEntryRefCountPtr& picture)
{
    QString text;
    const auto read = [&](MP_Callbacks&) {
        const DirEntryRefCountPtr target = picture->GetLinkTarget();
        text = CImageProxyUtil::GetSettings(target ? *target : *picture);
        return true;
    };
    if (CMirellMarqueeProgressDialog::Run(owner, {.title = Str(27281, "Copy settings"), .work = read})
        != ORV_ProgressMarqueeResult::Succeeded)
        return;
    CDevelopParams params = GetDevelopDefaults(picture->IsRaw());
    if (!DeserializeDevelopParams(text, params))
        return void(MirellMessageBox(
            owner, Str(301032, "“%1” has no develop settings that can be read.").arg(picture->GetDisplayName())));
    if (const auto groups = AskWhatToCopy(owner))
        CopyDevelopSettings(params, *groups);
}

void ReportSettingsWork(const BatchCall& call, BatchReport report, const QString& title)
{
    for (const DirEntryRefCountPtr& picture : call.leftOut)
        if (!report.wasCancelled)
            report.log.push_back({BatchLogLine::Result::Skipped, picture->GetPath(), title,
                picture->IsReadOnly() ? Str(22022, "The file is read-only")
                                      : Str(301033, "Pictures with several pages or layers can't be developed.")});
    call.changes = report.changes;
    ShowBatchLog(call.browser.GetFrameWnd(), report, title);
}
