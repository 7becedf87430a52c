#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Options/Commands.h"
#include "Products/Mirell/Options/DefaultViewer.h"
#include "Products/Mirell/Options/Exclusions.h"
#include "Products/Mirell/Options/Pages.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"
#include "Products/Mirell/SubModes/IViewerHost.h"

namespace {

struct COptionsFeature : IManageFeature {
    explicit COptionsFeature(IManageHost& host)
    {
        On(Cmd::Options, [&host] { ShowOptions(host); });
        On(Cmd::ColourManagement, [&host] { ShowOptionsPage(host, OptionsPage::ColourManagement); });
        On(Cmd::CategoryOptions, [&host] { ShowOptions(host, OptionsPage::Categories); });
        On(Cmd::ThumbnailOptions, [&host] { ShowOptions(host, OptionsPage::ThumbnailInfo); });
        On(Cmd::PreviewOptions, [&host] { ShowOptions(host, OptionsPage::Preview); });
        On(Cmd::PropertiesOptions, [&host] { ShowOptions(host, OptionsPage::Properties); });
        On(Cmd::ExcludedFolders, [&host] { AskForExclusions(host.GetFrameWnd(), host); });
        On(
            Cmd::ExcludeFolder,
            [&host] { ExcludeFolders(host, host.GetEntries(EntrySource::Selection).Filter(&IDirEntry::IsFolder)); },
            [&host](CmdUI& ui) {
                const CSelectionProperties selection = host.GetSelectionProperties();
                ui.enabled = selection.hasFolders && !selection.hasFiles && !selection.hasExcluded
                    && !selection.hasRoots && selection.hasFileSystemItems;
            });
    }
};

struct CViewerOptionsFeature : CViewerFeature {
    static constexpr AppMode SubModes[] = {AppMode::View, AppMode::Edit, AppMode::Develop};

    explicit CViewerOptionsFeature(IViewerHost& host)
        : CViewerFeature(host)
    {
        On(Cmd::FileTypes, [&host] { AskForFileTypes(host.GetFrameWnd()); });
        On(Cmd::Options, [&host] { ShowOptions(host); });
        On(Cmd::ColourManagement, [&host] { ShowOptionsPage(host, OptionsPage::ColourManagement); });
        On(Cmd::PropertiesOptions, [&host] { ShowOptions(host, OptionsPage::Properties); });
    }
};

} // namespace

void JoinOptions()
{
    AddGeneralPages();
    AddManagePages();
    AddFileListPages();
    AddViewPages();
    AddColourPage();
    AddManageFeature<COptionsFeature>();
    AddViewerFeature<CViewerOptionsFeature>();
}
