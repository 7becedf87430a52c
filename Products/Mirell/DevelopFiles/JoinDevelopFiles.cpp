// How the develop settings of pictures that aren't open join Manage, View and the film strip of Develop.
#include "Common/UIControls/Presets/Exchange/CExportPresetsDlg.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Background/CBackgroundEngine.h"
#include "Products/Mirell/Batch/BatchPresets.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/DevelopFiles/CDevelopSettingsBar.h"
#include "Products/Mirell/DevelopFiles/Commands.h"
#include "Products/Mirell/DevelopFiles/CSettingsCommands.h"
#include "Products/Mirell/DevelopFiles/CStripCommands.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/ManagePane.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"

using namespace orv;

namespace {

// Of camera files whose settings came from another computer, or whose preview was thrown away.
void MakeMissingPreviews(IManageHost& host)
{
    CModeFrameWnd& frame = *host.GetFrameWnd();
    const CDirRefTable listed = host.GetEntries(EntrySource::FileList, IManageHost::Which::All);
    frame.Workers().Start(QStringLiteral("Find missing previews"), [&frame, port = frame.Port(), listed](auto& quit) {
        auto* const engine = CBackgroundEngine::Instance();
        const int count = engine ? engine->AddMissingPreviews(listed, quit.GetStopToken()) : 0;
        port.Post([&frame, count] {
            frame.StatusBar()->ShowNotice(count ? Str(301130, "Pictures that are developed in the").arg(count)
                                                : Str(301131, "All camera files here have a preview"));
        });
    });
}

class CSettingsInManage final : public IManageFeature {
public:
    explicit CSettingsInManage(IManageHost& host)
        : m_commands(host, PresetFrame::Manage, [&host] { return host.GetEntries(EntrySource::ItemSelection); })
    {
        Include(m_commands);
        host.AddPane({.id = Cmd::DevelopSettingsPane,
            .place = {Qt::RightDockWidgetArea, Cmd::PropertiesPane, PanePlace::Closed},
            .bar = new CDevelopSettingsBar(host, Cmd::DevelopSettingsPane),
            .focus = FocusPaneId::None});
        On(Cmd::MakeMissingPreviews, [&host] { MakeMissingPreviews(host); });
        On(Cmd::ExportThePresets, [&host] { ExportPresets(host.GetFrameWnd()); });
        On(Cmd::ImportThePresets, [&host] { ImportPresets(host.GetFrameWnd()); });
    }

private:
    CSettingsCommands m_commands;
};

class CSettingsInView final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View};

    explicit CSettingsInView(IViewerHost& host)
        : CViewerFeature(host)
        , m_commands(host, PresetFrame::View, [this] {
            const DirEntryRefCountPtr current = Listing().GetCurrentFile();
            return current ? CDirRefTable({current}) : CDirRefTable();
        })
    {
        Include(m_commands);
        host.AddPane(new CDevelopSettingsBar(host, Cmd::DevelopSettingsPane), {{.layouts = ViewerLayout::View}});
    }

private:
    CSettingsCommands m_commands;
};

class CPresetFiles final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View, AppMode::Edit, AppMode::Develop};

    explicit CPresetFiles(IViewerHost& host)
        : CViewerFeature(host)
    {
        On(Cmd::ExportThePresets, [this] { ExportPresets(&Frame()); });
        On(Cmd::ImportThePresets, [this] { ImportPresets(&Frame()); });
    }
};

} // namespace

void JoinDevelopFiles()
{
    AddManageFeature<CSettingsInManage>();
    AddViewerFeature<CSettingsInView>();
    AddViewerFeature<CPresetFiles>();
    AddViewerFeature<CStripCommands>();
    // So they can have keys in both windows.
    AddBatchPresetTool({CORVPreset::PRESET_DEVELOP_GLOBAL, BatchTakes::Developable, GiveDevelopPreset});
}
